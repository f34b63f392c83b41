// Statistics of the data synchronised with the interface manager.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_DSYNC_InitLib(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DSYNC_DeInitLib(RSVP_LOCAL_DATA_S *local);
