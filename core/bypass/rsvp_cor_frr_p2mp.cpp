// Facility backup of a P2MP LSP protects each out-branch as a whole (RFC 4875 15.1). The first of its sub-LSPs selects
// a bypass like any LSP; the others follow: they take over that binding, identifier and all. 'ucFrrState' of the branch
// is the highest state that one of its PSBs has.
#include "core/bypass/rsvp_cor_frr_p2mp.h"

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/bypass/rsvp_bas_frr_branch.h"
#include "basic/bypass/rsvp_bas_frr_commit.h"
#include "basic/bypass/rsvp_bas_frr_match.h"
#include "basic/bypass/rsvp_bas_frr_route.h"
#include "basic/bypass/rsvp_bas_frr_trace.h"
#include "basic/label/rsvp_bas_mmgr_lsc.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/bypass/rsvp_cor_frr_ack.h"
#include "core/bypass/rsvp_cor_frr_bind.h"
#include "core/bypass/rsvp_cor_frr_unbind.h"
#include "core/lsp/rsvp_cor_lsp_frr.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"

static constexpr RSVP_SOURCE_S kSource{1135, "rsvp_cor_frr_p2mp"};

#define BRANCH_FMT "Outbranch nbraddr:0x%x, ifindex:0x%x"
#define BRANCH_ARGS(outBranch) (outBranch)->key.nbrAddr, (outBranch)->key.ifIndex

static constexpr uint8_t kUpgradeBits = RSVP_OUTBRANCH_FRR_UPGRADING | RSVP_OUTBRANCH_FRR_NEED_UPGRADE;

static bool HasState(const RSVP_OUT_BRANCH_S *outBranch, uint8_t bit)
{
    return (outBranch->ucFrrState & bit) != 0;
}

static void ClearState(RSVP_OUT_BRANCH_S *outBranch, uint8_t bits)
{
    outBranch->ucFrrState &= static_cast<uint8_t>(~bits);
}

// The state of the branch

static void RaiseState(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_OUT_BRANCH_S *outBranch = psb->outBranch;
    RSVP_FRR_INFO_S *frr = psb->frrInfo;
    const uint8_t own = RSVP_PsbFrrState(psb, local);
    if ((outBranch->ucFrrState & ~kUpgradeBits) < own)
        outBranch->ucFrrState |= own;
    if (!RSVP_IsSlave(local) || !frr->isBranchBinding)
        return;
    frr->isBranchBinding = false;
    outBranch->mergePointAddr = frr->p2mpMergePoint;
    outBranch->BindingId = frr->bindingId;
    outBranch->ProtFlag = frr->mergePointKind;
}

static void ResetState(RSVP_OUT_BRANCH_S *outBranch)
{
    outBranch->ucFrrState = 0;
    outBranch->ProtFlag = 0;
    outBranch->mergePointAddr = 0;
}

static bool IsAnotherBeingBound(const RSVP_PSB_S *psb)
{
    for (const RSVP_PSB_S &other : psb->outBranch->psbList) {
        if (&other == psb || !other.frrInfo || RSVP_IsBound(&other) || !other.tempBind)
            continue;
        if (RSVP_IsAttemptWaiting(&other) || RSVP_HasOpenRequest(other.tempBind))
            return true;
    }
    return false;
}

// The branch is in the state of the PSB that goes: it falls to that of the others.
static void FallToOthers(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_OUT_BRANCH_S *outBranch = psb->outBranch;
    if (outBranch->ucFrrState == 0) {
        RSVP_TRACE(RSVP_DBG_FRR, "The outbranch frr state is no bind when unbind psb");
        return;
    }
    if (HasState(outBranch, RSVP_OUTBRANCH_FRR_PROCESSING)) {
        if (!IsAnotherBeingBound(psb))
            ResetState(outBranch);
        return;
    }

    RSVP_PSB_S *same = nullptr;
    RSVP_PSB_S *lower = nullptr;
    RSVP_GetPsbToAdjustFrrState(psb, &same, &lower, local);
    if (same)
        return;
    RSVP_TRACE(RSVP_DBG_FRR, "Can not find SameFRRPsb when unbind psb");
    if (lower && HasState(outBranch, RSVP_OUTBRANCH_FRR_INUSE))
        outBranch->ucFrrState = RSVP_OUTBRANCH_FRR_BINDED;
    else
        ResetState(outBranch);
}

