// The last errors of each kind, and why LSPs went down.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_InitLastError(RSVP_LOCAL_DATA_S *local);
void RSVP_FREELastError(RSVP_LOCAL_DATA_S *local);
