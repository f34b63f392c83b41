// Start and stop of work, the role of this copy, and CPU overload.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_HA_Init(RSVP_LOCAL_DATA_S *local);
// Resets every relation with a peer: stop of work, change to slave, teardown.
void RSVP_HA_Deinit(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCpuOverload(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
