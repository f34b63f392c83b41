// The instance's own data of hello, graceful restart, graceful shutdown.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_HELLO_S {
};
