/*
 * Turns signalling failures into root cause records and passes them on. Each finder first checks
 * that the failure is of a reported kind and that diagnosis is enabled, then builds a record with
 * NewCause, adds loop hops or a code, and hands it to LogAndDeliver, LogAndSend or
 * RSVP_DeliverRootCause. Delivery happens on the master only and goes either to the local tunnel
 * manager or, encoded, to the exchange. Hops in a record are heap memory that its holder releases
 * with RSVP_FreeRootCause.
 */
#include "basic/distributed/rsvp_bas_dix_cause.h"

#include <algorithm>
#include <iterator>

#include "basic/capture/rsvp_bas_pktcap_log.h"
#include "basic/distributed/rsvp_bas_dix_encode.h"
#include "basic/distributed/rsvp_bas_dix_loop.h"
#include "basic/distributed/rsvp_bas_dix_send.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/config/rsvp_cor_cfg.h"
#include "include/rsvp_error_spec.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_packet.h"

static constexpr RSVP_SOURCE_S kSource{1143, "rsvp_bas_dix_cause"};

// To whom it applies

static bool IsDiagnosable(uint8_t cType, uint8_t flags)
{
    // Point-to-multipoint and GMPLS sessions are left out of diagnosis.
    return cType != RSVP_SESSION_P2MP && (flags & RSVP_SESSION_GMPLS) == 0;
}

uint32_t RSVP_IsSupportOrluDiag(const RSVP_SESSION_KEY_S *session, const RSVP_PSB_S *psb,
                                const RSVP_PSB_NBR_NODE_S *node, const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *)
{
    // With nothing to judge by, the answer is 0. Otherwise null arguments are skipped and every
    // one given must pass: a suitable PSB together with a node that lacks the main role still
    // yields 0.
    if (!session && !psb && !node && !key) {
        RSVP_ReportNull(__FILE__, __LINE__);
        return 0;
    }
    return (!session || IsDiagnosable(session->cType, session->flags)) &&
           (!psb || IsDiagnosable(psb->leafKey.cType, psb->leafKey.flags)) &&
           (!key || IsDiagnosable(key->cType, key->flags)) && (!node || (node->FrrRole & RSVP_ROLE_MAIN) != 0);
}

// Two switches have to agree: the ability recorded in the PSB and the command on this router.
static bool IsAble(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return (psb->OrluAbility & RSVP_ORLU_ABLE) != 0 && RSVP_ORLU_CmdIsOpen(local) == 1;
}

bool RSVP_HasBothNbrNodes(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_GetPsbMainUpStreamNbrNode(psb, local) && RSVP_GetPsbMainDownStreamNbrNode(psb, local);
}

// Delivery

void RSVP_FreeRootCause(RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local)
{
    // Resetting the count along with the hops keeps the record from announcing hops that are gone.
    RSVP_Free(&cause->hops, local);
    cause->hopCount = 0;
}

uint32_t RSVP_DeliverRootCause(const RSVP_ROOT_CAUSE_S *cause, bool isIngress, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cause, local}))
        return RSVP_ERR;
    // Returns success without doing anything, so callers do not take a router that is not master
    // for a failure.
    if (!RSVP_IsMaster(local))
        return RSVP_OK;
    if (isIngress)
        return RSVP_ReportRootCause(cause, local);
    uint8_t *record = nullptr;
    uint32_t length = 0;
    // The encoder allocates the record; this function owns it and frees it after the send.
    if (RSVP_EncRootCauseForDixMsg(cause, &record, &length, local) != RSVP_OK)
        return RSVP_ERR;
    const RSVP_DIX_PEER_KEY_S ingress{cause->key.tunnelExtId, cause->key.tunnelExtId};
    RSVP_SendDiagInfoToPeer(&ingress, &cause->key, record, length, local);
    RSVP_Free(&record, local);
    return RSVP_OK;
}

