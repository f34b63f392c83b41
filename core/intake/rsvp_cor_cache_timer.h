// The lifetime of receive caches, and the slow rise of the instance's own refresh period.
#pragma once
#include "include/rsvp_fwd.h"

// Both give the cache its whole lifetime from now. The first is refused while a timer runs.
uint32_t RSVP_StartCacheTimer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RefreshCacheTimer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// Reports the state as timed out ('kind' is RSVP_STATE_) and removes the cache, unless its neighbour is restarting or
// the processor is overloaded: it then expires again one period later.
uint32_t RSVP_SendTimeOutToCore(uint32_t kind, RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// The interface passes to another instance, so nobody here refreshes or times what went over it: the received state is
// reported as timed out. Returns how many caches there were.
uint32_t RSVP_NmEndCachesOnIf(RSVP_SESSIONENTRY_S *session, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);

// Expiries. The parameter of the first two is the cache.
uint32_t RSVP_ProcPreWarnTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCacheTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcGlobalRefreshTimer(void *param, RSVP_LOCAL_DATA_S *local);
