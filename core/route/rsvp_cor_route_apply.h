// From the route manager's next hops to the outgoing interface, next hop and ERO of a PSB or of a detour.
#pragma once
#include "core/path/rsvp_cor_path_ero.h"
#include "include/rsvp_fwd.h"

// A failure has recorded the PSB's down reason; the PathErr is the caller's.
uint32_t RSVP_UpdatePsbByRMRoute(const RSVP_ROUTE_SUBS_NODE_S *route, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// 'downNode' gets the detour's downstream node; null while path computation is asked for the final path.
uint32_t RSVP_ProcessDetourPsbEroByRMRoute(const RSVP_ROUTE_SUBS_NODE_S *route, RSVP_PSB_S *psb,
                                           RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S **downNode,
                                           const RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);

// What the ERO asks of the way out of this router; all zero without an ERO.
struct RSVP_ERO_WISH_S {
    RSVP_ROUTE_EXIT_S exit;
    uint32_t hopsToKeep; // those after the local ones
    bool isDetour;
};
struct RSVP_ROUTE_CHOICE_S {
    const RSVP_IFENTRY_S *outIf;
    uint32_t nextHop;
    bool hasIfCheckFailed; // a next hop was skipped because of its interface
};
// The first usable next hop on the interface that the ERO names, if it names one; the ERO's own next hop before others.
uint32_t RSVP_GetOutIfNextHopFormRMRoute(const RSVP_ROUTE_SUBS_NODE_S *route, const RSVP_ERO_WISH_S &wish,
                                         RSVP_ROUTE_CHOICE_S *choice, RSVP_LOCAL_DATA_S *local);
void RSVP_TryRecordRmCheckOutIfDownReason(RSVP_PSB_S *psb, const RSVP_ERO_WISH_S &wish,
                                          const RSVP_ROUTE_CHOICE_S &choice, RSVP_LOCAL_DATA_S *local);

// A new ERO: the next hop, unless it is the first of the hops to keep, and those.
uint32_t RSVP_UpdatePsbEro(const RSVP_ERO_WISH_S &wish, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateDetourPsbEro(const RSVP_ERO_WISH_S &wish, RSVP_DOWNSTREAM_DETOUR_INFO_S *detour,
                                 RSVP_LOCAL_DATA_S *local);
// Gives a new downstream node of a detour its information and its ERO.
uint32_t RSVP_NewDownStreamDetourERO(RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                     const RSVP_ERO_WISH_S &wish, const RSVP_ROUTE_CHOICE_S &choice,
                                     RSVP_LOCAL_DATA_S *local);
