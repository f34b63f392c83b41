// Notify events of the label switching controller (LSC), by their first TLV: failed cross-connects and exceeded token
// budgets, which end the LSPs that they name; requests to trace dropped packets; and gaps in the numbers of our
// requests, after which everything is stated anew.
#include "scheduler/rsvp_sch_lsci_notify.h"

#include "basic/label/rsvp_bas_mmgr_lsc.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_reason.h"
#include "core/backup/rsvp_cor_ha_rbackup.h"
#include "core/capture/rsvp_cor_trksrc_request.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/path/rsvp_cor_perr.h"
#include "core/resv/rsvp_cor_rtear.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth_lsc.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_error_spec.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_trans.h"
#include "include/rsvp_walk.h"
#include "platform/channel.h"
#include "scheduler/rsvp_bas_timer.h"

static constexpr RSVP_SOURCE_S kSource{1104, "rsvp_sch_lsci_notify"};

// Events that name LSPs

static RSVP_LSP_NODE_S *FindLsp(const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    RSVP_SESSION_KEY_S sessionKey = RSVP_SessionOfLeafKey(key);
    RSVP_SESSIONENTRY_S *session = RSVP_GetSessionEntry(&sessionKey, local);
    // The result is null both without a session and without the LSP in it; the two traces below
    // tell which it was.
    RSVP_LSP_NODE_S *lsp = session ? RSVP_GetLspNode(session, key.lspId, local) : nullptr;
    if (!session)
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Can not find session entry(dest addr = 0x%x, tunnel id = %u, tunnel ext-id = 0x%x)!\r\n",
                   key.destination, key.tunnelId, key.tunnelExtId);
    else if (!lsp)
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Can not find session entry(dest addr = 0x%x, tunnel id = %u, tunnel ext-id = 0x%x, lsp id:%d)!\r\n",
                   key.destination, key.tunnelId, key.tunnelExtId, key.lspId);
    return lsp;
}

// Only the sub-LSP part of the key is searched for, within an LSP that the caller has already
// found and checked for null. A miss is traced but left to the caller to judge, since for P2MP it
// need not be an error.
static RSVP_PSB_S *FindPsb(const RSVP_LSP_NODE_S *lsp, const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PSB_S *psb = RSVP_GetPsb(lsp, &key.subLsp, local);
    if (!psb)
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Can not find PSB(dest addr:0x%x, src addr:0x%x, tunnel id:%d, lsp id:%d, leaf:0x%x).\r\n",
                   key.destination, key.sender, key.tunnelId, key.lspId, key.subLsp.leafDest);
    return psb;
}

// Steps by key, since the deletion of one PSB may take others with it.
static void ForEachPsb(RSVP_LSP_NODE_S *lsp, auto visit, RSVP_LOCAL_DATA_S *local)
{
    // The reference keeps the LSP node in place during the walk. Without it, deleting the last PSB
    // could release the node whose tree is still being stepped through.
    RSVP_REF_S held(lsp, local);
    RSVP_WalkAll(lsp->psbTree, visit);
}

// Hands each TLV to 'handle'. The event is acknowledged when they fill the message, whatever became of its LSPs.
static uint32_t ProcLspEvent(const uint8_t *msg, const char *name, auto handle, auto acknowledge,
                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    // An event without a TLV names no LSP, so it fails here and is not acknowledged.
    if (RSVP_Left(tlvs) == 0)
        return RSVP_FAIL("No TLV in LSC notify %s message(TotalTlvLength = %u)!", name, head.length);
    RSVP_LSCI_EVENT_KEY_S key{};
    // The header counts towards head.length, so the sum starts with it. Two TLVs with values of 40
    // bytes bring it to RSVP_PEER_HEAD_SIZE + 2 * (RSVP_PEER_TLV_HEAD_SIZE + 40), which must equal
    // head.length exactly.
    uint32_t walked = RSVP_PEER_HEAD_SIZE;
    RSVP_PEER_TLV_S tlv{};
    for (; RSVP_NextPeerTlv(tlvs, &tlv); walked += RSVP_PEER_TLV_HEAD_SIZE + tlv.length) {
        // Cleared for each TLV, so that no field of the previous LSP can show through. After the
        // loop the key of the last TLV remains, and that is the one the acknowledgement names.
        key = {};
        handle(tlv, &key);
    }
    // A difference means that the walk stopped at a TLV that does not fit. The LSPs of the TLVs
    // before it have been dealt with by then and stay so, but the event goes unacknowledged.
    if (walked == head.length) {
        acknowledge(key, head.number, local);
        return RSVP_OK;
    }
    // A remainder shorter than a TLV head has no length field to report, so tlv.length is printed
    // only in the other case.
    if (head.length - walked < RSVP_PEER_TLV_HEAD_SIZE)
        RSVP_ASSERT("Check length failed: %u %u.", head.length, walked);
    else
        RSVP_ASSERT("Check length failed: %u %u %u.", head.length, walked, tlv.length);
    return RSVP_FAIL("msg length error(%u != 0x%x).\r\n", walked, head.length);
}

