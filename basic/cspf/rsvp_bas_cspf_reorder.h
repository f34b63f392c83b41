// Display requests that wait for path computation to put an RRO in order.
#pragma once
#include "include/rsvp_fwd.h"

// Stops the request's timer, takes it out of the tree and frees it.
void RSVP_RemoveRROReorderInfo(RSVP_RRO_REORDER_CB_S *request, RSVP_LOCAL_DATA_S *local);
