// A PSB has one main cross-connect, for the detour that begins here and those that merge into the LSP (RFC 4090 7.1.1),
// and one detour cross-connect for each next hop by which detours pass (7.1.2). An upstream node is in one of them. A
// downstream node may be in both kinds, and then stays for as long as either needs it. The records themselves are in
// basic/detour.
#include "core/detour/rsvp_cor_detour_xc.h"

#include <utility>

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/model/rsvp_bas_data_branch.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_route.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/detour/rsvp_cor_detour.h"
#include "core/detour/rsvp_cor_detour_frr.h"
#include "core/detour/rsvp_cor_detour_loss.h"
#include "core/detour/rsvp_cor_detour_main.h"
#include "core/detour/rsvp_cor_detour_path.h"
#include "core/detour/rsvp_cor_detour_resv.h"
#include "core/detour/rsvp_cor_detour_tear.h"
#include "core/detour/rsvp_cor_detour_timer.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/lsp/rsvp_cor_act_tc.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/path/rsvp_cor_path_detour.h"
#include "core/path/rsvp_cor_path_send.h"
#include "core/resv/rsvp_cor_resv_connect.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_tree.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_session.h"

// Moves the neighbour nodes of a PSB between its main and its detour cross-connects, and sends the
// Path, Resv and tear messages that each move calls for. A detour that begins here enters through
// RSVP_LinkOwnDetour. One that passes enters through RSVP_ProDetourDownStream, where Place picks,
// creates or merges a cross-connect, and one that merges enters through RSVP_ProDetourPathMP. A
// node records its membership in 'IsMainXCIndex' and 'DetourXCIndex', and these must agree with
// the keys and trees of the cross-connects. In most moves a tear goes out before its node is
// deleted, while a Path is sent again only after the membership has changed.
static constexpr RSVP_SOURCE_S kSource{1139, "rsvp_cor_detour_xc"};

// The detour that begins here

