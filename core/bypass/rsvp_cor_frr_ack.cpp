// The last step of an attempt (rsvp_cor_frr_bind). The binding identifier alone links an answer to its request: one
// that no slot holds any more is overdue. "Local protection available" (RFC 4090 4.4) is advertised only after the
// label controller has been asked for the backup cross-connect. Requests for an automatic bypass are answered in
// rsvp_cor_frr_auto, which completes its bindings here too.
#include "core/bypass/rsvp_cor_frr_ack.h"

#include <utility>

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/bypass/rsvp_bas_frr_commit.h"
#include "basic/bypass/rsvp_bas_frr_match.h"
#include "basic/bypass/rsvp_bas_frr_trace.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/label/rsvp_bas_mmgr_lsc.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"
#include "core/bypass/rsvp_cor_frr_algorithm_cspf.h"
#include "core/bypass/rsvp_cor_frr_auto.h"
#include "core/bypass/rsvp_cor_frr_bind.h"
#include "core/bypass/rsvp_cor_frr_check.h"
#include "core/bypass/rsvp_cor_frr_p2mp.h"
#include "core/bypass/rsvp_cor_frr_upgrade.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/path/rsvp_cor_path_send.h"
#include "core/resv/rsvp_cor_resv_send.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_if.h"

static constexpr RSVP_SOURCE_S kSource{1133, "rsvp_cor_frr_ack"};

// Completion

void RSVP_NotifyFrrBindRROInfo2Nbr(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->lsp, psb->frrInfo}))
        return;
    const uint8_t protectType = psb->frrInfo->protectType;
    uint8_t flags = RSVP_RRO_PROTECTION_AVAILABLE;
    if (RSVP_DesiresBandwidthProtection(psb) && (protectType & RSVP_PROTECT_BANDWIDTH) != 0)
        flags |= RSVP_RRO_BANDWIDTH_PROTECTION;
    if ((protectType & RSVP_PROTECT_NODE) != 0)
        flags |= RSVP_RRO_NODE_PROTECTION;
    const bool isMtuUnsent = std::exchange(psb->frrInfo->isMtuUnsent, false);
    if (flags == psb->RROFlag && !isMtuUnsent)
        return;
    psb->RROFlag = flags;
    RSVP_SendPathMsg(psb, local);
    RSVP_SendS2LResvMsg(psb, local);
}

uint32_t RSVP_SendFrrXcRequest(RSVP_PSB_S *psb, uint8_t xcRequest, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_NBR_NODE_S *downNode = RSVP_GetPsbNbrNodeFromDownStreamNbrPsb(psb, local);
    const uint32_t ret = RSVP_SendLscMsgTommgr(psb, RSVP_LSC_FRR, 0, xcRequest, 0, downNode, local);
    if (ret != RSVP_OK)
        RSVP_CountUp(local->bypass.count.xcSendFail);
    return ret;
}

// False when the label controller cannot be asked now: the recall timer tries again.
static bool InstallBackup(RSVP_PSB_S *psb, uint8_t xcRequest, RSVP_LOCAL_DATA_S *local)
{
    psb->frrInfo->isXcPending = RSVP_SendFrrXcRequest(psb, xcRequest, local) != RSVP_OK;
    if (psb->frrInfo->isXcPending) {
        RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_XC_NOT_SENT, 0, local);
        RSVP_RetryBindingLater(psb, local);
        return false;
    }
    RSVP_NotifyFrrBindRROInfo2Nbr(psb, local);
    return true;
}

void RSVP_RetryFrrXcRequest(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsPlrInUse(psb)) // the request to switch has carried the binding
        psb->frrInfo->isXcPending = false;
    if (!psb->frrInfo->isXcPending ||
        !InstallBackup(psb, psb->RROFlag == 0 ? RSVP_LSC_FRR_BIND : RSVP_LSC_FRR_UPDATE, local))
        return;
    RSVP_HA_RealBkpUpdateLsp(psb, local);
    RSVP_StartOutbranchOtherPsbbind(psb, local);
}

#define FAILED_FMT "(ErrCode = %u).(" RSVP_LSP_ID_FMT ")."
#define FAILED_ARGS(ret, psb) (ret), RSVP_LSP_ID_ARGS((psb)->leafKey)

