// The intake of the BFD component's messages. Each 'msg' begins with the header, whose length the receive dispatch has
// held against what was delivered.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_type_bfd.h"

using RSVP_BFD_SESSION_HANDLER = uint32_t (*)(const RSVP_BFD_IPV4_SESSION_S *session, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DispatchBfdMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBfdCollect(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// Of an add or a delete. The first session that answers no request ends the walk.
uint32_t RSVP_ProcBfdSessionAck(const uint8_t *msg, RSVP_BFD_SESSION_HANDLER handler, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBfdSessionAckTlv(const RSVP_PEER_MSG_HEAD_S &head, const RSVP_PEER_TLV_S &tlv,
                                   RSVP_BFD_SESSION_HANDLER handler, RSVP_LOCAL_DATA_S *local);

// Only the first TLV counts. The notify is echoed whatever the result.
uint32_t RSVP_ProcBfdNotify(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_OnBfdFullFlag(uint32_t isFull, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_OnBfdMisorder(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBfdNotifyBatchFail(const RSVP_PEER_TLV_S &refused, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_OnBfdBatchUpdFail(const RSVP_BFD_IPV4_SESSION_S *session, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcBfdSmoothReq(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBfdVerifyReq(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBfdSmoothBeginAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBfdSmoothEndAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
