// Records of fast reroute by facility backup.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_DestroyProtIfTree(RSVP_LOCAL_DATA_S *local);