static uint32_t CommitBinding(RSVP_PSB_S *psb, RSVP_BYPASS_INFO_S *slot, uint8_t *xcRequest, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TEMP_BIND_INFO_S *bind = psb->tempBind;
    if ((bind->flags & RSVP_BIND_MP_SUPPLIED) == 0 &&
        RSVP_CalcMpLabel(bind->checkResult, psb, slot, local) != RSVP_OK) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_NO_MP_LABEL, 0, "Caclculate Label failed(ErrCode = %u)(" RSVP_LSP_ID_FMT ").",
                      FAILED_ARGS(RSVP_ERR, psb));
        return RSVP_ERR;
    }
    RSVP_TRACE(RSVP_DBG_FRR, "Mp label. (Label = %d)", bind->mergePointLabel);

    if (RSVP_CreateAndInitFrrInfo(&bind->update, local) != RSVP_OK) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_NO_UPDATE_RECORD, 0, "Malloc update bypass failed!");
        return RSVP_NO_MEMORY;
    }
    bind->update->psb = psb;
    if (uint32_t ret = RSVP_FillFrrInfomation(psb, slot, local); ret != RSVP_OK) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_FILL_FAILED, 0, "Fill frr infomation failed" FAILED_FMT, FAILED_ARGS(ret, psb));
        return ret;
    }

    if (RSVP_IsBound(psb))
        RSVP_SendBypassBindingEventLog(psb, RSVP_EVENT_BYPASS_UNBOUND, local);
    const uint32_t ret = RSVP_UpdateFrrInfo(psb, xcRequest, local);
    if (ret != RSVP_OK)
        RSVP_FRR_NOTE(RSVP_FRR_EV_COMMIT_FAILED, 0, "Update frr infomation failed" FAILED_FMT, FAILED_ARGS(ret, psb));
    return ret;
}

uint32_t RSVP_ProcUpdateFrrBinding(RSVP_PSB_S *psb, RSVP_BYPASS_INFO_S *slot, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({slot, local}) || !RSVP_IsInSession(psb) || RSVP_AnyNull({psb->tempBind, psb->frrInfo}))
        return RSVP_ERR;
    uint8_t xcRequest = 0;
    if (uint32_t ret = CommitBinding(psb, slot, &xcRequest, local); ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_FRR, "Proc bind failed" FAILED_FMT, FAILED_ARGS(ret, psb));
        return ret;
    }
    const bool isInstalled = InstallBackup(psb, xcRequest, local);
    RSVP_HA_RealBkpUpdateLsp(psb, local);
    RSVP_SendBypassBindingEventLog(psb, RSVP_EVENT_BYPASS_BOUND, local);
    if (isInstalled)
        RSVP_StartOutbranchOtherPsbbind(psb, local);
    RSVP_StartOutbranchUpgrade(psb->outBranch, local);
    RSVP_ClearLowPriReferAutoBypass(psb, local);
    return RSVP_OK;
}

// A granted request for a named bypass

uint32_t RSVP_IsProcRequestBindAck(const RSVP_BIND_ACK_S *ack, const RSVP_BYPASS_INFO_S *slot, const RSVP_PSB_S *psb,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ack, slot, psb, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:Is Rsvp proc bind ack msg.");
    if (RSVP_Compare_Sessions(&slot->bypassKey, &ack->bypassKey) != 0) {
        RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:Proc bypass attr job,bypass session is not same.");
        return RSVP_ERR;
    }
    const RSVP_BYPASS_TUNNEL_S *bypass = RSVP_FindBypass(ack->bypassKey, local);
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(psb->OutIfIndex, local);
    if (!bypass || !ifEntry) {
        RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:Proc bypass attr job,IfEntry can not find");
        return RSVP_ERR;
    }
    if (RSVP_IsByassAttributeOnInterfaceAllSame(bypass, ifEntry, local) == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Send TEM unbind because the cfg is not same.(lastId = %d)", ack->bindingId);
    return RSVP_ERR;
}

#define ANSWERED_FMT "(dest addr = %d, tunnel id = %d, tunnel ext-id = %d)"

static bool IsGrantUsable(RSVP_PSB_S *psb, const RSVP_BIND_ACK_S *ack, const RSVP_BYPASS_INFO_S *slot,
                          RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SESSION_KEY_S &key = ack->bypassKey;
    const RSVP_BYPASS_TUNNEL_S *bypass = RSVP_FindBypass(key, local);
    if (RSVP_IsProcRequestBindAck(ack, slot, psb, local) != RSVP_OK) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_ANSWER_DIFFERS, key.tunnelId, "Rsp bypass info diffrent with local, discard it!");
        if (!bypass)
            RSVP_FRR_NOTE(RSVP_FRR_EV_ANSWER_NO_BYPASS, key.tunnelId,
                          "Bypass not exist while proc tem request rsp" ANSWERED_FMT, RSVP_SESSION_ARGS(key));
        return false;
    }
    if (bypass->state != RSVP_BYPASS_UP) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_ANSWER_BYPASS_DOWN, key.tunnelId,
                      "Bypass state err while proc tem request rsp(state = 0x%x)" ANSWERED_FMT, bypass->state,
                      RSVP_SESSION_ARGS(key));
        return false;
    }
    return true;
}

