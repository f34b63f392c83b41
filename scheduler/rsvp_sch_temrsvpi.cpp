// Intake of the tunnel manager's messages: whether it may talk yet, the checks of its numbers against the channel
// (rsvp_bas_mmgr_tem), and the dispatch by message type. Registration and misorder notices are handled here, LSP
// requests by rsvp_sch_temrsvpi_lsp, bypass tunnels and batch updates by rsvp_sch_temrsvpi_frr, smoothing by
// rsvp_cor_ha_smooth_tem.
#include "scheduler/rsvp_sch_temrsvpi.h"

#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_event.h"
#include "basic/tunnel/rsvp_bas_mmgr_tem.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/peers/rsvp_cor_ha_status.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth_tem.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "scheduler/rsvp_sch_temrsvpi_frr.h"
#include "scheduler/rsvp_sch_temrsvpi_lsp.h"

static constexpr RSVP_SOURCE_S kSource{1108, "rsvp_sch_temrsvpi"};

static bool IsResponse(const RSVP_PEER_MSG_HEAD_S &head)
{
    return (head.flags & RSVP_PEER_FLAG_RESPONSE) != 0;
}

void RSVP_SkipUnknownTemTlv(uint8_t msgType, uint16_t tlvType, RSVP_LOCAL_DATA_S *local)
{
    if (msgType == RSVP_TEM_TUNNEL_INFO)
        RSVP_TRACE(RSVP_DBG_ERROR, "Unknown TLV type %d.", tlvType);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "\r\nUnknown TLV type %d!\r\n", tlvType);
    RSVP_CountUp(local->peers.tem.msgCnt.unknownTlv);
    RSVP_CountUp(local->tunnel.received.unknownTlv[msgType]);
}

uint32_t RSVP_RefuseCutTemTlv(uint16_t tlvType, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_FAIL("Tlv length is not enough when decode tlv type %d!\r\n", tlvType);
}

void RSVP_CountTemDecodeFailure(uint32_t &counter, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CountUp(local->peers.tem.msgCnt.decodeFail);
    RSVP_CountUp(counter);
}

// Numbers

uint32_t RSVP_VerifySeqNumForTemMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    bool isNull = head.type == RSVP_TEM_NULL;
    RSVP_PEER_TLV_HEAD_S first{TLV_TEM_RSVPI_CONTROL};
    if (!isNull)
        RSVP_WirePeerTlvHead(tlvs, first);
    RSVP_TRACE(RSVP_DBG_EVENT, "Verify sequence num for tem msg, msg type: %u, first tlv type: %u, seq num: %u.",
               head.type, first.type, head.number);

    uint32_t ret = APPMMGR_VerifySeqMsg(local->peers.tem.inst, RSVP_PeerOp(head.type, first.type),
                                        isNull ? &RSVP_TEM_HINT_RECEIVED : nullptr, head.number, local);
    if (ret == MMGR_NONE)
        return RSVP_FAIL("Process sequence number of tem msg [MsgType:%u] is failed[ErrCode:%u].", head.type, ret);
    if (ret == MMGR_OUT_OF_ORDER)
        return RSVP_FAIL("Sequence number [SeqNum:%u] of tem msg [MsgType:%u] is disorder.", head.number, head.type);
    return ret == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_VerifyTransNumForTemMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    const RSVP_PEER_MSG_HEAD_S head = RSVP_PeerMsgHead(msg);
    if (!RSVP_IsTemControl(head.type) || !IsResponse(head))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_EVENT, "Verify trans num for tem ack msg, msg type: %u, first tlv type: %u, trans num: %u.",
               head.type, TLV_TEM_RSVPI_CONTROL, head.number);
    void *probe = RSVP_NewTemProbe(RSVP_TEM_KEY_CONTROL, 0, local);
    if (!probe)
        return RSVP_FAIL("Alloc send entry for tem ack msg [MsgType:%u] is failed.", head.type);

    uint32_t op = RSVP_PeerOp(head.type, TLV_TEM_RSVPI_CONTROL);
    switch (APPMMGR_VerifyTransMsg(local->peers.tem.inst, op, head.number, probe, local)) {
    case MMGR_NOT_THIS_NUMBER:
        return RSVP_FAIL("Verify transnum for tem ack msg is failed[MsgType:%u, TransNum:%u].", head.type, head.number);
    case MMGR_NONE:
        return RSVP_FAIL("Can not find resend cb for tem ack msg[MsgType:%u].", head.type);
    default:
        return RSVP_OK;
    }
}

