/*
 * Answers questions about a PSB's one-to-one backup and prepares detour data for Path messages,
 * mostly from the neighbour nodes and cross-connects that other code maintains. One group fills
 * the traffic spec and the list of detour pairs; another computes byte lengths for path queries
 * from the recorded or explicit route that applies. The rest compare routes, count detours, and
 * find a label, a node or a timer. The PSB and its nodes are only read; results go to the message,
 * the caller's counters or the return value.
 */
#include "basic/detour/rsvp_bas_detour_query.h"

#include <cstring>

#include "basic/cspf/rsvp_bas_cspf_size.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_bandwidth.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "core/smooth/rsvp_cor_ha_smooth_cleanup.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb.h"

static constexpr RSVP_SOURCE_S kSource{1138, "rsvp_bas_detour_query"};

// Rate and peak rate both come from the fast-reroute bandwidth of the LSP. The word counts nest,
// each leaving out its own header word: 5 words of parameters, 5 + 1 = 6 for the service, 6 + 1 =
// 7 for the message. A change to the parameters must therefore be carried through all three.
void RSVP_FillTSpecForDetourPath(const RSVP_PSB_S *psb, RSVP_SENDER_TSPEC_S *tspec, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, tspec, local}) || RSVP_AnyNull({psb->lsp}))
        return;
    const float bandwidth = psb->lsp->fastReroute.bandwidth;
    *tspec = {};
    tspec->cType = 2; // integrated services
    tspec->bucket = {.message = {.words = 7},
                     .service = {.service = 1, .words = 6},
                     .param = {.param = 127, .words = 5},
                     .rate = bandwidth,
                     .size = 1000,
                     .peakRate = bandwidth,
                     .minPolicedUnit = 1,
                     .maxPacketSize = 0x7FFFFFFF};
}

// The message gets its own copy of the pairs, so it doesn't depend on the node's tree afterwards.
void RSVP_DB_FillDetourInfoInPathMsg(const RSVP_PSB_NBR_NODE_S *downNode, RSVP_COMM_MSG_S *msg,
                                     RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({downNode, msg, local}) || RSVP_AnyNull({downNode->downDetour}))
        return;
    const RSVP_DOWNSTREAM_DETOUR_INFO_S *info = downNode->downDetour;
    // Allocated before the old list is released, so that a failure here leaves the message as it
    // was.
    auto *detour = RSVP_NewRoute<RSVP_DETOUR_INFO_S>(RSVP_MEM_DETOUR, info->DetourInfoCnt, local);
    if (!detour)
        return;
    detour->count = 0;
    for (const RSVP_DETOUR_PAIR_S &pair : info->pairTree) {
        // The array has room for DetourInfoCnt entries only. If the tree holds more, the surplus
        // pairs are left out rather than written past the end.
        if (detour->count == info->DetourInfoCnt) {
            RSVP_ASSERT("more than %u detour pairs", info->DetourInfoCnt);
            break;
        }
        detour->entries[detour->count++] = pair.key;
    }
    RSVP_Free(&msg->path.detour, local);
    msg->path.detour = detour;
    RSVP_SetObject(msg->mask, RSVP_HAS_DETOUR);
}

// A view into an explicit route, valid only as long as that route; nothing is copied.
struct REMOTE_HOPS_S {
    const RSVP_ERO_ENTRY_S *first;
    uint32_t count;
};
// Skips only the leading run of local addresses. With hops own1, own2, B, C it yields B and count
// 2; if all hops are local, count is 0 and first must not be read.
static REMOTE_HOPS_S HopsBehindThisRouter(const RSVP_ERO_INFO_S *ero, const RSVP_LOCAL_DATA_S *local)
{
    uint32_t own = 0;
    while (own < ero->count && RSVP_IsLocalAddr(ero->entries[own].address, local))
        own++;
    return {ero->entries + own, ero->count - own};
}

// Returns 0 when the routes match and 1 otherwise, also for null input. Own hops at the front
// don't matter: own1, B, C equals B, C.
uint32_t RSVP_CheckTwoEroEqual(const RSVP_ERO_INFO_S *a, const RSVP_ERO_INFO_S *b, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({a, b, local}))
        return 1;
    RSVP_TRACE(RSVP_DBG_FRR, "Check detour MP.");
    const REMOTE_HOPS_S left = HopsBehindThisRouter(a, local);
    const REMOTE_HOPS_S right = HopsBehindThisRouter(b, local);
    // Two routes with nothing left behind this router count as different, not as equal.
    if (left.count == 0 || left.count != right.count)
        return 1;
    // Whole entries are compared, so a difference in any field counts, not just in the address.
    return std::memcmp(left.first, right.first, left.count * sizeof(*left.first)) != 0;
}

// Sizes of a query. Each hop takes a record of 24 bytes.
static constexpr uint32_t kHopSize = 24;

// Without an upstream interface only the IPv4 entries count. Three counted hops give (3 + 1) * 24
// + 8 = 104; an empty route gives 32, which is the same formula with no hops.
static uint32_t MergedRouteLen(const RSVP_RRO_INFO_S *rro, bool hasUpstream)
{
    if (rro->count == 0)
        return 32;
    uint32_t hops = 0;
    for (uint32_t i = 0; i < rro->count; i++)
        hops += hasUpstream || rro->entries[i].type == RSVP_SUBOBJ_IPV4;
    return (hops + 1) * kHopSize + 8;
}

