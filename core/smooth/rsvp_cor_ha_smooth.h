// What agreeing with every peer after a switchover has in common. Active: this side sends what it has. Passive: the
// peer does.
#pragma once
#include "include/rsvp_fsm.h"
#include "include/rsvp_fwd.h"

enum : uint32_t { // what can happen to an active smoothing
    RSVP_ACTSMOOTH_EV_REQUEST = 1,
    RSVP_ACTSMOOTH_EV_BEGIN_ACK = 2,
    RSVP_ACTSMOOTH_EV_BATCH_DONE = 3,
    RSVP_ACTSMOOTH_EV_END_ACK = 4,
    RSVP_ACTSMOOTH_EV_VERIFY_REQUEST = 5,
    RSVP_ACTSMOOTH_EV_BATCH_MISORDER = 6,
    RSVP_ACTSMOOTH_EV_MISORDER = 7,
    RSVP_ACTSMOOTH_EV_PEER_DOWN = 8,
    RSVP_ACTSMOOTH_EV_END = 9,
};
enum : uint32_t { // and to a passive one
    RSVP_PASSMOOTH_EV_REGISTERED = 1,
    RSVP_PASSMOOTH_EV_REQUEST_ACK = 2,
    RSVP_PASSMOOTH_EV_BATCH_BEGIN = 3,
    RSVP_PASSMOOTH_EV_BATCH_END = 4,
    RSVP_PASSMOOTH_EV_AGED = 5,
    RSVP_PASSMOOTH_EV_VERIFY = 6,
    RSVP_PASSMOOTH_EV_VERIFY_ACK = 7,
    RSVP_PASSMOOTH_EV_BATCH_MISORDER_ACK = 8,
    RSVP_PASSMOOTH_EV_MISORDER_ACK = 9,
    RSVP_PASSMOOTH_EV_PEER_DOWN = 10,
    RSVP_PASSMOOTH_EV_VERIFY_REFUSED = 11,
};

enum : uint32_t {                   // what an active smoothing does
    RSVP_ACTSMOOTH_ACT_BEGIN = 1,   // withdraw a queued end and batch, send the begin
    RSVP_ACTSMOOTH_ACT_RESTART = 2, // the same while a batch runs
    RSVP_ACTSMOOTH_ACT_START_BATCH = 3,
    RSVP_ACTSMOOTH_ACT_END = 4,
    RSVP_ACTSMOOTH_ACT_CANCEL_BATCH = 5,
    RSVP_ACTSMOOTH_ACT_NONE = 6,
};
enum : uint32_t { // and a passive one
    RSVP_PASSMOOTH_ACT_REQUEST = 1,
    RSVP_PASSMOOTH_ACT_NEW_VERSION = 2,
    RSVP_PASSMOOTH_ACT_START_AGING = 3,
    RSVP_PASSMOOTH_ACT_VERIFY_REQUEST = 4,
    RSVP_PASSMOOTH_ACT_CANCEL_AGING = 5,
    RSVP_PASSMOOTH_ACT_NONE = 6,
};

// The indexes are state - 1 and event - 1. False, and reported, for one outside the table.
bool RSVP_GetActiveSmoothFsm(RSVP_FSM_CELL_S *cell, uint32_t stateIndex, uint32_t eventIndex);
bool RSVP_GetPassiveSmoothFsm(RSVP_FSM_CELL_S *cell, uint32_t stateIndex, uint32_t eventIndex);

// 1 while no smoothing and no verification runs with any peer.
uint32_t RSVP_ChkSmoothAndVerificationIsOver(RSVP_LOCAL_DATA_S *local);
// 1 while no smoothing runs; verifications may.
uint32_t RSVP_ChkSmoothIsOver(RSVP_LOCAL_DATA_S *local);
// Called whenever a peer has finished. After the last one it starts what had to wait: the batch backup, the search for
// better bypasses and for detours.
uint32_t RSVP_CompleteSmoothing(RSVP_LOCAL_DATA_S *local);
