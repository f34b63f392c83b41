// Scripts of the fuzz target, against a whole router.
#include <gtest/gtest.h>
#include <random>

#include "platform/bytes.h"
#include "platform/config.h"
#include "tests/support/corpus.h"
#include "tests/support/router_feeder.h"

// Those that once found a fault, and one for each channel between the parts of a router.
TEST(Scripts, ThatAreKeptDoNoHarm)
{
    for (const auto &[name, bytes] : LoadCorpus("scripts"))
        EXPECT_EQ(PlayScript(ReadScript(bytes)), "") << name;
}

TEST(Scripts, OfHostileRequestsDoNoHarm)
{
    std::mt19937 random(7 + static_cast<uint32_t>(GTEST_FLAG_GET(random_seed))); // --gtest_random_seed
    Script script{3, {}};
    const auto add = [&](Bytes &to, size_t most, bool isCounted) {
        const size_t size = random() % (most + 1);
        if (isCounted)
            AppendBe16(to, static_cast<uint16_t>(size));
        for (size_t i = 0; i < size; i++)
            to.push_back(static_cast<uint8_t>(random() % 3 == 0 ? 0 : random()));
    };
    for (uint8_t family = 0; family < 11; family++)
        for (int number = 0; number < 256; number++) {
            Bytes request = {static_cast<uint8_t>(number), CMF_OP_DISPLAY, static_cast<uint8_t>(random() % 4)};
            add(request, random() % 2 == 0 ? 0 : 4096, true); // position
            add(request, random() % 2 == 0 ? 0 : 60, true);   // conditions
            add(request, 300, false);                         // record
            script.steps.push_back({ScriptStep::kRequest, family, request});
        }
    EXPECT_EQ(PlayScript(script), "");
}