// RSVP_OK also when the old binding stays because it is as good.
static uint32_t TakeGrant(RSVP_PSB_S *psb, const RSVP_BIND_ACK_S *ack, RSVP_BYPASS_INFO_S *slot,
                          RSVP_LOCAL_DATA_S *local)
{
    RSVP_TEMP_BIND_INFO_S *bind = psb->tempBind;
    if (!IsGrantUsable(psb, ack, slot, local))
        return RSVP_ERR;
    if (RSVP_CompareBypassAttrWithBinded(slot->protectType, psb, local) != 1) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_ANSWER_NOT_BETTER, ack->bypassKey.tunnelId,
                      "New bypass is not better than binded, clear binded one.");
        RSVP_ClearBypassInfo(slot, local);
        RSVP_DeleteUpdateFrrInfo(bind, local);
        return RSVP_OK;
    }
    RSVP_FillSpecifyBypass(slot, psb, local);
    if ((bind->flags & RSVP_BIND_MP_SUPPLIED) == 0 && RSVP_CalcBindAddr(bind->checkResult, psb, local) != RSVP_OK) {
        RSVP_FRR_NOTE(RSVP_FRR_EV_ANSWER_NO_MP, ack->bypassKey.tunnelId, "Caclculate lsr id failed!");
        return RSVP_ERR;
    }
    RSVP_TRACE(RSVP_DBG_FRR, "MP Lsr id. (ExcludeAddress = 0x%x, MpLsrid = 0x%x)", bind->excludedRouter,
               bind->mergePoint);
    return RSVP_ProcUpdateFrrBinding(psb, slot, local);
}

static void GiveUpGrant(RSVP_PSB_S *psb, RSVP_BYPASS_INFO_S *slot, RSVP_LOCAL_DATA_S *local)
{
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_ANSWER_FAILED, slot->bypassKey.tunnelId, local);
    RSVP_ClearBypassInfo(slot, local);
    RSVP_DeleteUpdateFrrInfo(psb->tempBind, local);
    RSVP_RetryBindingLater(psb, local);
    if ((psb->outBranch->ucFrrState & RSVP_OUTBRANCH_FRR_UPGRADING) != 0) {
        RSVP_StopAllSubLspFrrUpgrade(psb->outBranch, local);
        RSVP_StartOutbranchUpgrade(psb->outBranch, local);
        if ((psb->outBranch->ucFrrState & RSVP_OUTBRANCH_FRR_UPGRADING) != 0) // the upgrade that was waiting
            return;
    }
    RSVP_EndBindAttempt(psb, local);
}

void RSVP_ProcBypassBindResponse(RSVP_PSB_S *psb, const RSVP_BIND_ACK_S *ack, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, ack, local}) || RSVP_AnyNull({psb->outBranch}))
        return;
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_ANSWER, ack->bypassKey.tunnelId, local);
    RSVP_BYPASS_INFO_S *slot = RSVP_GetBypassInfoByBindingId(psb, ack->bindingId, local);
    if (!slot) {
        RSVP_FRR_COUNT(overdueAnswer, "Discard overdue bind message!(lastId = %d)", ack->bindingId);
        RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_ANSWER_OVERDUE, ack->bypassKey.tunnelId, local);
        return;
    }
    if (TakeGrant(psb, ack, slot, local) != RSVP_OK) {
        GiveUpGrant(psb, slot, local);
        return;
    }
    if (RSVP_IsAttemptWaiting(psb)) // the out-branch has begun its next upgrade
        return;

    if (!psb->tempBind || !RSVP_CheckIfNeedCreateAutoBypass(psb, local)) {
        RSVP_ClearInvalidPriReferAutoBypass(psb, local);
    } else if (!psb->tempBind->checkResult) { // path computation has been switched on since the selection
        RSVP_RetryBindingLater(psb, local);
    } else {
        RSVP_TRACE(RSVP_DBG_FRR, "Create auto bypass.");
        if (RSVP_ProcAutoFrrUpgrade(psb, local) == RSVP_OK)
            return;
    }
    RSVP_EndBindAttempt(psb, local);
}

