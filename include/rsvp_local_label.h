// The instance's own data of the label switching controller.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_LABEL_S {
};
