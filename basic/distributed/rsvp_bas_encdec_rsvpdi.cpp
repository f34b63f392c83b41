// The messages between the instances of a router as bytes. What is written is described once, as a function over any
// kind of 'io': a dry run of it gives the length of each TLV and the size of the message.
#include "basic/distributed/rsvp_bas_encdec_rsvpdi.h"

#include "include/rsvp_assert.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_addr.h"

// Lays out the messages that the instances of a router exchange, and reads their TLVs back. An
// entry of the channel goes through one of the content functions: PackMsg measures it, writes the
// heads and then the content, while PackPart writes the TLV alone. SizerOf picks the function that
// gives an operation's size from the same content. Trans messages have their own pair of field
// lists, one for each direction, which the decoders run with a reader in place of a writer. The
// leaf list is not part of a trans message: it stands in the intake of 'local', where encoding for
// the neighbour side reads it and decoding overwrites it.
static constexpr RSVP_SOURCE_S kSource{1117, "rsvp_bas_encdec_rsvpdi"};

// A TLV with the fields that 'put' writes.
static void WireTlv(auto &io, uint16_t type, auto put)
{
    // The head precedes the value but holds its length, so 'put' runs twice, first only to count.
    // It must therefore write the same both times and change nothing. The length leaves out the
    // head itself.
    RSVP_SIZER_S value{};
    put(value);
    const RSVP_PEER_TLV_HEAD_S head{type, static_cast<uint16_t>(value.size)};
    RSVP_WirePeerTlvHead(io, head);
    put(io);
}

// Counts the bytes of 'put', including the heads of its TLVs, without needing a buffer.
static size_t SizeOf(auto put)
{
    RSVP_SIZER_S io{};
    put(io);
    return io.size;
}

// Contents

static void WireSubGroupTlv(auto &io, const RSVP_S2L_SUB_LSP_KEY_S &subLsp)
{
    WireTlv(io, RSVP_DI_TLV_SUBGROUP, [&](auto &value) { RSVP_WireDiSubGroup(value, subLsp); });
}

static void WireResvSubGroupTlv(auto &io, const RSVP_RESV_SEND_KEY_S &key)
{
    WireTlv(io, RSVP_DI_TLV_RESV_SUBGROUP, [&](auto &value) { RSVP_WireDiResvSubGroup(value, key); });
}

static void WireLeavesTlv(auto &outer, uint32_t count, const uint32_t *leaves)
{
    // The WIRE_ macros act on whatever is called 'io' in scope. The enclosing stream is named
    // 'outer' so that the fields go through the lambda's own 'io', be it the counting pass or the
    // real one.
    WireTlv(outer, RSVP_DI_TLV_LEAVES, [&](auto &io) {
        // The count comes first, then four bytes for each leaf: two leaves make a value of 12
        // bytes.
        WIRE_U32(count);
        for (uint32_t i = 0; i < count; i++)
            WIRE_U32(leaves[i]);
    });
}

static void WireWordTlv(auto &outer, uint16_t type, uint32_t word)
{
    WireTlv(outer, type, [&](auto &io) { WIRE_U32(word); });
}

static void WirePacketTlv(auto &outer, const RSVP_DI_TRANS_MSG_S &trans)
{
    WireTlv(outer, RSVP_DI_TLV_PACKET,
            [&](auto &io) { RSVP_WireBytes(io, "packet", trans.packet, trans.packetLength); });
}

static const RSVP_DI_CONTROL_S &ControlIn(const void *entry)
{
    // Views an entry as a control entry without any check, so the caller must know what kind it
    // holds.
    return *static_cast<const RSVP_DI_CONTROL_S *>(entry);
}

// Each puts what follows the sender's TLV, from an entry of the channel.

static constexpr auto kNothing = [](auto &, const void *) {};

static constexpr auto kRetCode = [](auto &outer, const void *entry) {
    WireTlv(outer, RSVP_DI_TLV_RET_CODE, [&](auto &io) {
        // One byte of code and three of filling keep the value at four bytes.
        WIRE_U8(ControlIn(entry).content);
        WIRE_SKIP(3);
    });
};

static constexpr auto kSequence = [](auto &io, const void *entry) {
    WireWordTlv(io, RSVP_DI_TLV_SEQUENCE, ControlIn(entry).content);
};

static constexpr auto kDisorder = [](auto &outer, const void *entry) {
    WireTlv(outer, RSVP_DI_TLV_DISORDER, [&](auto &io) {
        // The value takes 8 bytes: the batch mark in two, two of filling, and the number of the
        // message in four.
        WIRE_U16(ControlIn(entry).content);
        WIRE_SKIP(2);
        WIRE_U32(ControlIn(entry).number);
    });
};

