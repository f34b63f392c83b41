// Routes from path computation. They begin with hops of this router; the rest becomes the ERO of a PSB or of a detour
// that passes through.
#pragma once
#include "core/path/rsvp_cor_path_ero.h"

// A refused answer is recorded as last error and leaves the PSB's routes as they were.
uint32_t RSVP_UpdateCspfEroInPsb(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The same without touching the PSB's routes: a new ERO for the caller, and the way out.
uint32_t RSVP_GetEroInfoFromCspfEro(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_S *psb, RSVP_ERO_INFO_S **ero,
                                    RSVP_ROUTE_EXIT_S *exit, RSVP_LOCAL_DATA_S *local);
// Takes the ERO over; the one in use so far is kept as the received one.
void RSVP_SaveCspfEroInPsb(RSVP_ERO_INFO_S *ero, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// There are hops, all of them IPv4 and none an excluded node. A refusal is recorded as last error and down reason.
uint32_t RSVP_CheckEroHopResultIsValid(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// A new ERO of the last 'count' hops of the answer; null when memory is short.
RSVP_ERO_INFO_S *RSVP_EroOfCspfHops(const RSVP_CSPF_ROUTE_RSP_S *answer, uint32_t count, RSVP_LOCAL_DATA_S *local);
// Returns the number of hops after the leading local ones.
uint32_t RSVP_GetOutifAndNexthopFromCspf(const RSVP_CSPF_ROUTE_RSP_S *answer, uint32_t inIfIndex,
                                         RSVP_ROUTE_EXIT_S *exit, RSVP_LOCAL_DATA_S *local);
// 'result' is that of the computation: after a partial one the XRO is sent on.
void RSVP_UpdateXroInfoAfterCspfQuery(RSVP_PSB_S *psb, int32_t result, RSVP_LOCAL_DATA_S *local);

// The route of a detour that came from 'upNode'. 'downNode' is written when the detour goes on downstream.
uint32_t RSVP_ProcessCspfEroInDetourPsb(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_S *psb,
                                        RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S **downNode,
                                        RSVP_LOCAL_DATA_S *local);
// Its checks. 'remoteCount' and 'exit' are what RSVP_GetOutifAndNexthopFromCspf found.
uint32_t RSVP_CheckCspfPathInfoIsValid(const RSVP_CSPF_ROUTE_RSP_S *answer, const RSVP_PSB_NBR_NODE_S *upNode,
                                       RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckOutifAndNexthopValid(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_NBR_NODE_S *upNode,
                                        RSVP_PSB_S *psb, const RSVP_ROUTE_EXIT_S *exit, uint32_t remoteCount,
                                        RSVP_LOCAL_DATA_S *local);
// The one place that gives a downstream node its detour information. Takes the ERO over, also when it fails. 'upNode'
// is null for a detour that begins here.
uint32_t RSVP_CreateDStreamPsbNbrNodeDetourInfo(RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                                const RSVP_IFENTRY_S *outIf, RSVP_ERO_INFO_S *ero, uint32_t nextHop,
                                                RSVP_LOCAL_DATA_S *local);
// The record alone. Takes 'ero' over, also when memory is short.
RSVP_DOWNSTREAM_DETOUR_INFO_S *RSVP_NewDownStreamDetourInfo(const RSVP_IFENTRY_S *outIf, RSVP_ERO_INFO_S *ero,
                                                            uint32_t nextHop, RSVP_LOCAL_DATA_S *local);

const char *RSVP_OutIfFault(const RSVP_IFENTRY_S *outIf); // why it is not usable, for the log
