#include "bench/scale/meter.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <utility>

#include <cxxabi.h>
#include <dlfcn.h>
#include <malloc.h>
#include <unistd.h>

#include "include/rsvp_local.h"
#include "include/rsvp_type_job.h"
#include "platform/host.h"
#include "scheduler/rsvp_sch_job.h"
#include "scheduler/rsvp_sch_timer.h"

using namespace std::chrono_literals;

// Time

Nanoseconds ProcessorTime()
{
    // Counts only the calling thread, so the measured work must run on it.
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return std::chrono::seconds(now.tv_sec) + std::chrono::nanoseconds(now.tv_nsec);
}

// Handlers. The instance finds them in tables, where each has one in its place that times it.

namespace
{
// Run clears it before each dispatch; the handler stays null when no timed one ran.
struct {
    const void *handler;
    Nanoseconds took;
} longest;        // of this dispatch
uint16_t channel; // of its message

// The destructor takes the time after the handler has returned, which works for handlers with and
// without a result. Where one handler calls another, the outer one ends later with the longer time
// and replaces the inner.
template <class... Arguments> auto Time(auto *handler, Arguments... arguments)
{
    struct Timer {
        ~Timer()
        {
            const Nanoseconds took = std::chrono::steady_clock::now() - start;
            if (took > longest.took)
                longest = {reinterpret_cast<const void *>(timed), took};
        }
        decltype(handler) timed;
        std::chrono::steady_clock::time_point start;
    } timer{handler, std::chrono::steady_clock::now()};
    return handler(arguments...);
}

uint32_t TimeJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    return Time(g_astRsvpJobTable[job->kind].handler, job, local);
}

// A timer handler is not told its slot, so each slot needs an instance of its own.
template <size_t slot> uint32_t TimeTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    return Time(g_astRsvpTimerTable[slot], param, local);
}

// Empty slots stay null, so the frame still finds no handler there; TimedJobs does the same.
template <size_t... slots> auto TimedTimers(std::index_sequence<slots...>)
{
    return std::array{RSVP_TIMER_HANDLER{g_astRsvpTimerTable[slots] ? TimeTimer<slots> : nullptr}...};
}

auto TimedJobs()
{
    auto table = g_astRsvpJobTable;
    for (RSVP_JOB_ROW_S &row : table)
        row.handler = row.handler ? TimeJob : nullptr;
    return table;
}

Component::PipeReceiver pipeReceiver;

void TimePipe(uint32_t pipe, uint32_t handle, uint32_t state, RSVP_LOCAL_DATA_S *local)
{
    Time(pipeReceiver, pipe, handle, state, local);
}
} // namespace

// Call it once for a component: a second call would store TimePipe as the real receiver, and it
// would call itself without end. The tables are static because the component keeps pointers to
// them.
void DispatchMeter::NameHandlers()
{
    static const auto jobs = TimedJobs();
    static const auto timers = TimedTimers(std::make_index_sequence<RSVP_TIMER_SLOTS>());
    component.Local()->frame.jobTable = jobs.data();
    component.Local()->frame.timerTable = timers.data();
    pipeReceiver = std::exchange(component.pipeReceiver, TimePipe);
    component.Home().GetLoop().Tap([cid = component.Cid()](const uint8_t *msg) { // outlives this meter
        if (DMS_MsgRecvCidGet(msg) == cid)
            channel = static_cast<uint16_t>(DMS_ZIB_MSG_GET_INTF(msg) << 8 | DMS_ZIB_MSG_GET_SUB_INTF(msg));
        return true;
    });
}

// Without a handler the message names the dispatch: channel 0x0305 becomes "message 3.5".
std::string DispatchMeter::Dispatch::Text() const
{
    Dl_info info{};
    if (!handler)
        return channel == 0 ? "wake-up"
                            : "message " + std::to_string(channel >> 8) + "." + std::to_string(channel & 0xFF);
    if (!dladdr(handler, &info) || !info.dli_sname)
        return "?";
    // Gives null for a name that is not mangled, which is then used as it is. The buffer comes
    // from malloc and has to be freed here.
    char *plain = abi::__cxa_demangle(info.dli_sname, nullptr, nullptr, nullptr);
    const std::string name = plain ? plain : info.dli_sname;
    std::free(plain);
    return name.substr(0, name.find('('));
}

// Keeps only dispatches that were long in both runs: one that took 900 us and then 150 us counts
// with 150 us, and one missing from either run is dropped. This holds only if both runs make the
// same dispatches in the same order.
DispatchMeter::Dispatches ShorterOfBoth(const DispatchMeter::Dispatches &first, const DispatchMeter::Dispatches &second)
{
    DispatchMeter::Dispatches both;
    for (const auto &[place, dispatch] : first)
        if (const auto again = second.find(place); again != second.end())
            both.emplace_hint(both.end(), place, again->second.took < dispatch.took ? again->second : dispatch);
    return both;
}

Nanoseconds Longest(const DispatchMeter::Dispatches &dispatches)
{
    Nanoseconds longestOne{};
    for (const auto &[place, dispatch] : dispatches)
        longestOne = std::max(longestOne, dispatch.took);
    return longestOne;
}

