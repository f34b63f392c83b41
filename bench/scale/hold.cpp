// Sets up N LSPs, keeps them for ten refresh periods and tears them down. The periods are placed so that a sample of
// the KPIs and the half-hourly statistics lines fall into them.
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

uint32_t MeasureHold(uint32_t lspCount)
{
    Transit transit(lspCount);
    Component &instance = transit.router.Master();
    transit.RunFor(25min);
    FreeHistory(instance);
    const int64_t allocatedBefore = Allocated(instance);
    const int64_t residentBefore = ResidentBytes();
    const HeapMeter labelTable(transit.router.lsc.GetComponent());
    DispatchMeter meter(instance);
    double longest = 0;
    const auto printLongest = [&](const char *name) {
        const double microseconds = meter.TakeLongest() / 1us;
        longest = std::max(longest, microseconds);
        PrintFigure(name, microseconds);
    };

    const Loop::Time begin = transit.lab.world.loop.Now();
    transit.SetUp(transit.shuffled);
    PrintFigure("setup_simulated_ms", static_cast<double>((transit.lab.world.loop.Now() - begin) / 1ms));
    printLongest("longest_dispatch_us_setup");
    const Nanoseconds holding = meter.Of([&] { transit.RunFor(10s * kRefreshSeconds); });
    printLongest("longest_dispatch_us_hold");
    PrintFigure("processor_percent_hold", 100 * holding / (10s * kRefreshSeconds), 2);
    const uint32_t up = transit.CountUp();
    PrintFigure("up", up);
    PrintFigure("allocated_bytes_per_lsp", static_cast<double>(Allocated(instance) - allocatedBefore) / lspCount);
    PrintFigure("resident_bytes_per_lsp",
                static_cast<double>(ResidentBytes() - residentBefore - labelTable.Bytes()) / lspCount);

    transit.TearDown(transit.shuffled);
    transit.RunFor(1h); // neighbours and their paths are kept for a while
    printLongest("longest_dispatch_us_teardown");
    PrintFigure("longest_dispatch_us", longest);
    PrintFigure("history_bytes", static_cast<double>(FreeHistory(instance)));
    PrintFigure("bytes_left", static_cast<double>(Allocated(instance) - allocatedBefore));
    if (const uint32_t remains = transit.CountRemains())
        Lab::onReport(std::to_string(remains) + " LSPs have outlived their PathTear");
    return lspCount - up;
}
