// At a PLR every protected LSP is bound to one bypass of its outgoing interface (RFC 4090 6.2). An attempt goes
//
//   start -> bypass check, or selection from the RROs -> bind request to the tunnel manager -> its answer -> end
//
// and is repeated by the recall timer, after a wait that grows, when it fails. The sub-LSPs of one P2MP out-branch take
// turns: while one of them is between start and end, the branch is marked as busy.
#include "core/bypass/rsvp_cor_frr_bind.h"

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/bypass/rsvp_bas_frr_match.h"
#include "basic/bypass/rsvp_bas_frr_trace.h"
#include "basic/cspf/rsvp_bas_cspf.h"
#include "basic/cspf/rsvp_bas_mmgr_cspf.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/bypass/rsvp_cor_frr_ack.h"
#include "core/bypass/rsvp_cor_frr_algorithm_nocspf.h"
#include "core/bypass/rsvp_cor_frr_check.h"
#include "core/bypass/rsvp_cor_frr_p2mp.h"
#include "core/bypass/rsvp_cor_frr_timer.h"
#include "core/detour/rsvp_cor_detour.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/path/rsvp_cor_path_update.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_session.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1133, "rsvp_cor_frr_bind"};

// An LSP has come up

uint32_t RSVP_CoreProcUpPsbFrr(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    if (RSVP_IsOneToOneProtected(psb)) {
        RSVP_EnsureFrrInfo(psb, local);
        RSVP_ProFrrDetour(psb, local);
        return RSVP_OK;
    }
    if (!RSVP_IsFacilityProtected(psb)) {
        RSVP_TRACE(RSVP_DBG_FRR, "No need to do frr binding since no need location protection.");
        return RSVP_OK;
    }
    if (uint32_t ret = RSVP_EnsureFrrInfo(psb, local); ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR, "Create Frr Info Failed(ErrCode = %u)(" RSVP_LSP_ID_FMT ").", ret,
                   RSVP_LSP_ID_ARGS(psb->leafKey));
        return RSVP_NO_MEMORY;
    }
    if (psb->frrInfo->bindingId != 0)
        RSVP_ASSERT("an LSP that is bound before it is up");
    RSVP_ChkRroForMpAvail(psb, psb->pathRro, local);
    return RSVP_ProcFrrBindWhenSENotEgress(psb, local);
}

uint32_t RSVP_ProcFrrBindWhenSENotEgress(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !RSVP_IsInSession(psb) || RSVP_AnyNull({psb->frrInfo}))
        return RSVP_ERR;
    if (RSVP_IsEgress(psb) || psb->lsp->session->style.style != RSVP_STYLE_SE)
        return RSVP_OK;
    if (RSVP_AddPsbToProtIf(psb, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR, "Create Prot-if(ifindex = 0x%x) failed.", psb->OutIfIndex);
        return RSVP_ERR;
    }
    RSVP_StartFrrBinding(psb, local);
    if (RSVP_IsP2mp(psb) && psb->outBranch)
        RSVP_StartOutbranchUpgrade(psb->outBranch, local);
    return RSVP_OK;
}

// The start of an attempt

static bool IsShared(const RSVP_OUT_BRANCH_S *outBranch)
{
    return RSVP_ListSize(outBranch->psbList) > 1;
}

uint32_t RSVP_StartFrrBinding(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !RSVP_IsInSession(psb) || RSVP_AnyNull({psb->outBranch}))
        return RSVP_ERR;
    const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
    RSVP_TRACE(RSVP_DBG_FRR,
               "BYPASS_ATTR:Start bind process, My pid is 0x%x. \r\n        (Src addr:0x%x, Dest addr:0x%x, Tunnel "
               "id:%d, Lsp id:%d, Leaf addr:0x%x, Subgroupid:0x%x, Subgrouporigid:0x%x).",
               local->RsvpPid, key.sender, key.destination, key.tunnelId, key.lspId, key.subLsp.leafDest,
               key.subLsp.subGroupId, key.subLsp.subGroupOrigId);
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_START, 0, local);
    if (!RSVP_CheckIfPsbNeedProcFRRBind(psb->lsp, psb, local)) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_NOT_NEEDED, 0, "BYPASS_ATTR:No need do frr binding processing.");
        return RSVP_OK;
    }
    if (!psb->frrInfo) {
        RSVP_FRR_COUNT(noFrrInfo, "No frr info, No need do frr binding processing.");
        return RSVP_OK;
    }
    RSVP_RetryFrrXcRequest(psb, local);

    if (IsShared(psb->outBranch) && (psb->outBranch->ProtFlag & RSVP_MP_NEXT_HOP) != 0 && !RSVP_IsBound(psb)) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_FOLLOWS_BRANCH, 0, "Already has sublsp binded, no need do bind processing.");
        RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:Proc Frr bind when out branch bind.");
        return RSVP_ProcFrrBindWhenOutBranchBinded(psb, local);
    }
    if (!RSVP_IsBypassAvailableForBindCheck(psb, local)) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_NO_BYPASS, 0, "Bind processing is not needed.");
        psb->frrInfo->bindSeqHigh = local->bypass.GlobalBypassSeqNoHigh;
        psb->frrInfo->bindSeqLow = local->bypass.GlobalBypassSeqNoLow;
        RSVP_ProcBindComplete(psb, local);
        return RSVP_OK;
    }
    RSVP_FRR_NOTE(RSVP_FRR_EV_NEEDED, 0, "Bind processing is needed.");
    if (RSVP_ProcBypassBindingforBindNeeded(psb, local) == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_FRR, "Bind proces failed.");
    return RSVP_ERR;
}

