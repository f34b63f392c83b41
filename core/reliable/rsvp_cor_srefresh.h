// Message identifiers and summary refresh.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_slist.h"

struct RSVP_MESSAGE_ID_S;

void RSVP_CalcEpoch(RSVP_LOCAL_DATA_S *local);

// Also starts the timer that refreshes all state.
uint32_t RSVP_EnableSrefresh(RSVP_LOCAL_DATA_S *local);

// Received packets
uint32_t RSVP_NmProcReliability(RSVP_PKT_INFO_S *pkt, RSVP_MSG_PART_S *part, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcRefreshReductionCapableFlag(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcSrefreshMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CfgGlobalSrefresh(uint32_t isEnabled, RSVP_LOCAL_DATA_S *local);

// Judges a received MESSAGE_ID against the one that the receive cache has (which may be null), records it for a Path or
// Resv, and sends the Ack that it asks for. RSVP_EXISTS: the same identifier. RSVP_ERR: an older one, not acknowledged.
uint32_t RSVP_ProcMsgIdReceived(const RSVP_PKT_INFO_S *pkt, RSVP_CACHE_S *cache, const RSVP_MESSAGE_ID_S *messageId,
                                RSVP_LOCAL_DATA_S *local);
// Answers 'pkt' with an Ack message. 'messageId' or 'nackList' may be null; the list is emptied.
uint32_t RSVP_CreateAckMsg(const RSVP_MESSAGE_ID_S *messageId, RSVP_SLIST_S<RSVP_MSGID_ACK_NODE_S> *nackList,
                           const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);

// Compares a received MESSAGE_ID with a stored one and changes nothing (RFC 2961 4.5). RSVP_OK: newer, or of another
// epoch. RSVP_EXISTS: the same. RSVP_ERR: out of order.
uint32_t RSVP_CheckMsgId(const RSVP_MSGID_ENTRY_S *stored, const RSVP_MESSAGE_ID_S *received, RSVP_LOCAL_DATA_S *local);
