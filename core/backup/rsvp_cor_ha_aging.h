// On the standby: deletes what the last batch did not refresh.
#pragma once
#include "include/rsvp_fwd.h"

// RSVP_OK when it runs.
uint32_t RSVP_HA_StartSlaveAging(RSVP_LOCAL_DATA_S *local);
void RSVP_HA_CancelSlaveAgingJob(RSVP_LOCAL_DATA_S *local);
