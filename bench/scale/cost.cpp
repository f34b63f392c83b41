// What one message costs the router while it holds N LSPs. The LSPs are taken in shuffled order, so that each misses
// the processor's caches as it would in a router. Every round measures all four costs in turn; the figures are medians.
#include <algorithm>
#include <cstring>
#include <map>
#include <random>

#include "bench/scale/meter.h"
#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "include/rsvp_object.h"
#include "platform/number.h"

using namespace std::chrono_literals;

namespace
{
using Arrivals = std::vector<Transit::Arrival>;

// The least that anybody must do for an unchanged Path: copy it, verify the checksum, walk the objects, find the
// record in one tree and compare the body. The tree holds nothing but the keys, to keep it small.
class Floor
{
  public:
    explicit Floor(const std::vector<Arrivals> &bursts)
    {
        for (const Arrivals &burst : bursts) {
            for (const Transit::Arrival &path : burst) {
                const Parsed parsed = Parse(path.packet);
                places.emplace(parsed.key, bodies.size());
                bodies.insert(bodies.end(), parsed.body.begin(), parsed.body.end());
            }
        }
    }

    bool IsUnchanged(const Bytes &packet)
    {
        const Parsed parsed = Parse(packet);
        const auto place = places.find(parsed.key);
        return place != places.end() && !parsed.body.empty() &&
               std::memcmp(&bodies[place->second], parsed.body.data(), parsed.body.size()) == 0;
    }

  private:
    using Key = std::pair<uint64_t, uint32_t>; // the SESSION
    struct Parsed {
        Key key;
        ByteView body; // from the SESSION on; empty when the packet is damaged
    };

    Parsed Parse(const Bytes &packet)
    {
        const size_t end = packet.size();
        std::memcpy(copy, packet.data(), end);
        const size_t begin = copy[0] % 16 * size_t{4};
        Parsed parsed{};
        if (QOD_INET_Cksum(copy + begin, static_cast<uint32_t>(end - begin)) != 0)
            return {};
        for (size_t at = begin + RSVP_COMMON_HEAD, length = 0; at + 4 <= end; at += length) {
            length = LoadBe16(copy + at);
            if (length < 4 || length > end - at)
                return {};
            const uint8_t *body = copy + at + 4;
            if (copy[at + 2] == RSVP_CLASS_SESSION)
                parsed = {{uint64_t{LoadBe32(body)} << 32 | LoadBe32(body + 4), LoadBe32(body + 8)},
                          {copy + at, end - at}};
        }
        return parsed;
    }

    std::map<Key, size_t> places; // in 'bodies'
    Bytes bodies;
    uint8_t copy[1500];
};

struct Round { // nanoseconds for one
    double floor;
    double refresh;
    double identifier;
    double setup;
};

// What the router reads between two looks at its timers.
std::vector<Arrivals> InBursts(Arrivals arrivals)
{
    constexpr size_t kBurst = 120;
    std::vector<Arrivals> bursts((arrivals.size() + kBurst - 1) / kBurst);
    for (size_t i = 0; i < arrivals.size(); i++)
        bursts[i / kBurst].push_back(std::move(arrivals[i]));
    return bursts;
}

// Each repeats its MESSAGE_ID and asks for no Ack.
std::vector<Arrivals> Refreshes(Numbers numbers)
{
    Arrivals paths;
    for (uint32_t number : numbers)
        paths.push_back({UpstreamOf(number), PathOf(number, Acknowledge::kNo).Packet()});
    return InBursts(std::move(paths));
}

Nanoseconds TimeFloor(Floor &floor, const std::vector<Arrivals> &bursts)
{
    Nanoseconds total{};
    for (const Arrivals &stored : bursts) {
        const Arrivals burst = stored; // fresh in the cache, as they are in the router's pipe
        const Nanoseconds start = ProcessorTime();
        const bool isSound =
            std::ranges::all_of(burst, [&](const auto &path) { return floor.IsUnchanged(path.packet); });
        const Nanoseconds end = ProcessorTime();
        total += (end - start) - (ProcessorTime() - end); // without the reading of the clock
        if (!isSound)
            Lab::onReport("the floor does not know a Path");
    }
    return total;
}

} // namespace

uint32_t MeasureCost(uint32_t lspCount)
{
    constexpr uint32_t kRounds = 9;
    Transit transit(lspCount);
    DispatchMeter meter(transit.router.Master());
    const Nanoseconds firstSetUp = meter.Of([&] { transit.SetUp(transit.shuffled); });

    // In another order than they were set up in, which is the order of their records in memory.
    std::vector<uint32_t> order = transit.shuffled;
    Floor floor(Refreshes(order));
    std::shuffle(order.begin(), order.end(), std::mt19937(2));
    const std::vector<Arrivals> refreshes = Refreshes(order);
    const std::vector<Arrivals> summaries = InBursts(transit.Srefreshes(order));
    const auto timeRouter = [&](const std::vector<Arrivals> &bursts) {
        return meter.Of([&] { std::ranges::for_each(bursts, [&](const Arrivals &burst) { transit.Deliver(burst); }); });
    };

    std::vector<Round> rounds(kRounds);
    for (size_t i = 0; i < kRounds; i++) {
        rounds[i].floor = TimeFloor(floor, refreshes).count() / lspCount;
        rounds[i].refresh = timeRouter(refreshes).count() / lspCount;
        rounds[i].identifier = timeRouter(summaries).count() / (2 * lspCount);
        const Numbers some = Numbers(order).subspan(i * lspCount / kRounds, std::max(lspCount / kRounds, 1u));
        transit.TearDown(some);
        transit.RunFor(7s); // the router repeats the Resv of each new LSP after 2 and 6 seconds: not in the next round
        rounds[i].setup = meter.Of([&] { transit.SetUp(some); }).count() / static_cast<double>(some.size());
    }

    PrintFigure("floor_ns", Median(rounds, &Round::floor));
    PrintFigure("refresh_ns", Median(rounds, &Round::refresh));
    PrintFigure("srefresh_ns", Median(rounds, &Round::identifier));
    PrintFigure("setup_ns", Median(rounds, &Round::setup));
    PrintFigure("refresh_over_floor", Median(rounds, [](const Round &r) { return r.refresh / r.floor; }), 2);
    PrintFigure("srefresh_over_refresh", Median(rounds, [](const Round &r) { return r.identifier / r.refresh; }), 2);
    PrintFigure("setup_over_refresh", Median(rounds, [](const Round &r) { return r.setup / r.refresh; }), 1);
    PrintFigure("setups_per_second", lspCount * (std::chrono::seconds(1) / firstSetUp));
    return lspCount - transit.CountUp();
}
