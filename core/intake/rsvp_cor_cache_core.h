// What the core tells the neighbour side besides messages to send. Both come through rsvp_cor_di_trans.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_cache.h"

// For isAnswered of a Path cache whose leaves have been torn down: the next refresh goes to the core, which may also
// remove the cache.
inline constexpr uint32_t RSVP_PATH_TORN = 2;
// The same of one whose previous hop was lost, or whose Path was refused: it has to come in full, since an Srefresh may
// be repeated after its sender has given the LSP up.
inline constexpr uint32_t RSVP_PATH_REOPENED = 3;
// The same of one that no core has got yet, since the other instances are being asked for its LSP.
inline constexpr uint32_t RSVP_PATH_ASKED = 4;
// The core has refused the Path, or ended its LSP: the next refresh is another try.
inline void RSVP_NmAllowRetry(RSVP_CACHE_S *path)
{
    if (path->isAnswered != RSVP_PATH_REOPENED)
        path->isAnswered = 0;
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
