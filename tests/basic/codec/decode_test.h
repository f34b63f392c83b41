// Messages of every type, decoded from objects written by hand, and what became of them as text.
#pragma once
#include "tests/basic/codec/codec_test.h"
#include "tests/basic/codec/packet.h"
#include "tests/support/decode_any.h"

namespace
{
// Each constant is one object as hex words, and the first word holds length, class and C-Type:
// 00100107 is 16 bytes, class 1, C-Type 7. A text's length field must match its own bytes.
const std::string kSession = "00100107 0a000009 00000005 0a000001\n";
const std::string kP2mpSession = "0010010d 00000063 00000005 0a000001\n";
const std::string kHop = "000c0301 0a000102 00000007\n";
const std::string kTime = "00080501 00007530\n";
const std::string kError = "000c0601 0a000102 04180006\n";
const std::string kFf = "00080801 0000000a\n";
const std::string kSe = "00080801 00000012\n";
const std::string kFlowSpec = "00240902 00000007 05000006 7f000005 447a0000 44fa0000 453b8000 00000001 000005dc\n";
const std::string kFilter = "000c0a07 0a000001 00000003\n";
// Differs from kFilter only in the LSP ID, 4 instead of 3, so that Flows() can tell two senders
// apart.
const std::string kOtherFilter = "000c0a07 0a000001 00000004\n";
const std::string kP2mpFilter = "00140a0c 0a000001 00000003 0a000002 00000008\n";
const std::string kLabel = "00081001 00000011\n";
const std::string kSender = "000c0b07 0a000001 00000003\n";
const std::string kP2mpSender = "00140b0c 0a000001 00000003 0a000002 00000008\n";
const std::string kTspec = "00240c02 00000007 01000006 7f000005 447a0000 44fa0000 453b8000 00000001 000005dc\n";
const std::string kIntegrity = "00180401 00000102 03040506 0708090a 0b0c0d0e 21222324\n";
const std::string kMessageId = "000c1701 01000002 00000007\n";
const std::string kAck = "000c1801 00000001 00000008\n";
const std::string kDownReason = "0010fcc5 0a000102 0a000101 05020003\n";
// Class 0xca has both top bits set, the range in which RSVP forwards a class it does not know.
const std::string kUnknown = "000cca03 deadbeef 00000001\n"; // to be sent on
} // namespace

class DecodeTest : public CodecTest
{
  protected:
    RSVP_COMM_MSG_S msg{};
    RSVP_DECODE_CTX_S ctx{};
    RSVP_RESV_DECODE_INFO_S info{}; // the first pass of a ResvTear

    DecodeTest()
    {
        local->frame.debugSwitch = RSVP_DBG_ALL;
        local->config.CapFlag = RSVP_CAP_SREFRESH;
    }
    ~DecodeTest() override { Clear(0); }

    // Releases what the last decoding left and prepares for the next. With msgType 0 it only
    // releases, which is what the destructor needs.
    void Clear(uint8_t msgType)
    {
        RSVP_FreeCommStruct(&msg, 0, local);
        for (RSVP_RESV_FLOW_INFO_S &flow : info.flowList)
            RSVP_FREES2LList(nullptr, &flow.s2lList, local);
        // This forgets the pointers in flowList, so the leaf lists must be freed before it.
        info = {};
        // nextFree points into info itself, so it has to be set again after each reset.
        info.nextFree = info.pool;
        ctx = {};
        if (msgType != 0)
            RSVP_InitCommStruct(&msg, msgType, local);
    }

    // The core side's decoding, and that of a ResvConf.
    std::string Decode(uint8_t msgType, const uint8_t *packet, uint32_t size)
    {
        Clear(msgType);
        uint32_t result = DecodeWhole(msgType, packet, size, &msg, &ctx, local);
        return Outcome(result, ctx);
    }
    std::string Decode(uint8_t msgType, const std::string &objects)
    {
        Bytes packet = PacketOf(msgType, objects);
        return Decode(msgType, packet.data(), static_cast<uint32_t>(packet.size()));
    }

