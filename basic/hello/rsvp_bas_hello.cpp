#include "basic/hello/rsvp_bas_hello.h"

#include "basic/capture/rsvp_bas_tracksource_codec.h"
#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/codec/rsvp_bas_decode_walk.h"
#include "basic/codec/rsvp_bas_encdec_hello.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "core/hello/rsvp_cor_hello.h"
#include "core/hello/rsvp_cor_hello_timer.h"
#include "core/intake/rsvp_cor_proc_send.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_if_stat.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_packet.h"

static constexpr RSVP_SOURCE_S kSource{1026, "rsvp_bas_hello"};

// Sending

// What this router says of graceful restart: it helps others, and is never restarting itself.
static uint32_t AddGrObjects(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if ((local->hello.GrSupport & RSVP_GR_SUPPORTED) == 0)
        return RSVP_OK;
    const RSVP_HELLO_PEER_S peer = RSVP_FindHelloPeer({msg->srcAddr, msg->dstAddr}, local);
    if (!peer) {
        RSVP_TRACE(RSVP_DBG_GR, "Neighbor doesn't exist! LocalAddr:0x%x, NbrAddr:0x%x.", msg->srcAddr, msg->dstAddr);
        return RSVP_ERR;
    }
    RSVP_AddObjForGrInHelloMsg(msg, peer.gr->state, local);
    return RSVP_OK;
}

static void CountSentHello(uint32_t cType, uint32_t outIfIndex, RSVP_LOCAL_DATA_S *local)
{
    bool isAck = cType == RSVP_HELLO_ACK;
    RSVP_PKT_COUNT_S &sent = local->intake.p2pCount.sent;
    RSVP_CountUp(isAck ? sent.helloAck : sent.helloRequest);
    if (RSVP_IFENTRY_STAT_INFO_S *counts = RSVP_GetIfentryStatInfoByIfIndex(outIfIndex, local))
        RSVP_CountUp(isAck ? counts->helloAck.sent : counts->helloRequest.sent);
}

uint32_t RSVP_SendHelloMsg(const uint32_t *localAddr, const uint32_t *nbrAddr, uint32_t outIfIndex,
                           RSVP_NBR_HELLO_INFO_S *hello, uint32_t mode, uint32_t isFar, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kAnyDistance = 255;
    if (RSVP_AnyNull({localAddr, nbrAddr, hello, local}))
        return RSVP_ERR;
    if (mode < RSVP_HELLO_SEND_REQUEST || mode > RSVP_HELLO_SEND_DISABLE)
        return RSVP_ASSERT("hello of mode %u", mode);
    RSVP_TRACE(RSVP_DBG_HELLO, "send hello message(ctype = %u, dst addr = 0x%x).", mode, *nbrAddr);

    bool isDisable = mode == RSVP_HELLO_SEND_DISABLE;
    uint8_t cType = mode == RSVP_HELLO_SEND_ACK ? RSVP_HELLO_ACK : RSVP_HELLO_REQUEST;
    RSVP_MSG_OWNER msg{RSVP_CheckAndMallocHelloMsg(localAddr, nbrAddr, hello, cType, local), local};
    if (!msg || RSVP_InitCommStruct(msg.get(), RSVP_MSG_HELLO, local) != RSVP_OK)
        return RSVP_ERR;
    msg->head.versionFlags = 0x10;
    msg->ipTtl = *localAddr == local->LsrId || isFar != 0 ? kAnyDistance : 1;
    msg->head.sendTtl = msg->ipTtl;
    msg->srcAddr = *localAddr;
    msg->dstAddr = *nbrAddr;
    msg->outIfIndex = outIfIndex;
    msg->hello.cType = cType;
    msg->hello.srcInstance = hello->localInstance;
    msg->hello.dstInstance = isDisable ? 0 : hello->dstInstance;
    RSVP_MarkPresent(msg.get(), RSVP_HAS_HELLO);
    if (!isDisable && AddGrObjects(msg.get(), local) != RSVP_OK)
        return RSVP_ERR;
    if (local->capture.trkSrcSwitch == 1)
        RSVP_MarkPresent(msg.get(), RSVP_HAS_NEIGHBOUR_INFO);

    uint16_t length = 0;
    if (RSVP_EncodePacket(msg.get(), &length, local) != RSVP_OK ||
        RSVP_NmSendHelloMsg(msg.get(), length, local) != RSVP_OK)
        return RSVP_ERR;
    hello->lastSentCType = cType;
    CountSentHello(cType, outIfIndex, local);
    return RSVP_OK;
}

