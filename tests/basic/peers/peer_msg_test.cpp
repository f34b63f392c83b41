// The outer form of peer messages.
#include "basic/peers/rsvp_bas_peer_msg.h"

#include <gtest/gtest.h>

#include "tests/support/hex.h"

TEST(PeerMsg, HasItsLengthsAndFlagsWhateverTheBufferHeld)
{
    for (bool isResponse : {false, true}) {
        Bytes buffer(24, 0xFF);
        RSVP_WRITER_S io{buffer.data(), buffer.data() + buffer.size(), true};
        {
            auto msg = isResponse ? RSVP_BeginPeerResponse(io, 9, 5) : RSVP_BeginPeerRequest(io, 9, 5);
            auto outer = RSVP_BeginPeerTlv(io, 1);
            auto inner = RSVP_BeginPeerTlv(io, 2);
            WIRE_U32(7u);
        }
        EXPECT_TRUE(io.ok);
        EXPECT_EQ(buffer, FromHex(std::string("0018") + (isResponse ? "80" : "01") +
                                  "09 00000005 00000000  0001 0008  0002 0004 00000007"));
    }
}

TEST(PeerMsg, IsWalkedUpToTheFirstTlvThatDoesNotFit)
{
    const struct {
        const char *name;
        const char *length;
        const char *tlvs;
        bool isOfWords;
        const char *seen;
    } rows[] = {
        {"header only", "000c", "", false, "ok"},
        {"empty and odd values", "0016", "00010000 00020002abcd", false, "1 2 ok"},
        {"value too long", "0018", "00010000 00020008 00000000", false, "1 bad"},
        {"header cut", "0012", "00010000 0002", false, "1 bad"},
        {"longer than what came", "0014", "00010000", false, "bad"},
        {"shorter than its header", "0008", "00010000", false, "bad"},
        {"no whole words", "001a", "0001000400000000 00020002abcd", true, "1 bad"},
    };
    for (const auto &row : rows) {
        const Bytes msg = FromHex(std::string(row.length) + "0109 00000001 00000000" + row.tlvs);
        RSVP_PEER_MSG_HEAD_S head;
        RSVP_READER_S in = RSVP_OpenPeerMsg(msg.data(), msg.size(), &head);
        std::string seen;
        for (RSVP_PEER_TLV_S tlv; row.isOfWords ? RSVP_NextPeerWordTlv(in, &tlv) : RSVP_NextPeerTlv(in, &tlv);)
            seen += std::to_string(tlv.type) + " ";
        EXPECT_EQ(seen + (in.ok ? "ok" : "bad"), row.seen) << row.name;
    }
}
