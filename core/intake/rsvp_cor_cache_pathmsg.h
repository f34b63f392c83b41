// Path messages on the neighbour side: the caches of what is received and sent.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_NmProcPathMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcTransPathMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendPathMsgByCache(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local); // a refresh
