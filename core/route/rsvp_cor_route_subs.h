// Route subscriptions at the route manager.
#pragma once
#include "include/rsvp_fwd.h"

int32_t RSVP_Compare_RouteJobCb(const RSVP_JOB_CB_S *a, const RSVP_JOB_CB_S *b);

// The PSB waits for the route to its next hop; RSVP_TcContinue gets it in its action's rmRoute. 'upNode' may be null.
uint32_t RSVP_ProcRMQueryRoute(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyRouteSubsTree(RSVP_LOCAL_DATA_S *local);
