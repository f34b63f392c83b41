// What every service of the platform shares.
#pragma once
#include <cstddef>
#include <cstdint>

struct RSVP_LOCAL_DATA_S; // the component's own record; the platform only hands it back

// Names one memory account of a component; 0 names none.
enum class Handle : uint32_t {};

// Names one running timer; 0 is no timer. An old identifier never hits a new timer.
using TimerId = uint32_t;

inline constexpr uint32_t ZIB_OK = 0;
inline constexpr uint32_t ZIB_ERR = 10000;
inline constexpr uint32_t ZIB_CONGESTED = 0x224C1082; // the receiver takes no more messages now
