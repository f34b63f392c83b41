// Agreement with the label switching controller after a switchover.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_RunLscActiveSmoothFsm(uint32_t event, RSVP_LOCAL_DATA_S *local);
