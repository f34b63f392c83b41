// The detour that begins at this router (RFC 4090 6.2, 6.3): computed, signalled, connected, improved and given up.
// Every query ends in exactly one input, and SETUP never lasts without its timer, so a detour cannot hang half-way.
// Routes come from rsvp_cor_detour_cspf; the timers are in rsvp_cor_detour_timer, the switch in rsvp_cor_detour_frr.
#include "core/detour/rsvp_cor_detour.h"

#include <algorithm>
#include <span>
#include <utility>

#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/bypass/rsvp_bas_frr_route.h"
#include "basic/cspf/rsvp_bas_encdec_teci.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/label/rsvp_bas_encdec_lsci.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/detour/rsvp_cor_detour_cspf.h"
#include "core/detour/rsvp_cor_detour_frr.h"
#include "core/detour/rsvp_cor_detour_loss.h"
#include "core/detour/rsvp_cor_detour_path.h"
#include "core/detour/rsvp_cor_detour_resv.h"
#include "core/detour/rsvp_cor_detour_timer.h"
#include "core/detour/rsvp_cor_detour_xc.h"
#include "core/lsp/rsvp_cor_act_tc.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/path/rsvp_cor_path_cspf.h"
#include "core/path/rsvp_cor_path_ero.h"
#include "core/path/rsvp_cor_path_obj.h"
#include "core/path/rsvp_cor_path_send.h"
#include "core/resv/rsvp_cor_resv_connect.h"
#include "core/resv/rsvp_cor_resv_send.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_fsm.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_local.h"
#include "include/rsvp_local_bypass.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_result.h"
#include "include/rsvp_tree.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_session.h"

static constexpr RSVP_SOURCE_S kSource{1139, "rsvp_cor_detour"};

// The start

uint32_t RSVP_CheckDetourCanProtect(const RSVP_PSB_S *psb, uint8_t protectType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return 0;
    bool avoidsSrlgs = (protectType & RSVP_PROTECT_SRLG) != 0;
    if (local->bypass.srlgMode == (avoidsSrlgs ? RSVP_SRLG_NONE : RSVP_SRLG_STRICT))
        return 0;
    return (protectType & (RSVP_PROTECT_BANDWIDTH | RSVP_PROTECT_MANUAL)) == RSVP_PROTECT_BANDWIDTH;
}

static uint8_t PresentProtection(const RSVP_PSB_S *psb)
{
    return psb->frrInfo ? psb->frrInfo->protectType : uint8_t{0};
}

uint8_t RSVP_CalcDetourProtectType(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->mainXc}))
        return 0;
    for (uint8_t type = psb->mainXc->DetourUpgradeProtectType; type > PresentProtection(psb); type--) {
        if (RSVP_CheckDetourCanProtect(psb, type, local)) {
            RSVP_TRACE(RSVP_DBG_FRR, "Get Detour ProtectType:0x%x.", type);
            return type;
        }
    }
    return 0;
}

bool RSVP_IsLspRepaired(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_IsFrrInUse(psb) || RSVP_IsFrrInuseInRROHop(psb->pathRro, local) ||
           RSVP_IsFrrInuseInRROHop(psb->resvRro, local);
}

