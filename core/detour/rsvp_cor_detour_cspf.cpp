// The routes of detours (RFC 4090 6.2, 7.1.2). Path computation is asked four things: a detour from this PLR, the way
// on of a detour that passes, whether such a detour may merge into the LSP here, and the "final path" of detours that
// leave by the same hop and so go on as one.
#include "core/detour/rsvp_cor_detour_cspf.h"

#include <span>
#include <utility>

#include "basic/cspf/rsvp_bas_encdec_teci.h"
#include "basic/cspf/rsvp_bas_mmgr_cspf.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/detour/rsvp_bas_detour_query.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/detour/rsvp_cor_detour.h"
#include "core/detour/rsvp_cor_detour_loss.h"
#include "core/detour/rsvp_cor_detour_recv.h"
#include "core/detour/rsvp_cor_detour_tear.h"
#include "core/detour/rsvp_cor_detour_xc.h"
#include "core/lsp/rsvp_cor_act_route.h"
#include "core/lsp/rsvp_cor_act_tc.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/path/rsvp_cor_path_cspf.h"
#include "core/path/rsvp_cor_path_detour.h"
#include "core/path/rsvp_cor_path_ero.h"
#include "core/path/rsvp_cor_path_send.h"
#include "include/rsvp_error_spec.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_session.h"

static constexpr RSVP_SOURCE_S kSource{1182, "rsvp_cor_detour_cspf"};

// Requests

struct SEND_TEXTS_S {
    const char *noEntry;
    const char *sender; // begins the line of a refusal
};
static constexpr SEND_TEXTS_S kRouteTexts{"alloc send entry for detour query route auto frr msg fail", "app mmgr"};
static constexpr SEND_TEXTS_S kMergeTexts{"alloc send entry for cspf query route msg fail", "app mmgr"};
static constexpr SEND_TEXTS_S kFinalPathTexts{kMergeTexts.noEntry, "mmgr"};

static uint32_t Ask(uint32_t operation, RSVP_PSB_S *psb, RSVP_TECI_USERDATA_S request, const SEND_TEXTS_S &texts,
                    RSVP_LOCAL_DATA_S *local)
{
    if (operation != RSVP_TECI_QUERY_ROUTE && operation != RSVP_TECI_QUERY_HOP)
        return RSVP_FAIL("error msgtype:%d", operation);
    request.psb = psb;
    request.key = psb->leafKey;
    uint32_t ret = RSVP_QueueCspfRequest(operation, request, local);
    if (ret == RSVP_NO_MEMORY)
        return RSVP_FAIL("%s", texts.noEntry);
    if (ret != RSVP_OK)
        return RSVP_FAIL("%s send CSPF msg failed(ErrCode = %d, CSPF.Pid = %d)", texts.sender, ret,
                         local->peers.cspf.pid);
    return RSVP_OK;
}

uint32_t RSVP_SendMsgToCspfCalcDetourPath(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "Detour PLR Send Msg To Cspf Calc Path.");
    if (!psb->mainXc)
        return RSVP_FAIL("MainXC Deleted when detour PLR Calc Path.");
    return Ask(RSVP_TECI_QUERY_ROUTE, psb,
               {.service = RSVP_CSPF_SERVICE_DETOUR_PATH, .protectType = psb->mainXc->DetourUpgradeProtectType},
               kRouteTexts, local);
}

uint32_t RSVP_SendMsgToCspfCalcDetourTransitPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNode, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "Detour Transit Send Msg To Cspf Calc Path.");
    return Ask(RSVP_TECI_QUERY_ROUTE, psb, {.service = RSVP_CSPF_SERVICE_ROUTE, .upKey = upNode->nbrKey}, kRouteTexts,
               local);
}

uint32_t RSVP_SendMsgToCspfCheckDetourMP(uint32_t operation, RSVP_PSB_S *psb, const RSVP_NBR_KEY_S *upKey,
                                         uint32_t service, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upKey, local}))
        return RSVP_ERR;
    return Ask(operation, psb, {.service = service, .upKey = *upKey}, kMergeTexts, local);
}

uint32_t RSVP_SendMsgToCspfComputeDetourFinalPath(uint32_t operation, RSVP_PSB_S *psb, const RSVP_NBR_KEY_S *upKey,
                                                  const RSVP_NBR_KEY_S *downKey, uint32_t service,
                                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upKey, downKey, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "Send cspf compute detour final path.");
    uint8_t type = psb->mainXc ? psb->mainXc->DetourUpgradeProtectType : uint8_t{0};
    return Ask(operation, psb, {.service = service, .protectType = type, .upKey = *upKey, .downKey = *downKey},
               kFinalPathTexts, local);
}

