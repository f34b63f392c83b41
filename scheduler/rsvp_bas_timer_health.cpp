#include "scheduler/rsvp_bas_timer_health.h"

#include "basic/maintain/rsvp_bas_healtherr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_maintain.h"
#include "platform/calendar.h"
#include "platform/host.h"
#include "platform/text.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1043, "rsvp_bas_timer_health"};

// One line per kind

static constexpr RSVP_TIMER_DEF_S kHealthLogTimer{.slot = RSVP_TIMER_HEALTH_LOG, .ms = 600000, .area = RSVP_MEM_LOG};

void RSVP_StartOrluHealthLogTimer(const uint32_t *kind, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({kind, local}))
        return;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "Start Orlu Health Timer : Error Code[%u]", *kind);
    RSVP_ORLU_HEALTH_ERROR_NODE_S *node = RSVP_TreeFind(local->maintain.healthErrorTree, *kind);
    if (RSVP_AnyNull({node}))
        return;
    if (node->logTimer != 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "Start Orlu Health Timer : The Timer Is Not NULL");
        return;
    }
    if (RSVP_StartTimer(&node->logTimer, kHealthLogTimer, *kind, local) != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_PKTCAP, "Start Orlu Health Timer : Create Orlu Health Timer Failed");
}

void RSVP_StopOrluHealthLogTimer(const uint32_t *kind, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({kind, local}))
        return;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "Stop Orlu Health Timer : Error Code[%u]", *kind);
    RSVP_ORLU_HEALTH_ERROR_NODE_S *node = RSVP_TreeFind(local->maintain.healthErrorTree, *kind);
    if (!RSVP_AnyNull({node}))
        RSVP_StopTimer(&node->logTimer, local);
}

uint32_t RSVP_ProcOrluHealthLogTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "Proc Orlu Health Timer");
    auto kind = RSVP_TakeTimerParam<uint32_t>(param, local);
    RSVP_ORLU_HEALTH_ERROR_NODE_S *node = RSVP_TreeFind(local->maintain.healthErrorTree, kind);
    if (!node) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "Proc Orlu Health Timer : The Tree Node Is NULL Key[%u]", kind);
        return RSVP_OK;
    }
    RSVP_RecordOrluHealthLog(node, local); // once more, with what was suppressed meanwhile
    node->logTimer = 0;
    return RSVP_OK;
}

// Flow control of the label switching controller

TimerId RSVP_GetOrluHealthFlowCtrlLogTimer(uint32_t componentType, uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return 0;
    RSVP_TRACE(RSVP_DBG_EVENT, "Get Orlu Health Flow Ctrl Log Timer : Componet Type[%u] PID[0x%x]", componentType, pid);
    return local->label.flowCtrlLogTimer;
}

void RSVP_SetOrluHealthFlowCtrlLogTimer(uint32_t componentType, uint32_t pid, TimerId timer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "Set Orlu Health Flow Ctrl Log Timer : Componet Type[%u] PID[0x%x]", componentType, pid);
    local->label.flowCtrlLogTimer = timer;
}

static constexpr RSVP_TIMER_DEF_S kHealthFlowLogTimer{.slot = RSVP_TIMER_HEALTH_FLOW_LOG, .ms = 20000};

void RSVP_StartOrluHealthFlowCtrlLogTimer(uint32_t componentType, uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    TimerId timer = RSVP_GetOrluHealthFlowCtrlLogTimer(componentType, pid, local);
    if (timer != 0) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Start Orlu Health Flow Ctrl Log Timer : The Timer Is Not NULL");
        return;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Start Orlu Health Flow Ctrl Log Timer : Timer Type[%u] Componet Type[%u] PID[0x%x]",
               RSVP_TIMER_HEALTH_FLOW_LOG, componentType, pid);
    RSVP_FLOWCTRL_PEER_S peer{componentType, pid};
    if (RSVP_StartTimer(&timer, kHealthFlowLogTimer, peer, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Start Orlu Health Flow Ctrl Log Timer : Create Timer Failed");
        return;
    }
    RSVP_SetOrluHealthFlowCtrlLogTimer(componentType, pid, timer, local);
}

void RSVP_StopOrluHealthFlowCtrlLogTimer(uint32_t componentType, uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "Stop Orlu Health Flow Ctrl Log Timer : Componet Type[%u] PID[0x%x]", componentType,
               pid);
    TimerId timer = RSVP_GetOrluHealthFlowCtrlLogTimer(componentType, pid, local);
    if (timer == 0)
        return;
    RSVP_StopTimer(&timer, local);
    RSVP_SetOrluHealthFlowCtrlLogTimer(componentType, pid, 0, local);
}

