/*
 * Turns the ERO of a received Path into a way out of this router and into the hops kept for going
 * downstream. For a PSB, RSVP_CoreProcEroInPsb starts the work: FollowEro splits the ERO at the
 * last local hop, takes the outgoing interface and next hop if both are named, and stores the
 * remaining hops in the PSB. The result also includes a query kind, which says whether path
 * computation, the routing table or nobody has to be asked; RSVP_QueryRoute then queues that
 * question as a TC action. The small ERO helpers at the top allocate new objects and, where they
 * replace one, free the old. The XRO part refuses a Path whose ERO runs through an excluded hop.
 */
#include "core/path/rsvp_cor_path_ero.h"

#include <algorithm>
#include <cstring>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/interface/rsvp_bas_ifslot.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_reason.h"
#include "basic/model/rsvp_bas_data_route.h"
#include "core/lsp/rsvp_cor_act_tc.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/path/rsvp_cor_path_gmpls.h"
#include "core/path/rsvp_cor_path_obj.h"
#include "core/path/rsvp_cor_path_reeval.h"
#include "core/path/rsvp_cor_perr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_peer.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_session.h"

static constexpr RSVP_SOURCE_S kSource{1084, "rsvp_cor_path_ero"};

static constexpr uint8_t kHostPrefix = 32;

// EROs

RSVP_ERO_INFO_S *RSVP_CopyEro(const RSVP_ERO_INFO_S *ero, uint32_t count, RSVP_LOCAL_DATA_S *local)
{
    // Null stands for an empty ERO as well as for a failed copy, so a caller that must tell them
    // apart has to look at its own count, as FollowEro does.
    if (count == 0 || RSVP_AnyNull({ero, local}))
        return nullptr;
    if (count > ero->count) {
        RSVP_ASSERT("%u hops of an ERO that has %u", count, ero->count);
        return nullptr;
    }
    // The hops are taken from the end, because the leading ones are those already passed: with 5
    // hops and a count of 3, entries 2, 3 and 4 are copied.
    auto *copy = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_SIGNAL, count, local);
    if (copy)
        std::copy_n(ero->entries + (ero->count - count), count, copy->entries);
    return copy;
}

// Takes ownership of 'ero' and frees it whether or not the copy succeeds. The caller may go on
// only with the returned pointer, which is null for a count of 0 or a failure.
RSVP_ERO_INFO_S *RSVP_ResizeEro(RSVP_ERO_INFO_S *ero, uint32_t count, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ERO_INFO_S *resized = RSVP_CopyEro(ero, count, local);
    RSVP_Free(&ero, local);
    return resized;
}

RSVP_ERO_ENTRY_S RSVP_EroHostHop(uint32_t address, bool isLoose)
{
    RSVP_ERO_ENTRY_S hop;
    std::memset(&hop, 0, sizeof(hop)); // hops are compared byte by byte
    hop.type = isLoose ? RSVP_SUBOBJ_IPV4 | RSVP_SUBOBJ_LOOSE : RSVP_SUBOBJ_IPV4;
    hop.address = address;
    hop.prefixLength = kHostPrefix;
    return hop;
}

// 'count' is the length of the result, new hop included, so it may exceed the old length by one at
// most. An ERO of 3 hops with a count of 4 gives the next hop and all three; a count of 3 gives
// the next hop and the first two. A null ERO with a count of 1 gives the next hop alone. The old
// ERO is freed on every path, also when null is returned.
RSVP_ERO_INFO_S *RSVP_AddNextIP4Addr2Ero(RSVP_ERO_INFO_S *ero, uint32_t count, uint32_t nextHop,
                                         RSVP_LOCAL_DATA_S *local)
{
    uint32_t available = ero ? ero->count : 0;
    RSVP_ERO_INFO_S *longer = nullptr;
    if (count > available + 1)
        RSVP_ASSERT("%u hops of an ERO that has %u", count - 1, available);
    else if (count != 0)
        longer = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_SIGNAL, count, local);
    if (longer) {
        RSVP_TRACE(RSVP_DBG_PATH, "add nexthop to the first position.(addr: %x)", nextHop);
        longer->entries[0] = RSVP_EroHostHop(nextHop, false);
        if (ero)
            std::copy_n(ero->entries, count - 1, longer->entries + 1);
    }
    RSVP_Free(&ero, local);
    return longer;
}

