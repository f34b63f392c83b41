// The first pass over a received message: where it ends, which orders it accepts, what it takes along.
#include "basic/codec/rsvp_bas_decode_msgpart.h"
#include <algorithm>

#include "include/rsvp_local.h"
#include "tests/basic/codec/outcome.h"
#include "tests/basic/codec/packet.h"
#include "tests/support/model.h"

namespace
{
const std::string kSession = "00100107 0a000009 00000001 0a000001\n";
const std::string kHop = "000c0301 0a000102 00000007\n";
const std::string kSender = "000c0b07 0a000001 00000001\n";
const std::string kBypassSender = "000c0b07 0a010101 00000001\n"; // of a point of local repair
const std::string kFilter = "000c0a07 0a000001 00000001\n";
const std::string kBypassFilter = "000c0a07 0a010101 00000001\n";
const std::string kIntegrity = "00180401 80ff0102 03040506 0708090a 0b0c0d0e 21222324\n";
const std::string kMessageId = "000c1701 01000002 00000007\n";
const std::string kAck = "000c1801 01000002 00000007\n";
const std::string kNack = "000c1802 00000003 00000008\n";
const std::string kChallenge = "00144001 00000102 03040506 0b0c0d0e 0f101112\n";
const std::string kOther = "00080501 00007530\n";

class MsgPartTest : public ModelTest
{
  protected:
    RSVP_MSG_PART_S part{};

    MsgPartTest() { local->config.CapFlag = RSVP_CAP_SREFRESH | RSVP_CAP_RELIABLE; }
    ~MsgPartTest() override { Clear(); }

    void Clear()
    {
        for (auto *list : {&part.ackList, &part.nackList})
            for (RSVP_MSGID_ACK_NODE_S &node : *list) {
                RSVP_MSGID_ACK_NODE_S *freed = &node;
                RSVP_SListRemove(*list, freed);
                RSVP_Free(&freed, local);
            }
        part = {};
    }
    uint32_t Decode(uint32_t msgType, const uint8_t *objects, uint32_t size)
    {
        Clear();
        return RSVP_DecodeMsgPart(msgType, objects, static_cast<int32_t>(size), &part, local);
    }
    uint32_t Decode(uint32_t msgType, const std::string &objects)
    {
        Bytes bytes = FromHex(objects);
        bytes.push_back(0); // never null
        return Decode(msgType, bytes.data(), static_cast<uint32_t>(bytes.size() - 1));
    }
};
} // namespace