static uint32_t CreateQuery(uint8_t type, uint32_t kind, RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                            const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TC_ACTION_S *action = nullptr;
    uint32_t ret = RSVP_CreateTcAction(type, psb, &action, local);
    if (ret == RSVP_NO_MEMORY)
        RSVP_TRACE(RSVP_DBG_ERROR, "Mem alloc failed!\r\n");
    if (ret != RSVP_OK)
        return ret;
    action->queryKind = kind;
    if (upNode)
        action->nbrKey = upNode->nbrKey;
    if (downNode)
        action->secondNbrKey = downNode->nbrKey;
    RSVP_StartTcActionMonitorTimer(action->session, local);
    return RSVP_OK;
}

uint32_t RSVP_CallCspfCheckDetourMP(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({upNode, local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "Send cspf check detour MP.");
    return CreateQuery(RSVP_TC_QUREY_DETOUR_MP, RSVP_QUERY_DETOUR_MP, psb, upNode, nullptr, local);
}

uint32_t RSVP_CallCspfComputeFinalPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({downNode, local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    if (upNode && RSVP_IsPlrInUse(psb) && RSVP_IsInMainXc(downNode)) { // which carries the LSP, and keeps its way
        RSVP_DetourQueryFailed(psb, upNode->nbrKey, local);
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_PATH, "Send cspf compute final path.");
    return CreateQuery(RSVP_TC_QUREY_FINALPATH, RSVP_QUERY_FINAL_PATH, psb, upNode, downNode, local);
}

// Answers

void RSVP_DetourQueryFailed(RSVP_PSB_S *psb, const RSVP_NBR_KEY_S &upKey, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return;
    if (upKey.nbrAddr == 0) {
        if (psb->mainXc)
            RSVP_DetourFsm(psb, RSVP_DETOUR_IN_PATH_FAIL, local);
        return;
    }
    RSVP_PSB_NBR_NODE_S *upNode = RSVP_GetPsbUpStreamNbrNode(psb, &upKey, local);
    if (RSVP_IsInMainXc(upNode)) // it does not go on by a way of its own after all
        upNode->FrrRole &= static_cast<uint8_t>(~RSVP_ROLE_DETOUR_XC);
    // One that is connected was only checked again, and may be carrying the LSP: it stays as it is.
    if (upNode && upNode->ResvState != 1)
        RSVP_SendDetourPathErrMsg(psb, upNode, nullptr, RSVP_ERR_ROUTING, RSVP_ROUTING_NO_ROUTE, local);
}

static void LogAnswer(const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_PATH, "rsvp proc detour path result. Lsp[Sessionid=%u, LspId=%u, S2lDest=0x%x]", key.tunnelId,
               key.lspId, key.subLsp.leafDest);
}

// Does the detour merge here?

uint32_t RSVP_TcContinueCspfQueryDetourMp(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({action, local}) || RSVP_AnyNull({action->psb, action->cspfHops}))
        return RSVP_ERR;
    RSVP_PSB_S *psb = action->psb;
    RSVP_TRACE(RSVP_DBG_PATH, "TcContinue Cspf Query DetourMp.");
    LogAnswer(action->key, local);
    RSVP_TRACE(RSVP_DBG_PATH, "The Check Detour MP Result: %d.", action->cspfHops->mergeResult);
    RSVP_PSB_NBR_NODE_S *upNode = RSVP_GetPsbUpStreamNbrNode(psb, &action->nbrKey, local);
    if (!upNode)
        return RSVP_FAIL("Can't find nbrnode when check MP.");
    if (action->cspfHops->mergeResult != RSVP_CSPF_IS_MP) {
        upNode->FrrRole |= RSVP_ROLE_DETOUR_XC;
        return RSVP_QueryDetourRoute(psb, upNode, RSVP_QUERY_RM, local);
    }
    if (!RSVP_IsFullyConnected(psb)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Error:RSVP receive detour mp path msg when no up main lsp at Egress!");
        RSVP_SendDetourPathErrMsg(psb, upNode, nullptr, RSVP_ERR_ROUTING, RSVP_ROUTING_NO_ROUTE, local);
        return RSVP_ERR;
    }

    if (RSVP_DETOUR_XC_S *xc = RSVP_DetourXcOf(psb, upNode))
        RSVP_ProRemoveUpStreamNbrNodeFormDetourXc(psb, xc, upNode, local);
    uint32_t ret = RSVP_ProDetourPathMP(psb, upNode, local);
    RSVP_SendPathMsgToNm(psb, local);
    return ret;
}

// A computed route

