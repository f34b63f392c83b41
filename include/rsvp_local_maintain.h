// The instance's own data of logs, alarms, last errors, inspection.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_MAINTAIN_S {
};