void RSVP_ProFrrDetour(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return;
    RSVP_TRACE(RSVP_DBG_FRR, "RSVP Process Frr Detour.");
    if (uint32_t ret = RSVP_CreateAndInitMainXcInfo(&psb->mainXc, local); ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Create MainXc Info Failed(ErrCode = %u)(" RSVP_LSP_ID_FMT ").", ret,
                   RSVP_LSP_ID_ARGS(psb->leafKey));
        return;
    }
    RSVP_HA_RealBkpUpdateLsp(psb, local); // written later, with all that follows
    if (!local->detour.FwdDetourCapability || !local->detour.DetourEnable) {
        RSVP_TRACE(RSVP_DBG_FRR, "No detour frr capbility, no need to create detour lsp.");
        return;
    }
    RSVP_MAIN_XC_INFO_S *mainXc = psb->mainXc;
    bool isUnderWay = mainXc->DetourState == RSVP_DETOUR_STATE_SETUP || mainXc->DetourState == RSVP_DETOUR_STATE_RECALC;
    bool canHaveDetour = !RSVP_IsEgress(psb) && !RSVP_IsP2mp(psb) && !RSVP_IsGmpls(psb) && psb->frrInfo;
    if (isUnderWay || !canHaveDetour)
        return;
    mainXc->DetourUpgradeProtectType = RSVP_CalcDetourProtectType(psb, local);
    if (mainXc->DetourUpgradeProtectType == 0 || RSVP_IsSlave(local))
        return;
    if (!RSVP_IsLspRepaired(psb, local))
        RSVP_DetourFsm(psb, RSVP_DETOUR_IN_START, local);
    else // no event tells when the repair is over
        RSVP_StartDetourReSetupTimer(psb, local);
}

// The route

uint32_t RSVP_QueryRouteDetour(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !RSVP_IsInSession(psb) || RSVP_AnyNull({psb->mainXc}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Detour PLR Query Route.");
    RSVP_SESSIONENTRY_S *session = psb->lsp->session;
    RSVP_TC_ACTION_S *pending = RSVP_TreeFind(session->actionTree, psb->leafKey);
    if (pending && (pending->type != RSVP_TC_QUREY_ROUTE || pending->queryKind != RSVP_QUERY_DETOUR)) {
        if (psb->mainXc->DetourState == RSVP_DETOUR_STATE_RECALC) // which would ignore the timer's START
            psb->mainXc->DetourState = RSVP_DETOUR_STATE_UP;
        RSVP_StartDetourRetryTimer(psb, local);
        return RSVP_OK;
    }
    if (pending)
        RSVP_TcAbort(pending, local);
    RSVP_DeleteTcActionMonitorTreeAndTimer(session, local);
    const RSVP_NBR_KEY_S protectedHop{psb->OutIfAddr, psb->NextHopAddr};
    return RSVP_QueryRoute(psb, RSVP_QUERY_DETOUR, &protectedHop, local) == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

static uint32_t RefuseRoute(RSVP_PSB_S *psb, const char *reason, RSVP_LOCAL_DATA_S *local)
{
    RSVP_RecordLspLastError(RSVP_LASTERR_CSPF_FAIL, psb->InIfIndex, &psb->leafKey, reason, local);
    RSVP_DetourFsm(psb, RSVP_DETOUR_IN_PATH_FAIL, local);
    return RSVP_ERR;
}

uint32_t RSVP_ProDetourPathCalcSucc(RSVP_PSB_S *psb, const RSVP_CSPF_ROUTE_RSP_S *route, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, route, local}) || RSVP_AnyNull({psb->mainXc}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Detour PLR Cspf Query Success.");
    RSVP_ROUTE_EXIT_S exit;
    uint32_t remoteCount = RSVP_GetOutifAndNexthopFromCspf(route, RSVP_NONE, &exit, local);
    if (remoteCount == 0)
        return RefuseRoute(psb, "Detour cspf calculate, all ero is lcoal ip.", local);
    if (remoteCount == route->hopCount)
        return RefuseRoute(psb, "Detour cspf calculate, first ero is not local ip.", local);

    uint8_t &type = psb->mainXc->DetourUpgradeProtectType;
    if (route->protects == RSVP_CSPF_PROTECTS_NODE)
        type |= RSVP_PROTECT_NODE;
    else if (route->protects == RSVP_CSPF_PROTECTS_LINK)
        type &= static_cast<uint8_t>(~RSVP_PROTECT_NODE);
    RSVP_TRACE(RSVP_DBG_PATH, "Rsvp get cspf auto upgrade type %u.", type);

    uint32_t ret = RSVP_ProcessCspfEroInDetourPLR(route, psb, local);
    if (ret == RSVP_DETOUR_FINAL_PATH_ASKED) {
        RSVP_TRACE(RSVP_DBG_PATH, "Call cspf to compute detour final path.\r\n");
        return RSVP_OK;
    }
    bool isUsable = ret == RSVP_OK || ret == RSVP_DETOUR_PATH_PENDING;
    RSVP_DetourFsm(psb, isUsable ? RSVP_DETOUR_IN_PATH_OK : RSVP_DETOUR_IN_PATH_FAIL, local);
    return isUsable ? RSVP_OK : ret;
}

uint32_t RSVP_ClearDetourPathResult(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->mainXc}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "RSVP clear detour path result.");
    uint8_t &type = psb->mainXc->DetourUpgradeProtectType;
    RSVP_CountDown(type);
    if (type <= PresentProtection(psb))
        return RSVP_OK;
    type = RSVP_CalcDetourProtectType(psb, local);
    if (type != 0)
        RSVP_StartDetourRetryTimer(psb, local);
    return RSVP_OK;
}

