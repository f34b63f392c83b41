// Construction and teardown of an instance.
#pragma once
#include "include/rsvp_fwd.h"

// Called by the host with phase 0 (builds everything that exists before work starts), 1 and 2 (joins the platform's CPU
// control). Any other phase releases all that the instance holds.
extern "C" uint32_t RSVP_Construct(uint32_t phase, uint32_t pid, uint32_t cid, RSVP_LOCAL_DATA_S *local);

// On failure nothing is undone: RSVP_Destruct releases whatever exists.
uint32_t RSVP_InitLocal(uint32_t pid, uint32_t cid, RSVP_LOCAL_DATA_S *local);
// Leaves the record itself, with every handle and pointer in it null. A second call does no harm.
uint32_t RSVP_Destruct(RSVP_LOCAL_DATA_S *local);

// The interface entry that holds the addresses of no interface, above all the LSR-ID. It exists while the instance
// works.
uint32_t RSVP_CreateDefaultIf(RSVP_LOCAL_DATA_S *local);
