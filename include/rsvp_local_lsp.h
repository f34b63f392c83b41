// The instance's own data of session queues, traffic-control actions, life of LSPs.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_LSP_S {
};
