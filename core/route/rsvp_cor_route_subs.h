// Route subscriptions at the route manager: one per destination, with the PSBs that wait for its next hops.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_route_subs.h"

struct RSVP_RM_ROUTE_S;

// The PSB waits for the route to its next hop; RSVP_TcContinue gets it in its action's rmRoute. 'upNode' may be null.
uint32_t RSVP_ProcRMQueryRoute(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local);
// A result or an update. The subscription takes the next hops over.
void RSVP_ProcRouteFromRM4(RSVP_RM_ROUTE_S *route, RSVP_LOCAL_DATA_S *local);

// The job that continues the waiting PSBs
uint32_t RSVP_CreateRouteSubsJob(const RSVP_ROUTE_SUBS_NODE_S *node, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdRouteSubscribe(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TriggerRouteSubsPsb(const RSVP_ROUTE_SUBS_NODE_S *node, const RSVP_S2L_LEAF_KEY_S *key,
                                  RSVP_LOCAL_DATA_S *local);

// A subscription ends ten minutes after its last use.
uint32_t RSVP_CreateRouteAgingTimer(RSVP_ROUTE_SUBS_NODE_S *node, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRouteAgingTimer(void *param, RSVP_LOCAL_DATA_S *local);

// The answer to the application for the route manager's service: 0 accepts it, a refusal is followed by another one.
void RSVP_ProcRMApplyService(uint32_t result, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRmApplyServiceTimer(void *param, RSVP_LOCAL_DATA_S *local);

// The waiting PSBs go on with what is known. The route manager is not told.
void RSVP_DestroyRouteSubsTree(RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyRouteSubsNextHopList(RSVP_LIST_S<RSVP_ROUTE_HOP_S> *list, RSVP_LOCAL_DATA_S *local);
