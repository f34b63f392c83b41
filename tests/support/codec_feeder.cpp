/*
 * Puts one packet through the receiving side of a router and reports what went wrong as text. The
 * packet itself picks the configuration, passes the neighbour side, is printed, and is decoded
 * again the way the core does it. What both accept is encoded and sent through the same path once
 * more. Afterwards the instance must hold as many bytes as before the packet, so whatever a step
 * keeps has to be released before that comparison.
 */
#include "tests/support/codec_feeder.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <vector>

#include "basic/codec/rsvp_bas_decode_msgpart.h"
#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/codec/rsvp_bas_decode_walk.h"
#include "basic/codec/rsvp_bas_encode.h"
#include "basic/codec/rsvp_bas_encode_send.h"
#include "basic/maintain/rsvp_bas_maintain.h"
#include "basic/model/rsvp_bas_data_cache.h"
#include "core/intake/rsvp_cor_proc.h"
#include "include/rsvp_type_packet.h"
#include "platform/sim/memory.h"
#include "platform/sockets.h"
#include "scheduler/rsvp_bas_dbg_packet.h"
#include "scheduler/rsvp_bas_timer_start.h"
#include "scheduler/rsvp_sch_init.h"
#include "scheduler/rsvp_sch_pipe.h"
#include "scheduler/rsvp_sch_recv.h"
#include "tests/support/decode_any.h"
#include "tests/support/packet_lines.h"

static constexpr uint32_t kLeastIpHead = 20;
static constexpr uint32_t kCommonHead = 8;

// Where the common header begins, if there is one.
static std::optional<size_t> CommonHeadAt(std::span<const uint8_t> packet)
{
    // The low half of the first byte gives the length of the IP header in words: 0x45 means 5 * 4
    // = 20 bytes. 0x44 gives 16 and is too short, and so is the 0 of an empty packet. With a head
    // of 20, at least 28 bytes are needed.
    size_t at = packet.empty() ? 0 : packet[0] % 16u * 4;
    return at >= kLeastIpHead && at + kCommonHead <= packet.size() ? std::optional(at) : std::nullopt;
}

CodecFeeder::CodecFeeder() : rsvp(router.Add({.entry = {RSVP_Construct, RSVP_RecvProc}}))
{
    // Without an instance there is nothing to feed, so the process ends at once.
    if (rsvp.Construct() != 0)
        std::abort();
    scope.emplace(rsvp);
    local = rsvp.Local();
    local->LsrId = 0x0A000063;
    // Feed frees these records before it compares, so they must be gone before the first
    // measurement too.
    RSVP_FreeMaintainRecords(local);
    bytesAtStart = AllocatedBytes(rsvp.Cid());
}

// The scope refers to the instance and has to end before the instance is destroyed.
CodecFeeder::~CodecFeeder()
{
    scope.reset();
    rsvp.Destroy();
}

// A bit that is set turns a setting away from its usual value, and 0 gives the usual
// configuration. All the settings are written each time, so nothing carries over from the packet
// before.
void CodecFeeder::Configure(uint8_t switches)
{
    auto isOff = [&](uint8_t bit) { return (switches & bit) == 0; };
    local->frame.debugSwitch = isOff(0x01) ? 0 : 0xFFFFF;
    local->config.CapFlag = isOff(0x02) ? RSVP_CAP_SREFRESH | RSVP_CAP_RELIABLE : 0;
    local->config.isDsteEnabled = isOff(0x04) ? 1 : 0;
    local->detour.DetourEnable = isOff(0x08) ? 1 : 0;
    local->codec.strictEro = local->codec.strictClassType = local->codec.refuseDiffserv = isOff(0x10) ? 0 : 1;
    local->config.sendDownReason = isOff(0x20) ? 1 : 0;
}

std::string CodecFeeder::Feed(std::span<const uint8_t> bytes)
{
    complaints.clear();
    // A heap block of exactly the packet's size lets a memory checker notice a read past the end.
    // The decoders also get a writable pointer, and the caller's bytes stay as they are.
    const auto packet = std::make_unique<uint8_t[]>(bytes.size());
    std::copy_n(bytes.data(), bytes.size(), packet.get());
    const auto size = static_cast<uint32_t>(bytes.size());
    const std::optional<size_t> commonHead = CommonHeadAt(bytes);
    // Byte 5 of the common header is reserved in RSVP, so it can carry the switches. After an IP
    // header of 20 bytes it is byte 25 of the packet.
    Configure(commonHead ? bytes[*commonHead + 5] : 0);

    // Must be set before DecodeForCore, which reads it to decide whether the message is sent on.
    isAccepted = Receive(packet.get(), size) == TAKEN;
    if (commonHead) { // what is refused goes no further, but must do no harm there either
        Print(packet.get(), size);
        // The call stands first in the condition so that it is made for a refused packet as well.
        isAccepted = DecodeForCore(packet.get(), size) == TAKEN && isAccepted;
    }
    // Points into a buffer that does not outlive this call.
    local->codec.rcvPacket = {};
    RSVP_FreeMaintainRecords(local); // bounded, and kept on purpose
    RSVP_StopTimer(&local->reliable.strangerTimer, local);

    for (const std::string &assertion : rsvp.Assertions())
        complaints += assertion + "\n";
    rsvp.ClearAssertions();
    // Fewer bytes than at the start are reported just like more.
    if (AllocatedBytes(rsvp.Cid()) != bytesAtStart) {
        complaints += "memory is left:\n";
        for (const std::string &block : rsvp.MemoryBlocks())
            complaints += block + "\n";
    }
    return complaints;
}

