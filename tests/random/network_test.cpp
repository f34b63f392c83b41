// The random network, by seed. tools/random.sh runs as many seeds as wanted; the environment chooses what runs here:
//
//     RSVP_SEED=17            this seed in place of the usual ones
//     RSVP_WITHOUT=flap,tree  without these settings and kinds of events and tunnels
//     RSVP_STORY=out/story    every event, packet and report goes to this file
//     RSVP_COPIES=1           with what differs between the two copies of each router, every 4 s (it takes minutes)
//     RSVP_DEBUG=1234.5       and from this time on, a second of debug output
#include <gtest/gtest.h>

#include "tests/random/network.h"
#include "tests/random/settings.h"

static std::vector<uint64_t> Seeds()
{
    if (const uint64_t seed = Number("RSVP_SEED", 0))
        return {seed};
    return {1, 2, 3, 4};
}

TEST(SmallRandomNetwork, HealsAndRunsTheSameWayAgain)
{
    const auto run = [] {
        RandomNetwork network(
            {.seed = 1, .tunnels = 20, .spells = 1, .events = 30, .without = Setting("RSVP_WITHOUT")});
        EXPECT_EQ(network.Run(), "");
        return network.Fingerprint();
    };
    EXPECT_EQ(run(), run());
}

class RandomNetworkSeed : public testing::TestWithParam<uint64_t>
{
};

TEST_P(RandomNetworkSeed, HealsAfterEveryRoughSpell)
{
    const auto story = StoryFile();
    RandomNetwork network(
        {.seed = GetParam(), .without = Setting("RSVP_WITHOUT"), .debugAt = DebugTime(), .story = story.get()});
    const std::string faults = network.Run();
    EXPECT_TRUE(faults.empty()) << faults;
    std::printf("%zu switchovers\n", network.Switchovers()); // tools/random.sh adds them up
}

INSTANTIATE_TEST_SUITE_P(Thorough, RandomNetworkSeed, testing::ValuesIn(Seeds()), testing::PrintToStringParamName());
