// The instance's own data of the route manager.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_ROUTE_S {
};