uint32_t RSVP_VerifyNumForTemMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    const RSVP_PEER_MSG_HEAD_S head = RSVP_PeerMsgHead(msg);
    if (head.type == RSVP_TEM_FRR_BIND) // each of its answers has a number of its own
        return RSVP_OK;
    if (head.length < RSVP_PEER_HEAD_SIZE)
        return RSVP_ERR;
    switch (head.type) {
    case RSVP_TEM_REQUEST:
    case RSVP_TEM_TUNNEL_INFO:
    case RSVP_TEM_NULL:
    case RSVP_TEM_BATCH_UPDATE:
    case RSVP_TEM_SERVICE_NOTIFY:
        return RSVP_VerifySeqNumForTemMsg(msg, local);
    default:
        return RSVP_VerifyTransNumForTemMsg(msg, local);
    }
}

uint32_t RSVP_VerifyNotifyAckMsgTransNum(MmgrInst *inst, uint32_t tlvType, uint32_t transNo, uint32_t seqKind,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({inst, local}))
        return RSVP_ERR;
    void *probe = RSVP_NewTemProbe(RSVP_TEM_KEY_EVENT, RSVP_TemEventSubKind(tlvType, seqKind), local);
    if (!probe)
        return RSVP_FAIL("Alloc send entry failed.");

    uint32_t op = RSVP_PeerOp(RSVP_TEM_NOTIFY_SERVICE, tlvType);
    switch (APPMMGR_VerifyTransMsg(inst, op, transNo, probe, local)) {
    case MMGR_NOT_THIS_NUMBER:
        return RSVP_FAIL("NotifyAckMsg msg verification failed(Oper = %u, TransNum = %u).", op, transNo);
    case MMGR_NONE:
        return RSVP_FAIL("Can not find resend cb for ack msg(Oper = %u, TransNum = %u).", op, transNo);
    default:
        return RSVP_OK;
    }
}

// Notify service

// False unless the message holds exactly one TLV.
static bool TakeOnlyTlv(RSVP_READER_S tlvs, RSVP_PEER_TLV_S &tlv)
{
    tlv = {};
    return RSVP_NextPeerTlv(tlvs, &tlv) && RSVP_Left(tlvs) == 0;
}

static RSVP_TEM_NOTIFY_EVENT_S ReadMisorder(const RSVP_PEER_TLV_S &tlv)
{
    RSVP_TEM_NOTIFY_EVENT_S notice{};
    RSVP_ReadPadded(tlv.value, [&](auto &io) { RSVP_WireTemMisorder(io, notice); });
    return notice;
}

enum : uint32_t { // which side of a sequence starts anew
    RECEIVING = 0,
    SENDING = 1,
};
// A gap in the real-time messages ends the batch update as well. Returns the sum of the results.
static uint32_t RestartSequences(uint32_t side, bool isBatch, RSVP_LOCAL_DATA_S *local)
{
    uint32_t realTime = side == SENDING ? RSVP_TEM_SEQ_SENT : RSVP_TEM_SEQ_RECEIVED;
    uint32_t batch = side == SENDING ? RSVP_TEM_SEQ_BATCH_SENT : RSVP_TEM_SEQ_BATCH_RECEIVED;
    uint32_t sum = isBatch ? 0 : APPMMGR_ResetSeqType(local->peers.tem.inst, realTime, side, local);
    return sum + APPMMGR_ResetSeqType(local->peers.tem.inst, batch, side, local);
}

