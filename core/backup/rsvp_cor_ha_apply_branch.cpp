// The master sends only the last state of each LSP, and nothing while it waits for the begin of a verification. So the
// standby may still have an LSP that is gone, or was changed, and whose identifier or key the master has given to
// another one. The newcomer takes it over: what it was taken from goes on under an identifier of its own until the
// master's word on it arrives.
#include "core/backup/rsvp_cor_ha_apply_branch.h"

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_psb.h"
#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/model/rsvp_bas_data_branch.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/path/rsvp_cor_path_p2mp.h"
#include "core/resv/rsvp_cor_resv_mtu.h"
#include "include/rsvp_log.h"
#include "include/rsvp_order.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_lsp.h"
#include "platform/ids.h"

static constexpr RSVP_SOURCE_S kSource{1220, "rsvp_cor_ha_apply_branch"};

static int32_t CompareBindingHolder(const RSVP_FRR_INFO_S *a, const RSVP_FRR_INFO_S *b)
{
    const int32_t order = RSVP_Order(a->bindingId, b->bindingId);
    return order != 0 ? order : RSVP_CompareS2LLeafKey(&a->leafKey, &b->leafKey);
}

void RSVP_HA_InitHolderTrees(RSVP_LOCAL_DATA_S *local)
{
    RSVP_TREE_INIT_SELF(local->backup.apply.bindingHolders, CompareBindingHolder, holderNode);
    RSVP_TREE_INIT(local->backup.apply.subGroupHolders, RSVP_CompareUshort, key.subGroupId, holderNode);
}

// Binding identifiers: one is shared by the PSBs of an out-branch.

static RSVP_FRR_INFO_S *FirstHolder(uint32_t bindingId, RSVP_LOCAL_DATA_S *local)
{
    RSVP_FRR_INFO_S probe{};
    probe.bindingId = bindingId;
    RSVP_FRR_INFO_S *holder = RSVP_TreeFindOrNext(local->backup.apply.bindingHolders, probe);
    return holder && holder->bindingId == bindingId ? holder : nullptr;
}

// Its holders, which share an out-branch, go on under another one, or without one when the pool is empty. False when it
// has none.
static bool TakeFromHolders(uint32_t bindingId, RSVP_LOCAL_DATA_S *local)
{
    RSVP_FRR_INFO_S *holder = FirstHolder(bindingId, local);
    uint32_t freshId = 0;
    if (!holder)
        return false;
    RSVP_GetIndex(&freshId, RSVP_ID_TYPE_FRR_BIND, local);
    for (; holder; holder = FirstHolder(bindingId, local)) {
        RSVP_OUT_BRANCH_S *outBranch = holder->psb->outBranch;
        if (outBranch && outBranch->BindingId == bindingId)
            outBranch->BindingId = freshId;
        AVL3_Unlink(&holder->holderNode);
        holder->bindingId = freshId;
        if (freshId != 0)
            RSVP_TreeInsert(local->backup.apply.bindingHolders, holder);
    }
    return true;
}

static uint32_t TakeBindingId(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_FRR_INFO_S *frr = psb->frrInfo;
    if (!frr || frr->bindingId == 0)
        return RSVP_OK;
    const bool isReserved = RSVP_IsBindIdExist(psb, local) != 0 || TakeFromHolders(frr->bindingId, local);
    if (!isReserved && RSVP_SpecifyOneIndex(frr->bindingId, local->frame.bindIdPool, "FRRBINDID", local) != RSVP_OK) {
        psb->outBranch->BindingId = frr->bindingId = 0;
        return RSVP_ERR;
    }
    frr->leafKey = psb->leafKey;
    RSVP_TreeInsert(local->backup.apply.bindingHolders, frr);
    return RSVP_OK;
}

uint32_t RSVP_IsBindIdExist(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return 0;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Slave check wether bindid alreay exist or not.\r\n");
    if (!psb->outBranch || !psb->frrInfo)
        return 0;
    for (const RSVP_PSB_S &other : psb->outBranch->psbList)
        if (&other != psb && other.frrInfo && other.frrInfo->bindingId == psb->frrInfo->bindingId)
            return 1;
    return 0;
}

// Branches

// The master has given the branch another label: whatever is under the old one here is gone there, and will come anew.
static void DeleteUnderOldLabel(RSVP_IN_BRANCH_S **branchRef, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_IN_BRANCH_S *branch = *branchRef;
    const RSVP_IN_BRANCH_KEY_S key = branch->key;
    while (branch) {
        RSVP_PSB_S *old = RSVP_ListFirst(branch->psbList);
        if (!old || old == psb)
            break;
        RSVP_DeletePsb(&old, local); // the branch goes with its last PSB
        branch = RSVP_GetInBranch(psb->lsp, &key, local);
    }
    *branchRef = branch;
}

