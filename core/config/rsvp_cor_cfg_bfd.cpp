// The BFD settings become events for rsvp_cor_bfd_cfghandler, which keeps them.
#include "core/config/rsvp_cor_cfg_bfd.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "core/bfd/rsvp_cor_bfd_cfghandler.h"
#include "core/config/rsvp_cor_cfg_global.h"
#include "core/interface/rsvp_cor_if_cfg.h"
#include "core/interface/rsvp_cor_if_job.h"
#include "include/rsvp_config_record.h"
#include "include/rsvp_type_if.h"
#include "scheduler/rsvp_bas_job.h"

static constexpr RSVP_SOURCE_S kSource{1051, "rsvp_cor_cfg_bfd"};

static constexpr uint32_t kGlobal = 0; // in place of an interface index

static RSVP_BFD_CFG_EVENT_S EventOf(uint32_t ifIndex, uint32_t capability, const RSVP_BFD_PARAM_S &param,
                                    RSVP_LOCAL_DATA_S *local)
{
    RSVP_BFD_CFG_EVENT_S event{param, capability, ifIndex};
    event.param.uiTosExp = static_cast<uint32_t>(RSVP_BFD_GetActualBfdTosExp(&param, local));
    return event;
}

static RSVP_BFD_CFG_EVENT_S DefaultEventOf(uint32_t ifIndex, uint32_t capability, RSVP_LOCAL_DATA_S *local)
{
    RSVP_BFD_CFG_EVENT_S event{.capability = capability, .ifIndex = ifIndex};
    RSVP_BFD_SetBfdParamWithDefaultValue(&event.param, local);
    return event;
}

void RSVP_CfgGlobalBfdSet(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bytes, local}))
        return;
    RSVP_BFD_CFG_EVENT_S event{};
    if (RSVP_IsCreateOrSet(operation)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Bfd for rsvp global create or set!");
        const RSVP_GLOBAL_CFG_REC_S record = RSVP_ReadGlobalCfg(bytes);
        event = EventOf(kGlobal, record.bfd != 0 ? RSVP_BFD_CFG_ENABLED : RSVP_BFD_CFG_BLOCKED, record.bfdParam, local);
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "The value of ProcessPst is %u, the value of TosExp is %u, the value of OpCode is %u",
                   event.param.ucProcessPst, event.param.uiTosExp, operation);
    } else if (operation == CMF_OP_DELETE) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Bfd for rsvp global delete!");
        event = DefaultEventOf(kGlobal, RSVP_BFD_CFG_BLOCKED, local);
    } else {
        RSVP_TRACE(RSVP_DBG_ERROR, "Unsupported cfg oper:%u.", operation);
        return;
    }
    if (RSVP_BFD_OnBfdCfgEvent(&event, local) != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Rsvp bfd global cfg set failded");
}

static void TellIfEvent(const RSVP_BFD_CFG_EVENT_S &event, RSVP_LOCAL_DATA_S *local)
{
    if (event.ifIndex == kGlobal || RSVP_BFD_OnBfdCfgEvent(&event, local) != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Rsvp bfd if cfg set failded.");
}

void RSVP_ProcIfBfdCfgCreateOrSet(const uint8_t *bytes, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bytes, local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "If bfd view create or set!");
    const RSVP_IF_CFG_REC_S record = RSVP_ReadIfCfg(bytes);
    if (record.bfd > RSVP_BFD_CFG_BLOCKED) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Rsvp bfd if cfg error");
        return;
    }
    const RSVP_BFD_CFG_EVENT_S event = EventOf(record.ifIndex, record.bfd, record.bfdParam, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "If bfd data set, ProcessPst=%u, TosExp=%u, cap cfg=%u.", event.param.ucProcessPst,
               event.param.uiTosExp, event.capability);
    TellIfEvent(event, local);
}

void RSVP_DeleteIfBfdCfg(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "if bfd view delete!.");
    TellIfEvent(DefaultEventOf(ifIndex, RSVP_BFD_CFG_INHERIT, local), local);
}

void RSVP_CfgIfBfdSet(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bytes, local}))
        return;
    const RSVP_IF_CFG_REC_S record = RSVP_ReadIfCfg(bytes);
    RSVP_TRACE(RSVP_DBG_EVENT, "If bfd Cap is %u.[0 mains inhert,1 mains is bfd Cap is enabled,2 mains block]",
               record.bfd);
    if (RSVP_IsCreateOrSet(operation))
        RSVP_ProcIfBfdCfgCreateOrSet(bytes, local);
    else if (operation == CMF_OP_DELETE)
        RSVP_DeleteIfBfdCfg(record.ifIndex, local);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "Unsupported cfg oper:%u.", operation);
}

// P2MP

static void AllowP2mp(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "P2mp enabled on if[%d].", ifEntry->IfIndex);
    RSVP_ChangeIfTasks(ifEntry, 0, RSVP_IF_TASK_P2MP_DISABLE, local);
    const RSVP_JOB_CB_S key{.kind = RSVP_JOB_IF_P2MP_DISABLE, .ifIndex = ifEntry->IfIndex};
    if (RSVP_IsMaster(local))
        RSVP_DelJobByKey(&key, RSVP_JOBTREE_IF, local);
}

static uint32_t ForbidP2mp(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "P2mp disabled on if[%d].", ifEntry->IfIndex);
    if (!RSVP_IsMaster(local)) {
        RSVP_ChangeIfTasks(ifEntry, RSVP_IF_TASK_P2MP_DISABLE, 0, local);
        return RSVP_OK;
    }
    const uint32_t ret = RSVP_CreateIfStateJob(ifEntry, RSVP_JOB_IF_P2MP_DISABLE, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "failed to create if p2mp disable job(ifindex = %u, rc = %u).", ifEntry->IfIndex,
                   ret);
    return ret;
}

uint32_t RSVP_CfgOnIfP2mpAbility(RSVP_IFENTRY_S *ifEntry, uint32_t canForward, uint32_t isBlocked,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return RSVP_ERR;
    ifEntry->p2mpFwdAbility = static_cast<uint8_t>(canForward);
    ifEntry->p2mpCfgAbility = isBlocked == 0;
    RSVP_TRACE(RSVP_DBG_EVENT, "got p2mp forward ability[%u] cfg ability[%u] of if[%d].", canForward,
               ifEntry->p2mpCfgAbility, ifEntry->IfIndex);
    const uint8_t state = canForward != 0 && isBlocked == 0;
    if (state == ifEntry->p2mpState)
        return RSVP_OK;
    ifEntry->p2mpState = state;
    if (state == 0)
        return ForbidP2mp(ifEntry, local);
    AllowP2mp(ifEntry, local);
    return RSVP_OK;
}
