// Whether the neighbours of a transit router notice that its standby has taken over. The master's board is lost while N
// LSPs are up, with neighbours that speak summary refresh and with ones that don't, on a quiet processor and on a busy
// one; one packet in a thousand is lost. Very many LSPs need summary refresh, and links that lose nothing.
//
// As in "hold", the first of these is measured in several equal runs, and each dispatch counts with its shortest time.
#include "bench/scale/meter.h"
#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "include/rsvp_local.h"
#include "platform/job.h"

using namespace std::chrono_literals;

static uint32_t SecondsUntil(Transit &transit, const std::function<bool()> &isReached)
{
    constexpr uint32_t kMost = 600;
    uint32_t seconds = 0;
    for (; seconds < kMost && !isReached(); seconds++)
        transit.lab.RunFor(1s);
    return seconds;
}

static void Load(Component &instance, uint32_t level)
{
    const Component::Scope scope(instance);
    ZIB_JOB_SetCpuOverloadState(instance.Local()->frame.jobLib, level);
}

struct Conditions {
    bool srefresh;
    uint32_t load;
    double loss; // of packets
};

struct Run {
    uint32_t lost;
    DispatchMeter::Dispatches dispatches; // of the new master, until its clean-up is over
};

static Run TakeOver(uint32_t lspCount, const Conditions &conditions)
{
    PrintFigure("summary_refresh", conditions.srefresh);
    PrintFigure("load_level", conditions.load);
    Transit transit(lspCount, {.hasStandby = true, .srefresh = conditions.srefresh});
    Supervisor &supervisor = transit.router.sim.supervisor;
    const uint32_t pid = transit.router.first.Pid();
    transit.SetUp(transit.shuffled);
    transit.RunFor(100s);
    PrintFigure("up_before", transit.CountUp());
    PrintFigure("seconds_until_protected", SecondsUntil(transit, [&] { return supervisor.IsProtected(pid); }));

    DispatchMeter meter(*transit.router.standby);
    meter.NameHandlers();
    transit.LosePackets(conditions.loss);
    transit.ExpectNewMaster();
    supervisor.FailMaster(pid);
    transit.lab.RunFor(100ms);
    Load(transit.router.Master(), conditions.load);
    const Nanoseconds spent = meter.Of([&] { transit.RunFor(60s); });
    PrintFigure("processor_seconds_of_the_first_minute", spent / 1s, 1);
    PrintFigure("unrefreshed_after_a_minute", transit.CountUnrefreshed());
    PrintFigure("seconds_until_all_are_refreshed",
                60 + SecondsUntil(transit, [&] { return transit.CountUnrefreshed() == 0; }));

    supervisor.RestartSlave(pid);
    PrintFigure("seconds_until_the_new_standby_is_protected",
                SecondsUntil(transit, [&] { return supervisor.IsProtected(pid); }));
    transit.RunFor(900s); // the clean-up is over
    PrintFigure("errors", transit.errors);
    PrintFigure("up_after", transit.CountUp());
    const DispatchMeter::Dispatches dispatches = meter.TakeLong();
    PrintFigure("longest_dispatch_us_with_accidents", Longest(dispatches) / 1us);
    return {lspCount - transit.CountUp(), dispatches};
}

uint32_t MeasureTakeover(uint32_t lspCount)
{
    constexpr uint32_t kMany = 300'000;
    constexpr int kEqualRuns = 3;
    constexpr double kLoss = 0.001;
    const bool isHuge = lspCount > kMany;
    Run run = TakeOver(lspCount, {.srefresh = true, .loss = isHuge ? 0 : kLoss});
    uint32_t lost = run.lost;
    for (int i = 1; i < kEqualRuns && !isHuge; i++) {
        const Run again = TakeOver(lspCount, {true, 0, kLoss});
        run.dispatches = ShorterOfBoth(run.dispatches, again.dispatches);
        lost += again.lost;
    }
    PrintFigure("longest_dispatch_us", Longest(run.dispatches) / 1us);
    PrintHistogram(run.dispatches);
    if (isHuge)
        return lost;
    for (const Conditions &other : {Conditions{true, 4, kLoss}, {false, 0, kLoss}, {false, 4, kLoss}})
        lost += TakeOver(lspCount, other).lost;
    return lost;
}