uint32_t RSVP_LinkOwnDetour(RSVP_PSB_S *psb, RSVP_DOWNSTREAM_DETOUR_INFO_S *hop, RSVP_LOCAL_DATA_S *local)
{
    // Frees 'hop' on each way out unless it is released to the node below, so the caller must not
    // use it after the call, even on failure.
    RSVP_OWNER_S<RSVP_DOWNSTREAM_DETOUR_INFO_S, RSVP_FreeDownStreamDetourInfo> owned(hop, local);
    RSVP_NBR_S *nbr = nullptr;
    if (RSVP_GetOrCreateNbr(&hop->OutIfAddr, &hop->NextHopAddr, hop->OutIfIndex, &nbr, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_MarkLspNbr(nbr, local);
    RSVP_PSB_NBR_NODE_S *node = RSVP_DownNodeOf(psb, nbr->key);
    if (!node && !(node = RSVP_AddPsbInDownStreamNbr(psb, nbr, local))) {
        // The neighbour may have been created just above and would then be left without a user.
        RSVP_CheckAndDeleteNbr(nbr, local);
        return RSVP_ERR;
    }
    // A node that has detour data already keeps it, with its label and state. The swap puts the
    // old ERO into 'hop', which is freed with it on return.
    if (node->downDetour)
        std::swap(node->downDetour->ero, hop->ero);
    else
        node->downDetour = owned.release();

    // The main cross-connect must exist by now; it is used without a test.
    RSVP_AddDownStreamNbrInMainXc(psb->mainXc, node, local);
    const RSVP_DETOUR_ENTRY_S pair = RSVP_OwnDetourPair(psb, node, psb->mainXc->DetourUpgradeProtectType, local);
    RSVP_DB_AddDetourInfoInNbrNode(&pair, node, local);
    return RSVP_OK;
}

// The action tree is searched by the leaf key, so what it yields may serve the LSP or a passing
// detour as well. It counts as the own detour's in two cases: a connection with the main index
// towards the present own node, or a query for that detour. Without an LSP, a session or an action
// the result is null.
RSVP_TC_ACTION_S *RSVP_FindOwnDetourAction(const RSVP_PSB_S *psb)
{
    RSVP_SESSIONENTRY_S *session = psb->lsp ? psb->lsp->session : nullptr;
    RSVP_TC_ACTION_S *action = session ? RSVP_TreeFind(session->actionTree, psb->leafKey) : nullptr;
    if (!action)
        return nullptr;
    const RSVP_PSB_NBR_NODE_S *node = RSVP_OwnDetourNode(psb);
    bool isConnection = action->type == RSVP_TC_CONNECT && action->connectValue == RSVP_XC_INDEX_MAIN && node &&
                        RSVP_IsNodeOf(node, action->nbrKey);
    return isConnection || RSVP_IsOwnDetourQuery(action) ? action : nullptr;
}

// Any other action of the PSB serves the LSP or another detour, which would wait for its answer for ever.
void RSVP_AbortOwnDetourAction(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_TC_ACTION_S *action = RSVP_FindOwnDetourAction(psb))
        RSVP_TcAbort(action, local);
}

void RSVP_RemoveDownStreamNbrFromMainXc(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S **nodeRef, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PSB_NBR_NODE_S *node = *nodeRef;
    // Has to come first: a pending connection is recognised by the own detour's node, which is no
    // longer found once that node has left the main cross-connect.
    RSVP_AbortOwnDetourAction(psb, local);
    // Only the master talks to the label controller, and only for a node that may have been
    // connected.
    if (RSVP_IsMaster(local) && RSVP_MayBeConnected(node))
        RSVP_SendReleaseMsgToLsc(psb, RSVP_XC_OUT_SEGMENT, node, local);
    psb->mainXc->ResvState = 0;
    RSVP_DETOUR_XC_S *xc = RSVP_DetourXcOf(psb, node);
    if (!xc) {
        // The exchange clears the caller's pointer before the node is deleted, so that it cannot
        // be left dangling.
        RSVP_DeleteDownStreamNbr(psb, std::exchange(*nodeRef, nullptr), true, local);
        return;
    }

    RSVP_UntieDownStreamNbrFromMainXc(psb, node);
    if (!node->downDetour)
        return;
    // Marks a node that is now held by a detour cross-connect alone, as Place does for a new one.
    node->downDetour->DetourXcFrist = 1;
    RSVP_AddUpStreamDetourInfoToDownStream(psb, xc, node, local);
    // The neighbour must learn that the pair of the own detour no longer comes this way, while the
    // passing detours go on.
    if (RSVP_IsMaster(local))
        RSVP_ResendDetourPath(psb, node, local);
}

// The main cross-connect

uint32_t RSVP_CreateAndInitMainXcInfo(RSVP_MAIN_XC_INFO_S **mainXcRef, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({mainXcRef, local}))
        return RSVP_ERR;
    // An existing record is left as it is, so callers such as RSVP_ProDetourPathMP may call this
    // each time.
    if (*mainXcRef)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_FRR, "RSVP create main xc.");
    auto *mainXc = RSVP_New<RSVP_MAIN_XC_INFO_S>(RSVP_MEM_DETOUR, local);
    if (!mainXc)
        return RSVP_FAIL("Malloc failed while create MainXC Info!");
    RSVP_TREE_INIT(mainXc->MainFrrUpStreamNbr, RSVP_CompareNbr, nbrKey, xcNode);
    mainXc->DetourUpgradeProtectType = RSVP_DETOUR_BEST_PROTECTION;
    // The same value that RSVP_StopDetourRetryTimer restores.
    mainXc->ReCalcInterval = RSVP_DETOUR_FIRST_RETRY_MS;
    *mainXcRef = mainXc;
    return RSVP_OK;
}

