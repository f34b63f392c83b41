#include "platform/timer.h"

#include <algorithm>
#include <memory>
#include <span>
#include <vector>

#include "platform/avl.h"
#include "platform/host.h"
#include "platform/memory.h"
#include "platform/sim/host.h"

using namespace std::chrono_literals;

// All timers of a library stand in one tree by their moment. One wake-up of the loop asks for a timer message when the
// first is due; the callbacks run when the component hands that message back.
namespace
{
using Time = Loop::Time;

struct Moment {
    Time at;
    uint64_t number; // timers of one instant expire in the order in which they were armed
    auto operator<=>(const Moment &) const = default;
};

struct Timer {
    AVL3_NODE node;
    Moment place; // where it stands in the tree
    Moment due;   // never before 'place': a timer that is put off, as most are again and again, need not move
    TimerInstance *inst;
    void *param;
    uint32_t type;
    uint32_t periodMs; // 0: runs once
    TimerId id;
};

int CompareMoments(const void *a, const void *b)
{
    auto order = *static_cast<const Moment *>(a) <=> *static_cast<const Moment *>(b);
    return order < 0 ? -1 : order > 0;
}
constexpr AVL3_TREE_INFO kByMoment = {CompareMoments, offsetof(Timer, place), offsetof(Timer, node)};

// An identifier is a slot and, in the upper 8 bits, how often the slot was used. So many slots rest before one is used
// again that an old identifier names nothing for a long time.
constexpr uint32_t kSlotBits = 24;
constexpr uint32_t kSlotMask = (1 << kSlotBits) - 1;
constexpr uint32_t kRestingSlots = 65536;

constexpr uint32_t kMovesPerDispatch = 250; // of timers that were put off

struct Slot {
    Timer *timer;
    uint32_t nextFree;
    uint32_t uses;
};

// An array that grows by pages: to copy millions of slots would hold up a dispatch.
class Slots
{
  public:
    uint32_t Size() const { return size; }
    Slot &operator[](uint32_t place) { return pages[place / kPerPage][place % kPerPage]; }
    uint32_t Add()
    {
        if (size % kPerPage == 0)
            pages.emplace_back(kPerPage);
        return size++;
    }

  private:
    static constexpr uint32_t kPerPage = 4096;
    std::vector<std::vector<Slot>> pages;
    uint32_t size = 0;
};
} // namespace

struct TimerInstance {
    TimerLib *lib;
};

struct TimerLib {
    Component *owner;
    Handle memory;
    TimerCallback expired;
    bool isEnded;
    uint32_t expiriesPerMessage;
    std::vector<std::unique_ptr<TimerInstance>> instances;

    AVL3_TREE timers;
    uint64_t lastNumber;
    Slots slots; // the first is never used, so an identifier is never 0
    uint32_t firstFree;
    uint32_t lastFree;
    uint32_t freeSlots;

    Loop::WakeUp wakeUp;
    bool isMessageOut;
};

static Loop &LoopOf(const TimerLib *lib)
{
    return lib->owner->Home().GetLoop();
}

static bool IsAlive(const TimerInstance *inst)
{
    return inst && !inst->lib->isEnded;
}

static Timer *Find(const TimerInstance *inst, TimerId id)
{
    uint32_t slot = id & kSlotMask;
    if (!IsAlive(inst) || slot >= inst->lib->slots.Size())
        return nullptr;
    Timer *timer = inst->lib->slots[slot].timer;
    return timer && timer->id == id && timer->inst == inst ? timer : nullptr;
}

static Timer *First(const TimerLib *lib)
{
    return static_cast<Timer *>(QOD_AVL3_First(&lib->timers, &kByMoment));
}

static void Place(TimerLib *lib, Timer *timer)
{
    QOD_AVL3_Delete(&lib->timers, timer, &kByMoment);
    timer->place = timer->due;
    QOD_AVL3_Insert_Or_Find(&lib->timers, timer, &kByMoment);
}

// The first timer when it is due, or null. Those whose old moment has come, but that were put off meanwhile, move to
// their true place, as many as '*moves' allows: a million of them may stand at one moment.
static Timer *FirstDue(TimerLib *lib, uint32_t *moves)
{
    for (Timer *timer = First(lib); timer && timer->place.at <= LoopOf(lib).Now(); timer = First(lib)) {
        if (timer->place == timer->due)
            return timer;
        if (*moves == 0)
            break;
        --*moves;
        Place(lib, timer);
    }
    return nullptr;
}

