#include "basic/codec/rsvp_bas_encode.h"

#include "basic/codec/rsvp_bas_encdec_auth.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/codec/rsvp_bas_encode_err.h"
#include "basic/codec/rsvp_bas_encode_path.h"
#include "basic/codec/rsvp_bas_encode_resv.h"
#include "basic/codec/rsvp_bas_encode_send.h"
#include "basic/hello/rsvp_bas_hello.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_msg.h"
#include "platform/host.h"
#include "platform/number.h"

uint32_t RSVP_EncodePacket(RSVP_COMM_MSG_S *msg, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, length, local}))
        return RSVP_ERR;
    uint8_t *packet = local->frame.packetBuffer;
    switch (msg->head.msgType) {
    case RSVP_MSG_PATH:
    case RSVP_MSG_RECOVERY_PATH:
        return RSVP_EncodePathMsg(msg, packet, length, local);
    case RSVP_MSG_RESV:
        return RSVP_EncodeResvMsg(msg, packet, length, local);
    case RSVP_MSG_PATHERR:
        return RSVP_EncodePathErrMsg(msg, packet, length, local);
    case RSVP_MSG_RESVERR:
        return RSVP_EncodeResvErrMsg(msg, packet, length, local);
    case RSVP_MSG_PATHTEAR:
        return RSVP_EncodePathTearMsg(msg, packet, length, local);
    case RSVP_MSG_RESVTEAR:
        return RSVP_EncodeResvTearMsg(msg, packet, length, local);
    case RSVP_MSG_RESVCONF:
        return RSVP_OK; // built from the path state block instead, by RSVP_EncResvConfMsg
    case RSVP_MSG_ACK:
        return RSVP_EncodeAckMsg(msg, packet, length, local);
    case RSVP_MSG_SREFRESH:
        return RSVP_EncSRefreshMsgProc(msg, packet, length, local);
    case RSVP_MSG_HELLO:
        return RSVP_EncHelloMsgProc(msg, packet, length, local);
    case RSVP_MSG_CHALLENGE:
        return RSVP_EncChallengeMsgProc(msg, packet, length, local);
    case RSVP_MSG_RESPONSE:
        return RSVP_EncResponseMsgProc(msg, packet, length, local);
    default:
        return RSVP_ASSERT("message type %u has no encoder", msg->head.msgType);
    }
}

uint32_t RSVP_EncObjHeadForm(uint8_t *place, uint8_t classNum, uint8_t cType, uint16_t length, RSVP_LOCAL_DATA_S *)
{
    if (RSVP_AnyNull({place}))
        return RSVP_ERR;
    RSVP_WRITER_S io{place, place + sizeof(RSVP_OBJ_HEAD_S), true};
    WIRE_U16(length);
    WIRE_U8(classNum);
    WIRE_U8(cType);
    return RSVP_OK;
}

uint32_t RSVP_EncodeRsvpHeader(const RSVP_MSG_HEAD_S *head, uint8_t *place, RSVP_LOCAL_DATA_S *)
{
    if (RSVP_AnyNull({head, place}))
        return RSVP_ERR;
    RSVP_WRITER_S io{place, place + RSVP_COMMON_HEAD, true};
    RSVP_MSG_HEAD_S unsummed = *head;
    unsummed.checksum = 0; // computed when the packet is sent
    RSVP_WireMsgHead(io, unsummed);
    return RSVP_OK;
}

static void WriteIpHeader(uint8_t *place, uint32_t headLength, uint16_t totalLength, uint32_t source,
                          uint32_t destination, uint8_t ttl)
{
    static constexpr uint8_t kInternetControl = 0xC0; // type of service
    static constexpr uint8_t kProtocolRsvp = 46;
    RSVP_WRITER_S io{place, place + headLength, true};
    auto versionAndLength = static_cast<uint8_t>(0x40 | headLength / 4);
    uint32_t notFragmented = 0;
    uint16_t checksum = 0; // computed when the packet is sent
    WIRE_U8(versionAndLength);
    WIRE_U8(kInternetControl);
    WIRE_U16(totalLength);
    WIRE_U32(notFragmented);
    WIRE_U8(ttl);
    WIRE_U8(kProtocolRsvp);
    WIRE_U16(checksum);
    WIRE_U32(source);
    WIRE_U32(destination);
}

uint8_t *RSVP_EncapCommonIpHdr(uint8_t *place, uint16_t totalLength, uint32_t source, uint32_t destination, uint8_t ttl,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({place, local}))
        return place;
    WriteIpHeader(place, RSVP_IP_HEAD, totalLength, source != 0 ? source : local->LsrId, destination, ttl);
    return place;
}

uint8_t *RSVP_EncapIpAlertHdr(uint8_t *place, uint16_t totalLength, uint32_t source, uint32_t destination, uint8_t ttl,
                              RSVP_LOCAL_DATA_S *)
{
    static constexpr uint32_t kRouterAlert = 0x94040000; // type 148, length 4, "every router shall examine this packet"
    if (RSVP_AnyNull({place}))
        return place;
    WriteIpHeader(place, RSVP_IP_HEAD_ALERT, totalLength, source, destination, ttl);
    RSVP_WRITER_S io{place + RSVP_IP_HEAD, place + RSVP_IP_HEAD_ALERT, true};
    WIRE_U32(kRouterAlert);
    return place;
}

uint32_t RSVP_CalcCheckSum(const uint8_t *ipHeader, uint32_t length, RSVP_LOCAL_DATA_S *)
{
    if (RSVP_AnyNull({ipHeader}))
        return RSVP_ERR;
    return QOD_INET_Cksum(ipHeader, length);
}

uint32_t RSVP_FinishMessage(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint32_t ipHead, uint16_t *length,
                            RSVP_LOCAL_DATA_S *local)
{
    if (*length > RSVP_OBJECTS_MAX)
        return RSVP_ERR;
    msg->head.length = static_cast<uint16_t>(*length + RSVP_COMMON_HEAD);
    if (RSVP_EncodeRsvpHeader(&msg->head, packet + ipHead, local) != RSVP_OK)
        return RSVP_ERR;
    *length = static_cast<uint16_t>(msg->head.length + ipHead);
    return RSVP_OK;
}

uint32_t RSVP_FinishPacket(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_FinishMessage(msg, packet, RSVP_IP_HEAD, length, local) != RSVP_OK)
        return RSVP_ERR;
    RSVP_EncapCommonIpHdr(packet, *length, msg->srcAddr, msg->dstAddr, msg->ipTtl, local);
    return RSVP_OK;
}
