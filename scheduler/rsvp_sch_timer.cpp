// The timer library calls back here. Started by construction, driven by the receive entry.
#include "scheduler/rsvp_sch_timer.h"

#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "platform/bytes.h"
#include "platform/channel.h"
#include "platform/host.h"
#include "platform/maintenance.h"
#include "platform/memory.h"
#include "platform/secrets.h"
#include "platform/timer.h"
#include "scheduler/rsvp_bas_dbg.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1109, "rsvp_sch_timer"};

static constexpr uint32_t kTimerMsgLength = 16;
static constexpr uint32_t kMetricsTimer = 255;

uint32_t RSVP_TimerInit(RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kParam[3] = {1, 3600, 200};
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_LOCAL_FRAME_S &frame = local->frame;
    frame.timerTable = g_astRsvpTimerTable.data();
    frame.timerMemHandle = QOD_HandleInitializeByCid(local->RsvpCid);
    if (frame.timerMemHandle == Handle{}) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP: Failed to initiate timer handle.");
        return RSVP_ERR;
    }
    if (APPTMR_CreateLib(frame.timerMemHandle, RSVP_ProcTimer, &frame.timerLib) != ZIB_OK) {
        frame.timerLib = nullptr;
        RSVP_TRACE(RSVP_DBG_ERROR, "rsvp creat timer lib fail\r\n");
        return RSVP_ERR;
    }
    if (APPTMR_CreateInstance(frame.timerLib, kParam, &frame.timerInst) != ZIB_OK) {
        frame.timerInst = nullptr;
        RSVP_TRACE(RSVP_DBG_ERROR, "rsvp creat timer instance fail\r\n");
        return RSVP_ERR;
    }
    return RSVP_OK;
}

// The timers of records go with their records. These belong to the instance.
void RSVP_TimerDeInit(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    local->peers.verifyInterval = 0;
    TimerId *const global[] = {
        &local->frame.flowReleaseTimer,   &local->frame.logStatisticTimer,   &local->frame.verifyDelayTimer,
        &local->peers.lscReconnectTimer,  &local->peers.promptPrimaryTimer,  &local->peers.verifyTimer,
        &local->socket.sockRegisterTimer, &local->intake.globalRefreshTimer, &local->lsp.softStateRefreshTimer,
        &local->lsp.tokenExceedTimer,     &local->lsp.spareTimers[0],        &local->lsp.spareTimers[1],
        &local->label.flowCtrlLogTimer,   &local->label.flowCtrlSampleTimer, &local->lsp.spareTimers[2],
        &local->label.registerTimer,      &local->route.applyTimer,          &local->route.agingTimer,
        &local->cspf.queryTedbTimer,      &local->hello.blackGapTimer,       &local->reliable.pulseTimer,
        &local->reliable.srefreshTimer,   &local->bypass.frrTimer,           &local->bypass.upgradeTimer,
        &local->bypass.upgradeRateTimer,  &local->backup.batchStartTimer,    &local->maintain.eventLogTimer,
        &local->maintain.lspDownTimer,    &local->maintain.sendAlarmTimer,
    };
    for (TimerId *timer : global)
        RSVP_StopTimer(timer, local);

    RSVP_LOCAL_FRAME_S &frame = local->frame;
    if (frame.timerLib) {
        APPTMR_DeleteLib(frame.timerLib);
        uint32_t left = QOD_MemUserSizeGet(frame.timerMemHandle);
        if (left != 0)
            RSVP_ASSERT("%u bytes of timers are left", left);
    }
    frame.timerLib = nullptr;
    frame.timerInst = nullptr;
    QOD_HandleFinalize(frame.timerMemHandle);
    frame.timerMemHandle = Handle{};
}

void RSVP_RecvTimer(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}) || DMS_MsgLenGet(msg) < kTimerMsgLength || msg[0] != 0)
        return;
    if (LoadBe32(msg + 12) != kMetricsTimer) {
        APPTMR_LibRcvMsg(local->frame.timerLib, msg, 0, local);
        return;
    }
    RSVP_TRACE(RSVP_DBG_TIMER, "PM timer mesage received.");
    if (RSVP_IsMaster(local))
        PM_RecvTimerMsg(msg + 8, local->maintain.pmLib);
}

uint32_t RSVP_ProcTimer(TimerId timer, uint32_t type, void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_TIMER, "rsvp process timer, type = %u.", type);
    uint32_t ret = RSVP_OK;
    switch (type) {
    case RSVP_TIMER_MMGR_RESEND:
        ret = APPMMGR_ProcessResendTimer(timer, type, param, local);
        break;
    case RSVP_TIMER_MMGR_KEEPALIVE:
    case RSVP_TIMER_MMGR_TIMEOUT:
        ret = APPMMGR_ProcessNullMsgTimer(timer, type, param, local);
        break;
    default:
        ret = RSVP_TimerDefaultProc(timer, type, param, local);
    }
    RSVP_DbgClearContext(local);
    return ret;
}

uint32_t RSVP_TimerDefaultProc(TimerId, uint32_t type, void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (type >= RSVP_TIMER_KEYCHAIN_FIRST && type <= RSVP_TIMER_KEYCHAIN_LAST) {
        uint32_t ret = KEYCH_HandleTimeOut(nullptr, type, param);
        if (ret == ZIB_OK)
            return RSVP_OK;
        RSVP_TRACE(RSVP_DBG_ERROR, "KeyChain handle timeout failed.(retcode = %u)", ret);
        return RSVP_ERR;
    }
    if (type == 0 || type >= RSVP_TIMER_SLOTS)
        return RSVP_OK;
    if (RSVP_TIMER_HANDLER handler = local->frame.timerTable[type])
        return handler(param, local);
    RSVP_TRACE(RSVP_DBG_ERROR, "No need to proc timer %u.", type);
    return RSVP_OK;
}