void PrintHistogram(const DispatchMeter::Dispatches &dispatches)
{
    static constexpr double kLimits[] = {0.2, 0.5, 1, 2, 5, 10, 1e9}; // ms
    struct Row {
        Nanoseconds longest;
        size_t counts[std::size(kLimits)];
    };
    // A new row starts with all its counts at zero.
    std::map<std::string, Row> rows;
    for (const auto &[place, dispatch] : dispatches) {
        Row &row = rows[dispatch.Text()];
        row.longest = std::max(row.longest, dispatch.took);
        // Finds the first limit above the time: 3 ms goes to "below 5 ms", and exactly 0.5 ms to
        // "below 1 ms". The huge last limit keeps the index inside the array.
        row.counts[std::ranges::upper_bound(kLimits, dispatch.took / 1ms) - kLimits]++;
    }
    for (const auto &[what, row] : rows) {
        std::printf("  %-34s longest %6.0f us;", what.c_str(), row.longest / 1us);
        // The text of the last column has no place for the limit; printf ignores the argument left
        // over.
        for (size_t i = 0; i < std::size(kLimits); i++)
            if (row.counts[i] != 0)
                std::printf(i + 1 < std::size(kLimits) ? " %zu below %g ms" : " %zu more", row.counts[i], kLimits[i]);
        std::printf("\n");
    }
}

DispatchMeter::DispatchMeter(Component &timed) : component(timed)
{
    component.aroundDispatch = [this](const std::function<void()> &dispatch) { Run(dispatch); };
}

// How long other processes have had the processor since the last call.
Nanoseconds DispatchMeter::TakeTimeAway()
{
    // With 5 ms on the wall clock and 3 ms of processor time, 2 ms were taken away. Both marks
    // move on together, so no interval counts twice. The two clocks are not read at the same
    // instant, hence the floor at zero.
    const Nanoseconds processor = ProcessorTime();
    const WallClock::time_point wall = WallClock::now();
    const Nanoseconds away =
        (wall - std::exchange(comparedAt, wall)) - (processor - std::exchange(processorThen, processor));
    return std::max(away, Nanoseconds{});
}

// Reading the processor clock takes longer than many a dispatch. So the wall clock times it, and the processor clock
// corrects only one that is long enough to have been interrupted.
void DispatchMeter::Run(const std::function<void()> &dispatch)
{
    constexpr auto kShortestInterruption = 200us;
    WallClock::time_point start = WallClock::now();
    // Moves the marks up to the start, or time lost before this dispatch would be deducted from
    // it.
    if (start - comparedAt > kShortestInterruption) {
        TakeTimeAway();
        start = comparedAt;
    }
    longest = {};
    dispatch();
    Nanoseconds took = WallClock::now() - start;
    if (took > kShortestInterruption)
        took -= std::min(TakeTimeAway(), took);
    total += took;
    // Counts short dispatches too, so that the key is the place in the run and does not depend on
    // which others were long.
    count++;
    if (took > 100us)
        longOnes.emplace_hint(longOnes.end(), count, Dispatch{took, longest.handler, channel});
    // Otherwise a wake-up that follows would be told as this message.
    channel = 0;
}

// Adds up the dispatches that work causes; what it does outside them is not counted.
Nanoseconds DispatchMeter::Of(const std::function<void()> &work)
{
    const Nanoseconds before = total;
    work();
    return total - before;
}

// The count runs on, so keys stay unique over all phases of a run.
DispatchMeter::Dispatches DispatchMeter::TakeLong()
{
    return std::exchange(longOnes, {});
}

// Memory

int64_t ResidentBytes()
{
    // The second field of statm is the resident size in pages; if it cannot be read, the result is
    // 0.
    int64_t size = 0;
    int64_t pages = 0;
    std::ifstream("/proc/self/statm") >> size >> pages;
    return pages * sysconf(_SC_PAGESIZE);
}

static int64_t *weighing; // the sum of the stand-in that runs now, or null

HeapMeter::HeapMeter(Component &weighed) : component(weighed)
{
    component.aroundDispatch = [this](const std::function<void()> &dispatch) {
        weighing = &bytes;
        dispatch();
        weighing = nullptr;
    };
}

#ifndef __SANITIZE_ADDRESS__ // which has operators of its own, and no resident size worth telling
// The extra word is the header that malloc keeps for a block: 24 usable bytes weigh 32.
static int64_t Weight(void *block)
{
    return block ? static_cast<int64_t>(malloc_usable_size(block) + sizeof(size_t)) : 0;
}

// Replaces the operator for the whole program, but weighs only inside a dispatch that a HeapMeter
// surrounds. Direct calls of malloc are not seen.
void *operator new(size_t size)
{
    void *block = std::malloc(size);
    if (!block)
        std::abort();
    if (weighing)
        *weighing += Weight(block);
    return block;
}

// Weighs before freeing, while the block can still be asked for its size. A block from before the
// meter that is freed in a weighed dispatch lowers the sum.
void operator delete(void *block) noexcept
{
    if (weighing)
        *weighing -= Weight(block);
    std::free(block);
}

void operator delete(void *block, size_t) noexcept
{
    operator delete(block);
}
#endif
