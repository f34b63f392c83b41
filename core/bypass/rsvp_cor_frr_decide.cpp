// The third step of an attempt (rsvp_cor_frr_bind). When the selection (rsvp_cor_frr_algorithm_cspf) leads to no bind
// request, an automatic bypass may be asked for (rsvp_cor_frr_upgrade); otherwise the attempt ends here.
#include "core/bypass/rsvp_cor_frr_decide.h"

#include <utility>

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/bypass/rsvp_bas_frr_route.h"
#include "basic/cspf/rsvp_bas_encdec_teci_bypass.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/tunnel/rsvp_bas_mmgr_tem_report.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/bypass/rsvp_cor_frr_algorithm_cspf.h"
#include "core/bypass/rsvp_cor_frr_auto.h"
#include "core/bypass/rsvp_cor_frr_bind.h"
#include "core/bypass/rsvp_cor_frr_check.h"
#include "core/bypass/rsvp_cor_frr_p2mp.h"
#include "core/bypass/rsvp_cor_frr_unbind.h"
#include "core/bypass/rsvp_cor_frr_upgrade.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/lsp/rsvp_cor_lsp_frr.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1133, "rsvp_cor_frr_decide"};

// The decision

static RSVP_BIND_ACTION ReviewBinding(const RSVP_BYPASS_TUNNEL_S *bound, const RSVP_IFENTRY_S *ifEntry,
                                      const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_FRR, "Found same bypass tunnel which has been already bound, need to check affinity.");
    if (RSVP_AnyNull({bound})) {
        RSVP_TRACE(RSVP_DBG_FRR, "Can not find bypass tunnel.");
        return RSVP_BIND_KEEP;
    }
    if (RSVP_IsBypassAttributeMatch(bound, ifEntry, psb, local) == RSVP_OK)
        return RSVP_BIND_KEEP;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:UNBIND.");
    return RSVP_BIND_UNBIND;
}

RSVP_BIND_ACTION RSVP_DecideBindAction(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_BIND_KEEP;
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(psb->OutIfIndex, local);
    if (RSVP_AnyNull({psb->frrInfo, psb->tempBind, ifEntry}))
        return RSVP_BIND_KEEP;
    const RSVP_BYPASS_INFO_S &optimum = psb->tempBind->main;
    const bool hasOptimum = optimum.bypassKey.destination != 0;
    if (!RSVP_IsBound(psb)) {
        RSVP_TRACE(RSVP_DBG_FRR, "%s", hasOptimum ? "NOT EXIST->BINDING." : "NOT EXIST.");
        return hasOptimum ? RSVP_BIND_BIND : RSVP_BIND_KEEP;
    }

    const RSVP_FRR_INFO_S *frr = psb->frrInfo;
    const RSVP_BYPASS_TUNNEL_S *bound = RSVP_FindBypass(frr->bypassKey, local);
    if (!hasOptimum) {
        RSVP_TRACE(RSVP_DBG_FRR, "%s",
                   bound ? "BINDING->NOT EXIST, No satisfied bypass tunnel, do unbinding."
                         : "Failed to find bypass-tunnel, do unbinding.");
        return RSVP_BIND_UNBIND;
    }
    if (RSVP_IsBoundTo(psb, optimum.bypassKey) && optimum.protectType == frr->protectType)
        return ReviewBinding(bound, ifEntry, psb, local);
    RSVP_TRACE(RSVP_DBG_FRR,
               "UPDATE BINDING, Old bypass session: 0x%x:%d:0x%x, ProtectType: %d, New bypass session: 0x%x:%d:0x%x, "
               "ProtectType: %d.",
               RSVP_BYPASS_KEY_ARGS(frr->bypassKey), frr->protectType, RSVP_BYPASS_KEY_ARGS(optimum.bypassKey),
               optimum.protectType);
    return RSVP_BIND_BIND;
}

// The action

