// The instance's own data of Resv processing.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_RRO_POLICY_S { // what an RRO tells, as configured
    uint32_t transit[3];
    uint32_t egress[2];
};

struct RSVP_LOCAL_RESV_S {
    RSVP_RRO_POLICY_S rroPolicy;
    uint32_t egressLabel;         // 0 explicit null, 3 implicit null, all ones a real label
    uint8_t EntropyLabelCap;      // 1 on
    uint32_t egressResv;          // 1: the egress asks for a confirmation of its Resv
    uint32_t resvConfLengthFixed; // forwarded ResvConfs that came with bytes after their end
};
