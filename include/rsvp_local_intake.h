// The instance's own data of the neighbour side's intake and caches.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_INTAKE_S {
};
