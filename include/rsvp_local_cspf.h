// The instance's own data of path computation.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_CSPF_S {
};