uint32_t RSVP_DeleteMainXc(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || !psb->mainXc)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_FRR, "Delele Mainxc.");
    RSVP_MAIN_XC_INFO_S *mainXc = psb->mainXc;
    // Ends only because deleting an upstream node also takes it out of this tree.
    while (RSVP_PSB_NBR_NODE_S *upNode = RSVP_TreeFirst(mainXc->MainFrrUpStreamNbr))
        RSVP_DeleteUpStreamNbr(psb, upNode, local);
    // Needed although the removal below aborts too: a query can be pending before there is a node,
    // and then that removal is not reached.
    RSVP_AbortOwnDetourAction(psb, local);
    if (RSVP_PSB_NBR_NODE_S *downNode = RSVP_OwnDetourNode(psb))
        RSVP_RemoveDownStreamNbrFromMainXc(psb, &downNode, local);

    // The timer ids lie in the record, so the timers must be stopped while it still exists.
    RSVP_StopDetourRetryTimer(psb, local);
    RSVP_StopPLRReportTimer(psb, local);
    RSVP_StopDetourFrrSwitchRecoverTimer(psb, local);
    RSVP_Free(&mainXc->name, local);
    RSVP_Free(&mainXc->pendingRoute, local);
    RSVP_FreeDownStreamDetourInfo(&mainXc->pendingDown, local);
    RSVP_Free(&psb->mainXc, local);
    return RSVP_OK;
}

// Detours that pass

bool RSVP_IsConnectedTo(const RSVP_DETOUR_XC_S *xc, const RSVP_PSB_NBR_NODE_S *downNode)
{
    // While a replaced node is kept for deletion, the traffic still goes there. After a move from
    // A to B, 'toBeDelKey' names A, so B does not count as connected even if its own 'ResvState'
    // is 1, but A does.
    bool isElsewhere = xc->toBeDelKey.nbrAddr != 0 && !RSVP_IsNodeOf(downNode, xc->toBeDelKey);
    return xc->ucResvState == 1 && downNode->ResvState == 1 && !isElsewhere;
}

// The PSB must belong to an LSP with a session; neither is tested here.
uint32_t RSVP_ConnectDetour(RSVP_PSB_S *psb, uint32_t xcIndex, const RSVP_PSB_NBR_NODE_S *downNode,
                            RSVP_LOCAL_DATA_S *local)
{
    return RSVP_ConnectResource(psb->lsp->session, psb, xcIndex, downNode, RSVP_TC_CONNECT, local);
}

void RSVP_TearDetourXc(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_PSB_NBR_NODE_S *upNode,
                       const RSVP_PSB_NBR_NODE_S *lost, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PSB_NBR_NODE_S *shared = nullptr;
    // Covers the present hop and the one kept for deletion. An empty key, or one whose node has
    // gone, is passed over.
    for (const RSVP_NBR_KEY_S &key : {xc->downKey, xc->toBeDelKey}) {
        RSVP_PSB_NBR_NODE_S *node = RSVP_DownNodeOf(psb, key);
        if (!node || node == lost)
            continue;
        if (RSVP_IsInMainXc(node))
            shared = node;
        else
            RSVP_SendDetourPathTearMsg(nullptr, psb, upNode, node, local);
    }
    RSVP_DeleteDetourXc(psb, xc, local);
    // Sent after the deletion, so that the Path no longer carries the pairs of the detours that
    // passed.
    if (shared) // with the PLR's own pair alone
        RSVP_SendDetourPathMsg(psb, nullptr, shared, local);
}

// The cross-connect no longer leaves by its present node; one that it keeps for deletion takes that place.
static void RetireDownNode(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    // A node that the own detour uses too is only untied, and a fresh Path drops the passing
    // pairs. Otherwise its hop gets a tear and the node is deleted.
    if (RSVP_IsInMainXc(node)) {
        RSVP_UntieDownStreamNbrFromDetourXc(psb, node, local);
        RSVP_SendDetourPathMsg(psb, nullptr, node, local);
    } else {
        RSVP_SendDetourPathTearMsg(nullptr, psb, nullptr, node, local);
        RSVP_DeleteDownStreamNbr(psb, node, true, local);
    }
}