static void ForgetMergePoint(RSVP_TEMP_BIND_INFO_S *bind)
{
    bind->mergePoint = 0;
    bind->excludedRouter = 0;
    bind->mergePointLabel = RSVP_NONE;
    bind->isStarted = 1;
}

static uint32_t OpenAttempt(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!psb->tempBind && RSVP_CreateAndInitTempBindInfo(&psb->tempBind, local) != RSVP_OK)
        return RSVP_ERR;
    if (uint16_t tunnelId = psb->tempBind->main.bypassKey.tunnelId; tunnelId != 0)
        RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_CANDIDATE_DROPPED, tunnelId, local);
    RSVP_ClearBypassInfo(&psb->tempBind->main, local);
    ForgetMergePoint(psb->tempBind);
    if (psb->frrInfo->desiredType == 0)
        RSVP_RenewDesiredProtection(psb, local);
    return RSVP_OK;
}

static uint32_t SendBypassCheck(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    psb->tempBind->flags &= static_cast<uint8_t>(~RSVP_BIND_MP_SUPPLIED);
    const uint32_t ret = RSVP_SendMsgToCspf(RSVP_TECI_QUERY_HOP, psb, RSVP_CSPF_SERVICE_BYPASS_CHECK, local);
    if (ret == RSVP_OK)
        RSVP_CreateBypassUpgradeRateTimer(local);
    return ret;
}

uint32_t RSVP_ProcBypassBindingforBindNeeded(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->frrInfo, psb->outBranch}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Start Bypass Binding for Psb[Sessionid=%u, LspId=%u, S2lDest=0x%x]",
               psb->leafKey.tunnelId, psb->leafKey.lspId, psb->leafKey.subLsp.leafDest);
    if (OpenAttempt(psb, local) != RSVP_OK)
        return RSVP_ERR;
    if (psb->frrInfo->desiredType == 0) {
        RSVP_CountUp(local->bypass.count.notDesired);
        return RSVP_OK;
    }
    RSVP_OUT_BRANCH_S *outBranch = psb->outBranch;
    if (IsShared(outBranch) && (outBranch->ucFrrState & RSVP_OUTBRANCH_FRR_BUSY) != 0) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_BRANCH_BUSY, 0,
                      "RSVP process bypass binding, start frr bindingoutbranch frrstate is %d", outBranch->ucFrrState);
        RSVP_RetryBindingLater(psb, local);
        return RSVP_OK;
    }

    RSVP_TEMP_BIND_INFO_S *bind = psb->tempBind;
    bind->bindSeqHigh = local->bypass.GlobalBypassSeqNoHigh;
    bind->bindSeqLow = local->bypass.GlobalBypassSeqNoLow;
    RSVP_TRACE(RSVP_DBG_FRR, "Record binding sequence temp! (sequence high = %d, sequence low = %d)", bind->bindSeqHigh,
               bind->bindSeqLow);
    const uint32_t result = local->cspf.IsGlobalCspfEnable == 1 ? SendBypassCheck(psb, local)
                                                                : RSVP_ProcBypassBindingWithoutCspf(psb, local);
    return RSVP_ProcResultOfBypassBindingToCspf(psb, result, outBranch, local) == RSVP_OK ? RSVP_OK : result;
}