uint32_t RSVP_ProcessTemMsgRequestRegister(uint32_t transNo, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ReliableSendTemNotifyEventMsg(TLV_TEM_RSVPI_REQUEST_REGISTER, RSVP_TEM_ANSWER, 0, 0, transNo, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcessTemMsgMissOrder(const RSVP_PEER_TLV_S &tlv, uint32_t transNo, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const RSVP_TEM_NOTIFY_EVENT_S notice = ReadMisorder(tlv);
    RSVP_ClearTemSmoothCtlMsg(local);
    RSVP_ReliableSendTemNotifyEventMsg(TLV_TEM_RSVPI_MISORDER, RSVP_TEM_ANSWER, notice.seqNo, notice.seqKind, transNo,
                                       local);

    bool isBatch = notice.seqKind == RSVP_TEM_BATCH_UPDATE;
    RSVP_RecordLastError(RSVP_LASTERR_TEM_MSG_MISORDER, isBatch ? "Type:batch send msg" : "Type:real send msg",
                         RSVP_NONE, local);
    uint32_t sum = RestartSequences(SENDING, isBatch, local);
    RSVP_HA_RunTemActiveSmoothFsm(isBatch ? RSVP_ACTSMOOTH_EV_BATCH_MISORDER : RSVP_ACTSMOOTH_EV_MISORDER, local);
    if (sum != 0)
        RSVP_TRACE(RSVP_DBG_ERROR, "Reset appmmgr seq type fail(ErrCode = %u).", sum);
    return RSVP_OK;
}

static uint32_t ProcNotifyTlv(const RSVP_PEER_TLV_S &tlv, uint32_t transNo, RSVP_LOCAL_DATA_S *local)
{
    switch (tlv.type) {
    case TLV_TEM_RSVPI_REQUEST_REGISTER:
        RSVP_TRACE(RSVP_DBG_EVENT, "Received tem request register\r\n");
        return RSVP_ProcessTemMsgRequestRegister(transNo, local);
    case TLV_TEM_RSVPI_MISORDER:
        RSVP_TRACE(RSVP_DBG_ERROR, "Received tem misorder msg\r\n");
        RSVP_CountUp(local->tunnel.received.misorder);
        return RSVP_ProcessTemMsgMissOrder(tlv, transNo, local);
    case TLV_TEM_RSVPI_INVALID:
        return RSVP_FAIL("Invalid TLV Type.\r\n");
    default:
        RSVP_SkipUnknownTemTlv(RSVP_TEM_NOTIFY_SERVICE, tlv.type, local);
        return RSVP_ERR;
    }
}

uint32_t RSVP_ProcTemNotifyServiceMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "rsvp proc tem notify service msg\r\n ");
    RSVP_CountUp(local->tunnel.received.notify);
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_PEER_TLV_S tlv;
    if (!TakeOnlyTlv(RSVP_OpenPeerMsg(msg, &head), tlv))
        return RSVP_RefuseCutTemTlv(tlv.type, local);

    uint32_t ret = ProcNotifyTlv(tlv, head.number, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Decode msg failed(ErrCode = %u).\r\n", ret);
        RSVP_CountTemDecodeFailure(local->tunnel.received.notifyDecodeFail, local);
    }
    return ret;
}

// The tunnel manager has taken this side's misorder notice, and numbers from the start again.
static uint32_t ProcMisorderAck(bool isBatch, RSVP_LOCAL_DATA_S *local)
{
    uint32_t sum = RestartSequences(RECEIVING, isBatch, local);
    RSVP_HA_RunTemPassiveSmoothFsm(isBatch ? RSVP_PASSMOOTH_EV_BATCH_MISORDER_ACK : RSVP_PASSMOOTH_EV_MISORDER_ACK,
                                   local);
    if (sum != 0)
        RSVP_TRACE(RSVP_DBG_ERROR, "Reset appmmgr seq type failed(ErrCode = %u, SeqType = %u).", sum,
                   isBatch ? RSVP_TEM_SEQ_BATCH_RECEIVED : RSVP_TEM_SEQ_RECEIVED);
    return sum;
}

uint32_t RSVP_ProcTemNotifyServiceAckMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "rsvp proc tem notify service ack msg\r\n ");
    RSVP_CountUp(local->tunnel.received.notifyAck);
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_PEER_TLV_S tlv;
    if (!TakeOnlyTlv(RSVP_OpenPeerMsg(msg, &head), tlv))
        return RSVP_RefuseCutTemTlv(tlv.type, local);

    uint32_t seqKind = ReadMisorder(tlv).seqKind;
    uint32_t ret = RSVP_VerifyNotifyAckMsgTransNum(local->peers.tem.inst, tlv.type, head.number, seqKind, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Verify notify ack msg trans num(%u) failed(ErrCode = %u).", head.number, ret);
        RSVP_CountUp(local->tunnel.received.notifyAckCheckFail);
        return ret;
    }
    if (tlv.type == TLV_TEM_RSVPI_MISORDER)
        return ProcMisorderAck(seqKind == RSVP_TEM_BATCH_UPDATE, local);
    if (tlv.type == TLV_TEM_RSVPI_REQUEST_REGISTER)
        return RSVP_OK;
    RSVP_SkipUnknownTemTlv(RSVP_TEM_NOTIFY_SERVICE, tlv.type, local);
    return RSVP_ERR;
}

// Dispatch

uint32_t RSVP_ProcTemRegisterMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "rsvp proc tem register msg\r\n ");
    if (!IsResponse(RSVP_PeerMsgHead(msg)))
        return RSVP_OK;
    APPMMGR_ResetInstance(local->peers.tem.inst, local);
    APPMMGR_SetPeerStatus(local->peers.tem.inst, MMGR_PEER_UP, local);
    RSVP_HA_RunTemComponentFsm(RSVP_CMPT_EV_REGISTERED, local);
    return RSVP_OK;
}