// Neither ERO may be null here. The length tests come first, since they keep the offsets of the
// comparison from running below the first entry. A count of 0 compares as equal.
bool RSVP_EndWithSameHops(const RSVP_ERO_INFO_S *a, const RSVP_ERO_INFO_S *b, uint32_t count)
{
    return count <= a->count && count <= b->count &&
           std::memcmp(a->entries + (a->count - count), b->entries + (b->count - count),
                       count * sizeof(a->entries[0])) == 0;
}

// Returns 1 for a change and 0 for none. 'part' has to be exactly the last 'count' hops of
// 'whole': against a whole of 5 hops and a count of 3, a part of 4 hops is a change even if its
// last three agree. A missing part counts as a change unless no hop was expected; a missing or
// empty whole is reported as no change.
uint32_t RSVP_CheckEroChange(const RSVP_ERO_INFO_S *whole, const RSVP_ERO_INFO_S *part, uint32_t count,
                             RSVP_LOCAL_DATA_S *local)
{
    if (!whole || whole->count == 0) {
        RSVP_ASSERT("no ERO to compare with");
        return 0;
    }
    if (!part && count == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Non local ero count is zero!");
        return 0;
    }
    bool isSame = part && part->count == count && RSVP_EndWithSameHops(whole, part, count);
    RSVP_TRACE(RSVP_DBG_ERROR, "%s", isSame ? "ero is same!" : "ero is different!");
    return !isSame;
}

// The PSB becomes the owner of 'ero' and the ERO it had is freed, so never pass psb->ero itself.
// The RSVP_HAS_ERO mark is moved together with the pointer; setting the field directly would let
// the two disagree.
void RSVP_SetPsbEro(RSVP_PSB_S *psb, RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local)
{
    RSVP_Free(&psb->ero, local);
    psb->ero = ero;
    RSVP_MarkObject(psb->pathObjects, RSVP_HAS_ERO, ero != nullptr);
}

// The way out

struct ERO_SPLIT_S {             // where an ERO leaves this router
    RSVP_ERO_ENTRY_S *lastLocal; // each null when there is no such hop
    RSVP_ERO_ENTRY_S *firstRemote;
    // Number of hops that are used up here; ero->count less this is what remains for downstream.
    uint32_t localCount;
    uint32_t isUnsupported;
};

static ERO_SPLIT_S SplitEro(RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local)
{
    ERO_SPLIT_S split{};
    split.localCount = RSVP_GetEroInfo(ero, &split.firstRemote, &split.lastLocal, &split.isUnsupported, local);
    return split;
}

// True means that the hop was understood, not that 'exit' was filled. The LSR id and an address of
// the incoming interface are local but say nothing about the way out, so 'exit' stays as it was;
// any other local interface becomes the outgoing one. False means that no interface was found for
// the address.
bool RSVP_FindOutIfOfHop(uint32_t lastLocalHop, uint32_t inIfIndex, RSVP_ROUTE_EXIT_S *exit, RSVP_LOCAL_DATA_S *local)
{
    if (lastLocalHop == local->LsrId)
        return true;
    RSVP_IFENTRY_S *ifEntry = nullptr;
    if (RSVP_GetIfEntryByAddr(lastLocalHop, &ifEntry, local) != RSVP_OK || !ifEntry) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Get IfEntry by addr failed (addr = %u)!\r\n", lastLocalHop);
        return false;
    }
    if (ifEntry->IfIndex == inIfIndex) {
        RSVP_TRACE(RSVP_DBG_PATH, "IfEntry index is %u, equal to Inifindex(%u), so it is a incoming interface\r\n",
                   ifEntry->IfIndex, inIfIndex);
        return true;
    }
    exit->outIf = ifEntry;
    exit->outIfAddr = lastLocalHop;
    RSVP_TRACE(RSVP_DBG_PATH, "Out ifaddr is 0x%x, \r\n", lastLocalHop);
    return true;
}