static uint32_t JoinInBranch(RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, uint32_t labelFromUpstream,
                             RSVP_LOCAL_DATA_S *local)
{
    const RSVP_IN_BRANCH_KEY_S key{psb->InIfIndex, RSVP_IsGmpls(psb) ? psb->pathHop.tlvAddress : psb->PrevHopAddr};
    RSVP_IN_BRANCH_S *branch = RSVP_GetInBranch(lsp, &key, local);
    const uint32_t label = branch ? branch->labelToUpstream : RSVP_NONE;
    if (label != RSVP_NONE && psb->LabelToUpStream != RSVP_NONE && label != psb->LabelToUpStream)
        DeleteUnderOldLabel(&branch, psb, local);
    if (!branch) {
        if (RSVP_CreateInBranch(&branch, &key, local) != RSVP_OK)
            return RSVP_ERR;
        RSVP_AddInBranchToLspNode(lsp, branch, local);
    }
    RSVP_AddPsbToInBranch(branch, psb, local);
    branch->LabelFromUpstream = labelFromUpstream;
    if (RSVP_IsIngress(psb) || psb->LabelToUpStream == RSVP_NONE)
        return RSVP_OK;
    branch->labelToUpstream = psb->LabelToUpStream;
    branch->state = RSVP_BRANCH_CONNECTED;
    branch->isNewSegment = 0;
    return RSVP_OK;
}

uint8_t RSVP_HA_UpdateOutBranchState(const RSVP_PSB_S *psb)
{
    if (psb->outBranch)
        for (const RSVP_PSB_S &other : psb->outBranch->psbList)
            if ((other.PsbReserveState & RSVP_PSB_BANDWIDTH) != 0 && !RSVP_IsPlrInUse(&other))
                return RSVP_BRANCH_CONNECTED;
    return RSVP_BRANCH_FREE;
}

static uint32_t JoinOutBranch(RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, const RSVP_HA_PSB_INFO_S &info,
                              RSVP_LOCAL_DATA_S *local)
{
    const RSVP_OUT_BRANCH_KEY_S key{psb->OutIfIndex, RSVP_IsGmpls(psb) ? psb->gmplsNextHop : psb->NextHopAddr,
                                    psb->LabelFromDownStream};
    RSVP_OUT_BRANCH_S *branch = RSVP_GetOutBranch(lsp, &key, local);
    if (!branch) {
        if (RSVP_CreateOutBranch(&branch, &key, local) != RSVP_OK)
            return RSVP_ERR;
        RSVP_AddOutBranchToLspNode(lsp, branch, local);
        branch->LabelToDownstream = info.labels.toDownstream;
        branch->reverseLabel = info.labels.toDownstream; // a bidirectional LSP has one label on a link
        branch->labelCType = RSVP_LabelCType(psb);
    }
    if (psb->frrInfo)
        psb->frrInfo->bindingId = info.bindingId; // the branch takes it over
    RSVP_AddPsbToOutBranch(branch, psb, local);
    branch->mtu = RSVP_SmallerMtu(branch->mtu, RSVP_GetResvFinalMtu(psb, local));
    if (psb->SoftPreempted == 1)
        branch->isSoftPreempted = 1;
    return RSVP_OK;
}

uint32_t RSVP_HA_UpdateBranch(RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, const RSVP_HA_PSB_INFO_S &info,
                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({lsp, psb, local}))
        return RSVP_ERR;
    // A connection that the master has asked for is there when the standby takes over, or the LSP ends then.
    if ((psb->PsbReserveState & RSVP_PSB_BANDWIDTH_ASKED) != 0) {
        psb->PsbReserveState &= static_cast<uint8_t>(~RSVP_PSB_BANDWIDTH_ASKED);
        psb->PsbReserveState |= RSVP_PSB_BANDWIDTH;
    }
    if (JoinInBranch(lsp, psb, info.labels.fromUpstream, local) != RSVP_OK ||
        JoinOutBranch(lsp, psb, info, local) != RSVP_OK)
        return RSVP_ERR;
    psb->outBranch->state = RSVP_HA_UpdateOutBranchState(psb);
    return TakeBindingId(psb, local);
}

// Sub-groups

uint32_t RSVP_HA_UpdateInSubgroup(RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({lsp, psb, local}))
        return RSVP_ERR;
    RSVP_SUBGROUP_KEY_S key{.subGroupId = psb->leafKey.subLsp.subGroupId,
                            .subGroupOrigId = psb->leafKey.subLsp.subGroupOrigId};
    if (RSVP_IsBypassMpInUse(psb)) // its Path comes in the sub-group of the PLR
        key = {.subGroupId = psb->frrInfo->mpSender.subGroupId,
               .subGroupOrigId = psb->frrInfo->mpSender.subGroupOrigId};
    RSVP_IN_SUBGROUP_S *inSubGroup = RSVP_GetInSubGroup(lsp, &key, local);
    if (!inSubGroup) {
        if (const uint32_t ret = RSVP_CreateInSubGroup(&inSubGroup, &key, local); ret != RSVP_OK) {
            RSVP_TRACE(RSVP_DBG_ERROR, "Malloc memory for In SubGroup failed!\r\n");
            return ret;
        }
        RSVP_AddInSubGroupToLspNode(lsp, inSubGroup, local);
    }
    return RSVP_AddPsbToInSubGroup(inSubGroup, psb, local);
}

