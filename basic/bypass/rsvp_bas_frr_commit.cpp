// The record side of completing a binding; core/bypass/rsvp_cor_frr_ack runs these steps and tells the peers.
// The PLR names itself as the sender of the Path that it will send through the bypass (RFC 4090 6.4.3).
#include "basic/bypass/rsvp_bas_frr_commit.h"

#include <utility>

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/bypass/rsvp_bas_frr_route.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/label/rsvp_bas_mmgr_lsc.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"

static constexpr RSVP_SOURCE_S kSource{1129, "rsvp_bas_frr_commit"};

static bool DesiresNodeProtection(const RSVP_PSB_S *psb)
{
    return psb->frrInfo && (psb->frrInfo->desiredType & RSVP_DESIRE_NODE) != 0;
}

// Only the flag on 'tempBind' changes here; RSVP_UpdateFrrInfo reads it later to choose the kind
// of the MP. The granted tunnel is left in the slot, and an error means a null argument or a PSB
// without 'tempBind'.
uint32_t RSVP_FillSpecifyBypass(RSVP_BYPASS_INFO_S *slot, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({slot, psb, local}) || RSVP_AnyNull({psb->tempBind}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR,
               "TEM bind success! (dest address = 0x%x, ingress address=0x%x, tunnel id=%d, protect type=0x%x)",
               slot->bypassKey.destination, slot->bypassKey.tunnelExtId, slot->bypassKey.tunnelId, slot->protectType);

    const bool protectsNode = (slot->protectType & RSVP_PROTECT_NODE) != 0;
    // Wish and grant have to agree in both directions. An LSP that desires node protection and
    // gets a slot with link protection loses the flag, and so does one that desires the link alone
    // and gets node protection. P2MP LSPs and penultimate hops never have it. Clearing matters as
    // much as setting, because the flag may be left from an earlier grant.
    if (!RSVP_IsP2mp(psb) && !RSVP_IsPenultimateHop(psb) && protectsNode == DesiresNodeProtection(psb))
        psb->tempBind->flags |= RSVP_BIND_AS_DESIRED;
    else
        psb->tempBind->flags &= static_cast<uint8_t>(~RSVP_BIND_AS_DESIRED);
    return RSVP_OK;
}

// A P2MP Path goes under the sub-group that the MP knows it by.
static RSVP_SENDER_TEMPLATE_KEY_S SenderAtPlr(const RSVP_PSB_S *psb, uint32_t address)
{
    if (!RSVP_IsP2mp(psb))
        return {.cType = RSVP_SENDER_P2P, .sender = address, .lspId = psb->leafKey.lspId};
    // Without a sub-group on the out side both identifiers go out as 0.
    const RSVP_SUBGROUP_KEY_S subGroup = psb->outSubGroup ? psb->outSubGroup->key : RSVP_SUBGROUP_KEY_S{};
    return {.cType = RSVP_SENDER_P2MP,
            .sender = address,
            .lspId = psb->leafKey.lspId,
            .subGroupId = subGroup.subGroupId,
            .subGroupOrigId = subGroup.subGroupOrigId};
}

static uint32_t FillPlrEnd(const RSVP_PSB_S *psb, const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_FRR_INFO_S *update,
                           RSVP_LOCAL_DATA_S *local)
{
    // RSVP_GetBypassHopInfo also succeeds when it finds no interface address in the RRO, and then
    // writes nothing. So an out address of 0 after success is a case of its own, which the choice
    // of the sender below has to handle.
    if (!bypass->rro || RSVP_GetBypassHopInfo(bypass, &update->plrOutIfAddr, &update->plrNextHopAddr,
                                              &update->plrOutIfIndex, local) != RSVP_OK)
        return RSVP_ERR;
    // A bypass that has recorded LSR-IDs alone is of use only where the LSP's sender is an interface of this router.
    update->plrSender = SenderAtPlr(psb, update->plrOutIfAddr != 0 ? update->plrOutIfAddr : psb->leafKey.sender);
    RSVP_IFENTRY_S *outIf = nullptr;
    // This lookup decides whether the chosen sender is usable at all: an address that belongs to
    // no interface here ends the binding with an error.
    if (RSVP_GetIfEntryByAddr(update->plrSender.sender, &outIf, local) != RSVP_OK)
        return RSVP_ERR;
    // Taken from the interface of the sender finally chosen. When the LSP's own sender stood in,
    // RSVP_GetBypassHopInfo has set no index.
    update->plrOutIfIndex = outIf->IfIndex;
    update->bypassFtid = bypass->attr.ftid;
    update->bypassMtu = bypass->attr.mtu;
    return RSVP_OK;
}

