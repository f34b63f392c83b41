// The send caches: filled from the core's trans messages, and sent again at every refresh.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

// 'out' gets the cache, null when there is none. An unchanged Resv is RSVP_TRANS_UNCHANGED, with its cache.
uint32_t RSVP_NmUpdateSendPathCacheByDiTransMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_CACHE_S **out,
                                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmUpdateSendResvCacheByDiTransMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_CACHE_S **out,
                                                RSVP_LOCAL_DATA_S *local);

// Their steps

// Zeroes the template and describes the packet in it. RSVP_ERR when the packet cannot hold its headers.
uint32_t RSVP_FillCacheInfoByDiTransMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_CACHE_S *tmpl, RSVP_LOCAL_DATA_S *local);
// Both may replace or remove the cache.
uint32_t RSVP_NmUpdatePathSndMsg(RSVP_CACHE_S **cacheRef, const RSVP_CACHE_S *tmpl, const RSVP_DI_TRANS_MSG_S *trans,
                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmUpdatePathSndMsgWhenCacheLenNoChange(RSVP_CACHE_S **cacheRef, const RSVP_CACHE_S *tmpl,
                                                     RSVP_LOCAL_DATA_S *local);
// Brings the sender's leaves in line with the instance's leaf list, which is ascending.
uint32_t RSVP_NmProcDiLeaf(const RSVP_DI_TRANS_MSG_S *trans, RSVP_SESSIONENTRY_S *session,
                           const RSVP_SENDER_TEMPLATE_KEY_S *sender, RSVP_LOCAL_DATA_S *local);
// Gives an LSP that has just been switched to its bypass an empty resv receive cache, so that it times out when no Resv
// comes from the MP.
void RSVP_NMCreateResvRcvCacheForFRR(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);

// Sending

// How the packet of a trans message is sent.
RSVP_PKT_INFO_S RSVP_NmPacketOfTrans(uint8_t msgType, const RSVP_DI_TRANS_MSG_S *trans);
// Sends a Path or Resv that the core has just formed, and counts it.
uint32_t RSVP_NmSendFormedState(const RSVP_DI_TRANS_MSG_S *trans, RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
// Whether the neighbour's restart holds back the refresh (RFC 3473 9.3).
bool RSVP_NmIsHeldByRestart(const RSVP_CACHE_S *cache, const RSVP_NBR_S *nbr);
// Only when an Srefresh will name the cache: both ends speak it, and the identifier is of the neighbour's present life.
bool RSVP_NmIsSummarised(const RSVP_CACHE_S *cache, const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
// Sends the stored message between the two addresses, and counts it. While summary refresh stands in for the message,
// it passes the send point and is discarded behind it.
uint32_t RSVP_NmSendRefresh(RSVP_CACHE_S *cache, const RSVP_NBR_S *nbr, uint32_t source, uint32_t destination,
                            RSVP_LOCAL_DATA_S *local);
