// A detour shares the PSB of the LSP that it protects, so at a router that both pass either may come first and either
// may go first. The LSP's half is built with the steps of a new PSB, and taken apart with those of its deletion.
#include "core/detour/rsvp_cor_detour_main.h"

#include <utility>

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/interface/rsvp_bas_ifslot.h"
#include "basic/label/rsvp_bas_mmgr_lsc.h"
#include "basic/model/rsvp_bas_data_branch.h"
#include "basic/model/rsvp_bas_data_count.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_teardown.h"
#include "basic/tunnel/rsvp_bas_temib.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/detour/rsvp_cor_detour_xc.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/lsp/rsvp_cor_act_tc.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/path/rsvp_cor_path.h"
#include "core/path/rsvp_cor_path_ero.h"
#include "core/path/rsvp_cor_path_obj.h"
#include "core/path/rsvp_cor_path_psb.h"
#include "core/path/rsvp_cor_path_update.h"
#include "core/path/rsvp_cor_perr.h"
#include "core/resv/rsvp_cor_resv_connect.h"
#include "include/rsvp_count.h"
#include "include/rsvp_error_spec.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_tree.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_object.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_session.h"

static constexpr RSVP_SOURCE_S kSource{1139, "rsvp_cor_detour_main"};

bool RSVP_HasMainHalf(const RSVP_PSB_S *psb)
{
    return psb->inBranch != nullptr;
}

static RSVP_PSB_NBR_NODE_S *IfMain(RSVP_PSB_NBR_NODE_S *node)
{
    return node && (node->FrrRole & RSVP_ROLE_MAIN) != 0 ? node : nullptr;
}

RSVP_PSB_NBR_NODE_S *RSVP_MainUpNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return IfMain(RSVP_GetPsbMainUpStreamNbrNode(psb, local));
}

RSVP_PSB_NBR_NODE_S *RSVP_MainDownNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return IfMain(RSVP_GetPsbMainDownStreamNbrNode(psb, local));
}

// The LSP goes

static void FreeMainObjects(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_SetPsbEro(psb, nullptr, local);
    RSVP_Free(&psb->recvEro, local);
    RSVP_FreeRroInfo(&psb->pathRro);
    RSVP_FreeRroInfo(&psb->resvRro);
    RSVP_Free(&psb->sessionAttr, local);
    RSVP_FreeUnknownObjs(&psb->pathUnknownList, local);
    RSVP_FreeUnknownObjs(&psb->resvUnknownList, local);
    RSVP_ClearObject(psb->pathObjects, RSVP_HAS_UNKNOWN);
    psb->resvObjects = {};
    if (psb->resvSubGroupId != 0)
        GRESM_FreeOneResID(local->frame.resvSubGroupPool, std::exchange(psb->resvSubGroupId, 0));
}

// Only an ingress has them, and the next hops of the detours stay.
static void LeaveServicePriorities(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_PSB_NBR_NODE_S &node : psb->stDownStreamNbrTree)
        if (RSVP_NBR_S *nbr = RSVP_GetNbr(&node.nbrKey.localAddr, &node.nbrKey.nbrAddr, local))
            RSVP_DeleteSrvPriPsbNode(psb, nbr, local);
}

void RSVP_DetourClearMainPsbInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->lsp}))
        return;
    RSVP_TRACE(RSVP_DBG_FRR, "Delele Clear main psb infomation.");
    RSVP_UncountUpPsb(psb, local);
    RSVP_DecPsbCntOnIngress(psb, local);
    RSVP_DecPsbCountInIfSlot(psb, local);
    RSVP_TEMIB_DeleteTunnelTable(&psb->leafKey, local);
    RSVP_StopPsbTimer(psb, local);
    FreeMainObjects(psb, local);
    LeaveServicePriorities(psb, local);

    psb->LsrRole = RSVP_LSR_TRANSIT; // of the detours, also at the ingress of the LSP
    psb->InIfIndex = psb->OutIfIndex = psb->ResvInIfIndex = RSVP_NONE;
    psb->LabelToUpStream = psb->LabelFromDownStream = psb->suggestedLabel = RSVP_NONE;
    psb->PrevHopAddr = psb->InIfAddr = psb->NextHopAddr = psb->OutIfAddr = psb->gmplsNextHop = 0;
    psb->PsbReserveState = psb->RROFlag = psb->FastRerouteInUseFlag = psb->pathSendTtl = 0;
    psb->isGracefulShutdown = 0; // a new master would start the timers of these two for the next LSP
    psb->SoftPreempted = 0;
    psb->OrluAbility = 0; // its ingress need not hear what becomes of the detours
    psb->pathHop = psb->resvHop = {};

    RSVP_LSP_NODE_S *lsp = psb->lsp;
    for (const RSVP_PSB_S &leaf : lsp->psbTree)
        if (&leaf != psb && RSVP_HasMainHalf(&leaf))
            return;
    lsp->fastReroute = {};
    RSVP_ClearObject(lsp->pathObjects, RSVP_HAS_FAST_REROUTE);
}

// Returns the RSVP_XC_ parts that the label controller may have given to the LSP's own action by now.
static uint16_t AbortMainAction(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_TC_ACTION_S *action = RSVP_TreeFind(psb->lsp->session->actionTree, psb->leafKey);
    if (!action || RSVP_IsDetourAction(action, local))
        return 0;
    uint16_t parts = 0;
    if (action->type & RSVP_TC_CONNECT_LABEL)
        parts |= RSVP_XC_IN_SEGMENT;
    if (action->type & RSVP_TC_CONNECT_BANDWIDTH)
        parts |= RSVP_XC_OUT_SEGMENT;
    RSVP_ClearLspTcAction(RSVP_TC_CLEAR_PATHTEAR, psb->lsp->session, psb, local);
    return parts;
}