uint32_t RSVP_NmSendHelloMsg(const RSVP_COMM_MSG_S *msg, uint16_t length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PKT_INFO_S pkt{};
    pkt.uiInIfIndex = RSVP_NO_IF;
    pkt.uiOutIfIndex = msg->outIfIndex;
    pkt.uiSrcAddr = msg->srcAddr;
    pkt.uiLocalAddr = msg->srcAddr;
    pkt.uiDstAddr = msg->dstAddr;
    pkt.uiHopAddr = msg->dstAddr;
    pkt.usPktLen = length;
    pkt.usIpHdrLen = RSVP_IP_HEAD;
    pkt.ucMsgType = RSVP_MSG_HELLO;
    pkt.ucTtl = msg->ipTtl;
    pkt.pucPkt = local->frame.packetBuffer;
    if (RSVP_NmSendSockPkt(&pkt, nullptr, local) != RSVP_OK)
        return RSVP_FAIL("Send Hello message failed(LocalAddr = 0x%x, NbrAddr = 0x%x)", msg->srcAddr, msg->dstAddr);
    return RSVP_OK;
}

// Encoding

uint32_t RSVP_EncRestartCapObjProc(const uint32_t *times, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({times, place, length, local}))
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_RESTART_CAP, 1);
    WIRE_U32(times[0]);
    WIRE_U32(times[1]);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncCapabilityObjProc(const uint32_t *flags, uint8_t *place, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({flags, place, length, local}))
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_CAPABILITY, 1);
    WIRE_U32(*flags);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncHelloMsgProc(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, packet, length, local}))
        return RSVP_ERR;
    const RSVP_HELLO_PART_S &hello = msg->hello;
    if (!RSVP_IsPresent(msg, RSVP_HAS_HELLO))
        return RSVP_ASSERT("a Hello without its object");

    auto next = [&] { return packet + RSVP_IP_HEAD + RSVP_COMMON_HEAD + *length; };
    const uint32_t instances[] = {hello.srcInstance, hello.dstInstance};
    const uint32_t times[] = {hello.restartTime, hello.recoveryTime};
    if (RSVP_EncInstanceObjProc(instances, hello.cType, next(), length, local) != RSVP_OK)
        return RSVP_ERR;
    if (RSVP_IsPresent(msg, RSVP_HAS_RESTART_CAP) && RSVP_EncRestartCapObjProc(times, next(), length, local) != RSVP_OK)
        return RSVP_ERR;
    if (RSVP_IsPresent(msg, RSVP_HAS_CAPABILITY) &&
        RSVP_EncCapabilityObjProc(&hello.capabilityFlags, next(), length, local) != RSVP_OK)
        return RSVP_ERR;
    if (RSVP_EncNbrInfoTrkSrcObjProc(msg, next(), length, local) != RSVP_OK)
        return RSVP_ERR;

    if (RSVP_FinishPacket(msg, packet, length, local) != RSVP_OK)
        return RSVP_ERR;
    msg->ipHeadLength = RSVP_IP_HEAD;
    msg->packetLength = *length;
    return RSVP_OK;
}

// Decoding

uint32_t RSVP_DecodeHelloMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({packet, msg, local}))
        return RSVP_ERR;
    RSVP_READER_S objects{};
    if (!RSVP_OpenMessage(packet, length, &objects))
        return RSVP_FAIL("Invalid pucMsgBuf length.");
    RSVP_READER_S io{packet + 12, packet + RSVP_IP_HEAD, true};
    WIRE_U32(msg->srcAddr);
    WIRE_U32(msg->dstAddr);
    msg->ipTtl = packet[8];
    msg->ipHeadLength = (packet[0] & 0x0Fu) * 4;
    msg->packetLength = length;
    msg->head.msgType = RSVP_MSG_HELLO;

    RSVP_DECODE_CTX_S ctx{};
    RSVP_OBJECT_S object{};
    RSVP_STEP step = RSVP_STEP_END;
    while ((step = RSVP_NextObject(objects, object)) == RSVP_STEP_PART) {
        if (object.head.length == sizeof(object.head))
            RSVP_TraceNullObject(object.head, "hello", local);
        else
            (void)RSVP_DecodeHelloMsgObject(object.body, object.head, msg, &ctx, local);
    }
    if (step == RSVP_STEP_BAD) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
        return RSVP_FAIL("Invalid object length.");
    }
    if (!RSVP_IsPresent(&ctx, RSVP_HAS_HELLO)) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_MANDATORY, local);
        return RSVP_FAIL("[RSVP_HELLO]: Missing mandatory objects in hello message(ObjMask = %u).", ctx.mask.words[0]);
    }
    msg->mask = ctx.mask;
    return RSVP_OK;
}

