// The helping side of graceful restart (RFC 3473 9, RFC 5063). A peer that falls silent is waited for during its
// restart time (RECONNECTING); one that returns with a new instance number is helped during its recovery time
// (RECOVERING). Each step names an action on the peer's LSPs, which rsvp_cor_gr carries out.
#include "core/hello/rsvp_cor_gr_fsm.h"

#include <array>

#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/hello/rsvp_bas_gr.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "core/hello/rsvp_cor_gr.h"
#include "core/hello/rsvp_cor_hello.h"
#include "include/rsvp_fsm.h"
#include "include/rsvp_time.h"
#include "include/rsvp_type_msg.h"
#include "platform/calendar.h"
#include "platform/log.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1061, "rsvp_cor_gr_fsm"};

uint32_t RSVP_InitNbrGrInfo(RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({gr, local}))
        return RSVP_ERR;
    *gr = {.action = RSVP_GR_ACTION_NONE, .state = RSVP_GR_NORMAL, .fsmAction = RSVP_GR_ACTION_NONE};
    return RSVP_OK;
}

// What the peer advertises

void RSVP_ForgetPeerGrCapability(RSVP_NBR_GR_INFO_S *gr)
{
    gr->peerRestartTime = 0;
    gr->peerRecoveryTime = 0;
    gr->capability = 0;
}

uint8_t RSVP_GrCapabilityOf(const RSVP_COMM_MSG_S *hello)
{
    const uint32_t flags = RSVP_IsPresent(hello, RSVP_HAS_CAPABILITY) ? hello->hello.capabilityFlags : 0;
    return ((flags & RSVP_CAPABILITY_WANTS_RECOVERY_PATH) != 0 ? RSVP_GR_CAP_RECOVERY_PATH : 0) |
           ((flags & RSVP_CAPABILITY_SENDS_RECOVERY_PATH) != 0 ? RSVP_GR_CAP_SENDS_RECOVERY_PATH : 0);
}

static bool WantsRecoveryPath(const RSVP_NBR_GR_INFO_S *gr)
{
    return (gr->capability & RSVP_GR_CAP_RECOVERY_PATH) != 0;
}

uint32_t RSVP_UpdateGrCapability(RSVP_NBR_GR_INFO_S *gr, const RSVP_COMM_MSG_S *msg, uint16_t *events,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({gr, msg, events, local}))
        return RSVP_ERR;
    const bool wasWanted = WantsRecoveryPath(gr);
    gr->capability = static_cast<uint8_t>((gr->capability & ~RSVP_GR_CAPS_OF_CAPABILITY) | RSVP_GrCapabilityOf(msg));
    if (WantsRecoveryPath(gr) != wasWanted)
        *events |= wasWanted ? RSVP_GR_EVENT_RECOVERY_PATH_OFF : RSVP_GR_EVENT_RECOVERY_PATH_ON;
    return RSVP_OK;
}

// The events of a Hello with a RESTART_CAP, before its times are stored.
static uint16_t WeighRestartCap(uint16_t events, const RSVP_HELLO_PART_S &got, const RSVP_NBR_GR_INFO_S *gr,
                                const RSVP_LOCAL_DATA_S *local)
{
    constexpr uint16_t kSettledByEnd =
        RSVP_GR_EVENT_BACK | RSVP_GR_EVENT_RECOVERY_PATH_OFF | RSVP_GR_EVENT_RECOVERY_PATH_ON;
    const bool hasRestarted = (events & RSVP_GR_EVENT_RESTARTED) != 0;
    if (got.recoveryTime == 0 && hasRestarted)
        events |= RSVP_GR_EVENT_NO_RECOVERY;
    const bool hasRecovered = got.recoveryTime == 0 && !hasRestarted && gr->peerRecoveryTime != 0;
    if (hasRecovered || (events & RSVP_GR_EVENT_BACK) != 0)
        events = static_cast<uint16_t>((events & ~kSettledByEnd) | RSVP_GR_EVENT_ENDED);

    if (!RSVP_IsGrSupported(local))
        events |= RSVP_GR_EVENT_NO_GR;
    else if (got.restartTime == 0 && (events & RSVP_GR_EVENT_LOST) != 0)
        events |= RSVP_GR_EVENT_NO_RECOVERY;
    return events;
}

