#include "basic/maintain/rsvp_bas_smp_comm.h"

#include <algorithm>

#include "basic/display/rsvp_bas_display.h"
#include "basic/display/rsvp_bas_ha_tstb.h"
#include "basic/maintain/rsvp_bas_maintain.h"
#include "include/rsvp_log.h"
#include "include/rsvp_result.h"
#include "include/rsvp_show_diagnosis.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_vfy.h"
#include "platform/channel.h"
#include "platform/log.h"
#include "platform/text.h"

static constexpr RSVP_SOURCE_S kSource{1252, "rsvp_bas_smp_comm"};

static_assert(RSVP_SizeOf<RSVP_COMM_INFO_S>() == 180 && RSVP_SizeOf<RSVP_TEM_VFY_INFO_S>() == 162);

// States

enum : uint32_t { UNAVAILABLE = 1, REGISTERING = 2, NORMAL = 3 }; // see RSVP_SHW_COMM_STATES
enum : uint32_t {                                                 // see RSVP_SHW_SMOOTH_STATES
    SMOOTH_INIT = 1,
    VERIFY_REQUESTING = 2,
    VERIFY_BEGINNING = 3,
    VERIFYING = 4,
    VERIFY_ENDING = 5,
    SMOOTH_REQUESTING = 6,
    SMOOTH_BEGINNING = 7,
    SMOOTHING = 8,
    SMOOTH_ENDING = 9,
    AGING = 10,
    SMOOTH_NORMAL = 11,
};

template <size_t Size> static uint32_t MapState(const uint8_t (&map)[Size], uint32_t state)
{
    return state < Size ? map[state] : uint32_t{SMOOTH_INIT};
}

uint32_t RSVP_GetOmCommState(uint32_t state, RSVP_LOCAL_DATA_S *)
{
    return state == RSVP_CMPT_AVAILABLE ? REGISTERING : state == RSVP_CMPT_REGISTERED ? NORMAL : UNAVAILABLE;
}

uint32_t RSVP_GetOmActSmthState(uint32_t state, RSVP_LOCAL_DATA_S *)
{
    static constexpr uint8_t kStates[] = {SMOOTH_INIT,      SMOOTH_INIT, SMOOTH_BEGINNING, SMOOTHING,    SMOOTH_ENDING,
                                          VERIFY_BEGINNING, VERIFYING,   VERIFY_ENDING,    SMOOTH_NORMAL};
    return MapState(kStates, state);
}

uint32_t RSVP_GetOmPasSmthState(uint32_t state, RSVP_LOCAL_DATA_S *)
{
    static constexpr uint8_t kStates[] = {SMOOTH_INIT, SMOOTH_INIT,       SMOOTH_REQUESTING, SMOOTH_BEGINNING,
                                          SMOOTHING,   VERIFY_REQUESTING, VERIFY_BEGINNING,  VERIFYING,
                                          AGING,       SMOOTH_NORMAL};
    return MapState(kStates, state);
}

// Peers

static void Fill(RSVP_COMM_INFO_S *info, const char *peer, uint32_t state, MmgrInst *inst,
                 const RSVP_PEER_MSG_CNT_S &counts, RSVP_LOCAL_DATA_S *local)
{
    info->kind = 1;
    RSVP_SetText(info->peer, peer);
    info->state = state;
    info->decodeFailures = counts.decodeFail;
    info->misordered = counts.misorder;
    info->smoothMisordered = counts.smoothMisorder;
    info->unknownTlvs = counts.unknownTlv;
    info->smoothSent = counts.smoothSent;
    info->smoothReceived = counts.smoothReceived;
    MmgrInfo channel{};
    if (!inst || APPMMGR_GetInstanceInfo(&channel, inst, local) != 0)
        return;
    info->peerId = channel.peerId;
    info->flowControlled = channel.flowControlled;
    info->flowControls = channel.flowControls;
    info->sends = channel.accepted;
    info->waiting = channel.queued;
    info->sentMessages = channel.messagesSent;
    info->sendFailures = channel.sendFailures;
    info->encodeFailures = channel.encodingFailures;
    info->merged = channel.merged;
    info->sentTransactions = channel.sentForAnswer;
    info->answeredTransactions = channel.answersMatched;
    info->refusedAnswers = channel.answersRefused;
    info->sentInSequence = channel.sentInSequence;
    info->acceptedNumbers = channel.numbersAccepted;
    info->refusedNumbers = channel.numbersRefused;
    info->packedTlvs = channel.tlvsAppended;
    info->packedMessages = channel.messagesBuilt;
}

