#include "basic/codec/rsvp_bas_encode_send.h"

#include <cstring>

#include "basic/codec/rsvp_bas_encdec_auth.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/codec/rsvp_bas_encdec_head.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/codec/rsvp_bas_encode_obj.h"
#include "core/backup/rsvp_cor_ha_rbackup_if.h"
#include "core/reliable/rsvp_cor_auth.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_auth.h"
#include "include/rsvp_type_packet.h"
#include "platform/host.h"
#include "platform/number.h"

static constexpr RSVP_SOURCE_S kSource{1020, "rsvp_bas_encode_send"};

static constexpr uint32_t kMessageIdLength = 12;
static constexpr uint32_t kIntegrityHead = 20; // an INTEGRITY object without its digest

uint32_t RSVP_EncMsgidObjProc(const RSVP_MESSAGE_ID_S *messageId, uint8_t *place, uint16_t *length,
                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({messageId, place, length, local}))
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_MESSAGE_ID, 1);
    RSVP_WireMessageId(io, *messageId);
    WIRE_U32(messageId->id);
    return RSVP_CloseObject(io, place, length);
}

static uint32_t EncodeAnswers(const RSVP_SLIST_S<RSVP_MSGID_ACK_NODE_S> *list, uint8_t cType, uint8_t *place,
                              uint16_t *length)
{
    for (const RSVP_MSGID_ACK_NODE_S &answer : *list) {
        RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_MESSAGE_ID_ACK, cType);
        RSVP_WireMessageId(io, answer);
        WIRE_U32(answer.id);
        if (RSVP_CloseObject(io, place, length) != RSVP_OK)
            return RSVP_ERR;
        place = io.next;
    }
    return RSVP_OK;
}

uint32_t RSVP_EncMesgIDAckObjProc(const RSVP_SLIST_S<RSVP_MSGID_ACK_NODE_S> *list, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({list, place, length, local}))
        return RSVP_ERR;
    return EncodeAnswers(list, RSVP_MESSAGE_ID_ACK, place, length);
}

uint32_t RSVP_EncMesgIDNAckObjProc(const RSVP_SLIST_S<RSVP_MSGID_ACK_NODE_S> *list, uint8_t *place, uint16_t *length,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({list, place, length, local}))
        return RSVP_ERR;
    return EncodeAnswers(list, RSVP_MESSAGE_ID_NACK, place, length);
}

uint32_t RSVP_EncMesgIDListObjProc(const RSVP_SLIST_S<RSVP_MSGID_LIST_NODE_S> *list, uint8_t *place, uint16_t *length,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({list, place, length, local}))
        return RSVP_ERR;
    const RSVP_MSGID_LIST_NODE_S *node = RSVP_SListFirst(*list);
    if (!node)
        return RSVP_ERR;
    RSVP_WRITER_S io = RSVP_OpenObject(place, *length, RSVP_CLASS_MESSAGE_ID_LIST, 1);
    RSVP_WireMessageId(io, *node);
    for (uint32_t i = 0; i < node->count && io.ok; i++)
        WIRE_U32(node->ids[i]);
    return RSVP_CloseObject(io, place, length);
}

uint32_t RSVP_EncodeAckMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, packet, length, local}))
        return RSVP_ERR;
    auto next = [&] { return packet + RSVP_IP_HEAD + RSVP_COMMON_HEAD + *length; };
    if (RSVP_IsPresent(msg, RSVP_HAS_MESSAGE_ID_ACK))
        (void)RSVP_EncMesgIDAckObjProc(&msg->ack.ackList, next(), length, local);
    if (RSVP_IsPresent(msg, RSVP_HAS_MESSAGE_ID_NACK))
        (void)RSVP_EncMesgIDNAckObjProc(&msg->ack.nackList, next(), length, local);
    if (RSVP_EncKeptObjects(msg, next(), length, local) != RSVP_OK)
        return RSVP_ERR;
    return RSVP_FinishPacket(msg, packet, length, local);
}

uint32_t RSVP_EncSRefreshMsgProc(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, packet, length, local}))
        return RSVP_ERR;
    if (!RSVP_IsPresent(msg, RSVP_HAS_MESSAGE_ID_LIST))
        (void)RSVP_ASSERT("summary refresh without a list of identifiers");
    auto next = [&] { return packet + RSVP_IP_HEAD + RSVP_COMMON_HEAD + *length; };
    if (RSVP_EncKeptObjects(msg, next(), length, local) != RSVP_OK)
        return RSVP_ERR;
    const auto &idList = msg->srefresh.idList;
    if (RSVP_SListFirst(idList) && RSVP_EncMesgIDListObjProc(&idList, next(), length, local) != RSVP_OK)
        return RSVP_ERR;
    if (RSVP_FinishPacket(msg, packet, length, local) != RSVP_OK)
        return RSVP_ERR;
    msg->packetLength = *length;
    return RSVP_OK;
}

static uint16_t ReadU16(const uint8_t *at)
{
    return static_cast<uint16_t>(at[0] << 8 | at[1]);
}
static void WriteU16(uint8_t *at, uint32_t value)
{
    at[0] = static_cast<uint8_t>(value >> 8);
    at[1] = static_cast<uint8_t>(value);
}

// What one transmission puts in front of the stored objects.
struct INSERTS_S {
    bool hasIntegrity;
    bool hasMessageId;
    uint32_t digestLength;
    uint32_t bytes; // of both objects
    RSVP_INTEGRITY_S integrity;
};

