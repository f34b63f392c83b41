#include "basic/codec/rsvp_bas_decode_walk.h"

#include <algorithm>

#include "basic/codec/rsvp_bas_encdec_head.h"

static constexpr RSVP_SOURCE_S kSource{1009, "rsvp_bas_decode_walk"};

void RSVP_TraceNullObject(RSVP_OBJ_HEAD_S head, const char *msgName, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_OBJECT, "Null object header(class-num = %u c-type = %u) was received in %s msg.", head.classNum,
               head.cType, msgName);
}

size_t RSVP_LeadingLength(RSVP_READER_S objects)
{
    RSVP_READER_S in = objects;
    RSVP_OBJECT_S object{};
    const uint8_t *behind = in.next; // an empty object counts only in front of another leading one
    while (RSVP_NextObject(in, object) == RSVP_STEP_PART) {
        if (object.head.length == sizeof(object.head))
            continue;
        uint8_t classNum = object.head.classNum;
        if (classNum != RSVP_CLASS_INTEGRITY && classNum != RSVP_CLASS_MESSAGE_ID &&
            classNum != RSVP_CLASS_MESSAGE_ID_ACK)
            break;
        behind = in.next;
    }
    return static_cast<size_t>(behind - objects.next);
}

bool RSVP_IsLeading(const RSVP_DECODE_CTX_S *ctx)
{
    RSVP_OBJECT_SET_S others = ctx->mask;
    RSVP_ClearObject(others, RSVP_HAS_INTEGRITY);
    RSVP_ClearObject(others, RSVP_HAS_MESSAGE_ID_ACK);
    RSVP_ClearObject(others, RSVP_HAS_MESSAGE_ID_NACK);
    return others.words[0] == 0 && others.words[1] == 0;
}

bool RSVP_OpenMessage(const uint8_t *packet, uint32_t length, RSVP_READER_S *objects)
{
    *objects = {};
    if (length < RSVP_IP_HEAD + RSVP_COMMON_HEAD)
        return false;
    uint32_t ipHeader = (packet[0] & 0x0Fu) * 4;
    if (ipHeader < RSVP_IP_HEAD || ipHeader + RSVP_COMMON_HEAD > length)
        return false;
    *objects = {packet + ipHeader + RSVP_COMMON_HEAD, packet + length, true};
    return true;
}

uint32_t RSVP_Refuse(RSVP_REFUSAL_S refusal, RSVP_OBJ_HEAD_S head, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (refusal.errPkt != RSVP_ERRPKT_NONE)
        RSVP_RecordRcvPacket(refusal.errPkt, local);
    if (refusal.code != 0)
        RSVP_AnswerObject(refusal.code, refusal.value, head, ctx, local);
    return RSVP_ERR;
}

void RSVP_RecordRcvPacket(uint8_t errPkt, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_RCV_PACKET_S &rcv = local->codec.rcvPacket;
    RSVP_RecordErrorPacket(rcv.msgType, errPkt, rcv.source, rcv.dest, rcv.packet, rcv.length, local);
}

void RSVP_AnswerObject(uint8_t code, uint16_t value, RSVP_OBJ_HEAD_S head, RSVP_DECODE_CTX_S *ctx,
                       RSVP_LOCAL_DATA_S *local)
{
    ctx->isAnswered = 1;
    ctx->errorCode = code;
    ctx->errorValue = value == RSVP_VALUE_IS_OBJECT ? static_cast<uint16_t>(head.classNum << 8 | head.cType) : value;
    RSVP_TRACE(RSVP_DBG_PATHERR, "Decode ERR! ERR_CODE = %d, ERR_CLASS_NUM = %d, ERR_CTYPE = %d \r\n", code,
               head.classNum, head.cType);
}

// Where the digest or the password of an object begins; 0 for a class without one.
static size_t SecretOffset(uint8_t classNum)
{
    static constexpr size_t kBeforeDigest = 20;   // of an INTEGRITY: head, flags, key identifier, sequence number
    static constexpr size_t kBeforePassword = 12; // of a POLICY_DATA: head and policy element head
    return classNum == RSVP_CLASS_INTEGRITY ? kBeforeDigest : classNum == RSVP_CLASS_POLICY_DATA ? kBeforePassword : 0;
}

RSVP_READER_S RSVP_NextSecret(RSVP_READER_S &objects)
{
    RSVP_OBJECT_S object{};
    while (true) {
        RSVP_STEP step = RSVP_NextObject(objects, object);
        if (step == RSVP_STEP_END)
            return {nullptr, nullptr, false};
        const uint8_t *start = object.body - sizeof(RSVP_OBJ_HEAD_S);
        size_t offset = SecretOffset(object.head.classNum);
        // What cannot be an object is the header of a message inside a Bundle, or an object that was forged or cut
        // short and may reach to the end.
        if (step == RSVP_STEP_BAD && offset == 0 && start[0] >> 4 == 1 && RSVP_Take(objects, RSVP_COMMON_HEAD))
            continue;
        if (step == RSVP_STEP_BAD)
            objects.next = objects.end;
        if (offset != 0 && static_cast<size_t>(objects.next - start) > offset)
            return {start + offset, objects.next, true};
    }
}

static void MaskObjects(uint8_t *packet, size_t length)
{
    if (length <= RSVP_COMMON_HEAD)
        return;
    RSVP_READER_S objects{packet + RSVP_COMMON_HEAD, packet + length, true};
    for (RSVP_READER_S secret = RSVP_NextSecret(objects); secret.ok; secret = RSVP_NextSecret(objects))
        std::fill_n(packet + (secret.next - packet), RSVP_Left(secret), static_cast<uint8_t>('*'));
}

static RSVP_MSG_HEAD_S HeadAt(const uint8_t *message, size_t length)
{
    RSVP_READER_S in{message, message + length, true};
    RSVP_MSG_HEAD_S head{};
    RSVP_WireMsgHead(in, head);
    return head;
}

void RSVP_MaskSecrets(uint8_t *packet, size_t length)
{
    if (!packet)
        return;
    // The header of a message inside a Bundle may read as that of a long object, so these are walked by their lengths.
    for (size_t at = RSVP_COMMON_HEAD; HeadAt(packet, length).msgType == RSVP_MSG_BUNDLE && at < length;) {
        const size_t size = std::min<size_t>(HeadAt(packet + at, length - at).length, length - at);
        if (size < RSVP_COMMON_HEAD)
            break;
        MaskObjects(packet + at, size);
        at += size;
    }
    MaskObjects(packet, length);
}
