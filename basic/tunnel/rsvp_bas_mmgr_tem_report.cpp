// The senders of reports and requests to the tunnel manager. Each takes a record of the PSB or the message in hand and
// queues it on the channel of rsvp_bas_mmgr_tem; the bytes are written when the channel packs it. What is refused is
// counted and not tried again: the smoothing after the next registration tells it.
#include "basic/tunnel/rsvp_bas_mmgr_tem_report.h"

#include <cstring>

#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_branch.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_route.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_bind.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_diag.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_event.h"
#include "basic/tunnel/rsvp_bas_mmgr_tem.h"
#include "basic/tunnel/rsvp_bas_tem.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/resv/rsvp_cor_resv_mtu.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_error_spec.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_if.h"
#include "scheduler/rsvp_bas_dbg_perf.h"

static constexpr RSVP_SOURCE_S kSource{1036, "rsvp_bas_mmgr_tem_report"};

static constexpr RSVP_TEM_SENDER_S Report(uint16_t tlvType, const char *failure,
                                          uint32_t RSVP_TEM_SEND_FAIL_S::*counter)
{
    return {RSVP_PeerOp(RSVP_TEM_REPORT, tlvType), RSVP_TEM_KEY_REPORT, RSVP_TEM_SEND_DATA, failure, counter};
}
static constexpr RSVP_TEM_SENDER_S Binding(uint8_t msgType, uint16_t tlvType, const char *failure,
                                           uint32_t RSVP_TEM_SEND_FAIL_S::*counter)
{
    return {RSVP_PeerOp(msgType, tlvType), RSVP_TEM_KEY_BINDING, RSVP_TEM_SEND_DATA, failure, counter};
}

// clang-format off
using FAIL = RSVP_TEM_SEND_FAIL_S;
static constexpr auto kPath          = Report(TLV_TEM_RSVPI_PATH_REPORT,     "Send tem path msg fail",       &FAIL::path);
static constexpr auto kResv          = Report(TLV_TEM_RSVPI_RESV_REPORT,     "Send tem resv msg fail",       &FAIL::resv);
static constexpr auto kConfirm       = Report(TLV_TEM_RSVPI_CONNECT_CONFIRM, "Send tem connconf event fail", &FAIL::connectConfirm);
static constexpr auto kPathErrByPsb  = Report(TLV_TEM_RSVPI_PATHERR_REPORT,  "Send tem patherr msg fail",    &FAIL::pathErrByPsb);
static constexpr auto kPathErrByPath = Report(TLV_TEM_RSVPI_PATHERR_REPORT,  "Send tem patherr msg fail",    &FAIL::pathErrByPath);
static constexpr auto kResvTear      = Report(TLV_TEM_RSVPI_RESVTEAR_REPORT, "Send tem resv tear fail",      &FAIL::tear);
static constexpr auto kPathTear      = Report(TLV_TEM_RSVPI_PATHTEAR_REPORT, "Send tem path tear fail",      &FAIL::tear);
static constexpr auto kResvErr       = Report(TLV_TEM_RSVPI_RESVERR_REPORT,  "Send tem resverr msg fail",    &FAIL::resvErr);
static constexpr auto kNotify        = Report(TLV_TEM_RSVPI_NOTIFY_REPORT,   "Send tem notify msg fail",     nullptr);

static constexpr auto kBindAuto     = Binding(RSVP_TEM_FRR_BIND,   TLV_TEM_RSVPI_BIND_AUTO,     "Send tem frr bind fail",         &FAIL::bind);
static constexpr auto kBindExisting = Binding(RSVP_TEM_FRR_BIND,   TLV_TEM_RSVPI_BIND_EXISTING, "Send tem frr bind fail",         &FAIL::bind);
static constexpr auto kUnbind       = Binding(RSVP_TEM_FRR_UNBIND, TLV_TEM_RSVPI_UNBIND,        "Send tem frr Unbind fail",       &FAIL::unbindOrState);
static constexpr auto kFrrState     = Binding(RSVP_TEM_FRR_STATE,  TLV_TEM_RSVPI_FRR_STATE,     "Send tem frr state change fail", &FAIL::unbindOrState);
// clang-format on
static constexpr RSVP_TEM_SENDER_S kDiagnosis{RSVP_PeerOp(RSVP_TEM_DIAG_REPORT, TLV_TEM_RSVPI_DIAG_REPORT),
                                              RSVP_TEM_KEY_REPORT, RSVP_TEM_SEND_DATA,
                                              "Send tem diagnose report msg fail"};

// Path and Resv reports

void RSVP_MmgrFreeSignalInfoInnerMem(RSVP_TEM_SIGNAL_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}))
        return;
    RSVP_FreeRroInfo(&info->pathRro);
    RSVP_FreeRroInfo(&info->resvRro);
}

