/*
 * Turns reports that a peer component has come or gone into the work this needs. A handler
 * compares the reported status with the stored one and acts only on a difference. For TEM, LSC,
 * GFD and the other RSVP instances it then steps a component state machine; these share one rule
 * table, but each peer keeps its own state. The socket service has a machine of its own, and the
 * remaining peers are handled directly. Coming back leads to marking the peer up and, for most, to
 * a registration; going leads to a reset and, where data is synchronised, to the smoothing
 * machines. The stored status must be compared before it is overwritten.
 */
#include "core/peers/rsvp_cor_ha_status.h"

#include "basic/bfd/rsvp_bas_mmgr_gfdi.h"
#include "basic/distributed/rsvp_bas_dix.h"
#include "basic/distributed/rsvp_bas_mmgr_rsvpdi.h"
#include "basic/interface/rsvp_bas_ifm.h"
#include "basic/interface/rsvp_bas_mmgr_ifm.h"
#include "basic/label/rsvp_bas_mmgr_lsc.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "basic/route/rsvp_bas_mmgr_rm.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "basic/tunnel/rsvp_bas_mmgr_tem.h"
#include "core/bfd/rsvp_cor_bfd_subsm.h"
#include "core/bypass/rsvp_cor_frr_sweep.h"
#include "core/interface/rsvp_cor_if_lib.h"
#include "core/peers/rsvp_cor_ha_timer.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth_cleanup.h"
#include "core/smooth/rsvp_cor_ha_smooth_ifm.h"
#include "core/smooth/rsvp_cor_ha_smooth_lsc.h"
#include "core/smooth/rsvp_cor_ha_smooth_rsvp.h"
#include "core/smooth/rsvp_cor_ha_smooth_tem.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_job.h"
#include "platform/channel.h"
#include "platform/dix.h"
#include "platform/host.h"
#include "platform/ifm.h"
#include "platform/supervisor.h"
#include "platform/text.h"
#include "scheduler/rsvp_bas_job.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1203, "rsvp_cor_ha_status"};

// Component state machines

