// How the timers of features start: one row for each tells its interval, who gets its parameter, and what a start does
// while it runs. The operations in rsvp_bas_timer and its like add what they log and test.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_timer_slot.h"

// The interval of a timer whose row has none.
struct RSVP_TIMER_MS_S {
    uint32_t ms;
};

// 'timer' is where the handle is kept. The running timer gets a copy of 'param' of its own. RSVP_NO_MEMORY without
// memory for it, RSVP_ERR when the timer service refuses; both are reported as the row says, and nothing is left
// behind.
uint32_t RSVP_StartTimerBlock(TimerId *timer, RSVP_TIMER_SLOT slot, RSVP_TIMER_MS_S interval, const void *param,
                              uint32_t size, RSVP_LOCAL_DATA_S *local);

inline uint32_t RSVP_StartTimer(TimerId *timer, RSVP_TIMER_SLOT slot, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_StartTimerBlock(timer, slot, {0}, nullptr, 0, local);
}
inline uint32_t RSVP_StartTimer(TimerId *timer, RSVP_TIMER_SLOT slot, RSVP_TIMER_MS_S interval,
                                RSVP_LOCAL_DATA_S *local)
{
    return RSVP_StartTimerBlock(timer, slot, interval, nullptr, 0, local);
}
template <class Param>
uint32_t RSVP_StartTimer(TimerId *timer, RSVP_TIMER_SLOT slot, const Param &param, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_StartTimerBlock(timer, slot, {0}, &param, sizeof(param), local);
}
template <class Param>
uint32_t RSVP_StartTimer(TimerId *timer, RSVP_TIMER_SLOT slot, RSVP_TIMER_MS_S interval, const Param &param,
                         RSVP_LOCAL_DATA_S *local)
{
    return RSVP_StartTimerBlock(timer, slot, interval, &param, sizeof(param), local);
}
