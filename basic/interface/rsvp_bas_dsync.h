// What the verifications against the interface manager report to the platform's data-sync statistics.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // what was verified
    RSVP_DSYNC_LSR_ID = 0,
    RSVP_DSYNC_IF_STATE = 1,
    RSVP_DSYNC_IF_MTU = 2,
    RSVP_DSYNC_IF_ADDR = 3,
    RSVP_DSYNC_TE_LINK = 4, // 4 to 7
    RSVP_DSYNC_TYPES = 8,
};
struct RSVP_DSYNC_KEY_S {
    uint32_t dataType; // RSVP_DSYNC_
    uint32_t subType;  // always 0
};

uint32_t RSVP_DSYNC_InitLib(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DSYNC_DeInitLib(RSVP_LOCAL_DATA_S *local);

// All entries are made under the PID of the interface manager. 'kind' is DS_ADDED, DS_UPDATED or DS_REMOVED.
uint32_t RSVP_DSYNC_AddBeginTimeStamp(RSVP_DSYNC_KEY_S key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DSYNC_AddEndTimeStamp(RSVP_DSYNC_KEY_S key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DSYNC_AddDataStatistics(RSVP_DSYNC_KEY_S key, uint32_t kind, uint32_t value, RSVP_LOCAL_DATA_S *local);
