// Subscriptions to the state of BFD sessions.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_BFD_InitStateSubsFsm(RSVP_LOCAL_DATA_S *local);
// Withdraws the subscription to the state of the neighbour's session.
uint32_t RSVP_BFD_UnSubsState(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
