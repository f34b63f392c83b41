// What displays share: the conditions, which return 0 for a match, and the words for flags.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_MatchCliLsrRole(uint32_t roleQuery, uint32_t lsrRole, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MatchCliFrrInUseFlag(uint32_t frrInUseQuery, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MatchRroFlag(uint32_t rroFlagQuery, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MatchCliIfIndex(const RSVP_PSB_MATCH_COND_S *cond, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// A word for the protection flags of a PSB: none, in use as merge point, as PLR, as both, merge point available.
uint32_t RSVP_ConvertFrrFlagToCliEnum(uint32_t frrFlags);
uint32_t RSVP_CvtGrCapFlagToCliEnum(uint32_t capability); // for graceful restart
// The field of a condition of the displays of recorded routes, by its place in their key; 0: there is none.
uint32_t RSVP_MapPsbKeyFidForRsvpShwPsbRro(uint32_t place);

// Answers the display that waits for a route in the order of path computation; without a result, with none of its hops.
// The client can go on with the next LSP.
uint32_t RSVP_FillRROReorderResult(RSVP_RRO_REORDER_CB_S *request, RSVP_LOCAL_DATA_S *local);
