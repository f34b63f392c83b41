// Smoothing with the BFD component.
#pragma once
#include "include/rsvp_fwd.h"

// 'input' is an RSVP_ACTSMOOTH_EV_ value.
uint32_t RSVP_RunBfdActiveSmoothFsm(uint32_t input, RSVP_LOCAL_DATA_S *local);
void RSVP_ResetBfdSmoothing(RSVP_LOCAL_DATA_S *local); // the component has announced itself

uint32_t RSVP_StartBatchUpdateToBfd(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CancelBatchUpdateEndToBfd(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CancelSmoothToBfd(RSVP_LOCAL_DATA_S *local); // withdraws the batch; the state stays