// Returns how many hops follow the local ones: 4 hops of which 2 are local give 2. A return of 0
// may mean an error or an ERO that ends here, so exit->errorCode has to be read too.
uint32_t RSVP_GetOutifAndNexthopFromEro(RSVP_ERO_INFO_S *ero, uint32_t inIfIndex, RSVP_ROUTE_EXIT_S *exit,
                                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ero, exit, local}))
        return 0;
    *exit = {};
    if (ero->count == 0) {
        RSVP_ASSERT("empty ERO");
        return 0;
    }
    const ERO_SPLIT_S split = SplitEro(ero, local);
    if (split.isUnsupported) {
        exit->errorCode = RSVP_ERO_BAD_SUBOBJECT;
        return 0;
    }
    // An ERO without a local hop may still name the next hop. If the last local hop could not be
    // resolved, the next hop is withheld as well.
    bool isKnown = !split.lastLocal || RSVP_FindOutIfOfHop(split.lastLocal->address, inIfIndex, exit, local);
    // A loose hop need not be a neighbour, so nextHop stays 0 and the route has to be asked for.
    if (isKnown && split.firstRemote && (split.firstRemote->type & RSVP_SUBOBJ_LOOSE) == 0)
        exit->nextHop = split.firstRemote->address;
    return ero->count - split.localCount;
}

bool RSVP_IsUsableOutIf(const RSVP_IFENTRY_S *ifEntry)
{
    return ifEntry->teLinkEnable && ifEntry->IfState && ifEntry->rsvpEnable;
}

// Call it only for an interface that RSVP_IsUsableOutIf refused, since the last remaining case is
// taken to be missing RSVP. Missing TE is named before a down state: with TE on, the state down
// and RSVP off the fault is "is shutdown", while with TE off the state does not matter.
uint32_t RSVP_RecordUnusableOutIf(const RSVP_IFENTRY_S *ifEntry, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ERROR,
               "Need to send patherr for OutIf state %d, TeEnable Flag ofOutIf %d, RsvpEnable Flag of OutIf %d.",
               ifEntry->IfState, ifEntry->teLinkEnable, ifEntry->rsvpEnable);
    bool isDown = ifEntry->teLinkEnable && !ifEntry->IfState;
    const char *fault = isDown                  ? "is shutdown"
                        : ifEntry->teLinkEnable ? "no rsvp-te capbility"
                                                : "no mpls te capbility";
    RSVP_RecordPathFault(RSVP_LASTERR_WRONG_ERO, ifEntry->IfIndex, psb->leafKey, local, "Outifindex(0x%x) %s.",
                         ifEntry->IfIndex, fault);
    return isDown ? RSVP_LASTERR_INTERFACE_DOWN : RSVP_LASTERR_OUTIF_NON_RSVP_ABILITY;
}

uint32_t RSVP_SpecifyPsbOutInterface(RSVP_PSB_S *psb, const RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, ifEntry, local}))
        return RSVP_ERR;
    // The PSB is counted at its outgoing interface. The old count has to go down while OutIfIndex
    // still names the old interface, and the new one up after the change; an unchanged index must
    // not be counted twice.
    if (psb->OutIfIndex != ifEntry->IfIndex) {
        if (psb->OutIfIndex != RSVP_NONE)
            RSVP_DecPsbCount4OutIfSlot(psb, local);
        psb->OutIfIndex = ifEntry->IfIndex;
        RSVP_IncPsbCount4OutIfSlot(psb, local);
    }
    // The interface is already set and counted when a P2MP LSP is refused here, so a failure does
    // not restore the former one.
    if (!RSVP_IsP2mp(psb) || ifEntry->p2mpState)
        return RSVP_OK;
    RSVP_RecordLspDownReason(psb, RSVP_LASTERR_IF_NOT_SUPPORT_P2MP, ifEntry->MainIpAddr, local);
    RSVP_RecordP2mpError(RSVP_LASTERR_IF_NOT_SUPPORT_P2MP, &psb->leafKey, ifEntry->IfIndex, local);
    return RSVP_FAIL("Out if do not have p2mp ability.");
}

