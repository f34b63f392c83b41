// An instance holds state that another one needs: its core has sent messages through the neighbour side of the others,
// and its neighbour side has handed received ones to their cores. Active: this instance sends all that again, by the
// job in rsvp_cor_ha_smooth_rsvp_job. Passive: it asks for it, and ages what was left out
// (rsvp_cor_ha_smooth_rsvp_aging). What no neighbour has renewed long afterwards is stale (rsvp_cor_ha_smooth_cleanup).
#include "core/smooth/rsvp_cor_ha_smooth_rsvp.h"

#include "basic/distributed/rsvp_bas_encdec_rsvpdi.h"
#include "basic/distributed/rsvp_bas_mmgr_rsvpdi.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "basic/peers/rsvp_bas_mmgr.h"
#include "core/distributed/rsvp_cor_di.h"
#include "core/hello/rsvp_cor_gr.h"
#include "core/hello/rsvp_cor_gr_fsm.h"
#include "core/hello/rsvp_cor_gr_nbr.h"
#include "core/reliable/rsvp_cor_srefresh_job.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth_cleanup.h"
#include "core/smooth/rsvp_cor_ha_smooth_rsvp_aging.h"
#include "core/smooth/rsvp_cor_ha_smooth_rsvp_job.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_nbr.h"
#include "platform/host.h"
#include "scheduler/rsvp_bas_dbg_count.h"

static constexpr RSVP_SOURCE_S kSource{1072, "rsvp_cor_ha_smooth_rsvp"};

const RSVP_SMOOTH_RUN_S *RSVP_HA_GetDiActiveSmoothInfo(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DI_RSVP_CB_S *instance = RSVP_HA_GetRsvpDiCb(pid, local);
    return instance ? &instance->active : nullptr;
}

const RSVP_SMOOTH_RUN_S *RSVP_HA_GetDiPassiveSmoothInfo(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DI_RSVP_CB_S *instance = RSVP_HA_GetRsvpDiCb(pid, local);
    return instance ? &instance->passive : nullptr;
}

static void LogStates(bool isPassive, uint32_t oldState, uint32_t newState, uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    char oldName[64];
    char newName[64];
    auto *parse = isPassive ? RSVP_ParsePassiveSmoothStateString : RSVP_ParseActiveSmoothStateString;
    parse(oldState, oldName, sizeof(oldName));
    parse(newState, newName, sizeof(newName));
    RSVP_LogSmoothStateChange(oldName, newName, "RSVPDI", pid, RSVP_SmoothReason(newState), local);
}

// The instance whose machine runs.
template <RSVP_SMOOTH_RUN_S RSVP_DI_RSVP_CB_S::*Run>
static RSVP_DI_RSVP_CB_S *InstanceOf(const RSVP_SMOOTH_RUN_S *run, RSVP_LOCAL_DATA_S *local)
{
    for (RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList)
        if (&(instance.*Run) == run)
            return &instance;
    return nullptr;
}

// Active

uint32_t RSVP_HA_CancelDiBatchUpdateEndMsg(const RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({instance, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP_HA]: Cancel batch update to rsvp instance(pid 0x%x) end msg.", instance->pid);
    void *probe = RSVP_NewSendEntry(instance->inst, uint32_t{RSVP_DI_KEY_CONTROL}, local);
    if (!probe)
        return RSVP_FAIL("Alloc user data mem for rsvp msg fail.");
    return RSVP_WithdrawFromChannel(instance->inst, RSVP_DI_BATCH_END, probe, local) == RSVP_ERR ? RSVP_ERR : RSVP_OK;
}

uint32_t RSVP_HA_CancelActiveRsvpDiSmooth(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_CancelRsvpDiSmoothJob(pid, local);
    RSVP_HA_CancelRsvpDiCleanUpTimer(pid, local);
    RSVP_DI_PARTNER_STAT_S *statistics = RSVP_HA_GetPartnerStatInfo(pid, local);
    if (!statistics)
        return RSVP_ASSERT("[Fail to get static info! RsvpPid:%d!]", pid);
    QOD_GetCpuTick(&statistics->smoothEnd);
    return RSVP_OK;
}

static void StartBatch(const RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsFirstInstance(local))
        RSVP_HA_NotifyNodeIdBasedGrAction(instance->pid, local);
    RSVP_HA_CreateRsvpDiSmoothJob(instance->pid, 1, local);
    RSVP_HA_StartRsvpDiCleanUpTimer(instance->pid, local);
}

