// Aging of the ingress LSPs and bypass tunnels that the tunnel manager's batch did not name.
#pragma once
#include "include/rsvp_fwd.h"

// RSVP_EXISTS leaves the running job alone.
uint32_t RSVP_HA_StartSmoothFromTemAgingBkgdJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CancelTemAgingJob(RSVP_LOCAL_DATA_S *local);
bool RSVP_IsTemAgingRunning(RSVP_LOCAL_DATA_S *local);

// The job and its two phases, which share the count of a run. Its resumeSession is the key of a session in the first
// phase and of a bypass tunnel in the second.
uint32_t RSVP_HA_ProcSmoothFromTemAgingBkgdJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTemAgingBkgdLsp(RSVP_JOB_CB_S *job, uint32_t *count, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTemAgingBkgdBypass(RSVP_JOB_CB_S *job, uint32_t *count, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcessAgingPsb(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // may delete it
