// The instance's own data of sockets, socket paths and the pipe.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LOCAL_SOCKET_S {
};
