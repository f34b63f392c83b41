// Carries the decisions of the helper's state machine (rsvp_cor_gr_fsm) to the interface neighbours, in every instance
// of the router, and starts their work: rsvp_cor_gr_path sends state again, rsvp_cor_gr_job removes it.
//
// A neighbour's version rises with each recovery. Its PSBs and caches take the new version as the neighbour signals
// them again; what still has an old one when the recovery time ends is aged.
#include "core/hello/rsvp_cor_gr.h"

#include "basic/distributed/rsvp_bas_encdec_rsvpdi.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "core/backup/rsvp_cor_ha_rbackup_nbr.h"
#include "core/distributed/rsvp_cor_di.h"
#include "core/hello/rsvp_cor_gr_job.h"
#include "core/hello/rsvp_cor_gr_path.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_nbr.h"
#include "platform/calendar.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1059, "rsvp_cor_gr"};

// The five actions

static bool HasFlag(const RSVP_GR_ACTION_NOTIFY_S *notify, uint8_t flag)
{
    return (notify->flags & flag) != 0;
}

static void SetAction(RSVP_NBR_S *nbr, uint8_t action, uint8_t flags)
{
    nbr->gr.action = action;
    nbr->gr.actionFlags = flags;
}

static void StopSending(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CancelGrPathJob(nbr, local);
    RSVP_CancelRecoveryPathJob(nbr, local);
}

static void StopAging(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CancelGrAgingJob(nbr, local);
    RSVP_CancelNodeIdGrAgingJob(nbr, local);
}

uint32_t RSVP_ProcGrActionNone(RSVP_NBR_S *nbr, const RSVP_GR_ACTION_NOTIFY_S *notify, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, notify, local}))
        return RSVP_ERR;
    if (nbr->gr.action == RSVP_GR_ACTION_NONE)
        return RSVP_OK;
    SetAction(nbr, RSVP_GR_ACTION_NONE, notify->flags);
    StopSending(nbr, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcGrActionSelfRefreshing(RSVP_NBR_S *nbr, const RSVP_GR_ACTION_NOTIFY_S *notify,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, notify, local}))
        return RSVP_ERR;
    if (nbr->gr.action == RSVP_GR_ACTION_SELF_REFRESHING)
        return RSVP_OK;
    SetAction(nbr, RSVP_GR_ACTION_SELF_REFRESHING, notify->flags);
    StopSending(nbr, local);
    StopAging(nbr, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcGrActionRecovering(RSVP_NBR_S *nbr, const RSVP_GR_ACTION_NOTIFY_S *notify, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, notify, local}))
        return RSVP_ERR;
    // During a recovery the neighbour may change its mind about RecoveryPath messages; what it has recovered stands.
    const bool isUnderWay = nbr->gr.action == RSVP_GR_ACTION_RECOVERING || RSVP_IsSendingGrPaths(nbr, local);
    SetAction(nbr, RSVP_GR_ACTION_RECOVERING, notify->flags);
    StopAging(nbr, local);

    if (!isUnderWay || HasFlag(notify, RSVP_GR_FLAG_RESTARTED_AGAIN)) {
        nbr->gr.version++;
        nbr->gr.restartSecond = notify->aliveFor == 0 ? 0 : QOD_SecondNow() - notify->aliveFor;
        RSVP_CancelGrPathJob(nbr, local);
        RSVP_StartGrPathJob(nbr, local);
    }
    if (!HasFlag(notify, RSVP_GR_FLAG_RECOVERY_PATH))
        RSVP_CancelRecoveryPathJob(nbr, local);
    else if (nbr->gr.recoveryPathTimer == 0)
        RSVP_StartRecoveryPathJob(nbr, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcGrActionAging(RSVP_NBR_S *nbr, const RSVP_GR_ACTION_NOTIFY_S *notify, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, notify, local}))
        return RSVP_ERR;
    RSVP_NBR_GR_INFO_S &gr = nbr->gr;
    if (gr.antiShakeTimer != 0) {
        if (gr.action != RSVP_GR_ACTION_AGING)
            gr.action = RSVP_GR_ACTION_NONE;
        return RSVP_OK;
    }
    RSVP_StartAntiShakeTimer(nbr, local);
    SetAction(nbr, RSVP_GR_ACTION_AGING, notify->flags);
    StopSending(nbr, local);

    const uint32_t ret = HasFlag(notify, RSVP_GR_FLAG_BY_NODE_ID) ? RSVP_CreateNodeIdGrAgingJob(nbr, local)
                                                                  : RSVP_CreateGrAgingJob(nbr, local);
    if (ret == RSVP_BKGD_COMPLETE) {
        RSVP_StopTimer(&gr.antiShakeTimer, local);
        SetAction(nbr, RSVP_GR_ACTION_NONE, notify->flags & ~RSVP_GR_FLAG_BY_NODE_ID);
    }
    return RSVP_OK;
}