// Needs RSVP_FillSpecifyBypass to have run for the flag, and fills only 'tempBind->update'. The
// PSB's 'frrInfo' is required but not changed, so a failure at any step leaves the present binding
// in force.
uint32_t RSVP_FillFrrInfomation(RSVP_PSB_S *psb, RSVP_BYPASS_INFO_S *slot, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({slot, local}) || !RSVP_IsInSession(psb) || RSVP_AnyNull({psb->tempBind, psb->frrInfo}) ||
        RSVP_AnyNull({psb->tempBind->update}))
        return RSVP_ERR;
    const RSVP_TEMP_BIND_INFO_S *bind = psb->tempBind;
    RSVP_FRR_INFO_S *update = bind->update;
    // The identifier has one holder at a time. Zeroing the slot's copy before the first step that
    // can fail means that RSVP_ClearBypassInfo later finds none there; RSVP_UpdateFrrInfo zeroes
    // the copy in the update record in the same way.
    update->bindingId = std::exchange(slot->bindingId, 0);
    update->bypassKey = slot->bypassKey;
    const RSVP_BYPASS_TUNNEL_S *bypass = RSVP_FindBypass(slot->bypassKey, local);
    if (RSVP_AnyNull({bypass}) || FillPlrEnd(psb, bypass, update, local) != RSVP_OK)
        return RSVP_ERR;

    update->protectType = slot->protectType;
    RSVP_TRACE(RSVP_DBG_FRR,
               "Bypass bind success in psb! (dest addr = 0x%x, sour addr = 0x%x,tunnel id = %d,protect type = 0x%x)",
               bypass->key.destination, bypass->key.tunnelExtId, bypass->key.tunnelId, update->protectType);
    update->bindSeqHigh = bind->bindSeqHigh;
    update->bindSeqLow = bind->bindSeqLow;
    // The MP in the slot wins, and 0 there means that none was chosen. With 0 in the slot and B in
    // 'tempBind', the result is B; with C in the slot, it is C.
    update->mergePoint = slot->mergePoint != 0 ? slot->mergePoint : bind->mergePoint;
    update->mergePointLabel = bind->mergePointLabel;
    // Has to follow the assignment of 'mergePoint', which becomes the first hop of the new route.
    if (RSVP_ConstructBypassEro(psb, update, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR, "Failed to calculate bypass ero number(" RSVP_LSP_ID_FMT ").",
                   RSVP_LSP_ID_ARGS(psb->leafKey));
        return RSVP_ERR;
    }
    // The slot is released only now that everything in it has been copied. After an error above it
    // keeps its bypass key and its state, though no longer the binding identifier.
    RSVP_ClearBypassInfo(slot, local);
    slot->state = RSVP_SLOT_IDLE;
    return RSVP_OK;
}

void RSVP_SetPsbBasicFrrInfo(RSVP_FRR_INFO_S *frr, const RSVP_FRR_INFO_S *from, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({frr, from, local}))
        return;
    frr->plrSender = from->plrSender;
    frr->plrOutIfIndex = from->plrOutIfIndex;
    frr->plrOutIfAddr = from->plrOutIfAddr;
    frr->plrNextHopAddr = from->plrNextHopAddr;
    frr->mergePoint = from->mergePoint;
    frr->mergePointLabel = from->mergePointLabel;
    frr->p2mpMergePoint = from->p2mpMergePoint;
    frr->bypassKey = from->bypassKey;
    frr->bypassFtid = from->bypassFtid;
    // The flag is raised only by a real change and is never lowered here. Going from 1500 to 1400
    // sets it; going from 1500 to 1500 leaves it as it was, so an earlier change that is still
    // unsent is not forgotten.
    if (std::exchange(frr->bypassMtu, from->bypassMtu) != from->bypassMtu)
        frr->isMtuUnsent = true;
    frr->bindingId = from->bindingId;
    frr->bindSeqHigh = from->bindSeqHigh;
    frr->bindSeqLow = from->bindSeqLow;
    frr->protectType = from->protectType;
    // A new binding starts with a clean protection state and no recalls counted against it,
    // whatever the old one or the source record had.
    frr->protectState = 0;
    frr->recallCount = 0;
}

// The node through which the PSB can be bound now, or null.
static RSVP_BYPASS_PROT_IF_INFO_S *FindOpenNode(const RSVP_PSB_S *psb, const RSVP_SESSION_KEY_S &bypassKey,
                                                RSVP_LOCAL_DATA_S *local)
{
    const RSVP_BYPASS_TUNNEL_S *bypass = RSVP_FindBypass(bypassKey, local);
    if (RSVP_AnyNull({bypass}))
        return nullptr;
    // A bypass keeps one node for each interface that it protects, so the key is the PSB's own
    // out-interface, not that of the bypass.
    RSVP_BYPASS_PROT_IF_INFO_S *node = RSVP_TreeFind(bypass->protIfTree, psb->OutIfIndex);
    if (!node) {
        RSVP_TRACE(RSVP_DBG_FRR, "Can not find protIf When proc bind ack!");
        return nullptr;
    }
    if (node->state != RSVP_BYPASS_IF_NORMAL) {
        RSVP_TRACE(RSVP_DBG_FRR, "The state of ProtIf is not normal, it's %d.!", node->state);
        return nullptr;
    }
    return node;
}

