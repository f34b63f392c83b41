// What is done to an encoded packet each time it is sent, and the messages of refresh reduction (RFC 2961).
#pragma once
#include "include/rsvp_slist.h"
#include "include/rsvp_type_msg.h"

// Completes a stored packet for one transmission: flags, INTEGRITY when 'auth' is given, MESSAGE_ID when 'pkt' names
// one, lengths and checksums. A packet that only changes its flags and checksums is completed in place; a longer one is
// put together in the instance's packet buffer, where 'pkt' then points.
// RSVP_ERR: the packet must not be sent. The stored packet is as it was, and no sequence number is used up.
uint32_t RSVP_ReEncodePacket(RSVP_PKT_INFO_S *pkt, const RSVP_CFG_AUTH_S *auth, RSVP_IFENTRY_S *ifEntry,
                             RSVP_ADDR_S *sendAddr, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_EncodeAckMsg(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncSRefreshMsgProc(RSVP_COMM_MSG_S *msg, uint8_t *packet, uint16_t *length, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_EncMsgidObjProc(const RSVP_MESSAGE_ID_S *messageId, uint8_t *place, uint16_t *length,
                              RSVP_LOCAL_DATA_S *local);
// One object per node of the list.
uint32_t RSVP_EncMesgIDAckObjProc(const RSVP_SLIST_S<RSVP_MSGID_ACK_NODE_S> *list, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncMesgIDNAckObjProc(const RSVP_SLIST_S<RSVP_MSGID_ACK_NODE_S> *list, uint8_t *place, uint16_t *length,
                                   RSVP_LOCAL_DATA_S *local);
// One object with all identifiers of the first node.
uint32_t RSVP_EncMesgIDListObjProc(const RSVP_SLIST_S<RSVP_MSGID_LIST_NODE_S> *list, uint8_t *place, uint16_t *length,
                                   RSVP_LOCAL_DATA_S *local);