static constexpr auto kGrAction = [](auto &outer, const void *entry) {
    const RSVP_GR_ACTION_NOTIFY_S &notify = static_cast<const RSVP_DI_GR_ENTRY_S *>(entry)->notify;
    WireTlv(outer, RSVP_DI_TLV_GR_ACTION, [&](auto &io) { RSVP_WireDiGrAction(io, notify); });
};

static constexpr auto kNbr = [](auto &outer, const void *entry) {
    const auto &update = *static_cast<const RSVP_DI_NBR_ENTRY_S *>(entry);
    // The TLV type itself tells whether the neighbour has come or gone; the fields are the same in
    // both cases.
    WireTlv(outer, static_cast<uint16_t>(update.tlvType), [&](auto &io) { RSVP_WireDiNbr(io, update); });
};

static constexpr auto kTimeout = [](auto &outer, const void *entry) {
    const auto &note = *static_cast<const RSVP_DI_CACHE_NOTE_S *>(entry);
    WireTlv(outer, RSVP_DI_TLV_TIMEOUT, [&](auto &io) {
        // The fixed part takes 32 bytes here, as a time-out carries the local address too; an
        // answer or a removal has 28. Nested TLVs follow it inside the same value.
        RSVP_WireDiCacheNote(io, RSVP_DI_TLV_TIMEOUT, note);
        WireSubGroupTlv(io, note.lsp.subLsp);
        // Only reservation state names its leaf, as a list of one.
        if (note.kind == RSVP_STATE_RESV)
            WireLeavesTlv(io, 1, &note.lsp.subLsp.leafDest);
    });
};

static constexpr auto kAnswer = [](auto &outer, const void *entry) {
    const auto &note = *static_cast<const RSVP_DI_CACHE_NOTE_S *>(entry);
    WireTlv(outer, RSVP_DI_TLV_ANSWER, [&](auto &io) {
        RSVP_WireDiCacheNote(io, RSVP_DI_TLV_ANSWER, note);
        WireSubGroupTlv(io, note.lsp.subLsp);
        // Tells the other side which message the answer belongs to.
        WireWordTlv(io, RSVP_DI_TLV_COUNTER, note.counter);
        if (note.kind == RSVP_STATE_RESV)
            WireLeavesTlv(io, 1, &note.lsp.subLsp.leafDest);
    });
};

static constexpr auto kRemoval = [](auto &outer, const void *entry) {
    const auto &note = *static_cast<const RSVP_DI_CACHE_NOTE_S *>(entry);
    WireTlv(outer, RSVP_DI_TLV_REMOVE_CACHE, [&](auto &io) {
        RSVP_WireDiCacheNote(io, RSVP_DI_TLV_REMOVE_CACHE, note);
        // A resv send cache is found by its own pair of identifiers, so its removal carries these
        // in place of the sub-group of the LSP.
        if (note.kind == RSVP_CACHE_RESV_SEND)
            WireResvSubGroupTlv(io, note.resvSendKey);
        else
            WireSubGroupTlv(io, note.lsp.subLsp);
    });
};

// The TLV stands in the entry as it goes on the wire.
static constexpr auto kTrans = [](auto &io, const void *entry) {
    // The entry holds no size of its own. The length is taken from the head of the stored TLV, and
    // head and value are then copied unchanged. The entry must hold as many bytes as that head
    // claims.
    const uint8_t *tlv = static_cast<const uint8_t *>(entry) + RSVP_DI_TRANS_KEY_SIZE;
    RSVP_READER_S in{tlv, tlv + RSVP_PEER_TLV_HEAD_SIZE, true};
    RSVP_PEER_TLV_HEAD_S head{};
    RSVP_WirePeerTlvHead(in, head);
    RSVP_WireBytes(io, "trans", tlv, RSVP_PEER_TLV_HEAD_SIZE + size_t{head.length});
};

// Messages

uint32_t RSVP_FillRsvpDiHeader(RSVP_WRITER_S &out, uint32_t op, uint32_t length, uint32_t number,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({out.next, local}))
        return RSVP_ERR;
    const bool isResponse = (op & MMGR_RESPONSE) != 0;
    // 'length' is that of the whole message, heads included, and must fit 16 bits.
    const RSVP_PEER_MSG_HEAD_S head{.length = static_cast<uint16_t>(length),
                                    .flags = isResponse ? RSVP_PEER_FLAG_RESPONSE : RSVP_PEER_FLAG_REQUEST,
                                    .type = RSVP_DiMsgType(op),
                                    .number = number};
    RSVP_WirePeerHead(out, head);
    // RSVP_DI_HEADS_SIZE counts on this TLV: 12 bytes of value and its head make up the 16 that it
    // adds to the message head.
    RSVP_HA_EncTlv_RsvpdiInstance(out, local->RsvpPid);
    return RSVP_OK;
}