// The next hop and the addresses are written only once the interface was accepted. A null
// exit->outIf ends in RSVP_ERR through the check in RSVP_SpecifyPsbOutInterface.
uint32_t RSVP_TakeRouteExit(RSVP_PSB_S *psb, const RSVP_ROUTE_EXIT_S *exit, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_SpecifyPsbOutInterface(psb, exit->outIf, local) != RSVP_OK)
        return RSVP_ERR;
    psb->NextHopAddr = exit->nextHop;
    psb->OutIfAddr = exit->outIf->MainIpAddr;
    psb->downNmPid = exit->outIf->ownerPid;
    return RSVP_OK;
}

// With one-to-one backup the same flag only tells that the previous hop uses its detour: the main LSP is routed anew.
static bool IsRepairedUpstream(const RSVP_PSB_S *psb)
{
    const RSVP_RRO_INFO_S *rro = psb->pathRro;
    return rro && rro->count != 0 && (rro->entries[0].flags & RSVP_RRO_PROTECTION_IN_USE) != 0 &&
           !RSVP_IsOneToOneProtected(psb);
}

// For an ERO that names both the outgoing interface and the next hop.
static uint32_t QueryToConfirm(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    // A P2MP LSP follows its ERO without asking. Others have the exit confirmed by a route query,
    // unless the previous hop reports that its protection is in use.
    if (RSVP_IsP2mp(psb))
        return RSVP_QUERY_NONE;
    if (!IsRepairedUpstream(psb))
        return RSVP_QUERY_RM;
    RSVP_TRACE(RSVP_DBG_PATH, "No need to query route!(" RSVP_LSP_ID_FMT ").\r\n", RSVP_LSP_ID_ARGS(psb->leafKey));
    return RSVP_QUERY_NONE;
}

// Decides 'queryKind' only when the ERO names both the outgoing interface and the next hop.
static uint32_t FollowEro(RSVP_ERO_INFO_S *ero, RSVP_PSB_S *psb, uint32_t *queryKind, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ROUTE_EXIT_S exit;
    uint32_t keptCount = RSVP_GetOutifAndNexthopFromEro(ero, psb->InIfIndex, &exit, local);
    if (exit.errorCode != 0) {
        RSVP_RecordPathFault(RSVP_LASTERR_WRONG_ERO, psb->InIfIndex, psb->leafKey, local, "Unrecognized subtype.");
        RSVP_RecordLspDownReason(psb, RSVP_LASTERR_WRONG_ERO, psb->InIfAddr, local);
        return exit.errorCode;
    }
    if (exit.outIf && !RSVP_IsUsableOutIf(exit.outIf)) {
        psb->OutIfAddr = exit.outIf->MainIpAddr;
        RSVP_RecordLspDownReason(psb, RSVP_RecordUnusableOutIf(exit.outIf, psb, local), psb->OutIfAddr, local);
        return RSVP_ERR;
    }
    if (exit.outIf && exit.nextHop != 0) {
        if (RSVP_TakeRouteExit(psb, &exit, local) != RSVP_OK)
            return RSVP_ERR;
        *queryKind = QueryToConfirm(psb, local);
    }
    // Example: of 4 hops 2 are local, so 2 would be kept; with a query pending it is 3, beginning
    // with the last local hop. There is such a hop whenever outIf is set, so the count cannot
    // exceed the ERO.
    if (exit.outIf && *queryKind != RSVP_QUERY_NONE)
        keptCount++; // the answer to the query is held against the interface that the last local hop names
    RSVP_SetPsbEro(psb, RSVP_CopyEro(ero, keptCount, local), local);
    // No ERO is fine if nothing was to be kept; otherwise the copy failed.
    return psb->ero || keptCount == 0 ? RSVP_OK : RSVP_ERR;
}

bool RSVP_IsCspfUsable(const RSVP_PSB_S *psb, const RSVP_LOCAL_DATA_S *local)
{
    return local->peers.cspf.status == RSVP_PEER_AVAILABLE && local->cspf.IsGlobalCspfEnable &&
           psb->lsp->cspfRouteQuery;
}