static uint32_t Dispatch(const RSVP_PEER_MSG_HEAD_S &head, const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    bool isAck = IsResponse(head);
    switch (head.type) {
    case RSVP_TEM_REQUEST:
        return RSVP_ProcTemRequestMsg(msg, local);
    case RSVP_TEM_FRR_BIND:
        return RSVP_ProcTemFrrRequestMsg(msg, local);
    case RSVP_TEM_TUNNEL_INFO:
        return RSVP_ProcTemTunnelInfoMsg(msg, local);
    case RSVP_TEM_NULL:
        RSVP_TRACE(RSVP_DBG_EVENT, "proc tem null msg\r\n");
        return RSVP_OK;
    case RSVP_TEM_NOTIFY_SERVICE:
        return isAck ? RSVP_ProcTemNotifyServiceAckMsg(msg, local) : RSVP_ProcTemNotifyServiceMsg(msg, local);
    case RSVP_TEM_REGISTER:
        return RSVP_ProcTemRegisterMsg(msg, local);
    case RSVP_TEM_SMOOTH_REQUEST:
        RSVP_TRACE(RSVP_DBG_EVENT, "rsvp proc tem smooth request\r\n");
        return isAck ? RSVP_HA_ProcSmoothRequestAck(msg, local) : RSVP_HA_ProcSmoothRequestMsg(msg, local);
    case RSVP_TEM_BATCH_BEGIN:
        return isAck ? RSVP_HA_ProcBatchUpdateToTemBeginAck(msg, local)
                     : RSVP_HA_ProcBatchUpdateFromTemBegin(msg, local);
    case RSVP_TEM_BATCH_END:
        return isAck ? RSVP_HA_ProcBatchUpdateToTemEndAck(msg, local) : RSVP_HA_ProcBatchUpdateFromTemEnd(msg, local);
    case RSVP_TEM_BATCH_UPDATE:
        return RSVP_ProcTemBatchUpdateMsg(msg, local);
    case RSVP_TEM_VERIFY_REQUEST:
        RSVP_TRACE(RSVP_DBG_EVENT, "rsvp proc tem verify request\r\n");
        return isAck ? RSVP_HA_ProcVerificationRequestAck(msg, local) : RSVP_HA_ProcVerificationRequestMsg(msg, local);
    case RSVP_TEM_SERVICE_NOTIFY:
        return RSVP_HA_ProcServiceNotify(msg, local);
    default: // only the first message of a packed one knows its sender
        RSVP_EventLogRcvErrMsg(RSVP_BAD_PEER_MSG, local->peers.tem.pid, local);
        return RSVP_FAIL("RSVP not support msg from tem [MsgType:%d]!", head.type);
    }
}

static bool MayTalk(uint8_t msgType, RSVP_LOCAL_DATA_S *local)
{
    if (local->peers.tem.cmptState != RSVP_CMPT_REGISTERED && msgType != RSVP_TEM_REGISTER) {
        RSVP_TRACE(RSVP_DBG_EVENT, "The tem components state is not ready when proc tem msg.");
        return false;
    }
    if (!local->peers.tem.inst) {
        RSVP_TRACE(RSVP_DBG_EVENT, "The tem mmgr is not ready when proc tem msg.");
        return false;
    }
    return true;
}

uint32_t RSVP_ProcTemMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (local->peers.tem.cmptState == RSVP_CMPT_DOWN) {
        RSVP_TRACE(RSVP_DBG_ERROR, "The tem components state is unavalble, discard msg.");
        return RSVP_OK;
    }
    const RSVP_PEER_MSG_HEAD_S head = RSVP_PeerMsgHead(msg);
    if (head.type >= 1 && head.type <= std::size(local->tunnel.msgTypeCount))
        RSVP_CountUp(local->tunnel.msgTypeCount[head.type - 1]);
    if (!MayTalk(head.type, local)) {
        RSVP_CountUp(local->tunnel.received.dropped);
        return RSVP_OK;
    }
    if (RSVP_VerifyNumForTemMsg(msg, local) != RSVP_OK) {
        RSVP_CountUp(local->tunnel.received.checkFail);
        return RSVP_FAIL("Verify num for tem msg [MsgType:%u] fail.", head.type);
    }

    uint32_t ret = Dispatch(head, msg, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Process tem msg fail[ErrCode:%u].", ret);
    return ret;
}
