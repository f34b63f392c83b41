// Packets that the fuzz target has kept, through the same steps as there.
#include <gtest/gtest.h>

#include "tests/support/codec_feeder.h"
#include "tests/support/corpus.h"

// One of each message, with every object that it may carry: none is refused.
TEST(Corpus, PacketsOfEachMessageAreAccepted)
{
    CodecFeeder feeder;
    size_t count = 0;
    for (const auto &[name, packet] : LoadCorpus("messages")) {
        EXPECT_EQ(feeder.Feed(packet), "") << name;
        EXPECT_TRUE(feeder.WasAccepted()) << name;
        count++;
    }
    EXPECT_GT(count, 20u);
}

// What ever found a fault, and a minimal set that reaches what the fuzz target has reached.
TEST(Corpus, KeptPacketsDoNoHarm)
{
    CodecFeeder feeder;
    for (const char *folder : {"found", "reached"})
        for (const auto &[name, packet] : LoadCorpus(folder))
            EXPECT_EQ(feeder.Feed(packet), "") << name;
}