// Set-up

uint32_t RSVP_CreateDetourLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->sessionAttr, psb->mainXc}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "RSVP create detour lsp.");
    if (!psb->mainXc->name && psb->sessionAttr->nameLength != 0)
        RSVP_UpdateDetourSessionName(psb, local);
    RSVP_PSB_NBR_NODE_S *node = RSVP_OwnDetourNode(psb);
    if (RSVP_AnyNull({node}))
        return RSVP_ERR;
    RSVP_ResendDetourPath(psb, node, local);
    if (node->ResvState == 1) // for a detour that passes
        RSVP_ConnectDetour(psb, RSVP_XC_INDEX_MAIN, node, local);
    RSVP_StartDetourPLRReportTimer(psb, local);
    RSVP_HA_RealBkpUpdateLsp(psb, local);
    return RSVP_OK;
}

// It was to avoid the next hop, but has merged on its way with a detour that does not.
static bool PassesNextHop(const RSVP_PSB_S *psb)
{
    const RSVP_PSB_NBR_NODE_S *node = RSVP_OwnDetourNode(psb);
    const RSVP_RRO_INFO_S *detour = node && node->downDetour ? node->downDetour->rro : nullptr;
    if (!detour || !psb->resvRro)
        return false;
    const auto isNodeId = [](const RSVP_RRO_ENTRY_S &entry) { return (entry.flags & RSVP_RRO_NODE_ID) != 0; };
    const std::span lspHops(psb->resvRro->entries, psb->resvRro->count);
    const auto nextHop = std::ranges::find_if(lspHops, isNodeId);
    return nextHop != lspHops.end() &&
           std::ranges::any_of(std::span(detour->entries, detour->count), [&](const RSVP_RRO_ENTRY_S &entry) {
               return isNodeId(entry) && entry.address == nextHop->address;
           });
}

uint8_t RSVP_DetourRroFlags(const RSVP_PSB_S *psb)
{
    uint8_t flags = RSVP_RRO_PROTECTION_AVAILABLE;
    if (RSVP_HasObject(psb->lsp->pathObjects, RSVP_HAS_CLASSTYPE))
        flags |= RSVP_RRO_BANDWIDTH_PROTECTION;
    if ((PresentProtection(psb) & RSVP_PROTECT_NODE) != 0 && !PassesNextHop(psb))
        flags |= RSVP_RRO_NODE_PROTECTION;
    return flags;
}

// Both RROs show the protection (RFC 4090 4.4).
static void Announce(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_SendPathMsg(psb, local);
    RSVP_SendS2LResvMsg(psb, local);
    RSVP_BatchSendS2LDetourResvMsg(psb, local);
}

void RSVP_AnnounceDetour(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (uint8_t flags = RSVP_DetourRroFlags(psb); std::exchange(psb->RROFlag, flags) != flags)
        Announce(psb, local);
}

