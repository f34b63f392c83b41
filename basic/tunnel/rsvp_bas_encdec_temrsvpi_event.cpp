// Encoders of the short messages to the tunnel manager. An LSP event is one TLV: the LSP key, what happened, and for a
// P2MP LSP the leaf. The messages of the channel itself are never appended to another one.
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_event.h"

#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/tunnel/rsvp_bas_encdec_gmpls.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_report.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1019, "rsvp_bas_encdec_temrsvpi_event"};

// LSP events

// 'writeFields(io, event)' writes what follows the LSP key.
static uint32_t PackLspEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, uint32_t logCategory,
                             void (*writeFields)(RSVP_WRITER_S &, const RSVP_TEM_LSP_EVENT_S &),
                             RSVP_LOCAL_DATA_S *local)
{
    const auto &event = RSVP_TemRecord<RSVP_TEM_LSP_EVENT_S>(msg.data);
    auto write = [&](RSVP_WRITER_S &out) {
        auto tlv = RSVP_BeginPeerTlv(out, RSVP_OpTlvType(msg.op));
        RSVP_WriteTemLspKey(out, event.leafKey, local);
        writeFields(out, event);
    };
    return RSVP_PackTemMsg(msg, mode, logCategory, write, local);
}

static void WriteLeaf(RSVP_WRITER_S &out, const RSVP_TEM_LSP_EVENT_S &event)
{
    if (event.leafKey.cType == RSVP_SESSION_P2MP)
        RSVP_TEMRSVPI_EncTlvSubGroupIDByPsbKey(out, event.leafKey.subLsp);
}

static void WriteConfirmation(RSVP_WRITER_S &io, const RSVP_TEM_LSP_EVENT_S &event)
{
    WIRE_U32(event.confirmValue);
    WriteLeaf(io, event);
}

static void WriteResvErr(RSVP_WRITER_S &out, const RSVP_TEM_LSP_EVENT_S &event)
{
    RSVP_WireErrorSpec(out, event.error);
    WriteLeaf(out, event);
}

static void WriteLspDown(RSVP_WRITER_S &io, const RSVP_TEM_LSP_EVENT_S &event)
{
    RSVP_WireErrorSpec(io, event.error);
    WIRE_U32(event.downReason.lsrId);
    WIRE_U32(event.downReason.ifAddr);
    WIRE_U32(event.downReason.code);
    WriteLeaf(io, event);
}

static void WritePathErr(RSVP_WRITER_S &out, const RSVP_TEM_LSP_EVENT_S &event)
{
    WriteLspDown(out, event);
    if (event.leafKey.cType != RSVP_SESSION_P2MP && (event.leafKey.flags & RSVP_SESSION_GMPLS) != 0)
        RSVP_EncTlvGmplsSuggestLabel(out, event.suggestedLabel);
}

static void WriteNotify(RSVP_WRITER_S &out, const RSVP_TEM_LSP_EVENT_S &event)
{
    RSVP_WireErrorSpec(out, event.error);
    if (event.hasAdminStatus)
        RSVP_EncTlvGmplsAdminStatus(out, event.adminStatus);
}

uint32_t RSVP_EncodeConnConfEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = PackLspEvent(msg, mode, RSVP_DBG_RESV, WriteConfirmation, local);
    if (ret == RSVP_OK)
        RSVP_TRACE(RSVP_DBG_RESV, "RSVP report connect confirm to TEM\r\n");
    return ret;
}

uint32_t RSVP_EncodePathErrEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DOWN_REASON_S &reason = RSVP_TemRecord<RSVP_TEM_LSP_EVENT_S>(msg.data).downReason;
    RSVP_TRACE(RSVP_DBG_PATHERR, "Path Err event down reason: \r\n LsrId: 0x%x, IfIpAddr: 0x%x, DownReason: 0x%x.",
               reason.lsrId, reason.ifAddr, reason.code);
    return PackLspEvent(msg, mode, RSVP_DBG_PATHERR, WritePathErr, local);
}

uint32_t RSVP_EncodeResvTearEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DOWN_REASON_S &reason = RSVP_TemRecord<RSVP_TEM_LSP_EVENT_S>(msg.data).downReason;
    RSVP_TRACE(RSVP_DBG_RESVTEAR,
               "Encode TEM Resv Tear event down reason: \r\n LsrId: 0x%x, IfIpAddr: 0x%x, DownReason: 0x%x.",
               reason.lsrId, reason.ifAddr, reason.code);
    return PackLspEvent(msg, mode, RSVP_DBG_RESVTEAR, WriteLspDown, local);
}

uint32_t RSVP_EncodePathTearEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local)
{
    return PackLspEvent(msg, mode, RSVP_DBG_PATHTEAR, WriteLeaf, local);
}

uint32_t RSVP_EncodeResvErrEvent(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local)
{
    return PackLspEvent(msg, mode, RSVP_DBG_RESVERR, WriteResvErr, local);
}

