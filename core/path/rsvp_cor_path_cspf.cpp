#include "core/path/rsvp_cor_path_cspf.h"

#include <utility>

#include "basic/cspf/rsvp_bas_encdec_teci.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_reason.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/detour/rsvp_cor_detour_cspf.h"
#include "core/detour/rsvp_cor_detour_xc.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/path/rsvp_cor_path_ero.h"
#include "core/path/rsvp_cor_path_obj.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_route.h"

static constexpr RSVP_SOURCE_S kSource{1172, "rsvp_cor_path_cspf"};

// Reading an answer

uint32_t RSVP_GetOutifAndNexthopFromCspf(const RSVP_CSPF_ROUTE_RSP_S *answer, uint32_t inIfIndex,
                                         RSVP_ROUTE_EXIT_S *exit, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({answer, exit, local}))
        return 0;
    *exit = {};
    uint32_t localCount = 0;
    while (localCount < answer->hopCount && RSVP_IsLocalAddr(answer->hops[localCount].address, local))
        localCount++;
    if (localCount == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Can not get out-if from Path Computation result given by CSPF\r\n");
        return answer->hopCount;
    }
    if (localCount == answer->hopCount) {
        RSVP_TRACE(RSVP_DBG_ERROR, "The Path Computation result are all local hops(nums = %u)!\r\n", localCount);
        return 0;
    }
    const RSVP_CSPF_HOP_S &firstRemote = answer->hops[localCount];
    if (RSVP_FindOutIfOfHop(answer->hops[localCount - 1].address, inIfIndex, exit, local) &&
        firstRemote.inclusion == RSVP_CSPF_HOP_STRICT)
        exit->nextHop = firstRemote.address;
    return answer->hopCount - localCount;
}

RSVP_ERO_INFO_S *RSVP_EroOfCspfHops(const RSVP_CSPF_ROUTE_RSP_S *answer, uint32_t count, RSVP_LOCAL_DATA_S *local)
{
    auto *ero = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_SIGNAL, count, local);
    if (!ero) {
        RSVP_TRACE(RSVP_DBG_ERROR, "MemAlloc failed! \r\n");
        return nullptr;
    }
    const RSVP_CSPF_HOP_S *hops = answer->hops + (answer->hopCount - count);
    for (uint32_t i = 0; i < count; i++)
        ero->entries[i] = RSVP_EroHostHop(hops[i].address, hops[i].inclusion == RSVP_CSPF_HOP_LOOSE);
    return ero;
}

// Checking it

struct ROUTED_S { // the LSP or the detour that an answer is for, as its refusals name it
    RSVP_PSB_S *psb;
    uint32_t inIfIndex;
    uint32_t inIfAddr;
    uint32_t *outIfAddr;    // gets the address of an unusable interface
    const char *noExitText; // last error
};

static ROUTED_S RoutedLsp(RSVP_PSB_S *psb)
{
    return {psb, psb->InIfIndex, psb->InIfAddr, &psb->OutIfAddr, "Unable to get out-if and next-hop"};
}

static ROUTED_S RoutedDetour(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode)
{
    RSVP_UPSTREAM_DETOUR_INFO_S *detour = upNode->upDetour;
    return {psb, detour->InIfIndex, upNode->nbrKey.localAddr, &detour->OutIfAddr, "Unable to get out-if and next-hop."};
}

#define REFUSE_ANSWER(routed, ifIndex, ...)                                                                            \
    RSVP_RecordPathFault(RSVP_LASTERR_CSPF_FAIL, ifIndex, (routed).psb->leafKey, local, __VA_ARGS__)

