// Agreement with the tunnel manager after a switchover.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_RunTemActiveSmoothFsm(uint32_t event, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RunTemPassiveSmoothFsm(uint32_t event, RSVP_LOCAL_DATA_S *local);
