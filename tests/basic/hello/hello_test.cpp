// Hello messages: encoding, decoding, and where they are accepted.
#include "basic/hello/rsvp_bas_hello.h"

#include "basic/hello/rsvp_bas_gr.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "tests/basic/codec/codec_test.h"
#include "tests/basic/codec/packet.h"

namespace
{
constexpr uint32_t kIf = 7;

// One msg serves a whole test: the constructor prepares it for encoding, and Decode prepares it
// again before each packet, so a test can feed many packets in turn without making a new record.
// The packet buffer, its length and local come from the base fixture.
class HelloTest : public CodecTest
{
  protected:
    RSVP_COMM_MSG_S msg;

    HelloTest() { EXPECT_EQ(RSVP_InitCommStruct(&msg, RSVP_MSG_HELLO, local), 0u); }

    uint32_t Decode(const std::string &objects)
    {
        // Fields and presence bits of the packet decoded before would otherwise remain in msg, and
        // the checks on the mask would see them.
        RSVP_InitCommStruct(&msg, RSVP_MSG_HELLO, local);
        Bytes packet = PacketOf(RSVP_MSG_HELLO, objects);
        return RSVP_DecodeHelloMsg(packet.data(), static_cast<uint32_t>(packet.size()), &msg, local);
    }
};
} // namespace

TEST_F(HelloTest, EncodesWhatTheRecordHolds)
{
    msg.srcAddr = 0x0A000001;
    msg.dstAddr = 0x0A000002;
    msg.ipTtl = 1;
    msg.head.sendTtl = 1;
    msg.head.versionFlags = 0x10;
    msg.hello = {RSVP_HELLO_REQUEST, 0x11, 0x22, 0, 0, 4, 0};
    // The record already holds a 4 for the capability object, but what is written depends on the
    // presence bits: with this bit alone, one object follows the common header.
    RSVP_MarkPresent(&msg, RSVP_HAS_HELLO);
    // 0x28 is the IP length, 20 bytes of IP header and 20 of RSVP; 0x14 in the last header word is
    // the RSVP part, 8 bytes of common header and a 12 byte HELLO. Both checksums are still 0
    // here.
    EXPECT_EQ(Encode(&msg), "45c00028 00000000 012e0000 0a000001 0a000002\n"
                            "10140000 01000014\n"
                            "000c1601 00000011 00000022\n");
    RSVP_MarkPresent(&msg, RSVP_HAS_RESTART_CAP);
    RSVP_MarkPresent(&msg, RSVP_HAS_CAPABILITY);
    msg.hello.cType = RSVP_HELLO_ACK;
    EXPECT_EQ(Encode(&msg), "45c0003c 00000000 012e0000 0a000001 0a000002\n"
                            "10140000 01000028\n"
                            "000c1602 00000011 00000022\n"
                            "000c8301 00000000 00000000\n"
                            "00088401 00000004\n");
    // The length counts the IP header too: 20 + 8 + 12 + 12 + 8 = 60, the 0x3c of the first word.
    EXPECT_EQ(msg.packetLength, 60u);

    // HELLO is still marked as present, so it is the C-Type that is refused here; afterwards the
    // empty mask is refused because no HELLO is left to send.
    msg.hello.cType = 3;
    EXPECT_EQ(Encode(&msg), "fail");
    msg.mask = {};
    EXPECT_EQ(Encode(&msg), "fail");
    EXPECT_EQ(TakeAssertions(), 2u);
}

