// The neighbour side's way to the wire: every packet gets its interface, its integrity data and its message identifier
// here, and is counted.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

// 'pkt' and its packet stay the caller's; 'pkt' gets the message identifier and the capture mark. 'cache' is the send
// cache that the packet comes from, or null.
uint32_t RSVP_NmSendSockPkt(RSVP_PKT_INFO_S *pkt, RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// For a message that goes to the neighbour itself and no further: its addresses, TTLs and version.
void RSVP_NmAddressToNbr(RSVP_COMM_MSG_S *msg, const RSVP_NBR_KEY_S &nbrKey, uint32_t outIfIndex);
// How such a message is sent that has just been encoded into the packet buffer.
RSVP_PKT_INFO_S RSVP_NmPacketOfMsg(const RSVP_COMM_MSG_S *msg, uint16_t length, RSVP_LOCAL_DATA_S *local);

// Marks the Path of an LSP under diagnosis for capture.
uint32_t RSVP_SetPacketSndCapFlag(RSVP_PKT_INFO_S *pkt, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
void RSVP_SetPacketSndCapFlagByEntryAndSock(RSVP_PKT_INFO_S *pkt, const RSVP_CAP_PKT_KEY_S *key,
                                            RSVP_LOCAL_DATA_S *local);
