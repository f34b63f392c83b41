// A route query has its answer from the route manager: one of the next hops is chosen to agree with the ERO, and the
// ERO is made to begin with it (RFC 3209 4.3.4.1). For a detour that passes this router (RFC 4090 7.1.2) the choice
// names its downstream node, which it may share with other detours.
#include "core/route/rsvp_cor_route_apply.h"

#include <utility>

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/detour/rsvp_bas_detour_query.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_reason.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/detour/rsvp_cor_detour_cspf.h"
#include "core/detour/rsvp_cor_detour_xc.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/path/rsvp_cor_path_cspf.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_route_subs.h"

static constexpr RSVP_SOURCE_S kSource{1150, "rsvp_cor_route_apply"};

// The choice

static RSVP_ERO_WISH_S ReadEro(RSVP_ERO_INFO_S *ero, uint32_t inIfIndex, bool isDetour, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_PATH, "Update psb ero by route from rm.\r\n");
    RSVP_ERO_WISH_S wish{.isDetour = isDetour};
    if (ero)
        wish.hopsToKeep = RSVP_GetOutifAndNexthopFromEro(ero, inIfIndex, &wish.exit, local);
    if (wish.exit.errorCode != 0)
        wish = {.exit = {.errorCode = wish.exit.errorCode}, .isDetour = isDetour};
    const RSVP_ROUTE_EXIT_S &exit = wish.exit;
    RSVP_TRACE(RSVP_DBG_PATH, "old ero info in %s: (outif: %u, outifadd: %x, nexthop: %x, ret: %d).\r\n",
               isDetour ? "UpStreamDetour" : "psb", exit.outIf ? exit.outIf->IfIndex : 0, exit.outIfAddr, exit.nextHop,
               exit.errorCode);
    return wish;
}

// Null unless the interface can carry an LSP and is the one that the ERO names.
static const RSVP_IFENTRY_S *CheckInterface(uint32_t ifIndex, const RSVP_ERO_WISH_S &wish, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_ROUTE_EXIT_S &exit = wish.exit;
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local);
    if (!ifEntry || ifEntry->IfState == 0 || ifEntry->teLinkEnable == 0 || ifEntry->rsvpEnable == 0 ||
        ifEntry->MainIpAddr == 0) { // no Path could name its hop
        RSVP_TRACE(RSVP_DBG_ERROR, "out interface id is not %s.", !ifEntry && wish.isDetour ? "exsit" : "avaliable");
        return nullptr;
    }
    if (exit.outIf && (ifIndex != exit.outIf->IfIndex || ifEntry->MainIpAddr != exit.outIfAddr)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "outifindex is not same as ero.");
        return nullptr;
    }
    return ifEntry;
}

static uint32_t NextHopOf(const RSVP_ROUTE_SUBS_NODE_S *route, const RSVP_ROUTE_HOP_S &hop, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_PATH, "get one hop from nexthoplist: (outif: %d, nexthop: %x).\r\n", hop.outIfIndex,
               hop.nextHop);
    bool isDirect = (route->activeFlags & RSVP_ROUTE_DIRECT) != 0;
    if (isDirect)
        RSVP_TRACE(RSVP_DBG_PATH, "direct link, try to modify nexthop as destaddr(0x%x).", route->key.destination);
    uint32_t nextHop = isDirect ? route->key.destination : hop.nextHop;
    if (nextHop == 0)
        RSVP_TRACE(RSVP_DBG_ERROR, "nexthop dest is invalid address.");
    return nextHop;
}