TEST_F(MsgPartTest, OrderOfTheObjects)
{
    const std::string badHead = "00060000 0000";
    struct {
        const char *name;
        uint32_t msgType;
        std::string objects;
        std::string outcome;
        const char *recorded; // kind of bad packet
        std::vector<uint32_t> marks;
    } const rows[] = {
        {"nothing", RSVP_MSG_RESV, "000102", "ok", "-", {}},
        {"Path up to its record route",
         RSVP_MSG_PATH,
         kSession + kHop + kSender + "000c1501 01080a00 01022000" + badHead,
         "ok",
         "-",
         {RSVP_HAS_SESSION, RSVP_HAS_HOP, RSVP_HAS_SENDER_TEMPLATE}},
        {"Path with a record route without a hop",
         RSVP_MSG_PATH,
         kSession + "00081501 00000000",
         "drop",
         "-",
         {RSVP_HAS_SESSION}},
        {"Resv up to its filter",
         RSVP_MSG_RESV,
         kSession + kHop + kFilter + badHead,
         "ok",
         "-",
         {RSVP_HAS_SESSION, RSVP_HAS_HOP}},
        {"bad filter",
         RSVP_MSG_RESV,
         kSession + kHop + "000c0a08 0a000001 00000003",
         "drop",
         "Resv-FilterSpec-Error",
         {RSVP_HAS_SESSION, RSVP_HAS_HOP}},
        {"bad head", RSVP_MSG_RESV, kSession + badHead, "drop", "Length-Error", {RSVP_HAS_SESSION}},
        {"session C-Type", RSVP_MSG_RESV, "00100108 0a000009 00000005 0a000001", "drop", "-", {}},
        {"two sessions", RSVP_MSG_RESV, kSession + kSession, "drop", "-", {RSVP_HAS_SESSION}},
        {"Notify for two sessions", RSVP_MSG_NOTIFY, kSession + kSession + badHead, "ok", "-", {RSVP_HAS_SESSION}},
        {"all that leads",
         RSVP_MSG_RESV,
         kIntegrity + kAck + kNack + kMessageId + kSession + kFilter,
         "ok",
         "-",
         {RSVP_HAS_SESSION, RSVP_HAS_INTEGRITY, RSVP_HAS_MESSAGE_ID_ACK, RSVP_HAS_MESSAGE_ID_NACK}},
        {"integrity behind acknowledgement",
         RSVP_MSG_RESV,
         "00040101" + kAck + kIntegrity + kSession,
         "ok",
         "-",
         {RSVP_HAS_SESSION, RSVP_HAS_INTEGRITY, RSVP_HAS_MESSAGE_ID_ACK}},
        {"integrity behind session", RSVP_MSG_RESV, kSession + kIntegrity, "drop", "-", {RSVP_HAS_SESSION}},
        {"integrity behind another object", RSVP_MSG_RESV, kOther + kIntegrity, "drop", "-", {}},
        {"two integrity objects", RSVP_MSG_RESV, kIntegrity + kIntegrity, "drop", "-", {RSVP_HAS_INTEGRITY}},
        {"acknowledgement behind session", RSVP_MSG_RESV, kSession + kAck, "drop", "-", {RSVP_HAS_SESSION}},
        {"identifier behind hop", RSVP_MSG_RESV, kHop + kMessageId, "drop", "-", {RSVP_HAS_HOP}},
        {"acknowledgement C-Type", RSVP_MSG_ACK, "000c1803 01000002 00000007", "drop", "C_Type-Error", {}},
        {"acknowledgement cut", RSVP_MSG_ACK, "00081801 01000002", "drop", "Length-Error", {}},
        {"Srefresh up to its identifier", RSVP_MSG_SREFRESH, kMessageId + badHead, "ok", "-", {RSVP_HAS_MESSAGE_ID}},
        {"Srefresh with a bad identifier", RSVP_MSG_SREFRESH, "00081701 01000002", "fail", "C_Type-Error", {}},
        {"PathErr beyond its identifier", RSVP_MSG_PATHERR, kMessageId + kSession, "ok", "-", {RSVP_HAS_SESSION}},
        {"Challenge",
         RSVP_MSG_CHALLENGE,
         kMessageId + kChallenge + badHead,
         "ok",
         "-",
         {RSVP_HAS_MESSAGE_ID, RSVP_HAS_CHALLENGE}},
        {"Challenge with two identifiers",
         RSVP_MSG_CHALLENGE,
         kMessageId + kMessageId,
         "drop",
         "-",
         {RSVP_HAS_MESSAGE_ID}},
        {"integrity of another C-Type",
         RSVP_MSG_RESV,
         "00180402 80ff0102 03040506 0708090a 0b0c0d0e 21222324" + kSession,
         "ok",
         "C_Type-Error",
         {RSVP_HAS_SESSION}},
        {"integrity with a digest of 64 bytes",
         RSVP_MSG_RESV,
         "00540401" + std::string(160, '1') + kSession,
         "ok",
         "-",
         {RSVP_HAS_SESSION, RSVP_HAS_INTEGRITY}},
        {"integrity with a longer digest",
         RSVP_MSG_RESV,
         "00580401" + std::string(168, '1') + kSession,
         "drop",
         "-",
         {}},
        {"integrity without digest", RSVP_MSG_RESV, "00140401 80ff0102 03040506 0708090a 0b0c0d0e", "drop", "-", {}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        StartRecording(row.msgType, local);
        EXPECT_EQ(Outcome(Decode(row.msgType, row.objects)), row.outcome);
        EXPECT_EQ(Recorded(local), row.recorded);
        RSVP_OBJECT_SET_S expected{};
        for (uint32_t mark : row.marks)
            RSVP_SetObject(expected, mark);
        EXPECT_TRUE(std::ranges::equal(part.mask.words, expected.words));
    }
}

TEST_F(MsgPartTest, WhatIsTakenAlong)
{
    ASSERT_EQ(Decode(RSVP_MSG_PATH, kIntegrity + kAck + kNack + kAck + kSession + kHop + "0008ffff 03000000" + kSender),
              0u);
    EXPECT_EQ(part.integrity.flags, 0x80);
    EXPECT_EQ(part.integrity.keyId[5], 6);
    EXPECT_EQ(part.integrity.sequence[7], 14);
    EXPECT_EQ(part.integrity.digest[3], 0x24);
    EXPECT_EQ(part.integrity.digestLength, 4);
    ASSERT_EQ(RSVP_SListSize(part.ackList), 2u);
    ASSERT_EQ(RSVP_SListSize(part.nackList), 1u);
    const RSVP_MSGID_ACK_NODE_S *ack = RSVP_SListFirst(part.ackList);
    EXPECT_EQ(ack->flags, 1);
    EXPECT_EQ(ack->epoch, 2u);
    EXPECT_EQ(ack->id, 7u);
    EXPECT_EQ(part.session.tunnelId, 1);
    EXPECT_EQ(part.hop.address, 0x0A000102u);
    EXPECT_EQ(part.orluAbility, 3);
    EXPECT_EQ(part.senderTemplate.lspId, 1);

    local->config.CapFlag = RSVP_CAP_RELIABLE;
    EXPECT_EQ(Decode(RSVP_MSG_ACK, kAck + kNack), 0u);
    EXPECT_EQ(RSVP_SListSize(part.ackList), 1u);
    EXPECT_EQ(RSVP_SListSize(part.nackList), 0u);
    local->config.CapFlag = 0;
    EXPECT_EQ(Decode(RSVP_MSG_ACK, kAck), 0u);
    EXPECT_EQ(RSVP_SListSize(part.ackList), 0u);

    EXPECT_EQ(Decode(RSVP_MSG_CHALLENGE, kChallenge), 0u);
    EXPECT_EQ(part.challenge.cookie[7], 0x12);
}

TEST_F(MsgPartTest, LspsThatTravelOverABypassAreRecognised)
{
    AddCache({.lspId = 1}, RSVP_CACHE_PATH_RECV);
    AddCache({.lspId = 1}, RSVP_CACHE_PATH_SEND)->isFrrInUse = 1;
    AddCache({.lspId = 2}, RSVP_CACHE_PATH_SEND);
    struct {
        const char *name;
        uint32_t msgType;
        std::string objects;
        uint32_t isFrrInUse;
    } const rows[] = {
        {"Path from its ingress", RSVP_MSG_PATH, kSession + kSender, 0},
        {"Path from a point of local repair", RSVP_MSG_PATH, kSession + kBypassSender, 1},
        {"Path without a sender", RSVP_MSG_PATH, kSession, 0},
        {"Path with a hop that uses its protection", RSVP_MSG_PATH, kSession + kSender + "000c1501 01080a00 01022002",
         1},
        {"Path with a hop that is protected", RSVP_MSG_PATH, kSession + kSender + "000c1501 01080a00 01022001", 0},
        {"PathTear known by its sender", RSVP_MSG_PATHTEAR, kSession + kSender, 0},
        {"PathTear known by its ingress", RSVP_MSG_PATHTEAR, kSession + kBypassSender, 1},
        {"Resv of a protected LSP", RSVP_MSG_RESV, kSession + kFilter, 1},
        {"Resv of another", RSVP_MSG_RESV, kSession + "000c0a07 0a000001 00000002", 0},
        {"Resv of an unknown sender", RSVP_MSG_RESV, kSession + kBypassFilter, 0},
        {"Hello", RSVP_MSG_HELLO, kSession + kFilter, 0},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        EXPECT_EQ(Decode(row.msgType, row.objects), 0u);
        EXPECT_EQ(part.isFrrInUse, row.isFrrInUse);
    }
}

TEST_F(MsgPartTest, SpoiledMessagesAreReadWithinTheirBounds)
{
    const std::string objects = kIntegrity + kAck + kNack + kMessageId + kChallenge + kSession + kHop +
                                "0008ffff 03000000" + kSender + "000c1501 01080a00 01022002";
    for (uint32_t msgType : {RSVP_MSG_PATH, RSVP_MSG_RESV, RSVP_MSG_CHALLENGE, RSVP_MSG_SREFRESH}) {
        SCOPED_TRACE(msgType);
        FeedSpoiled(FromHex(objects), [&](const uint8_t *bytes, uint32_t size) { (void)Decode(msgType, bytes, size); });
    }
}

TEST_F(MsgPartTest, ShortageOfMemoryRefusesTheMessage)
{
    ForEachFailedAllocation([&] {
        uint32_t result = Decode(RSVP_MSG_ACK, kAck + kNack);
        Clear();
        return result;
    });
}