// Any answer

static void EndRefusedAttempt(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if ((psb->outBranch->ucFrrState & RSVP_OUTBRANCH_FRR_UPGRADING) != 0)
        RSVP_StopAllSubLspFrrUpgrade(psb->outBranch, local);
    RSVP_EndBindAttempt(psb, local);
}

static void TakeRefusal(RSVP_PSB_S *psb, const RSVP_BIND_ACK_S *ack, RSVP_BYPASS_INFO_S *slot, RSVP_LOCAL_DATA_S *local)
{
    RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_ANSWER_REFUSAL, slot->bypassKey.tunnelId, local);
    RSVP_ClearBypassInfo(slot, local);
    if (ack->returnCode == RSVP_BIND_AUTO_LIMIT) {
        RSVP_TRACE(RSVP_DBG_FRR, "Auto bypass reach max limit.");
        local->bypass.isAutoLimitReached = 1;
    } else {
        RSVP_RetryBindingLater(psb, local);
    }
    if (ack->returnCode == RSVP_BIND_AUTO_FAILED) {
        RSVP_ProcAutoBypassCreateResponse(psb, ack, local);
        return;
    }
    RSVP_FRR_COUNT(bindRefused, "Request bind failed! (return code = %d)", ack->returnCode);
    EndRefusedAttempt(psb, local);
}

void RSVP_ProcRequestBindAck(const RSVP_BIND_ACK_S *ack, uint32_t leafDest, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ack, local}))
        return;
    RSVP_TRACE(RSVP_DBG_FRR, "Rsvp proc bind ack msg.");
    RSVP_S2L_LEAF_KEY_S key{};
    RSVP_TransSessionAndSenderTemplateToLspKey(&key, &ack->session, &ack->sender, local);
    key.subLsp = RSVP_SubLspKey(ack->sender, leafDest);
    RSVP_PSB_S *psb = nullptr;
    if (RSVP_GetValidPrimaryLspforBindRsp(&key, &psb, local) != RSVP_OK) {
        RSVP_CountUp(local->bypass.count.invalidAnswer);
        if (!psb)
            return;
        // The LSP has been switched meanwhile, and keeps the binding that it has.
        if (RSVP_BYPASS_INFO_S *slot = RSVP_GetBypassInfoByBindingId(psb, ack->bindingId, local))
            RSVP_ClearBypassInfo(slot, local);
        EndRefusedAttempt(psb, local);
        return;
    }
    RSVP_TRACE(RSVP_DBG_FRR, "Exist lsp info while proc frr request ack. (MainSession: 0x%x:%d, MainSenderT: 0x%x:%d.)",
               RSVP_FRR_LSP_ARGS(psb));

    RSVP_BYPASS_INFO_S *slot = RSVP_GetBypassInfoByBindingId(psb, ack->bindingId, local);
    if (!slot) {
        RSVP_FRR_COUNT(overdueAnswer, "BYPASS_ATTR:Discard overdue bind message!(lastId = %d)", ack->bindingId);
        RSVP_AddFrrTraceInfo(psb, RSVP_FRR_EV_ANSWER_NO_SLOT, ack->bindingId, local);
        return;
    }
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Receive TEM rsponse.(ReturnCode = %d)", ack->returnCode);
    if (ack->returnCode != RSVP_BIND_GRANTED)
        TakeRefusal(psb, ack, slot, local);
    else if (slot->bypassKey.destination != 0)
        RSVP_ProcBypassBindResponse(psb, ack, local);
    else
        RSVP_ProcAutoBypassCreateResponse(psb, ack, local);
}
