// What the core tells the neighbour side besides messages to send. Both come through rsvp_cor_di_trans.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_cache.h"

// The core has refused the Path, or ended its LSP: the next refresh is another try.
inline void RSVP_NmAllowRetry(RSVP_CACHE_S *path)
{
    if (path->coreState != RSVP_CORE_REOPENED)
        path->coreState = RSVP_CORE_NOT_TAKEN;
}

// Whether the cache to be removed sends the Path of another core than 'corePid'. So it is when an LSP has come by a new
// route, while its former previous hop still repeats its Path to the core of another instance.
bool RSVP_NmIsSentByOtherCore(uint32_t type, const RSVP_S2L_LEAF_KEY_S &key, uint32_t hopAddr, uint32_t corePid,
                              RSVP_LOCAL_DATA_S *local);
// RSVP_OK also when there is no such cache. Hop 0 selects the sender's first path cache.
uint32_t RSVP_NmProcRemoveCacheMsg(uint32_t type, const RSVP_S2L_LEAF_KEY_S *key, uint32_t hopAddr,
                                   const RSVP_RESV_SEND_KEY_S *resvSendKey, RSVP_LOCAL_DATA_S *local);
// The core has taken a Path or Resv ('kind' is RSVP_STATE_): from now on its refreshes end on the neighbour side.
uint32_t RSVP_NmProcNotifyRspMsg(uint32_t kind, const RSVP_S2L_LEAF_KEY_S *key, uint32_t hopAddr, uint32_t cacheCounter,
                                 RSVP_LOCAL_DATA_S *local);
