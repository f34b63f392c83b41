// Smoothing with the interface manager: every loopback and interface is subscribed once more, in the background.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // local->smooth.ifm.state
    RSVP_HA_SMOOTH_NONE = 1,
    RSVP_HA_WAITING_SMOOTH_START_ACK = 2,
    RSVP_HA_SMOOTHING = 3,
    RSVP_HA_WAITING_SMOOTH_END_ACK = 4,
    RSVP_HA_SMOOTH_DONE = 5,
};
// Logs the change, in the diagnostic log too, stores the state and stamps its time.
void RSVP_HA_SetIfmSmoothState(uint32_t state, RSVP_LOCAL_DATA_S *local);

// RSVP_EXISTS while the job runs, RSVP_BKGD_COMPLETE when there is nothing to subscribe. After RSVP_OK the caller
// raises the version and sets RSVP_HA_SMOOTHING.
uint32_t RSVP_HA_StartSmoothToIfmBkgdJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CancelSmoothToIfm(RSVP_LOCAL_DATA_S *local);

// The job. Its step is the phase, its resumeIndex the interface index to go on with.
enum : uint32_t {
    RSVP_IFM_SMOOTH_LOOPBACKS = 0,
    RSVP_IFM_SMOOTH_INTERFACES = 1,
};
uint32_t RSVP_HA_GetSmoothIfmCond(uint32_t *startIndex, uint32_t *phase, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcSmoothWithIfmBkgdJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcIfmSmooth(RSVP_JOB_CB_S *job, uint32_t *resumeIndex, RSVP_LOCAL_DATA_S *local);
// From '*at' on, until 'count' has reached the limit of a run: '*at' is then the next one to look at.
uint32_t RSVP_HA_ProcSmoothWithLoopback(RSVP_LOOPBACK_S **at, uint32_t *count, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcSmoothWithIfm(RSVP_IFENTRY_S **at, uint32_t *count, RSVP_LOCAL_DATA_S *local);
