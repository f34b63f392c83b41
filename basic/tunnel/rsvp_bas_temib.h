// The table of tunnels as the management view shows it.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_TEMIB_DestroyTunnelTableTree(RSVP_LOCAL_DATA_S *local);