// clang-format off
#define ON(state, input, action, next) \
    {RSVP_CMPT_##state, RSVP_CMPT_EV_##input, RSVP_CMPT_ACT_##action, RSVP_CMPT_##next}
// No rule leads from DOWN straight to REGISTERED: AVAILABLE has to come first. REGISTERED on
// REGISTERED has a rule of its own, so a repeated answer runs the registration action again. Pairs
// without a rule, such as UNAVAILABLE in DOWN, get RSVP_CMPT_ACT_NONE, which the callers pass
// over.
static constexpr RSVP_FSM_RULE_S kComponentRules[] = {
    // in state    on input      do          go to
    ON(DOWN,       AVAILABLE,    AVAILABLE,  AVAILABLE),
    ON(AVAILABLE,  REGISTERED,   REGISTERED, REGISTERED),
    ON(AVAILABLE,  UNAVAILABLE,  DOWN,       DOWN),
    ON(REGISTERED, REGISTERED,   REGISTERED, REGISTERED),
    ON(REGISTERED, UNAVAILABLE,  DOWN,       DOWN),
};
#undef ON
// clang-format on
constinit const RSVP_CMPT_FSM g_astRsvpComponentFsmTable =
    RSVP_BuildFsm<RSVP_CMPT_FSM>(kComponentRules, RSVP_CMPT_ACT_NONE);

// Takes one step and tells the action, RSVP_ERR for an impossible state or input.
static uint32_t StepComponentFsm(const char *machine, uint32_t input, uint32_t *state, uint32_t *action,
                                 RSVP_LOCAL_DATA_S *local)
{
    // Both values index the table below, which has 4 by 4 cells. An input of 4 would read past the
    // row, and 0 would hit the unused column. On failure neither *state nor *action is written.
    if (input < RSVP_CMPT_EV_AVAILABLE || input > RSVP_CMPT_EV_UNAVAILABLE || *state < RSVP_CMPT_DOWN ||
        *state > RSVP_CMPT_REGISTERED)
        return RSVP_ASSERT("%s: input %u in state %u", machine, input, *state);
    // The cell is fetched and traced before *state is overwritten, as both need the old state.
    const RSVP_FSM_CELL_S &cell = g_astRsvpComponentFsmTable[*state][input];
    RSVP_TRACE(RSVP_DBG_EVENT, "[%s-COMPONENT-FSM is triggered! OldState:%u, Input:%u --> NewState:%u, Action:%u].",
               machine, *state, input, cell.next, cell.action);
    *state = cell.next;
    *action = cell.action;
    return RSVP_OK;
}

static void MarkUp(MmgrInst *inst, RSVP_LOCAL_DATA_S *local)
{
    // A missing instance is passed over, here and in MarkDownAndReset, so the callers can go on
    // with the rest of their work.
    if (inst)
        APPMMGR_SetPeerStatus(inst, MMGR_PEER_UP, local);
}
static void MarkDownAndReset(MmgrInst *inst, RSVP_LOCAL_DATA_S *local)
{
    if (!inst)
        return;
    APPMMGR_SetPeerStatus(inst, MMGR_PEER_DOWN, local);
    APPMMGR_ResetInstance(inst, local);
}

// The state has already moved on when the action runs, so whatever the action calls finds the new
// cmptState. A missing instance skips the registration but does not hold the state back.
uint32_t RSVP_HA_RunTemComponentFsm(uint32_t input, RSVP_LOCAL_DATA_S *local)
{
    uint32_t action = RSVP_CMPT_ACT_NONE;
    // The null check has to stay on the left: the address of cmptState is formed from 'local' only
    // once it has passed.
    if (RSVP_AnyNull({local}) ||
        StepComponentFsm("RSVP-TEM", input, &local->peers.tem.cmptState, &action, local) != RSVP_OK)
        return RSVP_ERR;
    MmgrInst *inst = local->peers.tem.inst;
    switch (action) {
    case RSVP_CMPT_ACT_AVAILABLE:
        if (inst) {
            MarkUp(inst, local);
            RSVP_ReliableSendCtrlMsgToTem(RSVP_TEM_REGISTER, 0, 0, 0, local);
        }
        break;
    case RSVP_CMPT_ACT_REGISTERED:
        RSVP_HA_RunTemPassiveSmoothFsm(RSVP_PASSMOOTH_EV_REGISTERED, local);
        break;
    case RSVP_CMPT_ACT_DOWN:
        // Both smoothing machines hear of the loss, the one for data sent to TEM and the one for
        // data expected from it, and they hear of it after the instance has been reset.
        MarkDownAndReset(inst, local);
        RSVP_HA_RunTemActiveSmoothFsm(RSVP_ACTSMOOTH_EV_PEER_DOWN, local);
        RSVP_HA_RunTemPassiveSmoothFsm(RSVP_PASSMOOTH_EV_PEER_DOWN, local);
        break;
    default:
        break;
    }
    return RSVP_OK;
}

// REGISTERED moves the state here but starts nothing: there is no passive smoothing in this
// function, only the active one, which is told when LSC goes.
uint32_t RSVP_HA_RunLscComponentFsm(uint32_t input, RSVP_LOCAL_DATA_S *local)
{
    uint32_t action = RSVP_CMPT_ACT_NONE;
    if (RSVP_AnyNull({local}) ||
        StepComponentFsm("RSVP-LSC", input, &local->peers.lsc.cmptState, &action, local) != RSVP_OK)
        return RSVP_ERR;
    MmgrInst *inst = local->peers.lsc.inst;
    if (action == RSVP_CMPT_ACT_AVAILABLE && !RSVP_AnyNull({inst})) {
        MarkUp(inst, local);
        RSVP_RegisterToLsc(local);
    }
    if (action == RSVP_CMPT_ACT_DOWN) {
        MarkDownAndReset(inst, local);
        RSVP_HA_RunLscActiveSmoothFsm(RSVP_ACTSMOOTH_EV_PEER_DOWN, local);
    }
    return RSVP_OK;
}

// The plainest of these machines: it registers when GFD comes and resets when it goes. No
// smoothing is run from here, and REGISTERED only changes the state.
uint32_t RSVP_HA_RunGfdComponentFsm(uint32_t input, RSVP_LOCAL_DATA_S *local)
{
    uint32_t action = RSVP_CMPT_ACT_NONE;
    if (RSVP_AnyNull({local}) ||
        StepComponentFsm("RSVP-GFD", input, &local->peers.gfd.cmptState, &action, local) != RSVP_OK)
        return RSVP_ERR;
    MmgrInst *inst = local->peers.gfd.inst;
    if (action == RSVP_CMPT_ACT_AVAILABLE && !RSVP_AnyNull({inst})) {
        MarkUp(inst, local);
        RSVP_SendGfdiRegisterMsg(local);
    }
    if (action == RSVP_CMPT_ACT_DOWN)
        MarkDownAndReset(inst, local);
    return RSVP_OK;
}

uint32_t RSVP_HA_RunRsvpDiComponentFsm(uint32_t input, RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    uint32_t action = RSVP_CMPT_ACT_NONE;
    if (RSVP_AnyNull({instance, local}) ||
        StepComponentFsm("RSVPDI", input, &instance->cmptState, &action, local) != RSVP_OK)
        return RSVP_ERR;
    switch (action) {
    case RSVP_CMPT_ACT_AVAILABLE:
        RSVP_HA_RunRsvpDiCmptFsmActionA(instance, local);
        break;
    case RSVP_CMPT_ACT_REGISTERED:
        if (!RSVP_FindGlobalJob(RSVP_JOB_RESTORE, local)) // which goes on with RSVP_AskInstancesForSmoothing
            RSVP_HA_RunRsvpDiPassiveSmoothFsm(RSVP_PASSMOOTH_EV_REGISTERED, instance, local);
        break;
    case RSVP_CMPT_ACT_DOWN:
        RSVP_HA_RunRsvpDiCmptFsmActionC(instance, local);
        break;
    default:
        break;
    }
    return RSVP_OK;
}

void RSVP_AskInstancesForSmoothing(RSVP_LOCAL_DATA_S *local)
{
    // Picks up the instances whose registration was answered while the restore job was there, when
    // the REGISTERED action started nothing. An instance whose passive smoothing has left
    // RSVP_PAS_INITIAL is already under way and is not started twice.
    for (RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList)
        if (instance.cmptState == RSVP_CMPT_REGISTERED && instance.passive.state == RSVP_PAS_INITIAL)
            RSVP_HA_RunRsvpDiPassiveSmoothFsm(RSVP_PASSMOOTH_EV_REGISTERED, &instance, local);
}

uint32_t RSVP_HA_RunRsvpDiCmptFsmActionA(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({instance, local}))
        return RSVP_ERR;
    MarkUp(instance->inst, local);
    // Of two instances the one with the lower PID registers. After a switchover the new master does, whichever it is:
    // the other one has heard of no change.
    const bool hasTakenOver = QOD_CpuTick2Ms(local->peers.promptPrimaryTick) != 0;
    // With PID 100 here and 200 there, 100 < 200 holds and this side sends; the other side finds
    // 200 < 100 false and waits. After a takeover the comparison is skipped, so 200 sends to 100
    // as well.
    if (instance->inst && (hasTakenOver || local->RsvpPid < instance->pid))
        RSVP_HA_SendRsvpDiRegisterMsgTommgr(instance, local);
    // Ends what RSVP_HA_RunRsvpDiCmptFsmActionC started: the instance is back in time, so the
    // clean-up for its PID must not run any more.
    RSVP_HA_CancelRsvpDiCleanUpTimer(instance->pid, local);
    return RSVP_OK;
}

