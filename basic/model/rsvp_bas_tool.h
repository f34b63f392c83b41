// Small tools that many features use.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_Random(uint32_t n); // 0 to n, both included
struct RSVP_BW_RECORD_S {
    uint32_t flags;
    double bandwidth[8];
};
uint32_t RSVP_HasBw(const RSVP_BW_RECORD_S *record, RSVP_LOCAL_DATA_S *local); // 1 when one of them is not 0
