#include "platform/job.h"

#include <algorithm>
#include <array>
#include <map>
#include <memory>

#include "platform/avl.h"
#include "platform/host.h"
#include "platform/list.h"
#include "platform/memory.h"
#include "platform/sim/host.h"
#include "platform/sim/memory.h"

using namespace std::chrono_literals;

// The library asks the component for its self-message by a wake-up of the loop, never inside a call. Each message that
// comes back runs one slice. A pass, which has one slice for each priority, takes several: slices that are long add up
// in no dispatch.
namespace
{
using Time = Loop::Time;

constexpr uint32_t kPriorities = 8;
constexpr uint32_t kHighestLevel = 5;
constexpr Time kRetry = 50ms; // after a self-message that could not be sent

struct JobType {
    uint32_t priority;
    Time pause; // between two slices of a slow type, 0 for the others
    Time overloadPause;
};

struct Job {
    AVL3_NODE node;
    DLL_NODE turn; // its place among the jobs of its priority
    uint32_t id;
    uint32_t type;
    const JobType *rules;
    void *data;
    uint64_t bornInPass; // waits for the next one; 0 when it was created outside
    Time lastSlice;
    Time notBefore;
    bool isPutOff; // by overload, since its last slice
};

int CompareIds(const void *a, const void *b)
{
    uint32_t left = *static_cast<const uint32_t *>(a);
    uint32_t right = *static_cast<const uint32_t *>(b);
    return left < right ? -1 : left > right;
}
constexpr AVL3_TREE_INFO kById = {CompareIds, offsetof(Job, id), offsetof(Job, node)};

Job *JobOf(DLL_NODE *turn)
{
    void *job = reinterpret_cast<std::byte *>(turn) - offsetof(Job, turn);
    return static_cast<Job *>(job);
}
} // namespace

struct JobLib {
    Component *owner;
    Handle memory;
    JobSendNull sendNull;
    RSVP_LOCAL_DATA_S *local;
    JobDispatch dispatch;
    JobProtect protect;
    JobCpuCheck cpuCheck;
    bool isEnded;

    std::map<uint32_t, JobType> types;
    AVL3_TREE jobs;
    std::array<DLL, kPriorities> turns; // by priority, the lowest first
    uint32_t lastId;
    uint32_t normalJobs; // those of no slow type

    uint32_t level;
    uint64_t pass;           // counts them
    uint32_t prioritiesLeft; // which have not had their slice in this pass; 0 between two passes
    Time passStart;
    bool hasWorked;   // in this pass
    int isOverloaded; // -1: not asked in this pass yet
    bool isInSlice;
    const Job *running; // null when it was deleted in its own slice
    Time nextSlice;     // comes no earlier
    Loop::WakeUp wakeUp;
    bool isMessageOut;
    bool isProtected; // the component was told that the self-message cannot be sent
};

static Loop &LoopOf(const JobLib *lib)
{
    return lib->owner->Home().GetLoop();
}

static bool IsAlive(const JobLib *lib)
{
    return lib && !lib->isEnded;
}

static void Remove(JobLib *lib, Job *job)
{
    QOD_AVL3_Delete(&lib->jobs, job, &kById);
    DLL_Delete(&lib->turns[job->rules->priority - 1], &job->turn);
    if (job->rules->pause == 0ms)
        lib->normalJobs--;
    if (lib->running == job)
        lib->running = nullptr;
    ZIB_Free_F(job, __FILE__, __LINE__);
}

static void Ask(JobLib *lib)
{
    lib->wakeUp = {};
    lib->isMessageOut = lib->sendNull(lib->local) == 0;
    if (lib->isMessageOut || lib->isEnded)
        return;
    lib->nextSlice = LoopOf(lib).Now() + kRetry;
    lib->wakeUp = LoopOf(lib).After(
        kRetry, [lib] { Ask(lib); }, lib->owner);
    if (!lib->isProtected && lib->protect)
        lib->protect(lib->local, 1);
    lib->isProtected = true;
}

// When the first job may run, as far as its pauses go.
static Time FirstTurn(const JobLib *lib)
{
    if (lib->normalJobs != 0)
        return Time{0};
    Time first = Time::max();
    for (const DLL &turns : lib->turns)
        for (DLL_NODE *at = DLL_First(&turns); at; at = DLL_Next(&turns, at))
            first = std::min(first, JobOf(at)->notBefore);
    return first;
}