void RSVP_FillGmplsInfoForTem(RSVP_TEM_SIGNAL_INFO_S *info, const RSVP_PSB_S *psb, uint32_t reportKind,
                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, psb, local}) || RSVP_AnyNull({psb->lsp}))
        return;
    const RSVP_LSP_NODE_S *lsp = psb->lsp;
    bool isPath = reportKind == RSVP_MSG_PATH;
    if (lsp->gmpls && RSVP_HasObject(isPath ? lsp->pathObjects : lsp->resvObjects, RSVP_HAS_ADMIN_STATUS)) {
        info->gmplsAdminStatus = isPath ? lsp->gmpls->pathAdminStatus : lsp->gmpls->resvAdminStatus;
        RSVP_MarkPresent(info, RSVP_HAS_ADMIN_STATUS);
    }
    if (!isPath)
        return;

    info->labelRequest = lsp->labelRequest;
    RSVP_MarkPresent(info, RSVP_HAS_LABEL_REQUEST);
    if (lsp->protection && RSVP_HasObject(lsp->pathObjects, RSVP_HAS_PROTECTION)) {
        info->protection = *lsp->protection;
        RSVP_MarkPresent(info, RSVP_HAS_PROTECTION);
    }
    const RSVP_IN_BRANCH_KEY_S branchKey{psb->InIfIndex, psb->pathHop.tlvAddress};
    const RSVP_IN_BRANCH_S *inBranch = psb->inBranch ? psb->inBranch : RSVP_GetInBranch(lsp, &branchKey, local);
    if (!RSVP_AnyNull({inBranch}))
        info->upstreamLabel = inBranch->LabelFromUpstream;
}

static uint32_t OutgoingAddress(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_IsGmpls(psb))
        return psb->OutIfAddr;
    const RSVP_IFENTRY_S *teLink = RSVP_FindIfEntry(psb->OutIfIndex, local); // the default entry at the egress
    return RSVP_AnyNull({teLink}) ? 0 : teLink->MainIpAddr;
}

// 'name' is "path" or "resv".
static uint32_t CopyRro(RSVP_TEM_SIGNAL_INFO_S *info, RSVP_RRO_INFO_S **copy, const RSVP_RRO_INFO_S *rro,
                        const char *name, RSVP_LOCAL_DATA_S *local)
{
    if (!rro || rro->count == 0)
        return RSVP_OK;
    if (uint32_t ret = RSVP_CopyRroInfo(copy, rro, local); ret != RSVP_OK) {
        RSVP_MmgrFreeSignalInfoInnerMem(info, local);
        return RSVP_FAIL("Copy %s rro info fail(ErrCode = %u).", name, ret);
    }
    RSVP_MarkPresent(info, RSVP_HAS_RRO);
    return RSVP_OK;
}

uint32_t RSVP_MmgrFillSignalInfoForTem(RSVP_TEM_SIGNAL_INFO_S *info, const RSVP_PSB_S *psb, uint32_t reportKind,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, psb, local}) || RSVP_AnyNull({psb->sessionAttr, psb->lsp}))
        return RSVP_ERR;
    if (reportKind != RSVP_MSG_PATH && reportKind != RSVP_MSG_RESV)
        return RSVP_FAIL("Fill Message error(MsgType = %u).", reportKind);

    *info = {
        .reportKind = static_cast<uint8_t>(reportKind),
        .leafKey = info->leafKey,
        .inIfAddr = psb->InIfAddr,
        .inIfIndex = psb->InIfIndex,
        .outIfAddr = OutgoingAddress(psb, local),
        .outIfIndex = psb->OutIfIndex,
        .inLabel = psb->LabelToUpStream,
        .outLabel = psb->LabelFromDownStream,
        .mask = reportKind == RSVP_MSG_PATH ? psb->pathObjects : psb->resvObjects,
        .classType = psb->lsp->classType,
        .plrOutIfAddr = psb->frrInfo ? psb->frrInfo->plrOutIfAddr : 0,
        .rroFlags = psb->RROFlag,
        .frrInUseFlags = psb->FastRerouteInUseFlag,
        .lspType = psb->lspType,
        .lsrRole = psb->LsrRole,
        .mtu = RSVP_GetResvFinalMtu(psb, local),
        .upTime = psb->upTime,
        .pathCheckLeft = psb->pathCheckLeft,
        .pathCheckRight = psb->pathCheckRight,
        .lspAdminStatus = psb->resvAdminStatus,
        .sessionAttr = {.head = *psb->sessionAttr},
    };
    std::memcpy(info->sessionAttr.name, RSVP_SessionName(psb->sessionAttr), psb->sessionAttr->nameLength);
    RSVP_MarkPresent(info, RSVP_HAS_SESSION_ATTRIBUTE);
    if (RSVP_IsGmpls(psb))
        RSVP_FillGmplsInfoForTem(info, psb, reportKind, local);

    if (CopyRro(info, &info->pathRro, psb->pathRro, "path", local) != RSVP_OK)
        return RSVP_ERR;
    return CopyRro(info, &info->resvRro, psb->resvRro, "resv", local);
}

