// Route subscriptions at the route manager.
#pragma once
#include "include/rsvp_fwd.h"

// The PSB waits for the route to its next hop; RSVP_TcContinue gets it in its action's rmRoute. 'upNode' may be null.
uint32_t RSVP_ProcRMQueryRoute(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyRouteSubsTree(RSVP_LOCAL_DATA_S *local);
