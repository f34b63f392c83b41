// The helper of a restarting neighbour: one state machine for each hello peer.
#pragma once
#include "include/rsvp_local.h"
#include "include/rsvp_type_nbr.h"

enum : uint16_t {                // what one Hello, or the loss of Hellos, tells
    RSVP_GR_EVENT_LOST = 0x0001, // or the instance numbers are wrong
    RSVP_GR_EVENT_RESTARTED = 0x0002,
    RSVP_GR_EVENT_BACK = 0x0004,     // without a restart
    RSVP_GR_EVENT_CAP_LOST = 0x0008, // nothing raises it
    RSVP_GR_EVENT_DISABLED = 0x0020,
    RSVP_GR_EVENT_NO_GR = 0x0080, // at one end or the other
    RSVP_GR_EVENT_RECOVERY_PATH_OFF = 0x0200,
    RSVP_GR_EVENT_RECOVERY_PATH_ON = 0x0400,
    RSVP_GR_EVENT_NO_RECOVERY = 0x2000, // the peer has kept no forwarding state
    RSVP_GR_EVENT_ENDED = 0x4000,       // the peer is through with its recovery
};
enum : uint32_t { // inputs of the state machine
    RSVP_GR_IN_HELLO_LOST = 1,
    RSVP_GR_IN_RESTARTED = 2,
    RSVP_GR_IN_HELLO_BACK = 3,
    RSVP_GR_IN_CAP_LOST = 4,
    RSVP_GR_IN_HELLO_DISABLED = 6,
    RSVP_GR_IN_NO_GR = 8,
    RSVP_GR_IN_RECOVERY_PATH_OFF = 10,
    RSVP_GR_IN_RECOVERY_PATH_ON = 11,
    RSVP_GR_IN_RESTART_TIMEOUT = 12,
    RSVP_GR_IN_RECOVERY_TIMEOUT = 13,
    RSVP_GR_IN_NO_RECOVERY = 14,
    RSVP_GR_IN_ENDED = 15,
};

inline bool RSVP_IsGrSupported(const RSVP_LOCAL_DATA_S *local)
{
    return (local->hello.GrSupport & RSVP_GR_SUPPORTED) != 0;
}

uint32_t RSVP_InitNbrGrInfo(RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local);

// What the peer advertises. The two updates add to 'events'; CAPABILITY comes first.
inline constexpr uint8_t RSVP_GR_CAPS_OF_CAPABILITY = RSVP_GR_CAP_RECOVERY_PATH | RSVP_GR_CAP_SENDS_RECOVERY_PATH;
uint8_t RSVP_GrCapabilityOf(const RSVP_COMM_MSG_S *hello); // those bits, as its CAPABILITY object has them
uint32_t RSVP_UpdateGrCapability(RSVP_NBR_GR_INFO_S *gr, const RSVP_COMM_MSG_S *msg, uint16_t *events,
                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateGrRestartCap(RSVP_NBR_GR_INFO_S *gr, const RSVP_COMM_MSG_S *msg, uint16_t *events,
                                 RSVP_LOCAL_DATA_S *local);
void RSVP_ForgetPeerGrCapability(RSVP_NBR_GR_INFO_S *gr); // with its two times

// 'key' names a hello peer. No step deletes an LSP or a neighbour at once; each backs the peer up.
uint32_t RSVP_NotifyGrEvents(RSVP_NBR_KEY_S key, uint16_t events, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RunGrHelperFsm(RSVP_NBR_KEY_S key, uint32_t input, RSVP_LOCAL_DATA_S *local);

using RSVP_GR_FSM_STEP = uint32_t(const RSVP_NBR_KEY_S &key, RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local);
RSVP_GR_FSM_STEP RSVP_ProcGrFsmActionA; // wait for the peer
RSVP_GR_FSM_STEP RSVP_ProcGrFsmActionB; // help it recover
RSVP_GR_FSM_STEP RSVP_ProcGrFsmActionC; // age what it has not recovered
RSVP_GR_FSM_STEP RSVP_ProcGrFsmActionD; // refresh a peer that was only out of reach
RSVP_GR_FSM_STEP RSVP_ProcGrFsmActionE; // begin the recovery again
RSVP_GR_FSM_STEP RSVP_ProcGrFsmActionF; // back to normal
RSVP_GR_FSM_STEP RSVP_ProcGrFsmActionG; // give the peer up

// Both are refused while their timer runs.
RSVP_GR_FSM_STEP RSVP_StartGrRestartTimer;
RSVP_GR_FSM_STEP RSVP_StartGrRecoveryTimer;
uint32_t RSVP_ProcRestartTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRecoveryTimer(void *param, RSVP_LOCAL_DATA_S *local);
// After a switchover: on the standby nothing follows the end of either timer, and without one nobody would go on.
void RSVP_MakeUpForGrTimeout(const RSVP_NBR_KEY_S &key, const RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local);