static uint32_t CheckEachHop(const RSVP_CSPF_ROUTE_RSP_S *answer, const ROUTED_S &routed, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_S2L_LEAF_KEY_S &key = routed.psb->leafKey;
    if (answer->hopCount == 0) {
        RSVP_TRACE(RSVP_DBG_PATH,
                   "The Path Computation result given by CSPF contains Zero Er hops(" RSVP_S2L_FMT ").\r\n",
                   RSVP_LEAF_ARGS(key));
        return REFUSE_ANSWER(routed, routed.inIfIndex, "After cspf calculate, ero hop num is zero.");
    }
    for (uint32_t i = 0; i < answer->hopCount; i++) {
        const RSVP_CSPF_HOP_S &hop = answer->hops[i];
        if (hop.hopType == RSVP_CSPF_HOP_EXCLUDED) {
            RSVP_TRACE(RSVP_DBG_PATH, "Err:Include exclude node(0x%x)(" RSVP_S2L_FMT ").\r\n", hop.address,
                       RSVP_LEAF_ARGS(key));
            return REFUSE_ANSWER(routed, routed.inIfIndex, "After cspf calculate, excluded node (0x%x) founded.",
                                 hop.address);
        }
        if (hop.addressType != RSVP_CSPF_ADDR_IPV4) {
            RSVP_TRACE(RSVP_DBG_ERROR, "Do not support IP Type %d!\r\n", hop.addressType);
            return REFUSE_ANSWER(routed, routed.inIfIndex, "After cspf calculate, unsupported ip type(%d)",
                                 hop.addressType);
        }
    }
    return RSVP_OK;
}

static uint32_t CheckHops(const RSVP_CSPF_ROUTE_RSP_S *answer, const ROUTED_S &routed, RSVP_LOCAL_DATA_S *local)
{
    if (CheckEachHop(answer, routed, local) == RSVP_OK)
        return RSVP_OK;
    RSVP_RecordLspDownReason(routed.psb, RSVP_LASTERR_CSPF_FAIL, routed.inIfAddr, local);
    return RSVP_ERR;
}

const char *RSVP_OutIfFault(const RSVP_IFENTRY_S *outIf)
{
    return !outIf->teLinkEnable ? "no mpls te." : !outIf->rsvpEnable ? "no rsvp-te" : "is down.";
}

static uint32_t CheckExit(const RSVP_CSPF_ROUTE_RSP_S *answer, const ROUTED_S &routed, const RSVP_ROUTE_EXIT_S &exit,
                          uint32_t remoteCount, RSVP_LOCAL_DATA_S *local)
{
    if (remoteCount == 0)
        return REFUSE_ANSWER(routed, routed.inIfIndex, "After cspf calculate, all ero is lcoal ip.");
    if (remoteCount == answer->hopCount)
        return REFUSE_ANSWER(routed, routed.inIfIndex, "After cspf calculate, first ero is not local ip.");
    const RSVP_IFENTRY_S *outIf = exit.outIf;
    if (outIf && !RSVP_IsUsableOutIf(outIf)) {
        *routed.outIfAddr = outIf->MainIpAddr;
        return REFUSE_ANSWER(routed, outIf->IfIndex, "After cspf calculate, outifindex(0x%x) %s", outIf->IfIndex,
                             RSVP_OutIfFault(outIf));
    }
    if (outIf && exit.nextHop != 0)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "out-if and next-hop can not get from CSPF(" RSVP_S2L_FMT ").\r\n",
               RSVP_LEAF_ARGS(routed.psb->leafKey));
    REFUSE_ANSWER(routed, routed.inIfIndex, "%s", routed.noExitText);
    RSVP_RecordLspDownReason(routed.psb, RSVP_LASTERR_CSPF_FAIL, routed.inIfAddr, local);
    return RSVP_ERR;
}

// The route of an LSP

uint32_t RSVP_CheckEroHopResultIsValid(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({answer, psb, local}) ? RSVP_ERR : CheckHops(answer, RoutedLsp(psb), local);
}

