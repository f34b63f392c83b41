// The time that a PLR needs to move N LSPs onto their bypass tunnel (RFC 4090). All five routers are real here, so that
// a real MP has to keep the LSPs afterwards; only B is timed. It has no standby, and its debugging is off.
//
//           .- E -.
//     A -- B ----- C -- D
#include <algorithm>

#include "bench/scale/meter.h"
#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "lab/configure.h"

using namespace std::chrono_literals;

namespace
{
class ProtectedNetwork
{
  public:
    explicit ProtectedNetwork(uint32_t lspCount)
    {
        lab.world.log.mostRecords = 1; // each is still formatted
        ConfigureAll(lab, GlobalConfig{.srefresh = true});
        plr.tem.bypasses.Create({.to = "C", .via = "E", .protects = "C"});
        lab.RunFor(100s);
        lsps = lab["A"].tem.CreateMany(Protected({.to = "D", .via = "B-C", .name = "sixteen-letters!"}), lspCount);
        lab.RunUntil([&] { return plr.lsc.Count(LabelController::kFastReroute) >= lspCount; }, 10min);
        lab.RunFor(10s);
    }

    // From the loss of the link until the label controller has the last request. All that B does meanwhile counts.
    Nanoseconds Switch()
    {
        const size_t wanted = plr.lsc.Count(LabelController::kFastReroute) + lsps.size();
        DispatchMeter meter(plr.Master());
        return meter.Of([&] {
            lab.Between("B", "C").Down();
            if (!lab.RunUntil([&] { return plr.lsc.Count(LabelController::kFastReroute) >= wanted; }, 10s))
                Lab::onReport("not every LSP was switched");
        });
    }

    uint32_t CountLostAfter(Loop::Time time)
    {
        lab.RunFor(time);
        return static_cast<uint32_t>(
            std::ranges::count_if(lsps, [this](const Lsp &lsp) { return !lab.Forwards(lsp); }));
    }

  private:
    Lab lab{"A-B-C-D B-E-C", {.isRecorded = false}};
    LabRouter &plr = lab["B"];
    std::vector<Lsp> lsps;
};

struct Round { // nanoseconds for one LSP
    double few;
    double many;
};
} // namespace

uint32_t MeasureSwitch(uint32_t lspCount)
{
    constexpr uint32_t kRounds = 5;
    constexpr uint32_t kFew = 100;
    std::vector<Round> rounds(kRounds);
    uint32_t lost = 0;
    for (uint32_t i = 0; i < kRounds; i++) {
        ShowProgress("rounds", i, kRounds);
        rounds[i].few = ProtectedNetwork(kFew).Switch().count() / kFew;
        ProtectedNetwork network(lspCount);
        rounds[i].many = network.Switch().count() / lspCount;
        if (i == kRounds - 1)
            lost = network.CountLostAfter(10min);
    }
    PrintFigure("switch_ms", Nanoseconds(Median(rounds, &Round::many)) * lspCount / 1ms, 1);
    PrintFigure("switch_growth", Median(rounds, [](const Round &r) { return r.many / r.few; }), 2);
    return lost;
}
