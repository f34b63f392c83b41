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
enum : uint32_t { // services
    RSVP_CSPF_SERVICE_WITHDRAW = 0,
    RSVP_CSPF_SERVICE_BYPASS_CHECK = 1,
    RSVP_CSPF_SERVICE_NODE_ID = 2,
    RSVP_CSPF_SERVICE_ROUTE = 3,
    RSVP_CSPF_SERVICE_TEDB_VERSION = 4,
    RSVP_CSPF_SERVICE_NP_IN_USE = 5, // is the node protection in use?
    RSVP_CSPF_SERVICE_FRR_UPGRADE = 6,
    RSVP_CSPF_SERVICE_DETOUR_PATH = 7,
    RSVP_CSPF_SERVICE_DETOUR_MP = 8,
    RSVP_CSPF_SERVICE_DETOUR_FINAL_PATH = 9,
    RSVP_CSPF_SERVICE_RRO_REORDER = 10,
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