static void LowerState(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_OUT_BRANCH_S *outBranch = psb->outBranch;
    const uint8_t own = RSVP_PsbFrrState(psb, local);
    RSVP_TRACE(RSVP_DBG_FRR,
               "upgrade outbranch frr info when unbind psb. psb NewFrrState is 0x%x, outBranch frr state is 0x%x.", own,
               outBranch->ucFrrState);
    if (RSVP_ListSize(outBranch->psbList) == 1) {
        RSVP_TRACE(RSVP_DBG_FRR, "There is only one psb under outbranch when unbind psb");
        ResetState(outBranch);
        return;
    }
    const uint8_t upgrade = outBranch->ucFrrState & kUpgradeBits;
    ClearState(outBranch, kUpgradeBits);
    if (outBranch->ucFrrState == own)
        FallToOthers(psb, local);
    if (outBranch->ucFrrState != 0)
        outBranch->ucFrrState |= upgrade;
    RSVP_TRACE(RSVP_DBG_FRR, "OutBranch frr state change to 0x%x", outBranch->ucFrrState);
}

void RSVP_UpdateOutBranchFrrInfo(RSVP_PSB_S *psb, uint32_t event, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->outBranch}) || !psb->frrInfo)
        return;
    if (event == RSVP_OUTBRANCH_PSB_ADDED)
        RaiseState(psb, local);
    else if (event == RSVP_OUTBRANCH_PSB_REMOVED)
        LowerState(psb, local);
    else
        RSVP_ASSERT("event %u of an out-branch", event);
}

// Following

void RSVP_AddPsbToByProtIf(RSVP_PSB_S *psb, RSVP_BYPASS_PROT_IF_INFO_S *node, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, node, local}) || RSVP_AnyNull({psb->frrInfo}))
        return;
    psb->frrInfo->leafKey = psb->leafKey;
    RSVP_TreeInsert(node->boundTree, psb->frrInfo);
    if (RSVP_IsProtectedCompletely(psb))
        RSVP_TRACE(RSVP_DBG_FRR, "LSP is protected completely.");
}

// The node of the bypass through which the PSB may be bound, or null.
static RSVP_BYPASS_PROT_IF_INFO_S *NodeToFollow(RSVP_PSB_S *psb, const RSVP_SESSION_KEY_S &bypassKey,
                                                RSVP_LOCAL_DATA_S *local)
{
    const RSVP_BYPASS_TUNNEL_S *bypass = RSVP_FindBypass(bypassKey, local);
    RSVP_BYPASS_PROT_IF_INFO_S *node = bypass ? RSVP_TreeFind(bypass->protIfTree, psb->OutIfIndex) : nullptr;
    if (!bypass) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_FOLLOW_NO_BYPASS, 0, "Can not find bypass tunnel when do other lsp bind setting.");
    } else if (!node) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_FOLLOW_NO_NODE, 0, "Can not find protIf When do other lsp bind setting.");
    } else if (node->state != RSVP_BYPASS_IF_NORMAL) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_FOLLOW_NODE_GOING, 0, "The state of ProtIf is not normal, it's %d.", node->state);
        return nullptr;
    }
    return node;
}

// The identifier goes back with the last PSB that has it, which ends the upgrade of the branch.
static void LeaveOldBinding(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_RemovePsbFromBypProtIf(psb, local);
    RSVP_PSB_S *sharer = nullptr;
    RSVP_GetOtherNeedFrrUpgradePsb(psb, &sharer, local);
    if (sharer)
        return;
    RSVP_ReleaseFrrBindingId(&psb->frrInfo->bindingId, local);
    ClearState(psb->outBranch, RSVP_OUTBRANCH_FRR_NEED_UPGRADE);
}

static void CopyBinding(RSVP_PSB_S *psb, const RSVP_FRR_INFO_S *from, RSVP_LOCAL_DATA_S *local)
{
    RSVP_FRR_INFO_S *frr = psb->frrInfo;
    RSVP_SetPsbBasicFrrInfo(frr, from, local);
    frr->bandwidth = from->bandwidth;
    frr->mergePointKind = from->mergePointKind;
    frr->desiredType = from->desiredType;
    frr->isReselect = from->isReselect;
    frr->penultimateFlags = from->penultimateFlags;
    frr->isXcPending = false;
    frr->mergePointLabel = psb->LabelFromDownStream;
    if (RSVP_IsP2mp(psb) && psb->outSubGroup) {
        frr->plrSender.subGroupId = psb->outSubGroup->key.subGroupId;
        frr->plrSender.subGroupOrigId = psb->outSubGroup->key.subGroupOrigId;
    }
    RSVP_CalcFrrBwRequirement(psb, local);
}

