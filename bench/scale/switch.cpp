// The time that a PLR needs to move N LSPs onto their bypass tunnel (RFC 4090). All five routers are real here, so that
// a real MP has to keep the LSPs afterwards; only B is timed. Its debugging is off.
//
//           .- E -.
//     A -- B ----- C -- D
//
// Once more with two instances in B and in C, of which one has the link to E alone.
#include <algorithm>
#include <array>

#include "bench/scale/meter.h"
#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "include/rsvp_object.h"
#include "lab/configure.h"
#include "lab/packet_text.h"

using namespace std::chrono_literals;

namespace
{
struct Repair {       // nanoseconds for one LSP, from the loss of the link
    double switched;  // until the label controller has the last request
    double signalled; // until the last Path has left over the bypass and the last PathErr upstream as well
};

class ProtectedNetwork
{
  public:
    ProtectedNetwork(uint32_t lspCount, const std::vector<std::string> &instances)
        : lab("A-B-C-D B-E-C", {.hasStandby = hasStandby, .instances = instances, .isRecorded = false})
    {
        lab.world.log.mostRecords = 1; // each is still formatted
        ConfigureAll(lab, GlobalConfig{.srefresh = true});
        plr.tem.bypasses.Create({.to = "C", .via = "E", .protects = "C"});
        lab.RunFor(100s);
        lsps = lab["A"].tem.CreateMany(Protected({.to = "D", .via = "B-C", .name = "sixteen-letters!"}), lspCount);
        lab.RunUntil([&] { return plr.lsc.Count(LabelController::kFastReroute) >= lspCount; }, 10min);
        lab.RunFor(10s);
        lab.world.network.Tap([this](const PacketEvent &event) {
            if (event.from.node == &plr.sim.node)
                sent[MessageType(event.bytes)]++;
        });
    }

    // All that B does meanwhile counts.
    Repair Switch()
    {
        const size_t wanted = plr.lsc.Count(LabelController::kFastReroute) + lsps.size();
        sent = {};
        const auto reach = [&](const std::function<bool()> &isReached) {
            if (!lab.RunUntil(isReached, 10s))
                Lab::onReport("not every LSP was switched");
        };
        const Nanoseconds switched = Spent([&] {
            lab.Between("B", "C").Down();
            reach([&] { return plr.lsc.Count(LabelController::kFastReroute) >= wanted; });
        });
        const Nanoseconds signalled =
            Spent([&] { reach([&] { return std::min(sent[RSVP_MSG_PATH], sent[RSVP_MSG_PATHERR]) >= lsps.size(); }); });
        const auto count = static_cast<double>(lsps.size());
        return {switched.count() / count, (switched + signalled).count() / count};
    }

    uint32_t CountLostAfter(Loop::Time time)
    {
        lab.RunFor(time);
        return static_cast<uint32_t>(
            std::ranges::count_if(lsps, [this](const Lsp &lsp) { return !lab.Forwards(lsp); }));
    }

  private:
    // By this instance of B and all behind it.
    Nanoseconds Spent(const std::function<void()> &work, size_t instance = 0)
    {
        if (instance == plr.instances.size()) {
            work();
            return {};
        }
        Nanoseconds others{};
        DispatchMeter meter(plr.instances[instance].Master());
        const Nanoseconds own = meter.Of([&] { others = Spent(work, instance + 1); });
        return own + others;
    }

    Lab lab;
    LabRouter &plr = lab["B"];
    std::vector<Lsp> lsps;
    std::array<size_t, 256> sent{}; // by B, of each message type
};

struct Round {
    Repair few;
    Repair many;
    Repair split;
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
        const auto measure = [&](uint32_t count, const std::vector<std::string> &instances) {
            ProtectedNetwork network(count, instances);
            const Repair repair = network.Switch();
            if (i == kRounds - 1)
                lost += network.CountLostAfter(10min);
            return repair;
        };
        rounds[i] = {measure(kFew, {}), measure(lspCount, {}), measure(lspCount, {"B: E", "C: E"})};
    }
    const auto milliseconds = [&](double Repair::*part) {
        return Nanoseconds(Median(rounds, [&](const Round &r) { return r.many.*part; })) * lspCount / 1ms;
    };
    PrintFigure("switch_ms", milliseconds(&Repair::switched), 1);
    PrintFigure("switch_growth", Median(rounds, [](const Round &r) { return r.many.switched / r.few.switched; }), 2);
    PrintFigure("signalled_ms", milliseconds(&Repair::signalled), 1);
    PrintFigure("split_growth", Median(rounds, [](const Round &r) { return r.split.switched / r.many.switched; }), 2);
    PrintFigure("split_signalled_growth",
                Median(rounds, [](const Round &r) { return r.split.signalled / r.many.signalled; }), 2);
    return lost;
}