static uint32_t EnterHolders(RSVP_OUT_SUBGROUP_S *outSubGroup, RSVP_LOCAL_DATA_S *local)
{
    if ((outSubGroup->key.flags & RSVP_SUBGROUP_REUSED) == 0)
        RSVP_TreeInsert(local->backup.apply.subGroupHolders, outSubGroup);
    return RSVP_AddOutSubGroupToLspNode(outSubGroup->lsp, outSubGroup, local);
}

// The sub-group goes on under another identifier. The one that it had stays taken, for whoever has it now.
static uint32_t MoveToFreshId(RSVP_OUT_SUBGROUP_S *holder, RSVP_LOCAL_DATA_S *local)
{
    RSVP_SUBGROUP_KEY_S fresh{};
    if (RSVP_TakeSubGroupId(holder->lsp, &fresh, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_TreeRemove(holder->lsp->outSubGroupTree, holder);
    AVL3_Unlink(&holder->holderNode);
    holder->key = fresh;
    holder->psb->outSubGroupId = fresh.subGroupId;
    return EnterHolders(holder, local);
}

// Another leaf of the LSP gets its key. A key that was only received takes no identifier: one that this router had
// given out is free again.
static uint32_t GiveWay(RSVP_OUT_SUBGROUP_S *holder, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SUBGROUP_KEY_S had = holder->key;
    const uint32_t ret = MoveToFreshId(holder, local);
    if (ret == RSVP_OK && (had.flags & RSVP_SUBGROUP_REUSED) == 0)
        GRESM_FreeOneResID(local->frame.pathSubGroupPool, had.subGroupId);
    return ret;
}

uint32_t RSVP_HA_SetOutSubGroupID(uint16_t outSubGroupId, RSVP_SUBGROUP_KEY_S *key, RSVP_PSB_S *psb,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, psb, local}))
        return RSVP_ERR;
    if (outSubGroupId == 0) {
        const RSVP_S2L_SUB_LSP_KEY_S &received = psb->leafKey.subLsp;
        *key = {RSVP_SUBGROUP_REUSED, received.subGroupId, received.subGroupOrigId};
        psb->outSubGroupId = received.subGroupId;
        return RSVP_OK;
    }
    *key = {.subGroupId = outSubGroupId, .subGroupOrigId = local->LsrId};
    psb->outSubGroupId = outSubGroupId;
    if (RSVP_OUT_SUBGROUP_S *holder = RSVP_TreeFind(local->backup.apply.subGroupHolders, outSubGroupId))
        return MoveToFreshId(holder, local);
    return RSVP_SpecifyOneIndex(outSubGroupId, local->frame.pathSubGroupPool, "SUBGROUPID", local);
}

uint32_t RSVP_HA_UpdateOutSubgroup(RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, uint16_t outSubGroupId,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({lsp, psb, local}))
        return RSVP_ERR;
    RSVP_SUBGROUP_KEY_S key{};
    if (const uint32_t ret = RSVP_HA_SetOutSubGroupID(outSubGroupId, &key, psb, local); ret != RSVP_OK) {
        psb->outSubGroupId = 0;
        return ret;
    }
    // Only the received key can be with another leaf now.
    RSVP_OUT_SUBGROUP_S *other = RSVP_GetOutSubGroup(lsp, &key, local);
    RSVP_OUT_SUBGROUP_S *outSubGroup = nullptr;
    if ((other && GiveWay(other, local) != RSVP_OK) || RSVP_CreateOutSubGroup(&outSubGroup, &key, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Malloc memory for Out SubGroup failed!\r\n");
        if ((key.flags & RSVP_SUBGROUP_REUSED) == 0)
            GRESM_FreeOneResID(local->frame.pathSubGroupPool, key.subGroupId);
        psb->outSubGroupId = 0;
        return RSVP_NO_MEMORY;
    }
    outSubGroup->lsp = lsp;
    outSubGroup->psb = psb;
    psb->outSubGroup = outSubGroup;
    return EnterHolders(outSubGroup, local);
}

uint32_t RSVP_HA_UpdateSubgroup(RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, uint16_t outSubGroupId, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t ret = RSVP_HA_UpdateInSubgroup(lsp, psb, local);
    return ret == RSVP_OK ? RSVP_HA_UpdateOutSubgroup(lsp, psb, outSubGroupId, local) : ret;
}