// Stamps the cause with this router's LSR ID and the current time. Hops and flap mark keep their
// initial values until the caller sets them.
static RSVP_ROOT_CAUSE_S NewCause(uint32_t kind, uint32_t address, const RSVP_S2L_LEAF_KEY_S &key,
                                  const RSVP_LOCAL_DATA_S *local)
{
    RSVP_ROOT_CAUSE_S cause{.kind = kind, .lsrId = local->LsrId, .address = address, .key = key};
    ZIB_GMT_SystimeGet(&cause.time);
    return cause;
}

static uint32_t LogAndDeliver(const RSVP_ROOT_CAUSE_S &cause, bool isIngress, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_IsMaster(local))
        return RSVP_OK;
    // Logged before delivery, so the entry exists even when the cause cannot be handed over.
    RSVP_RecordOrluLog(&cause, local);
    return RSVP_DeliverRootCause(&cause, isIngress, local);
}

static bool IsOwnLsp(const RSVP_S2L_LEAF_KEY_S &key, const RSVP_LOCAL_DATA_S *local)
{
    return key.tunnelExtId == local->LsrId;
}

// For a cause that only another router's message tells of. One that names this router as its ingress is forged: it is
// logged, and neither the tunnel manager nor the exchange is bothered.
static uint32_t LogAndSend(const RSVP_ROOT_CAUSE_S &cause, RSVP_LOCAL_DATA_S *local)
{
    if (!IsOwnLsp(cause.key, local))
        return LogAndDeliver(cause, false, local);
    RSVP_RecordOrluLog(&cause, local);
    return RSVP_OK;
}

// Routing loops

static bool AddLoop(const RSVP_RRO_INFO_S *rro, const RSVP_DECODE_CTX_S *ctx, RSVP_ROOT_CAUSE_S *cause,
                    RSVP_LOCAL_DATA_S *local)
{
    // On success the hops belong to the cause and the caller must free them. On failure they are
    // released here, and both callers then give up the report but return RSVP_OK.
    cause->hops = RSVP_NewArray<uint32_t>(RSVP_MEM_LOG, RSVP_LOOP_PATH_MAX, local);
    if (cause->hops && RSVP_GetPartialLoopPathFromRRO(rro, ctx->loopHopIndex, cause->hops, RSVP_LOOP_PATH_MAX,
                                                      &cause->hopCount, local) == RSVP_OK)
        return true;
    RSVP_FreeRootCause(cause, local);
    return false;
}

uint32_t RSVP_SendRoutLoopToIngressForPath(const RSVP_COMM_MSG_S *msg, const RSVP_DECODE_CTX_S *ctx,
                                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, ctx, local}))
        return RSVP_ERR;
    if (ctx->errorValue != RSVP_ROUTING_LOOP || msg->head.msgType != RSVP_MSG_PATH || RSVP_ORLU_CmdIsOpen(local) != 1)
        return RSVP_OK;
    const RSVP_PATH_PART_S &path = msg->path;
    if ((path.orluAbility & RSVP_ORLU_ABLE) == 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "ingress not enable orlu, don't send root case");
        return RSVP_OK;
    }
    // By now the loop is certain and should be reported, so a missing record route is an error
    // rather than a case that does not apply.
    if (RSVP_AnyNull({path.rro}))
        return RSVP_ERR;
    RSVP_S2L_LEAF_KEY_S key{};
    // The Path may not have a PSB yet, so the key is built from the message, using the first entry
    // of its S2L list.
    RSVP_GetS2LLeafKeyFromPathMsg(msg, RSVP_ListFirst(path.s2lList), &key, local);
    RSVP_ROOT_CAUSE_S cause = NewCause(RSVP_CAUSE_PATH_LOOP, ctx->loopAddress, key, local);
    if (!AddLoop(path.rro, ctx, &cause, local))
        return RSVP_OK;
    const RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&key, local);
    // Without a PSB the LSP is new here and the mark stays false. It is set when main neighbour
    // nodes exist both upstream and downstream, that is, when the LSP had already been passing
    // through.
    cause.isFlap = psb && RSVP_HasBothNbrNodes(psb, local);
    const uint32_t ret = LogAndSend(cause, local);
    // Freed whatever the delivery returned; the result is kept in ret for that reason.
    RSVP_FreeRootCause(&cause, local);
    return ret;
}

