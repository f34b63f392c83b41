// Background work on bypass tunnels and their bindings.
#pragma once
#include "include/rsvp_fwd.h"

// From the session 'start' on; null: all.
uint32_t RSVP_CreateBypassUpgradeJob(const RSVP_SESSION_KEY_S *start, RSVP_LOCAL_DATA_S *local);
// Also stops the upgrade timers.
void RSVP_CancelFrrBindingJob(RSVP_LOCAL_DATA_S *local);
// Automatic bypass tunnels of an interface that are no longer wanted; all interfaces when the index is RSVP_NO_IF.
uint32_t RSVP_CreateDelAutoFrrJob(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateBypassAttrOnInterfaceChgJob(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
// Paths with fast reroute carry their bandwidth in another form from now on.
uint32_t RSVP_CreateFrrBwForCompatibleRefreshJob(RSVP_LOCAL_DATA_S *local);
