// What one verification with the tunnel manager found.
#pragma once
#include <cstdint>

inline constexpr uint32_t RSVP_TEM_VFY_CYCLES = 11; // kept, the oldest is overwritten

struct RSVP_TEM_VFY_COUNT_S {
    uint32_t verified;
    uint32_t added;
    uint32_t modified;
    uint32_t deleted;
};
struct RSVP_TEM_VFY_ENTRY_S {
    uint8_t begin[7]; // first bytes of the system time
    uint8_t end[7];   // its month is 0 until the verification has ended
    RSVP_TEM_VFY_COUNT_S psb;
    RSVP_TEM_VFY_COUNT_S bypass;
};