static uint32_t CheckHops(const RSVP_CSPF_ROUTE_RSP_S *route, const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    if (route->hopCount == 0)
        return RSVP_FAIL("The Detour Computation result given by CSPF contains Zero Er hops(" RSVP_S2L_FMT ").\r\n",
                         RSVP_LEAF_ARGS(key));
    for (const RSVP_CSPF_HOP_S &hop : std::span(route->hops, route->hopCount)) {
        if (hop.hopType == RSVP_CSPF_HOP_EXCLUDED)
            return RSVP_FAIL("Err:Include exclude node(0x%x)(" RSVP_S2L_FMT ").\r\n", hop.address, RSVP_LEAF_ARGS(key));
        if (hop.addressType != RSVP_CSPF_ADDR_IPV4)
            return RSVP_FAIL("Do not support IP Type %d!\r\n", hop.addressType);
    }
    return RSVP_OK;
}

uint32_t RSVP_RsvpCheckCspfEro(const RSVP_CSPF_ROUTE_RSP_S *route, const RSVP_PSB_S *psb, RSVP_ROUTE_EXIT_S *exit,
                               uint32_t *remoteCount, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({route, psb, exit, remoteCount, local}) || CheckHops(route, psb->leafKey, local) != RSVP_OK)
        return RSVP_ERR;
    *remoteCount = RSVP_GetOutifAndNexthopFromCspf(route, RSVP_NONE, exit, local); // a detour may go back upstream
    if (*remoteCount == 0)
        return RSVP_FAIL("After cspf calculate, all ero is lcoal ip.");
    if (*remoteCount == route->hopCount)
        return RSVP_FAIL("After cspf calculate, first ero is not local ip.");
    const RSVP_IFENTRY_S *outIf = exit->outIf;
    if (outIf && !RSVP_IsUsableOutIf(outIf))
        return RSVP_FAIL("After cspf calculate, outifindex(0x%x) %s", outIf->IfIndex, RSVP_OutIfFault(outIf));
    if (!outIf || exit->nextHop == 0)
        return RSVP_FAIL("Detour out-if and next-hop can not get from CSPF(" RSVP_S2L_FMT ").\r\n",
                         RSVP_LEAF_ARGS(psb->leafKey));
    return RSVP_OK;
}

using HOP_OWNER = RSVP_OWNER_S<RSVP_DOWNSTREAM_DETOUR_INFO_S, RSVP_FreeDownStreamDetourInfo>;

// The first hop of the route, with the ERO to send there. Empty for a route that cannot be used.
static HOP_OWNER FirstHopOf(const RSVP_CSPF_ROUTE_RSP_S *route, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ROUTE_EXIT_S exit;
    uint32_t remoteCount = 0;
    if (RSVP_RsvpCheckCspfEro(route, psb, &exit, &remoteCount, local) != RSVP_OK)
        return {nullptr, local};
    RSVP_ERO_INFO_S *ero = RSVP_EroOfCspfHops(route, remoteCount, local);
    return {ero ? RSVP_NewDownStreamDetourInfo(exit.outIf, ero, exit.nextHop, local) : nullptr, local};
}

// At the PLR

static uint32_t AskFinalPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, HOP_OWNER hop, RSVP_LOCAL_DATA_S *local)
{
    std::swap(psb->mainXc->pendingRoute, hop->ero);
    uint32_t ret = RSVP_CallCspfComputeFinalPath(psb, nullptr, node, local);
    return ret == RSVP_OK ? RSVP_DETOUR_FINAL_PATH_ASKED : ret;
}

// The detour that is up makes way for the new one, unless it has come to carry the LSP since the query left.
static uint32_t KeepPending(RSVP_PSB_S *psb, HOP_OWNER hop)
{
    if (RSVP_IsPlrInUse(psb) && psb->mainXc->recoverTimer == 0)
        return RSVP_ERR;
    std::swap(psb->mainXc->pendingDown, hop.record);
    return RSVP_DETOUR_PATH_PENDING;
}

uint32_t RSVP_ProcDetourLspUpgrad(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, RSVP_DOWNSTREAM_DETOUR_INFO_S *hop,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, hop, local}) || RSVP_AnyNull({psb->mainXc}))
        return RSVP_ERR;
    return RSVP_IsInDetourXc(node) ? AskFinalPath(psb, node, {hop, local}, local) : KeepPending(psb, {hop, local});
}

