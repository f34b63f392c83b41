// Objects that are coded in both directions.
#include "basic/codec/rsvp_bas_encdec_auth.h"
#include "basic/codec/rsvp_bas_encdec_dste.h"
#include "basic/codec/rsvp_bas_encdec_p2mp.h"
#include "tests/basic/codec/codec_test.h"

// One ctx collects the marks and answers of a whole test. Where a decoder looks at what came
// before, the order of the calls counts, and a test sets ctx to {} to begin anew.
class EncDecTest : public CodecTest
{
  protected:
    RSVP_DECODE_CTX_S ctx{};
};

TEST_F(EncDecTest, SubLspDestination)
{
    struct {
        const char *name;
        RSVP_OBJ_HEAD_S head;
        std::vector<uint8_t> body;
        std::string outcome;
        const char *recorded; // kind of bad packet
    } const rows[] = {
        {"good", {8, 50, 1}, {10, 0, 0, 9}, "ok", "-"},
        {"C-Type", {8, 50, 2}, {10, 0, 0, 9}, "fail, unknown-ctype(S2L_SUB_LSP 2)", "-"},
        {"length 6", {6, 50, 1}, {10, 0}, "fail", "Length-Error"},
        {"head only", {4, 50, 1}, {0}, "fail", "Length-Error"},
        {"multicast", {8, 50, 1}, {224, 0, 0, 9}, "fail", "-"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        // Without this the mark of the good row would remain, and the last check would fail for
        // the rows behind it.
        ctx = {};
        uint32_t destination = 0;
        StartRecording(RSVP_MSG_PATH, local);
        EXPECT_EQ(Outcome(RSVP_P2MP_DecSubLspObj(row.body.data(), row.head, &destination, &ctx, local), ctx),
                  row.outcome);
        EXPECT_EQ(Recorded(local), row.recorded);
        EXPECT_EQ(RSVP_IsPresent(&ctx, RSVP_HAS_S2L_SUB_LSP), row.outcome == "ok");
    }
}

TEST_F(EncDecTest, Challenge)
{
    // Two reserved bytes, six of the key identifier and eight of the cookie; with the head of four
    // that makes the 20 in the good calls.
    const std::vector<uint8_t> body = {9, 9, 1, 2, 3, 4, 5, 6, 11, 12, 13, 14, 15, 16, 17, 18};
    RSVP_CHALLENGE_S challenge{};
    EXPECT_EQ(RSVP_DecodeChallengeObj(body.data(), {20, 64, 2}, &challenge, &ctx, local), 0u); // passed over
    EXPECT_EQ(Answer(ctx), "unknown-ctype(CHALLENGE 2)");
    EXPECT_EQ(challenge.keyId[0], 0);
    EXPECT_EQ(RSVP_DecodeChallengeObj(body.data(), {16, 64, 1}, &challenge, &ctx, local), RSVP_ERR);
    EXPECT_EQ(RSVP_DecodeChallengeObj(body.data(), {20, 64, 1}, &challenge, &ctx, local), 0u);
    // Reads 14 bytes from keyId on, so it relies on the cookie lying directly behind the six bytes
    // of the identifier.
    EXPECT_EQ(Words(challenge.keyId, 14), "01020304 05060b0c 0d0e0f10 1112\n");
    // The 9, 9 at the start of the body are not taken over.
    EXPECT_EQ(challenge.reserved, 0);
    // The same object is now refused because ctx already holds one. A second CLASSTYPE, in the
    // next test, is accepted and ignored instead.
    EXPECT_EQ(RSVP_DecodeChallengeObj(body.data(), {20, 64, 1}, &challenge, &ctx, local), RSVP_ERR);
}

TEST_F(EncDecTest, ClassType)
{
    // Only the low three bits count: 0x0B gives class type 3, and the 8 in zero gives 0.
    const uint8_t body[] = {0, 0, 0, 0x0B};
    const uint8_t zero[] = {0, 0, 0, 8};
    RSVP_CLASSTYPE_S classType{};
    EXPECT_EQ(RSVP_DecodeClassTypeObj(body, {8, 66, 2}, &classType, &ctx, local), RSVP_ERR);
    EXPECT_EQ(Answer(ctx), "unknown-ctype(CLASSTYPE 2)");
    EXPECT_EQ(RSVP_DecodeClassTypeObj(body, {8, 66, 1}, &classType, &ctx, local), 0u);
    EXPECT_EQ(classType.classType, 3);
    EXPECT_EQ(RSVP_DecodeClassTypeObj(zero, {8, 66, 1}, &classType, &ctx, local), 0u); // the first one stays
    EXPECT_EQ(classType.classType, 3);

    // A fresh ctx is needed, or the object would be passed over as a second one before its value
    // matters.
    ctx = {};
    EXPECT_EQ(RSVP_DecodeClassTypeObj(zero, {8, 66, 1}, &classType, &ctx, local), 0u);
    EXPECT_TRUE(RSVP_IsPresent(&ctx, RSVP_HAS_CLASSTYPE));
    ctx = {};
    // Class type 0 was accepted just above; with this setting it is refused with an answer and
    // leaves no mark.
    local->codec.strictClassType = 1;
    EXPECT_EQ(RSVP_DecodeClassTypeObj(zero, {8, 66, 1}, &classType, &ctx, local), RSVP_ERR);
    EXPECT_EQ(Answer(ctx), "answer 28/3");
    EXPECT_FALSE(RSVP_IsPresent(&ctx, RSVP_HAS_CLASSTYPE));
}

TEST_F(EncDecTest, ExtendedClassType)
{
    // 0x447A0000 is 1000 as a float.
    const std::vector<uint8_t> kThousand = {0x44, 0x7A, 0, 0};
    // Builds one entry of 8 bytes: a class type byte at each end of the first word, the length 8
    // between them, then the bandwidth, which stays 0 when isEmpty is set.
    auto entry = [&](uint8_t first, uint8_t last, bool isEmpty = false) {
        std::vector<uint8_t> bytes = {first, 0, 8, last, 0, 0, 0, 0};
        if (!isEmpty)
            std::copy(kThousand.begin(), kThousand.end(), bytes.begin() + 4);
        return bytes;
    };
    struct {
        const char *name;
        std::vector<std::vector<uint8_t>> entries;
        uint32_t result;
        uint32_t count;
        uint32_t highest;
    } const rows[] = {
        {"class types 0 and 5", {entry(1, 0), entry(1, 5)}, RSVP_OK, 2, 5},
        {"swapped", {entry(5, 1)}, RSVP_OK, 1, 5},
        {"neither order", {entry(5, 2)}, RSVP_ERR, 0, 0},
        {"twice", {entry(1, 3), entry(1, 3)}, RSVP_OK, 1, 3},
        {"without bandwidth", {entry(1, 3, true)}, RSVP_OK, 0, 0},
        {"not a class type", {entry(8, 1)}, RSVP_ERR, 0, 0},
        {"wrong length", {{1, 0, 12, 3, 0x44, 0x7A, 0, 0}}, RSVP_ERR, 0, 0},
        {"half an entry", {{1, 0, 8, 3}}, RSVP_ERR, 0, 0},
        {"nothing", {}, RSVP_ERR, 0, 0},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        ctx = {};
        RSVP_CLASSTYPE_S classType{};
        std::vector<uint8_t> body;
        for (const auto &bytes : row.entries)
            body.insert(body.end(), bytes.begin(), bytes.end());
        // Taken before the extra byte is added, so that byte is not part of the object.
        auto objectLength = static_cast<uint16_t>(body.size() + 4);
        body.push_back(0); // never null
        EXPECT_EQ(RSVP_DecodeExtendedClassTypeObj(body.data(), {objectLength, 124, 1}, &classType, &ctx, local),
                  row.result);
        EXPECT_EQ(classType.count, row.count);
        EXPECT_EQ(classType.classType, row.highest);
        // The mark follows the count and not the result: the row without bandwidth returns RSVP_OK
        // and still leaves none.
        EXPECT_EQ(RSVP_IsPresent(&ctx, RSVP_HAS_CLASSTYPE), row.count != 0);
    }
}
