// Route subscriptions at the route manager.
#pragma once
#include "include/rsvp_fwd.h"

int32_t RSVP_Compare_RouteJobCb(const RSVP_JOB_CB_S *a, const RSVP_JOB_CB_S *b);
void RSVP_DestroyRouteSubsTree(RSVP_LOCAL_DATA_S *local);
