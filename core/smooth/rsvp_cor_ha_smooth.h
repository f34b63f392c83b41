// What agreeing with every peer after a switchover has in common. Active: this side sends what it has. Passive: the
// peer does.
#pragma once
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
// 1 while no smoothing and no verification runs with any peer.
uint32_t RSVP_ChkSmoothAndVerificationIsOver(RSVP_LOCAL_DATA_S *local);