// Failed cross-connects

static void DeleteFailed(RSVP_PSB_S *psb, const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    // The error is recorded first because it reads the PSB, which must not be touched once the
    // deletion below has run.
    RSVP_RecordLspLastError(RSVP_LASTERR_LSC_SMOOTH_ERR, psb->InIfIndex, &key, "receive notify lsp error.", local);
    RSVP_DeleteLspFor(psb, RSVP_LASTERR_LSC_SMOOTH_ERR, psb->InIfAddr, local);
}

// Handles P2MP as well, whatever the name says. The PSB of the named leaf is deleted if it exists;
// if it does not and the session is P2MP, the failure is taken to concern the whole LSP and all
// its PSBs go. RSVP_ERR means that nothing was found to delete.
uint32_t RSVP_HA_ProcLscBatchUpdP2pLspRsp(const RSVP_LSCI_EVENT_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    const RSVP_S2L_LEAF_KEY_S &leafKey = key->leafKey;
    RSVP_LSP_NODE_S *lsp = FindLsp(leafKey, local);
    if (!lsp)
        return RSVP_ERR;
    if (RSVP_PSB_S *psb = FindPsb(lsp, leafKey, local)) {
        DeleteFailed(psb, leafKey, local);
        return RSVP_OK;
    }
    if (leafKey.cType != RSVP_SESSION_P2MP)
        return RSVP_ERR;

    auto deleteLeaf = [&](RSVP_PSB_S *psb) {
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "P2MP delete all PSBs in LSP(P2MPid = 0x%x, TunnelId = %u, Tunnel ExtId = 0x%x, lsp id:%d)!\r\n",
                   leafKey.destination, leafKey.tunnelId, leafKey.tunnelExtId, leafKey.lspId);
        // The error is recorded under the key from the event for each PSB, so the entries show
        // what the LSC reported and not the individual leaves.
        DeleteFailed(psb, leafKey, local);
    };
    ForEachPsb(lsp, deleteLeaf, local);
    return RSVP_OK;
}

uint32_t RSVP_HA_ProcLscBatchUpdLspRspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    auto handle = [&](const RSVP_PEER_TLV_S &tlv, RSVP_LSCI_EVENT_KEY_S *key) {
        RSVP_DecLscNotifyErrLspMsg(tlv, key, local);
        // An LSP that is already gone on our side gives an error here. It is only traced, so that
        // the remaining TLVs are still handled and the event can be acknowledged.
        if (uint32_t ret = RSVP_HA_ProcLscBatchUpdP2pLspRsp(key, local); ret != RSVP_OK)
            RSVP_TRACE(RSVP_DBG_ERROR, "BatchUpdate rsp msg fail(ErrCode=%u).\r\n", ret);
    };
    return ProcLspEvent(msg, "lsp xc", handle, RSVP_LsciSendNotifyLspErrorAck, local);
}

// Token budget

