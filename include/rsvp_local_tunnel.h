// The instance's own data of the tunnel manager.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_TUNNEL_S {
};
