// The conditions of a binding attempt (rsvp_cor_frr_bind), and of taking an answer that one has asked for. The label of
// the MP is learnt from the RRO, so an LSP without label recording cannot be protected (RFC 4090 6.4.1).
#include "core/bypass/rsvp_cor_frr_check.h"

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/bypass/rsvp_bas_frr_branch.h"
#include "basic/bypass/rsvp_bas_frr_match.h"
#include "basic/bypass/rsvp_bas_frr_trace.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/bypass/rsvp_cor_frr_bind.h"
#include "core/bypass/rsvp_cor_frr_timer.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_session.h"

static constexpr RSVP_SOURCE_S kSource{1133, "rsvp_cor_frr_check"};

uint32_t RSVP_CheckIfPsbNeedProcFRRBind(const RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({lsp, psb, local}))
        return 0;
    if (!RSVP_IsFullyConnected(psb)) {
        RSVP_FRR_COUNT(lspDown, "Lsp is down.");
        return 0;
    }
    // An LSP that asks for a bypass now keeps its detours until no hop uses one: their end would erase the binding.
    if (!RSVP_IsFacilityProtected(psb) || psb->mainXc) {
        RSVP_TRACE(RSVP_DBG_FRR, "Frr not enabled.");
        return 0;
    }
    if (!psb->sessionAttr || (psb->sessionAttr->flags & RSVP_ATTR_LABEL_RECORDING) == 0) {
        RSVP_FRR_COUNT(noLabelRecording, "BIT_LABEL_RECORD not set in SessionFlag, no need to bind.");
        return 0;
    }
    if (psb->lsp->session->style.style == RSVP_STYLE_FF) { // a PLR expects shared explicit style of its merge point
        RSVP_TRACE(RSVP_DBG_FRR, "Fixed filter, no need to bind.");
        return 0;
    }
    if (!psb->resvRro) {
        RSVP_FRR_COUNT(noRro, "RRO null, no need bind.");
        return 0;
    }
    if ((psb->outBranch->ucFrrState & RSVP_OUTBRANCH_FRR_INUSE) != 0 && RSVP_IsBound(psb)) {
        RSVP_FRR_COUNT(plrInUse, "Discard bind request when lsp is PLR inuse(" RSVP_LSP_ID_FMT ").",
                       RSVP_LSP_ID_ARGS(psb->leafKey));
        return 0;
    }
    return psb->tempBind ? RSVP_CheckIfPsbNeedReBind(psb, local) : 1;
}

// The next retry comes after the shortest wait, and the one after it too.
static void HastenRecall(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_FRR, "Refresh frr recall timer, no need to do binding.");
    RSVP_StopRecallBindingTimer(psb, local);
    RSVP_RetryBindingLater(psb, local);
    psb->frrInfo->recallCount = 0;
}

uint32_t RSVP_CheckIfPsbNeedReBind(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->tempBind, psb->frrInfo, psb->outBranch}))
        return 0;
    if (psb->tempBind->recallTimer != 0) {
        if (psb->frrInfo->isReselect)
            HastenRecall(psb, local);
        RSVP_TRACE(RSVP_DBG_FRR, "No need to do binding when check whether binding needed.");
        return 0;
    }
    if (uint32_t bindingId = psb->tempBind->main.bindingId; bindingId != 0) {
        RSVP_TRACE(RSVP_DBG_FRR, "No need to do binding because another binding processing, bindid: 0x%x.", bindingId);
        return 0;
    }
    if (RSVP_IsP2mp(psb) && !RSVP_IsLastTimeBindOrUpgradeFinish(psb->outBranch, local)) {
        RSVP_TRACE(RSVP_DBG_FRR, "Last time frr upgrade not finish, no need to upgrade.");
        return 0;
    }
    psb->outBranch->ucFrrState &= static_cast<uint8_t>(~RSVP_OUTBRANCH_FRR_BUSY);
    return 1;
}

RSVP_PROT_IF_INFO_S *RSVP_ProtIfOfPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PROT_IF_INFO_S *protIf = RSVP_FindProtIf(psb->OutIfIndex, local);
    if (!protIf)
        RSVP_FRR_COUNT(noProtIf, "RSVP can't find Protect if (ifindex:0x%x)", psb->OutIfIndex);
    return protIf;
}

static bool HasBypassWithRoom(const RSVP_PROT_IF_INFO_S *protIf, bool isAutoWanted)
{
    for (const RSVP_PROT_IF_BYPASS_S &entry : protIf->bypassList) {
        const RSVP_BYPASS_TUNNEL_S *bypass = entry.bypass;
        if (bypass->state == RSVP_BYPASS_UP && bypass->attr.availableCount != 0 &&
            (isAutoWanted || !RSVP_IsAutoBypass(bypass)))
            return true;
    }
    return false;
}