static uint32_t PackMsg(const RSVP_CHANNEL_MSG_S &msg, auto content, RSVP_LOCAL_DATA_S *local)
{
    // The message head needs the total length, so the content is measured before anything is
    // written. When it does not fit, neither the buffer nor the caller's length has been touched.
    const size_t length = RSVP_DI_HEADS_SIZE + SizeOf([&](auto &io) { content(io, msg.data); });
    if (length > msg.size)
        return RSVP_NO_ROOM;
    RSVP_WRITER_S out{msg.buffer, msg.buffer + msg.size, true};
    RSVP_FillRsvpDiHeader(out, msg.op, static_cast<uint32_t>(length), msg.number, local);
    // The content starts right behind the sender's TLV and must come out as long as in the
    // measuring pass, or the length in the head would be wrong.
    content(out, msg.data);
    *msg.length = static_cast<uint16_t>(length);
    return RSVP_OK;
}

static uint32_t PackPart(const RSVP_CHANNEL_MSG_S &msg, auto content)
{
    // No head depends on the length here, so there is no separate measuring pass: the writer notes
    // when it runs out of room, and this is checked afterwards. The caller's length is set only on
    // success.
    RSVP_WRITER_S out{msg.buffer, msg.buffer + msg.size, true};
    content(out, msg.data);
    if (!out.ok)
        return RSVP_NO_ROOM;
    *msg.length = static_cast<uint16_t>(out.next - msg.buffer);
    return RSVP_OK;
}

// clang-format off
#define MESSAGE(name, content) \
    uint32_t name(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local) { return PackMsg(msg, content, local); }
// For a TLV that joins a message already begun: no message head and no sender's TLV are written,
// and neither operation nor number is used.
#define PART(name, content) \
    uint32_t name(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *) { return PackPart(msg, content); }
// The result includes both heads, as for a message with this entry alone. For several entries in
// one message the heads must not be counted again.
#define SIZE(name, content) \
    uint32_t name(const void *entry) \
    { \
        return static_cast<uint32_t>(RSVP_DI_HEADS_SIZE + SizeOf([&](auto &io) { content(io, entry); })); \
    }
// Names with the same content differ only in the operation that the caller puts into 'msg', from
// which the header derives the message type. An entry of the wrong kind is not noticed here.
MESSAGE(RSVP_HA_EncRsvpDiRegisterMsg,               kNothing)
MESSAGE(RSVP_HA_EncRsvpDiRegisterAckMsg,            kNothing)
MESSAGE(RSVP_HA_EncRsvpDiNullMsg,                   kNothing)
MESSAGE(RSVP_HA_EncRsvpDiSmooothRequestMsg,         kNothing)
MESSAGE(RSVP_HA_EncRsvpDiSmooothRequestAckMsg,      kRetCode)
MESSAGE(RSVP_HA_EncRsvpDiSmooothVerificationMsg,    kNothing)
MESSAGE(RSVP_HA_EncRsvpDiVerificationRequestAckMsg, kRetCode)
MESSAGE(RSVP_HA_EncRsvpDiBatchUpdateBeginMsg,       kNothing)
MESSAGE(RSVP_HA_EncRsvpDiBatchUpdateBeginAckMsg,    kNothing)
MESSAGE(RSVP_HA_EncRsvpDiBatchUpdateEndMsg,         kSequence)
MESSAGE(RSVP_HA_EncRsvpDiBatchUpdateEndAckMsg,      kSequence)
MESSAGE(RSVP_HA_EncRsvpDiNotifyEventDisorderMsg,    kDisorder)
MESSAGE(RSVP_HA_EncRsvpDiNotifyEventDisorderAckMsg, kDisorder)
MESSAGE(RSVP_HA_EncRsvpDiTransMsg,                  kTrans)
MESSAGE(RSVP_EncGrActionNotifyMsg,                  kGrAction)
MESSAGE(RSVP_EncNotifyTimeoutMsg,                   kTimeout)
MESSAGE(RSVP_EncNotifyProMsg,                       kAnswer)
MESSAGE(RSVP_EncRemoveCacheMsg,                     kRemoval)
MESSAGE(RSVP_EncNbrUpdateMsg,                       kNbr)
MESSAGE(RSVP_EncNbrBatchUpdateMsg,                  kNbr)
PART(RSVP_EncTlv_NotifyGrAction,                    kGrAction)
PART(RSVP_EncTlv_NotifyTimeout,                     kTimeout)
PART(RSVP_EncTlv_NotifyProtocal,                    kAnswer)
PART(RSVP_EncTlv_Removecache,                       kRemoval)
PART(RSVP_EncTlv_UpdateNbr,                         kNbr)
SIZE(RSVP_HA_CalcSize_RsvpDiRegisterMsg,            kNothing)
SIZE(RSVP_HA_CalcSize_RsvpDiNullMsg,                kNothing)
SIZE(RSVP_HA_CalcSize_RsvpDiBatchUpdateBeginAckMsg, kNothing)
SIZE(RSVP_HA_CalcSize_RsvpDiSmoothRequestAckMsg,    kRetCode)
SIZE(RSVP_HA_CalcSize_RsvpDiBatchUpdateEndMsg,      kSequence)
SIZE(RSVP_HA_CalcSize_RsvpDiBatchUpdateEndAckMsg,   kSequence)
SIZE(RSVP_HA_CalcSize_RsvpDiUpdateMsg,              kNbr)
SIZE(RSVP_HA_CalcSize_RsvpDiRemoveCacheMsg,         kRemoval)
SIZE(RSVP_HA_CalcSize_RsvpDiNotifyTimeOutMsg,       kTimeout)
SIZE(RSVP_HA_CalcSize_RsvpDiNotifyProtocalErrMsg,   kAnswer)
SIZE(RSVP_CalcSize_GrActionNotifyMsg,               kGrAction)
static SIZE(SizeOfDisorder,                         kDisorder)
static SIZE(SizeOfTrans,                            kTrans)
#undef SIZE
#undef PART
#undef MESSAGE
    // clang-format on

    static bool IsNbrEntry(const void *entry)
{
    // Only the key may be read this way, since it is the one field that the kinds of entry have in
    // common at their start.
    return ControlIn(entry).key == RSVP_DI_KEY_NBR;
}

