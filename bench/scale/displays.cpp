// What an operator's questions take of a router with N LSPs, while others come and go: the longest dispatch of each
// display. Every LSP that is there all the time has to be shown once, and no Hello may be lost.
#include <algorithm>
#include <iterator>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

#include "bench/scale/meter.h"
#include "bench/scale/modes.h"
#include "bench/scale/transit.h"
#include "include/rsvp_config_class.h"
#include "include/rsvp_object.h"
#include "platform/sim/memory.h"

using namespace std::chrono_literals;

namespace
{
// The query carries its type, the fields to filter by as pairs of number and value, and the size
// of a batch, which MeasureBadDay overwrites.
struct Question {
    const char *name;
    ConfigQuery query;
};

constexpr uint32_t kRecords = 0x0F510001; // byte for byte, by the generic debug library
constexpr uint32_t kFew = 3;              // LSPs that go back upstream, to one neighbour
constexpr uint32_t kNeighbourOfFew = 0;   // to which the router sends no other Path

// Built anew by each call but always in the same order, so that MeasureDisplays can match the
// answers of a run to the questions by index.
std::vector<Question> Questions()
{
    const Bytes nobody = {'n', 'o', 'b', 'o', 'd', 'y'};
    // The same LSP as 'one' below, so that questions by name and by key look for the same thing.
    // LSP 42 has to be set up for them to find it.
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
        {"last errors", {RSVP_QUERY_LAST_ERR}},
        {"errors and tears", {RSVP_QUERY_RSVP_MSG, {{4, 0}, {6, 1}}}},
        {"refused packets", {RSVP_QUERY_ERR_PKT}},
        {"health errors", {RSVP_QUERY_TE_HEALTH_INFO, {{1, 33}}}},
        {"black box", {RSVP_QUERY_RSVP_BLACK_BOX_INFO, {{1, 1}}}},
        {"components", {RSVP_QUERY_TE_COMM_INFO, {{1, 1}}}},
        {"inspection of the instance", {RSVP_QUERY_INSPECT_INFO, {{1, 1}}}},
        {"inspection of neighbours", {RSVP_QUERY_INSPECT_INFO, {{1, 4}}, 1000}},
        {"inspection of jobs", {RSVP_QUERY_INSPECT_INFO, {{1, 6}}, 1000}},
        {"inspection of one LSP",
         {RSVP_QUERY_INSPECT_INFO, {{1, 7}, {2, one.sender}, {3, one.destination}, {4, one.tunnel}, {5, one.id}}}},
        {"records of sessions", {kRecords, {{1, 1}}}},
        {"record of one LSP",
         {kRecords, {{1, 2}, {2, one.destination}, {3, one.tunnel}, {4, one.sender}, {5, one.id}}}},
        {"records of neighbours", {kRecords, {{1, 5}}}},
    };
}

// The records are counted, not kept. 'afterEach' batch.
struct Shown {
    // 'isComplete' stays false if a request failed or the display stopped advancing; the batches
    // before that are still counted.
    uint32_t records = 0;
    uint32_t batches = 0;
    bool isComplete = false;
};
Shown Show(Transit &transit, const ConfigQuery &query, uint32_t mostBatches,
           const std::function<void()> &afterEach = {})
{
    ConfigClient client(transit.router.sim.config);
    Shown shown;
    // 'isMore' starts as true to enter the loop, and the empty option serves as the position of
    // the first request.
    ConfigResponse answer{.isMore = true};
    while (answer.isMore && shown.batches < mostBatches) {
        // Moves the position out and empties the answer in one step, so that no records of the
        // last batch are left to be counted again.
        const Bytes position = std::exchange(answer, {}).option;
        // An answer that promises more but repeats the position it was asked from would be
        // requested for ever, so it counts as a failure.
        if (!client.Next(query, position, &answer) || (answer.isMore && answer.option == position))
            return shown;
        shown.records += static_cast<uint32_t>(answer.records.size());
        shown.batches++;
        if (afterEach)
            afterEach();
    }
    // Reaching 'mostBatches' counts as complete too: with a limit of 2,000, a display of 5,000
    // batches ends here after 2,000.
    shown.isComplete = true;
    return shown;
}

struct Answer {
    Shown shown;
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
    // The key is the whole record, so a session whose shown contents change between two listings
    // counts as a different one.
    Times times;
    ConfigClient client(transit.router.sim.config);
    ConfigResponse answer;
    Bytes position;
    // If a request fails, the sessions collected so far are returned. In the second listing of
    // AskAll the rest then show up as lost.
    for (uint32_t batch = 1; client.Next({RSVP_QUERY_SESSION, {}, UINT32_MAX}, position, &answer); batch++) {
        for (const ConfigRecord &record : answer.records)
            times[record.bytes]++;
        if (!answer.isMore)
            break;
        position = answer.option;
        // Called after batches 20, 40 and so on, but not after the last one, where the loop has
        // already ended.
        if (batch % kQuietBatches == 0)
            betweenBatches();
    }
    return times;
}