uint32_t RSVP_GetEroInfoFromCspfEro(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_S *psb, RSVP_ERO_INFO_S **ero,
                                    RSVP_ROUTE_EXIT_S *exit, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({answer, psb, ero, exit, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "rsvp get eroinfo from cspf ero\r\n");
    if (RSVP_CheckEroHopResultIsValid(answer, psb, local) != RSVP_OK)
        return RSVP_ERR;
    uint32_t remoteCount = RSVP_GetOutifAndNexthopFromCspf(answer, psb->InIfIndex, exit, local);
    if (CheckExit(answer, RoutedLsp(psb), *exit, remoteCount, local) != RSVP_OK)
        return RSVP_ERR;
    *ero = RSVP_EroOfCspfHops(answer, remoteCount, local);
    return *ero ? RSVP_OK : RSVP_ERR;
}

void RSVP_SaveCspfEroInPsb(RSVP_ERO_INFO_S *ero, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ero, psb, local}))
        return;
    RSVP_ERO_INFO_S *old = psb->ero;
    if (old && old->count != 0 && RSVP_IsLocalAddr(old->entries[0].address, local))
        old = RSVP_ResizeEro(old, old->count - 1, local);
    RSVP_Free(&psb->recvEro, local);
    psb->recvEro = old;
    psb->ero = ero;
    RSVP_SetObject(psb->pathObjects, RSVP_HAS_ERO);
}

uint32_t RSVP_UpdateCspfEroInPsb(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({answer, psb, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "rsvp update cspf ero in psb\r\n");
    RSVP_ERO_INFO_S *ero = nullptr;
    RSVP_ROUTE_EXIT_S exit;
    if (RSVP_GetEroInfoFromCspfEro(answer, psb, &ero, &exit, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_SaveCspfEroInPsb(ero, psb, local);
    psb->OutIfAddr = exit.outIf->MainIpAddr; // the error node, should the interface be refused
    if (RSVP_TakeRouteExit(psb, &exit, local) != RSVP_OK)
        return RSVP_ERR;
    psb->outTeLinkId = RSVP_TeLinkId(exit.outIf);
    return RSVP_OK;
}

void RSVP_UpdateXroInfoAfterCspfQuery(RSVP_PSB_S *psb, int32_t result, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->xro}))
        return;
    psb->xro->isSent = result == RSVP_CSPF_PARTIAL;
    RSVP_TRACE(RSVP_DBG_PATH, "CSPF compute %s send xro in path msg.",
               psb->xro->isSent ? "partial, need" : "success, no need");
}

// The route of a detour

uint32_t RSVP_CheckCspfPathInfoIsValid(const RSVP_CSPF_ROUTE_RSP_S *answer, const RSVP_PSB_NBR_NODE_S *upNode,
                                       RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({answer, upNode, psb, local}) || RSVP_AnyNull({upNode->upDetour}))
        return RSVP_ERR;
    return CheckHops(answer, RoutedDetour(psb, upNode), local);
}

uint32_t RSVP_CheckOutifAndNexthopValid(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_NBR_NODE_S *upNode,
                                        RSVP_PSB_S *psb, const RSVP_ROUTE_EXIT_S *exit, uint32_t remoteCount,
                                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({answer, upNode, psb, exit, local}) || RSVP_AnyNull({upNode->upDetour}))
        return RSVP_ERR;
    return CheckExit(answer, RoutedDetour(psb, upNode), *exit, remoteCount, local);
}

// A detour that came with an ERO goes on with the computed one. Takes 'ero' over.
static void ReplaceReceivedEro(RSVP_UPSTREAM_DETOUR_INFO_S *detour, RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local)
{
    if (ero && detour->ero)
        std::swap(ero, detour->ero);
    RSVP_Free(&ero, local);
}

RSVP_DOWNSTREAM_DETOUR_INFO_S *RSVP_NewDownStreamDetourInfo(const RSVP_IFENTRY_S *outIf, RSVP_ERO_INFO_S *ero,
                                                            uint32_t nextHop, RSVP_LOCAL_DATA_S *local)
{
    auto *detour = RSVP_New<RSVP_DOWNSTREAM_DETOUR_INFO_S>(RSVP_MEM_DETOUR, local);
    if (!detour) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Memory shortage.");
        RSVP_Free(&ero, local);
        return nullptr;
    }
    RSVP_InitDownStreamDetourInfo(detour);
    detour->OutIfIndex = outIf->IfIndex;
    detour->NextHopAddr = nextHop;
    detour->OutIfAddr = outIf->MainIpAddr;
    detour->nmPid = outIf->ownerPid;
    detour->LabelFromDownStream = RSVP_NONE;
    detour->ero = ero;
    return detour;
}

