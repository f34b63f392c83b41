// What the errors that the neighbour side sends by itself have in common: headers, record and addresses.
#include "core/intake/rsvp_cor_cache_answer.h"

#include "basic/codec/rsvp_bas_encdec_head.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "core/intake/rsvp_cor_proc_send.h"
#include "core/maintain/rsvp_cor_msg.h"
#include "include/rsvp_type_packet.h"

uint32_t RSVP_NmSendAnswer(const RSVP_NM_ANSWER_S &answer, uint8_t msgType, const RSVP_PKT_INFO_S *refused,
                           uint32_t destination, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kTtl = 255;
    constexpr uint32_t kNoDownReason = 0;
    uint8_t *packet = local->frame.packetBuffer;
    const uint32_t source = refused->uiLocalAddr != 0 ? refused->uiLocalAddr : local->LsrId;
    const RSVP_MSG_HEAD_S head{.versionFlags = RSVP_VERSION_1,
                               .msgType = msgType,
                               .sendTtl = kTtl,
                               .length = static_cast<uint16_t>(RSVP_COMMON_HEAD + answer.length)};
    const auto length = static_cast<uint16_t>(RSVP_IP_HEAD + head.length);
    RSVP_EncodeRsvpHeader(&head, packet + RSVP_IP_HEAD, local);
    RSVP_EncapCommonIpHdr(packet, length, source, destination, kTtl, local);

    RSVP_S2L_LEAF_KEY_S key{};
    RSVP_TransSessionAndSenderTemplateToLspKey(&key, &answer.session, &answer.sender, local);
    RSVP_RecordMsgByPkt(msgType, RSVP_MSG_RECORD_ACTIVE, &key, &answer.error, kNoDownReason, local);

    RSVP_PKT_INFO_S pkt{.uiOutIfIndex = refused->uiInIfIndex,
                        .uiDstAddr = destination,
                        .uiSrcAddr = source,
                        .uiHopAddr = destination,
                        .uiLocalAddr = source,
                        .usPktLen = length,
                        .usIpHdrLen = RSVP_IP_HEAD,
                        .ucMsgType = msgType,
                        .ucTtl = kTtl,
                        .pucPkt = packet,
                        .stSessionKey = answer.session,
                        .stSenderKey = answer.sender};
    return RSVP_NmSendSockPkt(&pkt, nullptr, local);
}