uint32_t RSVP_ProAddDownStreamNbrInDetourXc(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_PSB_NBR_NODE_S *downNode,
                                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, xc, downNode, local}))
        return RSVP_ERR;
    if (downNode->DetourXCIndex != 0)
        RSVP_ASSERT("the node is in cross-connect %u already", downNode->DetourXCIndex);
    RSVP_TRACE(RSVP_DBG_FRR, "Add down stream nbrnode int detourxc.");
    // Without a present hop there is nothing to replace.
    if (xc->downKey.nbrAddr == 0)
        return RSVP_AddDownStreamNbrInDetourXc(xc, downNode, local);
    RSVP_PSB_NBR_NODE_S *old = RSVP_DownNodeOf(psb, xc->downKey);
    if (RSVP_AnyNull({old}))
        return RSVP_ERR;
    if (old == downNode)
        return RSVP_OK;

    // Say A is connected and B replaces it: A is kept for deletion. If C then replaces B,
    // 'toBeDelKey' is taken, so B is retired and A moves back into 'downKey'. An old node that was
    // never connected carries no traffic and is retired as well.
    if (xc->toBeDelKey.nbrAddr != 0 || old->ResvState != 1)
        RetireDownNode(psb, old, local);
    // The key is read again because retiring may have changed it. In the example it names A, which
    // is set aside once more before C is added; it is empty when nothing was kept.
    if (xc->downKey.nbrAddr != 0)
        RSVP_MoveDetourXcToBeDelNbrNode(psb, xc, local);
    return RSVP_AddDownStreamNbrInDetourXc(xc, downNode, local);
}

uint32_t RSVP_MergeDetourXc(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_DETOUR_XC_S *merged, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, xc, merged, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Merge detour%d from detour%d.", xc->XcIndex, merged->XcIndex);
    for (RSVP_PSB_NBR_NODE_S &upNode : merged->upstreamTree) {
        RSVP_TreeRemove(merged->upstreamTree, &upNode);
        RSVP_AddUpStreamNbrInDetourXc(xc, &upNode, local);
    }
    if (RSVP_PSB_NBR_NODE_S *downNode = RSVP_DownNodeOf(psb, merged->downKey)) {
        // Place merges only while the hop in question is not connected.
        if (downNode->ResvState == 1)
            RSVP_ASSERT("a connected detour is merged away");
        // Detached by hand, so that the tear at the end neither reaches nor deletes this node, and
        // so that the check for an existing membership in RSVP_ProAddDownStreamNbrInDetourXc does
        // not fire.
        merged->downKey = {};
        downNode->DetourXCIndex = 0;
        RSVP_ProAddDownStreamNbrInDetourXc(psb, xc, downNode, local);
        RSVP_AddUpStreamDetourInfoToDownStream(psb, xc, downNode, local);
    }
    // By now the merged cross-connect has no upstream nodes, and at most a hop kept for deletion
    // is left to tear.
    RSVP_TearDetourXc(psb, merged, nullptr, nullptr, local);
    return RSVP_OK;
}

// 'upNode' itself survives, but 'xc' is gone if it was the last one, so callers must not use 'xc'
// afterwards. If others remain, the present hop gets a new Path that no longer lists this detour.
uint32_t RSVP_DelUpStreamNbrFromDetourXc(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_PSB_NBR_NODE_S *upNode,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, xc, upNode, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Del upstream nbr node from detourxc.");
    RSVP_UntieUpStreamNbrFromDetourXc(psb, upNode, local);
    if (RSVP_TreeIsEmpty(xc->upstreamTree))
        RSVP_TearDetourXc(psb, xc, upNode, nullptr, local);
    else if (RSVP_PSB_NBR_NODE_S *downNode = RSVP_DownNodeOf(psb, xc->downKey))
        RSVP_ResendDetourPath(psb, downNode, local);
    return RSVP_OK;
}

// A detour that merged here goes on by a way of its own. It has no label until that is connected.
static void JoinUpstream(RSVP_PSB_S *psb, RSVP_DETOUR_XC_S *xc, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsInMainXc(upNode) && psb->mainXc) {
        RSVP_RemoveUpStreamNbrFromMainXc(psb->mainXc, upNode, local);
        // The label it had belonged to the LSP, so it counts as unconnected on its new way.
        upNode->ResvState = 0;
        if (RSVP_TreeIsEmpty(psb->mainXc->MainFrrUpStreamNbr))
            psb->FastRerouteInUseFlag &= static_cast<uint8_t>(~RSVP_FRR_MP_AVAILABLE);
    }
    RSVP_AddUpStreamNbrInDetourXc(xc, upNode, local);
}

// Tells whether upstream nodes other than 'upNode' share the cross-connect.
static bool IsMerged(const RSVP_DETOUR_XC_S *xc, const RSVP_PSB_NBR_NODE_S *upNode)
{
    for (const RSVP_PSB_NBR_NODE_S &other : xc->upstreamTree)
        if (&other != upNode)
            return true;
    return false;
}

