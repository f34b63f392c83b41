// The capture of one socket and direction, as agreed with the socket service:
//
//   idle -> start requested -> capturing -> stop requested -> stopped -> the result -> idle, or gone
//
// One entry that stops ends the capture for all: those that still capture are served by the next one. What an entry
// that comes or leaves would change waits until the service has told what it has recorded.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_orlu.h"

enum RSVP_CAP_SOCK_INPUT : uint32_t {
    RSVP_CAP_SOCK_ENTRY_ADDED = 0,
    RSVP_CAP_SOCK_ENTRY_LEFT = 1,
    RSVP_CAP_SOCK_ENTRY_STOPPED = 2,
    RSVP_CAP_SOCK_STARTED = 3, // what the socket service has said, from here on
    RSVP_CAP_SOCK_START_FAILED = 4,
    RSVP_CAP_SOCK_STOPPED = 5,
    RSVP_CAP_SOCK_STOP_NOT_SENT = 6,
    RSVP_CAP_SOCK_NOTHING = 7,
};
// Outside a RSVP_CAPTURE_SCOPE_S the capture socket may be gone afterwards.
uint32_t RSVP_RefreshCapSockStatus(RSVP_CAP_SOCK_ENTRY_S *capSock, uint32_t input, RSVP_LOCAL_DATA_S *local);

inline constexpr uint32_t RSVP_CAP_FILTER_DIFFERS = 200;
uint32_t RSVP_AddCapPktEntryToCapSock(RSVP_CAP_PKT_ENTRY_S *capture, const RSVP_CAP_SOCK_KEY_S *key,
                                      RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CapSockStartCapPkt(RSVP_CAP_SOCK_ENTRY_S *capSock, RSVP_LOCAL_DATA_S *local);

// Held by whoever works on capture records. A request to the socket service can fail within the call; what that costs
// is cleared away when the outermost scope ends, so that no record goes while somebody works on it.
struct RSVP_CAPTURE_SCOPE_S {
    RSVP_LOCAL_DATA_S *local;

    explicit RSVP_CAPTURE_SCOPE_S(RSVP_LOCAL_DATA_S *instance);
    RSVP_CAPTURE_SCOPE_S(const RSVP_CAPTURE_SCOPE_S &) = delete;
    RSVP_CAPTURE_SCOPE_S &operator=(const RSVP_CAPTURE_SCOPE_S &) = delete;
    ~RSVP_CAPTURE_SCOPE_S();
};
