// Traffic-control actions: what the core asks of its peers for a path state block, and the monitor that watches them.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_DeleteTcActionMonitorTreeAndTimer(RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // what ends an action: the tear of its LSP, towards downstream or upstream
    RSVP_TC_CLEAR_PATHTEAR = 5,
    RSVP_TC_CLEAR_RESVTEAR = 6,
};
// Aborts the block's action, whatever its type, unless its answer is being handled now.
uint32_t RSVP_ClearLspTcAction(uint32_t reason, RSVP_SESSIONENTRY_S *session, RSVP_PSB_S *psb,
                               RSVP_LOCAL_DATA_S *local);
