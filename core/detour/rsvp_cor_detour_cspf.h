// What detours ask of path computation, and what is done with its answers.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

struct RSVP_ROUTE_EXIT_S;

// These start an action: is this router the MP of the detour, and which way does the detour finally take?
uint32_t RSVP_CallCspfCheckDetourMP(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local);
// 'upNode' is null at the PLR.
uint32_t RSVP_CallCspfComputeFinalPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                       RSVP_LOCAL_DATA_S *local);

// The queries of the actions. 'operation' is an RSVP_TECI_, 'service' an RSVP_CSPF_SERVICE_.
uint32_t RSVP_SendMsgToCspfCalcDetourPath(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendMsgToCspfCalcDetourTransitPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendMsgToCspfCheckDetourMP(uint32_t operation, RSVP_PSB_S *psb, const RSVP_NBR_KEY_S *upKey,
                                         uint32_t service, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendMsgToCspfComputeDetourFinalPath(uint32_t operation, RSVP_PSB_S *psb, const RSVP_NBR_KEY_S *upKey,
                                                  const RSVP_NBR_KEY_S *downKey, uint32_t service,
                                                  RSVP_LOCAL_DATA_S *local);

// Their answers. After a failure at a transit the PSB may be gone.
uint32_t RSVP_TcContinueCspfQueryDetour(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcContinueCspfQueryDetourMp(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessDetourfinalPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                     const RSVP_CSPF_ROUTE_RSP_S *route, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TwoDetourLspCrossAtNonPlrNode(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                            bool isSameRoute, RSVP_LOCAL_DATA_S *local);
// A query could not be sent, was never answered or has no usable answer: this attempt fails, the LSP stays. 'upKey' is
// zero for the detour that begins here.
void RSVP_DetourQueryFailed(RSVP_PSB_S *psb, const RSVP_NBR_KEY_S &upKey, RSVP_LOCAL_DATA_S *local);

// 'remoteCount' gets the number of hops beyond this router.
uint32_t RSVP_RsvpCheckCspfEro(const RSVP_CSPF_ROUTE_RSP_S *route, const RSVP_PSB_S *psb, RSVP_ROUTE_EXIT_S *exit,
                               uint32_t *remoteCount, RSVP_LOCAL_DATA_S *local);

// The route of the detour that begins here. With RSVP_OK its first hop is in the main cross-connect.
inline constexpr uint32_t RSVP_DETOUR_FINAL_PATH_ASKED = 200; // another detour leaves by that hop
inline constexpr uint32_t RSVP_DETOUR_PATH_PENDING = 201;     // it waits for the old detour to be taken down
uint32_t RSVP_ProcessCspfEroInDetourPLR(const RSVP_CSPF_ROUTE_RSP_S *route, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Takes 'hop' over. 'node' is the PSB's downstream node for that hop, or null.
uint32_t RSVP_ProcDetourLspUpgrad(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node, RSVP_DOWNSTREAM_DETOUR_INFO_S *hop,
                                  RSVP_LOCAL_DATA_S *local);