// Returns whether this router was its ingress.
static bool DeleteOverBudget(RSVP_PSB_S *psb, const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    const char *text = RSVP_IsP2mp(psb) ? "p2mp token exceed" : "p2p token exceed";
    // Read now because the PSB is no longer available after RSVP_DeleteLsp, while the caller still
    // needs the answer.
    bool isIngress = RSVP_IsIngress(psb);
    RSVP_RecordLspLastError(RSVP_LASTERR_TOKEN_EXCEED, psb->InIfIndex, &key, text, local);
    RSVP_RecordLspDownReason(psb, RSVP_LASTERR_TOKEN_REFUSED, psb->InIfAddr, local);
    // Both the PathErr here and the ResvTear below are built from the PSB, so they have to go out
    // before it is deleted. The down reason is set anew between them: refused before the first,
    // exceeded before the second.
    RSVP_SendPathErrMsgByPsb(psb, RSVP_ERR_NOTIFY, RSVP_NOTIFY_TOKEN_EXCEEDED, 0, local);
    RSVP_RecordLspDownReason(psb, RSVP_LASTERR_TOKEN_EXCEED, psb->InIfAddr, local);
    RSVP_SendResvTearMsg(psb, nullptr, RSVP_TRANS_RESVTEAR, local);
    RSVP_DeleteLsp(&psb, local);
    return isIngress;
}

// For P2MP every PSB of the LSP is deleted, whichever leaf the key names; otherwise only the PSB
// that the key names. This differs from failed cross-connects, where a leaf that is found goes
// alone.
uint32_t RSVP_ProcTokenExceed(const RSVP_LSCI_EVENT_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    const RSVP_S2L_LEAF_KEY_S &leafKey = key->leafKey;
    RSVP_LSP_NODE_S *lsp = FindLsp(leafKey, local);
    if (!lsp)
        return RSVP_ERR;

    bool isIngress = false;
    auto deleteLeaf = [&](RSVP_PSB_S *psb) {
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "P2MP delete all PSBs in LSP(P2MP id = 0x%x, tunnel id = %u, tunnel ext-id = 0x%x, lsp id:%d)!\r\n",
                   leafKey.destination, leafKey.tunnelId, leafKey.tunnelExtId, leafKey.lspId);
        isIngress = DeleteOverBudget(psb, leafKey, local);
    };
    if (leafKey.cType == RSVP_SESSION_P2MP)
        ForEachPsb(lsp, deleteLeaf, local);
    else if (RSVP_PSB_S *psb = FindPsb(lsp, leafKey, local))
        isIngress = DeleteOverBudget(psb, leafKey, local);
    else
        return RSVP_ERR;

    // Only an ingress admits new LSPs of its own, so a transit or egress router is finished here.
    // While the period runs, a further event deletes its LSPs but does not prolong the period.
    if (!isIngress || local->lsp.tokenExceedTimer != 0)
        return RSVP_OK;
    if (RSVP_BeginTokenExceedPeriod(local) != RSVP_OK)
        return RSVP_ERR;
    // The slave is informed only after the period has begun; a failed start returns above and
    // sends nothing.
    RSVP_HA_SendUpdateGlobalRfrshToSlaveTommgr(local);
    return RSVP_OK;
}

uint32_t RSVP_ProcLscNotifyTokenExceedMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    auto handle = [&](const RSVP_PEER_TLV_S &tlv, RSVP_LSCI_EVENT_KEY_S *key) {
        RSVP_DecLscNotifyTokenExceedMsg(tlv, key, local);
        if (uint32_t ret = RSVP_ProcTokenExceed(key, local); ret != RSVP_OK)
            RSVP_TRACE(RSVP_DBG_ERROR, "Proc BatchUpdate Lsp Rsp Msg Failed(ErrCode = %u).\r\n", ret);
    };
    return ProcLspEvent(msg, "Token Exceed", handle, RSVP_LsciSendNotifyTokenExceedAck, local);
}

// Other events

uint32_t RSVP_ProcNotifyTrackSourceEventMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    // Opened for the header alone. The handlers below are given the whole message and do their own
    // reading, so the returned reader is not needed.
    RSVP_OpenPeerMsg(msg, &head);
    // The flag separates an acknowledgement of our own message from a new request by the LSC; only
    // the latter reaches RSVP_ProcLscMsgNotifyTrackSource.
    if ((head.flags & RSVP_PEER_FLAG_RESPONSE) != 0) {
        RSVP_DecLsciMsgNotifyTrackSourceAck(msg, local);
        RSVP_TRACE(RSVP_DBG_EVENT, "[TRACK SOURCE]RSVP  receive track source Ack Msg from LSC.");
        return RSVP_ERR;
    }
    uint32_t ret = RSVP_ProcLscMsgNotifyTrackSource(msg, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "[TRACK SOURCE]RSVP  receive track source Msg from LSC.");
    return ret;
}