// A batch tells of neighbours as well.
uint32_t RSVP_HA_EncRsvpDiSmoothMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    // The operation is the same for both kinds of entry, so the key has to decide.
    return IsNbrEntry(msg.data) ? RSVP_EncNbrBatchUpdateMsg(msg, local) : RSVP_HA_EncRsvpDiTransMsg(msg, local);
}

uint32_t RSVP_HA_EncRsvpDiTransTLV(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    // Must choose as RSVP_HA_EncRsvpDiSmoothMsg does, or entries of one batch would be written in
    // different ways.
    return IsNbrEntry(msg.data) ? RSVP_EncTlv_UpdateNbr(msg, local) : PackPart(msg, kTrans);
}

// Operations with the same content share a sizer, whatever its name says. A new operation needs a
// case here that agrees with the content its encoder uses. The entry is looked at only where the
// operation leaves its kind open.
static RSVP_DI_SIZER *SizerOf(uint32_t op, const void *entry)
{
    switch (op) {
    case RSVP_DI_REGISTER:
    case RSVP_DI_SMOOTH_REQUEST:
    case RSVP_DI_VERIFY_REQUEST:
    case RSVP_DI_BATCH_BEGIN:
    case RSVP_DI_NULL:
    // These acknowledgements carry nothing beyond the heads, like the requests above.
    case RSVP_DiAckOf(RSVP_DI_MSG_REGISTER):
    case RSVP_DiAckOf(RSVP_DI_MSG_BATCH_BEGIN):
        return RSVP_HA_CalcSize_RsvpDiRegisterMsg;
    case RSVP_DI_BATCH_END:
    case RSVP_DiAckOf(RSVP_DI_MSG_BATCH_END):
        return RSVP_HA_CalcSize_RsvpDiBatchUpdateEndMsg;
    case RSVP_DiAckOf(RSVP_DI_MSG_SMOOTH_REQUEST):
    case RSVP_DiAckOf(RSVP_DI_MSG_VERIFY_REQUEST):
        return RSVP_HA_CalcSize_RsvpDiSmoothRequestAckMsg;
    case RSVP_DI_DISORDER:
    case RSVP_DI_BATCH_DISORDER:
    // Unlike the other acknowledgements, this one keeps the TLV type in its operation, so it
    // cannot be formed with RSVP_DiAckOf.
    case RSVP_DI_DISORDER_ACK:
        return SizeOfDisorder;
    case RSVP_DI_GR_ACTION:
        return RSVP_CalcSize_GrActionNotifyMsg;
    case RSVP_DI_TIMEOUT:
        return RSVP_HA_CalcSize_RsvpDiNotifyTimeOutMsg;
    case RSVP_DI_ANSWER:
        return RSVP_HA_CalcSize_RsvpDiNotifyProtocalErrMsg;
    case RSVP_DI_REMOVE_CACHE:
        return RSVP_HA_CalcSize_RsvpDiRemoveCacheMsg;
    case RSVP_DI_UPDATE_NBR:
        return RSVP_HA_CalcSize_RsvpDiUpdateMsg;
    case RSVP_DI_TRANS:
    case RSVP_DI_BATCH:
        // Must follow the same choice as the encoders of a batch.
        return IsNbrEntry(entry) ? RSVP_HA_CalcSize_RsvpDiUpdateMsg : SizeOfTrans;
    default:
        return nullptr;
    }
}