uint32_t RSVP_ProcessCspfEroInDetourPLR(const RSVP_CSPF_ROUTE_RSP_S *route, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({route, psb, local}) || RSVP_AnyNull({psb->mainXc}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "RSVP update cspf ero in detour psb\r\n");
    HOP_OWNER hop = FirstHopOf(route, psb, local);
    if (!hop)
        return RSVP_ERR;
    if (hop->OutIfAddr == psb->OutIfAddr && hop->NextHopAddr == psb->NextHopAddr) {
        RSVP_Free(&psb->mainXc->pendingRoute, local);
        return RSVP_FAIL("PLR calc detour out ero same as main.");
    }
    RSVP_PSB_NBR_NODE_S *node = RSVP_DownNodeOf(psb, {hop->OutIfAddr, hop->NextHopAddr});
    if (psb->mainXc->DetourState == RSVP_DETOUR_STATE_RECALC)
        return RSVP_ProcDetourLspUpgrad(psb, node, hop.release(), local);
    return node ? AskFinalPath(psb, node, std::move(hop), local) : RSVP_LinkOwnDetour(psb, hop.release(), local);
}

static uint32_t FailQuery(RSVP_PSB_S *psb, uint32_t result, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DetourQueryFailed(psb, {}, local);
    return result;
}

uint32_t RSVP_TcContinueCspfQueryDetour(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({action, local}) || !RSVP_IsInSession(action->psb))
        return RSVP_ERR;
    RSVP_PSB_S *psb = action->psb;
    const RSVP_CSPF_ROUTE_RSP_S *route = action->cspfRoute;
    if (RSVP_CheckCspfAnswerDecoded(route, local) != RSVP_OK)
        return FailQuery(psb, RSVP_ERR, local);
    if (!psb->mainXc) {
        RSVP_TRACE(RSVP_DBG_FRR, "MainXc info is not exists in psb.");
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_FRR, "Detour PLR TcContinue Cspf Query.");
    LogAnswer(action->key, local);
    RSVP_TRACE(RSVP_DBG_PATH, "The PSB Calc Detour Path Result: %d.", route->result);

    if (route->result > RSVP_CSPF_FOUND)
        return FailQuery(psb, RSVP_FAIL("The PSB query detour route failed."), local);
    if (route->result < RSVP_CSPF_FOUND) {
        RSVP_TRACE(RSVP_DBG_ERROR, "The PSB query detour route fail this time.");
        return FailQuery(psb, RSVP_OK, local);
    }
    RSVP_ProDetourPathCalcSucc(psb, route, local);
    return RSVP_OK;
}

// Detours that leave together

uint32_t RSVP_TwoDetourLspCrossAtNonPlrNode(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                            bool isSameRoute, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNode, downNode, local}))
        return RSVP_ERR;
    RSVP_ProDetourDownStream(psb, upNode, downNode, local);
    const RSVP_DETOUR_XC_S *xc = RSVP_DetourXcOf(psb, upNode);
    if (!xc) {
        RSVP_HA_RealBkpUpdateLsp(psb, local);
        return RSVP_ERR;
    }
    if (RSVP_IsConnectedTo(xc, downNode) && !isSameRoute)
        return RSVP_ProDetourLspUp(psb, downNode, xc->XcIndex, local);
    return RSVP_CoreProcDetourPsbResvSuceess(psb, upNode, downNode, local);
}

static uint32_t TakeOwnFinalPath(RSVP_PSB_S *psb, HOP_OWNER hop, RSVP_LOCAL_DATA_S *local)
{
    if (!psb->mainXc)
        return RSVP_ERR;
    bool isUsable = psb->mainXc->DetourState == RSVP_DETOUR_STATE_RECALC
                        ? KeepPending(psb, std::move(hop)) == RSVP_DETOUR_PATH_PENDING
                        : RSVP_LinkOwnDetour(psb, hop.release(), local) == RSVP_OK;
    return isUsable ? RSVP_DetourFsm(psb, RSVP_DETOUR_IN_PATH_OK, local) : RSVP_ERR;
}

// Each way on ends with the Path for the new route.
uint32_t RSVP_ProcessDetourfinalPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                     const RSVP_CSPF_ROUTE_RSP_S *route, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, downNode, route, local}) || RSVP_AnyNull({downNode->downDetour}))
        return RSVP_ERR;
    HOP_OWNER hop = FirstHopOf(route, psb, local);
    if (!hop || hop->NextHopAddr != downNode->nbrKey.nbrAddr)
        return RSVP_ERR;
    if (!upNode)
        return TakeOwnFinalPath(psb, std::move(hop), local);

    RSVP_ERO_INFO_S *&ero = downNode->downDetour->ero;
    bool isSameRoute = !ero || RSVP_CheckTwoEroEqual(ero, hop->ero, local) == 0;
    std::swap(ero, hop->ero);
    return RSVP_TwoDetourLspCrossAtNonPlrNode(psb, upNode, downNode, isSameRoute, local);
}
