/*
 * Pairs each timer's start with the handler that runs at its expiry, and keeps the results in
 * local->peers and local->backup. A lost controller leads to a tear-down of the LSPs if it is
 * still away at expiry. A verification record sets interval, timer and switch; each expiry then
 * runs one verification round and rearms the timer with the interval stored at that moment. The
 * batch backup timer ends in RSVP_HA_SendBatchBackupBegin, which can also be called directly and
 * then takes over from the timer. Handlers of one-shot timers clear the stored timer id before
 * they do anything else.
 */
#include "core/peers/rsvp_cor_ha_timer.h"

#include "basic/model/rsvp_bas_tool.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "core/backup/rsvp_cor_ha_bbackup_fsm.h"
#include "core/interface/rsvp_cor_if_lib.h"
#include "core/lsp/rsvp_cor_lsp_bkgd.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth_cleanup.h"
#include "core/smooth/rsvp_cor_ha_smooth_rsvp.h"
#include "core/smooth/rsvp_cor_ha_smooth_tem.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_time.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_wire.h"
#include "platform/config.h"
#include "platform/host.h"
#include "scheduler/rsvp_bas_timer_log.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1074, "rsvp_cor_ha_timer"};

static constexpr uint32_t kReconnectMs = 600000;
static constexpr uint32_t kBatchStartMs = 120000;
static constexpr uint32_t kVerifyDelayMs = 5000;

// Label switching controller

static constexpr RSVP_TIMER_DEF_S kCmptReconnectTimer{.slot = RSVP_TIMER_CMPT_RECONNECT,
                                                      .ms = kReconnectMs,
                                                      .area = RSVP_MEM_BACKUP,
                                                      .noMemory = RSVP_CALLER_LOGS,
                                                      .refused = RSVP_CALLER_LOGS};

uint32_t RSVP_HA_StartCompReconnectTimer(TimerId *timer, uint32_t compType, RSVP_LOCAL_DATA_S *local)
{
    // Other component types are refused before a timer exists, since the handler at expiry has
    // work for the controller alone.
    if (RSVP_AnyNull({timer, local}) || compType != RSVP_COMP_LSC)
        return RSVP_ERR;
    uint32_t ret = RSVP_StartTimer(timer, kCmptReconnectTimer, compType, local);
    // The timer definition leaves both failures to the caller's log, so memory shortage and
    // refusal each get their own message here.
    if (ret == RSVP_NO_MEMORY)
        return RSVP_FAIL("[RSVP]: Failed to start component reconnect timer for memory shortage.");
    if (ret != RSVP_OK)
        return RSVP_FAIL("[RSVP]: Failed to start component reconnect timer(CompType = %u, TimeInterval = %u).",
                         compType, kReconnectMs);
    return RSVP_OK;
}

uint32_t RSVP_HA_ProcCompReconnectTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    // The timer has expired, so its id is cleared first; the field must not name a timer that no
    // longer runs.
    local->peers.lscReconnectTimer = 0;
    // The component type is taken out of the parameter before the state is tested, so the
    // parameter is consumed even when the controller is back and nothing is torn down.
    uint32_t compType = RSVP_TakeTimerParam<uint32_t>(param, local);
    // Labels that the controller has forgotten forward nothing; one that is back knows them again.
    if (compType == RSVP_COMP_LSC && local->peers.lsc.status != RSVP_PEER_AVAILABLE)
        RSVP_HA_CreateTearAllLspJob(local);
    return RSVP_OK;
}

// Periodic verification

struct VerifyPeriod_S { // record of RSVP_CFG_VERIFY_PERIOD
    uint32_t key;
    uint32_t isOn;
    uint32_t seconds;
};
static void WireVerifyPeriod(auto &io, auto &record)
{
    // The order of these lines is the layout of the record: key at byte 0, isOn at 4, seconds at
    // 8, 12 bytes in all. It has to agree with sizeof(VerifyPeriod_S), which bounds the reader.
    WIRE_U32(record.key);
    WIRE_U32(record.isOn);
    WIRE_U32(record.seconds);
}

// The interface manager's library verifies by a timer of its own, but only while this is on.
static void SetVerifySwitch(uint8_t isOn, RSVP_LOCAL_DATA_S *local)
{
    // The switch is recorded on master and slave alike, but the interface manager hears of it from
    // the master alone.
    local->peers.verifySwitch = isOn;
    if (RSVP_IsMaster(local))
        RSVP_IFM_UpdateVerifyCfg(local);
}

static void StopVerification(RSVP_LOCAL_DATA_S *local)
{
    // Interval, timer and switch go together: a zero interval with a running timer would be used
    // by RSVP_ProcVerifyTimerCallBack to rearm it.
    local->peers.verifyInterval = 0;
    RSVP_StopTimer(&local->peers.verifyTimer, local);
    SetVerifySwitch(0, local);
}