// Needs psb->lsp, which RSVP_IsCspfUsable reads unchecked. 'queryKind' is meaningful only when
// RSVP_OK is returned.
uint32_t RSVP_UpdatePathEroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                 uint32_t *queryKind, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, s2l, queryKind, local}) || RSVP_AnyNull({psb->lsp}))
        return RSVP_ERR;
    // The old EROs go first, so a Path that carries none does not leave the hops of an earlier one
    // in the PSB.
    RSVP_SetPsbEro(psb, nullptr, local);
    RSVP_Free(&psb->recvEro, local);
    *queryKind = RSVP_QUERY_UNDECIDED;

    // A GMPLS LSP is not routed by a query: the ERO has to give the way, and without one the Path
    // fails.
    if (RSVP_IsGmpls(psb)) {
        *queryKind = RSVP_QUERY_NONE;
        if (s2l->ero)
            return RSVP_FillGmplsEroInPsb(msg, s2l->ero, psb, local);
        RSVP_RecordLspDownReason(psb, RSVP_LASTERR_WRONG_ERO, psb->InIfAddr, local);
        return RSVP_ERR;
    }
    uint32_t ret = s2l->ero ? FollowEro(s2l->ero, psb, queryKind, local) : RSVP_OK;
    // Reached without an ERO, or with one that leaves the interface or the next hop open. Path
    // computation is preferred and the routing table is the fallback.
    if (ret == RSVP_OK && *queryKind == RSVP_QUERY_UNDECIDED)
        *queryKind = RSVP_IsCspfUsable(psb, local) ? RSVP_QUERY_CSPF : RSVP_QUERY_RM;
    return ret;
}

// Only an unsupported subobject is blamed on the ERO itself; any other failure, such as an
// interface that is down, is answered as having no route.
uint16_t RSVP_EroErrorValue(uint32_t result)
{
    return result == RSVP_ERO_BAD_SUBOBJECT ? RSVP_ROUTING_BAD_ERO : RSVP_ROUTING_NO_ROUTE;
}

// Unlike RSVP_UpdatePathEroInPsb it answers a failure with a PathErr, so the caller must not send
// another for the same fault.
uint32_t RSVP_CoreProcEroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                               uint32_t *queryKind, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, s2l, queryKind, local}))
        return RSVP_ERR;
    uint32_t ret = RSVP_UpdatePathEroInPsb(msg, psb, s2l, queryKind, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Bad ERO! Send patherr(ErrCode = %u)\r\n" RSVP_PSB_FMT, ret, RSVP_PSB_ARGS(psb));
        RSVP_SendPathErrMsgByPsb(psb, RSVP_ERR_ROUTING, RSVP_EroErrorValue(ret), 0, local);
        return RSVP_ERR;
    }
    // Away from the ingress, a computed route is marked and its ERO information saved for a later
    // re-evaluation.
    if (*queryKind == RSVP_QUERY_CSPF && !RSVP_IsIngress(psb)) {
        psb->isCspfRoute = 1;
        RSVP_SavePsbReEvalEroInfo(psb, local);
    }
    return RSVP_OK;
}

// The route query

uint32_t RSVP_GetQueryRouteModeOnXro(uint32_t queryKind)
{
    // Anything but a routing table query or no query becomes path computation, the undecided kind
    // included.
    return queryKind == RSVP_QUERY_RM || queryKind == RSVP_QUERY_NONE ? queryKind : uint32_t{RSVP_QUERY_CSPF};
}

// RSVP_OK says that the action was created and the session's monitor timer started, not that a
// route is known. The neighbour key is copied into the action, so the caller's key need not
// outlive the call.
uint32_t RSVP_QueryRoute(RSVP_PSB_S *psb, uint32_t queryKind, const RSVP_NBR_KEY_S *upNbrKey, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNbrKey, local}) || RSVP_AnyNull({psb->lsp}) || RSVP_AnyNull({psb->lsp->session}))
        return RSVP_ERR;
    RSVP_TC_ACTION_S *action = nullptr;
    uint32_t ret = RSVP_CreateTcAction(RSVP_TC_QUREY_ROUTE, psb, &action, local);
    if (ret != RSVP_OK)
        return ret;
    action->queryKind = queryKind;
    action->nbrKey = *upNbrKey;
    RSVP_StartTcActionMonitorTimer(psb->lsp->session, local);
    return RSVP_OK;
}

