// What is left of an instance that is no longer deployed.
#pragma once
#include "include/rsvp_fwd.h"

// Ends the LSPs that came or left through it, and the messages that its core had sent or taken here, in a job.
void RSVP_HA_DelLspOfOneInstance(uint32_t pid, RSVP_LOCAL_DATA_S *local);
// It has come back: what is still there is left to the smoothing with it.
uint32_t RSVP_CancelDelLspOfOneInstanceJob(uint32_t pid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcCleanupInstanceJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
