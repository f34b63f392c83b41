// The instance's own data of the signalling data model: its trees, counters and settings.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_MODEL_S {
};