static uint32_t ActActive(const RSVP_FSM_CELL_S &step, RSVP_SMOOTH_RUN_S *run, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DI_RSVP_CB_S *instance = InstanceOf<&RSVP_DI_RSVP_CB_S::active>(run, local);
    if (RSVP_AnyNull({instance}))
        return RSVP_ERR;
    switch (step.action) {
    case RSVP_ACTSMOOTH_ACT_BEGIN:
    case RSVP_ACTSMOOTH_ACT_RESTART:
        RSVP_HA_CancelDiBatchUpdateEndMsg(instance, local);
        RSVP_HA_CancelActiveRsvpDiSmooth(instance->pid, local);
        RSVP_HA_SendRsvpDiBatchUpdateBeginMsgTommgr(instance, local);
        break;
    case RSVP_ACTSMOOTH_ACT_START_BATCH:
        StartBatch(instance, local);
        run->version = ++local->peers.lastDiVersion;
        break;
    case RSVP_ACTSMOOTH_ACT_END:
        RSVP_HA_SendRsvpDiBatchUpdateEndMsgTommgr(instance, local);
        break;
    case RSVP_ACTSMOOTH_ACT_CANCEL_BATCH:
        RSVP_HA_CancelActiveRsvpDiSmooth(instance->pid, local);
        break;
    default:
        break;
    }
    LogStates(false, run->state, step.next, instance->pid, local);
    return RSVP_OK;
}

uint32_t RSVP_HA_RunRsvpDiActiveSmoothFsm(uint32_t event, RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_SMOOTH_MACHINE_S kMachine{.name = "RSVPDI-ACTIVE", .act = ActActive};
    if (RSVP_AnyNull({instance, local}) || RSVP_RunSmoothFsm(kMachine, &instance->active, event, local) != RSVP_OK)
        return RSVP_ERR;
    if (event != RSVP_ACTSMOOTH_EV_BEGIN_ACK || RSVP_IsRsvpDiSmoothJobRunning(instance->pid, local))
        return RSVP_OK;
    // A batch that cannot run begins anew. An end without it would have the other side age all it has.
    if (instance->active.state == RSVP_SMOOTH_SMOOTHING)
        return RSVP_RunSmoothFsm(kMachine, &instance->active, RSVP_ACTSMOOTH_EV_REQUEST, local);
    if (instance->active.state == RSVP_SMOOTH_VERIFYING)
        return RSVP_RunSmoothFsm(kMachine, &instance->active, RSVP_ACTSMOOTH_EV_VERIFY_REQUEST, local);
    return RSVP_OK;
}

// Passive

static void StartAging(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsFirstInstance(local)) {
        RSVP_TRACE(RSVP_DBG_GR, "[RSVP_GR: RSVP0 Begin To Age The Node_id Nbr]");
        RSVP_HA_RsvpDiAgingNodeIdNbr(instance->pid, local);
    }
    instance->markedCaches = 0;
    RSVP_HA_CreateRsvpDiAgingJob(instance->pid, local);
}

static uint32_t ActPassive(const RSVP_FSM_CELL_S &step, RSVP_SMOOTH_RUN_S *run, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DI_RSVP_CB_S *instance = InstanceOf<&RSVP_DI_RSVP_CB_S::passive>(run, local);
    if (RSVP_AnyNull({instance}))
        return RSVP_ERR;
    switch (step.action) {
    case RSVP_PASSMOOTH_ACT_REQUEST:
        RSVP_HA_SendRsvpDiSmoothRequestMsgTommgr(instance, local);
        break;
    case RSVP_PASSMOOTH_ACT_NEW_VERSION:
        if (RSVP_IsFirstInstance(local))
            RSVP_CleanupNbrRef(instance->pid, local);
        run->version++;
        RSVP_TRACE(RSVP_DBG_EVENT, "Increase di passive version(MyPid: 0x%x, DestDiPid: 0x%x, Ver: %u).\r\n",
                   local->RsvpPid, instance->pid, run->version);
        break;
    case RSVP_PASSMOOTH_ACT_START_AGING:
        StartAging(instance, local);
        RSVP_HA_StartRsvpDiCleanUpTimer(instance->pid, local);
        RSVP_HA_TryStartPathWlAgingJob(instance->pid, local);
        break;
    case RSVP_PASSMOOTH_ACT_VERIFY_REQUEST:
        RSVP_HA_SendRsvpDiVerificationRequestMsgTommgr(instance, local);
        break;
    case RSVP_PASSMOOTH_ACT_CANCEL_AGING:
        RSVP_HA_CancelDiAgingJob(instance->pid, local);
        break;
    default:
        break;
    }
    LogStates(true, run->state, step.next, instance->pid, local);
    return RSVP_OK;
}

// Aging that could not start is over: nothing may go on waiting for it.
static void EndAgingWithoutJob(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    if (instance->passive.state == RSVP_PAS_AGING && !RSVP_IsRsvpDiAgingJobRunning(instance->pid, local))
        RSVP_FinishRsvpDiAging(instance, local);
}

