// Message identifiers and their acknowledgements (RFC 2961 section 4).
#pragma once
#include "include/rsvp_local.h"
#include "include/rsvp_slist.h"

struct RSVP_MESSAGE_ID_S;
using RSVP_ACK_LIST_S = RSVP_SLIST_S<RSVP_MSGID_ACK_NODE_S>;

inline bool RSVP_IsSrefreshOn(const RSVP_LOCAL_DATA_S *local)
{
    return (local->config.CapFlag & RSVP_CAP_SREFRESH) != 0;
}
inline bool RSVP_IsReliableOn(const RSVP_LOCAL_DATA_S *local)
{
    return (local->config.CapFlag & RSVP_CAP_RELIABLE) != 0;
}

void RSVP_CalcEpoch(RSVP_LOCAL_DATA_S *local);

// Received packets

// Whether the common header carries the Refresh-Reduction-Capable flag.
bool RSVP_HasCapableFlag(const RSVP_PKT_INFO_S *pkt);
void RSVP_ProcRefreshReductionCapableFlag(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
// Takes the acknowledgements in a packet, and acknowledges a message that belongs to no cache. A failure drops it.
uint32_t RSVP_NmProcReliability(const RSVP_PKT_INFO_S *pkt, const RSVP_MSG_PART_S *part, RSVP_LOCAL_DATA_S *local);

// A received MESSAGE_ID

// Compares it with a stored one and changes nothing (RFC 2961 4.5). RSVP_OK: newer, or of another epoch. RSVP_EXISTS:
// the same. RSVP_ERR: out of order.
uint32_t RSVP_CheckMsgId(const RSVP_MSGID_ENTRY_S *stored, const RSVP_MESSAGE_ID_S *received, RSVP_LOCAL_DATA_S *local);
// Judges it in that way against the receive cache, which may be null, and records it for a Path or Resv.
uint32_t RSVP_ProcMsgIdCreateOrUpdate(const RSVP_PKT_INFO_S *pkt, RSVP_CACHE_S *cache,
                                      const RSVP_MESSAGE_ID_S *messageId, RSVP_LOCAL_DATA_S *local);
// The same, and sends the Ack that it asks for unless it is out of order.
uint32_t RSVP_ProcMsgIdReceived(const RSVP_PKT_INFO_S *pkt, RSVP_CACHE_S *cache, const RSVP_MESSAGE_ID_S *messageId,
                                RSVP_LOCAL_DATA_S *local);
// For a cache without an identifier, and for one that has another. After a failure the cache has none.
uint32_t RSVP_ProcMsgIdCreate(RSVP_NBR_S *nbr, RSVP_CACHE_S *cache, const RSVP_MESSAGE_ID_S *messageId,
                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcMsgIdUpdate(RSVP_NBR_S *nbr, RSVP_CACHE_S *cache, const RSVP_MESSAGE_ID_S *messageId,
                              RSVP_LOCAL_DATA_S *local);

// Received acknowledgements. They count only when 'pkt' comes from the neighbour that the identifier was sent to.

uint32_t RSVP_ProcAckNackList(const RSVP_PKT_INFO_S *pkt, const RSVP_MSG_PART_S *part, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessMsgIdAckList(const RSVP_PKT_INFO_S *pkt, const RSVP_ACK_LIST_S *acks, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessMsgIdNackList(const RSVP_PKT_INFO_S *pkt, const RSVP_ACK_LIST_S *nacks, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AckForMsgId(RSVP_MSGID_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NackForMsgId(RSVP_MSGID_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendMsgByCache(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// Answers 'pkt' with an Ack message. 'messageId' or 'nackList' may be null; the list is emptied in any case.
uint32_t RSVP_CreateAckMsg(const RSVP_MESSAGE_ID_S *messageId, RSVP_ACK_LIST_S *nackList, const RSVP_PKT_INFO_S *pkt,
                           RSVP_LOCAL_DATA_S *local);

// The session and sender of a cache, for the log lines of refresh reduction.
#define RSVP_SREF_CACHE_ARGS(cache)                                                                                    \
    (cache).sessionKey.destination, (cache).sessionKey.tunnelId, (cache).key.sender.sender, (cache).key.sender.lspId
