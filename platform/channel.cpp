// The reliable message manager as the component calls it: libraries, instances, entries, answers and sequences.
#include "platform/channel.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "platform/calendar.h"
#include "platform/channel_parts.h"
#include "platform/host.h"
#include "platform/memory.h"
#include "platform/sim/host.h"
#include "platform/sim/memory.h"
#include "platform/sim/registry.h"

using namespace mmgr;

namespace
{
constexpr uint16_t kJobChannel = 3 << 8 | 77;
constexpr uint32_t kReportAgainMs = 5000;
constexpr size_t kReserve = 32;
constexpr uint32_t kReservedSize = sizeof(Entry) + 128;

uint32_t SendSelfMessage(RSVP_LOCAL_DATA_S *)
{
    const Component *self = Loop::Current();
    const auto *lib = self ? Registry::Find<MmgrLib>(IdKind::MessageManager, self->Cid()) : nullptr;
    uint8_t *msg = lib ? ZIB_MsgAlloc_F(lib->param.cid, 8, __FILE__, __LINE__) : nullptr;
    if (!msg)
        return ZIB_ERR;
    msg[3] = lib->param.jobType;
    return ZIB_SEND_MSG(lib->param.cid, lib->param.sendOption, kJobChannel, msg, 8);
}

bool IsLive(const MmgrInst *inst)
{
    return inst && inst->isLive && inst->lib->isLive;
}

void ReleaseAll(MmgrInst *inst)
{
    DLL released{};
    for (Place place : {Place::Waiting, Place::Building, Place::Parked, Place::Queued})
        while (Entry *entry = First(inst, place))
            WithdrawTo(&released, entry);
    DropKept(inst);
    FreeAll(&released);
    SetFlowControl(inst, 0);
}

void EndInstance(MmgrInst *inst)
{
    if (!inst->isLive)
        return;
    inst->isLive = false;
    SetResendTimer(inst, 0);
    if (inst->keepaliveTimer != 0)
        APPTMR_DeleteTimer(inst->param.timers, std::exchange(inst->keepaliveTimer, 0));
    ReleaseAll(inst);
    while (Entry *entry = First(inst, Place::Idle))
        Discard(entry);
}

void FillReserve(MmgrLib *lib)
{
    while (lib->reserve.size() < kReserve) {
        void *block = ZIB_SimpleAlloc_F(lib->param.memory, kReservedSize, __FILE__, __LINE__);
        if (!block)
            return;
        lib->reserve.push_back(block);
    }
}

// A request that cannot be queued is never repeated, and whoever waits for its answer waits for ever. So a short entry
// is there even while memory is not.
void *AllocBlock(MmgrLib *lib, uint32_t size)
{
    if (void *block = ZIB_SimpleAlloc_F(lib->param.memory, size, __FILE__, __LINE__)) {
        FillReserve(lib);
        return block;
    }
    if (size > kReservedSize || lib->reserve.empty())
        return nullptr;
    void *block = lib->reserve.back();
    lib->reserve.pop_back();
    return block;
}

bool StartKeepalive(MmgrInst *inst)
{
    const RSVP_MMGR_INST_PARAM_S &param = inst->param;
    if (param.keepaliveType == 0 || param.keepaliveType == UINT16_MAX || param.keepaliveMs == 0)
        return true;
    inst->keepaliveTimer = APPTMR_CreatePeriodTimer(param.timers, param.keepaliveMs, param.keepaliveType, inst, 0);
    return inst->keepaliveTimer != 0;
}

// The answer to a request, with its number where one is given.
uint32_t TakeAnswer(MmgrInst *inst, uint32_t op, const uint32_t *number, void *probe)
{
    if (!IsLive(inst) || !probe)
        return ZIB_ERR;
    Entry *entry = FindEqual(inst, probe, true, op, number ? *number : 0);
    if (entry && number && entry->number != *number)
        entry = nullptr;
    bool isOther = !entry && FindEqual(inst, probe, true, op, 0);
    Discard(EntryOf(probe));
    if (!entry) {
        Count(inst->figures.answersRefused);
        return isOther ? MMGR_NOT_THIS_NUMBER : MMGR_NONE;
    }
    Count(inst->figures.answersMatched);
    inst->youngestAnswered = std::max(inst->youngestAnswered, entry->key.serial);
    inst->answeredAt = QOD_TickGet();
    Release(entry);
    Wake(inst);
    return ZIB_OK;
}
} // namespace

