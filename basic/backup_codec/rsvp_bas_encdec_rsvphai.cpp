/*
 * Builds and takes apart the control messages that the two copies of an instance send each other:
 * batch and task marks, notices and the verification answer. A Wire function holds a layout once
 * and runs with a writer as well as a reader, so both directions agree on order and fill bytes.
 * The writers hand WriteMsg a lambda that adds the TLVs. The readers check their pointers and take
 * short values as filled up with zeros. Nothing is kept here between calls.
 */
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"

#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1004, "rsvp_bas_encdec_rsvphai"};

static void WireTask(auto &io, auto &task)
{
    WIRE_U32(task.kind);
    WIRE_U32(task.ifIndex);
    WIRE_U32(task.localAddr);
    WIRE_U32(task.nbrAddr);
}
// The value is 280 bytes: the flag, 3 fill bytes and 276 bytes of request. ReadTaskData sizes its
// buffer by this, so the two must change together.
static void WireTaskData(auto &io, auto &data)
{
    WIRE_U8(data.hasRequest);
    WIRE_SKIP(3);
    WIRE_BYTES(data.request);
}
static void WireDisorder(auto &io, auto &event)
{
    WIRE_U16(event.event);
    WIRE_SKIP(2);
    WIRE_U32(event.number);
}

// Writers

// The message type of an answer or a notice stands in the upper half of its operation.
static uint8_t MsgType(uint32_t op)
{
    // A request's operation is its own message type, so 5 stays 5. From 0x10000 on, RSVP_OpMsgType
    // has to pick the type out.
    return op < 0x10000 ? static_cast<uint8_t>(op) : RSVP_OpMsgType(op);
}

// Puts the message head around whatever writeTlvs adds and reports the bytes used through
// msg.length.
static uint32_t WriteMsg(const RSVP_CHANNEL_MSG_S &msg, auto writeTlvs)
{
    RSVP_WRITER_S out{msg.buffer, msg.buffer + msg.size, true};
    {
        bool isAnswer = (msg.op & MMGR_RESPONSE) != 0;
        RSVP_PEER_SCOPE_S message = isAnswer ? RSVP_BeginPeerResponse(out, MsgType(msg.op), msg.number)
                                             : RSVP_BeginPeerRequest(out, MsgType(msg.op), msg.number);
        writeTlvs(out);
    }
    // The block above has closed the message, so ok and next take in whatever closing it writes.
    // When the buffer is too small, *msg.length stays as it was.
    if (!out.ok)
        return MMGR_TOO_SHORT;
    *msg.length = static_cast<uint16_t>(out.next - msg.buffer);
    return RSVP_OK;
}

// msg.data is untyped and the cast is not checked, so the caller must name the type that belongs
// to the operation.
template <class Entry> static const Entry &EntryOf(const RSVP_CHANNEL_MSG_S &msg)
{
    return *static_cast<const Entry *>(msg.data);
}

uint32_t RSVP_HA_EncControlMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *)
{
    return WriteMsg(msg, [](RSVP_WRITER_S &) {});
}

uint32_t RSVP_HA_EncBatchEndMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    uint32_t last = 0;
    // Fetched before the message is begun. The number sent is 0 if the call sets none.
    APPMMGR_GetCurrSN(local->backup.haiInst, RSVP_HAI_SEQ_BATCH, &last, local);
    return WriteMsg(msg, [last](RSVP_WRITER_S &io) {
        auto tlv = RSVP_BeginPeerTlv(io, RSVP_HAI_TLV_BATCH_NUMBER);
        WIRE_U32(last);
    });
}

// The TASK TLV ends with this function, so RSVP_HA_EncBatchTaskBeginMsg can put TASK_DATA behind
// it and not inside it.
static void WriteTask(RSVP_WRITER_S &out, const RSVP_HA_BATCH_TASK_S &task)
{
    auto tlv = RSVP_BeginPeerTlv(out, RSVP_HAI_TLV_TASK);
    WireTask(out, task);
}

uint32_t RSVP_HA_EncBatchTaskBeginMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    const auto &entry = EntryOf<RSVP_HAI_TASK_S>(msg);
    const RSVP_HA_BATCH_TASK_S &task = entry.task;
    RSVP_TRACE(RSVP_DBG_EVENT, "Encode hai batch task begin msg[tlv type %d, ifindex %d, local ip 0x%x, peer ip 0x%x]",
               task.kind, task.ifIndex, task.localAddr, task.nbrAddr);
    return WriteMsg(msg, [&](RSVP_WRITER_S &out) {
        WriteTask(out, task);
        // Leaves only the lambda: WriteMsg still closes the message, which then holds TASK alone.
        if (entry.data.hasRequest == 0)
            return;
        auto tlv = RSVP_BeginPeerTlv(out, RSVP_HAI_TLV_TASK_DATA);
        WireTaskData(out, entry.data);
    });
}

uint32_t RSVP_HA_EncBatchTaskEndMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_HA_BATCH_TASK_S &task = EntryOf<RSVP_HAI_TASK_S>(msg).task;
    RSVP_TRACE(RSVP_DBG_EVENT, "Encode hai batch task end msg[tlv type %d, ifindex %d, local ip 0x%x, peer ip 0x%x]",
               task.kind, task.ifIndex, task.localAddr, task.nbrAddr);
    return WriteMsg(msg, [&](RSVP_WRITER_S &out) { WriteTask(out, task); });
}

