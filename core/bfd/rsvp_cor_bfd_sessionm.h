// BFD sessions of neighbours.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_BFD_InitSessionFsm(RSVP_LOCAL_DATA_S *local);
void RSVP_BFD_CreateSession(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_BFD_DeleteSession(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