// Asks for the first hop beyond this router with its own prefix length, so a hop with a length of
// 24 is looked up as that prefix. Without such a hop, or without an ERO, it is the LSP's
// destination as a host address. Leading local hops are skipped, which matters because FollowEro
// may have kept one. The outputs stay unset on an error.
static uint32_t FindPrefixToQuery(RSVP_ERO_INFO_S *ero, const RSVP_PSB_S *psb, uint32_t *destination,
                                  uint8_t *prefixLength, RSVP_LOCAL_DATA_S *local)
{
    const ERO_SPLIT_S split = ero ? SplitEro(ero, local) : ERO_SPLIT_S{};
    if (split.isUnsupported)
        return RSVP_ERR;
    *destination = split.firstRemote ? split.firstRemote->address : psb->leafKey.destination;
    *prefixLength = split.firstRemote ? split.firstRemote->prefixLength : kHostPrefix;
    return RSVP_OK;
}

uint32_t RSVP_GetDestAddrForRmRouteQuery(const RSVP_PSB_S *psb, uint32_t *destination, uint8_t *prefixLength,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, destination, prefixLength, local}))
        return RSVP_ERR;
    return FindPrefixToQuery(psb->ero, psb, destination, prefixLength, local);
}

// The hops come from the detour's own ERO in the upstream node, while the fallback destination is
// that of the protected LSP's PSB.
uint32_t RSVP_GetDetourDestAddrForRmRouteQuery(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                               uint32_t *destination, uint8_t *prefixLength, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNode, destination, prefixLength, local}) || RSVP_AnyNull({upNode->upDetour}))
        return RSVP_ERR;
    return FindPrefixToQuery(upNode->upDetour->ero, psb, destination, prefixLength, local);
}

// The XRO

bool RSVP_EroHasAddress(const RSVP_ERO_INFO_S *ero, uint32_t address)
{
    // The loose bit is masked out, so a loose and a strict IPv4 hop match alike; hops of other
    // types never match.
    return ero && std::any_of(ero->entries, ero->entries + ero->count, [address](const RSVP_ERO_ENTRY_S &hop) {
               return (hop.type & ~RSVP_SUBOBJ_LOOSE) == RSVP_SUBOBJ_IPV4 && hop.address == address;
           });
}

// RFC 4874 3.2; what is only to be avoided never refuses a Path.
static uint32_t CheckXro(const RSVP_XRO_INFO_S *xro, const RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local)
{
    // The first strict entry that hits decides the error value, so the order of the XRO matters
    // when several would.
    for (uint32_t i = 0; i < xro->count; i++) {
        const RSVP_XRO_ENTRY_S &excluded = xro->entries[i];
        if (excluded.loose != 0)
            continue;
        if (excluded.address == local->LsrId) {
            RSVP_TRACE(RSVP_DBG_ERROR, "Local node in Exclude Route:0x%x", excluded.address);
            return RSVP_ROUTING_XRO_LOCAL_NODE;
        }
        if (RSVP_EroHasAddress(ero, excluded.address)) {
            RSVP_TRACE(RSVP_DBG_ERROR, "Route Blocked by Exclude Route:0x%x", excluded.address);
            return RSVP_ROUTING_XRO_BLOCKED;
        }
    }
    return RSVP_OK;
}

uint32_t RSVP_UpdatePathXroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, s2l, local}) || RSVP_AnyNull({msg->path.xro}))
        return RSVP_ERR;
    // The check comes before the replacement: a refused Path leaves the XRO of the PSB as it was.
    // The result may be a routing error value for a PathErr, or RSVP_ERR for missing input.
    uint32_t ret = s2l->ero ? CheckXro(msg->path.xro, s2l->ero, local) : RSVP_OK;
    return ret != RSVP_OK ? ret : RSVP_ReplacePsbXro(psb, msg->path.xro, local);
}