uint32_t RSVP_HA_CalcRsvpDiMessageSize(uint32_t *size, uint32_t op, const void *entry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({size, entry, local}))
        return RSVP_ERR;
    // An unknown operation gives size 0 and an assertion, so the size is always set once the
    // arguments have passed the check.
    RSVP_DI_SIZER *sizer = SizerOf(op, entry);
    *size = sizer ? sizer(entry) : 0;
    return sizer ? RSVP_OK : RSVP_ASSERT("operation 0x%x has no size", op);
}

// Single TLVs

void RSVP_HA_EncTlv_RsvpdiInstance(RSVP_WRITER_S &out, uint32_t pid)
{
    WireTlv(out, RSVP_DI_TLV_INSTANCE, [pid](auto &io) {
        // The reader finds a head and a number in these bytes; the process identifier has to start
        // at offset 8, where RSVP_HA_DecInsId expects it.
        WIRE_SKIP(8);
        WIRE_U32(pid);
    });
}

void RSVP_HA_EncTlv_RsvpdiRetCode(RSVP_WRITER_S &out, uint32_t retCode)
{
    // A temporary entry lets the single TLV share its layout with the acknowledgements.
    const RSVP_DI_CONTROL_S entry{.content = retCode};
    kRetCode(out, &entry);
}

void RSVP_HA_EncTlv_RsvpdiSeq(RSVP_WRITER_S &out, uint32_t number)
{
    WireWordTlv(out, RSVP_DI_TLV_SEQUENCE, number);
}

void RSVP_EncTlv_SubGroupId(RSVP_WRITER_S &out, const RSVP_S2L_SUB_LSP_KEY_S &subLsp)
{
    WireSubGroupTlv(out, subLsp);
}

// Trans messages

static void WireToCore(auto &io, auto &trans)
{
    // One list serves for counting, writing and reading, so a change here moves both directions at
    // once. The fields take 12 bytes, a number that the length message in RSVP_DecRsvpDiNmTransMsg
    // relies on.
    WIRE_U16(trans.transType);
    WIRE_U8(trans.isSamePath);
    WIRE_SKIP(1);
    WIRE_U32(trans.otherIfIndex); // by which it arrived
    WIRE_U32(trans.cacheCounter);
}

static void WireToNm(auto &io, auto &trans)
{
    // The fixed part takes 36 bytes: 4 up to the key, 20 for the key and 12 for the three words
    // after it.
    WIRE_U16(trans.transType);
    WIRE_U8(trans.detach);
    WIRE_SKIP(1);
    RSVP_WireDiLspKey(io, trans.key);
    WIRE_U32(trans.ifIndex);
    WIRE_U32(trans.localAddr);
    WIRE_U32(trans.hopAddr);
}

static void WireBypass(auto &io, auto &trans)
{
    WIRE_U32(trans.frrTunnelId);
    WIRE_U32(trans.resvRefreshMs);
}

static void WireToCoreTlv(auto &outer, const RSVP_DI_TRANS_MSG_S &trans)
{
    // The packet must come last and alone, as the reader refuses anything behind it.
    WireTlv(outer, RSVP_DI_TLV_TO_CORE, [&](auto &io) {
        WireToCore(io, trans);
        WirePacketTlv(io, trans);
    });
}

// Types whose leaves the neighbour side keeps beside the send cache.
static bool HasLeaves(uint16_t transType)
{
    // Both the encoder and the check after decoding ask this, so a type added here must from then
    // on arrive with a sub-group and leaves.
    return transType == RSVP_TRANS_PATH || transType == RSVP_TRANS_MARKED_PATH || transType == RSVP_TRANS_PATH_CACHE;
}
static bool HasResvSubGroup(uint16_t transType)
{
    return transType == RSVP_TRANS_RESV || transType == RSVP_TRANS_RESV_CACHE;
}