static void Wake(TimerLib *lib);

// One wake-up stands at the first moment needed. A message that is out arms anew when it is handled.
static void Arm(TimerLib *lib)
{
    const Timer *first = First(lib);
    if (!first || lib->isMessageOut || (lib->wakeUp.number != 0 && lib->wakeUp.at <= first->place.at))
        return;
    Loop &loop = LoopOf(lib);
    loop.Cancel(lib->wakeUp);
    lib->wakeUp = loop.After(
        first->place.at - loop.Now(), [lib] { Wake(lib); }, lib->owner);
}

static void Wake(TimerLib *lib)
{
    lib->wakeUp = {};
    lib->isMessageOut = false;
    if (uint32_t moves = kMovesPerDispatch; !FirstDue(lib, &moves))
        return Arm(lib);

    Loop &loop = LoopOf(lib);
    const uint8_t message[16] = {};
    uint32_t cid = lib->owner->Cid();
    loop.Post(cid, DMS_IID_TIMER, 255, 255, cid, message);
    lib->isMessageOut = true;
    lib->wakeUp = loop.After(
        1s, [lib] { Wake(lib); }, lib->owner); // asks again should the message get lost
}

static void SetDue(TimerLib *lib, Timer *timer, uint32_t ms)
{
    timer->due = {LoopOf(lib).Now() + std::chrono::milliseconds(ms), ++lib->lastNumber};
    if (!AVL3_IsLinked(&timer->node) || timer->due < timer->place) {
        Place(lib, timer);
        Arm(lib);
    }
}

// A free slot, or 0 when all are taken.
static uint32_t TakeSlot(TimerLib *lib)
{
    if (lib->freeSlots > kRestingSlots || lib->slots.Size() > kSlotMask) {
        if (lib->freeSlots == 0)
            return 0;
        uint32_t slot = lib->firstFree;
        lib->firstFree = lib->slots[slot].nextFree;
        lib->freeSlots--;
        return slot;
    }
    return lib->slots.Add();
}

static void ReturnSlot(TimerLib *lib, uint32_t slot)
{
    lib->slots[slot].timer = nullptr;
    if (lib->freeSlots == 0)
        lib->firstFree = slot;
    else
        lib->slots[lib->lastFree].nextFree = slot;
    lib->lastFree = slot;
    lib->freeSlots++;
}

static void Remove(Timer *timer)
{
    TimerLib *lib = timer->inst->lib;
    QOD_AVL3_Delete(&lib->timers, timer, &kByMoment);
    ReturnSlot(lib, timer->id & kSlotMask);
    ZIB_Free_F(timer, __FILE__, __LINE__);
}

static TimerId Create(TimerInstance *inst, uint32_t ms, uint32_t periodMs, uint32_t type, void *param)
{
    if (!IsAlive(inst))
        return 0;
    TimerLib *lib = inst->lib;
    auto *timer = static_cast<Timer *>(ZIB_SimpleAlloc_F(lib->memory, sizeof(Timer), __FILE__, __LINE__));
    if (!timer)
        return 0;
    uint32_t slot = TakeSlot(lib);
    if (slot == 0) {
        ZIB_Free_F(timer, __FILE__, __LINE__);
        return 0;
    }
    TimerId id = lib->slots[slot].uses++ << kSlotBits | slot;
    *timer = {{}, {}, {}, inst, param, type, periodMs, id};
    lib->slots[slot].timer = timer;
    SetDue(lib, timer, ms);
    return id;
}

uint32_t APPTMR_CreateLib(Handle memory, TimerCallback expired, TimerLib **out)
{
    Component *owner = Loop::Current();
    if (!owner || !expired || !out)
        return ZIB_ERR;
    auto lib = std::make_shared<TimerLib>();
    lib->owner = owner;
    lib->memory = memory;
    lib->expired = expired;
    lib->expiriesPerMessage = 200;
    lib->slots.Add();
    *out = lib.get();
    owner->Keep(std::move(lib));
    return ZIB_OK;
}

