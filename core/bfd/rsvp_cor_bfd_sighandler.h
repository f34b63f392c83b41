// What signalling tells BFD about its neighbours.
#pragma once
#include "include/rsvp_fwd.h"

// The neighbour has become the upstream or downstream neighbour of an LSP; the caller has set its ucLspNbrFlag.
uint32_t RSVP_BFD_OnNewNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_OnDeleteNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