static void FillActive(RSVP_COMM_INFO_S *info, uint32_t state, uint32_t version, RSVP_LOCAL_DATA_S *local)
{
    info->activeState = RSVP_GetOmActSmthState(state, local);
    info->activeVersion = version;
}

static void FillPassive(RSVP_COMM_INFO_S *info, const RSVP_SMOOTH_RUN_S &run, RSVP_LOCAL_DATA_S *local)
{
    info->passiveState = RSVP_GetOmPasSmthState(run.state, local);
    info->passiveVersion = run.version;
}

static void FillTimes(RSVP_COMM_INFO_S *info, const RSVP_VERIFY_TIME_S &times)
{
    for (size_t i = 0; i < 2; i++) {
        const size_t slot = (i == 0) == (times.slot == 0); // the one that is not being written first
        std::copy_n(times.begin[slot], sizeof(times.begin[slot]), info->verified[i].begin.bytes);
        std::copy_n(times.end[slot], sizeof(times.end[slot]), info->verified[i].end.bytes);
    }
}

static uint32_t StateOf(uint32_t status)
{
    return status == RSVP_PEER_AVAILABLE ? NORMAL : UNAVAILABLE;
}

static void FillPlain(RSVP_COMM_INFO_S *info, const char *name, const RSVP_PEER_S &peer, RSVP_LOCAL_DATA_S *local)
{
    Fill(info, name, StateOf(peer.status), peer.inst, peer.msgCnt, local);
}

void RSVP_GetSlaveCommInfo(RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kStates[] = {SMOOTH_INIT,   SMOOTH_INIT,   SMOOTH_BEGINNING, SMOOTHING,
                                          SMOOTH_ENDING, SMOOTH_NORMAL, VERIFY_REQUESTING};
    static constexpr uint8_t kVerifyStates[] = {SMOOTH_INIT,   SMOOTH_INIT,   VERIFY_BEGINNING, VERIFYING,
                                                VERIFY_ENDING, SMOOTH_NORMAL, VERIFY_REQUESTING};
    if (RSVP_AnyNull({info, local}))
        return;
    const RSVP_LOCAL_BACKUP_S &backup = local->backup;
    Fill(info, "Slave", backup.nsrState == RSVP_NSR_NOT_PROTECT ? UNAVAILABLE : NORMAL, backup.haiInst,
         backup.masterCnt, local);
    info->activeState = MapState(backup.isVerifying == 1 ? kVerifyStates : kStates, backup.nsrState);
    FillTimes(info, backup.verifyTime);
}

void RSVP_GetMasterCommInfo(RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kStates[] = {SMOOTH_INIT, SMOOTH_NORMAL, VERIFYING, SMOOTHING, AGING};
    if (RSVP_AnyNull({info, local}))
        return;
    Fill(info, "Master", NORMAL, local->backup.haiInst, local->backup.slaveCnt, local);
    info->passiveState = MapState(kStates, local->peers.HaCommState);
    info->passiveVersion = local->backup.BatchUpdateVer;
}

void RSVP_GetTemCommInfo(RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}))
        return;
    const RSVP_PEER_S &tem = local->peers.tem;
    const RSVP_LOCAL_SMOOTH_S &smooth = local->smooth;
    Fill(info, "Tunnel Manager", RSVP_GetOmCommState(tem.cmptState, local), tem.inst, tem.msgCnt, local);
    FillActive(info, smooth.temActive.state, smooth.temActive.version, local);
    FillPassive(info, smooth.temPassive, local);
    FillTimes(info, smooth.temVerifyTime);
}

void RSVP_GetLscCommInfo(RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}))
        return;
    const RSVP_PEER_S &lsc = local->peers.lsc;
    Fill(info, "LSP Manager", RSVP_GetOmCommState(lsc.cmptState, local), lsc.inst, lsc.msgCnt, local);
    FillActive(info, local->smooth.lscActive.state, local->smooth.lscActive.version, local);
}

void RSVP_GetCspfCommInfo(RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({info, local}))
        FillPlain(info, "CSPF", local->peers.cspf, local);
}

void RSVP_GetRm4CommInfo(RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({info, local}))
        FillPlain(info, "RM", local->peers.rm, local);
}

void RSVP_GetSocketCommInfo(RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLastState = 5;
    if (RSVP_AnyNull({info, local}))
        return;
    const uint32_t state = local->socket.sockCmptState;
    Fill(info, "Socket Agent", state <= kLastState ? state + 1 : uint32_t{UNAVAILABLE}, local->socket.sockMmgrInst, {},
         local);
}