// Returns what the label controller has to be asked.
static uint8_t LeaveOldBinding(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    // A reference, so the changes below go straight into the out-branch that other PSBs may share.
    uint8_t &branchState = psb->outBranch->ucFrrState;
    if (!RSVP_IsBound(psb)) {
        branchState = static_cast<uint8_t>((branchState & ~RSVP_OUTBRANCH_FRR_PROCESSING) | RSVP_OUTBRANCH_FRR_BINDED);
        return RSVP_LSC_FRR_BIND;
    }
    // Both calls have to see the old binding, so they run before RSVP_SetPsbBasicFrrInfo
    // overwrites the bypass key and the identifier in 'frrInfo'. The bound bit of the branch is
    // not touched on this way.
    RSVP_RemovePsbFromBypProtIf(psb, local);
    RSVP_DropBindingId(psb, local);
    branchState &= static_cast<uint8_t>(~RSVP_OUTBRANCH_FRR_UPGRADING);
    return RSVP_LSC_FRR_UPDATE;
}

// All that can fail is checked before the first change. Once FindOpenNode has returned a node
// there is no error return any more, so the PSB is never left between two bindings. On RSVP_ERR
// '*xcRequest' is not written.
uint32_t RSVP_UpdateFrrInfo(RSVP_PSB_S *psb, uint8_t *xcRequest, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({xcRequest, local}) || !RSVP_IsInSession(psb) ||
        RSVP_AnyNull({psb->frrInfo, psb->tempBind, psb->outBranch}) || RSVP_AnyNull({psb->tempBind->update}))
        return RSVP_ERR;
    RSVP_FRR_INFO_S *frr = psb->frrInfo;
    RSVP_FRR_INFO_S *update = psb->tempBind->update;
    RSVP_BYPASS_PROT_IF_INFO_S *node = FindOpenNode(psb, update->bypassKey, local);
    if (!node)
        return RSVP_ERR;
    *xcRequest = LeaveOldBinding(psb, local);

    RSVP_SetPsbBasicFrrInfo(frr, update, local);
    // 'frrInfo' holds the identifier from here on; the update record must not name it a second
    // time.
    update->bindingId = 0;
    RSVP_Free(&frr->route, local);
    // The route is moved, not copied. Setting the source to null leaves one owner, and the old
    // route had to be freed first or it would be lost.
    frr->route = std::exchange(update->route, nullptr);
    const bool isAsDesired = !RSVP_IsP2mp(psb) && (psb->tempBind->flags & RSVP_BIND_AS_DESIRED) != 0;
    // The next-next hop needs both the wish for node protection and a grant that met it. For
    // example, a P2P LSP that wanted the node but got link protection merges at the next hop; a
    // P2MP LSP always does.
    frr->mergePointKind = isAsDesired && DesiresNodeProtection(psb) ? RSVP_MP_NEXT_NEXT_HOP : RSVP_MP_NEXT_HOP;
    frr->leafKey = psb->leafKey;
    // The record itself is the tree element, so one that is still linked must not be inserted
    // again. The leaf key is written before the insertion.
    if (!AVL3_IsLinked(&frr->boundNode) && RSVP_TreeInsert(node->boundTree, frr))
        RSVP_ASSERT("two bindings of one LSP");

    // The kinds add up over the PSBs of the branch, while the MP address and the identifier are
    // those of the latest binding. RSVP_GetLastMpAddr reads the first two back, so that a further
    // P2MP PSB of the branch merges at the same place.
    psb->outBranch->ProtFlag |= frr->mergePointKind;
    psb->outBranch->mergePointAddr = frr->p2mpMergePoint;
    psb->outBranch->BindingId = frr->bindingId;
    if (RSVP_IsProtectedCompletely(psb))
        RSVP_TRACE(RSVP_DBG_FRR,
                   "LSP is protected completely! (SenderAddr = 0x%x, DestAddr = 0x%x, TunnelId = %d, TunnelExtId= "
                   "0x%x, LspID = %d, )",
                   psb->leafKey.sender, psb->leafKey.destination, psb->leafKey.tunnelId, psb->leafKey.tunnelExtId,
                   psb->leafKey.lspId);
    return RSVP_OK;
}