uint32_t RSVP_GetOutIfNextHopFormRMRoute(const RSVP_ROUTE_SUBS_NODE_S *route, const RSVP_ERO_WISH_S &wish,
                                         RSVP_ROUTE_CHOICE_S *choice, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({route, choice, local}))
        return RSVP_ERR;
    *choice = {};
    for (const RSVP_ROUTE_HOP_S &hop : route->hopList) {
        uint32_t nextHop = NextHopOf(route, hop, local);
        if (nextHop == 0)
            continue;
        const RSVP_IFENTRY_S *ifEntry = CheckInterface(hop.outIfIndex, wish, local);
        if (!ifEntry) {
            choice->hasIfCheckFailed = true;
            continue;
        }
        bool isAnyGood = !wish.exit.outIf || wish.exit.nextHop == 0;
        if (isAnyGood || nextHop == wish.exit.nextHop) {
            RSVP_TRACE(RSVP_DBG_PATH, "%s",
                       isAnyGood ? "Outif& nhop are not being specified together, so use first route we got."
                                 : "Got one route completely matched outif& nhop in ero.");
            *choice = {ifEntry, nextHop};
            return RSVP_OK;
        }
        if (!choice->outIf) // will do unless a better one follows
            *choice = {ifEntry, nextHop};
    }
    if (!choice->outIf)
        return RSVP_FAIL("Can not find an avaliable route.\r\n");
    RSVP_TRACE(RSVP_DBG_PATH, "Find one route: (outif: %d, nexthop: %x).", choice->outIf->IfIndex, choice->nextHop);
    return RSVP_OK;
}

// The ERO

// False when memory is short. Nothing is left of an ERO that had only this hop.
static bool DropLocalFirstHop(RSVP_ERO_INFO_S **eroRef, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ERO_INFO_S *ero = *eroRef;
    if (!ero || !RSVP_IsLocalAddr(ero->entries[0].address, local))
        return true;
    uint32_t rest = ero->count - 1;
    *eroRef = RSVP_ResizeEro(ero, rest, local);
    return *eroRef || rest == 0;
}

// Null when memory is short.
static RSVP_ERO_INFO_S *RebuildEro(const RSVP_ERO_INFO_S *old, const RSVP_ERO_WISH_S &wish, uint32_t nextHop,
                                   RSVP_LOCAL_DATA_S *local)
{
    uint32_t kept = old && wish.hopsToKeep <= old->count ? wish.hopsToKeep : 0;
    uint32_t added = kept == 0 || nextHop != wish.exit.nextHop ? 1 : 0;
    auto *ero = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_SIGNAL, added + kept, local);
    if (!ero) {
        RSVP_TRACE(RSVP_DBG_ERROR, "MemAlloc failed! \r\n");
        return nullptr;
    }
    RSVP_TRACE(RSVP_DBG_PATH, "rebuild ero of psb.(hopnum: %d)", ero->count);
    if (added != 0) {
        ero->entries[0] = {.type = RSVP_SUBOBJ_IPV4, .address = nextHop, .prefixLength = 32};
        RSVP_TRACE(RSVP_DBG_PATH, "add nexthop to the first position.(addr: %x)", nextHop);
    }
    if (!old)
        RSVP_TRACE(RSVP_DBG_PATH, "old ero is null, no need to copy ero info.");
    for (uint32_t i = 0; i < kept; i++) {
        ero->entries[added + i] = old->entries[old->count - kept + i];
        RSVP_TRACE(RSVP_DBG_PATH, "add hop to ero.(addr: %x, index: %d)", ero->entries[added + i].address, added + i);
    }
    return ero;
}

uint32_t RSVP_UpdatePsbEro(const RSVP_ERO_WISH_S &wish, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_Free(&psb->recvEro, local);
    psb->recvEro = std::exchange(psb->ero, nullptr);
    RSVP_SetPsbEro(psb, RebuildEro(psb->recvEro, wish, psb->NextHopAddr, local), local);
    return psb->ero ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_UpdateDetourPsbEro(const RSVP_ERO_WISH_S &wish, RSVP_DOWNSTREAM_DETOUR_INFO_S *detour,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({detour, local}))
        return RSVP_ERR;
    RSVP_ERO_INFO_S *old = detour->ero;
    detour->ero = RebuildEro(old, wish, detour->NextHopAddr, local);
    RSVP_Free(&old, local);
    return detour->ero ? RSVP_OK : RSVP_ERR;
}