    // The neighbour side's.
    uint32_t DecodePart(uint8_t msgType, const uint8_t *objects, int32_t size)
    {
        Clear(msgType);
        // The leading :: picks the free function; a plain name would find only the two members
        // here.
        return ::DecodePart(msgType, objects, size, &msg, &info, &ctx, local);
    }
    uint32_t DecodePart(uint8_t msgType, const std::string &objects)
    {
        Bytes bytes = FromHex(objects);
        bytes.push_back(0); // never null
        // The extra zero byte is storage only and is not counted in the size.
        return DecodePart(msgType, bytes.data(), static_cast<int32_t>(bytes.size() - 1));
    }

    // The neighbour side's outcome is turned into text first, because Decode clears msg, info and
    // ctx. What a test finds in them afterwards comes from the core side.
    std::string DecodeBoth(uint8_t msgType, const std::string &objects)
    {
        std::string first = Outcome(DecodePart(msgType, objects));
        return OfBothPasses(first, Decode(msgType, objects));
    }

    // The objects of the decoded message as this router sends them on.
    std::string SentOn()
    {
        msg.dstAddr = 0x0A000009;
        std::string text = Encode(&msg);
        // Cuts off the lines of the IP header and the common header. For "fail", which has no line
        // break, both searches give npos, npos + 1 wraps to 0 and the whole word is returned.
        size_t behindIp = text.find('\n');
        return text.substr(text.find('\n', behindIp + 1) + 1);
    }

    // Each flow descriptor with its senders: "1500[3/17 a000009]" for MTU, LSP, label and leaves. A '*' marks a leaf
    // with a recorded route.
    std::string Flows()
    {
        std::string text;
        for (const RSVP_FLOW_DESC_NODE_S &flow : *RSVP_GetFlowDescListPointer(&msg, msg.head.msgType)) {
            text += std::to_string(flow.flowSpec.bucket.maxPacketSize) + "[";
            for (const RSVP_FILTER_SPEC_NODE_S &sender : flow.filterList) {
                // The text ends in '[' only before the first sender of a flow, so each later one
                // gets the comma.
                text += text.back() == '[' ? "" : ", ";
                text += std::to_string(sender.filterSpec.lspId) + "/" + std::to_string(sender.label.label);
                for (const RSVP_S2L_FLOW_NODE_S &leaf : sender.s2lList)
                    text += " " + Hex(leaf.destination) + (leaf.rro ? "*" : "");
            }
            text += "]";
        }
        return text;
    }
    static std::string Leaves(const RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> &list)
    {
        std::string text;
        for (const RSVP_S2L_DESC_NODE_S &leaf : list)
            text += Hex(leaf.destination) + " ";
        return text;
    }
    static std::string Hex(uint32_t value)
    {
        // Eight digits and the terminator. There is no padding: 0x0A000009 becomes "a000009".
        char text[9];
        std::snprintf(text, sizeof(text), "%x", value);
        return text;
    }

    // Whatever is accepted can be sent on, and nothing is read outside the packet.
    void Spoil(uint8_t msgType, const std::string &objects)
    {
        SCOPED_TRACE(static_cast<int>(msgType));
        // Stays 0 after the call, so a test that looks at traces must do so before it spoils
        // packets.
        local->frame.debugSwitch = 0;
        Bytes good = PacketOf(msgType, objects);
        FeedSpoiled(good, [&](const uint8_t *packet, uint32_t size) {
            if (msgType != RSVP_MSG_SREFRESH && Decode(msgType, packet, size) == "ok")
                (void)SentOn();
            // 28 is the IP header of 20 bytes and the common header of 8. A shorter packet would
            // give a negative size.
            if (size >= 28 && msgType != RSVP_MSG_RESV && msgType != RSVP_MSG_RESVCONF)
                (void)DecodePart(msgType, packet + 28, static_cast<int32_t>(size) - 28);
        });
        TakeAssertions();
    }
};