// Returns the cross-connect that holds both nodes afterwards; null without memory. 'up' and 'down' hold them now.
static RSVP_DETOUR_XC_S *Place(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_DETOUR_XC_S *up,
                               RSVP_PSB_NBR_NODE_S *downNode, RSVP_DETOUR_XC_S *down, RSVP_LOCAL_DATA_S *local)
{
    // The cross-connect survives this, as it has other upstream nodes. With 'up' cleared, the
    // steps below treat 'upNode' as if it were in none.
    if (up && up != down && IsMerged(up, upNode)) { // the others stay: this way may lead back to their own PLRs
        RSVP_DelUpStreamNbrFromDetourXc(psb, up, upNode, local);
        up = nullptr;
    }
    // An existing cross-connect of 'upNode' is reused, so that a connected old hop can carry the
    // traffic until the new one is ready.
    if (!down) { // the first detour to that hop
        RSVP_DETOUR_XC_S *xc = up ? up : RSVP_CreateDetourXc(psb, local);
        if (!xc)
            return nullptr;
        if (!up)
            JoinUpstream(psb, xc, upNode, local);
        RSVP_ProAddDownStreamNbrInDetourXc(psb, xc, downNode, local);
        if (!downNode->IsMainXCIndex && downNode->downDetour)
            downNode->downDetour->DetourXcFrist = 1;
        return xc;
    }
    if (up == down) {
        RSVP_PSB_NBR_NODE_S *present = RSVP_DownNodeOf(psb, up->downKey);
        // After a move from A to B, a route back to A finds A kept for deletion. Retiring B puts A
        // back in its place, and nothing has to be connected anew.
        if (present && RSVP_IsNodeOf(downNode, up->toBeDelKey)) // the route has come back
            RetireDownNode(psb, present, local);
        return up;
    }
    // The other cross-connect has no connection at this hop to lose, so it is folded into that of
    // 'upNode', whose own connection is kept.
    if (up && downNode->ResvState != 1) {
        RSVP_MergeDetourXc(psb, up, down, local);
        return up;
    }
    // Here the hop is connected already and 'upNode' is alone in its cross-connect, so leaving it
    // tears that one down. It then joins the connected one.
    if (up)
        RSVP_DelUpStreamNbrFromDetourXc(psb, up, upNode, local);
    JoinUpstream(psb, down, upNode, local);
    return down;
}

uint32_t RSVP_ProDetourDownStream(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNode, downNode, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Pro detour Down stream nbrnode.");
    RSVP_DETOUR_XC_S *up = RSVP_DetourXcOf(psb, upNode);
    RSVP_DETOUR_XC_S *down = RSVP_DetourXcOf(psb, downNode);
    // An index without its cross-connect means that the records disagree, so the call ends before
    // anything is moved.
    if ((!up && upNode->DetourXCIndex != 0) || (!down && downNode->DetourXCIndex != 0))
        return RSVP_ASSERT("the cross-connect of a node has gone");
    RSVP_DETOUR_XC_S *xc = Place(psb, upNode, up, downNode, down, local);
    if (!xc)
        return RSVP_ERR;
    // Comes after the placement, since 'xc' must hold both nodes for the hop's detour data to be
    // complete.
    RSVP_AddUpStreamDetourInfoToDownStream(psb, xc, downNode, local);

    // Place may have taken 'upNode' out of the main cross-connect. If the LSP was fed by merged
    // detours and no connected one is left, it has no source, so the downstream side is torn first
    // and then the LSP is deleted.
    if (RSVP_IsMpInUse(psb) && psb->mainXc && !RSVP_FindMergedDetour(psb, nullptr)) { // it alone fed the LSP
        RSVP_TearMainLspDownstream(nullptr, psb, local);
        RSVP_DetourDeleteMainLsp(psb, local);
    }
    return RSVP_OK;
}

// Detours that merge into the LSP