static void WireToNmTlv(auto &outer, const RSVP_DI_TRANS_MSG_S &trans, const uint32_t *leaves)
{
    WireTlv(outer, RSVP_DI_TLV_TO_NM, [&](auto &io) {
        // The fixed part has to be first; the TLVs behind it are told apart by type, and the
        // decoder takes them in any order.
        WireToNm(io, trans);
        WirePacketTlv(io, trans);
        WireSubGroupTlv(io, trans.key.subLsp);
        if (HasLeaves(trans.transType))
            WireLeavesTlv(io, trans.leafCount, leaves);
        else if (trans.transType == RSVP_TRANS_PATHTEAR) // its reservation goes with it
            WireLeavesTlv(io, 1, &trans.key.subLsp.leafDest);
        // The identifier is word 0 and its originator word 1; the decoder takes them apart in the
        // same way.
        if (HasResvSubGroup(trans.transType))
            WireResvSubGroupTlv(io, {{trans.resvSubGroupId, trans.resvSubGroupOrigId}});
        // The bypass values are sent only under this flag, which the decoder sets again when it
        // meets the TLV.
        if ((trans.flags & RSVP_TRANS_HAS_FRR_TUNNEL) != 0)
            WireTlv(io, RSVP_DI_TLV_FRR_TUNNEL, [&](auto &value) { WireBypass(value, trans); });
    });
}

size_t RSVP_SizeOfNmToCoreTrans(const RSVP_DI_TRANS_MSG_S &trans)
{
    // Adds the 4 bytes of the key that precedes the TLV in an entry. RSVP_EncNmToCoreTrans does
    // not write that key, so its caller must leave it in front.
    return RSVP_DI_TRANS_KEY_SIZE + SizeOf([&](auto &io) { WireToCoreTlv(io, trans); });
}

void RSVP_EncNmToCoreTrans(RSVP_WRITER_S &out, const RSVP_DI_TRANS_MSG_S &trans)
{
    WireToCoreTlv(out, trans);
}

size_t RSVP_SizeOfCoreToNmTrans(const RSVP_DI_TRANS_MSG_S &trans, const RSVP_LOCAL_DATA_S *local)
{
    // Neither the message nor the leaves in hand may change between this and
    // RSVP_EncCoreToNmTrans, or the entry would have the wrong size.
    return RSVP_DI_TRANS_KEY_SIZE + SizeOf([&](auto &io) { WireToNmTlv(io, trans, local->intake.leaves); });
}

void RSVP_EncCoreToNmTrans(RSVP_WRITER_S &out, const RSVP_DI_TRANS_MSG_S &trans, const RSVP_LOCAL_DATA_S *local)
{
    WireToNmTlv(out, trans, local->intake.leaves);
}

// Reading

uint32_t RSVP_HA_DecInsId(const RSVP_PEER_TLV_S *tlv, RSVP_DI_INSTANCE_ID_S *id, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, id, local}))
        return RSVP_ERR;
    // Takes the 12 bytes apart as RSVP_HA_EncTlv_RsvpdiInstance lays them out.
    RSVP_ReadPadded(tlv->value, [id](auto &io) {
        WIRE_U32(id->head);
        WIRE_U16(id->number);
        WIRE_SKIP(2);
        WIRE_U32(id->pid);
    });
    return RSVP_OK;
}

uint32_t RSVP_HA_DecRetCode(const RSVP_PEER_TLV_S *tlv, uint8_t *retCode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, retCode, local}))
        return RSVP_ERR;
    RSVP_ReadPadded(tlv->value, [retCode](auto &io) { WIRE_U8(*retCode); });
    return RSVP_OK;
}

uint32_t RSVP_DecTlv_RsvpdiUpdateNbr(const RSVP_PEER_TLV_S *tlv, RSVP_NBR_UPDATE_S *update, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, update, local}))
        return RSVP_ERR;
    // The shared field list works on a channel entry, so the value goes through a temporary one.
    // The instance and the operation in 'update' stay as they are: they are not in the value, and
    // the caller has to set them.
    RSVP_DI_NBR_ENTRY_S entry{};
    RSVP_ReadPadded(tlv->value, [&entry](auto &io) { RSVP_WireDiNbr(io, entry); });
    update->key = entry.nbr;
    update->nodeId = entry.nodeId;
    return RSVP_OK;
}

uint32_t RSVP_DecTlv_NotifyGrAction(const RSVP_PEER_TLV_S *tlv, RSVP_GR_ACTION_NOTIFY_S *notify,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, notify, local}))
        return RSVP_ERR;
    RSVP_ReadPadded(tlv->value, [notify](auto &io) { RSVP_WireDiGrAction(io, *notify); });
    return RSVP_OK;
}

