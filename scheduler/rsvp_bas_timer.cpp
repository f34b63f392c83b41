// Timers as features use them.
#include "scheduler/rsvp_bas_timer.h"

#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "platform/timer.h"

static constexpr RSVP_SOURCE_S kSource{1043, "rsvp_bas_timer"};

void RSVP_StopTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({timer, local}))
        return;
    RSVP_TRACE(RSVP_DBG_TIMER, "stop timer.");
    if (*timer == 0)
        return;
    void *param = APPTMR_GetTimerParam(local->frame.timerInst, *timer); // null when it has expired already
    if (APPTMR_DeleteTimer(local->frame.timerInst, *timer) != 0)
        local->frame.timerDeleteFail++;
    RSVP_Free(&param, local);
    *timer = 0;
}
