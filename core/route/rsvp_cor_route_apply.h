// From the route manager's next hops to the outgoing interface, next hop and ERO of a PSB or of a detour.
#pragma once
#include "include/rsvp_fwd.h"

// A failure has recorded the PSB's down reason; the PathErr is the caller's.
uint32_t RSVP_UpdatePsbByRMRoute(const RSVP_ROUTE_SUBS_NODE_S *route, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// 'downNode' gets the detour's downstream node; null while path computation is asked for the final path.
uint32_t RSVP_ProcessDetourPsbEroByRMRoute(const RSVP_ROUTE_SUBS_NODE_S *route, RSVP_PSB_S *psb,
                                           RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S **downNode,
                                           const RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
