// The instance's own data of BFD and fault detection.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_BFD_S {
};
