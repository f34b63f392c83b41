// Sets up N LSPs, keeps them for ten refresh periods and tears them down. The periods are placed so that a sample of
// the KPIs and the half-hourly statistics lines fall into them.
//
// The longest dispatch of one run is an accident of the machine: a page fault, or a host that takes the processor away.
// So the run is made twice, dispatch for dispatch the same, and each dispatch counts with the shorter of its two times.
#include <algorithm>

#include "basic/maintain/rsvp_bas_maintain.h"
#include "bench/scale/meter.h"
#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "include/rsvp_local.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "platform/sim/memory.h"
#include "scheduler/rsvp_sch_init_data.h"

using namespace std::chrono_literals;

static int64_t Allocated(const Component &instance)
{
    return static_cast<int64_t>(AllocatedBytes(instance.Cid()));
}

// What is meant to outlive LSPs, and is bounded: the records for diagnosis and the counters of the interfaces. Returns
// their size.
static int64_t FreeHistory(Component &instance)
{
    const Component::Scope scope(instance);
    const int64_t before = Allocated(instance);
    RSVP_LOCAL_DATA_S *local = instance.Local();
    RSVP_FreeMaintainRecords(local);
    RSVP_ReleaseLastRecordCacheList(local);
    for (RSVP_IFENTRY_S &ifEntry : local->interface.ifTree)
        RSVP_Free(&ifEntry.statInfo, local);
    return before - Allocated(instance);
}

struct Run {
    uint32_t up;
    int64_t allocated; // while the LSPs are up
    int64_t standby;   // the same on the standby, 0 without
    int64_t resident;  // of the master
    int64_t history;   // after they have gone
    int64_t left;
    int64_t standbyLeft;
    Nanoseconds holding;
    DispatchMeter::Dispatches setUp;
    DispatchMeter::Dispatches hold;
    DispatchMeter::Dispatches tearDown;
};

static constexpr auto kHoldTime = 10s * kRefreshSeconds;

static Run Hold(uint32_t lspCount)
{
    Transit transit(lspCount);
    Component &instance = transit.router.Master();
    const Numbers one = Numbers(transit.shuffled).first(1); // the channels' scratch buffer grows with its first use
    transit.SetUp(one);
    transit.TearDown(one);
    transit.RunFor(55min);
    FreeHistory(instance);
    const int64_t allocatedBefore = Allocated(instance);
    const auto ofStandby = [&] { return transit.router.standby ? Allocated(*transit.router.standby) : 0; };
    const int64_t standbyBefore = ofStandby();
    const int64_t residentBefore = ResidentBytes();
    const HeapMeter labelTable(transit.router.lsc.GetComponent());
    DispatchMeter meter(instance);
    meter.NameHandlers();

    Run run{};
    transit.SetUp(transit.shuffled);
    run.setUp = meter.TakeLong();
    run.holding = meter.Of([&] { transit.RunFor(kHoldTime); });
    run.hold = meter.TakeLong();
    run.up = transit.CountUp();
    run.allocated = Allocated(instance) - allocatedBefore;
    run.standby = ofStandby() - standbyBefore;
    run.resident = ResidentBytes() - residentBefore - labelTable.Bytes() - run.standby;

    transit.TearDown(transit.shuffled);
    transit.RunFor(1h); // neighbours and their paths are kept for a while
    run.tearDown = meter.TakeLong();
    run.history = FreeHistory(instance);
    run.left = Allocated(instance) - allocatedBefore;
    run.standbyLeft = ofStandby() - standbyBefore;
    if (const uint32_t remains = transit.CountRemains())
        Lab::onReport(std::to_string(remains) + " LSPs have outlived their PathTear");
    return run;
}

uint32_t MeasureHold(uint32_t lspCount)
{
    const Run first = Hold(lspCount);
    PrintFigure("up", first.up);
    PrintFigure("allocated_bytes_per_lsp", static_cast<double>(first.allocated) / lspCount);
    if (first.standby != 0) {
        PrintFigure("standby_bytes_per_lsp", static_cast<double>(first.standby) / lspCount);
        PrintFigure("standby_bytes_left", static_cast<double>(first.standbyLeft));
    }
    PrintFigure("resident_bytes_per_lsp", static_cast<double>(first.resident) / lspCount);
    PrintFigure("history_bytes", static_cast<double>(first.history));
    PrintFigure("bytes_left", static_cast<double>(first.left));
    PrintFigure("processor_percent_holding", 100 * first.holding / kHoldTime, 2);

    const Run second = Hold(lspCount);
    const struct {
        const char *name;
        DispatchMeter::Dispatches both;
    } phases[] = {{"longest_dispatch_us_setting_up", ShorterOfBoth(first.setUp, second.setUp)},
                  {"longest_dispatch_us_holding", ShorterOfBoth(first.hold, second.hold)},
                  {"longest_dispatch_us_tearing_down", ShorterOfBoth(first.tearDown, second.tearDown)}};
    Nanoseconds longest{};
    for (const auto &phase : phases) {
        longest = std::max(longest, Longest(phase.both));
        PrintFigure(phase.name, Longest(phase.both) / 1us);
        PrintHistogram(phase.both);
    }
    PrintFigure("longest_dispatch_us", longest / 1us);
    PrintFigure("longest_dispatch_us_with_accidents",
                std::max({Longest(first.setUp), Longest(first.hold), Longest(first.tearDown)}) / 1us);
    return lspCount - std::min(first.up, second.up);
}
