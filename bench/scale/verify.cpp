// An hour in which a transit router verifies all that it holds every minute: its own state, and with a standby that
// one's copy. Meanwhile one LSP in a hundred is replaced in each minute. No neighbour may notice. Then the same for a
// tree.
#include <algorithm>

#include "bench/scale/meter.h"
#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "bench/scale/tree.h"
#include "lab/configure.h"

using namespace std::chrono_literals;

static constexpr int kMinutes = 60;

static void VerifyEveryMinute(LabRouter &router)
{
    Configure(router, VerifySwitchConfig{.peer = VerifySwitchConfig::kOtherInstances});
    Configure(router, VerifyPeriodConfig{.seconds = 60});
}

static uint32_t VerifyLsps(uint32_t lspCount)
{
    Transit transit(lspCount);
    transit.SetUp(transit.shuffled);
    transit.RunFor(100s);
    VerifyEveryMinute(transit.router);
    const size_t share = std::max<size_t>(lspCount / 100, 1);
    const uint32_t repeatsBefore = transit.repeats;
    DispatchMeter meter(transit.router.Master());
    meter.NameHandlers();
    const Nanoseconds spent = meter.Of([&] {
        for (size_t minute = 0; minute < kMinutes; minute++) {
            const Numbers replaced = Numbers(transit.shuffled).subspan(minute % (lspCount / share) * share, share);
            transit.TearDown(replaced);
            transit.SetUp(replaced);
            transit.RunFor(58s);
        }
    });
    PrintFigure("processor_ms_a_minute", spent / 1ms / kMinutes);
    PrintFigure("unchanged_states_in_full", transit.repeats - repeatsBefore);
    PrintFigure("errors", transit.errors);
    const DispatchMeter::Dispatches dispatches = meter.TakeLong();
    PrintFigure("longest_dispatch_us", Longest(dispatches) / 1us);
    PrintHistogram(dispatches);
    return lspCount - transit.CountUp();
}

static uint32_t VerifyTree(uint32_t leafCount)
{
    TreeNetwork network(leafCount);
    VerifyEveryMinute(network.lab["B"]);
    TunnelManager &tem = network.lab["A"].tem;
    const size_t wanted = tem.LeavesUp(network.tree);
    const std::vector<LeafSpec> replaced(network.leaves.begin(), network.leaves.begin() + (leafCount + 99) / 100);
    size_t lost = leafCount + 1 - wanted;
    for (int minute = 0; minute < kMinutes; minute++) {
        for (const LeafSpec &leaf : replaced)
            tem.Prune(network.tree, leaf.to);
        network.lab.RunFor(1s);
        network.Graft(replaced);
        network.lab.RunFor(58s);
        lost += wanted - tem.LeavesUp(network.tree);
    }
    PrintFigure("leaves_lost", static_cast<double>(lost));
    return static_cast<uint32_t>(lost);
}

uint32_t MeasureVerify(uint32_t lspCount)
{
    const uint32_t lost = VerifyLsps(lspCount); // two labs at a time would share their identifiers
    return lost + VerifyTree(std::min(lspCount, 1000u));
}