uint32_t APPTMR_DeleteLib(TimerLib *lib)
{
    if (!lib || lib->isEnded)
        return ZIB_ERR;
    while (Timer *timer = First(lib))
        Remove(timer);
    LoopOf(lib).Cancel(lib->wakeUp);
    lib->isEnded = true;
    lib->slots = {};
    return ZIB_OK;
}

uint32_t APPTMR_CreateInstance(TimerLib *lib, const uint32_t param[3], TimerInstance **out)
{
    if (!lib || lib->isEnded || !param || !out)
        return ZIB_ERR;
    lib->expiriesPerMessage = std::max(param[2], 1u);
    lib->instances.push_back(std::make_unique<TimerInstance>(TimerInstance{lib}));
    *out = lib->instances.back().get();
    return ZIB_OK;
}

TimerId APPTMR_CreateOnceTimer(TimerInstance *inst, uint32_t ms, uint32_t type, void *param, uint32_t)
{
    return Create(inst, ms, 0, type, param);
}

TimerId APPTMR_CreatePeriodTimer(TimerInstance *inst, uint32_t ms, uint32_t type, void *param, uint32_t)
{
    uint32_t period = std::max(ms, 1u);
    return Create(inst, period, period, type, param);
}

uint32_t APPTMR_RefreshTimer(TimerInstance *inst, TimerId id, uint32_t ms)
{
    Timer *timer = Find(inst, id);
    if (!timer)
        return ZIB_ERR;
    if (timer->periodMs != 0)
        timer->periodMs = ms = std::max(ms, 1u);
    SetDue(inst->lib, timer, ms);
    return ZIB_OK;
}

uint32_t APPTMR_DeleteTimer(TimerInstance *inst, TimerId id)
{
    Timer *timer = Find(inst, id);
    if (!timer)
        return ZIB_ERR;
    Remove(timer);
    return ZIB_OK;
}

void *APPTMR_GetTimerParam(TimerInstance *inst, TimerId id)
{
    const Timer *timer = Find(inst, id);
    return timer ? timer->param : nullptr;
}

uint32_t APPTMR_GetRemainTime(TimerInstance *inst, TimerId id)
{
    const Timer *timer = Find(inst, id);
    if (!timer)
        return 0;
    Time left = std::max(timer->due.at - LoopOf(inst->lib).Now(), Time{0});
    return static_cast<uint32_t>(std::chrono::ceil<std::chrono::milliseconds>(left).count());
}

uint32_t APPTMR_GetTypeByTimer(TimerInstance *inst, TimerId id, uint32_t *type)
{
    const Timer *timer = Find(inst, id);
    if (!timer || !type)
        return ZIB_ERR;
    *type = timer->type;
    return ZIB_OK;
}

void APPTMR_Prefetch(TimerInstance *inst, const TimerId *ids, size_t count)
{
    if (!IsAlive(inst))
        return;
    Slots &slots = inst->lib->slots;
    for (TimerId id : std::span(ids, count)) {
        if (const Timer *timer = (id & kSlotMask) < slots.Size() ? slots[id & kSlotMask].timer : nullptr) {
            __builtin_prefetch(&timer->node);
            __builtin_prefetch(&timer->due);
            __builtin_prefetch(&timer->id);
        }
    }
}

uint32_t APPTMR_LibRcvMsg(TimerLib *lib, const uint8_t *, uint32_t, RSVP_LOCAL_DATA_S *local)
{
    if (!lib || lib->isEnded)
        return ZIB_ERR;
    // Timers that a callback arms for now wait for the next message.
    Moment now{LoopOf(lib).Now(), lib->lastNumber};
    uint32_t moves = kMovesPerDispatch;
    for (uint32_t i = 0; i < lib->expiriesPerMessage && !lib->isEnded; i++) {
        Timer *timer = FirstDue(lib, &moves);
        if (!timer || timer->due > now)
            break;
        Timer expired = *timer;
        if (expired.periodMs != 0)
            SetDue(lib, timer, expired.periodMs);
        else
            Remove(timer); // its identifier names nothing any more when the callback runs
        lib->expired(expired.id, expired.type, expired.param, local);
    }
    if (lib->isEnded)
        return ZIB_OK;
    LoopOf(lib).Cancel(lib->wakeUp);
    lib->isMessageOut = false;
    Arm(lib);
    return ZIB_OK;
}
