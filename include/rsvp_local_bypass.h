// The instance's own data of fast reroute by facility backup.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_BYPASS_S {
};