// A failure leaves the PSB as it was.
static bool TakeOverBinding(RSVP_PSB_S *psb, const RSVP_FRR_INFO_S *from, RSVP_LOCAL_DATA_S *local)
{
    RSVP_BYPASS_PROT_IF_INFO_S *node = NodeToFollow(psb, from->bypassKey, local);
    if (!node || from->isXcPending) // without its cross-connect that binding protects nobody yet
        return false;
    RSVP_FRR_INFO_S update{.mergePoint = from->mergePoint};
    if (RSVP_ConstructBypassEro(psb, &update, local) != RSVP_OK) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_FOLLOW_NO_ROUTE, 0, "Failed to calculate bypass ero number(" RSVP_LSP_ID_FMT ").",
                      RSVP_LSP_ID_ARGS(psb->leafKey));
        return false;
    }

    if (RSVP_IsBound(psb))
        LeaveOldBinding(psb, local);
    CopyBinding(psb, from, local);
    RSVP_Free(&psb->frrInfo->route, local);
    psb->frrInfo->route = update.route;
    RSVP_AddPsbToByProtIf(psb, node, local);
    psb->outBranch->ProtFlag = from->mergePointKind;
    psb->outBranch->mergePointAddr = from->p2mpMergePoint;
    psb->outBranch->ucFrrState |= RSVP_OUTBRANCH_FRR_BINDED;
    return true;
}

static uint32_t FollowLater(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!psb->tempBind) {
        RSVP_TRACE(
            RSVP_DBG_FRR,
            "Proc Bind for s2l failed, create bypass info& recall later.Psb[Sessionid=%u, LspId=%u, S2lDest=0x%x]",
            psb->leafKey.tunnelId, psb->leafKey.lspId, psb->leafKey.subLsp.leafDest);
        if (RSVP_CreateAndInitTempBindInfo(&psb->tempBind, local) != RSVP_OK) {
            RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_FOLLOW_NO_MEMORY, 0, local);
            return RSVP_NO_MEMORY;
        }
    }
    RSVP_RetryBindingLater(psb, local);
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_FOLLOW_LATER, 0, local);
    return RSVP_ERR;
}

uint32_t RSVP_ProcFrrBind4SubLsp(RSVP_PSB_S *psb, const RSVP_PSB_S *bound, bool isLastTry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, bound, local}) || RSVP_AnyNull({psb->frrInfo, bound->frrInfo}))
        return RSVP_ERR;
    if (!RSVP_IsFullyConnected(psb)) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_FOLLOW_DOWN, 0, "Lsp is down.");
        return RSVP_ERR;
    }
    if (!TakeOverBinding(psb, bound->frrInfo, local)) {
        if (!isLastTry)
            return FollowLater(psb, local);
        RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_FOLLOW_GIVEN_UP, 0, local);
        return RSVP_ERR;
    }
    RSVP_DeleteTempBindInfo(psb, local);
    RSVP_NotifyFrrBindRROInfo2Nbr(psb, local);
    RSVP_HA_RealBkpUpdateLsp(psb, local);
    RSVP_SendBypassBindingEventLog(psb, RSVP_EVENT_BYPASS_BOUND, local);
    return RSVP_OK;
}

// Another PSB that has the binding of the branch, or null.
static const RSVP_PSB_S *FindLeader(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_ListSize(psb->outBranch->psbList) < 2 || (psb->outBranch->ProtFlag & RSVP_MP_NEXT_HOP) == 0) {
        RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_FOLLOW_NOTHING, 0, local);
        return nullptr;
    }
    RSVP_PSB_S *leader = nullptr;
    RSVP_PSB_S *other = nullptr;
    RSVP_GetBindedPsb(psb, &leader, &other, local);
    if (leader)
        return leader;
    RSVP_TRACE(RSVP_DBG_FRR, "Binding success sublsp cannot be found.(" RSVP_LSP_ID_FMT ").",
               RSVP_LSP_ID_ARGS(psb->leafKey));
    RSVP_RecordLspLastError(RSVP_LASTERR_NO_MATCH_PSB, psb->InIfIndex, &psb->leafKey,
                            "The binded sublsp cannot be found when outbranch is bound ", local);
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_FOLLOW_NO_LEADER, 0, local);
    return nullptr;
}

