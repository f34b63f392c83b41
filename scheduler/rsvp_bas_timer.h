// Timers as features use them. All run on the instance's one timer instance; scheduler/rsvp_sch_timer hands their
// expiries to the feature.
#pragma once
#include "include/rsvp_fwd.h"

// Stops the timer, frees its parameter and clears the caller's handle; nothing while none runs. Only for timers whose
// parameter is null or a block of their own.
void RSVP_StopTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local);
