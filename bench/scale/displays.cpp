// What an operator's questions take of a router with N LSPs, while others come and go: the longest dispatch of each
// display. Every LSP that is there all the time has to be shown once, and no Hello may be lost.
#include <algorithm>
#include <iterator>
#include <map>
#include <string_view>
#include <vector>

#include "bench/scale/meter.h"
#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "include/rsvp_config_class.h"
#include "include/rsvp_object.h"

using namespace std::chrono_literals;

namespace
{
struct Question {
    const char *name;
    ConfigQuery query;
};

constexpr uint32_t kFew = 3;            // LSPs that go back upstream, to one neighbour
constexpr uint32_t kNeighbourOfFew = 0; // to which the router sends no other Path

std::vector<Question> Questions()
{
    const Bytes nobody = {'n', 'o', 'b', 'o', 'd', 'y'};
    const std::string_view nameOfOne = "tunnel0000000042";
    const Bytes somebody(nameOfOne.begin(), nameOfOne.end());
    const Lsp one = LspOf(42);
    const uint32_t peer = NeighbourAddress(kNeighbourOfFew);
    const uint32_t own = RouterAddress(kNeighbourOfFew);
    return {
        {"sessions", {RSVP_QUERY_SESSION}},
        {"sessions, all at once", {RSVP_QUERY_SESSION, {}, UINT32_MAX}},
        {"routes, all at once", {RSVP_QUERY_AR_HOP, {}, UINT32_MAX}},
        {"routes of a name that nobody has", {RSVP_QUERY_AR_HOP, {{16, nobody}}}},
        {"routes of a name that one LSP has", {RSVP_QUERY_AR_HOP, {{16, somebody}}}},
        {"route of one LSP",
         {RSVP_QUERY_AR_HOP, {{1, one.sender}, {2, one.tunnel}, {3, one.id}, {4, one.destination}}}},
        {"counts of LSPs", {RSVP_QUERY_LSP_STAT}},
        {"statistics", {RSVP_QUERY_STATISTICS}},
        {"statistics of an interface", {RSVP_QUERY_STATISTICS, {{3, 2}}}},
        {"tree statistics", {RSVP_QUERY_P2MP_STATISTICS}},
        {"interfaces", {RSVP_QUERY_INTERFACE}},
        {"neighbours", {RSVP_QUERY_TE_RSVP_NEIGHBOR}},
        {"unprotected LSPs, all at once", {RSVP_QUERY_LSP_ATTR, {{19, 2}}, UINT32_MAX}},
        {"bypasses of LSPs", {RSVP_QUERY_PSB_FOR_BYPASS_BIND_INFO, {}, UINT32_MAX}},
        {"LSPs, all at once", {RSVP_QUERY_LSP_INFO, {}, UINT32_MAX}},
        {"one LSP", {RSVP_QUERY_LSP_INFO, {{1, one.sender}, {2, one.destination}, {3, one.tunnel}, {4, one.id}}}},
        {"ways, all at once", {RSVP_QUERY_MPLS_LSP, {}, UINT32_MAX}},
        {"details, all at once", {RSVP_QUERY_PSB, {}, UINT32_MAX}},
        {"details of a name that nobody has", {RSVP_QUERY_PSB, {{18, nobody}}}},
        {"details of a name that one LSP has", {RSVP_QUERY_PSB, {{18, somebody}}}},
        {"details of one tunnel", {RSVP_QUERY_PSB, {{1, one.sender}, {2, one.tunnel}}}},
        {"protection of LSPs", {RSVP_QUERY_RSVP_FRR_BIND_INFO, {}, UINT32_MAX}},
        {"repairs", {RSVP_QUERY_FRR_STATISTICS}},
        {"trees, without one", {RSVP_QUERY_P2MP_LSP}},
        {"tunnels", {RSVP_QUERY_TUNNEL_INFO, {}, UINT32_MAX}},
        {"tunnels that are trees, without one", {RSVP_QUERY_TUNNEL_INFO, {{9, 1}}}},
        {"caches of a neighbour", {RSVP_QUERY_CACHE, {{21, peer}, {22, own}, {16, 3}}, UINT32_MAX}},
        {"caches of which a neighbour has three", {RSVP_QUERY_CACHE, {{21, peer}, {22, own}, {16, 1}}}},
        {"caches that a neighbour has none of", {RSVP_QUERY_CACHE, {{21, peer}, {22, own}, {16, 4}}}},
    };
}

struct Answer {
    uint32_t records;
    uint32_t batches;
    Nanoseconds inAll;
    DispatchMeter::Dispatches dispatches;
};
struct Run {
    std::vector<Answer> answers;
    uint32_t lost = 0; // sessions that were there all the time, and not shown once
    uint32_t lostHellos = 0;
};

using Times = std::map<Bytes, uint32_t>; // that a record was shown

Times Sessions(Transit &transit, const std::function<void()> &betweenBatches)
{
    constexpr uint32_t kQuietBatches = 20;
    Times times;
    ConfigClient client(transit.router.sim.config);
    ConfigResponse answer;
    Bytes position;
    for (uint32_t batch = 1; client.Next({RSVP_QUERY_SESSION, {}, UINT32_MAX}, position, &answer); batch++) {
        for (const ConfigRecord &record : answer.records)
            times[record.bytes]++;
        if (!answer.isMore)
            break;
        position = answer.option;
        if (batch % kQuietBatches == 0)
            betweenBatches();
    }
    return times;
}

void SendFewBack(Transit &transit, uint32_t firstNumber)
{
    constexpr size_t kSecondHop = 8 + 2; // of the route: the address behind type and length
    for (uint32_t number = firstNumber, sent = 0; sent < kFew; number++) {
        if (UpstreamOf(number) == kNeighbourOfFew)
            continue;
        HandMessage path = PathOf(number, Acknowledge::kPlease);
        for (HandMessage::Object &object : path.objects)
            if (object.classNum == RSVP_CLASS_ERO)
                StoreBe32(&object.body[kSecondHop], NeighbourAddress(kNeighbourOfFew));
        transit.Deliver({{UpstreamOf(number), path.Packet()}});
        sent++;
    }
    transit.RunFor(1s);
}

Run AskAll(uint32_t lspCount)
{
    Transit transit(lspCount + kFew + 1, {.hello = true});
    std::vector<uint32_t> numbers = transit.shuffled;
    std::erase_if(numbers, [lspCount](uint32_t number) { return number >= lspCount; });
    transit.SetUp(numbers);
    SendFewBack(transit, lspCount);
    transit.RunFor(10s); // until the Hellos with all neighbours are established
    DispatchMeter meter(transit.router.Master());
    meter.NameHandlers();
    Run run;
    for (const Question &question : Questions()) {
        meter.TakeLong();
        ShowResult shown;
        const Nanoseconds inAll =
            meter.Of([&] { shown = ConfigClient(transit.router.sim.config).Show(question.query); });
        run.answers.push_back({static_cast<uint32_t>(shown.records.size()), shown.batches, inAll, meter.TakeLong()});
        run.lost += shown.end != ShowEnd::Complete;
    }

    const Numbers movers = Numbers(numbers).first(std::min<size_t>(lspCount / 2, 100));
    transit.TearDown(movers);
    const Times staying = Sessions(transit, [] {});
    bool areThere = false;
    const Times shown = Sessions(transit, [&] {
        areThere ? transit.TearDown(movers) : transit.SetUp(movers);
        areThere = !areThere;
    });
    for (const auto &[session, once] : staying) {
        const auto found = shown.find(session);
        run.lost += found == shown.end() || found->second != once;
    }
    transit.RunFor(5s);
    run.lostHellos = transit.CountLostHellos();
    return run;
}
} // namespace

uint32_t MeasureDisplays(uint32_t lspCount)
{
    const Run first = AskAll(lspCount);
    const Run second = AskAll(lspCount);
    const std::vector<Question> questions = Questions();
    for (size_t i = 0; i < questions.size(); i++) {
        std::printf("%s: %u records in %u batches\n", questions[i].name, first.answers[i].records,
                    first.answers[i].batches);
        PrintHistogram(ShorterOfBoth(first.answers[i].dispatches, second.answers[i].dispatches));
        PrintFigure("  in all, ms", std::min(first.answers[i].inAll, second.answers[i].inAll) / 1ms);
        PrintFigure("  longest dispatch, us",
                    Longest(ShorterOfBoth(first.answers[i].dispatches, second.answers[i].dispatches)) / 1us);
    }
    PrintFigure("Hellos lost meanwhile", first.lostHellos + second.lostHellos);
    return first.lost + second.lost + first.lostHellos + second.lostHellos;
}
