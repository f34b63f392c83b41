// The one way to start and stop a timer. Its definition is a constant in the feature that owns it:
//
//     static constexpr RSVP_TIMER_DEF_S kQueryTimer{.slot = RSVP_TIMER_QUERY_NODE_ID, .ms = 60000, .isPeriodic = true};
//     RSVP_StartTimer(&nbr->queryTimer, kQueryTimer, nbr->key, local);
//
// A running timer owns a copy of its parameter. RSVP_StopTimer frees it, and so does the handler of a once timer, by
// RSVP_TakeTimerParam; that handler also clears the handle.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_timer_slot.h"

enum RSVP_TIMER_AGAIN : uint8_t { // what a start does while the timer runs
    RSVP_TIMER_KEEP,
    RSVP_TIMER_REFRESH, // the same timer, with the whole interval before it
    RSVP_TIMER_REPLACE, // a new timer with the new parameter; the old one goes on when there is none to be had
};
enum RSVP_TIMER_OPTION : uint8_t { // passed on to the platform's timer service
    RSVP_TIMER_OPTION_NONE = 0,
    RSVP_TIMER_OPTION_USUAL = 2,
    RSVP_TIMER_OPTION_PULSE = 4,
};

struct RSVP_TIMER_DEF_S {
    RSVP_TIMER_SLOT slot;
    uint32_t ms; // 0: given at each start
    bool isPeriodic;
    RSVP_TIMER_AGAIN ifRunning;
    RSVP_TIMER_OPTION option = RSVP_TIMER_OPTION_USUAL;
    RSVP_MEM_AREA area = RSVP_MEM_TIMER; // of the parameter's copy
    const char *noMemory;                // error texts, or RSVP_CALLER_LOGS; null: asserted
    const char *refused;
    const RSVP_SOURCE_S *source; // the file that the texts are logged for; null: the timer service
};

// The interval of a timer whose definition has none, in braces: RSVP_StartTimer(&timer, kTimer, {ms}, local).
struct RSVP_TIMER_MS_S {
    uint32_t ms;
};

void RSVP_TimerNeedsAnInterval(); // never defined: reaching it stops the compilation

// A definition with an interval of its own, so that a bare number cannot be taken for the parameter.
struct RSVP_FIXED_TIMER_S {
    const RSVP_TIMER_DEF_S &def;

    consteval RSVP_FIXED_TIMER_S(const RSVP_TIMER_DEF_S &given) : def(given)
    {
        if (given.ms == 0)
            RSVP_TimerNeedsAnInterval();
    }
};

// 'timer' is where the handle is kept. RSVP_NO_MEMORY without memory for the parameter, RSVP_ERR when the timer service
// refuses; both are reported as the definition says, and nothing is left behind.
uint32_t RSVP_StartTimerBlock(TimerId *timer, const RSVP_TIMER_DEF_S &def, RSVP_TIMER_MS_S interval, const void *param,
                              uint32_t size, RSVP_LOCAL_DATA_S *local);

inline uint32_t RSVP_StartTimer(TimerId *timer, RSVP_FIXED_TIMER_S fixed, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_StartTimerBlock(timer, fixed.def, {fixed.def.ms}, nullptr, 0, local);
}
inline uint32_t RSVP_StartTimer(TimerId *timer, const RSVP_TIMER_DEF_S &def, RSVP_TIMER_MS_S interval,
                                RSVP_LOCAL_DATA_S *local)
{
    return RSVP_StartTimerBlock(timer, def, interval, nullptr, 0, local);
}
template <class Param>
uint32_t RSVP_StartTimer(TimerId *timer, RSVP_FIXED_TIMER_S fixed, const Param &param, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_StartTimerBlock(timer, fixed.def, {fixed.def.ms}, &param, sizeof(param), local);
}
template <class Param>
uint32_t RSVP_StartTimer(TimerId *timer, const RSVP_TIMER_DEF_S &def, RSVP_TIMER_MS_S interval, const Param &param,
                         RSVP_LOCAL_DATA_S *local)
{
    return RSVP_StartTimerBlock(timer, def, interval, &param, sizeof(param), local);
}

// Frees the parameter and clears the handle; nothing while no timer runs. RSVP_ERR when the timer service knew none:
// the handle is cleared all the same.
uint32_t RSVP_StopTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local);

// Returns a copy of an expired timer's parameter, and frees the original.
template <class Param> Param RSVP_TakeTimerParam(void *block, RSVP_LOCAL_DATA_S *local)
{
    auto *param = static_cast<Param *>(block);
    Param copy = *param;
    RSVP_Free(&param, local);
    return copy;
}

// A timer whose parameter is the record that holds it (a PSB, a cache): nothing is copied or freed. The record stops
// the timer before it goes.
uint32_t RSVP_StartRecordTimer(TimerId *timer, const RSVP_TIMER_DEF_S &def, RSVP_TIMER_MS_S interval, void *record,
                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StopRecordTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local);