uint32_t RSVP_HA_RunRsvpDiCmptFsmActionC(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({instance, local}))
        return RSVP_ERR;
    // The active version comes from a counter shared by the instances, the passive one is counted
    // per instance. With lastDiVersion at 7, the instance that goes now gets 8 and the next one to
    // go gets 9, whichever it is.
    instance->active.version = ++local->peers.lastDiVersion;
    instance->passive.version++; // what the instance does not refresh when it is back is aged
    // Gives the instance time to return. If it becomes available before the timer expires,
    // RSVP_HA_RunRsvpDiCmptFsmActionA cancels it.
    RSVP_HA_StartRsvpDiCleanUpTimer(instance->pid, local);
    MarkDownAndReset(instance->inst, local);
    RSVP_HA_RunRsvpDiActiveSmoothFsm(RSVP_ACTSMOOTH_EV_PEER_DOWN, instance, local);
    RSVP_HA_RunRsvpDiPassiveSmoothFsm(RSVP_PASSMOOTH_EV_PEER_DOWN, instance, local);
    return RSVP_OK;
}

// Status reports

static bool HasChanged(const char *peer, uint32_t oldStatus, const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local)
{
    // Only the status counts. A report that differs just in subStatus or cause is no change and
    // triggers nothing.
    if (oldStatus == partner->status)
        return false;
    // Both names in the trace follow from the new status: whatever is not RSVP_PEER_AVAILABLE is
    // shown as UNAVAILABLE.
    bool isBack = partner->status == RSVP_PEER_AVAILABLE;
    RSVP_TRACE(RSVP_DBG_EVENT, "Component %s detected that the state of Component %s was changed from %s to %s.",
               "RSVP", peer, isBack ? "UNAVAILABLE" : "AVAILABLE", isBack ? "AVAILABLE" : "UNAVAILABLE");
    return true;
}

