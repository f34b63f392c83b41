// Starts and stops timers. This is the only file that creates one at the platform's timer service.
#include "scheduler/rsvp_bas_timer_start.h"

#include <cstring>

#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_result.h"
#include "include/rsvp_time.h"
#include "platform/timer.h"

static constexpr RSVP_SOURCE_S kSource{1043, "rsvp_bas_timer_start"};

static uint32_t Report(const RSVP_TIMER_DEF_S &def, const char *text, uint32_t result, RSVP_LOCAL_DATA_S *local)
{
    if (!text)
        RSVP_ASSERT("timer %u not started: %u", def.slot, result);
    else if (*text != 0)
        RSVP_LOG(local, RSVP_DBG_ERROR, def.source ? *def.source : kSource, "RSVP_StartTimer", __LINE__, "%s", text);
    return result;
}

// Whether the running timer serves the new start too. A refresh fails when the timer has expired unnoticed.
static bool GoesOn(TimerId timer, const RSVP_TIMER_DEF_S &def, uint32_t ms, RSVP_LOCAL_DATA_S *local)
{
    if (timer == 0 || def.ifRunning == RSVP_TIMER_REPLACE)
        return false;
    return def.ifRunning == RSVP_TIMER_KEEP || APPTMR_RefreshTimer(local->frame.timerInst, timer, ms) == ZIB_OK;
}

static TimerId Create(const RSVP_TIMER_DEF_S &def, uint32_t ms, void *param, RSVP_LOCAL_DATA_S *local)
{
    TimerInstance *inst = local->frame.timerInst;
    return def.isPeriodic ? APPTMR_CreatePeriodTimer(inst, RSVP_PeriodMs(ms), def.slot, param, def.option)
                          : APPTMR_CreateOnceTimer(inst, ms, def.slot, param, def.option);
}

uint32_t RSVP_StartTimerBlock(TimerId *timer, const RSVP_TIMER_DEF_S &def, RSVP_TIMER_MS_S interval, const void *param,
                              uint32_t size, RSVP_LOCAL_DATA_S *local)
{
    if (GoesOn(*timer, def, interval.ms, local))
        return RSVP_OK;

    void *block = nullptr;
    if (size != 0) {
        block = RSVP_AllocZeroed(def.area, size, local);
        if (!block)
            return Report(def, def.noMemory, RSVP_NO_MEMORY, local);
        std::memcpy(block, param, size);
    }
    TimerId started = Create(def, interval.ms, block, local);
    if (started == 0) {
        RSVP_Free(&block, local);
        return Report(def, def.refused, RSVP_ERR, local);
    }
    if (*timer != 0)
        RSVP_StopTimer(timer, local);
    *timer = started;
    return RSVP_OK;
}

uint32_t RSVP_StartRecordTimer(TimerId *timer, const RSVP_TIMER_DEF_S &def, RSVP_TIMER_MS_S interval, void *record,
                               RSVP_LOCAL_DATA_S *local)
{
    if (GoesOn(*timer, def, interval.ms, local))
        return RSVP_OK;
    TimerId started = Create(def, interval.ms, record, local);
    if (started == 0)
        return Report(def, def.refused, RSVP_ERR, local);
    RSVP_StopRecordTimer(timer, local);
    *timer = started;
    return RSVP_OK;
}

uint32_t RSVP_StopRecordTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local)
{
    if (*timer == 0)
        return RSVP_OK;
    bool isDeleted = APPTMR_DeleteTimer(local->frame.timerInst, *timer) == ZIB_OK;
    *timer = 0;
    if (!isDeleted)
        RSVP_CountUp(local->frame.timerDeleteFail);
    return isDeleted ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_StopTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({timer, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_TIMER, "stop timer.");
    if (*timer == 0)
        return RSVP_OK;
    void *param = APPTMR_GetTimerParam(local->frame.timerInst, *timer); // null when it has expired already
    RSVP_Free(&param, local);
    return RSVP_StopRecordTimer(timer, local);
}