uint32_t RSVP_RequestBypassBind(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !RSVP_IsInSession(psb) ||
        RSVP_AnyNull({psb->tempBind, RSVP_FindProtIf(psb->OutIfIndex, local)}))
        return RSVP_ERR;
    if (RSVP_GetIndex(&psb->tempBind->main.bindingId, RSVP_ID_TYPE_FRR_BIND, local) != RSVP_OK)
        return RSVP_ERR;
    const uint32_t bindingId = psb->tempBind->main.bindingId;
    RSVP_TRACE(RSVP_DBG_FRR,
               "Alloc new binding id. (Path Session: 0x%x:%d, LSP ID: 0x%x:%d, S2lDest: 0x%x, bindingId: %d)",
               RSVP_FRR_LSP_ARGS(psb), psb->leafKey.subLsp.leafDest, bindingId);
    RSVP_TRACE(RSVP_DBG_FRR, "Request bypass bind to tem!My pid is 0x%x!", local->RsvpPid);
    if (RSVP_ReliableSendTemBindEvent(psb, bindingId, local) == RSVP_OK)
        return RSVP_OK;

    // No answer will come, and a slot with an identifier would hold off every later attempt.
    if (psb->tempBind)
        RSVP_ClearBypassInfo(&psb->tempBind->main, local);
    RSVP_RetryBindingLater(psb, local);
    return RSVP_ERR;
}

static uint32_t BindToOptimum(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_BYPASS_INFO_S &optimum = psb->tempBind->main;
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_DECIDE_BIND, optimum.protectType, local);
    if (RSVP_IsBound(psb) && !RSVP_IsBoundTo(psb, optimum.bypassKey)) {
        RSVP_SetProtectType(psb, psb->frrInfo->protectType | RSVP_PROTECT_VOID, local);
        RSVP_FRR_NOTE(RSVP_FRR_EV_BOUND_REPLACED, psb->frrInfo->bypassKey.tunnelId,
                      "Binded bypass tunnel will be unbind.");
    }
    return RSVP_RequestBypassBind(psb, local);
}

static uint32_t SeekAutoBypass(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    uint32_t moved = 0;
    RSVP_ProcBypassRroUpdateWhenFrrBind(psb, &moved, local);
    RSVP_ClearLowPriReferAutoBypass(psb, local);
    if (RSVP_CheckIfNeedCreateAutoBypass(psb, local)) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_AUTO_WANTED, 0, "Create auto bypass.");
        return RSVP_ProcAutoFrrUpgrade(psb, local);
    }
    RSVP_ClearInvalidPriReferAutoBypass(psb, local);
    RSVP_FRR_NOTE(RSVP_FRR_EV_AUTO_NOT_WANTED, 0, "No need to create auto bypass.");
    return RSVP_ERR;
}

uint32_t RSVP_DoBindAction(const RSVP_CSPF_HOP_RSP_S *answer, RSVP_PSB_S **psbRef, uint32_t reason,
                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({answer, psbRef, local}) || RSVP_AnyNull({*psbRef}))
        return RSVP_ERR;
    const RSVP_BIND_ACTION action = RSVP_DecideBindAction(*psbRef, local);
    if (answer->verdicts)
        RSVP_RecordDebugAutoFrrLogForBypassSwitch(*psbRef, reason, action, answer->verdicts->count, local);
    if (action == RSVP_BIND_BIND)
        return BindToOptimum(*psbRef, local);
    if (action == RSVP_BIND_UNBIND) {
        RSVP_AddFrrTraceInfo(*psbRef, RSVP_FRR_EV_DECIDE_UNBIND, 0, local);
        RSVP_UnbindByPsb(psbRef, /*isResvKept=*/false, local);
        if (!*psbRef)
            return RSVP_ERR;
        RSVP_StartOutbranchUnbind((*psbRef)->outBranch, local);
    }
    return SeekAutoBypass(*psbRef, local);
}

// The answer

