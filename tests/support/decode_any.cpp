#include "tests/support/decode_any.h"

#include "basic/codec/rsvp_bas_decode_errmsg.h"
#include "basic/codec/rsvp_bas_decode_notify.h"
#include "basic/codec/rsvp_bas_decode_pathmsg.h"
#include "basic/codec/rsvp_bas_decode_resvmsg.h"
#include "basic/codec/rsvp_bas_decode_resvpart.h"
#include "basic/codec/rsvp_bas_decode_srefresh.h"
#include "basic/codec/rsvp_bas_decode_tear.h"
#include "basic/hello/rsvp_bas_hello.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_packet.h"

bool HasWholeDecoder(uint8_t msgType)
{
    return (msgType >= RSVP_MSG_PATH && msgType <= RSVP_MSG_RESVCONF) || msgType == RSVP_MSG_HELLO ||
           msgType == RSVP_MSG_NOTIFY;
}

uint32_t DecodeWhole(uint8_t msgType, const uint8_t *packet, uint32_t size, RSVP_COMM_MSG_S *msg,
                     RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PKT_INFO_S pkt{};
    switch (msgType) {
    case RSVP_MSG_PATH:
        return RSVP_DecodePathMsg(packet, size, msg, ctx, local);
    case RSVP_MSG_RESV:
        return RSVP_DecodeResvMsg(packet, size, msg, ctx, local);
    case RSVP_MSG_PATHERR:
        return RSVP_DecodePathErrMsg(packet, size, msg, local);
    case RSVP_MSG_RESVERR:
        return RSVP_DecodeResvErrMsg(packet, size, msg, local);
    case RSVP_MSG_PATHTEAR:
        return RSVP_DecodePathTearMsg(packet, size, msg, local);
    case RSVP_MSG_RESVTEAR:
        return RSVP_DecodeResvTearMsg(packet, size, msg, local);
    case RSVP_MSG_RESVCONF:
        pkt.usPktLen = static_cast<uint16_t>(size);
        pkt.pucPkt = const_cast<uint8_t *>(packet); // only read
        return RSVP_DecodeResvConfMsg(&pkt, msg, local);
    case RSVP_MSG_HELLO:
        return RSVP_DecodeHelloMsg(packet, size, msg, local);
    case RSVP_MSG_NOTIFY:
        return RSVP_DecodeNotifyMsg(packet, size, msg, local);
    default:
        return RSVP_ERR;
    }
}

uint32_t DecodePart(uint8_t msgType, const uint8_t *objects, int32_t size, RSVP_COMM_MSG_S *msg,
                    RSVP_RESV_DECODE_INFO_S *info, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint16_t kHeads = 28;
    RSVP_PKT_INFO_S pkt{};
    pkt.ucMsgType = msgType;
    uint16_t cacheOffset = kHeads;
    *info = {};
    info->nextFree = info->pool;
    info->leadingOffset = kHeads;
    switch (msgType) {
    case RSVP_MSG_PATH:
        return RSVP_DecodePathMsgPart(objects, size, msg, &cacheOffset, ctx, local);
    case RSVP_MSG_RESV:
        return RSVP_DecodeResvMsgPart(objects, size, info, ctx, local);
    case RSVP_MSG_PATHERR:
        return RSVP_DecodePathErrMsgPart(objects, size, msg, local);
    case RSVP_MSG_RESVERR:
        return RSVP_DecodeResvErrMsgPart(objects, size, msg, local);
    case RSVP_MSG_PATHTEAR:
        return RSVP_DecodePathTearMsgPart(objects, size, msg, local);
    case RSVP_MSG_RESVTEAR:
        return RSVP_DecodeResvTearMsgPart(&pkt, objects, size, info, ctx, local);
    case RSVP_MSG_SREFRESH:
        return RSVP_DecodeSRefreshMsg(objects, size, msg, ctx, local);
    case RSVP_MSG_NOTIFY:
        return RSVP_DecodeNotifyMsgPart(objects, size, msg, local);
    default:
        return RSVP_OK;
    }
}
