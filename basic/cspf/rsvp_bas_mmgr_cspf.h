// The reliable channel to path computation.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_CreateCspfReliabilityInstance(RSVP_LOCAL_DATA_S *local);
