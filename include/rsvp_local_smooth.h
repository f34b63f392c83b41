// The instance's own data of agreeing with the peers after a switchover.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_peer.h"

struct RSVP_LOCAL_SMOOTH_S {
    RSVP_SMOOTH_RUN_S temActive;
    RSVP_SMOOTH_RUN_S temPassive;
    RSVP_SMOOTH_RUN_S lscActive;
    RSVP_SMOOTH_RUN_S ifm; // 1 HA_SMOOTH_NONE .. 5 HA_SMOOTH_DONE
    CpuTick ifmStartTick;
    CpuTick ifmEndTick;
    uint8_t SendDiSmooth;                // 1 while the state is sent again to the other instances
    RSVP_TEM_VFY_ENTRY_S *temVerifyRing; // RSVP_TEM_VFY_CYCLES, owned; null without memory
    uint8_t temVerifyIndex;              // of the current one
};