// Recovers from a gap in one of the two number sequences of our requests: acknowledge, restart the
// numbering, then let the smoothing state machine send the state again.
static uint32_t ProcMisorder(const uint8_t *msg, uint16_t kind, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_OpenPeerMsg(msg, &head);
    if ((head.flags & RSVP_PEER_FLAG_RESPONSE) != 0) {
        RSVP_TRACE(RSVP_DBG_EVENT, "RSVP should not receive Misorder_Ack Msg from LSC.");
        return RSVP_OK;
    }
    bool isBatch = kind == RSVP_LSCI_MISORDER_BATCH;
    // An unknown kind is refused before anything has been cleared, acknowledged or reset.
    if (!isBatch && kind != RSVP_LSCI_MISORDER_REALTIME)
        return RSVP_ERR;

    const char *text = isBatch ? "Type:batch send msg" : "Type:real send msg";
    RSVP_RecordLastError(RSVP_LASTERR_LSC_MSG_MISORDER, text, RSVP_NONE, local);
    RSVP_ClearLscSmoothCtlMsg(local);
    RSVP_LsciSendNotifyMisorderAck(isBatch ? RSVP_LSC_SEQ_BATCH : RSVP_LSC_SEQ_REALTIME, head.number, local);
    // The batch sequence restarts at 1 in both cases, the real-time sequence only when the gap was
    // its own. After a batch gap, real-time requests therefore carry on with their present
    // numbers; after a real-time gap both start from 1.
    APPMMGR_ResetSeqType(local->peers.lsc.inst, RSVP_LSC_SEQ_BATCH, 1, local);
    if (!isBatch)
        APPMMGR_ResetSeqType(local->peers.lsc.inst, RSVP_LSC_SEQ_REALTIME, 1, local);
    // Comes last, so that what the state machine sends already uses the restarted sequences.
    RSVP_HA_RunLscActiveSmoothFsm(isBatch ? RSVP_ACTSMOOTH_EV_BATCH_MISORDER : RSVP_ACTSMOOTH_EV_MISORDER, local);
    return RSVP_OK;
}

// Decodes the message once only to learn the type of the event and the kind of misorder. The
// handlers then get the message itself and open it again from its start.
uint32_t RSVP_ProcNotifyEventMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_LSC_COMM_MSG_S event{};
    if (RSVP_DecLscNotifyEventMsg(msg, &event, local) != RSVP_OK)
        return RSVP_FAIL("decode lsc notify event msg fail.");
    // The handlers work towards the LSC, and ProcMisorder resets the sequences of this very
    // instance, so an event without one is refused.
    if (!local->peers.lsc.inst)
        return RSVP_ERR;

    RSVP_TRACE(RSVP_DBG_EVENT, "proc lsc notify event msg, include type is %d.", event.eventType);
    switch (event.eventType) {
    case TLV_LSCI_LSP_ERROR:
        return RSVP_HA_ProcLscBatchUpdLspRspMsg(msg, local);
    case TLV_LSCI_MISORDER:
        return ProcMisorder(msg, event.misorderKind, local);
    case TLV_LSCI_TOKEN_EXCEED:
        return RSVP_ProcLscNotifyTokenExceedMsg(msg, local);
    case TLV_LSCI_DROP_PACKET_INFO:
        return RSVP_ProcNotifyTrackSourceEventMsg(msg, local);
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "unknow tlv type(%u) in Notify Event Msg\r\n", event.eventType);
        // Counted twice on purpose of scope: among the label counters and among those of this
        // peer. RSVP_OK is returned, so an unknown event does not raise decodeFail as well.
        RSVP_CountUp(local->label.unknownNotifyTlv);
        RSVP_CountUp(local->peers.lsc.msgCnt.unknownTlv);
        return RSVP_OK;
    }
}