uint32_t RSVP_CreateDStreamPsbNbrNodeDetourInfo(RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                                const RSVP_IFENTRY_S *outIf, RSVP_ERO_INFO_S *ero, uint32_t nextHop,
                                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({downNode, outIf, local})) {
        RSVP_Free(&ero, local);
        return RSVP_ERR;
    }
    RSVP_DOWNSTREAM_DETOUR_INFO_S *detour = RSVP_NewDownStreamDetourInfo(outIf, ero, nextHop, local);
    if (!detour)
        return RSVP_NO_MEMORY;
    if (downNode->downDetour)
        RSVP_FreeDownStreamDetourInfo(&downNode->downDetour, local);
    downNode->downDetour = detour;
    if (ero && upNode && upNode->upDetour)
        ReplaceReceivedEro(upNode->upDetour, RSVP_CopyEro(ero, ero->count, local), local);
    return RSVP_OK;
}

// The first detour towards this neighbour. Takes 'ero' over.
static RSVP_PSB_NBR_NODE_S *LinkDownstream(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_NBR_S *downNbr,
                                           const RSVP_ROUTE_EXIT_S &exit, RSVP_ERO_INFO_S *ero,
                                           RSVP_LOCAL_DATA_S *local)
{
    RSVP_PSB_NBR_NODE_S *downNode = RSVP_AddPsbInDownStreamNbr(psb, downNbr, local);
    if (!downNode) {
        RSVP_Free(&ero, local);
        RSVP_CheckAndDeleteNbr(downNbr, local);
        return nullptr;
    }
    if (RSVP_CreateDStreamPsbNbrNodeDetourInfo(upNode, downNode, exit.outIf, ero, exit.nextHop, local) == RSVP_OK)
        return downNode;
    RSVP_FreeDownStreamNbrNode(psb, downNode, local);
    return nullptr;
}

uint32_t RSVP_ProcessCspfEroInDetourPsb(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_S *psb,
                                        RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S **downNode,
                                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({answer, psb, upNode, downNode, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "rsvp update cspf ero in detour psb\r\n");
    if (RSVP_CheckCspfPathInfoIsValid(answer, upNode, psb, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_ROUTE_EXIT_S exit;
    uint32_t remoteCount = RSVP_GetOutifAndNexthopFromCspf(answer, upNode->upDetour->InIfIndex, &exit, local);
    if (RSVP_CheckOutifAndNexthopValid(answer, upNode, psb, &exit, remoteCount, local) != RSVP_OK)
        return RSVP_ERR;

    const RSVP_NBR_KEY_S downKey{exit.outIf->MainIpAddr, exit.nextHop};
    RSVP_PSB_NBR_NODE_S *node = RSVP_GetPsbDownStreamNbrNode(psb, &downKey, local);
    if ((node && (node->FrrRole & RSVP_ROLE_MAIN) != 0) || RSVP_IsWayBackOfLsp(psb, downKey))
        return RSVP_FAIL("Calc detour out ero same as main.");
    RSVP_ERO_INFO_S *ero = RSVP_EroOfCspfHops(answer, remoteCount, local);
    RSVP_NBR_S *downNbr = nullptr;
    if (!ero ||
        RSVP_GetOrCreateNbr(&downKey.localAddr, &downKey.nbrAddr, exit.outIf->IfIndex, &downNbr, local) != RSVP_OK) {
        RSVP_Free(&ero, local);
        return RSVP_ERR;
    }
    RSVP_MarkLspNbr(downNbr, local);

    // Detours that leave together go on as one, by a route that avoids what each of them has to (RFC 4090 7.1.2).
    if (node) {
        ReplaceReceivedEro(upNode->upDetour, ero, local);
        RSVP_CallCspfComputeFinalPath(psb, upNode, node, local);
        return RSVP_OK;
    }
    node = LinkDownstream(psb, upNode, downNbr, exit, ero, local);
    if (!node)
        return RSVP_ERR;
    RSVP_ProDetourDownStream(psb, upNode, node, local);
    *downNode = node;
    RSVP_HA_RealBkpUpdateLsp(psb, local);
    return RSVP_OK;
}