uint32_t RSVP_SendRoutLoopToIngressForRESV(const RSVP_PSB_S *psb, const RSVP_DECODE_CTX_S *ctx,
                                           const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, ctx, rro, local}))
        return RSVP_ERR;
    if (ctx->errorValue != RSVP_ROUTING_LOOP)
        return RSVP_OK;
    if ((psb->OrluAbility & RSVP_ORLU_ABLE) == 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "ingress not enable orlu, don't send root case");
        return RSVP_OK;
    }
    if (RSVP_ORLU_CmdIsOpen(local) != 1)
        return RSVP_OK;
    RSVP_ROOT_CAUSE_S cause = NewCause(RSVP_CAUSE_RESV_LOOP, ctx->loopAddress, psb->leafKey, local);
    if (!AddLoop(rro, ctx, &cause, local))
        return RSVP_OK;
    cause.isFlap = RSVP_HasBothNbrNodes(psb, local);
    // The PSB is at hand here, so unlike the Path case this router may itself be the ingress and
    // report locally.
    const uint32_t ret = LogAndDeliver(cause, RSVP_IsIngress(psb), local);
    RSVP_FreeRootCause(&cause, local);
    return ret;
}

// Other failures

uint32_t RSVP_TrySendAuthFailCauseToIngress(const RSVP_PKT_INFO_S *pkt, const RSVP_MSG_PART_S *part,
                                            const RSVP_NBR_KEY_S *sender, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, part, sender, local}))
        return RSVP_ERR;
    // Only Path messages qualify, and the ability is read from the message itself, as no PSB is
    // consulted here.
    if (pkt->ucMsgType != RSVP_MSG_PATH || (part->orluAbility & RSVP_ORLU_ABLE) == 0 || RSVP_ORLU_CmdIsOpen(local) != 1)
        return RSVP_OK;
    const RSVP_SESSION_KEY_S &session = part->session;
    // Built from the session alone: the extended tunnel ID serves as sender too, and members not
    // named here are value-initialised.
    const RSVP_S2L_LEAF_KEY_S key{
        .cType = session.cType,
        .tunnelId = session.tunnelId,
        .destination = session.destination,
        .sender = session.tunnelExtId,
        .tunnelExtId = session.tunnelExtId,
    };
    RSVP_ROOT_CAUSE_S cause = NewCause(RSVP_CAUSE_AUTH, sender->nbrAddr, key, local);
    // The cause has a single address field, which holds the neighbour, so the local address of
    // that adjacency travels in extraCode. For a missing route the same field carries the failure
    // code.
    cause.extraCode = sender->localAddr;
    return LogAndSend(cause, local);
}

uint32_t RSVP_TrySendQueryCspfRouteFailToIngress(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                                 uint32_t failure, uint32_t address, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kReported[] = {10, 11, 12, 13, 51, 54};
    if (RSVP_AnyNull({psb, upNode, local}))
        return RSVP_ERR;
    // Failure 11, for example, goes on to the other checks, while 14 ends here with RSVP_OK. The
    // upstream node must also have the main role.
    if (std::find(std::begin(kReported), std::end(kReported), failure) == std::end(kReported) || !IsAble(psb, local) ||
        RSVP_IsSupportOrluDiag(nullptr, psb, upNode, nullptr, local) == 0)
        return RSVP_OK;
    RSVP_ROOT_CAUSE_S cause = NewCause(RSVP_CAUSE_NO_ROUTE, address, psb->leafKey, local);
    cause.extraCode = failure;
    return LogAndDeliver(cause, IsOwnLsp(psb->leafKey, local), local);
}

