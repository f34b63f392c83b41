// Periods and counters that neither wrap nor become 0 where 0 would mean a busy timer.
#pragma once
#include <cstdint>
#include <limits>

inline constexpr uint32_t RSVP_MAX_TIMER_MS = 0x7FFFFFFF;

// A period for a timer: saturating, and never 0.
constexpr uint32_t RSVP_PeriodMs(uint64_t ms)
{
    return ms == 0 ? 1 : ms > RSVP_MAX_TIMER_MS ? RSVP_MAX_TIMER_MS : static_cast<uint32_t>(ms);
}
constexpr uint32_t RSVP_SecToMs(uint64_t seconds)
{
    return RSVP_PeriodMs(seconds > RSVP_MAX_TIMER_MS ? RSVP_MAX_TIMER_MS : seconds * 1000);
}

// Counters that stop at their ends. The answer tells whether they moved.
template <class Counter> constexpr bool RSVP_CountUp(Counter &counter)
{
    if (counter == std::numeric_limits<Counter>::max())
        return false;
    counter++;
    return true;
}
template <class Counter> constexpr bool RSVP_CountDown(Counter &counter)
{
    if (counter == 0)
        return false;
    counter--;
    return true;
}

// Gives a reference back; false when there was none. A count that has stopped at its end no longer knows its holders:
// it stays there, so that nobody loses a record in use.
template <class Counter> constexpr bool RSVP_DropReference(Counter &count)
{
    return count == std::numeric_limits<Counter>::max() || RSVP_CountDown(count);
}