uint32_t RSVP_UpdateGrRestartCap(RSVP_NBR_GR_INFO_S *gr, const RSVP_COMM_MSG_S *msg, uint16_t *events,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({gr, msg, events, local}))
        return RSVP_ERR;
    if (!RSVP_IsPresent(msg, RSVP_HAS_RESTART_CAP)) {
        RSVP_ForgetPeerGrCapability(gr);
        *events |= RSVP_GR_EVENT_NO_GR;
        return RSVP_OK;
    }
    const RSVP_HELLO_PART_S &got = msg->hello;
    RSVP_TRACE(RSVP_DBG_GR,
               "Update GR restart cap,(uiRestartTime:%d,uiRecoveryTime:%d,DestAddr:%x,SrcAddr:%x,GrEvent:%d)",
               got.restartTime, got.recoveryTime, msg->dstAddr, msg->srcAddr, *events);
    *events = WeighRestartCap(*events, got, gr, local);
    gr->capability = (gr->capability & RSVP_GR_CAPS_OF_CAPABILITY) | RSVP_GR_CAP_RESTART |
                     (got.restartTime != 0 ? RSVP_GR_CAP_RESTART_TIME : 0);
    gr->peerRestartTime = got.restartTime;
    gr->peerRecoveryTime = got.recoveryTime;
    return RSVP_OK;
}

// Timers

static constexpr RSVP_TIMER_DEF_S kRestartTimer{
    .slot = RSVP_TIMER_GR_RESTART, .area = RSVP_MEM_HELLO, .noMemory = RSVP_CALLER_LOGS, .refused = RSVP_CALLER_LOGS};
static constexpr RSVP_TIMER_DEF_S kRecoveryTimer{
    .slot = RSVP_TIMER_GR_RECOVERY, .area = RSVP_MEM_HELLO, .noMemory = RSVP_CALLER_LOGS, .refused = RSVP_CALLER_LOGS};

uint32_t RSVP_StartGrRestartTimer(const RSVP_NBR_KEY_S &key, RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLeastTakenMs = 30000;
    constexpr uint32_t kDefaultMs = 40000;
    if (RSVP_AnyNull({gr, local}))
        return RSVP_ERR;
    if (gr->restartTimer != 0)
        return RSVP_ASSERT("the restart timer runs");
    const uint32_t ms = RSVP_PeriodMs(gr->peerRestartTime >= kLeastTakenMs ? gr->peerRestartTime : kDefaultMs);
    if (RSVP_StartTimer(&gr->restartTimer, kRestartTimer, {ms}, key, local) == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "Failed to create GrRestart timer(Restart time = %u).", ms);
    return RSVP_NO_MEMORY;
}

uint32_t RSVP_StartGrRecoveryTimer(const RSVP_NBR_KEY_S &key, RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({gr, local}))
        return RSVP_ERR;
    if (gr->recoveryTimer != 0)
        return RSVP_ASSERT("the recovery timer runs");
    const uint32_t ms = RSVP_PeriodMs(gr->peerRecoveryTime >= RSVP_GR_LEAST_RECOVERY_MS ? gr->peerRecoveryTime
                                                                                        : local->hello.grRecoveryTime);
    if (RSVP_StartTimer(&gr->recoveryTimer, kRecoveryTimer, {ms}, key, local) == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "Fails to create GrRecovery timer(Recovery time = %u).", ms);
    return RSVP_NO_MEMORY;
}

uint32_t RSVP_ProcRestartTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    const auto key = RSVP_TakeTimerParam<RSVP_NBR_KEY_S>(param, local);
    RSVP_TRACE(RSVP_DBG_GR, "Restart timer timeout.(LocalAddr = 0x%x, NbrAddr = 0x%x) ", key.localAddr, key.nbrAddr);
    const RSVP_HELLO_PEER_S peer = RSVP_FindHelloPeer(key, local);
    if (!peer)
        return RSVP_FAIL(
            "[RSVP_GR]: Failed to get neighbour while restart timer timeout.(LocalAddr = 0x%x, NbrAddr = 0x%x)",
            key.localAddr, key.nbrAddr);
    peer.gr->restartTimer = 0;
    if (peer.gr->state == RSVP_GR_RECONNECTING) { // whoever comes now is a new peer
        peer.hello->peerInstance = 0;
        RSVP_ForgetPeerGrCapability(peer.gr);
    }
    return RSVP_IsMaster(local) ? RSVP_RunGrHelperFsm(key, RSVP_GR_IN_RESTART_TIMEOUT, local) : RSVP_OK;
}

