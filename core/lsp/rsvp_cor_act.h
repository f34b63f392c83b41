// Session queues: messages wait until their session can go on.
#pragma once
#include "include/rsvp_fwd.h"

// Starts the job that goes on with unblocked sessions, unless it runs.
void RSVP_StartRestartUnblockedWorkJob(RSVP_LOCAL_DATA_S *local);