void RSVP_GetIfmCommInfo(RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kStates[] = {SMOOTH_INIT, SMOOTH_INIT, SMOOTH_INIT, SMOOTHING, SMOOTH_INIT, SMOOTH_NORMAL};
    if (RSVP_AnyNull({info, local}))
        return;
    FillPlain(info, "Interface Agent", local->peers.ifm, local);
    if (info->state == NORMAL && local->interface.ifmRegistered != 1)
        info->state = REGISTERING;
    info->activeState = MapState(kStates, local->smooth.ifm.state);
    info->activeVersion = local->smooth.ifm.version;
}

void RSVP_GetGfdCommInfo(RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({info, local}))
        FillPlain(info, "GFD", local->peers.gfd, local);
}

void RSVP_GetBfdCommInfo(RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}))
        return;
    const RSVP_LOCAL_BFD_S &bfd = local->bfd;
    Fill(info, "BFD", StateOf(bfd.uiBfdPeerStatus), bfd.bfdInst, bfd.bfdMsgCnt, local);
    FillActive(info, bfd.uiBfdSmoothState, bfd.usBfdSmoothVer, local);
}

void RSVP_GetDixCommInfo(RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({info, local}))
        FillPlain(info, "DIX", local->peers.dix, local);
}

void RSVP_GetRsvpCommInfo(RSVP_COMM_INFO_S *info, const RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, instance, local}))
        return;
    Fill(info, "RSVP-TE", RSVP_GetOmCommState(instance->cmptState, local), instance->inst, instance->msgCnt, local);
    FillActive(info, instance->active.state, instance->active.version, local);
    FillPassive(info, instance->passive, local);
}

// Null stands for the other instances of the router.
template <size_t Size, class Take>
static void ForEachPeer(RSVP_COMM_GETTER *const (&getters)[Size], RSVP_LOCAL_DATA_S *local, Take take)
{
    const auto takeOne = [&](auto get) {
        RSVP_COMM_INFO_S info{};
        get(&info);
        take(info);
    };
    takeOne([&](RSVP_COMM_INFO_S *info) {
        (RSVP_IsSlave(local) ? RSVP_GetMasterCommInfo : RSVP_GetSlaveCommInfo)(info, local);
    });
    for (RSVP_COMM_GETTER *getter : getters) {
        if (getter) {
            takeOne([&](RSVP_COMM_INFO_S *info) { getter(info, local); });
            continue;
        }
        for (const RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList)
            if (instance.pid != local->RsvpPid)
                takeOne([&](RSVP_COMM_INFO_S *info) { RSVP_GetRsvpCommInfo(info, &instance, local); });
    }
}

// Displays

static bool IsAskedFor(RSVP_DISPLAY_S &display)
{
    uint32_t value = 0;
    return display.conditionCount == 1 && RSVP_GetConditionAt(display, 0, value) && value == 1;
}

void RSVP_DisplayTeCommInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_COMM_GETTER *kGetters[] = {RSVP_GetTemCommInfo, RSVP_GetLscCommInfo,    RSVP_GetCspfCommInfo,
                                                     RSVP_GetRm4CommInfo, RSVP_GetSocketCommInfo, RSVP_GetIfmCommInfo,
                                                     RSVP_GetGfdCommInfo, RSVP_GetBfdCommInfo,    nullptr,
                                                     RSVP_GetDixCommInfo};
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc query command: display mpls te communication-information.\r\n");
    if (IsAskedFor(display))
        ForEachPeer(kGetters, local, [&](const RSVP_COMM_INFO_S &info) { RSVP_AddRecord(display, info); });
}

static RSVP_TEM_VFY_INFO_S RecordOf(const RSVP_TEM_VFY_ENTRY_S &cycle, const RSVP_LOCAL_DATA_S *local)
{
    RSVP_TEM_VFY_INFO_S record{.kind = 1,
                               .own = "RSVP-TE",
                               .instance = local->RsvpPid,
                               .peer = "Tunnel Manager",
                               .peerPid = local->peers.tem.pid,
                               .lspsVerified = cycle.psb.verified,
                               .lspsAdded = cycle.psb.added,
                               .lspsModified = cycle.psb.modified,
                               .lspsDeleted = cycle.psb.deleted,
                               .bypassesVerified = cycle.bypass.verified,
                               .bypassesAdded = cycle.bypass.added,
                               .bypassesModified = cycle.bypass.modified,
                               .bypassesDeleted = cycle.bypass.deleted};
    std::copy_n(cycle.begin, sizeof(cycle.begin), record.begin.bytes);
    std::copy_n(cycle.end, sizeof(cycle.end), record.end.bytes);
    return record;
}

