// Inside the reliable message manager: what channel.cpp (instances, answers, sequences), channel_entry.cpp (lists and
// trees) and channel_build.cpp (building and sending) share. Nobody else includes it.
//
// Entries stand in one list each, by what happens to them next, and besides in two trees: one finds entries that ask
// for the same thing, the other the earliest moment at which something is due.
//
// Callbacks may call the manager and withdraw what it is working on. Whoever hands an entry to a callback pins it: a
// withdrawn entry leaves all lists at once, but is freed only when the last pin goes.
#pragma once
#include <cstddef>
#include <memory>
#include <vector>

#include "platform/avl.h"
#include "platform/channel.h"
#include "platform/list.h"

namespace mmgr
{
inline constexpr uint32_t kJobType = 1; // the only one of the manager's own job library
inline constexpr uint32_t kLongestMessage = 65535;

struct Sequence {
    uint32_t id;
    uint32_t last;     // number last sent or accepted
    uint32_t building; // number of the message that is being built; 0: none
    uint32_t promised; // to the next entry that is handed over; 0: none
    uint32_t restarts;
    bool isBroken; // something got lost: refuses everything until it is reset
    uint64_t reportedAt;
};

enum class Place : uint8_t {
    Idle,     // not handed over: being filled, or a probe
    Queued,   // in the order of asking
    Building, // belongs to the message that is being built
    Waiting,  // for its answer, the longest untouched first
    Parked,   // until it is due: goes back to the queue, or is released
    Withdrawn,
};
inline constexpr size_t kLists = static_cast<size_t>(Place::Withdrawn);

// Entries that ask for the same thing stand side by side, those that an answer may name behind the others.
struct EqualKey {
    MmgrInst *inst;
    const void *data;
    bool isAnswerable;
    uint32_t op;
    uint32_t number;
    uint64_t serial;
};
struct DueKey {
    uint64_t at; // milliseconds of uptime
    uint64_t serial;
};

struct alignas(std::max_align_t) Entry { // the component's data follows
    DLL_NODE link;
    AVL3_NODE equalNode;
    AVL3_NODE dueNode;
    EqualKey key;
    DueKey due;
    Sequence *sequence; // null: carries no number of its own
    uint32_t number;
    uint32_t size;       // of the data
    uint32_t bufferSize; // registered by the component
    uint32_t intervalMs; // to the next repetition
    uint32_t repeats;
    uint32_t upCount; // of the instance, when it was last sent
    uint32_t slice;   // in which it was last built
    uint16_t pins;
    Place place;
    uint8_t putOffs;
    bool isMatchable; // one that is not even equal to itself stays out of the tree
    bool isResponse;
    bool isMarked; // carries the current number
    bool hasNumber;
    bool isReserved;  // the number was promised to it, and an answer may come at any time
    bool isRefused;   // stays parked for its answer, without a repetition
    bool isRefreshed; // since it was last sent
};

struct Message {
    uint8_t *bytes;
    uint32_t capacity;
    uint32_t size; // how much the callback may use
    uint16_t length;
};
} // namespace mmgr

struct MmgrInst {
    MmgrLib *lib;
    bool isLive; // an ended one remains as an empty shell, so that late calls are answered
    RSVP_MMGR_INST_PARAM_S param;
    mmgr::Sequence sequences[MMGR_MAX_SEQ_TYPES];
    DLL lists[mmgr::kLists];
    AVL3_TREE equals;
    AVL3_TREE due;
    uint64_t lastSerial;
    uint64_t youngestAnswered; // its serial; 0: none
    uint64_t answeredAt;       // when the last answer came
    uint32_t upCount;          // how often the peer has come up
    TimerId resendTimer;
    uint64_t resendTimerAt;
    TimerId keepaliveTimer;
    uint64_t pausedUntil; // for want of memory

    mmgr::Message kept; // refused by the host: sent before anything else is built
    mmgr::Entry *keptHead;
    uint64_t keptUntil; // next try

    MmgrInfo figures;
};

struct MmgrLib {
    MmgrLibParam param;
    RSVP_LOCAL_DATA_S *local;
    bool isLive;
    JobLib *jobs;
    uint32_t jobId;
    uint32_t slice;
    uint32_t lastReserved;       // rises as long as the component lives
    mmgr::Message spare;         // the next message is built here
    std::vector<void *> reserve; // blocks for short entries, for when memory is short
    std::vector<std::unique_ptr<MmgrInst>> instances;
};

namespace mmgr
{
inline void Count(uint32_t &counter)
{
    counter += counter != UINT32_MAX;
}
inline void *DataOf(Entry *entry)
{
    return entry + 1;
}
inline Entry *EntryOf(const void *data)
{
    return static_cast<Entry *>(const_cast<void *>(data)) - 1;
}
inline Entry *EntryOfLink(DLL_NODE *link)
{
    return static_cast<Entry *>(static_cast<void *>(link)); // it begins with its link
}

// In channel_entry.cpp:
DLL &ListOf(MmgrInst *inst, Place place);
Entry *First(const MmgrInst *inst, Place place);
Entry *FirstDue(const MmgrInst *inst);
void Move(Entry *entry, Place place); // to the end of another list, or of the same one
void SetDue(Entry *entry, uint64_t at);
void ClearDue(Entry *entry);
void SetAnswerable(Entry *entry, bool isAnswerable);
Entry *NextEqual(const EqualKey &key); // the first entry behind 'key' that is equal to the data there
// The first one of this operation, with this number or a greater one.
Entry *FindEqual(MmgrInst *inst, const void *probe, bool isAnswerable, uint32_t op, uint32_t number);

void Release(Entry *entry);
// For the release of several: all are withdrawn first, so that what the callbacks add stays.
void WithdrawTo(DLL *released, Entry *entry);
void FreeAll(DLL *released);
void Discard(Entry *entry); // a probe, or one that was never handed over: it owns nothing
void Unpin(Entry *entry);

class Pin
{
  public:
    explicit Pin(Entry *held) : entry(held) { entry->pins++; }
    ~Pin() { Unpin(entry); }
    Pin(const Pin &) = delete;
    Pin &operator=(const Pin &) = delete;

  private:
    Entry *entry;
};

// In channel_build.cpp:
bool IsUp(const MmgrInst *inst);
void Wake(MmgrInst *inst);                        // after every change
bool SetResendTimer(MmgrInst *inst, uint64_t at); // 0: none. False when no timer can be had
uint32_t RunSlice(uint32_t type, void *data, RSVP_LOCAL_DATA_S *local, uint32_t *slice);

Sequence *FindSequence(MmgrInst *inst, uint32_t type);
// Null when the operation has none.
Sequence *SequenceOf(MmgrInst *inst, uint32_t op, const uint32_t *hint, bool *isMarked);
uint32_t NextNumber(const Sequence *sequence);

void TransmitKept(MmgrInst *inst);
void DropKept(MmgrInst *inst);
void SetFlowControl(MmgrInst *inst, uint32_t state); // tells the component of a change
} // namespace mmgr