uint32_t RSVP_IsNeedSendDixMsgForDownreason(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    // A null argument gives 0, not RSVP_ERR, because callers read the result as yes or no.
    if (RSVP_AnyNull({psb, local}) || !IsAble(psb, local) ||
        RSVP_IsSupportOrluDiag(nullptr, psb, nullptr, nullptr, local) == 0)
        return 0;
    switch (psb->downReason.code) {
    case 0x05000006:
    case 0x0500000D:
    case 0x0500000E:
    case 0x05000013:
    case 0x05010007:
    case 0x05020004:
    case 0x05050002:
    case 0x05050003:
    case 0x05080007:
    case 0x05080009:
        return 1;
    case 0x05010009:
        // This code alone depends on the PSB: it is reported only while the RSVP_ORLU_DIAGNOSING
        // bit is set.
        return (psb->OrluAbility & RSVP_ORLU_DIAGNOSING) != 0;
    default:
        return 0;
    }
}

void RSVP_RecordOrluLogDownReason(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    // A subset of the codes that RSVP_IsNeedSendDixMsgForDownreason accepts: 0x05020004 is both
    // logged and sent, 0x05000006 is sent without a log entry from here.
    static constexpr uint32_t kLogged[] = {0x05020004, 0x05050002, 0x05050003, 0x05080007, 0x05080009};
    if (RSVP_AnyNull({psb, local}))
        return;
    const RSVP_DOWN_REASON_S &reason = psb->downReason;
    // Stricter than IsDiagnosable, which merely rules out point-to-multipoint: here the session
    // type has to be RSVP_SESSION_P2P.
    if (psb->leafKey.cType != RSVP_SESSION_P2P || (psb->leafKey.flags & RSVP_SESSION_GMPLS) != 0 ||
        std::find(std::begin(kLogged), std::end(kLogged), reason.code) == std::end(kLogged))
        return;
    // Names the router recorded in the down reason, whereas NewCause would put in this router's
    // own ID.
    RSVP_ROOT_CAUSE_S cause{.kind = reason.code, .lsrId = reason.lsrId, .address = reason.ifAddr, .key = psb->leafKey};
    cause.isFlap = RSVP_HasBothNbrNodes(psb, local);
    RSVP_RecordOrluLog(&cause, local);
}

uint32_t RSVP_SendDixRootCauseForDownReason(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (!RSVP_IsMaster(local))
        return RSVP_OK;
    if (RSVP_IsNeedSendDixMsgForDownreason(psb, local) == 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "No need to send down reason root cause: ");
        return RSVP_OK;
    }
    RSVP_ROOT_CAUSE_S cause = NewCause(psb->downReason.code, psb->downReason.ifAddr, psb->leafKey, local);
    cause.isFlap = RSVP_HasBothNbrNodes(psb, local);
    // Applies its own list of codes, so it may log nothing while the delivery below still takes
    // place.
    RSVP_RecordOrluLogDownReason(psb, local);
    return RSVP_DeliverRootCause(&cause, IsOwnLsp(psb->leafKey, local), local);
}

uint32_t RSVP_FillRootCauseForDiagRroMsg(RSVP_ROOT_CAUSE_S *cause, const Systime *time,
                                         const RSVP_DIAG_LSP_STATE_S *lsp, const uint32_t *hops, uint32_t hopCount,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cause, time, lsp, hops, local}))
        return RSVP_ERR;
    const RSVP_ORLU_INFO_S *orlu = local->distributed.orlu;
    // The adapter and modify types come from the diagnosis block, so no cause can be filled
    // without it. An empty hop list is refused as well.
    if (!orlu || hopCount == 0)
        return RSVP_ERR;
    auto *copy = RSVP_NewArray<uint32_t>(RSVP_MEM_LOG, hopCount, local);
    if (RSVP_AnyNull({copy}))
        return RSVP_ERR;
    // The cause gets its own copy, so the caller's array may go away; RSVP_FreeRootCause releases
    // the copy. The assignment below replaces the whole struct, so the key has to be filled in
    // after this call, and hops held before it would be lost.
    std::copy_n(hops, hopCount, copy);
    *cause = {
        .kind = RSVP_CAUSE_CREATE_TIMEOUT,
        .adapterType = orlu->adapterType,
        .modifyType = orlu->modifyType,
        .lsrId = lsp->lsrId,
        .time = *time,
        .hops = copy,
        .hopCount = hopCount,
        .lspState = *lsp,
    };
    return RSVP_OK;
}