uint32_t RSVP_IsBypassAvailableForBindCheck(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->frrInfo, psb->outBranch}))
        return 0;
    const RSVP_PROT_IF_INFO_S *protIf = RSVP_ProtIfOfPsb(psb, local);
    if (!protIf)
        return 0;
    if (!RSVP_IsBound(psb) && (psb->outBranch->ucFrrState & RSVP_OUTBRANCH_FRR_INUSE) != 0)
        return 1;

    const bool isAutoOn = RSVP_IsAutoFrrOn(protIf, local);
    const bool isP2mpWithoutAuto = RSVP_IsP2mp(psb) && local->bypass.p2mpAutoFrr == 0;
    const RSVP_BYPASS_TUNNEL_S *bound = RSVP_FindBypass(psb->frrInfo->bypassKey, local);
    if (HasBypassWithRoom(protIf, isAutoOn && !isP2mpWithoutAuto && !(bound && RSVP_IsAutoBypass(bound))))
        return 1;
    if (isP2mpWithoutAuto) {
        RSVP_TRACE(RSVP_DBG_FRR,
                   "No available bypass tunnel for p2mp sublsp binding(Outbranch nbraddr:0x%x, ifindex:0x%x).",
                   psb->outBranch->key.nbrAddr, psb->outBranch->key.ifIndex);
        return 0;
    }
    if (isAutoOn)
        RSVP_FRR_COUNT(onlyAutoBypass, "Auto Frr enabled(G:%u, IF:%u), need binding.", local->bypass.GlobalAutoType,
                       protIf->autoType);
    return isAutoOn;
}

// Answers

RSVP_PSB_S *RSVP_FindAnsweredPsb(const RSVP_S2L_LEAF_KEY_S &key, const char *noSessionText, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SESSION_KEY_S sessionKey = RSVP_SessionOfLeafKey(key);
    RSVP_SESSIONENTRY_S *session = RSVP_GetSessionEntry(&sessionKey, local);
    if (!session) {
        RSVP_TRACE(RSVP_DBG_FRR, "%s(dest addr:0x%x, extened tunnel ID:0x%x, tunnel id:%d).", noSessionText,
                   key.destination, key.tunnelExtId, key.tunnelId);
        return nullptr;
    }
    const RSVP_LSP_NODE_S *lsp = RSVP_GetLspNode(session, key.lspId, local);
    if (!lsp) {
        RSVP_TRACE(RSVP_DBG_FRR,
                   "Get Lsp Node failed!.(dest addr:0x%x, extened tunnel ID:0x%x, tunnel id:%d, lsp id: %d).",
                   key.destination, key.tunnelExtId, key.tunnelId, key.lspId);
        return nullptr;
    }
    RSVP_S2L_SUB_LSP_KEY_S subLsp = key.subLsp;
    if (subLsp.leafDest == 0)
        subLsp.leafDest = key.destination;
    RSVP_PSB_S *psb = RSVP_GetPsb(lsp, &subLsp, local);
    if (!psb)
        RSVP_TRACE(RSVP_DBG_FRR, "Get psb failed!, subgrpori=0x%x, subgrp=%u, s2ldest=0x%x", subLsp.subGroupOrigId,
                   subLsp.subGroupId, subLsp.leafDest);
    return psb;
}

uint32_t RSVP_GetValidPrimaryLspforBindRsp(const RSVP_S2L_LEAF_KEY_S *key, RSVP_PSB_S **out, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, out, local}))
        return RSVP_ERR;
    *out = nullptr;
    RSVP_PSB_S *psb = RSVP_FindAnsweredPsb(*key, "Get SessionEntry failed!.", local);
    if (!psb)
        return RSVP_ERR;
    if (!psb->tempBind) {
        RSVP_FRR_COUNT(noAttempt, "bypassInfo in psb is NULL!");
        return RSVP_ERR;
    }
    if (!RSVP_IsFullyConnected(psb)) {
        RSVP_FRR_COUNT(lspDown, "Psb is down.");
        return RSVP_ERR;
    }
    if (!psb->frrInfo || (psb->frrInfo->desiredType & RSVP_DESIRE_LINK) == 0) {
        RSVP_FRR_COUNT(notDesired, "FRR flag has been cleared! No need to process binding.");
        return RSVP_ERR;
    }
    *out = psb;
    if (RSVP_IsPlrInUse(psb)) {
        RSVP_FRR_COUNT(plrInUse, "discard bind request when lsp is PLR inuse.");
        return RSVP_ERR;
    }
    RSVP_TRACE(RSVP_DBG_FRR, "Get primary lsp for bypass check ok! (session=0x%x:%d, senderT=0x%x:%d, s2ldest=0x%x)",
               RSVP_FRR_LSP_ARGS(psb), psb->leafKey.subLsp.leafDest);
    return RSVP_OK;
}