static void TellLabelController(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_GetPsbNbrNodeFromDownStreamNbrPsb(psb, local)) {
        RSVP_ASSERT("a bound PSB without its downstream node");
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "RSVP Proc Frr Bind When Out Branch Binded failed, can not get Psb Nbr Node(" RSVP_LEAF_FMT
                   ", PrevHopAddr:0x%x, NextHopAddr:0x%x,InIfAddr:0x%x, OutIfAddr:0x%x)",
                   RSVP_LEAF_ARGS(psb->leafKey), psb->PrevHopAddr, psb->NextHopAddr, psb->InIfAddr, psb->OutIfAddr);
    }
    RSVP_SendFrrXcRequest(psb, RSVP_LSC_FRR_UPDATE, local);
}

uint32_t RSVP_ProcFrrBindWhenOutBranchBinded(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->outBranch}))
        return RSVP_ERR;
    if (!RSVP_IsFullyConnected(psb)) {
        RSVP_TRACE(RSVP_DBG_FRR, "Lsp is down.");
        return RSVP_ERR;
    }
    const RSVP_PSB_S *leader = FindLeader(psb, local);
    if (!leader)
        return RSVP_ERR;

    const bool wasBound = RSVP_IsBound(psb); // then it is protected, whatever comes of this
    if (wasBound && HasState(psb->outBranch, RSVP_OUTBRANCH_FRR_PROCESSING))
        return RSVP_OK;
    uint32_t ret = RSVP_ProcFrrBind4SubLsp(psb, leader, wasBound, local);
    if (wasBound)
        return RSVP_OK;
    if (ret == RSVP_OK)
        TellLabelController(psb, local);
    return ret;
}

void RSVP_StartOutbranchOtherPsbbind(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->outBranch}))
        return;
    for (RSVP_PSB_S &other : psb->outBranch->psbList) {
        if (&other == psb || !other.frrInfo || RSVP_IsBound(&other))
            continue;
        RSVP_FRR_NOTE(RSVP_FRR_EV_LEADS, 0, " binding other psb .");
        RSVP_ProcFrrBindWhenOutBranchBinded(&other, local);
    }
}

void RSVP_FollowBranchBeforeSwitch(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->outBranch}))
        return;
    if (!RSVP_IsP2mp(psb) || !RSVP_IsBound(psb) || RSVP_IsPlrInUse(psb) ||
        psb->frrInfo->bindingId == psb->outBranch->BindingId)
        return;
    RSVP_PSB_S *leader = nullptr;
    RSVP_PSB_S *other = nullptr;
    RSVP_GetBindedPsb(psb, &leader, &other, local);
    if (leader)
        TakeOverBinding(psb, leader->frrInfo, local);
}

// Upgrading and unbinding

static bool IsUpgradeDue(const RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local)
{
    if (!HasState(outBranch, RSVP_OUTBRANCH_FRR_NEED_UPGRADE)) {
        RSVP_TRACE(RSVP_DBG_FRR, "No need to do frr upgrade(" BRANCH_FMT ").", BRANCH_ARGS(outBranch));
        return false;
    }
    if (HasState(outBranch, RSVP_OUTBRANCH_FRR_INUSE)) {
        RSVP_TRACE(RSVP_DBG_FRR, "No need to do frr upgrade(" BRANCH_FMT ") since outBranch is in use state.",
                   BRANCH_ARGS(outBranch));
        return false;
    }
    if (RSVP_IsBindOrUpgradeFinish(outBranch, local))
        return true;
    RSVP_TRACE(RSVP_DBG_FRR, "Last time bind or frr upgrade is not finished(" BRANCH_FMT ", state:0x%x).",
               BRANCH_ARGS(outBranch), outBranch->ucFrrState);
    return false;
}

void RSVP_StartOutbranchUpgrade(RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({outBranch, local}) || !IsUpgradeDue(outBranch, local))
        return;
    ClearState(outBranch, RSVP_OUTBRANCH_FRR_NEED_UPGRADE);
    for (RSVP_PSB_S &psb : outBranch->psbList) {
        if (!psb.frrInfo)
            continue;
        RSVP_RenewDesiredProtection(&psb, local);
        psb.frrInfo->bindSeqHigh = psb.frrInfo->bindSeqLow = 0;
        RSVP_AddFrrTraceInfo(&psb, RSVP_FRR_EV_BRANCH_UPGRADE, 0, local);
        RSVP_StartFrrBinding(&psb, local);
    }
}