static uint32_t SendSignalInfo(const RSVP_TEM_SENDER_S &sender, const RSVP_PSB_S *psb, uint32_t msgType,
                               uint32_t reportKind, RSVP_LOCAL_DATA_S *local)
{
    if (msgType != RSVP_TEM_REPORT) {
        RSVP_ASSERT("a report as message type %u", msgType);
        return RSVP_ERR;
    }
    RSVP_TEM_SIGNAL_INFO_S info{.leafKey = psb->leafKey};
    if (uint32_t ret = RSVP_MmgrFillSignalInfoForTem(&info, psb, reportKind, local); ret != RSVP_OK)
        return RSVP_FAIL("Fill signal info for tem fail(ErrCode = %u).", ret);
    uint32_t ret = RSVP_SendTemRecord(sender, info, local);
    if (ret != RSVP_OK)
        RSVP_MmgrFreeSignalInfoInnerMem(&info, local);
    return ret;
}

uint32_t RSVP_ReliableSendTemPathMsg(RSVP_PSB_S *psb, uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "RSVP send tem path msg.");
    return SendSignalInfo(kPath, psb, msgType, RSVP_MSG_PATH, local);
}

uint32_t RSVP_ReliableSendTemResvMsg(RSVP_PSB_S *psb, uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_PerfLogLsp("RSVP send tem resv msg:", psb->leafKey, local);
    return SendSignalInfo(kResv, psb, msgType, RSVP_MSG_RESV, local);
}

// Events

static uint32_t SendEvent(const RSVP_TEM_SENDER_S &sender, const RSVP_TEM_LSP_EVENT_S &event, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_SendTemRecord(sender, event, local);
}

uint32_t RSVP_ReliableSendTemConnConfEvent(const RSVP_PSB_S *psb, uint32_t value, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP send tem connect confirm.");
    return SendEvent(kConfirm, {.leafKey = psb->leafKey, .confirmValue = value}, local);
}

uint32_t RSVP_ReliableSendTemPathErrMsgByPsb(const RSVP_PSB_S *psb, const RSVP_ERROR_SPEC_S *error,
                                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, error, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATHERR, "RSVP send tem patherr msg.");
    const RSVP_TEM_LSP_EVENT_S event{
        .leafKey = psb->leafKey, .error = *error, .downReason = psb->downReason, .suggestedLabel = psb->suggestedLabel};
    return SendEvent(kPathErrByPsb, event, local);
}

uint32_t RSVP_ReliableSendTemPathErrMsgByPathMsg(const RSVP_COMM_MSG_S *path, const RSVP_S2L_DESC_NODE_S *refused,
                                                 const RSVP_COMM_MSG_S *pathErr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({path, pathErr, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATHERR, "RSVP send tem patherr msg.");
    RSVP_TEM_LSP_EVENT_S event{
        .error = pathErr->pathErr.errorSpec, .downReason = pathErr->pathErr.downReason, .suggestedLabel = RSVP_NONE};
    RSVP_FillS2lLspKeyForTem(path, refused, &event.leafKey, local);
    return SendEvent(kPathErrByPath, event, local);
}

static uint32_t DownReasonOf(uint32_t lastError)
{
    switch (lastError) {
    case RSVP_LASTERR_INGRESS_LSP_TIME_OUT:
    case RSVP_LASTERR_RESV_TIME_OUT:
        return RSVP_TUNNEL_DOWN_TIMEOUT;
    case RSVP_LASTERR_PREEMPT:
        return RSVP_TUNNEL_DOWN_PREEMPTED;
    case RSVP_LASTERR_FRR_INUSE_UNBIND:
        return RSVP_TUNNEL_DOWN_BYPASS_LOST;
    default:
        return RSVP_TUNNEL_DOWN_OTHER;
    }
}

void RSVP_GetTunnelDownReason(uint32_t *reason, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({reason, psb, local}))
        return;
    *reason = RSVP_TUNNEL_DOWN_OTHER;
    const RSVP_LASTERR_NODE_S *last = local->maintain.lastErrNode;
    if (!last)
        return;
    const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
    if (psb->isNbrLost == 1)
        *reason = RSVP_TUNNEL_DOWN_NBR_LOST;
    else if (last->sender == key.sender && last->destination == key.destination && last->tunnelId == key.tunnelId &&
             last->lspId == key.lspId)
        *reason = DownReasonOf(local->maintain.lastErrId);
}

