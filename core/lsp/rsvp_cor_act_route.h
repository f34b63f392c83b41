// Actions that ask for a route, of path computation or of the route manager, and what follows once a PSB has its next
// hop: out-branch, downstream neighbour, reservation.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // queryKind of the detour actions; that of a route query is in core/path/rsvp_cor_path_ero.h
    RSVP_QUERY_DETOUR_MP = 5,
    RSVP_QUERY_FINAL_PATH = 6,
};

enum RSVP_NEXT_HOP_SOURCE : uint8_t {
    RSVP_NEXT_HOP_FROM_PATH,
    RSVP_NEXT_HOP_FROM_RECOVERY, // a Path with a RECOVERY_LABEL: it starts no reservation
    RSVP_NEXT_HOP_FROM_QUERY,    // the neighbour's BFD state and the role of an existing node are checked too
};
enum RSVP_DOWNSTREAM_FAULT : uint8_t {
    RSVP_DOWNSTREAM_OK,
    RSVP_DOWNSTREAM_NO_BRANCH,
    RSVP_DOWNSTREAM_NO_NBR,
    RSVP_DOWNSTREAM_BFD_DOWN,       // queries only
    RSVP_DOWNSTREAM_WRONG_ROLE,     // queries only
    RSVP_DOWNSTREAM_NO_RESERVATION, // RSVP_CheckResource failed
    RSVP_DOWNSTREAM_PATH_REFUSED,   // the branch was reserved, but RSVP_CoreProcPsbResvSuceess failed
};
struct RSVP_DOWNSTREAM_RESULT_S {
    RSVP_DOWNSTREAM_FAULT fault;
    uint32_t code; // RSVP_OK, or the result of the step that failed
};
// Puts the PSB on its out-branch, links it to its downstream neighbour, and starts or joins the reservation of the
// branch. Errors towards upstream and the clean-up are the caller's; only PATH_REFUSED may have deleted the PSB.
RSVP_DOWNSTREAM_RESULT_S RSVP_ReserveDownstream(RSVP_PSB_S **psbRef, RSVP_NEXT_HOP_SOURCE source,
                                                RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_TcStartQueryRoute(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcContinueQueryRoute(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcContinueCspfQueryRoute(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcContinueRMQueryRoute(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcProcQueryRouteFail(RSVP_PSB_S *psb, const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_PSB_NBR_NODE_S *upNode,
                                   RSVP_LOCAL_DATA_S *local);
// The ERROR_SPEC and the down reason that stand for a failed computation.
void RSVP_TransferLastErrorCode(const RSVP_CSPF_ROUTE_RSP_S *answer, uint8_t *errorCode, uint16_t *errorValue,
                                uint32_t *downReason, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCspfQueryRouteInDetour(RSVP_PSB_S *psb, const RSVP_CSPF_ROUTE_RSP_S *answer,
                                         RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteLspWhenDownStreamNodeRoleIsWrong(RSVP_TC_ACTION_S *action, RSVP_PSB_S *psb,
                                                     RSVP_LOCAL_DATA_S *local);

// One-to-one backup
uint32_t RSVP_TcStartQueryDetourMp(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcContinueQueryDetourMp(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcStartQueryDetourFinalPath(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcContinueQueryDetourFinalPath(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);

// Lets a PSB's query start again. The parameter is an owned copy of its leaf key.
uint32_t RSVP_ProcReQueryRouteTimer(void *param, RSVP_LOCAL_DATA_S *local);
void RSVP_TcProcReQueryRoute(void *param, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CheckCspfAnswerDecoded(const RSVP_CSPF_ROUTE_RSP_S *answer, RSVP_LOCAL_DATA_S *local); // may be null
