// Timers as features use them. All run on the instance's one timer instance; scheduler/rsvp_sch_timer hands their
// expiries to the feature.
#pragma once
#include "include/rsvp_fwd.h"

// Stops the timer, frees its parameter and clears the caller's handle; nothing while none runs. Only for timers whose
// parameter is null or a block of their own.
void RSVP_StopTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local);

void RSVP_StopGrTimersOnNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateBfdForRsvpCleanTimer(RSVP_BFD_TEMP_NBR_S *temp, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteSessionCarDelayTimer(RSVP_INET_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
void RSVP_StopRsvpFrrAttrTimer(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StopCacheTimer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// Global timers. Each starts once.
uint32_t RSVP_StartGlobalRefreshTimer(RSVP_LOCAL_DATA_S *local);
void RSVP_StartGlobalPulseTimer(RSVP_LOCAL_DATA_S *local);
void RSVP_StartTokenExceedTimer(RSVP_LOCAL_DATA_S *local);
void RSVP_StartPromtPrimaryGlobalDelayTimer(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateBlackGapTimer(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartLogStatisticTimer(RSVP_LOCAL_DATA_S *local);
// Registers with the socket service again after 2 seconds.
uint32_t RSVP_StartSocketRegisterTimer(RSVP_LOCAL_DATA_S *local);
// Starts nothing.
uint32_t RSVP_StartDelayVerifyTimer(uint32_t delayMs, RSVP_LOCAL_DATA_S *local);