// The loss of the session between the LSR-IDs deletes nothing: those LSPs go when their state times out.
uint32_t RSVP_ProcGrActionDeleteLsp(RSVP_NBR_S *nbr, const RSVP_GR_ACTION_NOTIFY_S *notify, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, notify, local}))
        return RSVP_ERR;
    StopSending(nbr, local);
    if (HasFlag(notify, RSVP_GR_FLAG_BY_NODE_ID)) {
        SetAction(nbr, RSVP_GR_ACTION_NONE, 0);
        return RSVP_OK;
    }
    SetAction(nbr, RSVP_GR_ACTION_DELETE_LSP, notify->flags);
    RSVP_CreateHelloDeleteLspJob(nbr, local);
    return RSVP_OK;
}

// Applying an action

bool RSVP_IsNeedProNbrGrAction(const RSVP_NBR_S *nbr, const RSVP_GR_ACTION_NOTIFY_S *notify, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, notify, local}))
        return false;
    if (nbr->gr.isOwnHello == 1 || nbr->hello.peerInstance == 0)
        return true;
    const bool isEnding = notify->action == RSVP_GR_ACTION_NONE || notify->action == RSVP_GR_ACTION_AGING ||
                          notify->action == RSVP_GR_ACTION_DELETE_LSP;
    if (isEnding && nbr->gr.state == RSVP_GR_NORMAL)
        return true;
    RSVP_TRACE(RSVP_DBG_GR,
               "No need pro Gr action for node-id trigger Nbr[%x,%x]NbrSrcInstance[%u]GrAction[%u]GrFsm[%u]",
               nbr->key.localAddr, nbr->key.nbrAddr, nbr->hello.peerInstance, notify->action, nbr->gr.state);
    return false;
}

uint32_t RSVP_ProcGrAction(RSVP_NBR_S *nbr, const RSVP_GR_ACTION_NOTIFY_S *notify, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, notify, local}))
        return RSVP_ERR;
    if (!RSVP_IsNeedProNbrGrAction(nbr, notify, local)) {
        RSVP_TRACE(RSVP_DBG_GR, "No need to process GR action notify triggled by node-id hello.");
        return RSVP_OK;
    }
    switch (notify->action) {
    case RSVP_GR_ACTION_NONE:
        return RSVP_ProcGrActionNone(nbr, notify, local);
    case RSVP_GR_ACTION_SELF_REFRESHING:
        return RSVP_ProcGrActionSelfRefreshing(nbr, notify, local);
    case RSVP_GR_ACTION_RECOVERING:
        return RSVP_ProcGrActionRecovering(nbr, notify, local);
    case RSVP_GR_ACTION_AGING:
        return RSVP_ProcGrActionAging(nbr, notify, local);
    case RSVP_GR_ACTION_DELETE_LSP:
        return RSVP_ProcGrActionDeleteLsp(nbr, notify, local);
    default:
        RSVP_TRACE(RSVP_DBG_GR, "Unkown GR action type: 0x%x.", notify->action);
        return RSVP_ASSERT("graceful-restart action %u", notify->action);
    }
}

uint32_t RSVP_ProcNotifyGrAction(RSVP_NBR_S *nbr, const RSVP_GR_ACTION_NOTIFY_S *notify, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, notify, local}))
        return RSVP_ERR;
    const RSVP_NBR_GR_INFO_S old = nbr->gr;
    const uint32_t ret = RSVP_ProcGrAction(nbr, notify, local);
    const RSVP_NBR_GR_INFO_S &now = nbr->gr;
    RSVP_TRACE(RSVP_DBG_GR, "GR action of Nbr[%x,%x]: action %u -> %u, flags 0x%x -> 0x%x, version %u -> %u.",
               nbr->key.localAddr, nbr->key.nbrAddr, old.action, now.action, old.actionFlags, now.actionFlags,
               old.version, now.version);
    if (now.action != old.action || now.actionFlags != old.actionFlags || now.version != old.version)
        RSVP_HA_RealBkpUpdateNbr(nbr, local);
    return ret;
}