uint32_t RSVP_ProcPeriodVerifyCfg(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    // A delete stops everything without reading the record's contents.
    if (operation == CMF_OP_DELETE) {
        RSVP_TRACE(RSVP_DBG_EVENT, "remove Period verification Timer");
        StopVerification(local);
        return RSVP_OK;
    }
    // Operations other than create and set are accepted and change nothing.
    if (operation != CMF_OP_CREATE && operation != CMF_OP_SET)
        return RSVP_OK;

    VerifyPeriod_S period = {};
    RSVP_READER_S in = {record, record + sizeof(period), true};
    WireVerifyPeriod(in, period);
    // The version is stamped before the values are judged, so a record that turns verification off
    // counts as seen in the current configuration smoothing too.
    local->peers.verifyCfgVer = local->peers.CfgSmoothVer;
    if (period.isOn != 1 || period.seconds == 0) { // an interval of 0 would keep the instance busy for ever
        StopVerification(local);
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Set Period verification Timer, value = %u", period.seconds);
    // Stored before the timer call, because a running timer is left alone and the callback picks
    // the interval up from here. Going from 600 to 60 seconds, the current period runs out first
    // and the next one lasts 60.
    local->peers.verifyInterval = period.seconds;
    if (RSVP_SetVerifyTimeOverValue(period.seconds, &local->peers.verifyTimer, local) != RSVP_OK)
        return RSVP_ERR;
    // Switched on once the timer is known to run; when it cannot be started, the switch keeps its
    // former value.
    SetVerifySwitch(1, local);
    return RSVP_OK;
}

static constexpr RSVP_TIMER_DEF_S kVerifyTimer{
    .slot = RSVP_TIMER_VERIFY, .isPeriodic = true, .refused = RSVP_CALLER_LOGS};

// While the timer runs, a new interval takes effect at its next expiry.
uint32_t RSVP_SetVerifyTimeOverValue(uint32_t seconds, TimerId *timer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({timer, local}))
        return RSVP_ERR;
    // A timer that already runs is not started again, and the delayed verification below is not
    // requested again either.
    if (*timer != 0)
        return RSVP_OK;
    // Adding 1 keeps the first period above zero: a random value of 0 gives 1 second, or 1000 ms.
    // The sum is made in 64 bits so that the largest 32-bit value cannot wrap to 0.
    uint32_t firstMs = RSVP_SecToMs(uint64_t{RSVP_Random(seconds)} + 1);
    if (RSVP_StartTimer(timer, kVerifyTimer, {firstMs}, local) != RSVP_OK)
        return RSVP_FAIL("Fail to create verify timer.\r\n");
    return RSVP_StartDelayVerifyTimer(kVerifyDelayMs, local);
}

uint32_t RSVP_ProcVerifyTimerCallBack(void *, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kBusy = 2; // load level
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc VerifyTimer.");
    // Levels 0 and 1 let the round go ahead; from level 2 on it is skipped, and the timer is still
    // rearmed, so the next period tries again.
    if (local->frame.CPUOverload < kBusy)
        RSVP_StartVerification(local);
    // The first period was random, so the periodic timer is given the configured interval here, at
    // each expiry.
    APPTMR_RefreshTimer(local->frame.timerInst, local->peers.verifyTimer, RSVP_SecToMs(local->peers.verifyInterval));
    return RSVP_OK;
}

void RSVP_StartVerification(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "Start Verification.");
    // A slave does not start rounds; it takes part when the master's NSR event asks it to, at the
    // end of this method.
    if (!RSVP_IsMaster(local))
        return;
    // This flag is separate from the load level tested in the callback, and it also holds back a
    // round that was started by another path.
    if (local->frame.IsCpuOverload == 1) {
        RSVP_TRACE(RSVP_DBG_EVENT, "CPU overload, skip this verification");
        return;
    }
    // One switch governs both the other RSVP instances and the slave, while the TEM check below
    // has its own. It is read once, so both parts of a round follow the same value.
    bool withInstances = local->peers.rsvpVerifySwitch != 0;
    if (withInstances) {
        for (RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList) {
            if (instance.pid == local->RsvpPid || instance.cmptState != RSVP_CMPT_REGISTERED)
                continue; // an absent one would never answer, and its verification never end
            RSVP_HA_RunRsvpDiPassiveSmoothFsm(RSVP_PASSMOOTH_EV_VERIFY, &instance, local);
            RSVP_HA_CancelRsvpDiCleanUpTimer(instance.pid, local);
        }
        // This instance was left out of the loop by its pid; its own part is started here, after
        // the others.
        RSVP_HA_StartRsvpDiInternalSmooth(0, local);
    }
    if (local->peers.temVerifySwitch != 0)
        RSVP_HA_RunTemPassiveSmoothFsm(RSVP_PASSMOOTH_EV_VERIFY, local);
    if (withInstances) {
        RSVP_TRACE(RSVP_DBG_EVENT, "RSVP send verify request to SLAVE RSVP.");
        RSVP_HA_RunNsrFsm(RSVP_NSR_EV_VERIFY, local);
    }
}

// Batch for the slave

static constexpr RSVP_TIMER_DEF_S kBatchBackupStartTimer{
    .slot = RSVP_TIMER_BATCH_BACKUP_START, .ms = kBatchStartMs, .refused = RSVP_CALLER_LOGS};

uint32_t RSVP_HA_StartBatchBackupTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({timer, local}))
        return RSVP_ERR;
    // One expiry two minutes later (120000 ms) leads to RSVP_ProcSendBBStartTimer, unless
    // RSVP_HA_SendBatchBackupBegin is called first and stops the timer.
    if (RSVP_StartTimer(timer, kBatchBackupStartTimer, local) != RSVP_OK)
        return RSVP_FAIL("[RSVP]: Failed to start send bb beging timer(TimeInterval = %u).", kBatchStartMs);
    return RSVP_OK;
}

uint32_t RSVP_ProcSendBBStartTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    // Cleared before the call below, which would otherwise try to stop a timer that has already
    // expired.
    local->backup.batchStartTimer = 0;
    RSVP_HA_SendBatchBackupBegin(local);
    return RSVP_OK;
}

uint32_t RSVP_HA_SendBatchBackupBegin(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Send batch backup begin to slave!");
    // When the batch begins ahead of the timer, the pending expiry must go, or it would raise a
    // second new-backup event. The deferred mark is cleared before the event, so the state machine
    // already sees a batch that is no longer waiting.
    RSVP_StopTimer(&local->backup.batchStartTimer, local);
    local->backup.isBatchDeferred = 0;
    return RSVP_HA_RunNsrFsm(RSVP_NSR_EV_NEW_BACKUP, local);
}