// Asks for the self-message at the first moment when a job may run.
static void Arm(JobLib *lib)
{
    if (lib->isEnded || lib->isMessageOut || lib->isInSlice || !QOD_AVL3_First(&lib->jobs, &kById))
        return;
    Loop &loop = LoopOf(lib);
    Time first = std::max(lib->nextSlice, loop.Now());
    const auto isArmed = [&] { return lib->wakeUp.number != 0 && lib->wakeUp.at <= first; };
    if (isArmed()) // no job can run sooner: there is no need to look at them
        return;
    first = std::max(first, FirstTurn(lib));
    if (isArmed())
        return;
    loop.Cancel(lib->wakeUp);
    lib->wakeUp = loop.After(
        first - loop.Now(), [lib] { Ask(lib); }, lib->owner);
}

// Under load a slow job waits longer for its next slice. The load is asked for once in a pass, when it first matters.
static void PutOffUnderLoad(JobLib *lib, Job *job)
{
    if (job->isPutOff)
        return;
    if (lib->isOverloaded < 0)
        lib->isOverloaded = lib->level >= 2 || (lib->cpuCheck && lib->cpuCheck(lib->local) == 0);
    if (lib->isOverloaded == 0)
        return;
    job->isPutOff = true;
    job->notBefore = job->lastSlice + job->rules->overloadPause;
}

// The next job of these that may run now.
static Job *NextRunnable(JobLib *lib, const DLL &turns)
{
    Time now = LoopOf(lib).Now();
    for (DLL_NODE *at = DLL_First(&turns); at; at = DLL_Next(&turns, at)) {
        Job *job = JobOf(at);
        if (job->bornInPass == lib->pass)
            continue;
        bool isSlow = job->rules->pause != 0ms;
        if (isSlow && now >= job->notBefore)
            PutOffUnderLoad(lib, job);
        if (!isSlow || now >= job->notBefore)
            return job;
    }
    return nullptr;
}

// The next job of this pass, or null.
static Job *NextInPass(JobLib *lib)
{
    for (; lib->prioritiesLeft > 0; lib->prioritiesLeft--)
        if (Job *job = NextRunnable(lib, lib->turns[lib->prioritiesLeft - 1]))
            return job;
    return nullptr;
}

static void RunSlice(JobLib *lib, Job *job)
{
    DLL &turns = lib->turns[job->rules->priority - 1];
    Time now = LoopOf(lib).Now();
    job->lastSlice = now;
    job->notBefore = now + job->rules->pause;
    job->isPutOff = false;
    DLL_Delete(&turns, &job->turn);
    DLL_Insert_In_Middle(&turns, DLL_Last(&turns), &job->turn);

    const uint64_t trafficBefore = MemoryTraffic();
    lib->isInSlice = true;
    lib->running = job;
    uint32_t slice = 0;
    uint32_t type = job->type;
    uint32_t answer = lib->dispatch(type, job->data, lib->local, &slice);
    lib->isInSlice = false;
    lib->hasWorked |= MemoryTraffic() != trafficBefore;
    if (!lib->running || answer == ZIB_JOB_MORE)
        return;
    if (answer != ZIB_JOB_FINISHED)
        ZIB_Assert(__FILE__, __LINE__, "job of type %u answers %u", type, answer);
    Remove(lib, job); // its data may be gone already
}

// A pass that has neither allocated nor freed anything may only have waited for something, and the next one is paced.
// After real work the next follows at once; the simulated clock moves a little, so that no job can stop it.
static Time PauseAfterPass(const JobLib *lib)
{
    if (lib->level >= 4)
        return 10ms;
    if (!lib->hasWorked)
        return 1ms;
    return LoopOf(lib).IsSimulated() ? 20us : 0us;
}

// The next slice of the pass that is under way, or the first one of a new pass.
static void RunNextSlice(JobLib *lib)
{
    if (lib->prioritiesLeft == 0) {
        lib->pass++;
        lib->prioritiesLeft = kPriorities;
        lib->passStart = LoopOf(lib).Now();
        lib->hasWorked = false;
        lib->isOverloaded = -1;
    }
    if (Job *job = NextInPass(lib)) {
        lib->prioritiesLeft--;
        RunSlice(lib, job);
    }
    if (!lib->isEnded && !NextInPass(lib))
        lib->nextSlice = lib->passStart + PauseAfterPass(lib);
}

uint32_t ZIB_JOB_Init_Slow(Handle memory, uint8_t, uint32_t, JobSendNull sendNull, RSVP_LOCAL_DATA_S *local, uint32_t,
                           JobDispatch dispatch, JobLib **out, JobProtect protect, JobCpuCheck cpuCheck)
{
    Component *owner = Loop::Current();
    if (!owner || !sendNull || !dispatch || !out)
        return ZIB_ERR;
    auto lib = std::make_shared<JobLib>();
    lib->owner = owner;
    lib->memory = memory;
    lib->sendNull = sendNull;
    lib->local = local;
    lib->dispatch = dispatch;
    lib->protect = protect;
    lib->cpuCheck = cpuCheck;
    *out = lib.get();
    owner->Keep(std::move(lib));
    return ZIB_OK;
}

