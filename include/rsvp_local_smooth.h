// The instance's own data of agreeing with the peers after a switchover.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_SMOOTH_S {
};
