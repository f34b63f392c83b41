// Received notifications and summary refreshes.
#include "tests/basic/codec/decode_test.h"

namespace
{
const std::string kStatus = "0008c401 80000001\n";
const std::string kIdList = "00141901 01000002 00000007 00000008 00000009\n";
const std::string kNotify = kError + kSession + kSender;

class DecodeNotifyTest : public DecodeTest
{
  protected:
    // The results of the neighbour side's pass and of the core side's: "0 10000".
    std::string DecodeBoth(const std::string &objects)
    {
        std::string part = std::to_string(DecodePart(RSVP_MSG_NOTIFY, objects));
        return part + " " + Decode(RSVP_MSG_NOTIFY, objects);
    }
};
} // namespace

TEST_F(DecodeNotifyTest, TakesTheFirstSession)
{
    const std::string others = "00100107 0a00000a 00000006 0a000001\n000c0b07 0a000001 00000009\n";
    ASSERT_EQ(DecodePart(RSVP_MSG_NOTIFY, kIntegrity + kMessageId + kNotify + kStatus + others), 0u);
    EXPECT_EQ(msg.notify.messageId.id, 7u);
    EXPECT_EQ(msg.notify.session.tunnelId, 5);
    EXPECT_EQ(msg.notify.senderTemplate.lspId, 3);

    // The error may also stand behind the sessions.
    for (const std::string &objects : {kNotify + kStatus + others, kSession + kSender + kStatus + others + kError}) {
        ASSERT_EQ(Decode(RSVP_MSG_NOTIFY, objects), "0");
        EXPECT_EQ(msg.notify.session.tunnelId, 5);
        EXPECT_EQ(msg.notify.senderTemplate.lspId, 3);
        EXPECT_EQ(msg.notify.adminStatus, 0x80000001u);
        EXPECT_EQ(msg.notify.errorSpec.value, 6);
        EXPECT_EQ(msg.ipTtl, 64);
    }
}

TEST_F(DecodeNotifyTest, Refusals)
{
    struct {
        const char *name;
        std::string objects;
        std::string results; // of both passes
    } const rows[] = {
        {"nothing", "", "10000 10000"},
        {"no error", kSession + kSender, "10000 10000"},
        {"no sender", kError + kSession, "10000 10000"},
        {"sender in front of its session", kError + kSender + kSession, "10000 10000"},
        {"empty object in the list", kError + kSession + "00040901" + kSender, "0 0"},
        {"two senders", kNotify + kSender, "10000 10000"},
        {"two states", kNotify + kStatus + kStatus, "0 10000"},
        {"stray bytes in the list", kNotify + "000801", "10000 10000"},
        {"stray bytes behind it", kNotify + kTime + "000801", "0 0"},
        {"bad head in the list", kNotify + "00060c01 0000", "10000 10000"},
        {"identifier behind the error", kError + kMessageId + kSession + kSender, "10000 0"},
        {"bad error", "000c0602 0a000102 04180006" + kSession + kSender, "0 10000"},
        // Where an object cannot be, the message ends. Without a session the core has no use for it.
        {"bad head behind the error", kError + "00060101 0000" + kSession + kSender, "0 10000"},
        {"bad head behind the list", kNotify + kTime + "00060101 0000", "0 0"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        EXPECT_EQ(DecodeBoth(row.objects), row.results);
    }
    const uint8_t none = 0;
    EXPECT_EQ(DecodePart(RSVP_MSG_NOTIFY, &none, -8), 10000u);
}

TEST_F(DecodeNotifyTest, SummaryRefresh)
{
    const std::string refused = "00080201 00000000\n"; // of an unknown class that must not be ignored
    struct {
        const char *name;
        std::string objects;
        uint32_t result;
        uint32_t ids;
    } const rows[] = {
        {"with all that leads", kIntegrity + kAck + kMessageId + kIdList, 0, 3},
        {"one identifier", "000c1901 01000002 00000007", 0, 1},
        {"no identifier", "00081901 01000002", 2, 0},
        {"no list", kMessageId, 2, 0},
        {"two lists", kIdList + kIdList, 2, 3},
        {"C-Type", "000c1902 01000002 00000007", 2, 0},
        {"bad head", kIdList + "00060501 0000", 2, 3},
        {"integrity behind session", kIdList + kSession + kIntegrity, 0, 3}, // a session leaves no mark here
        {"integrity twice", kIntegrity + kIntegrity + kIdList, 2, 0},
        {"identifier behind list", kIdList + kMessageId, 2, 3},
        {"unknown object refused", refused + kIdList, 10000, 3},
        {"the last unknown object decides", refused + kIdList + kUnknown, 0, 3},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        EXPECT_EQ(DecodePart(RSVP_MSG_SREFRESH, row.objects), row.result);
        const RSVP_MSGID_LIST_NODE_S *list = RSVP_SListFirst(msg.srefresh.idList);
        EXPECT_EQ(list ? list->count : 0, row.ids);
    }
    ASSERT_EQ(DecodePart(RSVP_MSG_SREFRESH, kMessageId + kIdList), 0u);
    const RSVP_MSGID_LIST_NODE_S *list = RSVP_SListFirst(msg.srefresh.idList);
    EXPECT_EQ(msg.srefresh.messageId.id, 7u);
    EXPECT_EQ(list->flags, 1);
    EXPECT_EQ(list->epoch, 2u);
    EXPECT_EQ(list->ids[2], 9u);

    local->config.CapFlag = RSVP_CAP_RELIABLE;
    EXPECT_EQ(DecodePart(RSVP_MSG_SREFRESH, kIdList), 2u);
    EXPECT_EQ(ctx.errorCode, 14);
    EXPECT_EQ(ctx.errorValue, 0x1901);
}

TEST_F(DecodeNotifyTest, SpoiledPacketsAreReadWithinTheirBounds)
{
    Spoil(RSVP_MSG_NOTIFY, kIntegrity + kMessageId + kNotify + kStatus + kSession + kSender + kTime);
    Spoil(RSVP_MSG_SREFRESH, kIntegrity + kMessageId + kIdList + kUnknown);
}

TEST_F(DecodeNotifyTest, ShortageOfMemoryRefusesTheSummaryRefresh)
{
    ForEachFailedAllocation([&] {
        uint32_t result = DecodePart(RSVP_MSG_SREFRESH, kIdList);
        Clear(0);
        return result;
    });
}
