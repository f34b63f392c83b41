// The instance's own data of other instances and remote diagnosis.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_DISTRIBUTED_S {
};
