// Facility backup of P2MP out-branches: the blocks of a branch are bound, upgraded and switched together.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // what happened to the block
    RSVP_OUTBRANCH_PSB_ADDED = 1,
    RSVP_OUTBRANCH_PSB_REMOVED = 2,
};
void RSVP_UpdateOutBranchFrrInfo(RSVP_PSB_S *psb, uint32_t event, RSVP_LOCAL_DATA_S *local);
void RSVP_StartOutbranchUpgrade(RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local);
void RSVP_StopAllSubLspFrrUpgrade(RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local);
