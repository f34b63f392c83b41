// When LSPs are moved to better bypass tunnels.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_StartFrrUpgradeTimer(RSVP_LOCAL_DATA_S *local);