void RSVP_StopAllSubLspFrrUpgrade(RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({outBranch, local}))
        return;
    for (RSVP_PSB_S &psb : outBranch->psbList) {
        if (!RSVP_IsP2mp(&psb) || !psb.tempBind || !RSVP_IsBound(&psb))
            continue;
        RSVP_AddFrrTraceInfo(&psb, RSVP_FRR_EV_BRANCH_UPGRADE_STOPPED, 0, local);
        RSVP_DeleteTempBindInfo(&psb, local);
        if (psb.frrInfo->isXcPending && !RSVP_IsPlrInUse(&psb)) // that timer was no upgrade's
            RSVP_RetryBindingLater(&psb, local);
    }
    ClearState(outBranch, RSVP_OUTBRANCH_FRR_UPGRADING);
    RSVP_TRACE(RSVP_DBG_FRR, "Stop all sublsp upgrade operation for outbranch(OutIfIndex is 0x%x, NbrAddr is 0x%x)",
               outBranch->key.ifIndex, outBranch->key.nbrAddr);
}

static void UnbindUnlessInUse(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    constexpr bool kKeepResv = false;
    if (RSVP_IsBound(psb) && !RSVP_IsBypassInUse(psb))
        RSVP_UnbindByPsb(&psb, kKeepResv, local);
}

void RSVP_StartOutbranchUnbind(RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({outBranch, local}))
        return;
    for (RSVP_PSB_S &psb : outBranch->psbList) {
        if (!RSVP_IsP2mp(&psb) || !psb.frrInfo || RSVP_IsBypassInUse(&psb))
            continue;
        RSVP_AddFrrTraceInfo(&psb, RSVP_FRR_EV_BRANCH_UNBOUND, psb.frrInfo->bypassKey.tunnelId, local);
        UnbindUnlessInUse(&psb, local);
    }
}

void RSVP_StartOutbranchBindedUpdate(RSVP_OUT_BRANCH_S *outBranch, RSVP_FRR_INFO_S *frr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({outBranch, frr, local}) || RSVP_AnyNull({frr->psb}))
        return;
    // Those that are only bound follow too: the unbound one is going to copy their binding.
    uint32_t moved = 0;
    for (RSVP_PSB_S &psb : outBranch->psbList) {
        if (RSVP_IsP2mp(&psb) && RSVP_IsBound(&psb))
            RSVP_ProcBypassRroUpdateWhenFrrBind(&psb, &moved, local);
    }
    UnbindUnlessInUse(frr->psb, local);
}

// The recall timer

uint32_t RSVP_CheckSubLspIfNeedUpdate4FrrBind(RSVP_PSB_S *psb, uint8_t frrState, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (!RSVP_IsBound(psb))
        return RSVP_SUB_LSP_NOT_BOUND;
    RSVP_TRACE(RSVP_DBG_FRR, "Do frr upgrading when frr recall timer expired.");
    if ((frrState & RSVP_OUTBRANCH_FRR_UPGRADING) != 0) {
        RSVP_TRACE(
            RSVP_DBG_FRR,
            "Error: When upgrade frr recall timer expired, the outbranch state is RSVP_OUTBRANCH_FRR_UPGRADING.");
        RSVP_StopAllSubLspFrrUpgrade(psb->outBranch, local);
        return RSVP_OK;
    }
    psb->frrInfo->isReselect = 0;
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_RECALL_BOUND, 0, local);
    if (RSVP_ProcFrrBindWhenOutBranchBinded(psb, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR, "Do frr upgrading failed.");
        RSVP_StopAllSubLspFrrUpgrade(psb->outBranch, local);
    }
    return RSVP_OK;
}

uint32_t RSVP_RetryPsbUpdateFrrBindByRecallBindTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->outBranch}))
        return RSVP_ERR;
    if (!HasState(psb->outBranch, RSVP_OUTBRANCH_FRR_BINDED) || !RSVP_IsP2mp(psb))
        return RSVP_ERR;
    if (RSVP_CheckSubLspIfNeedUpdate4FrrBind(psb, psb->outBranch->ucFrrState, local) == RSVP_OK)
        return RSVP_OK;
    RSVP_FRR_NOTE(RSVP_FRR_EV_RECALL_UNBOUND, 0, "Do frr binding when frr recall timer expired.");
    if (RSVP_ProcFrrBindWhenOutBranchBinded(psb, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Do frr binding sucess when frr recall timer expired.");
    return RSVP_OK;
}