static bool IsReportOfChange(const char *peer, uint32_t oldStatus, const HAF_PARTNER_S *partner,
                             RSVP_LOCAL_DATA_S *local)
{
    // Traced for unchanged reports too, unlike the message in HasChanged. Callers must ask before
    // they store the new status, or old and new would always be equal.
    RSVP_TRACE(RSVP_DBG_EVENT,
               "RSVP_HA: Process %s's status, (OldStatus = %u, NewStatus = %u, SubStatus = %u, Cause = %u).", peer,
               oldStatus, partner->status, partner->subStatus, partner->cause);
    return HasChanged(peer, oldStatus, partner, local);
}

static void StoreStatus(const HAF_PARTNER_S *partner, RSVP_PEER_S *peer)
{
    // Where this runs on every report, as for TEM, LSC, GFD and IFM, the tick is that of the
    // latest report. RM4, CSPF and DIX call it only after a change, so theirs is the time of the
    // last change.
    peer->status = partner->status;
    peer->subStatus = partner->subStatus;
    QOD_GetCpuTick(&peer->statusTick);
}

static uint32_t ComponentInput(const HAF_PARTNER_S *partner)
{
    // A status report can yield just these two inputs. RSVP_CMPT_EV_REGISTERED has to come from
    // elsewhere, by a direct call of the machine.
    return partner->status == RSVP_PEER_AVAILABLE ? uint32_t{RSVP_CMPT_EV_AVAILABLE}
                                                  : uint32_t{RSVP_CMPT_EV_UNAVAILABLE};
}

uint32_t RSVP_HA_ProcTemStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({partner, local}))
        return RSVP_ERR;
    RSVP_PEER_S &tem = local->peers.tem;
    // The machine runs before the status is stored, so during its actions tem.status still holds
    // the old value. Code called from there must look at cmptState instead.
    if (IsReportOfChange("TEM", tem.status, partner, local))
        RSVP_HA_RunTemComponentFsm(ComponentInput(partner), local);
    StoreStatus(partner, &tem);
    return RSVP_OK;
}

uint32_t RSVP_HA_ProcLscStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({partner, local}))
        return RSVP_ERR;
    RSVP_PEER_S &lsc = local->peers.lsc;
    if (IsReportOfChange("LSC", lsc.status, partner, local)) {
        TimerId *timer = &local->peers.lscReconnectTimer;
        // The reconnect timer covers the time without LSC: it is started before the machine
        // handles the loss and stopped only after the machine has handled the return.
        if (partner->status != RSVP_PEER_AVAILABLE)
            RSVP_HA_StartCompReconnectTimer(timer, RSVP_COMP_LSC, local);
        RSVP_HA_RunLscComponentFsm(ComponentInput(partner), local);
        if (partner->status == RSVP_PEER_AVAILABLE)
            RSVP_StopTimer(timer, local);
    }
    StoreStatus(partner, &lsc);
    return RSVP_OK;
}

uint32_t RSVP_HA_ProcGfdStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({partner, local}))
        return RSVP_ERR;
    RSVP_PEER_S &gfd = local->peers.gfd;
    if (IsReportOfChange("GFD", gfd.status, partner, local)) {
        if (partner->status != RSVP_PEER_AVAILABLE) {
            // BFD is told before the instance is reset. The reset here does not depend on the
            // component state; if that is not DOWN yet, the machine below resets the instance a
            // second time, so a reset must bear repetition.
            RSVP_BFD_OnGfdDown(local);
            MarkDownAndReset(gfd.inst, local);
        }
        RSVP_HA_RunGfdComponentFsm(ComponentInput(partner), local);
    }
    StoreStatus(partner, &gfd);
    return RSVP_OK;
}