uint32_t RSVP_ProcRecoveryTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    const auto key = RSVP_TakeTimerParam<RSVP_NBR_KEY_S>(param, local);
    RSVP_TRACE(RSVP_DBG_GR, "Recovery timer timeout.(LocalAddr = 0x%x, NbrAddr = 0x%x) ", key.localAddr, key.nbrAddr);
    const RSVP_HELLO_PEER_S peer = RSVP_FindHelloPeer(key, local);
    if (!peer)
        return RSVP_FAIL(
            "[RSVP_GR]: Failed to get neighbour while recovery timer timeout.(LocalAddr = 0x%x, NbrAddr = 0x%x)",
            key.localAddr, key.nbrAddr);
    peer.gr->recoveryTimer = 0;
    return RSVP_IsMaster(local) ? RSVP_RunGrHelperFsm(key, RSVP_GR_IN_RECOVERY_TIMEOUT, local) : RSVP_OK;
}

void RSVP_MakeUpForGrTimeout(const RSVP_NBR_KEY_S &key, const RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local)
{
    if (gr->state == RSVP_GR_RECONNECTING && gr->restartTimer == 0)
        RSVP_RunGrHelperFsm(key, RSVP_GR_IN_RESTART_TIMEOUT, local);
    else if (gr->state == RSVP_GR_RECOVERING && gr->recoveryTimer == 0)
        RSVP_RunGrHelperFsm(key, RSVP_GR_IN_RECOVERY_TIMEOUT, local);
}

// Actions

static uint16_t AliveFor(const RSVP_NBR_GR_INFO_S *gr)
{
    const uint32_t seconds = QOD_SecondNow() - gr->restartSecond;
    return static_cast<uint16_t>(gr->restartSecond == 0 || seconds > UINT16_MAX ? 0 : seconds);
}

// Each action has its timer: the restart timer runs while the peer is waited for, the recovery timer while it is
// helped.
static uint32_t Act(uint8_t action, uint8_t flags, const RSVP_NBR_KEY_S &key, RSVP_NBR_GR_INFO_S *gr,
                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({gr, local}))
        return RSVP_ERR;
    const bool isWaiting = action == RSVP_GR_ACTION_SELF_REFRESHING;
    const bool isHelping = action == RSVP_GR_ACTION_RECOVERING;
    if (!isWaiting)
        RSVP_StopTimer(&gr->restartTimer, local);
    if (!isHelping || (flags & RSVP_GR_FLAG_RESTARTED_AGAIN) != 0)
        RSVP_StopTimer(&gr->recoveryTimer, local);
    if (isWaiting && gr->restartTimer == 0)
        RSVP_StartGrRestartTimer(key, gr, local);
    if (isHelping && gr->recoveryTimer == 0)
        RSVP_StartGrRecoveryTimer(key, gr, local);

    gr->actionFlags = flags;
    const RSVP_GR_ACTION_NOTIFY_S notify{key.nbrAddr, key.localAddr, action, flags, AliveFor(gr)};
    RSVP_NotifyGrAction(&notify, local);
    gr->fsmAction = isWaiting || isHelping ? action : uint8_t{RSVP_GR_ACTION_NONE};
    return RSVP_OK;
}

static uint8_t RecoveryPathFlag(const RSVP_NBR_GR_INFO_S *gr)
{
    return gr && WantsRecoveryPath(gr) ? RSVP_GR_FLAG_RECOVERY_PATH : 0;
}

uint32_t RSVP_ProcGrFsmActionA(const RSVP_NBR_KEY_S &key, RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local)
{
    return Act(RSVP_GR_ACTION_SELF_REFRESHING, 0, key, gr, local);
}

uint32_t RSVP_ProcGrFsmActionB(const RSVP_NBR_KEY_S &key, RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local)
{
    return Act(RSVP_GR_ACTION_RECOVERING, RecoveryPathFlag(gr), key, gr, local);
}

