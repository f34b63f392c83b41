// The neighbour side around its message caches.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_SetSessionCarFlag(uint32_t *optionFlags, RSVP_LOCAL_DATA_S *local);
