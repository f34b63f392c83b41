#include "bench/scale/meter.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <utility>

#include <malloc.h>
#include <unistd.h>

using namespace std::chrono_literals;

// Time

Nanoseconds ProcessorTime()
{
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return std::chrono::seconds(now.tv_sec) + std::chrono::nanoseconds(now.tv_nsec);
}

DispatchMeter::DispatchMeter(Component &timed) : component(timed)
{
    component.aroundDispatch = [this](const std::function<void()> &dispatch) { Run(dispatch); };
}

// How long other processes have had the processor since the last call.
Nanoseconds DispatchMeter::TakeTimeAway()
{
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
    if (start - comparedAt > kShortestInterruption) {
        TakeTimeAway();
        start = comparedAt;
    }
    dispatch();
    Nanoseconds took = WallClock::now() - start;
    if (took > kShortestInterruption)
        took -= std::min(TakeTimeAway(), took);
    total += took;
    count++;
    if (took > 100us)
        longOnes.emplace_hint(longOnes.end(), count, took);
}

Nanoseconds DispatchMeter::Of(const std::function<void()> &work)
{
    const Nanoseconds before = total;
    work();
    return total - before;
}

DispatchMeter::Dispatches DispatchMeter::TakeLong()
{
    return std::exchange(longOnes, {});
}

// Memory

int64_t ResidentBytes()
{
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
static int64_t Weight(void *block)
{
    return block ? static_cast<int64_t>(malloc_usable_size(block) + sizeof(size_t)) : 0;
}

void *operator new(size_t size)
{
    void *block = std::malloc(size);
    if (!block)
        std::abort();
    if (weighing)
        *weighing += Weight(block);
    return block;
}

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