uint32_t RSVP_ProcGrFsmActionC(const RSVP_NBR_KEY_S &key, RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local)
{
    return Act(RSVP_GR_ACTION_AGING, 0, key, gr, local);
}

uint32_t RSVP_ProcGrFsmActionD(const RSVP_NBR_KEY_S &key, RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local)
{
    return Act(RSVP_GR_ACTION_RECOVERING, RSVP_GR_FLAG_NO_RESTART, key, gr, local);
}

uint32_t RSVP_ProcGrFsmActionE(const RSVP_NBR_KEY_S &key, RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local)
{
    return Act(RSVP_GR_ACTION_RECOVERING, RSVP_GR_FLAG_RESTARTED_AGAIN | RecoveryPathFlag(gr), key, gr, local);
}

uint32_t RSVP_ProcGrFsmActionF(const RSVP_NBR_KEY_S &key, RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local)
{
    return Act(RSVP_GR_ACTION_NONE, 0, key, gr, local);
}

uint32_t RSVP_ProcGrFsmActionG(const RSVP_NBR_KEY_S &key, RSVP_NBR_GR_INFO_S *gr, RSVP_LOCAL_DATA_S *local)
{
    return Act(RSVP_GR_ACTION_DELETE_LSP, 0, key, gr, local);
}

// The machine

enum : uint32_t { WAIT = 1, HELP, AGE, REFRESH, HELP_AGAIN, RESUME, GIVE_UP, NOTHING };
static constexpr RSVP_GR_FSM_STEP *kActions[] = {RSVP_ProcGrFsmActionA, RSVP_ProcGrFsmActionB, RSVP_ProcGrFsmActionC,
                                                 RSVP_ProcGrFsmActionD, RSVP_ProcGrFsmActionE, RSVP_ProcGrFsmActionF,
                                                 RSVP_ProcGrFsmActionG};

// clang-format off
#define ON(state, input, action, next) {RSVP_GR_##state, RSVP_GR_IN_##input, action, RSVP_GR_##next}
static constexpr RSVP_FSM_RULE_S kRules[] = {
    // in state      on input           do          go to
    ON(NORMAL,       HELLO_LOST,        WAIT,       RECONNECTING),
    ON(NORMAL,       RESTARTED,         HELP,       RECOVERING),
    ON(RECONNECTING, RESTARTED,         HELP,       RECOVERING),
    ON(RECONNECTING, HELLO_BACK,        REFRESH,    RECOVERING),
    ON(RECONNECTING, HELLO_DISABLED,    GIVE_UP,    NORMAL),
    ON(RECONNECTING, NO_GR,             GIVE_UP,    NORMAL),
    ON(RECONNECTING, RESTART_TIMEOUT,   GIVE_UP,    NORMAL),
    ON(RECONNECTING, NO_RECOVERY,       GIVE_UP,    NORMAL),
    ON(RECONNECTING, ENDED,             RESUME,     NORMAL),
    ON(RECOVERING,   HELLO_LOST,        WAIT,       RECONNECTING),
    ON(RECOVERING,   RESTARTED,         HELP_AGAIN, RECOVERING),
    ON(RECOVERING,   RECOVERY_PATH_OFF, HELP,       RECOVERING),
    ON(RECOVERING,   RECOVERY_PATH_ON,  HELP,       RECOVERING),
    ON(RECOVERING,   CAP_LOST,          AGE,        NORMAL),
    ON(RECOVERING,   HELLO_DISABLED,    AGE,        NORMAL),
    ON(RECOVERING,   NO_GR,             AGE,        NORMAL),
    ON(RECOVERING,   RECOVERY_TIMEOUT,  AGE,        NORMAL),
    ON(RECOVERING,   NO_RECOVERY,       AGE,        NORMAL),
    ON(RECOVERING,   ENDED,             RESUME,     NORMAL),
};
#undef ON
// clang-format on
using GR_FSM = std::array<std::array<RSVP_FSM_CELL_S, RSVP_GR_IN_ENDED + 1>, RSVP_GR_RECOVERING + 1>;
extern const GR_FSM g_astRsvpGrHelperFsmTable;
constinit const GR_FSM g_astRsvpGrHelperFsmTable = RSVP_BuildFsm<GR_FSM>(kRules, NOTHING);

