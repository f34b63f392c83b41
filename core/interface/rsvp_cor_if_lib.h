// The client library of the interface manager.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_IFM_InitLib(RSVP_LOCAL_DATA_S *local);
void RSVP_IFM_UnInitLib(RSVP_LOCAL_DATA_S *local);