static uint32_t OwnDetourUp(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    RSVP_FRR_INFO_S *frr = psb->frrInfo;
    if (!psb->mainXc || !frr)
        return RSVP_FAIL("MainXC deleted when PLR connect success.");
    RSVP_SetProtectType(psb, psb->mainXc->DetourUpgradeProtectType, local);
    RSVP_TRACE(RSVP_DBG_PATH, "Rsvp fill auto upgrade type %u in rro flag.", frr->protectType);
    RSVP_AnnounceDetour(psb, local);

    frr->leafKey = psb->leafKey;
    frr->plrSender = {.cType = RSVP_SENDER_P2P, .sender = node->nbrKey.localAddr, .lspId = psb->leafKey.lspId};
    frr->plrOutIfAddr = node->nbrKey.localAddr;
    frr->plrNextHopAddr = node->nbrKey.nbrAddr;
    frr->plrOutIfIndex = node->IfIndex;
    RSVP_ResendDetourPath(psb, node, local);
    psb->mainXc->ResvState = 1;

    if (const RSVP_DETOUR_XC_S *xc = RSVP_DetourXcOf(psb, node); xc && xc->ucResvState != 1)
        RSVP_ConnectDetour(psb, xc->XcIndex, node, local);
    return RSVP_OK;
}

static uint32_t PassingDetourUp(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DETOUR_XC_S *xc = RSVP_DetourXcOf(psb, node);
    if (RSVP_AnyNull({xc}))
        return RSVP_ERR;
    for (RSVP_PSB_NBR_NODE_S &upNode : xc->upstreamTree) {
        RSVP_ConnectDetourUpstream(psb, xc, &upNode, node, local);
        if (RSVP_IsNodeOf(&upNode, xc->upKey))
            RSVP_SendDetourPathMsg(psb, &upNode, node, local);
    }
    if (RSVP_PSB_NBR_NODE_S *replaced = RSVP_DownNodeOf(psb, xc->toBeDelKey); replaced && replaced != node)
        RSVP_ProDeleteDownStreamNbrNodeFormDetourXc(psb, xc, replaced, local);
    xc->ucResvState = 1;

    if (node->IsMainXCIndex && psb->mainXc && psb->mainXc->ResvState != 1)
        RSVP_ConnectDetour(psb, RSVP_XC_INDEX_MAIN, node, local);
    return RSVP_OK;
}

