#include "basic/maintain/rsvp_bas_gendbg_state.h"

#include <iterator>

#include "basic/display/rsvp_bas_display.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_local.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_instance.h"
#include "platform/channel.h"
#include "scheduler/rsvp_bas_dbg_count.h"

// States

enum : uint32_t { // codes of the library
    NORMAL = 1,
    INIT = 2,
    UNAVAILABLE = 4,
    AGING = 5,
    BEGINNING = 16,
    ENDING = 17,
    REQUESTING = 20,
    PASSIVE_BEGINNING = 22,
    SMOOTHING = 23,
    REGISTERING = 34,
    VERIFY_REQUESTING = 45,
    VERIFY_BEGINNING = 46,
    VERIFYING = 47,
};

template <size_t Size> static void MapState(const uint8_t (&codes)[Size], uint32_t state, uint32_t *code)
{
    if (state != 0 && state < Size)
        *code = codes[state];
    else
        RSVP_ASSERT("unknown smoothing state %u", state);
}

void RSVP_GetCMPActiveCommState(uint32_t state, uint32_t *code, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kCodes[] = {0, INIT, BEGINNING, SMOOTHING, ENDING, BEGINNING, VERIFYING, ENDING, NORMAL};
    if (!RSVP_AnyNull({code, local}))
        MapState(kCodes, state, code);
}

void RSVP_GetCMPPassiveCommState(uint32_t state, uint32_t *code, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kCodes[] = {
        0,         INIT,  REQUESTING, PASSIVE_BEGINNING, SMOOTHING, VERIFY_REQUESTING, VERIFY_BEGINNING,
        VERIFYING, AGING, NORMAL};
    if (!RSVP_AnyNull({code, local}))
        MapState(kCodes, state, code);
}

// Records

static uint32_t SinceMs(CpuTick tick)
{
    CpuTick now;
    QOD_GetCpuTick(&now);
    return static_cast<uint32_t>(QOD_CpuTick2Ms(now) - QOD_CpuTick2Ms(tick));
}

static uint32_t Fill(GENDBG_STATE_S *record, uint32_t pid, uint32_t state, CpuTick since, const char *role = "None")
{
    record->peerPid = pid;
    record->kind = 1;
    record->state = state;
    record->relation = 1;
    RSVP_SetText(record->role, role);
    record->sinceMs = SinceMs(since);
    return RSVP_OK;
}

static void FillChannel(GENDBG_STATE_S *record, MmgrInst *channel, const RSVP_PEER_MSG_CNT_S &counts,
                        RSVP_LOCAL_DATA_S *local)
{
    record->received = counts.received;
    record->undecoded = record->undecodedToo = counts.decodeFail;
    MmgrInfo info{};
    if (!channel || APPMMGR_GetInstanceInfo(&info, channel, local) != 0)
        return;
    record->flowControlled = info.flowControlled;
    record->flowControls = info.flowControls;
    record->sent = info.messagesSent;
}

static uint32_t FillPeer(GENDBG_STATE_S *record, const RSVP_PEER_S &peer, uint32_t state, RSVP_LOCAL_DATA_S *local)
{
    FillChannel(record, peer.inst, peer.msgCnt, local);
    return Fill(record, peer.pid, peer.status == RSVP_PEER_AVAILABLE ? state : uint32_t{UNAVAILABLE}, peer.statusTick);
}

// One direction of the smoothing with a peer or another instance.
enum class ROLE_E : uint8_t { ACTIVE, PASSIVE };

template <class Peer>
static uint32_t FillRun(GENDBG_STATE_S *record, const Peer &peer, const RSVP_SMOOTH_RUN_S &run, ROLE_E role,
                        RSVP_LOCAL_DATA_S *local)
{
    const bool isActive = role == ROLE_E::ACTIVE;
    uint32_t state = UNAVAILABLE;
    if (peer.status == RSVP_PEER_AVAILABLE)
        (isActive ? RSVP_GetCMPActiveCommState : RSVP_GetCMPPassiveCommState)(run.state, &state, local);
    FillChannel(record, peer.inst, peer.msgCnt, local);
    return Fill(record, peer.pid, state, run.tick, isActive ? "Active" : "Passive");
}

// Peers

uint32_t RSVP_GetCspfCommState(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor)
{
    return RSVP_AnyNull({record, local, cursor}) ? RSVP_ERR : FillPeer(record, local->peers.cspf, NORMAL, local);
}

uint32_t RSVP_GetRM4CommState(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor)
{
    return RSVP_AnyNull({record, local, cursor}) ? RSVP_ERR : FillPeer(record, local->peers.rm, NORMAL, local);
}

uint32_t RSVP_GetSocketCommState(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor)
{
    constexpr uint32_t kRegistered = 2;
    if (RSVP_AnyNull({record, local, cursor}))
        return RSVP_ERR;
    const RSVP_LOCAL_SOCKET_S &socket = local->socket;
    record->flowControlled = socket.congestionMet;
    record->flowControls = socket.sendFailCount;
    record->received = socket.rcvSockCount;
    record->sent = socket.sockReqCount + socket.sockOptCount;
    record->undecoded = record->undecodedToo = socket.failCount.parse;
    const uint32_t state = socket.sockSvcStatus != RSVP_PEER_AVAILABLE ? UNAVAILABLE
                           : socket.sockCmptState < kRegistered        ? REGISTERING
                                                                       : NORMAL;
    return Fill(record, socket.sockSvcPid, state, socket.sockCmptTick);
}