// A loose first hop gets the next hop in front of it. A strict one stays as it is.
static uint32_t BeginEroWithNextHop(RSVP_PSB_S *psb, const RSVP_ERO_WISH_S &wish, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_HasObject(psb->pathObjects, RSVP_HAS_ERO) && !psb->ero)
        return RSVP_ASSERT("the PSB has lost its ERO");
    RSVP_ERO_INFO_S *ero = std::exchange(psb->ero, nullptr);
    bool isWhole = DropLocalFirstHop(&ero, local);
    if (isWhole && !ero)
        return RSVP_UpdatePsbEro(wish, psb, local);
    if (ero && ero->entries[0].address != psb->NextHopAddr && (ero->entries[0].type & RSVP_SUBOBJ_LOOSE) != 0)
        ero = RSVP_AddNextIP4Addr2Ero(ero, ero->count + 1, psb->NextHopAddr, local);
    RSVP_SetPsbEro(psb, ero, local);
    return ero ? RSVP_OK : RSVP_ERR;
}

// The LSP itself

static uint32_t FailWithoutRoute(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_RecordLspDownReason(psb, RSVP_LASTERR_QUERY_ROUTE_FAIL, psb->OutIfAddr, local);
    return RSVP_ERR;
}

void RSVP_TryRecordRmCheckOutIfDownReason(RSVP_PSB_S *psb, const RSVP_ERO_WISH_S &wish,
                                          const RSVP_ROUTE_CHOICE_S &choice, RSVP_LOCAL_DATA_S *local)
{
    if (wish.exit.outIf && choice.hasIfCheckFailed)
        RSVP_RecordLspDownReason(psb, RSVP_LASTERR_CHECK_ROUTE_TO_NEXTHOP_FAIL, wish.exit.nextHop, local);
    else
        FailWithoutRoute(psb, local);
}

uint32_t RSVP_UpdatePsbByRMRoute(const RSVP_ROUTE_SUBS_NODE_S *route, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({route, psb, local}))
        return RSVP_ERR;
    RSVP_ERO_WISH_S wish = ReadEro(psb->ero, psb->InIfIndex, /* isDetour */ false, local);
    RSVP_ROUTE_CHOICE_S choice;
    if (RSVP_GetOutIfNextHopFormRMRoute(route, wish, &choice, local) != RSVP_OK) {
        RSVP_TryRecordRmCheckOutIfDownReason(psb, wish, choice, local);
        return RSVP_ERR;
    }

    psb->NextHopAddr = choice.nextHop;
    if (uint32_t ret = RSVP_SpecifyPsbOutInterface(psb, choice.outIf, local); ret != RSVP_OK)
        return ret;
    psb->OutIfAddr = choice.outIf->MainIpAddr;
    if (psb->NextHopAddr == psb->OutIfAddr)
        return FailWithoutRoute(psb, local);
    psb->downNmPid = choice.outIf->ownerPid;
    return BeginEroWithNextHop(psb, wish, local) == RSVP_OK ? RSVP_OK : FailWithoutRoute(psb, local);
}

// Detours

uint32_t RSVP_NewDownStreamDetourERO(RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                     const RSVP_ERO_WISH_S &wish, const RSVP_ROUTE_CHOICE_S &choice,
                                     RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({upNode, downNode, choice.outIf, local}) || RSVP_AnyNull({upNode->upDetour}))
        return RSVP_ERR;
    if (!DropLocalFirstHop(&upNode->upDetour->ero, local))
        return RSVP_NO_MEMORY;
    const RSVP_ERO_INFO_S *received = upNode->upDetour->ero;
    RSVP_ERO_INFO_S *ero = received ? RSVP_CopyEro(received, received->count, local) : nullptr;
    if (received && !ero)
        return RSVP_NO_MEMORY;
    uint32_t ret = RSVP_CreateDStreamPsbNbrNodeDetourInfo(upNode, downNode, choice.outIf, ero, choice.nextHop, local);
    if (ret != RSVP_OK || ero)
        return ret;
    return RSVP_UpdateDetourPsbEro(wish, downNode->downDetour, local);
}

