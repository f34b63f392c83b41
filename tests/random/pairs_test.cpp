// Each pair of events in one small network, after each of the delays in turn; tools/pairs.sh runs all pairs of all
// networks. The environment chooses:
//
//     RSVP_NETWORK=5    this network in place of the first
//     RSVP_EACH=100     each hundredth pair; 1: all events after each other, each time after every delay
//     RSVP_REFRESH=30   a refresh period of 30 s in place of 10, and with it longer delays
//     RSVP_PAIR=1234    only this pair, of which RSVP_STORY and RSVP_DEBUG tell more; see network_test.cpp
#include <gtest/gtest.h>

#include "tests/random/pairs.h"
#include "tests/random/settings.h"

// Without 'each', the next pair of events after the next delay.
static size_t Next(size_t pair, size_t each)
{
    constexpr size_t kDelays = PairOfFailures::kDelays;
    return pair + (each != 0 ? each : pair % kDelays == kDelays - 1 ? 1 : kDelays + 1);
}

TEST(EveryPairOfFailures, LeavesASmallNetworkWell)
{
    const size_t network = Number("RSVP_NETWORK", 0);
    const size_t only = Number("RSVP_PAIR", SIZE_MAX);
    const size_t last = only == SIZE_MAX ? PairOfFailures::Count(network) : only + 1;
    const std::chrono::seconds refresh(Number("RSVP_REFRESH", 10));
    const auto story = StoryFile();
    size_t count = 0, bad = 0;
    for (size_t pair = only == SIZE_MAX ? 0 : only; pair < last; pair = Next(pair, Number("RSVP_EACH", 0)), count++) {
        const std::string faults = PairOfFailures(network, pair, refresh, story.get(), DebugTime()).Run();
        EXPECT_TRUE(faults.empty()) << faults;
        bad += !faults.empty();
    }
    std::printf("%zu %s: %zu pairs, %zu bad\n", network, PairOfFailures::NetworkName(network).c_str(), count, bad);
}

TEST(EveryPairOfFailures, ThatOnceDidHarmDoesNoMore)
{
    const struct {
        size_t network, pair;
    } rows[] = {{7, 511}, {12, 4040}, {15, 4165}, {35, 6678}};
    for (const auto &row : rows)
        EXPECT_EQ(PairOfFailures(row.network, row.pair, std::chrono::seconds(30)).Run(), "");
}
