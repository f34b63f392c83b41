/*
 * Walks small hand-made object lists through tables whose rows say, for each class, how often it
 * is handled, what mark it leaves and who handles it. The handlers add to a string, so the order
 * of calls can be compared as text, while the returned walk tells where and why it ended. The
 * fixture keeps the bytes, since the walk's result points into them. The last tests leave the
 * tables aside and look at the check of both headers and at the masking of digests and passwords.
 */
#include "basic/codec/rsvp_bas_decode_walk.h"

#include "tests/basic/codec/codec_test.h"

namespace
{
using Handler = uint32_t(RSVP_OBJECT_S object, std::string *seen);

uint32_t See(RSVP_OBJECT_S object, std::string *seen)
{
    *seen += std::to_string(object.head.classNum) + " ";
    return RSVP_OK;
}
// Returns 11, a number that a test can find again in the walk's result.
uint32_t Fail(RSVP_OBJECT_S, std::string *seen)
{
    *seen += "! ";
    return 11;
}
uint32_t Unknown(RSVP_OBJECT_S, std::string *seen)
{
    *seen += "? ";
    return RSVP_OK;
}

// clang-format off
constexpr RSVP_OBJ_ROW_S<Handler> kRows[] = {
    // class             rule             marks           handler
    {RSVP_CLASS_SESSION, RSVP_EACH,       0,              See},
    {RSVP_CLASS_ERO,     RSVP_FIRST_ONLY, 0,              See},
    {RSVP_CLASS_HOP,     RSVP_EACH,       0,              Fail},
    {RSVP_CLASS_LABEL,   RSVP_EACH,       RSVP_HAS_LABEL, nullptr},
    {RSVP_CLASS_STYLE,   RSVP_LAST,       0,              See},
};
// clang-format on
constexpr auto kTable = RSVP_BuildObjTable(kRows, "test", Unknown);
// The same rows, but with the last argument true the walk ends at the first handler that fails.
constexpr auto kStrictTable = RSVP_BuildObjTable(kRows, "test", Unknown, true);
} // namespace

class WalkTest : public CodecTest
{
  protected:
    // Walk does not clear this, unlike seen and bytes, so marks of one walk are still there in the
    // next of the same test.
    RSVP_DECODE_CTX_S ctx{};
    std::string seen;

    // Objects of 8 bytes, given by class and C-Type, in a buffer of just their length.
    RSVP_WALK_S Walk(const RSVP_OBJ_TABLE_S<Handler> &table, std::initializer_list<std::pair<int, int>> objects,
                     std::initializer_list<uint8_t> tail = {})
    {
        bytes.clear();
        for (auto [classNum, cType] : objects)
            bytes.insert(bytes.end(), {0, 8, static_cast<uint8_t>(classNum), static_cast<uint8_t>(cType), 0, 0, 0, 1});
        bytes.insert(bytes.end(), tail);
        seen.clear();
        return RSVP_WalkObjects({bytes.data(), bytes.data() + bytes.size(), true}, table, &ctx, local,
                                [&](Handler *handler, RSVP_OBJECT_S object) { return handler(object, &seen); });
    }

  private:
    // A member and not a local of Walk, because walk.rest points into it after the return. The
    // next Walk makes those pointers stale.
    std::vector<uint8_t> bytes;
};

TEST_F(WalkTest, EachObjectMeetsTheRowOfItsClass)
{
    // Both SESSIONs are seen, the second ERO is passed over, HOP fails, LABEL has no handler and
    // leaves only its mark, and 99 goes to Unknown. The three bytes at the end are too few for a
    // head of four and remain.
    RSVP_WALK_S walk = Walk(kTable, {{1, 7}, {1, 7}, {20, 1}, {20, 1}, {3, 1}, {16, 1}, {99, 1}}, {0, 1, 2});
    EXPECT_EQ(seen, "1 1 20 ! ? ");
    EXPECT_EQ(walk.end, RSVP_WALK_DONE);
    EXPECT_EQ(walk.result, 11u); // and the walk went on
    EXPECT_EQ(RSVP_Left(walk.rest), 3u);
    EXPECT_TRUE(RSVP_IsPresent(&ctx, RSVP_HAS_LABEL));
}