static uint32_t ChooseInserts(const RSVP_PKT_INFO_S *pkt, const RSVP_CFG_AUTH_S *auth, const RSVP_ADDR_S *sendAddr,
                              INSERTS_S *inserts, RSVP_LOCAL_DATA_S *local)
{
    inserts->hasMessageId = pkt->uiMsgIdEpoch != 0;
    inserts->bytes = inserts->hasMessageId ? kMessageIdLength : 0;
    if (!auth)
        return RSVP_OK;
    if (!sendAddr)
        return RSVP_ASSERT("no address to authenticate a packet for");
    if (RSVP_GetSendAuthKeyId(sendAddr, auth, inserts->integrity.keyId, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_AUTH, "Get send auth key id failed!");
        return RSVP_OK;
    }
    inserts->digestLength = RSVP_GetAuthDigstLen(auth, local);
    if (inserts->digestLength == 0 || inserts->digestLength > sizeof(inserts->integrity.digest))
        return RSVP_ERR; // the neighbour demands a digest: without one the packet is worth nothing
    inserts->hasIntegrity = true;
    inserts->integrity.flags = auth->handshake != 0 ? RSVP_INTEGRITY_HANDSHAKE : 0;
    inserts->bytes += kIntegrityHead + inserts->digestLength;
    return RSVP_OK;
}

// Moves the stored packet into the packet buffer, with a gap behind the common header. It may stand there already.
static void MoveApart(RSVP_PKT_INFO_S *pkt, uint32_t gap, RSVP_LOCAL_DATA_S *local)
{
    uint8_t *buffer = local->frame.packetBuffer;
    uint32_t heads = pkt->usIpHdrLen + RSVP_COMMON_HEAD;
    std::memmove(buffer + heads + gap, pkt->pucPkt + heads, pkt->usPktLen - heads);
    std::memmove(buffer, pkt->pucPkt, heads);
    pkt->pucPkt = buffer;
    pkt->usPktLen = static_cast<uint16_t>(pkt->usPktLen + gap);
    WriteU16(buffer + 2, pkt->usPktLen);
    WriteU16(buffer + pkt->usIpHdrLen + 6, static_cast<uint32_t>(pkt->usPktLen - pkt->usIpHdrLen));
}

// Takes the next sequence number of the sending address. The low word never becomes all ones; a new high word is told
// to the standby at once, so that a switchover cannot use old numbers again.
static void TakeSequence(uint8_t *sequence, RSVP_ADDR_S *sendAddr, RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    RSVP_WRITER_S io{sequence, sequence + 8, true};
    WIRE_U32(sendAddr->authSeqHigh);
    WIRE_U32(sendAddr->authSeqLow);
    sendAddr->authSeqLow++;
    if (sendAddr->authSeqLow != 0xFFFFFFFF)
        return;
    sendAddr->authSeqHigh++;
    sendAddr->authSeqLow = 0;
    if (sendAddr->address == local->LsrId)
        (void)RSVP_HA_RealBkpUpdateAddr(sendAddr, local);
    else
        (void)RSVP_HA_RealBkpUpdateIFEntry(ifEntry, local);
}

uint32_t RSVP_ReEncodePacket(RSVP_PKT_INFO_S *pkt, const RSVP_CFG_AUTH_S *auth, RSVP_IFENTRY_S *ifEntry,
                             RSVP_ADDR_S *sendAddr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, local}) || RSVP_AnyNull({pkt->pucPkt}))
        return RSVP_ERR;
    if (pkt->ucMsgType != RSVP_MSG_RESVCONF)
        pkt->usPktLen = ReadU16(pkt->pucPkt + 2);
    pkt->usIpHdrLen = static_cast<uint16_t>((pkt->pucPkt[0] & 0x0F) * 4);
    if (pkt->usIpHdrLen < RSVP_IP_HEAD || pkt->usPktLen < pkt->usIpHdrLen + RSVP_COMMON_HEAD)
        return RSVP_ASSERT("%u bytes are no packet", pkt->usPktLen);

    INSERTS_S inserts{};
    if (ChooseInserts(pkt, auth, sendAddr, &inserts, local) != RSVP_OK || pkt->usPktLen + inserts.bytes > 0xFFFF)
        return RSVP_ERR;
    bool isCapable = (local->config.CapFlag & RSVP_CAP_SREFRESH) != 0 && pkt->ucFrrInUse != 1;
    pkt->pucPkt[pkt->usIpHdrLen] = isCapable ? RSVP_VERSION_1 | RSVP_REFRESH_REDUCTION_CAPABLE : RSVP_VERSION_1;
    if (inserts.bytes != 0)
        MoveApart(pkt, inserts.bytes, local);

    uint8_t *message = pkt->pucPkt + pkt->usIpHdrLen;
    uint16_t written = 0;
    WriteU16(message + 2, 0);
    if (inserts.hasIntegrity) {
        TakeSequence(inserts.integrity.sequence, sendAddr, ifEntry, local);
        (void)RSVP_EncIntegrityObjProc(&inserts.integrity, message + RSVP_COMMON_HEAD, &written, inserts.digestLength,
                                       local);
    }
    if (inserts.hasMessageId) {
        const RSVP_MESSAGE_ID_S messageId{pkt->ucMsgIdFlags, pkt->uiMsgIdEpoch, pkt->uiMsgId};
        (void)RSVP_EncMsgidObjProc(&messageId, message + RSVP_COMMON_HEAD + written, &written, local);
    }
    if (!inserts.hasIntegrity)
        WriteU16(message + 2, QOD_INET_Cksum(message, static_cast<uint32_t>(pkt->usPktLen - pkt->usIpHdrLen)));
    else if (RSVP_CalcDigest(auth, pkt, local) != RSVP_OK) // the digest takes the place of the checksum, which stays 0
        return RSVP_ERR;
    WriteU16(pkt->pucPkt + 10, 0);
    WriteU16(pkt->pucPkt + 10, RSVP_CalcCheckSum(pkt->pucPkt, pkt->usIpHdrLen, local));
    return RSVP_OK;
}
