// The objects of GMPLS LSPs, one at a time.
#include "basic/codec/rsvp_bas_decode_gmpls.h"

#include "tests/basic/codec/codec_test.h"
#include "tests/basic/codec/packet.h"

namespace
{
class DecodeGmplsTest : public CodecTest
{
  protected:
    RSVP_DECODE_CTX_S ctx{};
    RSVP_ETHERNET_TSPEC_S tspec{};
    RSVP_LABEL_S label{};
    RSVP_PROTECTION_S protection{};
    uint32_t notifyNode = 0;
    uint32_t adminStatus = 0;
    RSVP_POLICY_DATA_S policy{};

    DecodeGmplsTest() { local->frame.debugSwitch = RSVP_DBG_ALL; }
    ~DecodeGmplsTest() override { RSVP_FreeSecret(&policy.passwordText, local); }

    std::string Decode(const uint8_t *object, size_t size)
    {
        RSVP_OBJ_HEAD_S head{static_cast<uint16_t>(size), object[2], object[3]};
        ctx.isAnswered = 0;
        uint32_t result = DecodeObject(object + 4, head);
        return Outcome(result, ctx);
    }
    std::string Decode(const std::string &object)
    {
        Bytes bytes = FromHex(object);
        return Decode(bytes.data(), bytes.size());
    }

  private:
    uint32_t DecodeObject(const uint8_t *body, RSVP_OBJ_HEAD_S head)
    {
        switch (head.classNum) {
        case RSVP_CLASS_SENDER_TSPEC:
            return RSVP_DecodeGmplsEthSenderTSpecObj(body, head, &tspec, &ctx, local);
        case RSVP_CLASS_FLOWSPEC:
            return RSVP_DecodeGmplsEthFlowSpecObj(body, head, &tspec, &ctx, local);
        case RSVP_CLASS_UPSTREAM_LABEL:
            return RSVP_DecodeGmplsUpStreamLabelObj(body, head, &label, &ctx, local);
        case RSVP_CLASS_PROTECTION:
            return RSVP_DecodeGmplsProtectionObj(body, head, &protection, &ctx, local);
        case RSVP_CLASS_NOTIFY_REQUEST:
            return RSVP_DecodeGmplsNotifyRequestObj(body, head, &notifyNode, &ctx, local);
        case RSVP_CLASS_ADMIN_STATUS:
            return RSVP_DecodeGmplsAdminStatusObj(body, head, &adminStatus, &ctx, 0, local);
        default:
            return RSVP_DecodeGmplsPolicyObj(body, head, &policy, &ctx, local);
        }
    }
};

const std::string kProfile = "00020018 01020000 447a0000 44fa0000 453b8000 459c4000\n";
const std::string kOption = "0007 01 05 61626300"; // "abc"
const std::string kPassword = "0009 02 00 68656c6c 6f000000";
const std::string kThird = "000a 04 06 1234 0007 78790000";
} // namespace