// Adds up the excluded route and, if the downstream node has a detour cross-connect, the routes of
// the upstream nodes merged there. Two link addresses plus the extra hop give 3 * 24 + 12 = 84
// before merging.
uint32_t RSVP_DetourExcludeRroLen(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                  const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, downNode, local}))
        return RSVP_ERR;
    const RSVP_RRO_INFO_S *rro = psb->pathRro;
    // A given upstream node replaces the PSB's own recorded route even if it has none itself.
    if (upNode)
        rro = upNode->upDetour ? upNode->upDetour->rro : nullptr;
    bool hasUpstream = psb->InIfAddr != 0;
    uint32_t hops = RSVP_CountLinkAddresses(rro) + (upNode || hasUpstream ? 1 : 0);
    uint32_t length = hops == 0 ? 4 : hops * kHopSize + 12;

    const RSVP_DETOUR_XC_S *xc = RSVP_GetDetourXc(psb, downNode->DetourXCIndex, local);
    if (!xc)
        return length;
    for (const RSVP_PSB_NBR_NODE_S &merged : xc->upstreamTree) {
        if (!merged.upDetour || !merged.upDetour->rro)
            break;
        length += MergedRouteLen(merged.upDetour->rro, hasUpstream);
    }
    return length;
}

// Three hops give (3 + 1) * 24 + 32 = 128, and no route gives a single record of 24. An upstream
// node without a route doesn't fall back to the pending route of the main cross-connect.
uint32_t RSVP_DetourDestInfoLenForFinalPath(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    const RSVP_ERO_INFO_S *route = nullptr;
    if (upNode)
        route = upNode->upDetour ? upNode->upDetour->ero : nullptr;
    else if (psb->mainXc)
        route = psb->mainXc->pendingRoute;
    return route ? (route->count + 1) * kHopSize + 32 : kHopSize;
}

// A sum of bandwidths, a fixed part and hops: with 8 bandwidths and 3 hops, 32 + 20 + 96 = 148.
// Without a route one hop record is still counted.
uint32_t RSVP_DetourExsitPathLenForFinalPath(const RSVP_PSB_NBR_NODE_S *downNode, const RSVP_LSP_NODE_S *lsp,
                                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({downNode, lsp, local}))
        return RSVP_ERR;
    const RSVP_ERO_INFO_S *route = downNode->downDetour ? downNode->downDetour->ero : nullptr;
    return RSVP_CountBandwidths(lsp->classType) * 4 + 20 + (route ? route->count + 1 : 1) * kHopSize;
}

// Adds to the counters instead of setting them, so the caller must initialise them and can sum
// over several PSBs. Direction 1 goes to the first, 2 to the second, and other values change
// neither.
void RSVP_GetDetourLspCnt(uint32_t *first, uint32_t *second, uint32_t direction, const RSVP_PSB_S *psb,
                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({first, second, psb, local}) || !psb->mainXc)
        return;
    uint32_t count = 0;
    for (const RSVP_PSB_NBR_NODE_S &node : psb->stDownStreamNbrTree)
        count += (node.FrrRole & RSVP_ROLE_MAIN_XC) != 0 && node.ResvState == 1;
    bool isInUse = (psb->FastRerouteInUseFlag & RSVP_FRR_PLR_IN_USE) != 0;
    // With three matching nodes and the detour in use, 2 is added. The test for a positive count
    // keeps the unsigned value from wrapping.
    if (count > 0 && isInUse && psb->frrInfo && psb->frrInfo->plrOutIfAddr != 0)
        count--; // it carries the LSP itself
    if (direction == 1)
        *first += count;
    else if (direction == 2)
        *second += count;
}

// Follows the main cross-connect's downstream key to a node and returns the label received there,
// or 0 if there is none.
uint32_t RSVP_GetOutLabelDetourPlrInUse(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (!psb->mainXc || psb->mainXc->downKey.nbrAddr == 0)
        return 0;
    const RSVP_PSB_NBR_NODE_S *node = RSVP_TreeFind(psb->stDownStreamNbrTree, psb->mainXc->downKey);
    if (!node)
        return 0;
    // If the node leads on to a downstream node, that one holds the label. An upstream detour node
    // that leads nowhere has none to offer.
    if (const RSVP_PSB_NBR_NODE_S *merged = RSVP_GetDownStreamNbrNodeByUpStream(psb, node, local))
        node = merged;
    else if (node->upDetour)
        return 0;
    return node->downDetour ? node->downDetour->LabelFromDownStream : 0;
}

RSVP_PSB_NBR_NODE_S *RSVP_GetDownStreamNbrByMsg(const RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb,
                                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, local}))
        return nullptr;
    // GMPLS sessions take the main downstream node, whatever the message's destination address.
    if (psb->leafKey.flags & RSVP_SESSION_GMPLS)
        return RSVP_GetPsbMainDownStreamNbrNode(psb, local);
    // Otherwise the message must be addressed to the local end of a node; the first match in tree
    // order wins.
    for (RSVP_PSB_NBR_NODE_S &node : psb->stDownStreamNbrTree)
        if (node.nbrKey.localAddr == msg->dstAddr)
            return &node;
    return nullptr;
}

void RSVP_RefreshDetourNbrDiCheanUpTimer(const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({downNode, local}) || RSVP_AnyNull({downNode->downDetour}))
        return;
    const RSVP_NBR_S *nbr = RSVP_GetNbr(&downNode->nbrKey.localAddr, &downNode->nbrKey.nbrAddr, local);
    // Only a neighbour that already has a timer is refreshed; none is started here.
    if (nbr && nbr->diCleanTimer != 0)
        RSVP_RefreshDiCheanUpTimer(downNode->downDetour->resvRefreshMs, nbr->diCleanTimer, local);
}
