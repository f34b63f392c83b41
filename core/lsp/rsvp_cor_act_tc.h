// Traffic-control actions: what the core asks of its peers for a path state block, and the monitor that watches them.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_DeleteTcActionMonitorTreeAndTimer(RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local);
