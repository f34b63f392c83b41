// The instance's own data of Path processing.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_PATH_S {
};