MmgrLib *APPMMGR_CreateLibEx(const MmgrLibParam *param, JobProtect protect, RSVP_LOCAL_DATA_S *local)
{
    Component *owner = Loop::Current();
    if (!param || !local || !owner || IsAllocationToFail(param->cid))
        return nullptr;
    auto lib = std::make_shared<MmgrLib>();
    lib->param = *param;
    lib->local = local;
    if (ZIB_JOB_Init_Slow(param->memory, param->partition, 0, SendSelfMessage, local, 0, RunSlice, &lib->jobs, protect,
                          nullptr) != ZIB_OK)
        return nullptr;
    if (ZIB_JOB_RegisterType(lib->jobs, kJobType, 1) != ZIB_OK) {
        ZIB_JOB_Terminate(lib->jobs);
        return nullptr;
    }
    lib->isLive = true;
    Registry::Put(IdKind::MessageManager, owner->Cid(), lib.get());
    owner->OnEnd([cid = owner->Cid()] { Registry::Remove(IdKind::MessageManager, cid); });
    owner->Keep(lib); // also when it has ended: the component may still ask it
    return lib.get();
}

void APPMMGR_DestroyLib(MmgrLib *lib)
{
    if (!lib || !lib->isLive)
        return;
    lib->isLive = false;
    for (const std::unique_ptr<MmgrInst> &inst : lib->instances)
        EndInstance(inst.get());
    Message spare = std::exchange(lib->spare, {});
    ZIB_Free_F(spare.bytes, __FILE__, __LINE__);
    for (void *block : std::exchange(lib->reserve, {}))
        ZIB_Free_F(block, __FILE__, __LINE__);
    ZIB_JOB_Terminate(std::exchange(lib->jobs, nullptr));
}

JobLib *APPMMGR_GetJobHandle(MmgrLib *lib)
{
    return lib ? lib->jobs : nullptr;
}

MmgrInst *APPMMGR_CreateInstance(MmgrLib *lib, const RSVP_MMGR_INST_PARAM_S *param, RSVP_LOCAL_DATA_S *)
{
    if (!lib || !lib->isLive || !param || param->seqTypeCount > MMGR_MAX_SEQ_TYPES ||
        IsAllocationToFail(lib->param.cid))
        return nullptr;
    auto inst = std::make_unique<MmgrInst>();
    inst->lib = lib;
    inst->param = *param;
    for (uint32_t i = 0; i < param->seqTypeCount; i++)
        inst->sequences[i].id = param->seqTypes[i].id;
    inst->figures.ownId = param->ownId;
    inst->figures.peerId = param->peerId;
    inst->figures.peerStatus = MMGR_PEER_DOWN;
    if (!StartKeepalive(inst.get()))
        return nullptr;
    inst->isLive = true;
    lib->instances.push_back(std::move(inst));
    return lib->instances.back().get();
}

void APPMMGR_DestroyInstance(MmgrInst **field, RSVP_LOCAL_DATA_S *)
{
    MmgrInst *inst = field ? std::exchange(*field, nullptr) : nullptr;
    if (inst)
        EndInstance(inst);
}

uint32_t APPMMGR_ResetInstance(MmgrInst *inst, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst))
        return ZIB_ERR;
    inst->figures.peerStatus = MMGR_PEER_DOWN;
    inst->pausedUntil = 0;
    for (Sequence &sequence : inst->sequences)
        sequence = {.id = sequence.id, .restarts = sequence.restarts + 1};
    ReleaseAll(inst);
    Wake(inst);
    return ZIB_OK;
}

uint32_t APPMMGR_SetPeerStatus(MmgrInst *inst, uint32_t status, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst) || (status != MMGR_PEER_UP && status != MMGR_PEER_DOWN))
        return ZIB_ERR;
    if (inst->figures.peerStatus == status)
        return ZIB_OK;
    inst->figures.peerStatus = status;
    inst->upCount += status == MMGR_PEER_UP; // what waits for an answer is repeated
    Wake(inst);
    return ZIB_OK;
}

uint32_t APPMMGR_SetPeerBuffFlag(MmgrInst *inst, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return IsLive(inst) ? ZIB_OK : ZIB_ERR;
}

void *APPMMGR_AllocSendEntry(MmgrInst *inst, uint32_t size, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst) || size > UINT32_MAX - sizeof(Entry))
        return nullptr;
    auto wanted = static_cast<uint32_t>(sizeof(Entry) + size);
    void *block = AllocBlock(inst->lib, wanted);
    if (!block)
        return nullptr;
    std::memset(block, 0, wanted);
    auto *entry = static_cast<Entry *>(block);
    entry->size = size;
    entry->place = Place::Withdrawn;
    entry->key = {inst, DataOf(entry), false, 0, 0, ++inst->lastSerial};
    Move(entry, Place::Idle);
    return DataOf(entry);
}

