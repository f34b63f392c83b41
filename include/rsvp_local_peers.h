// The instance's own data of the peer components: identifiers, status, channels, roles.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_PEERS_S {
};