void SendFewBack(Transit &transit, uint32_t firstNumber)
{
    constexpr size_t kSecondHop = 8 + 2; // of the route: the address behind type and length
    for (uint32_t number = firstNumber, sent = 0; sent < kFew; number++) {
        // An LSP that comes from this neighbour anyway would be sent straight back to its sender,
        // so its number is passed over without counting as sent.
        if (UpstreamOf(number) == kNeighbourOfFew)
            continue;
        HandMessage path = PathOf(number, Acknowledge::kPlease);
        // The first hop of the route takes bytes 0 to 7 and the second has its type and length in
        // 8 and 9, so the address replaced is in bytes 10 to 13.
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
    constexpr uint32_t kMostBatches = 2000; // those that follow are like them
    // The numbers from lspCount on are kept for SendFewBack: three to send and one that it may
    // skip. With 1,000 LSPs these are 1000 to 1003.
    Transit transit(lspCount + kFew + 1, {.hello = true});
    std::vector<uint32_t> numbers = transit.shuffled;
    // Leaves out the reserved numbers, which must not be set up in the ordinary way first.
    std::erase_if(numbers, [lspCount](uint32_t number) { return number >= lspCount; });
    transit.SetUp(numbers);
    SendFewBack(transit, lspCount);
    transit.RunFor(10s); // until the Hellos with all neighbours are established
    DispatchMeter meter(transit.router.Master());
    meter.NameHandlers();
    Run run;
    for (const Question &question : Questions()) {
        // The result is dropped on purpose: long dispatches from before this question must not be
        // charged to it.
        meter.TakeLong();
        Shown shown;
        const Nanoseconds inAll = meter.Of([&] { shown = Show(transit, question.query, kMostBatches); });
        run.answers.push_back({shown, inAll, meter.TakeLong()});
        run.lost += !shown.isComplete;
    }

    // At most 100, and never more than half, so that some LSPs stay: of 50 LSPs 25 move, of
    // 100,000 only 100.
    const Numbers movers = Numbers(numbers).first(std::min<size_t>(lspCount / 2, 100));
    // The movers are gone before the first listing, so 'staying' holds only sessions that are
    // there all the time. Movers that turn up in the second listing are not looked at.
    transit.TearDown(movers);
    const Times staying = Sessions(transit, [] {});
    bool areThere = false;
    const Times shown = Sessions(transit, [&] {
        // The movers are absent at first, so the first call sets them up, the next tears them
        // down, and so on.
        areThere ? transit.TearDown(movers) : transit.SetUp(movers);
        areThere = !areThere;
    });
    for (const auto &[session, once] : staying) {
        const auto found = shown.find(session);
        // The count has to match exactly, so a session shown twice instead of once is an error
        // just like one left out.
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
    // Run holds only results, so the first lab is gone before the second is built.
    const Run second = AskAll(lspCount);
    const std::vector<Question> questions = Questions();
    for (size_t i = 0; i < questions.size(); i++) {
        std::printf("%s: %u records in %u batches\n", questions[i].name, first.answers[i].shown.records,
                    first.answers[i].shown.batches);
        // Dispatches and total times are the shorter of both runs, while the counts printed above
        // come from the first alone.
        PrintHistogram(ShorterOfBoth(first.answers[i].dispatches, second.answers[i].dispatches));
        PrintFigure("  in all, ms", std::min(first.answers[i].inAll, second.answers[i].inAll) / 1ms);
        PrintFigure("  longest dispatch, us",
                    Longest(ShorterOfBoth(first.answers[i].dispatches, second.answers[i].dispatches)) / 1us);
    }
    PrintFigure("Hellos lost meanwhile", first.lostHellos + second.lostHellos);
    return first.lost + second.lost + first.lostHellos + second.lostHellos;
}

// While a link dies with the LSPs on it and 1,000 bad packets a second arrive, every display is asked in batches of one
// record. Each has to end, and the instance may not grow.
uint32_t MeasureBadDay(uint32_t lspCount)
{
    constexpr uint32_t kDyingNeighbour = 9;
    // The top bit is clear, for which RSVP has a receiver refuse the whole message. A class with
    // that bit set would be ignored and the Path accepted.
    constexpr uint32_t kUnknownClass = 0x64;
    constexpr auto kSettled = 60s;
    Transit transit(lspCount);
    transit.SetUp(transit.shuffled);
    Component &instance = transit.router.Master();
    DispatchMeter meter(instance);
    meter.NameHandlers();
    HandMessage bad = PathOf(0, Acknowledge::kNo);
    bad.Append(kUnknownClass, 1, Fields().U32(0));
    // Called once per batch: one bad packet, then one millisecond, which gives the 1,000 a second.
    // Simulated time thus advances with the number of batches.
    const auto live = [&] {
        transit.Deliver({{UpstreamOf(0), bad.Packet()}});
        transit.lab.RunFor(1ms);
    };
    transit.LinkTo(kDyingNeighbour).Down();

    const Loop::Time begin = transit.lab.world.loop.Now();
    std::vector<double> allocated; // MB, once the dead LSPs have gone
    uint32_t lost = 0;
    for (Question &question : Questions()) {
        question.query.batch = 1;
        // Without a limit on the batches, the display has to come to its end by itself.
        const Shown shown = Show(transit, question.query, UINT32_MAX, [&] {
            live();
            // Samples begin only after 60 simulated seconds, so that memory still held for the
            // dead LSPs does not count. At a millisecond per batch that takes about 60,000 batches
            // over all displays together.
            if (transit.lab.world.loop.Now() - begin >= kSettled)
                allocated.push_back(static_cast<double>(AllocatedBytes(instance.Cid())) / 1e6);
        });
        std::printf("%s: %u records in %u batches\n", question.name, shown.records, shown.batches);
        lost += !shown.isComplete;
    }
    const DispatchMeter::Dispatches dispatches = meter.TakeLong();
    PrintHistogram(dispatches);
    PrintFigure("longest dispatch, us", Longest(dispatches) / 1us);
    // A small router may finish every display before the first sample, and minmax must not be
    // given an empty range.
    if (!allocated.empty()) {
        const auto [least, most] = std::ranges::minmax(allocated);
        PrintFigure("least allocated, MB", least, 2);
        PrintFigure("most allocated, MB", most, 2);
    }
    // Only displays that did not complete are returned as errors. Growth has to be read from the
    // two figures for memory.
    return lost;
}
