// The refresh walk: every pulse sends the next share of the send caches.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcGlobalPulseTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartRefreshJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRefreshJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// After a switchover: the next walks take 50 s at most, however many caches there are.
void RSVP_HurryRefreshWalks(RSVP_LOCAL_DATA_S *local);

// Milliseconds since it was last called; 0 the first time, and with RSVP_ERR when the clock has jumped.
uint32_t RSVP_GetActualRefreshScheInterval(uint32_t *elapsedMs, RSVP_LOCAL_DATA_S *local);