uint32_t RSVP_ProcResultOfBypassBindingToCspf(RSVP_PSB_S *psb, uint32_t result, RSVP_OUT_BRANCH_S *outBranch,
                                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, outBranch, local}))
        return RSVP_ERR;
    if (result != RSVP_OK) {
        RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_CHECK_FAILED, 0, local);
        if (RSVP_IsBound(psb) && IsShared(outBranch)) {
            RSVP_CountUp(local->bypass.count.branchRefused);
            return RSVP_ERR;
        }
        RSVP_RetryBindingLater(psb, local);
        return RSVP_OK;
    }
    if (!psb->tempBind) // the selection has found the binding to be the best
        return RSVP_OK;

    psb->tempBind->main.state = RSVP_SLOT_WAITING;
    outBranch->ucFrrState |= RSVP_IsBound(psb) ? RSVP_OUTBRANCH_FRR_UPGRADING : RSVP_OUTBRANCH_FRR_PROCESSING;
    RSVP_FRR_NOTE(RSVP_FRR_EV_CHECK_SENT, 0, "Process bypass binding, sent cspf msg for outbranch frrstate is %s",
                  (outBranch->ucFrrState & RSVP_OUTBRANCH_FRR_UPGRADING) != 0 ? "UPGRADING" : "PROCESSING");
    return RSVP_OK;
}

// Its end

bool RSVP_IsAttemptWaiting(const RSVP_PSB_S *psb)
{
    return psb->tempBind && psb->tempBind->main.state == RSVP_SLOT_WAITING;
}

void RSVP_ProcBindComplete(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!psb || !psb->tempBind || RSVP_IsAttemptWaiting(psb))
        return;
    ForgetMergePoint(psb->tempBind);
    if (psb->tempBind->recallTimer != 0)
        return;
    RSVP_DeleteUpdateFrrInfo(psb->tempBind, local);
    if (!RSVP_HasOpenRequest(psb->tempBind))
        RSVP_FreeTempBindInfo(&psb->tempBind, local);
}

void RSVP_EndBindAttempt(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (psb->outBranch && !RSVP_IsAttemptWaiting(psb))
        psb->outBranch->ucFrrState &= static_cast<uint8_t>(~RSVP_OUTBRANCH_FRR_BUSY);
    RSVP_ProcBindComplete(psb, local);
}

// Retries

void RSVP_RetryBindingLater(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    // A channel that refuses a request may have deleted the attempt with it.
    const bool hasRecord = psb->tempBind || RSVP_CreateAndInitTempBindInfo(&psb->tempBind, local) == RSVP_OK;
    if (!hasRecord || RSVP_StartRecallBindingTimer(psb, RSVP_RECALL_BASE_MS, local) != RSVP_OK)
        RSVP_FRR_COUNT(recallTimerFail, "Start recall binding timer failed, Proc bind fail!");
}

static void StartAfresh(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_FRR,
               "Frr recall timer expired, since the outbranch state is not binded, start bypass binding.");
    if (psb->tempBind) {
        RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_RECALL, psb->tempBind->main.bypassKey.tunnelId, local);
        RSVP_ClearBypassInfo(&psb->tempBind->main, local);
    }
    psb->frrInfo->bindSeqHigh = 0;
    psb->frrInfo->bindSeqLow = 0;
    RSVP_StartFrrBinding(psb, local);
    RSVP_ProcBindComplete(psb, local); // in case no attempt was needed any more
}

uint32_t RSVP_ProcRecallBindingTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    auto *psb = RSVP_TakeTimerParam<RSVP_PSB_S *>(param, local);
    if (!RSVP_IsInSession(psb))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR,
               "RSVP recall binding timer proc for Psb(egress addr:0x%x, src addr:0x%x, tunnel id:%d, lsp id:%d, "
               "s2ldest:0x%x).",
               RSVP_LSP_ID_ARGS(psb->leafKey), psb->leafKey.subLsp.leafDest);
    if (!psb->tempBind) {
        RSVP_TRACE(RSVP_DBG_FRR, "No binding request while request retrans timer expired.");
        return RSVP_OK;
    }
    psb->tempBind->recallTimer = 0;
    if (!RSVP_IsFullyConnected(psb)) {
        RSVP_FRR_COUNT(lspDown, "Lsp is down.");
        return RSVP_OK;
    }
    if (RSVP_AnyNull({psb->frrInfo}))
        return RSVP_ERR;

    RSVP_RetryFrrXcRequest(psb, local);
    if (psb->frrInfo->isXcPending) // the timer runs again
        return RSVP_OK;
    if (RSVP_RetryPsbUpdateFrrBindByRecallBindTimer(psb, local) != RSVP_OK)
        StartAfresh(psb, local);
    else
        RSVP_StartOutbranchUpgrade(psb->outBranch, local);
    return RSVP_OK;
}