static void LogStateChange(uint32_t nbrAddr, uint32_t oldState, uint32_t newState, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLogHelperState = 0x0906002D;
    static constexpr const char *kNames[] = {"INVALIDSTATE", "NORMAL", "RECONNECTING", "RECOVERING"};
    SSP_EventLog(local->RsvpCid, kLogHelperState, "%_T_4%s%s%s%x", &nbrAddr, kNames[oldState], kNames[newState], "RSVP",
                 local->RsvpCid);
}

uint32_t RSVP_RunGrHelperFsm(RSVP_NBR_KEY_S key, uint32_t input, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || input < RSVP_GR_IN_HELLO_LOST || input > RSVP_GR_IN_ENDED)
        return RSVP_ERR;
    const RSVP_HELLO_PEER_S peer = RSVP_FindHelloPeer(key, local);
    if (!peer) {
        RSVP_TRACE(RSVP_DBG_GR, "Neighbor doesn't exist! LocalAddr:0x%x, NbrAddr:0x%x.", key.localAddr, key.nbrAddr);
        return RSVP_ERR;
    }
    RSVP_NBR_GR_INFO_S *gr = peer.gr;
    const uint8_t oldState = gr->state;
    const RSVP_FSM_CELL_S *step = RSVP_FindStep(g_astRsvpGrHelperFsmTable, oldState, input);
    if (!step)
        return RSVP_ERR;
    if (oldState == RSVP_GR_RECOVERING)
        RSVP_EventLogGrRecoveryExit(input, &key.nbrAddr, local);
    RSVP_TRACE(RSVP_DBG_GR, "RSVP-GR-FSM is triggered! OldState:%d, Input:%d --> NewState:%d, Action:%d.", oldState,
               input, step->next, step->action);

    gr->isOwnHello = peer.nbr != nullptr;
    if (step->action != NOTHING)
        kActions[step->action - WAIT](key, gr, local);
    gr->state = static_cast<uint8_t>(step->next);
    if (gr->state != oldState)
        LogStateChange(key.nbrAddr, oldState, gr->state, local);
    gr->isOwnHello = 0;
    RSVP_BackUpHelloPeer(peer, local);
    return RSVP_OK;
}

namespace
{
struct EVENT_INPUT_S {
    uint32_t group; // only the first event of a group counts
    uint16_t event;
    uint32_t input;
};
} // namespace

// clang-format off
static constexpr EVENT_INPUT_S kInputs[] = {
    {1, RSVP_GR_EVENT_RECOVERY_PATH_ON,  RSVP_GR_IN_RECOVERY_PATH_ON},
    {1, RSVP_GR_EVENT_RECOVERY_PATH_OFF, RSVP_GR_IN_RECOVERY_PATH_OFF},
    {2, RSVP_GR_EVENT_LOST,              RSVP_GR_IN_HELLO_LOST},
    {2, RSVP_GR_EVENT_RESTARTED,         RSVP_GR_IN_RESTARTED},
    {2, RSVP_GR_EVENT_BACK,              RSVP_GR_IN_HELLO_BACK},
    {2, RSVP_GR_EVENT_DISABLED,          RSVP_GR_IN_HELLO_DISABLED},
    {3, RSVP_GR_EVENT_CAP_LOST,          RSVP_GR_IN_CAP_LOST},
    {3, RSVP_GR_EVENT_NO_RECOVERY,       RSVP_GR_IN_NO_RECOVERY},
    {3, RSVP_GR_EVENT_ENDED,             RSVP_GR_IN_ENDED},
    {3, RSVP_GR_EVENT_NO_GR,             RSVP_GR_IN_NO_GR},
};
// clang-format on

uint32_t RSVP_NotifyGrEvents(RSVP_NBR_KEY_S key, uint16_t events, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    uint32_t lastGroup = 0;
    for (const EVENT_INPUT_S &row : kInputs) {
        if (row.group == lastGroup || (events & row.event) == 0)
            continue;
        lastGroup = row.group;
        RSVP_RunGrHelperFsm(key, row.input, local);
    }
    return RSVP_OK;
}