uint32_t RSVP_DecodeHelloMsgObject(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}))
        return RSVP_ERR;
    switch (head.classNum) {
    case RSVP_CLASS_HELLO: {
        uint32_t result = RSVP_DecodeHelloObj(body, head, msg, ctx, local);
        msg->hello.cType = head.cType; // of the last one, whether accepted or not
        return result;
    }
    case RSVP_CLASS_RESTART_CAP:
        return RSVP_DecodeRestartCapObj(body, head, msg, ctx, local);
    case RSVP_CLASS_CAPABILITY:
        return RSVP_DecodeCapabilityObj(body, head, msg, ctx, local);
    case RSVP_CLASS_INTEGRITY: // checked before the Hello came here
        return RSVP_OK;
    default:
        return RSVP_DecodeHelloMsgExt(body, head, msg, ctx, local);
    }
}

// Each object counts once, in its known C-Types. What is refused is kept for the operator.
static uint32_t CheckObject(RSVP_OBJ_HEAD_S head, uint32_t object, uint8_t highestCType, uint16_t leastLength,
                            RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsPresent(ctx, object) || head.cType == 0 || head.cType > highestCType)
        return RSVP_Refuse(RSVP_BAD_CTYPE, head, ctx, local);
    if (head.length < leastLength)
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "encounter invalid object length.");
    RSVP_MarkPresent(ctx, object);
    return RSVP_OK;
}

uint32_t RSVP_DecodeHelloObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}) ||
        CheckObject(head, RSVP_HAS_HELLO, RSVP_HELLO_ACK, 12, ctx, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U32(msg->hello.srcInstance);
    WIRE_U32(msg->hello.dstInstance);
    return RSVP_OK;
}

uint32_t RSVP_DecodeRestartCapObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                  RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}) || CheckObject(head, RSVP_HAS_RESTART_CAP, 1, 12, ctx, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U32(msg->hello.restartTime);
    WIRE_U32(msg->hello.recoveryTime);
    return RSVP_OK;
}

uint32_t RSVP_DecodeCapabilityObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                  RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kKnownFlags = 0x7;
    if (RSVP_AnyNull({body, msg, ctx, local}) || CheckObject(head, RSVP_HAS_CAPABILITY, 1, 8, ctx, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    WIRE_U32(msg->hello.capabilityFlags);
    msg->hello.capabilityFlags &= kKnownFlags;
    return RSVP_OK;
}

uint32_t RSVP_DecodeHelloMsgExt(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}))
        return RSVP_ERR;
    if (head.classNum == RSVP_CLASS_NBR_INFO)
        return RSVP_DecNbrInfoTrkSrcObj(body, head, msg, ctx, local);
    RSVP_TRACE(RSVP_DBG_ERROR, "Unexpected object received.(class-num = %u, C-type = %u).", head.classNum, head.cType);
    return RSVP_OK;
}

uint32_t RSVP_ValidateHelloMsg(const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (msg->dstAddr == local->LsrId) {
        if ((local->hello.GrSupport & RSVP_GR_SUPPORTED) != 0)
            return RSVP_OK;
        RSVP_TRACE(RSVP_DBG_HELLO, "[RSVP_HELLO]: Hello message will be discarded for GR is not enabled.");
        return RSVP_ERR;
    }
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(msg->inIfIndex, local);
    if (!ifEntry) {
        RSVP_TRACE(RSVP_DBG_HELLO, "[RSVP_HELLO]: Failed to get ifentry whose index is %x.", msg->inIfIndex);
        return RSVP_ERR;
    }
    if (ifEntry->helloEnable == 0) {
        RSVP_TRACE(RSVP_DBG_HELLO,
                   "[RSVP_HELLO]: Hello message will be discarded for hello is not enabled on interface(ifIndex = "
                   "0x%x).",
                   msg->inIfIndex);
        return RSVP_ERR;
    }
    return RSVP_OK;
}
