// The greeting between lab routers is the same for the same seed.
#include "tests/platform/greeting.h"

#include <algorithm>

#include <gtest/gtest.h>

TEST(Greeting, AnHourOfPacketsAndMessagesRunsTheSameWayForTheSameSeed)
{
    const Greeting first = PlayGreeting(1);
    EXPECT_EQ(first.trace, PlayGreeting(1).trace);
    EXPECT_NE(first.trace, PlayGreeting(2).trace);
    EXPECT_EQ(first.story.find("leaked"), std::string::npos) << first.story;
    EXPECT_NE(first.trace.find("B hears of "), std::string::npos);
    EXPECT_GT(std::count(first.trace.begin(), first.trace.end(), '\n'), 13'500); // of 4 times 3540, some are lost
}
