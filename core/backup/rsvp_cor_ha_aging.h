// On the standby: deletes what the last batch did not refresh.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_HA_CancelSlaveAgingJob(RSVP_LOCAL_DATA_S *local);
