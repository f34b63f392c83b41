// PathErr messages on the neighbour side, and those that it answers with itself.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_NmProcPathErrMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
// For a PathErr and the path send cache of its LSP.
uint32_t RSVP_SendPathErrMsgToCore(const RSVP_PKT_INFO_S *pkt, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcTransPathErrMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);

// The address that an error names as this node; unchanged when there is none. 'ifEntry' may be null.
void RSVP_GetErrNodeAddr(const RSVP_IFENTRY_S *ifEntry, const RSVP_PKT_INFO_S *pkt, uint32_t *address,
                         RSVP_LOCAL_DATA_S *local);
// Answers a Path that came in where RSVP is not enabled. 'ifEntry' may be null.
void RSVP_SendPathErrForNoRsvpInIf(const RSVP_IFENTRY_S *ifEntry, const RSVP_PKT_INFO_S *pkt,
                                   const RSVP_MSG_PART_S *part, RSVP_LOCAL_DATA_S *local);
// Answers a Path that is refused before the core has seen it.
uint32_t RSVP_SendPathErrByPathDecInfo(const RSVP_PKT_INFO_S *pkt, const RSVP_COMM_MSG_S *path, uint8_t code,
                                       uint16_t value, RSVP_LOCAL_DATA_S *local);