uint32_t RSVP_DecRsvpDiSubGroupId(const RSVP_PEER_TLV_S *tlv, RSVP_S2L_SUB_LSP_KEY_S *subLsp, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, subLsp, local}))
        return RSVP_ERR;
    RSVP_ReadPadded(tlv->value, [subLsp](auto &io) { RSVP_WireDiSubGroup(io, *subLsp); });
    return RSVP_OK;
}

uint32_t RSVP_DecRsvpDiResvSubGroupId(const RSVP_PEER_TLV_S *tlv, RSVP_RESV_SEND_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, key, local}))
        return RSVP_ERR;
    RSVP_ReadPadded(tlv->value, [key](auto &io) { RSVP_WireDiResvSubGroup(io, *key); });
    return RSVP_OK;
}

uint32_t RSVP_EndDiNestedWalk(const RSVP_READER_S &in, const RSVP_PEER_TLV_S &last, const char *incorrectLength,
                              RSVP_LOCAL_DATA_S *local)
{
    // The walk stops both at the end and at a TLV it cannot take; only the reader's state tells
    // the two apart.
    if (in.ok)
        return RSVP_OK;
    // Names the likelier reason: a last length of 6 is blamed on the object itself, while one of 8
    // is well formed and gives the caller's text.
    if (last.length == 0 || last.length % 4 != 0)
        return RSVP_FAIL("object length is wrong(Length = %d).\r\n", last.length);
    return RSVP_FAIL("%s", incorrectLength);
}

// An element may be longer than its address, which comes first.
uint32_t RSVP_DecRsvpDiLeafTlv(uint32_t *count, uint32_t *leaves, const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({count, leaves, tlv, local}))
        return RSVP_ERR;
    // A copy of the reader, so the caller's TLV stays unread.
    RSVP_READER_S io = tlv->value;
    uint32_t number = 0;
    WIRE_U32(number);
    // The upper bound protects the caller's array and also keeps the multiplication below from
    // overflowing.
    if (number == 0 || number > RSVP_MAX_TRANS_LEAVES) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Error:Leaf Num can't be zero.");
        return RSVP_DI_BAD_LEAVES;
    }
    // With two leaves the value must have at least 12 bytes. This also ensures that the
    // subtraction for 'rest' cannot go below zero.
    if (tlv->length < (number + 1) * 4) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Length is not enough(%u < %u).\r\n", tlv->length, (number + 1) * 4);
        return RSVP_DI_BAD_LEAVES;
    }
    // Bytes of each element behind its address. With two leaves in 20 bytes, 16 / 2 - 4 leaves 4
    // to skip after each; in 12 bytes it leaves none.
    const size_t rest = (tlv->length - 4u) / number - 4u;
    for (uint32_t i = 0; i < number; i++) {
        WIRE_U32(leaves[i]);
        WIRE_SKIP(rest);
    }
    *count = number;
    return RSVP_OK;
}

// The packet is only read there: a neighbour side that sends it takes a copy.
static void TakePacket(const RSVP_PEER_TLV_S &tlv, RSVP_DI_TRANS_MSG_S *trans)
{
    // Points into the received message, so it is valid only as long as that buffer.
    trans->packet = const_cast<uint8_t *>(tlv.value.next);
    trans->packetLength = tlv.length;
}

uint32_t RSVP_DecRsvpDiNmTransMsg(const RSVP_PEER_TLV_S *tlv, RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, trans, local}))
        return RSVP_ERR;
    RSVP_READER_S in = tlv->value;
    WireToCore(in, *trans);
    // The value carries just the interface of arrival, so the other one is marked as unknown and
    // keeps nothing from an earlier use of 'trans'.
    trans->ifIndex = RSVP_NO_IF;
    RSVP_PEER_TLV_S packet{};
    // The result is kept until the type has been checked, so that a wrong type is reported as such
    // even when the TLV is cut short.
    const bool isWhole = RSVP_NextPeerTlv(in, &packet);
    if (packet.type != RSVP_DI_TLV_PACKET)
        return RSVP_FAIL("tlv type error: %u", packet.type);
    // The packet has to fill the rest exactly. The 16 stands for 12 bytes of fixed part and 4 of
    // the packet's head: a packet of 100 bytes needs a value of 116.
    if (!isWhole || RSVP_Left(in) != 0)
        return RSVP_FAIL("message length error(%d != %d)", tlv->length, packet.length + 16);
    TakePacket(packet, trans);
    return RSVP_OK;
}