TEST_F(HelloTest, DecodesWhatItAccepts)
{
    static const std::string kHello = "000c1601 00000011 00000022";
    struct {
        const char *name;
        std::string objects;
        uint32_t result;
        // The mask adds up bits: 0x200000 for the HELLO, 0x400000 for the restart object, 0x800000
        // for the capability. So 0xE00000 stands for all three, and a failed decode must leave 0.
        uint32_t mask;
        const char *traces;
    } const rows[] = {
        {"hello", kHello, 0, 0x200000, ""},
        {"graceful restart", kHello + "000c8301 00000033 00000044 00088401 000000ff", 0, 0xE00000, ""},
        {"short restart", kHello + "00088301 00000033", 0, 0x200000, "encounter invalid object length.\n"},
        {"restart twice", kHello + "000c8301 00000033 00000044 000c8301 00000055 00000066", 0, 0x600000, ""},
        {"C-Type 3", "000c1603 00000011 00000022", 10000, 0, "Missing mandatory\n"},
        {"C-Type 0", "000c1600 00000011 00000022", 10000, 0, "Missing mandatory\n"},
        {"short hello", "00081601 00000011", 10000, 0, "encounter invalid object length.\nMissing mandatory\n"},
        {"nothing", "", 10000, 0, "Missing mandatory\n"},
        {"empty object between", "00041601" + kHello, 0, 0x200000, "Null object header\n"},
        {"unknown object", "0008c801 00000000" + kHello, 0, 0x200000, "Unexpected object\n"},
        {"length 6", kHello + "00061601 00000000", 10000, 0, "Invalid object length.\n"},
        {"two bytes left", kHello + "0004", 0, 0x200000, ""},
    };
    // The rows compare trace texts as well, so both switches are set before the first decode.
    local->frame.debugSwitch = RSVP_DBG_ERROR | RSVP_DBG_OBJECT;
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        EXPECT_EQ(Decode(row.objects), row.result);
        EXPECT_EQ(msg.mask.words[0], row.mask);
        EXPECT_EQ(Traces({"encounter invalid object length.", "Missing mandatory", "Null object header",
                          "Unexpected object", "Invalid object length."}),
                  row.traces);
        if (row.result == 0) {
            EXPECT_EQ(msg.hello.srcInstance, 0x11u);
            EXPECT_EQ(msg.hello.dstInstance, 0x22u);
        }
    }
    // A second HELLO behind the others shows which one counts: its C-Type replaces the first, its
    // instances do not.
    EXPECT_EQ(Decode(kHello + "000c8301 00000033 00000044 00088401 000000ff 000c1602 00000077 00000088"), 0u);
    EXPECT_EQ(msg.hello.cType, RSVP_HELLO_ACK) << "of the last HELLO";
    EXPECT_EQ(msg.hello.srcInstance, 0x11u) << "of the first";
    EXPECT_EQ(msg.hello.restartTime, 0x33u);
    EXPECT_EQ(msg.hello.recoveryTime, 0x44u);
    // Of the 0xff in the packet the low three bits are kept: 0xff & 7 = 7.
    EXPECT_EQ(msg.hello.capabilityFlags, 7u);
    // The object text holds none of these values: addresses and TTL are taken from the IP header
    // that PacketOf puts in front.
    EXPECT_EQ(msg.srcAddr, 0x0A000102u);
    EXPECT_EQ(msg.dstAddr, 0x0A000009u);
    EXPECT_EQ(msg.ipTtl, 64);
}

TEST_F(HelloTest, ReadsNothingOutsideASpoiledHello)
{
    Bytes good = PacketOf(RSVP_MSG_HELLO, "000c1601 00000011 00000022 000c8301 00000033 00000044 00088401 000000ff");
    FeedSpoiled(good, [&](const uint8_t *packet, uint32_t size) {
        // The result is ignored below, as a damaged packet may be refused or still decode; what
        // counts is where the decoder reads.
        RSVP_InitCommStruct(&msg, RSVP_MSG_HELLO, local);
        (void)RSVP_DecodeHelloMsg(packet, size, &msg, local);
    });
}

TEST_F(HelloTest, IsValidWhereHellosAreWanted)
{
    RSVP_IFENTRY_S *ifEntry = nullptr;
    ASSERT_EQ(RSVP_CreateIfEntry(kIf, &ifEntry, local), RSVP_OK);
    msg.inIfIndex = kIf;
    msg.dstAddr = 0x0A000009;
    EXPECT_EQ(RSVP_ValidateHelloMsg(&msg, local), RSVP_ERR);
    ifEntry->helloEnable = 1;
    EXPECT_EQ(RSVP_ValidateHelloMsg(&msg, local), RSVP_OK);
    msg.dstAddr = local->LsrId; // hello at the interface does not count
    EXPECT_EQ(RSVP_ValidateHelloMsg(&msg, local), RSVP_ERR);
    local->hello.GrSupport = 1;
    EXPECT_EQ(RSVP_ValidateHelloMsg(&msg, local), RSVP_OK);
    // Interface and router both accept hellos by now, so the refusal that follows is due to the
    // interface index, for which there is no entry.
    msg.dstAddr = 0x0A000009;
    msg.inIfIndex = kIf + 1;
    EXPECT_EQ(RSVP_ValidateHelloMsg(&msg, local), RSVP_ERR);
    RSVP_DeleteIfEntryByPointer(ifEntry, local);
}

TEST_F(HelloTest, RecoveryLabel)
{
    const uint32_t label = 0x12345;
    EXPECT_EQ(RSVP_EncRecoveryLabelObjProc(&label, buffer.data(), &length, local), 0u);
    // Four bytes of object header and one word of label make the length 8; the label goes into the
    // word unshifted.
    EXPECT_EQ(Words(buffer.data(), length), "00082201 00012345\n");
}
