// The random network, by seed. tools/random.sh runs as many seeds as wanted; the environment chooses what runs here:
//
//     RSVP_SEED=17            this seed in place of the usual ones
//     RSVP_WITHOUT=flap,tree  without these kinds of events and tunnels
//     RSVP_STORY=out/story    every event, packet and report goes to this file
//     RSVP_DEBUG=1234.5       and from this time on, a second of debug output
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <memory>

#include "tests/random/network.h"

static std::string Setting(const char *name)
{
    const char *value = std::getenv(name);
    return value ? value : "";
}

static std::vector<uint64_t> Seeds()
{
    if (const std::string seed = Setting("RSVP_SEED"); !seed.empty())
        return {std::strtoull(seed.c_str(), nullptr, 10)};
    return {1, 2, 3, 4};
}

TEST(SmallRandomNetwork, HealsAndRunsTheSameWayAgain)
{
    const auto run = [] {
        RandomNetwork network({.seed = 1, .tunnels = 20, .spells = 1, .events = 30});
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
    const std::string path = Setting("RSVP_STORY");
    const std::unique_ptr<std::FILE, int (*)(std::FILE *)> story(path.empty() ? nullptr : std::fopen(path.c_str(), "w"),
                                                                 std::fclose);
    const Loop::Time debugAt(std::llround(std::strtod(Setting("RSVP_DEBUG").c_str(), nullptr) * 1e6));
    RandomNetwork network(
        {.seed = GetParam(), .without = Setting("RSVP_WITHOUT"), .debugAt = debugAt, .story = story.get()});
    const std::string faults = network.Run();
    EXPECT_TRUE(faults.empty()) << faults;
}

INSTANTIATE_TEST_SUITE_P(Thorough, RandomNetworkSeed, testing::ValuesIn(Seeds()), testing::PrintToStringParamName());