static uint32_t RegisterType(JobLib *lib, uint32_t type, const JobType &rules)
{
    if (!IsAlive(lib) || rules.priority < 1 || rules.priority > kPriorities)
        return ZIB_ERR;
    return lib->types.emplace(type, rules).second ? ZIB_OK : ZIB_ERR;
}

uint32_t ZIB_JOB_RegisterType(JobLib *lib, uint32_t type, uint32_t priority)
{
    return RegisterType(lib, type, {priority, 0ms, 0ms});
}

uint32_t ZIB_JOB_RegisterType_Slow(JobLib *lib, uint32_t type, uint32_t priority, uint32_t, uint32_t, uint32_t,
                                   uint32_t pauseMs, uint32_t overloadPauseMs)
{
    Time pause = std::chrono::milliseconds(std::max(pauseMs, 1u));
    return RegisterType(lib, type,
                        {priority, pause, std::max<Time>(pause, std::chrono::milliseconds(overloadPauseMs))});
}

uint32_t ZIB_JOB_Create(JobLib *lib, const char *, uint32_t type, void *data, uint32_t *id)
{
    if (!IsAlive(lib) || !id)
        return ZIB_ERR;
    auto rules = lib->types.find(type);
    if (rules == lib->types.end())
        return ZIB_ERR;
    auto *job = static_cast<Job *>(ZIB_SimpleAlloc_F(lib->memory, sizeof(Job), __FILE__, __LINE__));
    if (!job)
        return ZIB_ERR;

    Time now = LoopOf(lib).Now();
    *job = {{}, {}, 0, type, &rules->second, data, lib->isInSlice ? lib->pass : 0, now, now, false};
    do
        job->id = ++lib->lastId;
    while (job->id == 0 || QOD_AVL3_Insert_Or_Find(&lib->jobs, job, &kById)); // after a wrap some are still taken
    DLL &turns = lib->turns[rules->second.priority - 1];
    DLL_Insert_In_Middle(&turns, DLL_Last(&turns), &job->turn);
    if (rules->second.pause == 0ms)
        lib->normalJobs++;
    *id = job->id;
    Arm(lib);
    return ZIB_OK;
}

uint32_t ZIB_JOB_Delete(JobLib *lib, uint32_t id)
{
    auto *job = IsAlive(lib) ? static_cast<Job *>(QOD_AVL3_Find(&lib->jobs, &id, &kById)) : nullptr;
    if (!job)
        return ZIB_ERR;
    Remove(lib, job);
    return ZIB_OK;
}

uint32_t ZIB_JOB_Scheduler(JobLib *lib)
{
    if (!IsAlive(lib))
        return ZIB_ERR;
    lib->isMessageOut = false;
    if (lib->isProtected) {
        lib->isProtected = false;
        if (lib->protect)
            lib->protect(lib->local, 0);
    }
    if (LoopOf(lib).Now() >= lib->nextSlice) // otherwise it is a message that was taken as lost
        RunNextSlice(lib);
    Arm(lib);
    return ZIB_OK;
}

uint32_t ZIB_JOB_TriggerSchedule(JobLib *lib)
{
    if (!IsAlive(lib))
        return ZIB_ERR;
    if (lib->isInSlice || !QOD_AVL3_First(&lib->jobs, &kById))
        return ZIB_OK;
    lib->isMessageOut = false;
    do
        RunNextSlice(lib);
    while (lib->prioritiesLeft != 0);
    Arm(lib);
    return ZIB_OK;
}

void ZIB_JOB_NoteProgress(JobLib *lib)
{
    if (IsAlive(lib))
        lib->hasWorked = true;
}

uint32_t ZIB_JOB_SetCpuOverloadState(JobLib *lib, uint32_t level)
{
    if (!IsAlive(lib))
        return ZIB_ERR;
    if (level <= kHighestLevel)
        lib->level = level;
    return ZIB_OK;
}

uint32_t ZIB_JOB_Terminate(JobLib *lib)
{
    if (!IsAlive(lib))
        return ZIB_OK;
    while (auto *job = static_cast<Job *>(QOD_AVL3_First(&lib->jobs, &kById)))
        Remove(lib, job);
    LoopOf(lib).Cancel(lib->wakeUp);
    lib->isEnded = true;
    return ZIB_OK;
}

// No message is the library's own.
uint32_t ZIB_JOB_IsCfgMsg(const uint8_t *)
{
    return 0;
}

uint32_t ZIB_JOB_ProcCfgMsg(const uint8_t *, uint32_t, JobLib *)
{
    return ZIB_ERR;
}
