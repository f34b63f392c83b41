// The neighbour side around its message caches.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_SetSessionCarFlag(uint32_t *optionFlags, RSVP_LOCAL_DATA_S *local);

// The core asks the neighbour side to drop a cache, which may be in another instance. 'type' is a RSVP_CACHE_ type, not
// resv receive. Without a node the block's own hop is meant, without a sub-group its own sender.
uint32_t RSVP_SendRemoveCacheToNm(uint32_t type, RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *node,
                                  const RSVP_IN_SUBGROUP_S *inSubGroup, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendRemovePathRecvCacheToNm(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// ResvConf and Notify, which have no cache of their own
uint32_t RSVP_NmProcResvConfMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcTransResvConfMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcNotifyMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);

// What the core has changed in a message that is sent. 'out' gets the cache, null when there is none.
uint32_t RSVP_NmUpdateSendPathCacheByDiTransMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_CACHE_S **out,
                                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmUpdateSendResvCacheByDiTransMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_CACHE_S **out,
                                                RSVP_LOCAL_DATA_S *local);