// The newest first. The current one is not shown.
void RSVP_DisplayTeCommVfyInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local)
{
    constexpr size_t kMonth = 2;
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc query command: display mpls te verification-information.\r\n");
    const RSVP_TEM_VFY_ENTRY_S *ring = local->smooth.temVerifyRing;
    if (!IsAskedFor(display) || RSVP_IsSlave(local) || !ring)
        return;
    for (uint32_t age = 1; age < RSVP_TEM_VFY_CYCLES; age++) {
        const RSVP_TEM_VFY_ENTRY_S &cycle =
            ring[(local->smooth.temVerifyIndex + RSVP_TEM_VFY_CYCLES - age) % RSVP_TEM_VFY_CYCLES];
        if (cycle.end[kMonth] != 0)
            RSVP_AddRecord(display, RecordOf(cycle, local));
    }
}

// Log

uint32_t RSVP_WriteCommunInfoLog(char *text, uint32_t size, const RSVP_COMM_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLogId = 0x09731003;
    if (RSVP_AnyNull({text, info, local}))
        return RSVP_ERR;
    const auto nameOf = [](const auto &names, uint32_t state) { return state < std::size(names) ? names[state] : "-"; };
    snprintf_truncated_s(
        text, size,
        "CommunicationState=%s, ActiveSmoothState=%s, ActiveSmoothVersion=%u, PassiveSmoothState=%s, "
        "PassiveSmoothVersion=%u, ServiceId=0x%x, FlowControl=%s, FlowCtrlCount=%u, SendCount=%u, "
        "SendTransMsgCount=%u, WaitSendCount=%u, VerifyTranCount=%u, SendMsgCount=%u, VerifyTranFailedCount=%u, "
        "SendMsgFailedCount=%u, SendSeqMsgCount=%u, EncodeMsgFailedCount=%u, VerifySeqMsgCount=%u, "
        "DecodeMsgFailedCount=%u, VerifySeqFailedCount=%u, NormalMsgMisorderCount=%u, PackTlvCount=%u, "
        "SmoothMsgMisorderCount=%u, PackMsgCount=%u, UnknownTlvCount=%u, SendSmoothMsgCount=%u, MergeCount=%u, "
        "RecvSmoothMsgCount=%u.",
        nameOf(RSVP_SHW_COMM_STATES, info->state), nameOf(RSVP_SHW_SMOOTH_STATES, info->activeState),
        info->activeVersion, nameOf(RSVP_SHW_SMOOTH_STATES, info->passiveState), info->passiveVersion, 0U,
        info->flowControlled != 0 ? "YES" : "NO", info->flowControls, info->sends, info->sentTransactions,
        info->waiting, info->answeredTransactions, info->sentMessages, info->refusedAnswers, info->sendFailures,
        info->sentInSequence, info->encodeFailures, info->acceptedNumbers, info->decodeFailures, info->refusedNumbers,
        info->misordered, info->packedTlvs, info->smoothMisordered, info->packedMessages, info->unknownTlvs,
        info->smoothSent, info->merged, info->smoothReceived);
    SSP_DiagLog(local->RsvpCid, kLogId, "%s%x%s%x%s", "RSVP", local->RsvpPid, info->peer, info->peerId, text);
    return RSVP_OK;
}

void RSVP_WriteAllCompCommunInfoLog(RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_COMM_GETTER *kGetters[] = {RSVP_GetLscCommInfo,  RSVP_GetTemCommInfo, RSVP_GetIfmCommInfo,
                                                     RSVP_GetBfdCommInfo,  RSVP_GetGfdCommInfo, RSVP_GetSocketCommInfo,
                                                     RSVP_GetCspfCommInfo, RSVP_GetRm4CommInfo, nullptr};
    if (RSVP_AnyNull({local}))
        return;
    char text[3000];
    ForEachPeer(kGetters, local,
                [&](const RSVP_COMM_INFO_S &info) { RSVP_WriteCommunInfoLog(text, sizeof(text), &info, local); });
}

// An action

uint32_t RSVP_ProcVerifySimulateMsg(const void *atom, RSVP_LOCAL_DATA_S *local)
{
    RSVP_READER_S io = RSVP_ActionRecord(atom);
    uint8_t flag = 0;
    WIRE_SKIP(18);
    WIRE_U8(flag);
    if (!io.ok)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Simulate msg loseFlag = %u", flag);
    local->interface.loseFlag = flag != 0;
    return RSVP_OK;
}
