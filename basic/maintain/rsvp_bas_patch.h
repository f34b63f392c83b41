// Hooks that a hot patch replaces, and the room that it finds in an instance.
#pragma once
#include "include/rsvp_local.h"

// An instance's data as its construction creates them: behind all that the features know are the timers of the spare
// functions, the n-th for number n. A host that brings the data itself has to leave room for them.
struct RSVP_PATCHABLE_DATA_S : RSVP_LOCAL_DATA_S {
    TimerId onceTimers[24];
    TimerId periodTimers[24];
};

uint32_t RSVP_PAT_WillBePatchedFuncWhenPatchDeactive(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PAT_WillBePatchedFuncWhenPatchActive(RSVP_LOCAL_DATA_S *local);
