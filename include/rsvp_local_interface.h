// The instance's own data of interfaces, addresses and TE links.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_INTERFACE_S {
};