uint32_t RSVP_CheckIfValidBindRsp(const RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local)
{
    return !RSVP_AnyNull({answer, local}) && answer->hops && answer->hops->count != 0;
}

uint32_t RSVP_UpdateBypassCheckResult(RSVP_PSB_S *psb, RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, answer, local}) || RSVP_AnyNull({psb->tempBind}))
        return RSVP_ERR;
    RSVP_TEMP_BIND_INFO_S *bind = psb->tempBind;
    RSVP_Free(&bind->checkResult, local);
    RSVP_Free(&bind->reorderedRoute, local);
    bind->checkResult = std::exchange(answer->hops, nullptr);
    bind->reorderedRoute = std::exchange(answer->reorderedRoute, nullptr);
    RSVP_ClearBypassInfo(&bind->main, local); // of two checks under way, the earlier one may have led to a request
    bind->flags &= static_cast<uint8_t>(~RSVP_BIND_MP_SUPPLIED); // by a selection without path computation meanwhile

    if (RSVP_CheckIfBindAddressCalcSuccess(psb, local) != 0) {
        RSVP_RecordLspLastError(RSVP_LASTERR_CSPF_FLOODING, psb->OutIfIndex, &psb->leafKey,
                                "Waiting for CSPF flood, delay binding process", local);
        RSVP_FRR_COUNT(noMergePoint, "Waiting for CSPF flood, delay binding process!");
        return RSVP_ERR;
    }
    RSVP_CheckIfPenultNode(psb, local);
    return RSVP_OK;
}

void RSVP_ProcCheckBypassResultErr4P2mp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->outBranch}))
        return;
    RSVP_StopAllSubLspFrrUpgrade(psb->outBranch, local);
    if (psb->tempBind && psb->tempBind->main.bypassKey.destination != 0)
        RSVP_StartOutbranchUpgrade(psb->outBranch, local);
}

// RSVP_OK while the attempt goes on.
static uint32_t TakeAnswer(RSVP_CSPF_HOP_RSP_S *answer, RSVP_PSB_S **psbRef, RSVP_LOCAL_DATA_S *local)
{
    const bool isAwaited = RSVP_GetValidPrimaryLspforBindRsp(&answer->key, psbRef, local) == RSVP_OK;
    const bool hasHops = RSVP_CheckIfValidBindRsp(answer, local);
    RSVP_PSB_S *psb = *psbRef;
    if (!hasHops)
        RSVP_FRR_COUNT(noHops, "No hop info, do not need process anymore!");
    if (!isAwaited || !hasHops) {
        if (psb)
            RSVP_ClearBypassInfo(&psb->tempBind->main, local);
        return RSVP_ERR;
    }
    if (RSVP_UpdateBypassCheckResult(psb, answer, local) != RSVP_OK) {
        RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_MP_UNKNOWN, 0, local);
        return RSVP_ERR;
    }
    const uint32_t reason = answer->verdicts ? RSVP_CalcOptimumBypass(answer->verdicts, psb, local) : RSVP_SELECT_NONE;
    return RSVP_DoBindAction(answer, psbRef, reason, local);
}

void RSVP_ProcCheckBypassResult(RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({answer, local}))
        return;
    RSVP_PSB_S *psb = nullptr;
    const uint32_t ret = TakeAnswer(answer, &psb, local);
    if (!psb)
        return;
    psb->frrInfo->isReselect = 0;
    if (ret == RSVP_OK)
        return;

    psb->outBranch->ucFrrState &= static_cast<uint8_t>(~RSVP_OUTBRANCH_FRR_BUSY);
    if (RSVP_IsP2mp(psb))
        RSVP_ProcCheckBypassResultErr4P2mp(psb, local);
    if (psb->tempBind) {
        psb->frrInfo->bindSeqHigh = psb->tempBind->bindSeqHigh;
        psb->frrInfo->bindSeqLow = psb->tempBind->bindSeqLow;
    }
    RSVP_ProcBindComplete(psb, local);
}
