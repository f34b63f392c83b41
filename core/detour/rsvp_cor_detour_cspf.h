// What detours ask of path computation, and what is done with its answers.
#pragma once
#include "include/rsvp_fwd.h"

// These start an action: is this router the MP of the detour, and which way does the detour finally take?
uint32_t RSVP_CallCspfCheckDetourMP(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local);
// 'upNode' is null at the PLR.
uint32_t RSVP_CallCspfComputeFinalPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                       RSVP_LOCAL_DATA_S *local);

// The queries of the actions
enum : uint32_t { // operation
    RSVP_DETOUR_QUERY_ROUTE = 1,
    RSVP_DETOUR_QUERY_HOP = 2,
};
enum : uint32_t { // service
    RSVP_DETOUR_SERVICE_CHECK_MP = 8,
    RSVP_DETOUR_SERVICE_FINAL_PATH = 9,
};
uint32_t RSVP_SendMsgToCspfCalcDetourPath(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendMsgToCspfCalcDetourTransitPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendMsgToCspfCheckDetourMP(uint32_t operation, RSVP_PSB_S *psb, const RSVP_NBR_KEY_S *upKey,
                                         uint32_t service, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendMsgToCspfComputeDetourFinalPath(uint32_t operation, RSVP_PSB_S *psb, const RSVP_NBR_KEY_S *upKey,
                                                  const RSVP_NBR_KEY_S *downKey, uint32_t service,
                                                  RSVP_LOCAL_DATA_S *local);

// Their answers
uint32_t RSVP_TcContinueCspfQueryDetour(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcContinueCspfQueryDetourMp(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessDetourfinalPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                     const RSVP_CSPF_ROUTE_RSP_S *route, RSVP_LOCAL_DATA_S *local);
// A query could not be sent or was never answered, and its action is gone: this attempt fails, the LSP stays.
// 'upKey' is the action's nbrKey.
void RSVP_DetourQueryFailed(RSVP_PSB_S *psb, uint8_t actionType, const RSVP_NBR_KEY_S *upKey, RSVP_LOCAL_DATA_S *local);
