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
