// Periods that neither wrap nor become 0 where 0 would mean a busy timer.
#pragma once
#include <cstdint>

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
// For a setting whose 0 has a meaning of its own.
constexpr uint32_t RSVP_SecToMsOrZero(uint64_t seconds)
{
    return seconds == 0 ? 0 : RSVP_SecToMs(seconds);
}