uint32_t APPMMGR_Send(MmgrInst *inst, uint32_t op, void *data, uint32_t, RSVP_LOCAL_DATA_S *local)
{
    if (!IsLive(inst) || !data)
        return ZIB_ERR;
    Entry *entry = EntryOf(data);
    if (entry->place != Place::Idle)
        return ZIB_Assert(__FILE__, __LINE__, "operation 0x%x was handed over before", op);

    const MmgrCallbacks &call = inst->param.call;
    entry->key.op = op;
    entry->key.serial = ++inst->lastSerial;
    entry->isMatchable = call.compare && call.compare(inst, data, data) == 0;
    entry->isResponse =
        (op & MMGR_RESPONSE) != 0 || (call.isResponse && call.isResponse(inst, op, data, local) == ZIB_OK);
    if (!entry->isResponse)
        entry->sequence = SequenceOf(inst, op, nullptr, &entry->isMarked);
    if (entry->sequence && entry->sequence->promised != 0 && !entry->isMarked) {
        entry->number = std::exchange(entry->sequence->promised, 0);
        entry->sequence->last = std::max(entry->sequence->last, entry->number);
        entry->hasNumber = true;
        entry->isReserved = true;
    }
    Move(entry, Place::Queued);
    SetAnswerable(entry, entry->isReserved);
    Count(inst->figures.accepted);
    Wake(inst);
    return ZIB_OK;
}

uint32_t APPMMGR_SetSendEntryFlags(MmgrInst *inst, void *data, uint32_t flags, uint32_t value, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst) || !data)
        return ZIB_ERR;
    if (flags == 0)
        EntryOf(data)->bufferSize = std::min(value, kLongestMessage);
    return ZIB_OK;
}

uint32_t APPMMGR_CancelMsg(MmgrInst *inst, uint32_t op, void *probe, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst) || !probe)
        return ZIB_ERR;
    uint32_t result = MMGR_NONE;
    DLL released{};
    for (bool isAnswerable : {true, false}) {
        while (Entry *entry = FindEqual(inst, probe, isAnswerable, op, 0)) {
            WithdrawTo(&released, entry);
            result = ZIB_OK;
        }
    }
    Discard(EntryOf(probe));
    FreeAll(&released);
    Wake(inst);
    return result;
}

uint32_t APPMMGR_VerifyTransMsg(MmgrInst *inst, uint32_t op, uint32_t number, void *probe, RSVP_LOCAL_DATA_S *)
{
    return TakeAnswer(inst, op, &number, probe);
}

uint32_t APPMMGR_VerifyMsg(MmgrInst *inst, uint32_t op, void *probe, RSVP_LOCAL_DATA_S *)
{
    return TakeAnswer(inst, op, nullptr, probe);
}

void *APPMMGR_GetUserData(MmgrInst *inst, uint32_t op, void *probe, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst) || !probe)
        return nullptr;
    Entry *entry = FindEqual(inst, probe, true, op, 0);
    if (!entry)
        entry = FindEqual(inst, probe, false, op, 0);
    return entry ? DataOf(entry) : nullptr;
}

uint32_t APPMMGR_GetResendTimesByUserData(MmgrInst *inst, const void *data, RSVP_LOCAL_DATA_S *)
{
    return IsLive(inst) && data ? EntryOf(data)->repeats : 0;
}

uint32_t APPMMGR_VerifySeqMsg(MmgrInst *inst, uint32_t op, const uint32_t *hint, uint32_t number,
                              RSVP_LOCAL_DATA_S *local)
{
    if (!IsLive(inst))
        return ZIB_ERR;
    bool isMarked = false;
    Sequence *sequence = SequenceOf(inst, op, hint, &isMarked);
    if (!sequence)
        return MMGR_NONE;
    if (!sequence->isBroken && number == sequence->last + (isMarked ? 0 : 1)) {
        sequence->last = number;
        Count(inst->figures.numbersAccepted);
        return ZIB_OK;
    }

    Count(inst->figures.numbersRefused);
    uint64_t now = QOD_TickGet();
    // A report may get lost, but each one makes the peer start its smoothing anew.
    if (!sequence->isBroken || now - sequence->reportedAt >= kReportAgainMs) {
        sequence->isBroken = true;
        sequence->reportedAt = now;
        if (inst->param.call.sequenceError)
            inst->param.call.sequenceError(inst, sequence->id, number, local);
    }
    return MMGR_OUT_OF_ORDER;
}

