// The first pass over a received message: where it ends, which orders it accepts, what it takes along.
#include "basic/codec/rsvp_bas_decode_msgpart.h"

#include "include/rsvp_local.h"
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
        uint32_t result;
        uint32_t mask[2];
    } const rows[] = {
        {"nothing", RSVP_MSG_RESV, "000102", 0, {0, 0}},
        {"Path up to its record route",
         RSVP_MSG_PATH,
         kSession + kHop + kSender + "000c1501 01080a00 01022000" + badHead,
         0,
         {0x403, 0}},
        {"Path with a record route without a hop", RSVP_MSG_PATH, kSession + "00081501 00000000", 2, {1, 0}},
        {"Resv up to its filter", RSVP_MSG_RESV, kSession + kHop + kFilter + badHead, 0, {3, 0}},
        {"bad filter", RSVP_MSG_RESV, kSession + kHop + "000c0a08 0a000001 00000003", 2, {3, 0}},
        {"bad head", RSVP_MSG_RESV, kSession + badHead, 2, {1, 0}},
        {"session C-Type", RSVP_MSG_RESV, "00100108 0a000009 00000005 0a000001", 2, {0, 0}},
        {"two sessions", RSVP_MSG_RESV, kSession + kSession, 2, {1, 0}},
        {"Notify for two sessions", RSVP_MSG_NOTIFY, kSession + kSession + badHead, 0, {1, 0}},
        {"all that leads", RSVP_MSG_RESV, kIntegrity + kAck + kNack + kMessageId + kSession + kFilter, 0, {5, 0xC0}},
        {"integrity behind acknowledgement", RSVP_MSG_RESV, "00040101" + kAck + kIntegrity + kSession, 0, {5, 0x40}},
        {"integrity behind session", RSVP_MSG_RESV, kSession + kIntegrity, 2, {1, 0}},
        {"integrity behind another object", RSVP_MSG_RESV, kOther + kIntegrity, 2, {0, 0}},
        {"two integrity objects", RSVP_MSG_RESV, kIntegrity + kIntegrity, 2, {4, 0}},
        {"acknowledgement behind session", RSVP_MSG_RESV, kSession + kAck, 2, {1, 0}},
        {"identifier behind hop", RSVP_MSG_RESV, kHop + kMessageId, 2, {2, 0}},
        {"acknowledgement C-Type", RSVP_MSG_ACK, "000c1803 01000002 00000007", 2, {0, 0}},
        {"acknowledgement cut", RSVP_MSG_ACK, "00081801 01000002", 2, {0, 0}},
        {"Srefresh up to its identifier", RSVP_MSG_SREFRESH, kMessageId + badHead, 0, {0, 0x20}},
        {"Srefresh with a bad identifier", RSVP_MSG_SREFRESH, "00081701 01000002", 10000, {0, 0}},
        {"PathErr up to its identifier", RSVP_MSG_PATHERR, kMessageId + badHead, 0, {0, 0}},
        {"Challenge", RSVP_MSG_CHALLENGE, kMessageId + kChallenge + badHead, 0, {0, 0x8020}},
        {"Challenge with two identifiers", RSVP_MSG_CHALLENGE, kMessageId + kMessageId, 2, {0, 0x20}},
        {"integrity of another C-Type",
         RSVP_MSG_RESV,
         "00180402 80ff0102 03040506 0708090a 0b0c0d0e 21222324" + kSession,
         0,
         {1, 0}},
        {"integrity with a digest of 64 bytes",
         RSVP_MSG_RESV,
         "00540401" + std::string(160, '1') + kSession,
         0,
         {5, 0}},
        {"integrity with a longer digest", RSVP_MSG_RESV, "00580401" + std::string(168, '1') + kSession, 2, {0, 0}},
        {"integrity without digest", RSVP_MSG_RESV, "00140401 80ff0102 03040506 0708090a 0b0c0d0e", 2, {0, 0}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        EXPECT_EQ(Decode(row.msgType, row.objects), row.result);
        EXPECT_EQ(part.mask.words[0], row.mask[0]);
        EXPECT_EQ(part.mask.words[1], row.mask[1]);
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
