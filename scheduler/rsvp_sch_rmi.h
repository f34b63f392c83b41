// The intake of the route manager's messages. Each 'msg' begins with the header, whose length the receive dispatch has
// held against what was delivered.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcRMMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRMApplyServiceRspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
// Results of subscribing and unsubscribing, and route updates.
void RSVP_ProcRMSubscribeRouteRspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
void RSVP_DispatchRMSubscribeMsg(RSVP_READER_S tlvs, uint8_t msgType, uint32_t transNo, RSVP_LOCAL_DATA_S *local);
void RSVP_DispatchRMSubscribeTlv(const RSVP_PEER_TLV_S &tlv, uint8_t msgType, uint32_t transNo,
                                 RSVP_LOCAL_DATA_S *local);