uint32_t RSVP_GetIfmCommState(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor)
{
    constexpr uint32_t kSmoothDone = 5;
    if (RSVP_AnyNull({record, local, cursor}))
        return RSVP_ERR;
    const uint32_t state = local->interface.ifmRegistered != 1      ? REGISTERING
                           : local->smooth.ifm.state == kSmoothDone ? NORMAL
                                                                    : SMOOTHING;
    return FillPeer(record, local->peers.ifm, state, local);
}

uint32_t RSVP_GetLscCommState(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor)
{
    if (RSVP_AnyNull({record, local, cursor}))
        return RSVP_ERR;
    uint32_t state = UNAVAILABLE;
    if (local->peers.lsc.status == RSVP_PEER_AVAILABLE)
        RSVP_GetCMPActiveCommState(local->smooth.lscActive.state, &state, local);
    return FillPeer(record, local->peers.lsc, state, local);
}

uint32_t RSVP_GetTemActiveCommState(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor)
{
    return RSVP_AnyNull({record, local, cursor})
               ? RSVP_ERR
               : FillRun(record, local->peers.tem, local->smooth.temActive, ROLE_E::ACTIVE, local);
}

uint32_t RSVP_GetTemPassiveCommState(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor)
{
    return RSVP_AnyNull({record, local, cursor})
               ? RSVP_ERR
               : FillRun(record, local->peers.tem, local->smooth.temPassive, ROLE_E::PASSIVE, local);
}

uint32_t RSVP_GetHaCommState(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor)
{
    static constexpr uint8_t kSlaveCodes[] = {RSVP_BACKUP_INIT, RSVP_BACKUP_NORMAL, RSVP_BACKUP_VERIFY,
                                              RSVP_BACKUP_BATCH_BAK, RSVP_BACKUP_STALE};
    constexpr uint32_t kOtherCopy = 3;
    if (RSVP_AnyNull({record, local, cursor}))
        return RSVP_ERR;
    const RSVP_LOCAL_BACKUP_S &backup = local->backup;
    const bool isSlave = RSVP_IsSlave(local);
    uint32_t state = UNAVAILABLE;
    if (!isSlave)
        RSVP_GetBackupCommState(backup.nsrState, &state, local);
    else if (local->peers.HaCommState < std::size(kSlaveCodes))
        state = kSlaveCodes[local->peers.HaCommState];
    else
        RSVP_ASSERT("unknown state %u of the standby", local->peers.HaCommState);
    FillChannel(record, backup.haiInst, isSlave ? backup.slaveCnt : backup.masterCnt, local);
    Fill(record, local->RsvpPid, state, backup.nsrTick); // both copies have one PID
    record->relation = kOtherCopy;
    return RSVP_OK;
}

// Other instances

static uint32_t GetInstance(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor, ROLE_E role,
                            bool isFirst)
{
    constexpr uint32_t kNoMore = 1;
    if (RSVP_AnyNull({record, local, cursor}))
        return RSVP_ERR;
    const RSVP_LIST_S<RSVP_DI_RSVP_CB_S> &instances = local->peers.rsvpList;
    RSVP_DI_RSVP_CB_S *last = isFirst ? nullptr : RSVP_HA_GetDiRsvpCmCb(*cursor, local);
    RSVP_DI_RSVP_CB_S *instance = isFirst ? RSVP_ListFirst(instances) : last ? RSVP_ListNext(instances, last) : nullptr;
    if (instance && instance->pid == local->RsvpPid)
        instance = RSVP_ListNext(instances, instance);
    *cursor = instance ? instance->pid : 0;
    if (!instance)
        return kNoMore;
    return FillRun(record, *instance, role == ROLE_E::ACTIVE ? instance->active : instance->passive, role, local);
}

uint32_t RSVP_GetDiActiveCommFirst(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor)
{
    return GetInstance(record, local, cursor, ROLE_E::ACTIVE, true);
}

uint32_t RSVP_GetDiActiveCommNext(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor)
{
    return GetInstance(record, local, cursor, ROLE_E::ACTIVE, false);
}

uint32_t RSVP_GetDiPassiveCommFirst(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor)
{
    return GetInstance(record, local, cursor, ROLE_E::PASSIVE, true);
}

uint32_t RSVP_GetDiPassiveCommNext(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor)
{
    return GetInstance(record, local, cursor, ROLE_E::PASSIVE, false);
}

const GENDBG_STATE_ROW_S g_astRsvpCmpStateTable[10] = {
    {RSVP_GetCspfCommState, nullptr},
    {RSVP_GetSocketCommState, nullptr},
    {RSVP_GetIfmCommState, nullptr},
    {RSVP_GetLscCommState, nullptr},
    {RSVP_GetTemActiveCommState, nullptr},
    {RSVP_GetTemPassiveCommState, nullptr},
    {RSVP_GetDiActiveCommFirst, RSVP_GetDiActiveCommNext},
    {RSVP_GetDiPassiveCommFirst, RSVP_GetDiPassiveCommNext},
    {RSVP_GetHaCommState, nullptr},
    {RSVP_GetRM4CommState, nullptr},
};