uint32_t RSVP_EncodeNotifyMsgToTem(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local)
{
    return PackLspEvent(msg, mode, RSVP_DBG_NOTIFY, WriteNotify, local);
}

void RSVP_WriteTemFrrState(RSVP_WRITER_S &io, const RSVP_TEM_FRR_STATE_S &record)
{
    auto tlv = RSVP_BeginPeerTlv(io, TLV_TEM_RSVPI_FRR_STATE);
    WIRE_U32(record.bindingId);
    WIRE_U8(record.state);
    WIRE_SKIP(3);
}

uint32_t RSVP_EncodeFrrState(const RSVP_CHANNEL_MSG_S &msg, RSVP_TEM_MODE mode, RSVP_LOCAL_DATA_S *local)
{
    auto write = [&](RSVP_WRITER_S &out) {
        RSVP_WriteTemFrrState(out, RSVP_TemRecord<RSVP_TEM_FRR_STATE_S>(msg.data));
    };
    return RSVP_PackTemMsg(msg, mode, RSVP_DBG_FRR, write, local);
}

// The channel's own messages

uint32_t RSVP_EncodeSendTemNotifyEventMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    auto write = [&](RSVP_WRITER_S &out) {
        auto tlv = RSVP_BeginPeerTlv(out, RSVP_OpTlvType(msg.op));
        if (RSVP_OpTlvType(msg.op) == TLV_TEM_RSVPI_MISORDER)
            RSVP_WireTemMisorder(out, RSVP_TemRecord<RSVP_TEM_NOTIFY_EVENT_S>(msg.data));
    };
    return RSVP_PackTemMsg(msg, RSVP_TEM_WHOLE_MSG, RSVP_DBG_EVENT, write, local);
}

uint32_t RSVP_EncodeSendTemSeqNullMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    auto writeNothing = [](RSVP_WRITER_S &) {};
    return RSVP_PackTemMsg(msg, RSVP_TEM_WHOLE_MSG, RSVP_DBG_EVENT, writeNothing, local);
}

// The number of the last message of a batch update: both sides check with it that none was lost.
static uint32_t WriteLastBatchNumber(RSVP_WRITER_S &io, uint32_t seqType, RSVP_LOCAL_DATA_S *local)
{
    uint32_t number = 0;
    if (uint32_t ret = APPMMGR_GetCurrSN(local->peers.tem.inst, seqType, &number, local); ret != RSVP_OK)
        return RSVP_FAIL("Get end sequence number fail(SeqType = %u, ErrCode = %u).", seqType, ret);
    WIRE_U32(number);
    return RSVP_OK;
}

static uint32_t WriteControlRequest(RSVP_WRITER_S &out, uint8_t msgType, RSVP_LOCAL_DATA_S *local)
{
    if (msgType != RSVP_TEM_BATCH_END)
        return RSVP_OK;
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TEM_RSVPI_BATCH_END);
    return WriteLastBatchNumber(out, RSVP_TEM_SEQ_BATCH_SENT, local);
}

static uint32_t WriteControlAnswer(RSVP_WRITER_S &io, uint8_t msgType, uint32_t code, RSVP_LOCAL_DATA_S *local)
{
    if (msgType == RSVP_TEM_REGISTER)
        return RSVP_OK;
    if (msgType == RSVP_TEM_SMOOTH_REQUEST || msgType == RSVP_TEM_VERIFY_REQUEST) {
        auto tlv = RSVP_BeginPeerTlv(io, TLV_TEM_RSVPI_REQUEST_ACK);
        WIRE_U16(code);
        WIRE_SKIP(2);
        return RSVP_OK;
    }
    bool isEnd = msgType == RSVP_TEM_BATCH_END;
    auto tlv = RSVP_BeginPeerTlv(io, isEnd ? TLV_TEM_RSVPI_BATCH_END_ACK : TLV_TEM_RSVPI_BATCH_BEGIN_ACK);
    if (isEnd && WriteLastBatchNumber(io, RSVP_TEM_SEQ_BATCH_RECEIVED, local) != RSVP_OK)
        return RSVP_ERR;
    WIRE_U8(code);
    WIRE_SKIP(3);
    return RSVP_OK;
}

uint32_t RSVP_EncodeSendTemCtrlMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    uint8_t msgType = RSVP_OpMsgType(msg.op);
    if (!RSVP_IsTemControl(msgType)) {
        RSVP_ASSERT("operation 0x%x is no control message", msg.op);
        return RSVP_ERR;
    }
    return RSVP_WriteTemMsg(msg, RSVP_TEM_WHOLE_MSG, [&](RSVP_WRITER_S &out) {
        if ((msg.op & MMGR_RESPONSE) == 0)
            return WriteControlRequest(out, msgType, local);
        return WriteControlAnswer(out, msgType, RSVP_TemRecord<RSVP_TEM_CONTROL_S>(msg.data).code, local);
    });
}
