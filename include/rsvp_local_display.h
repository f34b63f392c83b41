// The instance's own data of queries.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_DISPLAY_S {
    void *genDebugLib; // generic debug library
};