TEST_F(DecodeGmplsTest, TakenAndRefused)
{
    struct {
        const char *name;
        std::string object;
        std::string outcome;
        const char *recorded; // kind of bad packet
        uint32_t marks;       // when it is taken
    } const rows[] = {
        {"traffic parameters", "00200c06 000105dc" + kProfile, "ok", "-", RSVP_HAS_SENDER_TSPEC},
        {"two profiles", "00380c06 000105dc" + kProfile + kProfile, "ok", "-", RSVP_HAS_SENDER_TSPEC},
        {"small MTU", "00200c06 0001002d" + kProfile, "fail", "-", 0},
        {"half a profile", "002c0c06 000105dc" + kProfile + "00020018 01020000 447a0000", "fail", "-", 0},
        {"other profile", "00200c06 000105dc 00030018 01020000 447a0000 44fa0000 453b8000 459c4000", "fail", "-", 0},
        {"no profile", "00080c06 000105dc", "fail", "-", 0},
        {"reserved parameters", "00200906 00010000" + kProfile, "ok", "-", RSVP_HAS_FLOWSPEC},
        {"reserved without profile", "00080906 00010000", "fail", "-", 0},
        {"label", "00082302 000fffff", "ok", "-", RSVP_HAS_UPSTREAM_LABEL},
        {"label above 20 bits", "00082302 00100000", "fail, answer 24/6", "-", 0},
        {"label C-Type", "00082301 00000010", "fail, unknown-ctype(UPSTREAM_LABEL 1)", "C_Type-Error", 0},
        {"protection", "00082501 01020304", "ok", "-", RSVP_HAS_PROTECTION},
        {"protection of two words", "000c2502 01020304 05060708", "ok", "-", RSVP_HAS_PROTECTION},
        {"protection cut", "00082502 01020304", "fail", "-", 0},
        {"protection C-Type", "00082503 01020304", "fail, unknown-ctype(PROTECTION 3)", "C_Type-Error", 0},
        {"notify node", "0008c301 0a000001", "ok", "-", RSVP_HAS_NOTIFY_REQUEST},
        {"no notify node", "0008c301 00000000", "fail", "IPv4-Address-Error", 0},
        {"status", "0008c401 80000001", "ok", "-", RSVP_HAS_ADMIN_STATUS},
        {"status cut", "0004c401", "fail", "C_Type-Error", 0},
        {"policy", "002c0e01 00080000 00240002" + kOption + kPassword + kThird, "ok", "-", RSVP_HAS_POLICY_DATA},
        {"policy without attributes", "000c0e01 00080000 00040002", "ok", "-", RSVP_HAS_POLICY_DATA},
        {"policy element of another type", "000c0e01 00080000 00040001", "fail", "-", 0},
        {"policy cut", "00080e01 00080000", "fail", "-", 0},
        {"offset past the end", "000c0e01 000d0000 00040002", "fail", "-", 0},
        {"element past the end, but for its offset", "00140e01 00000000 00100002" + kOption, "fail", "-", 0},
        {"attribute of another type", "00140e01 00080000 000c0002 00080300 00000000", "fail", "-", 0},
        {"three bytes of an attribute", "00100e01 00080000 00070002 00040100", "fail", "-", 0},
        {"attribute too long",
         "00280e01 00080000 00200002 001c0100 00000000 00000000 00000000 00000000 00000000 00000000", "ok", "-", 0},
        {"attribute past its element", "00140e01 00080000 000c0002 000c0100 00000000", "ok", "-", 0},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        ctx = {};
        StartRecording(RSVP_MSG_PATH, local);
        EXPECT_EQ(Decode(row.object), row.outcome);
        EXPECT_EQ(Recorded(local), row.recorded);
        RSVP_OBJECT_SET_S expected{};
        if (row.marks != 0)
            RSVP_SetObject(expected, row.marks);
        EXPECT_TRUE(std::equal(expected.words, expected.words + 4, ctx.mask.words));
    }
}

TEST_F(DecodeGmplsTest, Values)
{
    ASSERT_EQ(Decode("00200c06 000105dc" + kProfile), "ok");
    EXPECT_EQ(tspec.mtu, 1500);
    EXPECT_EQ(tspec.index, 2);
    EXPECT_EQ(tspec.ebs, 5000.0f);
    ASSERT_EQ(Decode("000c2502 01020304 05060708"), "ok");
    EXPECT_EQ(protection.lspFlags, 2);
    EXPECT_EQ(protection.linkFlags, 4);
    EXPECT_EQ(protection.second, 0x05060708u);

    ASSERT_EQ(Decode("002c0e01 00080000 00240002" + kOption + kPassword + kThird), "ok");
    EXPECT_EQ(policy.option.flag, 5);
    EXPECT_STREQ(static_cast<const char *>(static_cast<const void *>(policy.optionValue)), "abc");
    EXPECT_STREQ(policy.passwordText, "hello");
    EXPECT_EQ(policy.thirdWords[1], 7);
    EXPECT_EQ(policy.thirdValue[1], 'y');
}

TEST_F(DecodeGmplsTest, OnlyTheNotifyNodeMayBeRepeated)
{
    for (const char *object :
         {"00082302 00000010", "00082501 01020304", "0008c401 00000001", "000c0e01 00080000 00040002"}) {
        SCOPED_TRACE(object);
        EXPECT_EQ(Decode(object), "ok");
        EXPECT_EQ(Decode(object), "fail");
    }
    EXPECT_EQ(Decode("0008c301 0a000001"), "ok");
    EXPECT_EQ(Decode("0008c301 0a000002"), "ok");
    EXPECT_EQ(notifyNode, 0x0A000001u);
}

TEST_F(DecodeGmplsTest, EveryLengthIsReadWithinItsObject)
{
    local->frame.debugSwitch = 0;
    for (const std::string &object :
         {"00380c06 000105dc" + kProfile + kProfile, "00380906 000105dc" + kProfile + kProfile,
          std::string("00082302 00000010"), std::string("000c2502 01020304 05060708"), std::string("0008c301 0a000001"),
          std::string("0008c401 00000001"), "002c0e01 00080000 00240002" + kOption + kPassword + kThird}) {
        SCOPED_TRACE(object);
        FeedSpoiled(FromHex(object), [&](const uint8_t *spoiled, uint32_t size) {
            ctx = {};
            if (size >= 4)
                (void)Decode(spoiled, size);
        });
    }
}

TEST_F(DecodeGmplsTest, NoMemoryForThePassword)
{
    ForEachFailedAllocation([&] {
        ctx = {};
        return Decode("00180e01 00080000 00100002" + kPassword) == "ok" ? 0u : 1u;
    });
    EXPECT_STREQ(policy.passwordText, "hello");
}
