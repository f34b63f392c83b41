// Bypass tunnels.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_DestroyBypassTunnlTree(RSVP_LOCAL_DATA_S *local);
