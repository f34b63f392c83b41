// Packets that the fuzz target has kept, through the same steps as there.
#include <filesystem>
#include <fstream>
#include <iterator>

#include <gtest/gtest.h>

#include "tests/support/codec_feeder.h"

static const std::filesystem::path kCorpus = "tests/corpus"; // tests run in the source folder

static std::vector<uint8_t> Load(const std::filesystem::path &path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// One of each message, with every object that it may carry: none is refused.
TEST(Corpus, PacketsOfEachMessageAreAccepted)
{
    CodecFeeder feeder;
    size_t count = 0;
    for (const auto &entry : std::filesystem::directory_iterator(kCorpus / "messages")) {
        EXPECT_EQ(feeder.Feed(Load(entry.path())), "") << entry.path();
        EXPECT_TRUE(feeder.WasAccepted()) << entry.path();
        count++;
    }
    EXPECT_GT(count, 20u);
}

// What ever found a fault, and a minimal set that reaches what the fuzz target has reached.
TEST(Corpus, KeptPacketsDoNoHarm)
{
    CodecFeeder feeder;
    for (const char *folder : {"found", "reached"})
        for (const auto &entry : std::filesystem::directory_iterator(kCorpus / folder))
            EXPECT_EQ(feeder.Feed(Load(entry.path())), "") << entry.path();
}
