// What one transmission does to a stored packet.
#include "basic/codec/rsvp_bas_encode_send.h"

#include <algorithm>
#include <numeric>

#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_auth.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_packet.h"
#include "platform/secrets.h"
#include "platform/sim/secrets.h"
#include "tests/basic/codec/codec_test.h"

// A stored packet with what is needed to send it. pkt points into stored, so a test that resizes
// stored has to set pkt.pucPkt again.
class SendTest : public CodecTest
{
  protected:
    // An Ack-like packet: both headers and one object. Its checksum field holds what an earlier completion left.
    std::vector<uint8_t> stored = {0x45, 0xC0, 0,    36,   0,   0, 0, 0,  64, 46, 0, 0, 10, 0, 0, 1, 10, 0, 0, 9, // IP
                                   0x10, 13,   0x55, 0x55, 255, 0, 0, 16, // RSVP
                                   0,    8,    210,  3,    1,   2, 3, 4};
    RSVP_PKT_INFO_S pkt{};
    RSVP_CFG_AUTH_S auth{};
    RSVP_ADDR_S sendAddr{};

    SendTest()
    {
        pkt.ucMsgType = RSVP_MSG_ACK;
        pkt.pucPkt = stored.data();
        auth.mode = RSVP_AUTH_MODE_KEY;
        auth.handshake = 1;
        // copy() writes no terminator; the text ends because auth was zeroed before.
        EncryptSecret("secret", CRYPT_LABEL_AUTH).copy(auth.keyText, sizeof(auth.keyText));
        sendAddr.address = 0x0A000001;
        std::iota(sendAddr.authKeyId, sendAddr.authKeyId + 6, uint8_t{1});
    }

    // The one's complement sum over bytes with a right checksum is all ones.
    static uint32_t Sum(const uint8_t *bytes, size_t size)
    {
        uint32_t sum = 0;
        for (size_t i = 0; i < size; i++)
            sum += i % 2 == 0 ? bytes[i] * 256u : bytes[i];
        // Adds the carries back in until 16 bits are left: 0x1FFFE becomes 0xFFFE + 1 = 0xFFFF.
        while (sum >> 16 != 0)
            sum = (sum & 0xFFFF) + (sum >> 16);
        return sum;
    }
};

TEST_F(SendTest, PlainPacketIsCompletedInPlace)
{
    // The flag 0x01 beside version 1 is set only for a capable router while fast reroute is not in
    // use. All rows work on the same bytes, so the third also shows that the flag of the second is
    // taken away again.
    struct {
        uint8_t capable;
        uint8_t frrInUse;
        uint8_t flags;
    } const rows[] = {{0, 0, 0x10}, {1, 0, 0x11}, {1, 1, 0x10}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.capable * 10 + row.frrInUse);
        local->config.CapFlag = row.capable;
        pkt.ucFrrInUse = row.frrInUse;
        ASSERT_EQ(RSVP_ReEncodePacket(&pkt, nullptr, nullptr, nullptr, local), 0u);
        EXPECT_EQ(pkt.pucPkt, stored.data());
        EXPECT_EQ(pkt.usPktLen, 36);
        EXPECT_EQ(stored[20], row.flags);
        EXPECT_EQ(Sum(stored.data(), 20), 0xFFFFu);
        // Comes out right only if the old checksum, 0x5555 at first, is not summed into the new
        // one.
        EXPECT_EQ(Sum(stored.data() + 20, 16), 0xFFFFu);
    }
}

TEST_F(SendTest, MessageIdIsInsertedBehindTheCommonHeader)
{
    pkt.uiMsgIdEpoch = 0xABCDEF;
    pkt.uiMsgId = 7;
    pkt.ucMsgIdFlags = 1;
    // With an identifier to insert, the result is built in the packet buffer and the stored bytes
    // must stay as they were.
    const std::vector<uint8_t> before = stored;
    ASSERT_EQ(RSVP_ReEncodePacket(&pkt, nullptr, nullptr, nullptr, local), 0u);
    EXPECT_EQ(pkt.pucPkt, buffer.data());
    // The object adds 12 bytes: 36 become 48 in all, and the common header's length goes from 16
    // to 28, or 0x1c.
    EXPECT_EQ(pkt.usPktLen, 48);
    EXPECT_EQ(Words(pkt.pucPkt + 26, 2), "001c\n"); // the common header's length
    // The flags fill the top byte in front of the 24-bit epoch: 1 and 0xABCDEF give 01abcdef.
    EXPECT_EQ(Words(pkt.pucPkt + 28, 20), "000c1701 01abcdef 00000007 0008d203 01020304\n");
    EXPECT_EQ(Sum(pkt.pucPkt, 20), 0xFFFFu);
    EXPECT_EQ(Sum(pkt.pucPkt + 20, 28), 0xFFFFu);
    EXPECT_EQ(stored, before);
}

