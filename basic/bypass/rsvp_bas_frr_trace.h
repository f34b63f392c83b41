// What happened to the binding of a PSB: a ring of events per PSB, and a table of changed bypasses for the diagnostic
// log. The displays show the numbers of the events.
#pragma once
#include "include/rsvp_count.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_log.h"

enum RSVP_FRR_EVENT : uint8_t {
    // An attempt
    RSVP_FRR_EV_START = 1,
    RSVP_FRR_EV_NOT_NEEDED = 2,
    RSVP_FRR_EV_NEEDED = 3,
    RSVP_FRR_EV_NO_BYPASS = 4,
    RSVP_FRR_EV_CHECK_SENT = 5,
    RSVP_FRR_EV_CHECK_FAILED = 6,
    RSVP_FRR_EV_BRANCH_BUSY = 7,
    RSVP_FRR_EV_FOUND_BY_JOB = 40,
    RSVP_FRR_EV_ATTEMPT_DELETED = 42,
    RSVP_FRR_EV_RECALL = 65,
    RSVP_FRR_EV_CANDIDATE_DROPPED = 70,
    RSVP_FRR_EV_FOLLOWS_BRANCH = 78,

    // Selection and decision
    RSVP_FRR_EV_MP_UNKNOWN = 10,
    RSVP_FRR_EV_DECIDE_BIND = 11,
    RSVP_FRR_EV_DECIDE_UNBIND = 12,
    RSVP_FRR_EV_AUTO_WANTED = 13,
    RSVP_FRR_EV_AUTO_NOT_WANTED = 14,
    RSVP_FRR_EV_BOUND_TYPE_REFRESHED = 43,
    RSVP_FRR_EV_OPTIMUM = 52,
    RSVP_FRR_EV_NO_OPTIMUM = 53,
    RSVP_FRR_EV_OPTIMUM_TYPE = 63,
    RSVP_FRR_EV_BOUND_USELESS = 64,
    RSVP_FRR_EV_BOUND_REPLACED = 95,

    // The tunnel manager's answer
    RSVP_FRR_EV_ANSWER = 19,
    RSVP_FRR_EV_ANSWER_OVERDUE = 22,
    RSVP_FRR_EV_ANSWER_DIFFERS = 23,
    RSVP_FRR_EV_ANSWER_NO_BYPASS = 24,
    RSVP_FRR_EV_ANSWER_BYPASS_DOWN = 25,
    RSVP_FRR_EV_ANSWER_NOT_BETTER = 26,
    RSVP_FRR_EV_ANSWER_NO_MP = 27,
    RSVP_FRR_EV_ANSWER_REFUSAL = 46,
    RSVP_FRR_EV_ANSWER_NO_SLOT = 47,
    RSVP_FRR_EV_ANSWER_FAILED = 67,

    // Completion
    RSVP_FRR_EV_NO_MP_LABEL = 34,
    RSVP_FRR_EV_NO_UPDATE_RECORD = 35,
    RSVP_FRR_EV_FILL_FAILED = 36,
    RSVP_FRR_EV_COMMIT_FAILED = 37,
    RSVP_FRR_EV_XC_NOT_SENT = 38,

    // Unbinding
    RSVP_FRR_EV_UNBIND_AUTO_OFF = 41,
    RSVP_FRR_EV_UNBIND_BY_JOB = 44,
    RSVP_FRR_EV_KEPT_IN_USE = 45,
    RSVP_FRR_EV_NEXT_HOP_SWITCHED = 50,
    RSVP_FRR_EV_SLOT_NODE_DELETED = 68,
    RSVP_FRR_EV_SLOT_UNBOUND = 73,
    RSVP_FRR_EV_SLOT_AUTO_OFF = 74,
    RSVP_FRR_EV_UNBIND = 76,

    // The search for a better bypass
    RSVP_FRR_EV_UPGRADE_PASS = 9,
    RSVP_FRR_EV_PATH_ASKED = 15,
    RSVP_FRR_EV_PATH_FOUND = 16,
    RSVP_FRR_EV_NO_PATH = 17,
    RSVP_FRR_EV_AUTO_ASKED = 18,
    RSVP_FRR_EV_UPGRADE_BY_JOB = 39,
    RSVP_FRR_EV_PRIORITY_DROPPED = 48,
    RSVP_FRR_EV_CANDIDATE_RESET = 66,
    RSVP_FRR_EV_SLOT_CLEARED = 71,
    RSVP_FRR_EV_SLOT_NO_BETTER = 72,
    RSVP_FRR_EV_SLOT_INVALID = 97,

