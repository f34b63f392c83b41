// Counters and reference counts that saturate at both ends.
#pragma once
#include <limits>

// Both return whether the counter moved.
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

// Drops a reference; false when there was none. A count that has stopped at its end no longer knows its holders:
// it stays there, so that nobody loses a record in use.
template <class Counter> constexpr bool RSVP_DropReference(Counter &count)
{
    return count == std::numeric_limits<Counter>::max() || RSVP_CountDown(count);
}