uint32_t RSVP_ProDetourLspUp(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, uint32_t xcIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, downNode, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Detour LSP up.");
    downNode->ResvState = 1;
    if ((xcIndex == RSVP_XC_INDEX_MAIN ? OwnDetourUp : PassingDetourUp)(psb, downNode, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_SendNotifyRspToNm(psb, downNode, RSVP_TAKEN_DETOUR_RESV, local);
    RSVP_HA_RealBkpUpdateLsp(psb, local);
    return RSVP_OK;
}

uint32_t RSVP_DetourConnectSuccess(RSVP_TC_ACTION_S *action, RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({action, downNode, local}) || RSVP_AnyNull({action->psb, action->lscAnswer}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Detour connect success.");
    RSVP_PSB_S *psb = action->psb;
    if (action->connectValue == RSVP_XC_INDEX_MAIN) { // a backup has no in-segment
        if (psb->mainXc)
            RSVP_DetourFsm(psb, RSVP_IsInMainXc(downNode) ? RSVP_DETOUR_IN_CONNECT_OK : RSVP_DETOUR_IN_TIMEOUT, local);
        return RSVP_OK;
    }

    const uint32_t label = action->lscAnswer->inSegment.label;
    if (label == RSVP_NONE)
        return RSVP_ASSERT("the label controller connected no label");
    RSVP_DETOUR_XC_S *xc = RSVP_DetourXcOf(psb, downNode);
    if (!xc) {
        RSVP_TRACE(RSVP_DBG_FRR, "Can't find DetourXc when detour connect success.");
        return RSVP_OK;
    }
    xc->LabelToUpStream = label;
    RSVP_ProDetourLspUp(psb, downNode, action->connectValue, local);
    return RSVP_OK;
}

uint32_t RSVP_DetourConnectFailed(RSVP_TC_ACTION_S *action, uint32_t lscResult, RSVP_PSB_NBR_NODE_S *downNode,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({action, downNode, local}) || RSVP_AnyNull({action->psb}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Detour connect failed.");
    RSVP_RecordPathFault(RSVP_LASTERR_CONNECT_FAIL, downNode->IfIndex, action->key, local, "ErrCode = %u", lscResult);
    RSVP_GiveUpDetourHop(action->psb, action->connectValue, downNode, local);
    return RSVP_OK;
}

// The end

uint32_t RSVP_PLRDeleteDetourLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->mainXc}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "PLR delete detour lsp.");
    bool wasUp = std::exchange(psb->mainXc->ResvState, 0) != 0;
    RSVP_AbortOwnDetourAction(psb, local);
    if (RSVP_PSB_NBR_NODE_S *node = RSVP_OwnDetourNode(psb))
        RSVP_PathTearDownStreamNbrNode(nullptr, psb, node, local);
    psb->RROFlag = 0;
    if (wasUp)
        Announce(psb, local);
    return RSVP_OK;
}

uint32_t RSVP_ProPLRDownStreamNbrDelete(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_PSB_NBR_NODE_S *node = RSVP_OwnDetourNode(psb);
    if (!node || !RSVP_IsInMainXc(node))
        return RSVP_ASSERT("no detour begins here");
    if (RSVP_IsInDetourXc(node)) {
        RSVP_TRACE(RSVP_DBG_FRR, "Remove mainfrr&frr node from mainxc.");
        RSVP_RemoveDownStreamNbrFromMainXc(psb, &node, local);
        psb->RROFlag = 0;
        Announce(psb, local);
    } else {
        RSVP_PLRDeleteDetourLsp(psb, local);
    }
    RSVP_HA_RealBkpUpdateLsp(psb, local);
    return RSVP_OK;
}

uint32_t RSVP_ProDetourLspSetupFail(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->mainXc}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Detour lsp setup failed.");
    RSVP_StopPLRReportTimer(psb, local);
    RSVP_HastenDetourRecovery(psb, local);
    RSVP_PLRDeleteDetourLsp(psb, local);
    psb->mainXc->DetourUpgradeProtectType = RSVP_DETOUR_BEST_PROTECTION;
    if (psb->frrInfo)
        RSVP_SetProtectType(psb, 0, local);
    RSVP_StartDetourReSetupTimer(psb, local);
    RSVP_HA_RealBkpUpdateLsp(psb, local);
    return RSVP_OK;
}

uint32_t RSVP_UpdateDetourLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->mainXc}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Update Detour lsp.");
    RSVP_StopPLRReportTimer(psb, local);
    if (RSVP_AnyNull({psb->mainXc->pendingDown}))
        return RSVP_ERR;
    RSVP_HastenDetourRecovery(psb, local);
    RSVP_ProPLRDownStreamNbrDelete(psb, local);
    if (RSVP_LinkOwnDetour(psb, std::exchange(psb->mainXc->pendingDown, nullptr), local) != RSVP_OK)
        return RSVP_ERR;
    return RSVP_CreateDetourLsp(psb, local);
}

// The machine

