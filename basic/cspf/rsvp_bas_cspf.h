// Requests to the path computation component.
#pragma once
#include "include/rsvp_fwd.h"

// Withdraws the queries for the neighbour's node identifier.
void RSVP_CancelCspfLsrIdMsg(const RSVP_NBR_KEY_S *nbrKey, RSVP_LOCAL_DATA_S *local);
