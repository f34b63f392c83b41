// The instance's own data of the component frame: handles, buffers, jobs, timers, load and debug state.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_mem.h"

struct RSVP_LOCAL_FRAME_S {
    Handle memHandles[RSVP_MEM_AREAS]; // one per data area
    uint32_t debugSwitch;              // RSVP_DBG_ categories that are on
};
