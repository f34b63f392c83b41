// Graceful restart: objects and records.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // flags of the CAPABILITY object (RFC 5063 4.2)
    RSVP_CAPABILITY_WANTS_RECOVERY_PATH = 0x2,
    RSVP_CAPABILITY_SENDS_RECOVERY_PATH = 0x4,
};
inline constexpr uint32_t RSVP_GR_LEAST_RECOVERY_MS = 1000; // a shorter recovery time of a peer is not taken

// What is to be done with the LSPs of a neighbour.
struct RSVP_GR_ACTION_NOTIFY_S {
    uint32_t nbrAddr;
    uint32_t localAddr; // the LSR-ID: for every neighbour whose node identifier is nbrAddr
    uint8_t action;     // RSVP_GR_ACTION_
    uint8_t flags;      // RSVP_GR_FLAG_
    uint16_t aliveFor;  // s since the neighbour's restartSecond, as each board has its own uptime; 0: not known
};

uint32_t RSVP_EncRecoveryLabelObjProc(const uint32_t *label, uint8_t *place, uint16_t *length,
                                      RSVP_LOCAL_DATA_S *local);
