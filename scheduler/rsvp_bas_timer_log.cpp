#include "scheduler/rsvp_bas_timer_log.h"

#include "basic/maintain/rsvp_bas_fm.h"
#include "basic/maintain/rsvp_bas_maintain.h"
#include "basic/maintain/rsvp_bas_maintain_stat.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth_tem.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_vfy.h"
#include "platform/channel.h"
#include "platform/log.h"
#include "platform/text.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1043, "rsvp_bas_timer_log"};

enum : uint32_t { // records of the diagnostic log
    LOG_SEND_FAILURES = 0x09731001,
    LOG_FLOW_CONTROL = 0x09731002,
    LOG_TEM_VERIFICATION = 0x09731007,
};

static constexpr RSVP_TIMER_DEF_S kLogStatisticTimer{.slot = RSVP_TIMER_LOG_STATISTIC,
                                                     .ms = 1800000,
                                                     .isPeriodic = true,
                                                     .option = RSVP_TIMER_OPTION_NONE,
                                                     .refused = "RSVP fail to create Log statistic timer."};

uint32_t RSVP_StartLogStatisticTimer(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (local->frame.logStatisticTimer != 0)
        return RSVP_FAIL("Log statistic timer existed!\r\n");
    return RSVP_StartTimer(&local->frame.logStatisticTimer, kLogStatisticTimer, local);
}

static void WriteChannelLogs(RSVP_LOCAL_DATA_S *local)
{
    const RSVP_LOCAL_PEERS_S &peers = local->peers;
    bool isSlave = RSVP_IsSlave(local);
    RSVP_WriteMmgrInfoLog(local->backup.haiInst, peers.HaPartnerCid, isSlave ? "MASTER_RSVP" : "SLAVE_RSVP", local);
    RSVP_WriteMmgrInfoLog(peers.lsc.inst, peers.lsc.pid, "LSC", local);
    RSVP_WriteMmgrInfoLog(peers.ifm.inst, peers.ifm.pid, "IFM", local);
    RSVP_WriteMmgrInfoLog(peers.cspf.inst, peers.cspf.pid, "CSPF", local);
    RSVP_WriteMmgrInfoLog(peers.rm.inst, peers.rm.pid, "RM4", local);
    RSVP_WriteMmgrInfoLog(peers.tem.inst, peers.tem.pid, "TEM", local);
    for (const RSVP_DI_RSVP_CB_S &instance : peers.rsvpList)
        if (instance.pid != local->RsvpPid)
            RSVP_WriteMmgrInfoLog(instance.inst, instance.pid, "RSVPDI", local);
}

bool RSVP_IsGlobalLogDue(const RSVP_LOCAL_DATA_S *local)
{
    return local->frame.logStatisticTick % 2 == 0 && RSVP_IsMaster(local);
}

uint32_t RSVP_ProcLogStatisticTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    local->frame.logStatisticTick++;
    WriteChannelLogs(local);
    if (!RSVP_IsGlobalLogDue(local))
        return RSVP_OK;
    RSVP_WriteGlobalPktStatInfoLog(local);
    RSVP_WriteAllCompCommunInfoLog(local);
    RSVP_WriteStatisticInfoLog(local);
    RSVP_RecordHistoryAlarmInLog(local);
    return RSVP_OK;
}

void RSVP_WriteMmgrInfoLog(MmgrInst *inst, uint32_t peerPid, const char *peerName, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({peerName, local}) || !inst)
        return;
    MMGR_INSTANCE_INFO_S info = {};
    APPMMGR_GetInstanceInfo(&info, inst, local);
    bool hasFailed = info.sendFailures != 0 && info.sendFailures != info.loggedSendFailures;
    bool wasHeldBack = info.flowControls != 0 && info.flowControls != info.loggedFlowControls;
    if (!hasFailed && !wasHeldBack)
        return;

    if (hasFailed)
        SSP_DiagLog(local->RsvpCid, LOG_SEND_FAILURES, "%s%s%s%x%s%x%u", "RSVP", peerName, "RSVP", local->RsvpCid,
                    peerName, peerPid, info.sendFailures);
    if (wasHeldBack) {
        const char *isNow = info.flowControlled == 1 ? "YES" : info.flowControlled == 0 ? "NO" : "NONE";
        SSP_DiagLog(local->RsvpCid, LOG_FLOW_CONTROL, "%s%s%x%s%x%s%u", "RSVP", "RSVP", local->RsvpCid, peerName,
                    peerPid, isNow, info.flowControls);
    }
    APPMMGR_SetLastSndmsgFailAndFlowCtrlInfo(inst, info.sendFailures, info.flowControls, local);
}

// Verification with the tunnel manager

static void WriteVerification(const char *kind, const RSVP_TEM_VFY_COUNT_S &count, RSVP_LOCAL_DATA_S *local)
{
    if (count.added == 0 && count.modified == 0 && count.deleted == 0)
        return;
    char text[200];
    snprintf_truncated_s(text, sizeof(text), "%s: verify number %u, add number %u, modify number %u, delete number %u.",
                         kind, count.verified, count.added, count.modified, count.deleted);
    SSP_DiagLog(local->RsvpCid, LOG_TEM_VERIFICATION, "%s%x%s%x%s", "RSVP", local->RsvpPid, "TEM", local->peers.tem.pid,
                text);
}

void RSVP_RecordTemCommVfyLog(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !local->smooth.temVerifyRing)
        return;
    uint8_t &index = local->smooth.temVerifyIndex;
    const RSVP_TEM_VFY_ENTRY_S &entry = local->smooth.temVerifyRing[index];
    WriteVerification("Psb", entry.psb, local);
    WriteVerification("Bypass tunnel", entry.bypass, local);
    index = index + 1 < static_cast<int>(RSVP_TEM_VFY_CYCLES) ? static_cast<uint8_t>(index + 1) : uint8_t{0};
}

uint32_t RSVP_StartDelayVerifyTimer(uint32_t, RSVP_LOCAL_DATA_S *)
{
    return RSVP_OK;
}

uint32_t RSVP_ProcVerifyDelayTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    local->frame.verifyDelayTimer = 0;
    if (local->peers.verifySwitch == 0)
        return RSVP_OK;
    if (RSVP_IsSlave(local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Slave no need to trigger continued verification.");
    } else if (RSVP_IsMaster(local) && local->peers.temVerifySwitch == 1) {
        RSVP_TRACE(RSVP_DBG_EVENT, "rsvp send continued verification to tem.");
        RSVP_HA_RunTemPassiveSmoothFsm(RSVP_PASSMOOTH_EV_VERIFY, local);
    }
    return RSVP_OK;
}