uint32_t RSVP_DetourDeleteMainLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !RSVP_IsInSession(psb))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "Delele main lsp.");
    RSVP_DeleteMainXc(psb, local);

    // By the PSB's state, not its nodes': during a repair they are not connected, yet the segments are there.
    uint16_t parts = AbortMainAction(psb, local);
    RSVP_GetXcFlag(psb, &parts, local);
    RSVP_PSB_NBR_NODE_S *downNode = RSVP_MainDownNode(psb, local);
    if (uint32_t ret = RSVP_SendLscMsgTommgr(psb, RSVP_LSC_RELEASE, parts, 0, RSVP_XC_INDEX_MAIN, downNode, local)) {
        RSVP_CountUp(local->label.releaseFail);
        RSVP_TRACE(RSVP_DBG_PATHTEAR, "Send Release Msg to LSC Failed!return code: %u", ret);
    }

    if (RSVP_PSB_NBR_NODE_S *upNode = RSVP_MainUpNode(psb, local)) {
        // Left behind, it would absorb the refreshes that can bring the LSP back.
        RSVP_SendRemoveCacheToNm(RSVP_CACHE_PATH_RECV, psb, upNode, nullptr, local);
        RSVP_DeleteUpStreamNbr(psb, upNode, local);
    }
    if (downNode)
        RSVP_DeleteDownStreamNbr(psb, downNode, true, local);
    // The switch may have left its cache. Without a next hop this would take that of a detour.
    else if (psb->NextHopAddr != 0 && !RSVP_GetPsbMainDownStreamNbrNode(psb, local))
        RSVP_SendRemoveCacheToNm(RSVP_CACHE_PATH_SEND, psb, nullptr, nullptr, local);

    uint32_t isBindIdReleased = psb->outBranch ? 0 : 1;
    RSVP_RemovePsbFromBypProtIf(psb, local);
    RSVP_LeaveBranches(psb->inBranch, psb->outBranch, psb, &isBindIdReleased, local);
    RSVP_DeletePsbFrrInfo(psb, isBindIdReleased, local);
    RSVP_DetourClearMainPsbInfo(psb, local);
    RSVP_HA_RealBkpRestOfLsp(psb, local);
    return RSVP_OK;
}

uint32_t RSVP_DeletePsbOrMainHalf(RSVP_PSB_S **psbRef, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_IsDetourLspExist(*psbRef, local) ? RSVP_DetourDeleteMainLsp(*psbRef, local)
                                                 : RSVP_DeletePsb(psbRef, local);
}

// The LSP comes

uint32_t RSVP_DetourFillMainPsbInfo(RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, s2l, local}))
        return RSVP_ERR;
    const RSVP_NBR_KEY_S upKey = RSVP_UpNbrKeyOfPath(msg);
    if (RSVP_PSB_NBR_NODE_S *upNode = RSVP_GetPsbUpStreamNbrNode(psb, &upKey, local); upNode && !IfMain(upNode))
        return RSVP_ERR;
    uint32_t ret = RSVP_FillMainPsb(msg, s2l, psb, local);
    RSVP_SetObject(psb->pathObjects, RSVP_HAS_DETOUR);
    return ret;
}

static uint32_t BuildMainHalf(RSVP_COMM_MSG_S *msg, RSVP_PSB_S **psbRef, const RSVP_S2L_DESC_NODE_S *s2l,
                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsAllowCreateNewLsp(msg, RSVP_GetLsrRoleInPathMsg(msg, s2l, local), local) != RSVP_OK)
        return RSVP_FAIL("Drop the this Path Message for not create lsp\r\n");
    if (RSVP_DetourFillMainPsbInfo(msg, *psbRef, s2l, local) != RSVP_OK) {
        RSVP_SendPathErrMsgByCommMsg(msg, RSVP_ERR_SYSTEM, RSVP_ERRVAL_NONE, 0, local);
        return RSVP_FAIL("Error fill main PSB when detour transit node!\r\n");
    }
    return RSVP_StartMainPsb(msg, psbRef, s2l, local);
}

// The half that an earlier Path has left unfinished makes room; the cache of the Path in hand stays.
static void StartAfresh(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    psb->keptPathHop = msg->path.hop.address;
    RSVP_DetourDeleteMainLsp(psb, local);
    psb->keptPathHop = 0;
    RSVP_UpdateFastInLspNode(msg, psb->lsp, local);
}

uint32_t RSVP_DetourProcMainLspPathMsg(RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, const RSVP_S2L_DESC_NODE_S *s2l,
                                       RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, lsp, s2l, psb, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "Rsvp proc main lsp path msg when detour transit node.\r\n" RSVP_PSB_FMT,
               RSVP_PSB_ARGS(psb));
    if (RSVP_HasMainHalf(psb)) {
        if (!RSVP_CoreCheckNeedCreateNewPsb(psb, msg->path.isSamePath, local))
            return RSVP_OK;
        StartAfresh(msg, psb, local);
    }
    uint32_t ret = BuildMainHalf(msg, &psb, s2l, local);
    if (ret != RSVP_OK && psb)
        RSVP_DetourDeleteMainLsp(psb, local);
    return ret;
}