// It has stopped the clean-up, and caches may wait for it.
static void EndCutOffVerification(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_StartRsvpDiCleanUpTimer(instance->pid, local);
    RSVP_VerifyMarkedCaches(instance, local);
}

uint32_t RSVP_HA_RunRsvpDiPassiveSmoothFsm(uint32_t event, RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_SMOOTH_MACHINE_S kMachine{.isPassive = true, .act = ActPassive};
    if (RSVP_AnyNull({instance, local}))
        return RSVP_ERR;
    const uint32_t oldState = instance->passive.state;
    RSVP_FSM_CELL_S step{};
    if (!RSVP_GetPassiveSmoothFsm(&step, oldState - 1, event - 1))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "Run rsvp di passive smooth fsm.(MyPid: 0x%x, DestDiPid: 0x%x)(OldState:%d, Input:%d --> NewState:%d, "
               "Action:%d).\r\n",
               local->RsvpPid, instance->pid, oldState, event, step.next, step.action);
    const uint32_t ret = RSVP_RunSmoothFsm(kMachine, &instance->passive, event, local);
    if (event == RSVP_PASSMOOTH_EV_BATCH_END)
        EndAgingWithoutJob(instance, local);
    if (event == RSVP_PASSMOOTH_EV_BATCH_MISORDER_ACK && instance->passive.state == RSVP_PAS_NORMAL)
        EndCutOffVerification(instance, local);
    return ret;
}

// With itself

static void MakeUpForGrTimeouts(RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_NODEID_NBR_S &nbr : local->hello.nodeIdNbrTree)
        RSVP_MakeUpForGrTimeout({local->LsrId, nbr.nodeId}, &nbr.gr, local);
}

uint32_t RSVP_HA_StartRsvpDiInternalSmooth(uint32_t isSwitchover, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_DI_RSVP_CB_S *self = RSVP_HA_GetRsvpDiCb(local->RsvpPid, local);
    if (!self)
        return RSVP_ASSERT("[Fail to get smooth state! RsvpPid:%d!]", local->RsvpPid);
    if (self->active.state == RSVP_SMOOTH_SMOOTHING) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[Unexpected smooth state:%d!]", self->active.state);
        return RSVP_OK;
    }
    const uint32_t ret = RSVP_HA_CreateRsvpDiSmoothJob(self->pid, isSwitchover, local);
    local->smooth.isOwnSmoothingOwed = isSwitchover != 0 && ret != RSVP_OK;
    if (ret != RSVP_OK)
        return RSVP_ERR;

    if (isSwitchover != 0) {
        RSVP_HurryRefreshWalks(local);
        MakeUpForGrTimeouts(local);
    }
    if (RSVP_IsFirstInstance(local))
        RSVP_CleanupNbrRef(self->pid, local);
    RSVP_HA_CancelDiAgingJob(self->pid, local); // of the last time: it would take what is not renewed yet for stale
    RSVP_HA_StartRsvpDiCleanUpTimer(self->pid, local);
    self->active.state = RSVP_SMOOTH_SMOOTHING;
    self->active.version = ++local->peers.lastDiVersion;
    self->passive.state = RSVP_PAS_SMOOTHING;
    self->passive.version++;
    return RSVP_OK;
}

void RSVP_RetryOwnSmoothing(RSVP_LOCAL_DATA_S *local)
{
    if (local->smooth.isOwnSmoothingOwed && RSVP_IsMaster(local))
        RSVP_HA_StartRsvpDiInternalSmooth(1, local);
}

bool RSVP_IsOwnSmoothing(RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SMOOTH_RUN_S *run = RSVP_HA_GetDiActiveSmoothInfo(local->RsvpPid, local);
    return run && run->state == RSVP_SMOOTH_SMOOTHING;
}

static void Enter(bool isPassive, RSVP_SMOOTH_RUN_S *run, uint32_t state, RSVP_LOCAL_DATA_S *local)
{
    LogStates(isPassive, run->state, state, local->RsvpPid, local);
    run->state = state;
    QOD_GetCpuTick(&run->tick);
}

void RSVP_AgeAfterOwnSmoothing(RSVP_LOCAL_DATA_S *local)
{
    RSVP_DI_RSVP_CB_S *self = RSVP_HA_GetRsvpDiCb(local->RsvpPid, local);
    if (RSVP_AnyNull({self}))
        return;
    Enter(false, &self->active, RSVP_SMOOTH_NORMAL, local);
    Enter(true, &self->passive, RSVP_PAS_AGING, local);
    StartAging(self, local);
    RSVP_HA_TryStartPathWlAgingJob(self->pid, local);
    EndAgingWithoutJob(self, local);
}
