// What holds a transit router up while it has N LSPs: one event after the other strikes it, and the longest dispatch
// until it has settled is told for each, with the handlers that took it. Then one link of eight ends its LSPs, and
// neither the others nor the Hellos of their neighbours may notice.
#include <algorithm>
#include <iterator>
#include <vector>

#include "bench/scale/meter.h"
#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "lab/configure.h"

using namespace std::chrono_literals;

namespace
{
// Reconfigure starts from these settings each time, so an event that changes one field also puts
// back what the event before it changed.
constexpr GlobalConfig kGlobal{.srefresh = true, .refreshSeconds = kRefreshSeconds};

// The change works on a copy of kGlobal. "reliable delivery comes" therefore runs with the refresh
// period back at 30 s, and "summary refresh comes" needs no change at all: applying kGlobal turns
// srefresh on again.
template <class Change> void Reconfigure(Transit &transit, Change change)
{
    GlobalConfig config = kGlobal;
    change(config);
    Configure(transit.router, config);
}

// What make causes later than settles is counted for the next event.
struct Event {
    const char *name;
    void (*make)(Transit &transit);
    std::chrono::seconds settles;
};
// One router goes through all of these in turn, so the order matters: BFD must come before it can
// fail, and the master is stopped last. Neighbours 0 and 1 are upstream, 8, 9 and 10 downstream;
// each failure takes another one, so that none strikes a link that is already lost.
const Event kEvents[] = {
    {"nothing", [](Transit &) {}, 60s},
    {"label controller restarts", [](Transit &t) { t.router.lsc.Restart(); }, 60s},
    {"tunnel manager restarts", [](Transit &t) { t.router.tem.Restart(); }, 60s},
    {"route manager restarts", [](Transit &t) { t.router.rm.Restart(); }, 60s},
    {"path computation restarts", [](Transit &t) { t.router.cspf.Restart(); }, 60s},
    {"refresh period changes", [](Transit &t) { Reconfigure(t, [](auto &c) { c.refreshSeconds = 20; }); }, 60s},
    {"reliable delivery comes", [](Transit &t) { Reconfigure(t, [](auto &c) { c.reliable = true; }); }, 60s},
    {"summary refresh goes", [](Transit &t) { Reconfigure(t, [](auto &c) { c.srefresh = false; }); }, 60s},
    {"summary refresh comes", [](Transit &t) { Reconfigure(t, [](auto &) {}); }, 120s},
    {"BFD comes", [](Transit &t) { Reconfigure(t, [](auto &c) { c.bfd = true; }); }, 60s},
    {"BFD fails upstream", [](Transit &t) { t.router.bfd.Fail(NeighbourAddress(0)); }, 60s},
    {"BFD fails downstream", [](Transit &t) { t.router.bfd.Fail(NeighbourAddress(8)); }, 60s},
    {"interface goes down upstream", [](Transit &t) { t.LinkTo(1).Down(); }, 60s},
    {"interface goes down downstream", [](Transit &t) { t.LinkTo(9).Down(); }, 60s},
    {"neighbour falls silent", [](Transit &t) { t.LinkTo(10).Loss(1); }, 300s},
    {"LSR-ID changes", [](Transit &t) { Configure(t.router, IdentityConfig{.lsrId = 0x09090909}); }, 120s},
    {"new LSPs come", [](Transit &t) { t.SetUp(t.shuffled); }, 10s},
    {"work ends", [](Transit &t) { t.router.sim.supervisor.Stop(t.router.Master()); }, 60s},
};

// The result has one entry for each event, in the order of kEvents.
std::vector<DispatchMeter::Dispatches> Strike(uint32_t lspCount)
{
    Transit transit(lspCount);
    DispatchMeter meter(transit.router.Master());
    meter.NameHandlers();
    transit.SetUp(transit.shuffled);
    // Thrown away, or the dispatches of the set-up would count for the first event.
    meter.TakeLong();
    std::vector<DispatchMeter::Dispatches> dispatches;
    for (const Event &event : kEvents) {
        event.make(transit);
        transit.RunFor(event.settles);
        dispatches.push_back(meter.TakeLong());
    }
    return dispatches;
}

// Returns how many LSPs are down although they leave by another link. Of the numbers 0 to 999, the
// blocks 0 to 63 and 512 to 575 leave by neighbour 8: 128 end, and 872 must still be up.
uint32_t CountDisturbed(uint32_t lspCount)
{
    constexpr uint32_t kLost = 8; // the first neighbour downstream
    Transit transit(lspCount, {.hello = true});
    transit.SetUp(transit.shuffled);
    transit.RunFor(100s);
    transit.LinkTo(kLost).Down();
    transit.RunFor(300s);
    const auto ended = static_cast<uint32_t>(
        std::ranges::count_if(transit.shuffled, [](uint32_t number) { return DownstreamOf(number) == kLost; }));
    PrintFigure("LSPs that end with a link", ended);
    PrintFigure("others that notice", lspCount - ended - transit.CountUp());
    PrintFigure("Hellos lost meanwhile", transit.CountLostHellos() - std::min(ended, 1u)); // but for that neighbour
    return lspCount - ended - transit.CountUp();
}
} // namespace

// Both runs strike a new router, so entry i of each belongs to the same event. CountDisturbed
// builds a third one, because the events leave theirs without its master.
uint32_t MeasureEvents(uint32_t lspCount)
{
    const std::vector<DispatchMeter::Dispatches> first = Strike(lspCount);
    const std::vector<DispatchMeter::Dispatches> second = Strike(lspCount);
    for (size_t i = 0; i < std::size(kEvents); i++) {
        const DispatchMeter::Dispatches both = ShorterOfBoth(first[i], second[i]);
        PrintFigure(kEvents[i].name, Longest(both) / 1us);
        PrintHistogram(both);
    }
    return CountDisturbed(lspCount);
}
