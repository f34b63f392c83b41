// Path messages on the neighbour side: the caches of what is received and sent.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_NmProcPathMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
// Takes the Path that 'tmpl' describes into its cache, which may be replaced or removed. RSVP_OK for a refresh that
// ends here, RSVP_NM_CHANGED when the core must see it; 'isSame' is set when that is only for want of its answer.
uint32_t RSVP_NmUpdatePathMsg(RSVP_CACHE_S **cacheRef, const RSVP_CACHE_S *tmpl, bool *isSame,
                              RSVP_LOCAL_DATA_S *local);
// The cache may be gone afterwards.
uint32_t RSVP_SendPathMsgToCore(RSVP_CACHE_S *cache, bool isSame, RSVP_LOCAL_DATA_S *local);
// The same for a Path from the neighbour: a cache that stays also counts as smoothed.
uint32_t RSVP_NmHandOverPath(RSVP_CACHE_S *cache, bool isSame, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_NmProcTransPathMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmSendPathByDiTransMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
// A refresh. A cache whose neighbour has gone is removed.
uint32_t RSVP_SendPathMsgByCache(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// Sends a RecoveryPath that the core has formed; it has no cache.
uint32_t RSVP_NmProcTransRecvPathMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