static void ApplyHere(const RSVP_GR_ACTION_NOTIFY_S &notify, RSVP_LOCAL_DATA_S *local)
{
    if (notify.localAddr != local->LsrId) {
        if (RSVP_NBR_S *nbr = RSVP_GetNbr(&notify.localAddr, &notify.nbrAddr, local))
            RSVP_ProcNotifyGrAction(nbr, &notify, local);
        return;
    }
    for (RSVP_NBR_S &nbr : local->model.nbrTree)
        if (nbr.NbrNodeId == notify.nbrAddr)
            RSVP_ProcNotifyGrAction(&nbr, &notify, local);
}

uint32_t RSVP_NotifyGrAction(const RSVP_GR_ACTION_NOTIFY_S *notify, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({notify, local}))
        return RSVP_ERR;
    for (const RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList)
        if (instance.pid != local->RsvpPid)
            RSVP_SendGrActionNotifyMsgTommgr(notify, instance.pid, local);

    RSVP_GR_ACTION_NOTIFY_S own = *notify;
    if (own.localAddr == local->LsrId)
        own.flags |= RSVP_GR_FLAG_BY_NODE_ID;
    ApplyHere(own, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcNotifyGrActionMsg(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, local}))
        return RSVP_ERR;
    RSVP_GR_ACTION_NOTIFY_S notify{};
    if (uint32_t ret = RSVP_DecTlv_NotifyGrAction(tlv, &notify, local); ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_GR, "Fails to decode notify gr action(ErrCode = %u).", ret);
        return ret;
    }
    if (notify.localAddr == local->LsrId) // the neighbours here have links, and perhaps Hellos, of their own
        notify.flags |= RSVP_GR_FLAG_BY_NODE_ID;
    ApplyHere(notify, local);
    return RSVP_OK;
}

// After a switchover or a smoothing

// The actions are applied to interface neighbours only: a node-identifier neighbour has its own in fsmAction.
uint32_t RSVP_HA_NotifyNodeIdBasedGrAction(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    for (const RSVP_NODEID_NBR_S &nbr : local->hello.nodeIdNbrTree) {
        RSVP_GR_ACTION_NOTIFY_S notify{nbr.nodeId, local->LsrId, nbr.gr.fsmAction};
        if (notify.action == RSVP_GR_ACTION_RECOVERING && (nbr.gr.capability & RSVP_GR_CAP_RECOVERY_PATH) != 0)
            notify.flags = RSVP_GR_FLAG_RECOVERY_PATH;
        RSVP_SendGrActionNotifyMsgTommgr(&notify, pid, local);
    }
    return RSVP_OK;
}

uint32_t RSVP_RecoverGrDeleteAction(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    if (nbr->key.localAddr == local->LsrId) {
        nbr->gr.action = RSVP_GR_ACTION_NONE;
        return RSVP_OK;
    }
    StopSending(nbr, local);
    RSVP_CreateHelloDeleteLspJob(nbr, local);
    return RSVP_OK;
}

static void ResumeSending(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CancelGrPathJob(nbr, local);
    RSVP_StartGrPathJob(nbr, local);
    if ((nbr->gr.actionFlags & (RSVP_GR_FLAG_RECOVERY_PATH | RSVP_GR_FLAG_NO_RESTART)) != RSVP_GR_FLAG_RECOVERY_PATH)
        return;
    RSVP_CancelRecoveryPathJob(nbr, local);
    RSVP_StartRecoveryPathJob(nbr, local);
}

static void ResumeAging(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    StopAging(nbr, local);
    const uint32_t byInterface = RSVP_CreateGrAgingJob(nbr, local);
    const uint32_t byNodeId = RSVP_CreateNodeIdGrAgingJob(nbr, local);
    if (byInterface == RSVP_BKGD_COMPLETE && byNodeId == RSVP_BKGD_COMPLETE)
        nbr->gr.action = RSVP_GR_ACTION_NONE;
}

uint32_t RSVP_RecoverGrAction(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    switch (nbr->gr.action) {
    case RSVP_GR_ACTION_RECOVERING:
        ResumeSending(nbr, local);
        return RSVP_OK;
    case RSVP_GR_ACTION_AGING:
        ResumeAging(nbr, local);
        return RSVP_OK;
    case RSVP_GR_ACTION_DELETE_LSP:
        return RSVP_RecoverGrDeleteAction(nbr, local);
    default:
        return RSVP_OK;
    }
}