uint32_t RSVP_ReliableSendTemResvTearMsg(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_RESVTEAR, "RSVP send tem resvtear msg.");
    RSVP_PerfLogLsp("RSVP send tem resvtear msg:", psb->leafKey, local);
    uint32_t reason;
    RSVP_GetTunnelDownReason(&reason, psb, local);
    RSVP_TRACE(RSVP_DBG_ERROR,
               "Send TEM Resv Tear event down reason: \r\n LsrId: 0x%x, IfIpAddr: 0x%x, DownReason: 0x%x.",
               psb->downReason.lsrId, psb->downReason.ifAddr, psb->downReason.code);
    const RSVP_ERROR_SPEC_S error{.code = RSVP_ERR_SYSTEM, .value = static_cast<uint16_t>(reason)};
    return SendEvent(kResvTear, {.leafKey = psb->leafKey, .error = error, .downReason = psb->downReason}, local);
}

uint32_t RSVP_ReliableSendTemPathTearMsg(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATHTEAR, "RSVP send tem pathtear msg.");
    return SendEvent(kPathTear, {.leafKey = psb->leafKey}, local);
}

uint32_t RSVP_ReliableSendTemResvErrMsg(const RSVP_PSB_S *psb, const RSVP_ERROR_SPEC_S *error, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, error, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_RESVERR, "RSVP send tem resverr msg.");
    return SendEvent(kResvErr, {.leafKey = psb->leafKey, .error = *error}, local);
}

uint32_t RSVP_ReliableSendTemNotifyMsg(const RSVP_COMM_MSG_S *notify, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({notify, psb, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "rsvp send notify msg to tem.");
    const RSVP_TEM_LSP_EVENT_S event{.leafKey = psb->leafKey,
                                     .error = notify->notify.errorSpec,
                                     .hasAdminStatus = RSVP_IsPresent(notify, RSVP_HAS_ADMIN_STATUS),
                                     .adminStatus = notify->notify.adminStatus};
    return SendEvent(kNotify, event, local);
}

uint32_t RSVP_SendTemNotifyReroute(const RSVP_PSB_S *psb, uint32_t errorNode, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint16_t kTeLinkDown = 33000;
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "TE-Link down rsvp send notify msg to tem.");
    const RSVP_ERROR_SPEC_S error{.node = errorNode, .code = RSVP_ERR_REROUTE, .value = kTeLinkDown};
    return SendEvent(kNotify, {.leafKey = psb->leafKey, .error = error, .hasAdminStatus = true}, local);
}

// Facility backup

uint32_t RSVP_ReliableSendTemBindEvent(RSVP_PSB_S *psb, uint32_t bindingId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->tempBind}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:RSVP send tem bind msg.");
    const RSVP_BYPASS_INFO_S *slot = RSVP_GetBypassInfoByBindingId(psb, bindingId, local);
    if (RSVP_AnyNull({slot}))
        return RSVP_ERR;
    return RSVP_SendTemRecord(slot->bypassKey.destination != 0 ? kBindExisting : kBindAuto,
                              RSVP_TEM_BIND_S{bindingId, psb->leafKey}, local);
}

// The master has told the tunnel manager already.
static bool IsLeftToMaster(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsSlave(local))
        RSVP_TRACE(RSVP_DBG_FRR, "Slave, Do not send unbind!");
    return RSVP_IsSlave(local);
}

uint32_t RSVP_ReliableSendTemUnBindEvent(uint32_t bindingId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    return IsLeftToMaster(local) ? RSVP_OK : RSVP_SendTemRecord(kUnbind, bindingId, local);
}

uint32_t RSVP_ReliableSendTemFrrStateChangeEvent(uint32_t bindingId, uint32_t state, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    return IsLeftToMaster(local) ? RSVP_OK
                                 : RSVP_SendTemRecord(kFrrState, RSVP_TEM_FRR_STATE_S{bindingId, state}, local);
}

// Diagnosis

uint32_t RSVP_ReliableSendTemDiagReportMsg(const RSVP_TEM_DIAG_REPORT_S *report, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({report, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "rsvp send diagnose report msg to tem.");
    RSVP_TEM_DIAG_REPORT_S copy;
    if (RSVP_MmgrFillDiagReportForMem(&copy, report, local) != RSVP_OK)
        return RSVP_ERR;
    uint32_t ret = RSVP_SendTemRecord(kDiagnosis, copy, local);
    if (ret != RSVP_OK)
        RSVP_MmgrFreeDiagReportInnerMem(&copy, local);
    return ret;
}
