// Displays of statistics.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_ReinitStatNumber(RSVP_LOCAL_DATA_S *local); // counters of the instance back to 0