// The neighbour side up to the handler of the message type, which would keep what it gets.
CodecFeeder::Fate CodecFeeder::Receive(uint8_t *packet, uint32_t size)
{
    const SOCK_RECV_S info{};
    RSVP_PKT_INFO_S pkt{};
    if (RSVP_CheckSocketData(packet, size, &info, local) != RSVP_OK ||
        RSVP_FillPktInfo(&pkt, packet, size, &info) != RSVP_OK)
        return DROPPED;
    local->codec.rcvPacket = {pkt.uiDstAddr, pkt.uiSrcAddr, size, packet, pkt.ucMsgType, 0, pkt.uiInIfIndex};
    if (RSVP_CheckRsvpHeader(&pkt, local) != RSVP_OK)
        return DROPPED;
    if (pkt.ucMsgType == RSVP_MSG_BUNDLE) // no interface takes its parts: they end at the checks
        return RSVP_NmProcBundleMsg(&pkt, local) == RSVP_OK ? TAKEN : DROPPED;

    const uint8_t *objects = packet + pkt.usIpHdrLen + kCommonHead;
    const auto left = static_cast<int32_t>(size - pkt.usIpHdrLen - kCommonHead);
    RSVP_MSG_PART_S part{};
    RSVP_DECODE_CTX_S ctx{};
    uint32_t ret = RSVP_DecodeMsgPart(pkt.ucMsgType, objects, left, &part, local);
    if (ret == RSVP_OK) {
        RSVP_COMM_MSG_S msg;
        RSVP_RESV_DECODE_INFO_S flows;
        // Tells the second pass which of the two objects the first pass has already found. The
        // pointers lead into part, which therefore has to outlive ctx's use.
        ctx.firstPassFlags = part.mask.words[0] & (RSVP_FIRST_PASS_SESSION | RSVP_FIRST_PASS_HOP);
        ctx.firstPassSession = &part.session;
        ctx.firstPassHop = &part.hop;
        RSVP_InitCommStruct(&msg, pkt.ucMsgType, local);
        ret = DecodePart(pkt.ucMsgType, objects, left, &msg, &flows, &ctx, local);
        RSVP_FreeCommStruct(&msg, 0, local);
        RSVP_FREEResvDecodeInfo(&flows, local);
    }
    // Runs on both paths, since a first pass that fails may already have filled the lists.
    SLL_FreeAll(&part.ackList.head, RSVP_DeleteListNode);
    SLL_FreeAll(&part.nackList.head, RSVP_DeleteListNode);
    // An answer outranks the return code: a packet refused with an error message was not dropped
    // silently.
    return ctx.isAnswered != 0 ? ANSWERED : ret == RSVP_OK ? TAKEN : DROPPED;
}

void CodecFeeder::Print(uint8_t *packet, uint32_t size)
{
    const SOCK_RECV_S info{};
    RSVP_PKT_INFO_S pkt{};
    if (RSVP_FillPktInfo(&pkt, packet, size, &info) != RSVP_OK)
        return;
    RSVP_DbgMsgFullMsgHex(&pkt, local);
    RSVP_DbgMsgPacketVerbose(&pkt, local);
}

// Needs a packet whose common header is complete, because it reads the message type from it
// unchecked: byte 21 after an IP header of 20.
CodecFeeder::Fate CodecFeeder::DecodeForCore(const uint8_t *packet, uint32_t size)
{
    const uint8_t msgType = packet[packet[0] % 16 * 4 + 1];
    // A type without such a decoder leaves the verdict of Receive as it is.
    if (!HasWholeDecoder(msgType))
        return TAKEN;
    RSVP_COMM_MSG_S msg;
    RSVP_DECODE_CTX_S ctx{};
    RSVP_InitCommStruct(&msg, msgType, local);
    const uint32_t ret = DecodeWhole(msgType, packet, size, &msg, &ctx, local);
    const Fate fate = ctx.isAnswered != 0 ? ANSWERED : ret == RSVP_OK ? TAKEN : DROPPED;
    if (isAccepted && fate == TAKEN && msgType <= RSVP_MSG_RESVTEAR) // the others end here
        SendOn(&msg);
    RSVP_FreeCommStruct(&msg, 0, local);
    return fate;
}

// Whatever was accepted can be sent on, and a neighbour like this router may answer that with an error, but never drops
// it without a word.
void CodecFeeder::SendOn(RSVP_COMM_MSG_S *msg)
{
    RSVP_PKT_INFO_S pkt{};
    // The packet that is sent on comes back here through DecodeForCore. The mark ends the round
    // after one pass.
    if (isSentOn || RSVP_EncodePacket(msg, &pkt.usPktLen, local) != RSVP_OK)
        return;
    pkt.pucPkt = local->frame.packetBuffer;
    pkt.ucMsgType = msg->head.msgType;
    pkt.uiMsgIdEpoch = 2;
    if (RSVP_ReEncodePacket(&pkt, nullptr, nullptr, nullptr, local) != RSVP_OK)
        return;
    // The copy frees the test from the instance's own packet buffer and has exactly the length
    // that was encoded.
    std::vector<uint8_t> sent(pkt.pucPkt, pkt.pucPkt + pkt.usPktLen);
    isSentOn = true;
    // ANSWERED passes, and after a drop by Receive the second decoding is skipped.
    const bool isDropped =
        Receive(sent.data(), pkt.usPktLen) == DROPPED || DecodeForCore(sent.data(), pkt.usPktLen) == DROPPED;
    // A ResvErr takes objects that stood elsewhere in between those of its sender, where they may be refused.
    if (isDropped && pkt.ucMsgType != RSVP_MSG_RESVERR)
        complaints += "its neighbour drops what it has sent:\n" + LinesOf(sent.data(), sent.size());
    isSentOn = false;
}