TEST_F(WalkTest, EndsWhereTheTableSaysSo)
{
    RSVP_WALK_S walk = Walk(kTable, {{8, 1}, {1, 7}});
    EXPECT_EQ(walk.end, RSVP_WALK_AT_LAST);
    // Only the SESSION is left, so the walk stands behind the STYLE that ended it and not in front
    // of it.
    EXPECT_EQ(RSVP_Left(walk.rest), 8u);
    walk = Walk(kStrictTable, {{3, 1}, {1, 7}});
    EXPECT_EQ(walk.end, RSVP_WALK_AT_FAILURE);
    EXPECT_EQ(seen, "! ");
}

TEST_F(WalkTest, StopsAtALengthThatCannotBe)
{
    // 0, 1 and 3 are shorter than a head, 6 is no multiple of four, and 12 and 65532 reach beyond
    // the 8 bytes that are left.
    for (uint32_t bad : {0, 1, 3, 6, 12, 65532}) {
        SCOPED_TRACE(bad);
        RSVP_WALK_S walk =
            Walk(kTable, {{1, 7}}, {static_cast<uint8_t>(bad >> 8), static_cast<uint8_t>(bad), 1, 7, 0, 0, 0, 0});
        EXPECT_EQ(walk.end, RSVP_WALK_BAD_HEAD);
        EXPECT_EQ(walk.object.head.length, bad);
        EXPECT_EQ(seen, "1 ");
    }
    EXPECT_EQ(Walk(kTable, {}, {0, 4, 1, 7}).end, RSVP_WALK_DONE); // a head alone is passed over
    EXPECT_EQ(seen, "");
}

TEST_F(WalkTest, MessageMustHoldBothHeaders)
{
    // The low half of the first byte is the IP header length in words: 5 gives 20 bytes, which
    // with the common header make 28. 6 would need 32 bytes, while 0 and 4 are less than an IP
    // header can have.
    RSVP_READER_S objects{};
    std::vector<uint8_t> packet(28);
    struct {
        uint8_t first;
        uint32_t length;
        bool fits;
    } const rows[] = {{0x45, 28, true},  {0x45, 27, false}, {0x46, 28, false}, {0x40, 28, false},
                      {0x44, 28, false}, {0x45, 0, false},  {0x4F, 28, false}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.length + row.first * 1000u);
        packet[0] = row.first;
        EXPECT_EQ(RSVP_OpenMessage(packet.data(), row.length, &objects), row.fits);
        // Holds for each row: the one that fits has no objects, and a refused one must leave the
        // reader empty.
        EXPECT_EQ(RSVP_Left(objects), 0u);
    }
}

TEST_F(WalkTest, SecretsAreMaskedWhereverTheyStand)
{
    struct {
        const char *name;
        std::vector<uint8_t> objects;
        std::string shown;
    } const rows[] = {
        {"digest behind another object",
         {0, 8, 5, 1, 1, 2, 3, 4, 0, 24, 4, 1, 0x80, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 21, 22, 23, 24},
         "00080501 01020304 00180401 80000102 03040506 0708090a 0b0c0d0e 2a2a2a2a\n"},
        {"digest cut short",
         {0, 36, 4, 1, 0x80, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 21, 22},
         "00240401 80000102 03040506 0708090a 0b0c0d0e 2a2a\n"},
        {"password",
         {0, 20, 14, 1, 0, 8, 0, 0, 0, 12, 0, 2, 0, 7, 2, 2, 'k', 'e', 'y', 0, 0, 8, 5, 1, 1, 2, 3, 4},
         "00140e01 00080000 000c0002 2a2a2a2a 2a2a2a2a 00080501 01020304\n"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        // Eight zero bytes stand for the common header, since the masking is given a message from
        // there on.
        std::vector<uint8_t> packet(8);
        packet.insert(packet.end(), row.objects.begin(), row.objects.end());
        RSVP_MaskSecrets(packet.data(), packet.size());
        EXPECT_EQ(Words(packet.data() + 8, packet.size() - 8), row.shown);
    }
}

TEST_F(WalkTest, SecretsAreMaskedInALargeBundle)
{
    // The header of the ResvErr, 10 04 …, also reads as that of an object of 4,100 bytes.
    std::vector<uint8_t> packet = {0x10, 12, 0, 0, 1, 0, 0x13, 0x88, 0x10, 4, 0, 0, 1, 0, 0, 32, 0, 24, 4, 1};
    packet.resize(36);
    packet.resize(40, 0x55); // the digest
    packet.resize(5000);
    RSVP_MaskSecrets(packet.data(), packet.size());
    EXPECT_EQ(Words(packet.data() + 36, 4), "2a2a2a2a\n");
}
