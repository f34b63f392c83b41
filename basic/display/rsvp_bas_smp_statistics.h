// Displays of statistics.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_ReinitStatNumber(RSVP_LOCAL_DATA_S *local); // counters of the instance back to 0
// Raises one of the counters; every role but ingress and transit counts as egress.
void RSVP_IncCounterByLsrRole(uint32_t *ingress, uint32_t *transit, uint32_t *egress, uint32_t role,
                              RSVP_LOCAL_DATA_S *local);