TEST_F(SendTest, PacketThatGrowsBeyondItsLengthFieldIsNotSent)
{
    pkt.uiMsgIdEpoch = 1;
    // 65532 and the 12 bytes of the identifier make 65544, more than a 16-bit length can hold.
    stored.resize(65532);
    // The resize may have moved the bytes.
    pkt.pucPkt = stored.data();
    stored[2] = 0xFF;
    stored[3] = 0xFC;
    const std::vector<uint8_t> before = stored;
    EXPECT_EQ(RSVP_ReEncodePacket(&pkt, nullptr, nullptr, nullptr, local), RSVP_ERR);
    EXPECT_EQ(stored, before);

    stored[3] = 0xF0; // 65520: the identifier just fits
    EXPECT_EQ(RSVP_ReEncodePacket(&pkt, nullptr, nullptr, nullptr, local), 0u);
    EXPECT_EQ(pkt.usPktLen, 65532);
}

TEST_F(SendTest, AuthenticatedPacketWithoutItsAddressIsNotSent)
{
    EXPECT_EQ(RSVP_ReEncodePacket(&pkt, &auth, nullptr, nullptr, local), RSVP_ERR);
    EXPECT_EQ(TakeAssertions(), 1u);
    // The old checksum is still there, so the refusal came before anything was written.
    EXPECT_EQ(stored[22], 0x55);
}

TEST_F(SendTest, IntegrityStandsInFrontAndUsesUpOneNumber)
{
    pkt.uiMsgIdEpoch = 0xABCDEF;
    pkt.uiMsgId = 7;
    // One below all ones. The packet carries this number, the next would be 0xFFFFFFFF, and that
    // is skipped: the high word becomes 6 and the low one 0.
    sendAddr.authSeqHigh = 5;
    sendAddr.authSeqLow = 0xFFFFFFFE;
    ASSERT_EQ(RSVP_ReEncodePacket(&pkt, &auth, nullptr, &sendAddr, local), 0u);
    // 36 bytes of INTEGRITY and 12 of MESSAGE_ID. The common header's length grows alike, from 16
    // to 64, or 0x40, and its checksum is 0.
    EXPECT_EQ(pkt.usPktLen, 36 + 48);
    EXPECT_EQ(Words(pkt.pucPkt + 20, 28), "100d0000 ff000040 00240401 80000102 03040506 00000005 fffffffe\n");
    EXPECT_EQ(Words(pkt.pucPkt + 48, 16), "2f571758 2271aa21 def31bed 318126c8\n"); // HMAC-MD5 of all that follows IP
    EXPECT_EQ(Words(pkt.pucPkt + 64, 20), "000c1701 00abcdef 00000007 0008d203 01020304\n");
    EXPECT_EQ(Sum(pkt.pucPkt, 20), 0xFFFFu);
    EXPECT_EQ(sendAddr.authSeqHigh, 6u); // all ones is left out
    EXPECT_EQ(sendAddr.authSeqLow, 0u);
}

TEST_F(SendTest, OnlyANewHighWordIsOfferedToTheStandby)
{
    // The first row only counts up to 0xFFFFFFFE. The second makes a new high word and gives the
    // trace. The third does so too, but its sending address is the LSR ID, and no trace for the
    // interface may appear.
    const struct {
        uint32_t low;
        uint32_t lsrId;
        bool isWithInterface;
    } rows[] = {{0xFFFFFFFD, 1, false}, {0xFFFFFFFE, 1, true}, {0xFFFFFFFE, sendAddr.address, false}};
    RSVP_IFENTRY_S ifEntry{};
    local->frame.debugSwitch = RSVP_DBG_EVENT;
    for (const auto &row : rows) {
        // An earlier round may have left this pointing into the packet buffer.
        pkt.pucPkt = stored.data();
        sendAddr.authSeqLow = row.low;
        local->LsrId = row.lsrId;
        ASSERT_EQ(RSVP_ReEncodePacket(&pkt, &auth, &ifEntry, &sendAddr, local), 0u);
        EXPECT_EQ(Traces({"No need to realbkp ifentry"}) != "", row.isWithInterface) << row.low << " " << row.lsrId;
    }
}

TEST_F(SendTest, PacketThatStandsInThePacketBufferIsMovedApart)
{
    // Source and destination are the same buffer here. INTEGRITY takes the 36 bytes from 28 on,
    // where the object stands, so the object has to be moved first; its two words must come out
    // whole at the end.
    std::copy(stored.begin(), stored.end(), buffer.begin());
    pkt.pucPkt = buffer.data();
    ASSERT_EQ(RSVP_ReEncodePacket(&pkt, &auth, nullptr, &sendAddr, local), 0u);
    EXPECT_EQ(Words(pkt.pucPkt + 48, 24), "f237cc90 56018b15 79526a81 f9d0189a 0008d203 01020304\n");
}
