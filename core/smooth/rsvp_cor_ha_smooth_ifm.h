// Agreement with the interface manager after a switchover.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_CancelSmoothToIfm(RSVP_LOCAL_DATA_S *local);
