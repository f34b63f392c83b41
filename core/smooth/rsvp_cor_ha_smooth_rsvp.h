// Agreement with the other instances of the router after a switchover.
#pragma once
#include "include/rsvp_fwd.h"

// Null when the instance is not known.
const RSVP_SMOOTH_RUN_S *RSVP_HA_GetDiActiveSmoothInfo(uint32_t pid, RSVP_LOCAL_DATA_S *local);
