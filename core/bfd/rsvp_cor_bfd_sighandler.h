// What signalling tells BFD about its neighbours, and BFD about them.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_bfd.h"

uint32_t RSVP_BFD_RegisterNbrProtector(RSVP_BFD_PROTECTOR protector, RSVP_LOCAL_DATA_S *local);

// The neighbour has become the upstream or downstream neighbour of an LSP; the caller has set its ucLspNbrFlag.
uint32_t RSVP_BFD_OnNewNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BFD_OnDeleteNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
