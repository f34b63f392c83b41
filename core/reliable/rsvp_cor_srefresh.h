// Message identifiers and summary refresh.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_CalcEpoch(RSVP_LOCAL_DATA_S *local);