uint32_t RSVP_HA_ProcBfdStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({partner, local}))
        return RSVP_ERR;
    // BFD keeps its status in its own structure, not in an RSVP_PEER_S, so StoreStatus does not
    // fit. There is no component machine and no registration either: uiBfdReady simply follows the
    // status.
    RSVP_LOCAL_BFD_S &bfd = local->bfd;
    uint32_t oldStatus = bfd.uiBfdPeerStatus;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "HA: Process BFDI Peer status, (OldStatus = %u, NewStatus = %u, SubStatus = %u, Cause = %u).", oldStatus,
               partner->status, partner->subStatus, partner->cause);
    if (!HasChanged("BFD", oldStatus, partner, local))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_EVENT, "BFDI Peer status(%u ---> %u)", oldStatus, partner->status);
    bfd.uiBfdPeerStatus = partner->status;
    QOD_GetCpuTick(&bfd.bfdStatusTick);
    if (partner->status == RSVP_PEER_AVAILABLE) {
        bfd.uiBfdReady = RSVP_BFD_PEER_UP;
        MarkUp(bfd.bfdInst, local);
    } else {
        bfd.uiBfdReady = RSVP_BFD_PEER_DOWN;
        MarkDownAndReset(bfd.bfdInst, local);
    }
    return RSVP_OK;
}

// The library verifies the interface data against the manager's, as long as that is there.
static void TellIfmLibrary(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local)
{
    void *lib = local->interface.ifmLib;
    if (!lib)
        return;
    IFM_LIB_NotifyIfmCompState(lib, partner);
    // The verify configuration is updated inside the arguments of this log call. Removing the log
    // line would remove the update with it.
    if (partner->status == RSVP_PEER_AVAILABLE)
        RSVP_IfmBlackBox(local, "[VERIFY]<INFO>[IFMLIB]Component avaliable, verify state = %u.\r\n",
                         RSVP_IFM_UpdateVerifyCfg(local));
}

uint32_t RSVP_HA_ProcIfmStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({partner, local}))
        return RSVP_ERR;
    RSVP_PEER_S &ifm = local->peers.ifm;
    if (IsReportOfChange("IFM", ifm.status, partner, local)) {
        // Cleared in both directions: a registration with the former manager does not count for
        // the one that comes back, which is asked again below.
        local->interface.ifmRegistered = 0;
        if (partner->status == RSVP_PEER_AVAILABLE) {
            MarkUp(ifm.inst, local);
            RSVP_SendIfmRegisterTommgr(local);
        } else {
            MarkDownAndReset(ifm.inst, local);
            // Smoothing and verification both need the manager as the other side, so neither may
            // stay marked as running once it is gone.
            RSVP_HA_CancelSmoothToIfm(local);
            local->interface.isVerifying = 0;
        }
    }
    StoreStatus(partner, &ifm);
    // Told of every report, even one without a change, and after the status has been stored.
    TellIfmLibrary(partner, local);
    return RSVP_OK;
}

uint32_t RSVP_HA_ProcSocketStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({partner, local}))
        return RSVP_ERR;
    RSVP_LOCAL_SOCKET_S &socket = local->socket;
    if (IsReportOfChange("SOCKET", socket.sockSvcStatus, partner, local)) {
        // The socket service has its own state machine with its own inputs, so ComponentInput
        // cannot be used. As with TEM, the status is stored after the machine has run; subStatus
        // is not kept.
        bool isBack = partner->status == RSVP_PEER_AVAILABLE;
        RSVP_HA_RunSocketCmptFsm(isBack ? RSVP_SOCK_CMPT_EV_SOCK_UP : RSVP_SOCK_CMPT_EV_SOCK_DOWN, local);
    }
    socket.sockSvcStatus = partner->status;
    QOD_GetCpuTick(&socket.sockCmptTick);
    return RSVP_OK;
}

uint32_t RSVP_HA_ProcRM4Status(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({partner, local}))
        return RSVP_ERR;
    RSVP_PEER_S &rm = local->peers.rm;
    if (!IsReportOfChange("RM4", rm.status, partner, local))
        return RSVP_OK;
    // Stored before acting, other than for TEM, LSC, GFD and IFM: the calls below already find the
    // new status.
    StoreStatus(partner, &rm);
    if (partner->status == RSVP_PEER_AVAILABLE) {
        MarkUp(rm.inst, local);
        RSVP_SendCtrlMsgToRM4(RSVP_RM_APPLY_SERVICE, local);
    } else {
        MarkDownAndReset(rm.inst, local);
        // What was applied for at the former RM is void. The next AVAILABLE report sends
        // RSVP_RM_APPLY_SERVICE again.
        local->route.isServiceApplied = 0;
    }
    return RSVP_OK;
}

