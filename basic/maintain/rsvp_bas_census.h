// The counts of LSPs that the KPIs and the statistics line report. Both are asked for in one dispatch, which cannot
// walk a million LSPs: the master counts them a slice at each pulse, and rests half a minute after each round.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_local_maintain.h"

void RSVP_ContinueCensus(RSVP_LOCAL_DATA_S *local);

// Those of this moment where the sessions fit one slice, or no pulse counts them; otherwise those of the last round.
RSVP_LSP_COUNTS_S RSVP_CountLsps(RSVP_LOCAL_DATA_S *local);