uint32_t APPMMGR_GetCurrSN(MmgrInst *inst, uint32_t type, uint32_t *out, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst) || !out)
        return ZIB_ERR;
    const Sequence *sequence = FindSequence(inst, type);
    if (!sequence)
        return MMGR_NONE;
    *out = sequence->last;
    return ZIB_OK;
}

uint32_t APPMMGR_GetSN(MmgrInst *inst, uint32_t type, uint32_t *out, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst) || !out)
        return ZIB_ERR;
    Sequence *sequence = FindSequence(inst, type);
    if (!sequence)
        return MMGR_NONE;
    if (sequence->promised == 0) {
        sequence->promised = std::max({sequence->last, sequence->building, inst->lib->lastReserved}) + 1;
        inst->lib->lastReserved = sequence->promised;
    }
    *out = sequence->promised - 1;
    return ZIB_OK;
}

uint32_t APPMMGR_ResetSeqType(MmgrInst *inst, uint32_t type, uint32_t, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst))
        return ZIB_ERR;
    Sequence *sequence = FindSequence(inst, type);
    if (!sequence)
        return MMGR_NONE;
    // What is queued leaves before the peer hears of the restart, and is judged by the old count.
    DLL &queue = ListOf(inst, Place::Queued);
    for (DLL_NODE *link = DLL_First(&queue); link; link = DLL_Next(&queue, link)) {
        Entry *entry = EntryOfLink(link);
        if (entry->sequence != sequence || entry->hasNumber)
            continue;
        entry->number = entry->isMarked ? sequence->last : NextNumber(sequence);
        entry->hasNumber = true;
        sequence->last = entry->number;
    }
    sequence->last = 0;
    sequence->building = 0;
    sequence->isBroken = false;
    sequence->restarts++;
    return ZIB_OK;
}

uint32_t APPMMGR_ProcessFlowctrlRelease(MmgrInst *inst, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst))
        return ZIB_ERR;
    if (inst->keptHead && IsUp(inst))
        TransmitKept(inst);
    Wake(inst);
    return ZIB_OK;
}

uint32_t APPMMGR_ProcessResendTimer(TimerId, uint32_t, void *param, RSVP_LOCAL_DATA_S *)
{
    auto *inst = static_cast<MmgrInst *>(param);
    if (!IsLive(inst))
        return ZIB_ERR;
    inst->resendTimer = 0;
    inst->resendTimerAt = 0;
    Wake(inst);
    return ZIB_OK;
}

uint32_t APPMMGR_ProcessNullMsgTimer(TimerId, uint32_t type, void *param, RSVP_LOCAL_DATA_S *local)
{
    auto *inst = static_cast<MmgrInst *>(param);
    if (!IsLive(inst))
        return ZIB_ERR;
    if (type == inst->param.keepaliveType && IsUp(inst) && inst->param.call.keepalive)
        inst->param.call.keepalive(inst, type, local);
    return ZIB_OK;
}

uint32_t APPMMGR_RefreshOneResendTimer(MmgrInst *inst, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst))
        return ZIB_ERR;
    Entry *oldest = First(inst, Place::Waiting);
    if (oldest && !oldest->isRefreshed) {
        oldest->isRefreshed = true;
        SetDue(oldest, oldest->due.at + oldest->intervalMs);
        Wake(inst);
    }
    return ZIB_OK;
}

uint32_t APPMMGR_GetPeerIdFromInstance(MmgrInst *inst, RSVP_LOCAL_DATA_S *)
{
    return IsLive(inst) ? inst->param.peerId : 0;
}

uint32_t APPMMGR_GetInstanceInfo(MmgrInfo *out, MmgrInst *inst, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst) || !out)
        return ZIB_ERR;
    *out = inst->figures;
    out->queued = ListOf(inst, Place::Queued).count;
    return ZIB_OK;
}

uint32_t APPMMGR_ResetStatisticInfo(MmgrInst *inst, RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst))
        return ZIB_ERR;
    const MmgrInfo &old = inst->figures;
    inst->figures = {
        .ownId = old.ownId, .peerId = old.peerId, .peerStatus = old.peerStatus, .flowControlled = old.flowControlled};
    return ZIB_OK;
}

uint32_t APPMMGR_SetLastSndmsgFailAndFlowCtrlInfo(MmgrInst *inst, uint32_t failures, uint32_t flowControls,
                                                  RSVP_LOCAL_DATA_S *)
{
    if (!IsLive(inst))
        return ZIB_ERR;
    inst->figures.loggedSendFailures = failures;
    inst->figures.loggedFlowControls = flowControls;
    return ZIB_OK;
}
