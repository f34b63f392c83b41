// The neighbour side around its message caches.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_SetSessionCarFlag(uint32_t *optionFlags, RSVP_LOCAL_DATA_S *local);

// ResvConf and Notify, which have no cache of their own
uint32_t RSVP_NmProcResvConfMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcTransResvConfMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcNotifyMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);

// What the core has changed in a message that is sent. 'out' gets the cache, null when there is none.
uint32_t RSVP_NmUpdateSendPathCacheByDiTransMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_CACHE_S **out,
                                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmUpdateSendResvCacheByDiTransMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_CACHE_S **out,
                                                RSVP_LOCAL_DATA_S *local);