// clang-format off
#define ON(state, input, action, next) \
    {RSVP_DETOUR_STATE_##state, RSVP_DETOUR_IN_##input, RSVP_DETOUR_ACT_##action, RSVP_DETOUR_STATE_##next}
static constexpr RSVP_FSM_RULE_S kDetourRules[] = {
    // in state  on input    do            go to
    ON(IDLE,     START,      QUERY_ROUTE,  CALC),
    ON(CALC,     START,      QUERY_ROUTE,  CALC),
    ON(CALC,     PATH_OK,    CREATE,       SETUP),
    ON(CALC,     PATH_FAIL,  CLEAR_RESULT, IDLE),
    ON(SETUP,    CONNECT_OK, UP,           UP),
    ON(SETUP,    DOWN,       SETUP_FAIL,   IDLE),
    ON(SETUP,    TIMEOUT,    SETUP_FAIL,   IDLE),
    ON(SETUP,    RESERVED,   SETUP_FAIL,   IDLE),
    ON(UP,       START,      QUERY_ROUTE,  RECALC),
    ON(UP,       DOWN,       SETUP_FAIL,   IDLE),
    ON(UP,       TIMEOUT,    NONE,         IDLE),
    ON(UP,       RESERVED,   SETUP_FAIL,   IDLE),
    ON(RECALC,   PATH_OK,    UPDATE,       SETUP),
    ON(RECALC,   PATH_FAIL,  CLEAR_RESULT, UP),
    ON(RECALC,   CONNECT_OK, NONE,         UP),
    ON(RECALC,   DOWN,       SETUP_FAIL,   IDLE),
    ON(RECALC,   TIMEOUT,    NONE,         IDLE),
    ON(RECALC,   RESERVED,   SETUP_FAIL,   IDLE),
};
#undef ON
// clang-format on
constinit const RSVP_DETOUR_FSM g_astRsvpDetourFsmTable =
    RSVP_BuildFsm<RSVP_DETOUR_FSM>(kDetourRules, RSVP_DETOUR_ACT_NONE);

static uint32_t ComeUp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = RSVP_ProDetourLspUp(psb, RSVP_OwnDetourNode(psb), RSVP_XC_INDEX_MAIN, local);
    RSVP_StopDetourRetryTimer(psb, local);
    RSVP_StopPLRReportTimer(psb, local);
    return ret;
}

// After a failed action nothing would ever end the state that it has entered.
static uint32_t OrElse(uint32_t result, uint32_t input, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (result != RSVP_OK)
        RSVP_DetourFsm(psb, input, local);
    return result;
}

uint32_t RSVP_DetourFsm(RSVP_PSB_S *psb, uint32_t input, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->mainXc}))
        return RSVP_ERR;
    uint8_t &state = psb->mainXc->DetourState;
    const RSVP_FSM_CELL_S *step = RSVP_FindStep(g_astRsvpDetourFsmTable, state, input);
    if (!step)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR,
               "Detour fsm is process(" RSVP_LSP_ID_FMT "),OldState:%d, Input:%d --> NewState:%d, Action:%d].",
               RSVP_LSP_ID_ARGS(psb->leafKey), state, input, step->next, step->action);
    state = static_cast<uint8_t>(step->next);

    switch (step->action) {
    case RSVP_DETOUR_ACT_QUERY_ROUTE:
        return OrElse(RSVP_QueryRouteDetour(psb, local), RSVP_DETOUR_IN_PATH_FAIL, psb, local);
    case RSVP_DETOUR_ACT_CREATE:
        return OrElse(RSVP_CreateDetourLsp(psb, local), RSVP_DETOUR_IN_DOWN, psb, local);
    case RSVP_DETOUR_ACT_CLEAR_RESULT:
        return RSVP_ClearDetourPathResult(psb, local);
    case RSVP_DETOUR_ACT_UP:
        return OrElse(ComeUp(psb, local), RSVP_DETOUR_IN_DOWN, psb, local);
    case RSVP_DETOUR_ACT_UPDATE:
        return OrElse(RSVP_UpdateDetourLsp(psb, local), RSVP_DETOUR_IN_DOWN, psb, local);
    case RSVP_DETOUR_ACT_SETUP_FAIL:
        return RSVP_ProDetourLspSetupFail(psb, local);
    case RSVP_DETOUR_ACT_NONE:
        return RSVP_OK;
    default:
        RSVP_TRACE(RSVP_DBG_FRR, "rsvp detour fsm unknown action, (Action = %d)]", step->action);
        return RSVP_ASSERT("detour action %u", step->action);
    }
}
