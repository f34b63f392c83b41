// Smoothing between the instances of a router, each with each in both directions, and of an instance with itself.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_peer.h"

// The two directions of the agreement with an instance; null when it is not known.
const RSVP_SMOOTH_RUN_S *RSVP_HA_GetDiActiveSmoothInfo(uint32_t pid, RSVP_LOCAL_DATA_S *local);
const RSVP_SMOOTH_RUN_S *RSVP_HA_GetDiPassiveSmoothInfo(uint32_t pid, RSVP_LOCAL_DATA_S *local);

// With another instance. 'event' is an RSVP_ACTSMOOTH_EV_ or an RSVP_PASSMOOTH_EV_.
uint32_t RSVP_HA_RunRsvpDiActiveSmoothFsm(uint32_t event, RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RunRsvpDiPassiveSmoothFsm(uint32_t event, RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CancelActiveRsvpDiSmooth(uint32_t pid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CancelDiBatchUpdateEndMsg(const RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local);

// Between the core and the neighbour side of this instance: after a switchover, when the neighbour side knows no
// message yet, or as a verification ('isSwitchover' 0). Nothing while one runs. A failed start after a switchover is
// repeated by the next pulses.
uint32_t RSVP_HA_StartRsvpDiInternalSmooth(uint32_t isSwitchover, RSVP_LOCAL_DATA_S *local);
void RSVP_RetryOwnSmoothing(RSVP_LOCAL_DATA_S *local);
bool RSVP_IsOwnSmoothing(RSVP_LOCAL_DATA_S *local);
// Its job has handed over everything: what was left out is aged.
void RSVP_AgeAfterOwnSmoothing(RSVP_LOCAL_DATA_S *local);
