// One-to-one backup (RFC 4090 3.1, 6.3) at the PLR: the state machine that gives a PSB its detour.
#pragma once
#include <array>

#include "include/rsvp_fsm.h"
#include "include/rsvp_fwd.h"

enum : uint8_t { // DetourState
    RSVP_DETOUR_STATE_IDLE,
    RSVP_DETOUR_STATE_CALC,  // a route is asked for
    RSVP_DETOUR_STATE_SETUP, // the Path is out
    RSVP_DETOUR_STATE_UP,
    RSVP_DETOUR_STATE_RECALC, // up, and a better route is asked for
    RSVP_DETOUR_STATES,
};
enum : uint32_t {
    RSVP_DETOUR_IN_START,
    RSVP_DETOUR_IN_PATH_OK,
    RSVP_DETOUR_IN_PATH_FAIL,
    RSVP_DETOUR_IN_CONNECT_OK,
    RSVP_DETOUR_IN_DOWN,
    RSVP_DETOUR_IN_TIMEOUT,
    RSVP_DETOUR_IN_RESERVED,
    RSVP_DETOUR_INPUTS,
};
enum : uint32_t {
    RSVP_DETOUR_ACT_QUERY_ROUTE = 0,
    RSVP_DETOUR_ACT_CREATE = 1,
    RSVP_DETOUR_ACT_CLEAR_RESULT = 2,
    RSVP_DETOUR_ACT_UP = 3,
    RSVP_DETOUR_ACT_UPDATE = 4,
    RSVP_DETOUR_ACT_SETUP_FAIL = 5,
    RSVP_DETOUR_ACT_NONE = 7,
};
using RSVP_DETOUR_FSM = std::array<std::array<RSVP_FSM_CELL_S, RSVP_DETOUR_INPUTS>, RSVP_DETOUR_STATES>;
extern const RSVP_DETOUR_FSM g_astRsvpDetourFsmTable;

inline constexpr uint8_t RSVP_DETOUR_BEST_PROTECTION = 14; // SRLG, bandwidth and node: where each search begins

// Looks for a detour, or for a better one, unless something forbids it. No function of this file deletes the PSB, but
// RSVP_DetourConnectFailed.
void RSVP_ProFrrDetour(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DetourFsm(RSVP_PSB_S *psb, uint32_t input, RSVP_LOCAL_DATA_S *local);
// The best acceptable RSVP_PROTECT_ set from the wanted one down that is above the present one; 0 when there is none.
uint8_t RSVP_CalcDetourProtectType(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckDetourCanProtect(const RSVP_PSB_S *psb, uint8_t protectType, RSVP_LOCAL_DATA_S *local);
// Local protection is in use here, or as one of the PSB's RROs tells.
bool RSVP_IsLspRepaired(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The actions
uint32_t RSVP_QueryRouteDetour(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateDetourLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ClearDetourPathResult(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateDetourLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProDetourLspSetupFail(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// 'xcIndex' is RSVP_XC_INDEX_MAIN for the detour that begins here.
uint32_t RSVP_ProDetourLspUp(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, uint32_t xcIndex,
                             RSVP_LOCAL_DATA_S *local);

// The first tears the detour's first hop down for whoever uses it; the second leaves it to the detours that pass.
uint32_t RSVP_PLRDeleteDetourLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProPLRDownStreamNbrDelete(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The RSVP_RRO_ flags of a PSB whose detour is up and not in use.
uint8_t RSVP_DetourRroFlags(const RSVP_PSB_S *psb);
// Tells both RROs when these have changed.
void RSVP_AnnounceDetour(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Answers of path computation and of the label controller
uint32_t RSVP_ProDetourPathCalcSucc(RSVP_PSB_S *psb, const RSVP_CSPF_ROUTE_RSP_S *route, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DetourConnectSuccess(RSVP_TC_ACTION_S *action, RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DetourConnectFailed(RSVP_TC_ACTION_S *action, uint32_t lscResult, RSVP_PSB_NBR_NODE_S *downNode,
                                  RSVP_LOCAL_DATA_S *local);
