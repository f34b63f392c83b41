// The instance's own data of packet capture and track source.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_CAPTURE_S {
};