uint32_t RSVP_HA_EncNotifyMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *)
{
    const auto &entry = EntryOf<RSVP_HAI_CONTROL_S>(msg);
    const RSVP_HA_DISORDER_S event{.event = static_cast<uint16_t>(entry.code), .number = entry.value};
    return WriteMsg(msg, [&](RSVP_WRITER_S &out) {
        auto tlv = RSVP_BeginPeerTlv(out, RSVP_HAI_TLV_DISORDER);
        WireDisorder(out, event);
    });
}

uint32_t RSVP_HA_EncNotifySocketCloseMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *)
{
    const auto &entry = EntryOf<RSVP_HAI_CONTROL_S>(msg);
    return WriteMsg(msg, [&](RSVP_WRITER_S &io) {
        auto tlv = RSVP_BeginPeerTlv(io, RSVP_HAI_TLV_SOCKET_CLOSE);
        // code carries the address and value the identifier, the order in which
        // RSVP_HA_DecTlv_NotifySocketClose gives them back.
        WIRE_U32(entry.code);
        WIRE_U32(entry.value);
    });
}

uint32_t RSVP_HA_EncVerifyRequestAck(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *)
{
    const auto &entry = EntryOf<RSVP_HAI_CONTROL_S>(msg);
    return WriteMsg(msg, [&](RSVP_WRITER_S &io) {
        auto tlv = RSVP_BeginPeerTlv(io, RSVP_HAI_TLV_VERIFY_CODE);
        WIRE_U16(entry.code);
        WIRE_SKIP(2);
    });
}

// Readers

static_assert(sizeof(RSVP_HA_BATCH_TASK_DATA_S::request) == 276);

// More than RSVP_ReadPadded holds.
static void ReadTaskData(const RSVP_READER_S &value, RSVP_HA_BATCH_TASK_DATA_S *data)
{
    // Of a value of 104 bytes, 4 are flag and fill and 100 go to the request, whose other 176
    // bytes become zero. Bytes beyond 280 are dropped.
    uint8_t padded[4 + sizeof(data->request)] = {};
    if (size_t size = RSVP_Left(value); size != 0)
        std::memcpy(padded, value.next, size < sizeof(padded) ? size : sizeof(padded));
    RSVP_READER_S in{padded, padded + sizeof(padded), true};
    WireTaskData(in, *data);
}

uint32_t RSVP_HA_DecBatchTaskMsg(const uint8_t *msg, RSVP_HA_BATCH_TASK_S *task, RSVP_HA_BATCH_TASK_DATA_S *data,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, task, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    if (!tlvs.ok)
        return RSVP_FAIL("batch task message of %u bytes", head.length);
    RSVP_PEER_TLV_S tlv;
    // The two TLVs may come in either order, and a later TASK overwrites an earlier one. When
    // another type is refused, *task may already be filled.
    while (RSVP_NextPeerTlv(tlvs, &tlv)) {
        if (tlv.type == RSVP_HAI_TLV_TASK)
            RSVP_ReadPadded(tlv.value, [=](RSVP_READER_S &in) { WireTask(in, *task); });
        else if (tlv.type != RSVP_HAI_TLV_TASK_DATA)
            return RSVP_FAIL("batch task message with TLV %u", tlv.type);
        else if (data)
            ReadTaskData(tlv.value, data);
    }
    return RSVP_OK;
}

uint32_t RSVP_HA_DecBatchEndMsg(const uint8_t *msg, uint32_t *lastNumber, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, lastNumber, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    RSVP_PEER_TLV_S tlv{};
    // Only the first TLV is looked at. On an error *lastNumber is not touched.
    if (!RSVP_NextPeerTlv(tlvs, &tlv) || tlv.type != RSVP_HAI_TLV_BATCH_NUMBER)
        return RSVP_ERR;
    RSVP_ReadPadded(tlv.value, [lastNumber](auto &io) { WIRE_U32(*lastNumber); });
    return RSVP_OK;
}

uint32_t RSVP_HA_DecTlvHaiNotifyEvent(const RSVP_PEER_TLV_S *tlv, RSVP_HA_DISORDER_S *event, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, event, local}))
        return RSVP_ERR;
    RSVP_ReadPadded(tlv->value, [=](RSVP_READER_S &in) { WireDisorder(in, *event); });
    return RSVP_OK;
}

uint32_t RSVP_HA_DecVerifyRequestAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, &head);
    // Zeroed, so that the text below has a defined type to print when no TLV could be read.
    RSVP_PEER_TLV_S tlv{};
    if (!RSVP_NextPeerTlv(tlvs, &tlv) || tlv.type != RSVP_HAI_TLV_VERIFY_CODE)
        return RSVP_FAIL("Invalid tlv type: %d.", tlv.type);
    uint16_t code = 0;
    RSVP_ReadPadded(tlv.value, [&](RSVP_READER_S &io) { WIRE_U16(code); });
    // Code 0 is the only consent; any other value counts as a refusal.
    return code == 0 ? RSVP_OK : RSVP_FAIL("Slave do not support Verification!");
}
