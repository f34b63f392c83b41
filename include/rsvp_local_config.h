// The instance's own data of settings from the configuration framework.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_CONFIG_S {
};
