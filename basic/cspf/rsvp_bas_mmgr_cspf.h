// The reliable channel to path computation.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

uint32_t RSVP_CreateCspfReliabilityInstance(RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // operations
    RSVP_TECI_QUERY_ROUTE = 1,
    RSVP_TECI_QUERY_HOP = 2,
    RSVP_TECI_DELETE_QUERY_ROUTE = 13,
};
// One queued request; it never goes on the wire.
struct RSVP_TECI_USERDATA_S {
    uint32_t service;    // 0: a query is withdrawn
    uint8_t protectType; // RSVP_PROTECT_ that a detour or an upgrade is computed for
    RSVP_PSB_S *psb;     // that asked; not owned, and perhaps gone: look it up by the key
    RSVP_S2L_LEAF_KEY_S key;
    RSVP_NBR_KEY_S upKey; // detour queries
    RSVP_NBR_KEY_S downKey;
};

// Asks for the version of the TE database; nothing on the slave.
uint32_t RSVP_QueryTEDBVersion(RSVP_LOCAL_DATA_S *local);
