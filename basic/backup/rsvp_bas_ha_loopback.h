// Loopback addresses on their way to the standby copy.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_RealBkpUpdateLoopback(const RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local);