uint32_t RSVP_ValidateRsvpDiCoreTransMsg(uint32_t present, uint16_t transType, RSVP_LOCAL_DATA_S *)
{
    // Each type adds to what it cannot do without. A path message comes to 0x111, a reservation to
    // 0x1001 and a path tear to 0x11, where leaves may be absent.
    uint32_t needed = RSVP_DI_HAS_PACKET;
    if (HasLeaves(transType))
        needed |= RSVP_DI_HAS_SUBGROUP | RSVP_DI_HAS_LEAVES;
    if (HasResvSubGroup(transType))
        needed |= RSVP_DI_HAS_RESV_SUBGROUP;
    if (transType == RSVP_TRANS_PATHTEAR)
        needed |= RSVP_DI_HAS_SUBGROUP;
    // More than needed does no harm; only a missing part is refused.
    return (present & needed) == needed ? RSVP_OK : RSVP_ERR;
}

// What it holds, or RSVP_NONE: a TLV that does not belong there ends it, and 'ret' tells why.
static uint32_t DecNested(const RSVP_PEER_TLV_S &tlv, RSVP_DI_TRANS_MSG_S *trans, uint32_t *ret,
                          RSVP_LOCAL_DATA_S *local)
{
    *ret = RSVP_OK;
    switch (tlv.type) {
    case RSVP_DI_TLV_PACKET:
        // Nothing is copied: 'trans' refers to the bytes of the TLV.
        TakePacket(tlv, trans);
        return RSVP_DI_HAS_PACKET;
    case RSVP_DI_TLV_FRR_TUNNEL:
        RSVP_TRACE(RSVP_DBG_EVENT, "ftid tlv exists in this DI msg!\r\n");
        RSVP_ReadPadded(tlv.value, [trans](auto &io) { WireBypass(io, *trans); });
        trans->flags |= RSVP_TRANS_HAS_FRR_TUNNEL;
        // The bypass is optional, so it reports no bit; the flag in 'trans' records it instead.
        return 0;
    case RSVP_DI_TLV_LEAVES:
        *ret = RSVP_DecRsvpDiLeafTlv(&trans->leafCount, local->intake.leaves, &tlv, local);
        // The bit is returned even if the list was bad. The caller must look at 'ret' before it
        // relies on the bit or the leaves.
        return RSVP_DI_HAS_LEAVES;
    case RSVP_DI_TLV_SUBGROUP:
        // Sets only the two identifiers and leaves the leaf in the key alone. They are then copied
        // to the message's own fields, which hold them separately.
        RSVP_DecRsvpDiSubGroupId(&tlv, &trans->key.subLsp, local);
        trans->subGroupId = trans->key.subLsp.subGroupId;
        trans->subGroupOrigId = trans->key.subLsp.subGroupOrigId;
        return RSVP_DI_HAS_SUBGROUP;
    case RSVP_DI_TLV_RESV_SUBGROUP: {
        RSVP_RESV_SEND_KEY_S key{};
        RSVP_DecRsvpDiResvSubGroupId(&tlv, &key, local);
        trans->resvSubGroupId = key.words[0];
        trans->resvSubGroupOrigId = key.words[1];
        return RSVP_DI_HAS_RESV_SUBGROUP;
    }
    default:
        *ret = RSVP_ERR;
        return 0;
    }
}

uint32_t RSVP_DecRsvpDiCoreTransMsg(const RSVP_PEER_TLV_S *tlv, RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, trans, local}))
        return RSVP_ERR;
    RSVP_READER_S in = tlv->value;
    WireToNm(in, *trans);
    // A default for messages that name no other leaf: the destination of the LSP counts as its
    // leaf.
    trans->key.subLsp.leafDest = trans->key.destination;

    uint32_t present = 0;
    RSVP_PEER_TLV_S nested{};
    while (RSVP_NextPeerWordTlv(in, &nested)) {
        uint32_t ret = RSVP_OK;
        // A repeated TLV replaces the values of the earlier one, while its bit stays set.
        present |= DecNested(nested, trans, &ret, local);
        if (ret != RSVP_OK)
            return ret;
    }
    // The loop also ends at a damaged TLV, so what was gathered counts only after this check.
    if (RSVP_EndDiNestedWalk(in, nested, "Decode trans msg failed! TlvLen is incorrect!\r\n", local) != RSVP_OK)
        return RSVP_ERR;
    // Done after the walk, as the leaves may stand anywhere among the TLVs. The leaf decoder
    // refuses an empty list, so with the bit set there is a first leaf, and it replaces the
    // default.
    if (trans->transType == RSVP_TRANS_PATHTEAR && (present & RSVP_DI_HAS_LEAVES) != 0)
        trans->key.subLsp.leafDest = local->intake.leaves[0];
    // Comes last because only now is it known which parts were present. On failure 'trans' and the
    // leaves in hand may already be changed, so the caller must not use them.
    return RSVP_ValidateRsvpDiCoreTransMsg(present, trans->transType, local);
}