uint32_t RSVP_ProDetourPathMP(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNode, local}))
        return RSVP_ERR;
    // The detour is answered at once with the label of the LSP, so the LSP has to be up.
    if (!RSVP_IsFullyConnected(psb))
        return RSVP_ASSERT("a detour merges into an LSP that is not up");
    RSVP_TRACE(RSVP_DBG_FRR, "Pro detour path in MP.");
    if (RSVP_CreateAndInitMainXcInfo(&psb->mainXc, local) != RSVP_OK)
        return RSVP_ERR;
    // If 'upNode' was the last detour on that way, the cross-connect is torn down with its hops.
    if (RSVP_DETOUR_XC_S *xc = RSVP_DetourXcOf(psb, upNode))
        RSVP_DelUpStreamNbrFromDetourXc(psb, xc, upNode, local);
    upNode->FrrRole &= static_cast<uint8_t>(~RSVP_ROLE_DETOUR_XC);
    // A repeated Path from a detour that has merged already must not add it twice.
    if (!upNode->IsMainXCIndex)
        RSVP_AddUpStreamNbrInMainXc(psb->mainXc, upNode, local);
    // No request to the label controller is made here: the detour shares the LSP's label, which
    // must be stored before the Resv goes out.
    upNode->ResvState = 1;
    if (upNode->upDetour)
        upNode->upDetour->LabelToUpStream = psb->LabelToUpStream;

    RSVP_SendS2LDetourResvMsg(psb, upNode, nullptr, local);
    RSVP_SendNotifyRspToNm(psb, upNode, RSVP_TAKEN_DETOUR_PATH, local);
    // JoinUpstream clears this again when the last merged detour leaves.
    psb->FastRerouteInUseFlag |= RSVP_FRR_MP_AVAILABLE;
    RSVP_HA_RealBkpUpdateLsp(psb, local);
    return RSVP_OK;
}

// Nodes that are not connected are skipped, and without a main cross-connect the result is null.
RSVP_PSB_NBR_NODE_S *RSVP_FindMergedDetour(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *other)
{
    if (psb->mainXc)
        for (RSVP_PSB_NBR_NODE_S &upNode : psb->mainXc->MainFrrUpStreamNbr)
            if (&upNode != other && upNode.ResvState == 1)
                return &upNode;
    return nullptr;
}

// Needs the fast-reroute data, an LSP that is fully connected and at least one connected merged
// detour; if one is missing it fails before it changes the PSB.
uint32_t RSVP_ProDetourMPInuse(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Process Detour MP in use.\r\n");
    if (!psb->frrInfo)
        return RSVP_FAIL("Process Detour Frr message incase frrInfo is invalid(" RSVP_LSP_ID_FMT ").\r\n",
                         RSVP_LSP_ID_ARGS(psb->leafKey));
    if (!RSVP_IsFullyConnected(psb) || !psb->mainXc)
        return RSVP_FAIL("Process Detour Frr message incase psb not up(" RSVP_LSP_ID_FMT ").\r\n",
                         RSVP_LSP_ID_ARGS(psb->leafKey));
    const RSVP_PSB_NBR_NODE_S *upNode = RSVP_FindMergedDetour(psb, nullptr);
    if (RSVP_AnyNull({upNode}))
        return RSVP_ERR;

    // The first connected detour supplies the interface, local address and previous hop that
    // replace those of the lost neighbour.
    psb->frrInfo->mpSender = {};
    psb->frrInfo->mpInIfIndex = upNode->IfIndex;
    psb->frrInfo->mpLocalAddr = upNode->nbrKey.localAddr;
    psb->frrInfo->mpPrevHopAddr = upNode->nbrKey.nbrAddr;
    RSVP_SendRemoveCacheToNm(RSVP_CACHE_RESV_SEND, psb, nullptr, nullptr, local);
    psb->FastRerouteInUseFlag |= RSVP_FRR_MP_IN_USE;
    // The recorded route has to be replaced before the Path below, so that nodes downstream see
    // the way the traffic now takes.
    if (upNode->upDetour && upNode->upDetour->rro)
        RSVP_ReplaceRro(&psb->pathRro, upNode->upDetour->rro, local);
    RSVP_SendPathMsg(psb, local);
    // The detour that begins here is refreshed too, after the LSP's own Path.
    RSVP_RefreshOwnDetourPath(psb, false, local);
    return RSVP_OK;
}
