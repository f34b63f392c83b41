// The record kept for each peer component: who it is, whether it is there, and the reliable channel to it.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/calendar.h"

struct MmgrInst;
struct MmgrLib;

inline constexpr uint32_t RSVP_NO_PID = 0xFFFFFFFF; // a peer that is not set

enum : uint32_t { // status of a peer component as the supervisor reports it
    RSVP_PEER_AVAILABLE = 0,
    RSVP_PEER_UNAVAILABLE = 1,
};
enum : uint32_t { // states of the component state machine: tunnel manager, label controller, fault detection, instances
    RSVP_CMPT_DOWN = 1,
    RSVP_CMPT_AVAILABLE = 2,
    RSVP_CMPT_REGISTERED = 3,
};

// What went over the channel to one peer.
struct RSVP_PEER_MSG_CNT_S {
    uint32_t smoothMisorder; // smoothing messages out of order
    uint32_t misorder;       // normal messages out of order
    uint32_t decodeFail;
    uint32_t smoothSent;
    uint32_t smoothReceived;
    uint32_t spare;    // shown by no display
    uint32_t received; // counted by the receive dispatch
    uint32_t unknownTlv;
};

struct RSVP_PEER_S {
    uint32_t pid;       // RSVP_NO_PID while the peer is not set
    uint32_t status;    // RSVP_PEER_AVAILABLE ..
    uint32_t subStatus; // last one reported; tunnel manager, label controller, interface manager
    uint32_t cmptState; // RSVP_CMPT_DOWN ..; tunnel manager, label controller, fault detection
    MmgrInst *inst;     // reliable channel, null while there is none
    uint16_t cfgVer;    // CfgSmoothVer when its process identifier was last configured
    CpuTick statusTick; // last change of the status
    RSVP_PEER_MSG_CNT_S msgCnt;
};

enum : uint32_t { // states of smoothing that others ask for
    RSVP_SMOOTH_INIT = 1,
    RSVP_SMOOTH_VERIFYING = 6,
    RSVP_SMOOTH_NORMAL = 8,
    RSVP_PAS_INITIAL = 1,
    RSVP_PAS_AGING = 8,
    RSVP_PAS_NORMAL = 9,
};

// Begin and end of the last two verifications, as the first seven bytes of the system time.
struct RSVP_VERIFY_TIME_S {
    uint8_t begin[2][7];
    uint8_t end[2][7];
    uint8_t slot; // being written; the other one holds the finished verification
};

// One direction of the smoothing with a peer after a switchover.
struct RSVP_SMOOTH_RUN_S {
    uint32_t state;   // active 1 INIT .. 8 NORMAL, passive 1 PAS_INITIAL .. 9 PAS_NORMAL
    uint16_t version; // raised at each run; what the run does not refresh is aged
    CpuTick tick;     // last transition
};
