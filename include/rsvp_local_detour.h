// The instance's own data of fast reroute by one-to-one backup.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_DETOUR_S {
    uint8_t FwdDetourCapability; // of the forwarding plane
    uint8_t DetourEnable;
};