// Whether a detour can join the downstream node that another one has made: only when their routes are the same.
static bool CanJoin(RSVP_UPSTREAM_DETOUR_INFO_S *detour, const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    if (!detour->ero)
        return true;
    DropLocalFirstHop(&detour->ero, local);
    return detour->ero && RSVP_CheckTwoEroEqual(detour->ero, downNode->downDetour->ero, local) == 0;
}

static uint32_t AddDownNode(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_NBR_S *nbr, const RSVP_ERO_WISH_S &wish,
                            const RSVP_ROUTE_CHOICE_S &choice, RSVP_PSB_NBR_NODE_S **out, RSVP_LOCAL_DATA_S *local)
{
    *out = RSVP_AddPsbInDownStreamNbr(psb, nbr, local);
    if (!*out)
        return RSVP_ASSERT("no downstream node for the detour");
    uint32_t ret = RSVP_NewDownStreamDetourERO(upNode, *out, wish, choice, local);
    if (ret != RSVP_OK) // without its information it would refuse every later detour
        RSVP_FreeDownStreamNbrNode(psb, *out, local);
    return ret;
}

uint32_t RSVP_ProcessDetourPsbEroByRMRoute(const RSVP_ROUTE_SUBS_NODE_S *route, RSVP_PSB_S *psb,
                                           RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S **downNode,
                                           const RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({route, psb, upNode, downNode, action, local}))
        return RSVP_ERR;
    *downNode = nullptr;
    RSVP_UPSTREAM_DETOUR_INFO_S *detour = upNode->upDetour;
    if (!detour)
        return RSVP_ASSERT("the upstream node is no detour");
    RSVP_ERO_WISH_S wish = ReadEro(detour->ero, detour->InIfIndex, /* isDetour */ true, local);
    RSVP_ROUTE_CHOICE_S choice;
    if (RSVP_GetOutIfNextHopFormRMRoute(route, wish, &choice, local) != RSVP_OK ||
        choice.nextHop == choice.outIf->MainIpAddr ||
        RSVP_IsWayBackOfLsp(psb, {choice.outIf->MainIpAddr, choice.nextHop}))
        return RSVP_ERR;

    RSVP_NBR_S *nbr = nullptr;
    uint32_t ret = RSVP_GetOrCreateNbr(&choice.outIf->MainIpAddr, &choice.nextHop, choice.outIf->IfIndex, &nbr, local);
    if (ret != RSVP_OK)
        return ret;
    RSVP_MarkLspNbr(nbr, local);

    RSVP_PSB_NBR_NODE_S *node = RSVP_GetPsbNbrNodeFromDownStreamNbr(psb, nbr, local);
    if (!node) {
        if (ret = AddDownNode(psb, upNode, nbr, wish, choice, &node, local); ret != RSVP_OK)
            return ret;
    } else if (!node->downDetour || !node->downDetour->ero) {
        return RSVP_ERR;
    } else if ((node->FrrRole & RSVP_ROLE_MAIN) != 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Calc detour out ero same as main.");
        return RSVP_ASSERT();
    } else if (!CanJoin(detour, node, local)) {
        RSVP_CallCspfComputeFinalPath(psb, upNode, node, local);
        RSVP_HA_RealBkpUpdateLsp(psb, local); // whose own first hop has left the ERO
        return RSVP_OK;
    }
    RSVP_ProDetourDownStream(psb, upNode, node, local);
    *downNode = node;
    RSVP_HA_RealBkpUpdateLsp(psb, local);
    return RSVP_OK;
}