// Path computation is back: what waited for it goes on, unless smoothing will start it at its end.
static uint32_t ResumeAfterCspf(RSVP_LOCAL_DATA_S *local)
{
    // Not an error: the work is only left to the end of smoothing, hence RSVP_OK.
    if (RSVP_ChkSmoothAndVerificationIsOver(local) == 0)
        return RSVP_OK;
    // A failure here does not stop the deferred batch backup below from starting, but it is what
    // the caller gets back as the result.
    uint32_t ret = RSVP_CreateBypassUpgradeJob(nullptr, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Failed to recover batch process task for find bypass event(ErrCode = %u).",
                   ret);
    if (local->backup.isBatchDeferred != 0)
        RSVP_HA_SendBatchBackupBegin(local);
    return ret;
}

uint32_t RSVP_HA_ProcCspfStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({partner, local}))
        return RSVP_ERR;
    RSVP_PEER_S &cspf = local->peers.cspf;
    if (!IsReportOfChange("CSPF", cspf.status, partner, local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Cspf status not changed, no need to process");
        return RSVP_OK;
    }
    // Has to precede ResumeAfterCspf if the work started there is to see CSPF as available. A
    // repeated AVAILABLE report then counts as unchanged and does not start that work again.
    StoreStatus(partner, &cspf);
    if (partner->status != RSVP_PEER_AVAILABLE) {
        MarkDownAndReset(cspf.inst, local);
        return RSVP_OK;
    }
    MarkUp(cspf.inst, local);
    return ResumeAfterCspf(local);
}

uint32_t RSVP_HA_ProcDixStatus(const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({partner, local}))
        return RSVP_ERR;
    RSVP_PEER_S &dix = local->peers.dix;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "HA: Process DIXI Peer status, (OldStatus = %u, NewStatus = %u, SubStatus = %u, Cause = %u).",
               dix.status, partner->status, partner->subStatus, partner->cause);
    if (!HasChanged("DIX", dix.status, partner, local))
        return RSVP_OK;
    StoreStatus(partner, &dix);
    if (partner->status != RSVP_PEER_AVAILABLE) {
        MarkDownAndReset(dix.inst, local);
        // The peers learnt through DIX go with it. After its return only the fixed peer is added
        // again here.
        RSVP_ForgetDixPeers(local);
        return RSVP_OK;
    }
    MarkUp(dix.inst, local);
    // The library is set up with the PID of the DIX component, so the old one is released and a
    // new one made on each return. dix.pid must be up to date by then: it is read here, not set.
    // While DIX is away the old library stays in place.
    RSVP_Free(&local->distributed.dixLib, local);
    local->distributed.dixLib = DIXLIB_Init(local->RsvpPid, dix.pid, local->frame.memHandles[RSVP_MEM_MMGR]);
    RSVP_TryAddFixDixPeer(local->LsrId, local);
    return RSVP_OK;
}

uint32_t RSVP_HA_ProcRsvpDiStatus(uint32_t pid, const HAF_PARTNER_S *partner, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({partner, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP_HA: Process status change of specific rsvp instance (PID = %u, status = %u) now!]", pid,
               partner->status);
    RSVP_DI_RSVP_CB_S *instance = RSVP_HA_GetRsvpDiCb(pid, local);
    // A report for a PID without a control block is refused; none is created here.
    if (!instance)
        return RSVP_FAIL("[Fail to get RSVPDI component CB!(PID = %u)]", pid);
    char name[64];
    // The PID in the name tells the instances apart in the trace. Eight hex digits at most give 22
    // characters and the terminator, well within the 64 bytes.
    snprintf_truncated_s(name, sizeof(name), "RSVPDI(PID=0x%x)", pid);
    if (HasChanged(name, instance->status, partner, local))
        RSVP_HA_RunRsvpDiComponentFsm(ComponentInput(partner), instance, local);
    // Stored after the machine has run and on every report, changed or not, so statusTick is the
    // time of the latest report.
    instance->status = partner->status;
    instance->subStatus = partner->subStatus;
    QOD_GetCpuTick(&instance->statusTick);
    return RSVP_OK;
}
