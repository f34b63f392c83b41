// The instance's own data of Resv processing.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_RESV_S {
};
