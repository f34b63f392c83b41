// Pairs of failures in one small network; tools/pairs.sh runs all pairs of all networks. The environment chooses:
//
//     RSVP_NETWORK=5    this network in place of the first
//     RSVP_EACH=100     only each hundredth pair; 1: all events after each other, each time after every delay
//     RSVP_PAIR=1234    only this pair, of which RSVP_STORY and RSVP_DEBUG tell more; see network_test.cpp
#include <gtest/gtest.h>

#include "tests/random/pairs.h"
#include "tests/random/settings.h"

TEST(EveryPairOfFailures, LeavesASmallNetworkWell)
{
    constexpr size_t kEach = 23; // some 200 pairs: a minute under the sanitizers
    const size_t network = Number("RSVP_NETWORK", 0);
    const size_t only = Number("RSVP_PAIR", SIZE_MAX);
    const size_t last = only == SIZE_MAX ? PairOfFailures::Count(network) : only + 1;
    const auto story = StoryFile();
    size_t count = 0, bad = 0;
    for (size_t pair = only == SIZE_MAX ? 0 : only; pair < last; pair += Number("RSVP_EACH", kEach), count++) {
        const std::string faults = PairOfFailures(network, pair, story.get(), DebugTime()).Run();
        EXPECT_TRUE(faults.empty()) << faults;
        bad += !faults.empty();
    }
    std::printf("%zu %s: %zu pairs, %zu bad\n", network, PairOfFailures::NetworkName(network).c_str(), count, bad);
}