    // The tunnel manager names an automatic bypass
    RSVP_FRR_EV_AUTO_AWAITED = 20,
    RSVP_FRR_EV_AUTO_IS_UP = 21,
    RSVP_FRR_EV_AUTO_NONE_NAMED = 28,
    RSVP_FRR_EV_AUTO_OVERDUE = 29,
    RSVP_FRR_EV_AUTO_NOT_BETTER = 30,
    RSVP_FRR_EV_AUTO_NOT_RECORDED = 31,
    RSVP_FRR_EV_AUTO_NOT_FOUND = 32,
    RSVP_FRR_EV_AUTO_OTHER_INTERFACE = 33,
    RSVP_FRR_EV_AUTO_BIND_FAILED = 54,

    // It comes up
    RSVP_FRR_EV_UP_NO_SLOT = 55,
    RSVP_FRR_EV_UP_NOT_BETTER = 56,
    RSVP_FRR_EV_UP_NOT_WANTED = 57,
    RSVP_FRR_EV_UP_BIND_FAILED = 58,
    RSVP_FRR_EV_UP = 59,

    // The sub-LSPs of a P2MP out-branch
    RSVP_FRR_EV_BRANCH_UNBOUND = 60,
    RSVP_FRR_EV_BRANCH_UPGRADE = 77,
    RSVP_FRR_EV_RECALL_BOUND = 79,
    RSVP_FRR_EV_RECALL_UNBOUND = 80,
    RSVP_FRR_EV_FOLLOW_DOWN = 81,
    RSVP_FRR_EV_FOLLOW_NO_BYPASS = 82,
    RSVP_FRR_EV_FOLLOW_NO_NODE = 83,
    RSVP_FRR_EV_FOLLOW_NODE_GOING = 84,
    RSVP_FRR_EV_FOLLOW_NO_ROUTE = 87,
    RSVP_FRR_EV_FOLLOW_GIVEN_UP = 89,
    RSVP_FRR_EV_FOLLOW_NO_MEMORY = 90,
    RSVP_FRR_EV_FOLLOW_LATER = 91,
    RSVP_FRR_EV_BRANCH_UPGRADE_STOPPED = 92,
    RSVP_FRR_EV_FOLLOW_NOTHING = 93,
    RSVP_FRR_EV_FOLLOW_NO_LEADER = 94,
    RSVP_FRR_EV_LEADS = 101,
};
// Nothing for a null PSB or one without fast-reroute data.
void RSVP_AddFrrTraceInfo(RSVP_PSB_S *psb, uint8_t event, uint32_t value, RSVP_LOCAL_DATA_S *local);

// A line in the fast-reroute category, together with an event of 'psb' or with a count in RSVP_FRR_COUNT_S. Like
// RSVP_TRACE they take 'local' and 'kSource' from the scope.
#define RSVP_FRR_NOTE(event, value, ...)                                                                               \
    do {                                                                                                               \
        RSVP_TRACE(RSVP_DBG_FRR, __VA_ARGS__);                                                                         \
        RSVP_AddFrrTraceInfo(psb, event, value, local);                                                                \
    } while (false)
#define RSVP_FRR_COUNT(counter, ...)                                                                                   \
    do {                                                                                                               \
        RSVP_TRACE(RSVP_DBG_FRR, __VA_ARGS__);                                                                         \
        RSVP_CountUp(local->bypass.count.counter);                                                                     \
    } while (false)
// For "0x%x:%d" twice: session and sender.
#define RSVP_FRR_LSP_ARGS(psb)                                                                                         \
    (psb)->leafKey.destination, (psb)->leafKey.tunnelId, (psb)->leafKey.sender, (psb)->leafKey.lspId
// For "0x%x:%d:0x%x": ingress, tunnel and egress.
#define RSVP_BYPASS_KEY_ARGS(key) (key).tunnelExtId, (key).tunnelId, (key).destination

enum RSVP_BIND_ACTION : uint32_t {
    RSVP_BIND_KEEP = 0,
    RSVP_BIND_BIND = 1,
    RSVP_BIND_UNBIND = 2,
};
// Adds a line for a bound PSB that changes or loses its bypass; RSVP_BIND_KEEP adds none, and 'psb' may then be null.
// The table is written at most once a minute.
void RSVP_RecordDebugAutoFrrLogForBypassSwitch(const RSVP_PSB_S *psb, uint32_t reason, RSVP_BIND_ACTION action,
                                               uint32_t candidates, RSVP_LOCAL_DATA_S *local);
