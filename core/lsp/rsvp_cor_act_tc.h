// Traffic-control actions: what the core asks of its peers for a PSB, and the monitor that watches them. An action is
// created, started by the next run of its session, and continued when the answer comes.
#pragma once
#include "include/rsvp_fwd.h"

inline constexpr uint32_t RSVP_TC_WAIT_AGAIN = 19;       // result of a continuation whose action stays
inline constexpr uint32_t RSVP_TC_WAITED_TOO_OFTEN = 55; // stands in for the label controller's result then

// A new action of the PSB, in its session's tree. The caller fills in what its type needs and starts the monitor.
// RSVP_NO_MEMORY, or RSVP_ERR when the PSB has an action already.
uint32_t RSVP_CreateTcAction(uint8_t type, RSVP_PSB_S *psb, RSVP_TC_ACTION_S **out, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcInit(RSVP_TC_ACTION_S *action, uint8_t type, RSVP_SESSIONENTRY_S *session, RSVP_PSB_S *psb,
                     RSVP_LOCAL_DATA_S *local);
// Creates the reservation of a PSB whose outgoing interface and next hop are known.
uint32_t RSVP_CheckResource(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_TcStart(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local); // frees an action that cannot start
uint32_t RSVP_TcStartReserve(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcStartConnect(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);

// Applies the answer that the caller has stored in the action. The action, its PSB and its session may be gone
// afterwards.
uint32_t RSVP_TcContinue(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcContinueReserve(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcContinueConnect(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
// Lets a connection wait as the label controller asks with result 3 or 72. False when it has waited too often.
bool RSVP_TcDelayConnect(RSVP_TC_ACTION_S *action, uint16_t lscResult, RSVP_LOCAL_DATA_S *local);

void RSVP_TcAbort(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local); // frees it and lets its session go on
void RSVP_TcFree(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);

enum : uint32_t { // what ends an action: the tear of its LSP, towards downstream or upstream
    RSVP_TC_CLEAR_PATHTEAR = 5,
    RSVP_TC_CLEAR_RESVTEAR = 6,
};
// Aborts the PSB's action, whatever its type. One whose answer is being applied only forgets the PSB.
uint32_t RSVP_ClearLspTcAction(uint32_t reason, RSVP_SESSIONENTRY_S *session, RSVP_PSB_S *psb,
                               RSVP_LOCAL_DATA_S *local);

// The monitor deletes the LSP of an action that stands unanswered through a whole period.
uint32_t RSVP_StartTcActionMonitorTimer(RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcActionMonitorGetSnapShotData(RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTcActionMonitorTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TcActionMonitorProcInactiveAction(const RSVP_SESSION_KEY_S *sessionKey, RSVP_SESSIONENTRY_S *session,
                                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MonitorProcOneTcAction(RSVP_SESSIONENTRY_S *session, const RSVP_S2L_LEAF_KEY_S *key,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteTcActionMonitorTimer(RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteTcActionMonitorTreeAndTimer(RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *local);

// It serves a detour, or the one that begins here: when it fails, the LSP itself stays.
bool RSVP_IsDetourAction(const RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
bool RSVP_IsOwnDetourQuery(const RSVP_TC_ACTION_S *action);