static constexpr RSVP_TIMER_DEF_S kHealthFlowSampleTimer{.slot = RSVP_TIMER_HEALTH_FLOW_SAMPLE, .ms = 600000};

void RSVP_StartOrluHealthFCSTimer(uint32_t componentType, uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_LOCAL_LABEL_S &label = local->label;
    if (label.flowCtrlSampleTimer != 0) { // the window goes on
        RSVP_TRACE(RSVP_DBG_EVENT, "Start Orlu Health Flow Ctrl sampling Timer : The Timer Is Not NULL");
        return;
    }
    RSVP_TRACE(RSVP_DBG_EVENT,
               "Start Orlu Health Flow Ctrl sampling Timer : Timer Type[%u] Componet Type[%u] PID[0x%x]",
               RSVP_TIMER_HEALTH_FLOW_SAMPLE, componentType, pid);
    RSVP_FLOWCTRL_PEER_S peer{componentType, pid};
    if (RSVP_StartTimer(&label.flowCtrlSampleTimer, kHealthFlowSampleTimer, peer, local) == RSVP_OK)
        label.flowCtrlSeconds = 0;
}

void RSVP_GetOrluHealthFlowCtrlComponetStrName(uint32_t componentType, char *name, uint32_t *kind,
                                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({name, kind, local}))
        return;
    RSVP_TRACE(RSVP_DBG_RESVERR, "Get Flow Ctrl Componet Str Name And Error Code : Componet Type[%u]", componentType);
    bool isKnown = componentType == RSVP_FLOWCTRL_ONCE || componentType == RSVP_FLOWCTRL_TOTAL;
    snprintf_truncated_s(name, RSVP_COMPONENT_NAME_SIZE, "%s", isKnown ? "LSC" : "UNKNOWN_COMPONET");
    *kind = componentType == RSVP_FLOWCTRL_ONCE    ? RSVP_HEALTHERR_FLOWCTL_LSC_OCCUR
            : componentType == RSVP_FLOWCTRL_TOTAL ? RSVP_HEALTHERR_FLOWCTL_LSC_TOTAL
                                                   : RSVP_HEALTHERR_UNKNOWN_COMPONENT;
}

static void StoreFlowControl(const RSVP_FLOWCTRL_PEER_S &peer, RSVP_LOCAL_DATA_S *local)
{
    char name[RSVP_COMPONENT_NAME_SIZE];
    uint32_t kind = 0;
    RSVP_GetOrluHealthFlowCtrlComponetStrName(peer.componentType, name, &kind, local);
    RSVP_StoreOrluHealthErrorInfo(&peer, &kind, local);
}

static constexpr uint32_t kNoArgument = RSVP_NONE; // answer of the two expiries

uint32_t RSVP_ProcOrluHealthFlowCtrlLogTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return kNoArgument;
    auto peer = RSVP_TakeTimerParam<RSVP_FLOWCTRL_PEER_S>(param, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc Orlu Health Flow Ctrl Log Timer : Componet Type[%u] PID[0x%x]", peer.componentType,
               peer.pid);
    RSVP_SetOrluHealthFlowCtrlLogTimer(peer.componentType, peer.pid, 0, local);
    StoreFlowControl(peer, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcOrluHealthFCSTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kMostSeconds = 359; // of one window
    if (RSVP_AnyNull({param, local}))
        return kNoArgument;
    auto peer = RSVP_TakeTimerParam<RSVP_FLOWCTRL_PEER_S>(param, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc Orlu Health Flow Ctrl sampling Timer : Componet Type[%u] PID[0x%x]",
               peer.componentType, peer.pid);
    RSVP_LOCAL_LABEL_S &label = local->label;
    label.flowCtrlSampleTimer = 0;
    if (label.flowCtrlState == RSVP_FLOWCTRL_ACTIVE && label.flowCtrlStart != 0)
        label.flowCtrlSeconds += QOD_SecondNow() - label.flowCtrlStart;
    if (label.flowCtrlSeconds > kMostSeconds)
        StoreFlowControl(peer, local);
    label.flowCtrlStart = 0;
    label.flowCtrlSeconds = 0;
    return RSVP_OK;
}
