// Admission by TE class (RFC 4124), and what a change of the classes does to LSPs that are up.
#include <gtest/gtest.h>

#include "lab/configure.h"

using namespace std::chrono_literals;

namespace
{
class DiffServTe : public testing::Test
{
  protected:
    DiffServTe()
    {
        ConfigureAll(lab, DsteModelConfig{});
        ConfigureAll(lab, TeClassConfig{{{0, 7}, {1, 7}, {1, 5}, {1, 3}, {1, 1}, {2, 7}}});
        lab.RunFor(1s);
    }
    Lab lab{"A-B-C"};
    TunnelManager &tem = lab["A"].tem;
};
} // namespace

TEST_F(DiffServTe, ATransitRouterTellsWhatDoesNotFit)
{
    Configure(lab["B"], TeClassConfig{{{0, 7}, {1, 5}, {1, 3}}});
    Configure(lab["C"], TeClassConfig{}); // the egress does not look
    lab.RunFor(1s);
    const struct {
        uint8_t classType, setup, hold;
        uint32_t kbits;
        const char *error;
    } rows[] = {
        {0, 7, 7, 10, ""},
        {1, 5, 3, 10, ""},
        {2, 7, 7, 10, "PathErr 28/2"},
        {1, 7, 3, 10, "PathErr 28/4"},
        {1, 5, 1, 10, "PathErr 28/5"},
        {1, 7, 1, 10, "PathErr 28/6"},
        {2, 7, 7, 0, ""}, // nothing to be constrained
    };
    uint16_t tunnel = 0;
    for (const auto &row : rows) {
        SCOPED_TRACE(++tunnel);
        const Lsp lsp = tem.Create({.to = "C",
                                    .tunnel = tunnel,
                                    .kbits = row.kbits,
                                    .classType = row.classType,
                                    .setupPriority = row.setup,
                                    .holdPriority = row.hold});
        lab.RunFor(1s);
        EXPECT_EQ(tem.LastError(lsp), row.error);
        EXPECT_EQ(lab.Forwards(lsp), *row.error == '\0');
        if (const CrossConnect *transit = lab["B"].lsc.Find(lsp)) {
            EXPECT_EQ(transit->kbits, row.kbits);
            EXPECT_EQ(transit->classType, row.kbits != 0 ? row.classType : 0);
        }
    }
}

TEST_F(DiffServTe, EachChangeIsCheckedAgainstAllLsps)
{
    const auto transits = [&] { return lab["B"].lsc.CrossConnects().size(); };
    for (uint8_t classType = 0; classType <= 2; classType++)
        tem.CreateMany(
            {.to = "C", .tunnel = static_cast<uint16_t>(classType * 100 + 1), .kbits = 1, .classType = classType}, 100);
    lab.RunFor(5s);
    ASSERT_EQ(tem.UpCount(), 300u);

    Configure(lab["B"], TeClassConfig{{{0, 7}, {1, 7}}});
    ASSERT_TRUE(lab.RunUntil([&] { return transits() < 300; }, 10s));
    EXPECT_GT(transits(), 200u) << "in slices";
    Configure(lab["B"], TeClassConfig{{{0, 7}}}); // the job has passed class type 1 already
    lab.RunFor(60s);
    EXPECT_EQ(tem.UpCount(), 100u);

    Configure(lab["B"], TeClassConfig{{{0, 7}, {1, 7}}});
    tem.CreateMany({.to = "C", .tunnel = 500, .kbits = 1, .classType = 1}, 10);
    lab.RunFor(60s);
    EXPECT_EQ(tem.UpCount(), 110u);
    Unconfigure(lab["B"], DsteModelConfig{});
    lab.RunFor(60s);
    EXPECT_EQ(tem.UpCount(), 100u) << "class type 0 needs no DS-TE";
}

TEST_F(DiffServTe, SwitchingItOnAgainStopsTheDeletions)
{
    tem.CreateMany({.to = "C", .kbits = 1, .classType = 1}, 200);
    lab.RunFor(5s);
    Unconfigure(lab["B"], DsteModelConfig{});
    ASSERT_TRUE(lab.RunUntil([&] { return lab["B"].lsc.CrossConnects().size() < 200; }, 10s));
    Configure(lab["B"], DsteModelConfig{});
    lab.RunFor(60s);
    EXPECT_GT(tem.UpCount(), 0u);
}
