/*
 * Derives all that the neighbours say about an LSP from its number alone, so no state is kept and
 * the same call gives the same bytes. The number yields addresses, tunnel, neighbours and label;
 * small helpers turn these into object bodies, and each message builder appends the bodies to a
 * header in the order in which they go out. NumberOf goes the other way, from a session in a
 * message back to the number. Both directions rest on the same constants and must change together.
 */
#include "bench/scale/messages.h"

#include <bit>
#include <cstdio>

#include "include/rsvp_object.h"

// Cuts the numbers into blocks: the quotient picks the destination and the downstream neighbour,
// the remainder the tunnel.
static constexpr uint32_t kTunnelsPerDestination = 64;
static constexpr uint32_t kFirstDestination = 0xAC100001; // 172.16.0.1
static constexpr uint32_t kFirstSender = 0x64400001;      // 100.64.0.1
static constexpr uint32_t kFarHop = 0xC6120001;           // 198.18.0.1 and the next: further downstream
// Must fit into 24 bits, since it shares its word with the flags of a message identifier.
static constexpr uint32_t kEpoch = 0x5CA1E0;

static constexpr uint8_t kOnlyForm = 1; // C-Types
static constexpr uint8_t kIntServ = 2;
static constexpr uint8_t kLspTunnel = 7;

// The third octet tells the links apart: neighbour 15 is reached from 10.0.16.1.
uint32_t RouterAddress(uint32_t neighbour)
{
    return 0x0A000001 + ((neighbour + 1) << 8); // 10.0.1.1, 10.0.2.1
}

uint32_t NeighbourAddress(uint32_t neighbour)
{
    return RouterAddress(neighbour) + 1;
}

uint32_t NeighbourId(uint32_t neighbour)
{
    return 0x02020201 + neighbour;
}

uint32_t UpstreamOf(uint32_t number)
{
    return number % kNeighboursPerSide;
}

// A whole block of 64 leaves by one neighbour, while consecutive numbers arrive from different
// ones. LSP 100 comes from 100 % 8 = 4 and goes to 8 + 100 / 64 % 8 = 9; LSP 512 is back at 8.
uint32_t DownstreamOf(uint32_t number)
{
    return kNeighboursPerSide + number / kTunnelsPerDestination % kNeighboursPerSide;
}

// Labels 0 to 15 are reserved, so LSP 0 gets 16. The labels are distinct for the first 1048560
// numbers and then repeat.
uint32_t DownstreamLabel(uint32_t number)
{
    constexpr uint32_t kLowestLabel = 16;
    constexpr uint32_t kLabels = (1 << 20) - kLowestLabel;
    return kLowestLabel + number % kLabels;
}

Lsp LspOf(uint32_t number)
{
    return {.sender = kFirstSender + UpstreamOf(number),
            .destination = kFirstDestination + number / kTunnelsPerDestination,
            .tunnel = static_cast<uint16_t>(number % kTunnelsPerDestination + 1),
            .id = 1};
}

uint32_t NumberOf(ByteView sessionBody)
{
    const Tlv session{RSVP_CLASS_SESSION, sessionBody};
    return (session.U32(0) - kFirstDestination) * kTunnelsPerDestination + session.U16(6) - 1;
}

// Objects

static Fields MessageId(uint32_t id, Acknowledge acknowledge)
{
    // The flags are the top byte, so kPlease gives 0x015CA1E0 as the first word.
    return Fields().U32(static_cast<uint32_t>(acknowledge) << 24 | kEpoch).U32(id);
}

static Fields Session(const Lsp &lsp)
{
    return Fields().U32(lsp.destination).U16(0).U16(lsp.tunnel).U32(lsp.sender);
}

static Fields Sender(const Lsp &lsp)
{
    return Fields().U32(lsp.sender).U16(0).U16(lsp.id);
}

static Fields RsvpHop(uint32_t neighbour)
{
    return Fields().U32(NeighbourAddress(neighbour)).U32(0);
}

// Each hop takes 8 bytes: type 1 with the loose bit clear, the length, the address, a prefix of 32
// bits and a zero byte. The same layout serves explicit and recorded routes.
static Fields Route(std::initializer_list<uint32_t> hops)
{
    Fields route;
    for (uint32_t address : hops)
        route.U8(1).U8(8).U32(address).U8(32).U8(0);
    return route;
}

// 1 Mbit/s (RFC 2210 3.1)
static Fields TokenBucket(uint8_t service)
{
    // The rates are bytes per second, sent as the bits of an IEEE float: 125000 bytes are 1 Mbit.
    constexpr auto kRate = std::bit_cast<uint32_t>(125000.0f);
    constexpr auto kDepth = std::bit_cast<uint32_t>(1000.0f);
    Fields bucket;
    // The three lengths count 32-bit words without their own header: 7 for the whole, 6 for the
    // service, 5 for the parameter with the values below.
    bucket.U32(7).U8(service).U8(0).U16(6).U8(127).U8(0).U16(5);
    return bucket.U32(kRate).U32(kDepth).U32(kRate).U32(0).U32(1500);
}

// Ten digits hold any uint32_t, so the name always has 16 characters and needs no padding; LSP 100
// is "tunnel0000000100". The 17th byte of the buffer is the terminator and is not sent.
static Fields SessionAttribute(uint32_t number)
{
    constexpr uint8_t kPriority = 7;
    constexpr uint8_t kSharedExplicit = 0x04;
    char name[17];
    std::snprintf(name, sizeof(name), "tunnel%010u", number);
    return Fields().U8(kPriority).U8(kPriority).U8(kSharedExplicit).U8(16).Add(Bytes(name, name + 16));
}

// Messages

static HandMessage Message(uint8_t type, uint32_t source, uint32_t destination)
{
    constexpr uint8_t kRefreshReductionCapable = 1;
    return {.type = type, .source = source, .destination = destination, .flags = kRefreshReductionCapable};
}

// For messages that go from hop to hop. Path and PathTear carry the LSP's own ends as addresses
// instead.
static HandMessage ToRouter(uint8_t type, uint32_t neighbour)
{
    return Message(type, NeighbourAddress(neighbour), RouterAddress(neighbour));
}

HandMessage PathOf(uint32_t number, Acknowledge acknowledge)
{
    constexpr uint8_t kDefaultService = 1;
    constexpr uint32_t kIpv4 = 0x0800;
    const Lsp lsp = LspOf(number);
    const uint32_t from = UpstreamOf(number);
    const uint32_t next = NeighbourAddress(DownstreamOf(number));
    HandMessage path = Message(RSVP_MSG_PATH, lsp.sender, lsp.destination);
    // The explicit route begins with the router's own address on the incoming link, followed by
    // the neighbour that LSP has to leave by. The refresh period is sent in milliseconds.
    path.Append(RSVP_CLASS_MESSAGE_ID, kOnlyForm, MessageId(number, acknowledge))
        .Append(RSVP_CLASS_SESSION, kLspTunnel, Session(lsp))
        .Append(RSVP_CLASS_HOP, kOnlyForm, RsvpHop(from))
        .Append(RSVP_CLASS_TIME_VALUES, kOnlyForm, Fields().U32(kRefreshSeconds * 1000))
        .Append(RSVP_CLASS_ERO, kOnlyForm, Route({RouterAddress(from), next, kFarHop, kFarHop + 1, lsp.destination}))
        .Append(RSVP_CLASS_LABEL_REQUEST, kOnlyForm, Fields().U32(kIpv4))
        .Append(RSVP_CLASS_SESSION_ATTRIBUTE, kLspTunnel, SessionAttribute(number))
        .Append(RSVP_CLASS_SENDER_TEMPLATE, kLspTunnel, Sender(lsp))
        .Append(RSVP_CLASS_SENDER_TSPEC, kIntServ, TokenBucket(kDefaultService))
        .Append(RSVP_CLASS_RRO, kOnlyForm, Route({NeighbourAddress(from), lsp.sender}));
    return path;
}

// Its identifier equals that of the Path, which does no harm because the Path comes from an
// upstream neighbour and this from a downstream one.
HandMessage ResvOf(uint32_t number)
{
    constexpr uint8_t kControlledLoad = 5;
    constexpr uint32_t kSharedExplicit = 0x12;
    const Lsp lsp = LspOf(number);
    const uint32_t from = DownstreamOf(number);
    HandMessage resv = ToRouter(RSVP_MSG_RESV, from);
    resv.Append(RSVP_CLASS_MESSAGE_ID, kOnlyForm, MessageId(number, Acknowledge::kPlease))
        .Append(RSVP_CLASS_SESSION, kLspTunnel, Session(lsp))
        .Append(RSVP_CLASS_HOP, kOnlyForm, RsvpHop(from))
        .Append(RSVP_CLASS_TIME_VALUES, kOnlyForm, Fields().U32(kRefreshSeconds * 1000))
        .Append(RSVP_CLASS_STYLE, kOnlyForm, Fields().U32(kSharedExplicit))
        .Append(RSVP_CLASS_FLOWSPEC, kIntServ, TokenBucket(kControlledLoad))
        .Append(RSVP_CLASS_FILTER_SPEC, kLspTunnel, Sender(lsp))
        .Append(RSVP_CLASS_LABEL, kOnlyForm, Fields().U32(DownstreamLabel(number)))
        .Append(RSVP_CLASS_RRO, kOnlyForm, Route({NeighbourAddress(from), kFarHop}));
    return resv;
}

HandMessage PathTearOf(uint32_t number)
{
    const Lsp lsp = LspOf(number);
    HandMessage tear = Message(RSVP_MSG_PATHTEAR, lsp.sender, lsp.destination);
    tear.Append(RSVP_CLASS_SESSION, kLspTunnel, Session(lsp))
        .Append(RSVP_CLASS_HOP, kOnlyForm, RsvpHop(UpstreamOf(number)))
        .Append(RSVP_CLASS_SENDER_TEMPLATE, kLspTunnel, Sender(lsp));
    return tear;
}

// An identifier counts only together with its sender. The numbers must therefore be LSPs whose
// Path, or Resv, came from this very neighbour.
HandMessage SrefreshOf(uint32_t neighbour, std::span<const uint32_t> numbers)
{
    Fields list;
    list.U32(kEpoch);
    for (uint32_t number : numbers)
        list.U32(number);
    return ToRouter(RSVP_MSG_SREFRESH, neighbour).Append(RSVP_CLASS_MESSAGE_ID_LIST, kOnlyForm, list);
}

// Sends the router's own epoch and identifier back, with only the flag byte cleared. The body must
// not be empty.
HandMessage AckOf(uint32_t neighbour, ByteView messageIdBody)
{
    Bytes ack(messageIdBody.begin(), messageIdBody.end());
    ack.front() = 0; // no flags
    return ToRouter(RSVP_MSG_ACK, neighbour).Append(RSVP_CLASS_MESSAGE_ID_ACK, kOnlyForm, ack);
}

// The neighbour's instance is always kEpoch, so it never seems to have restarted. The router's
// instance is the first word of its request and is returned as it came.
HandMessage HelloAckOf(uint32_t neighbour, ByteView requestBody)
{
    constexpr uint8_t kAck = 2;
    constexpr uint8_t kOneHop = 1;
    HandMessage hello = ToRouter(RSVP_MSG_HELLO, neighbour);
    hello.ttl = kOneHop;
    const uint32_t routersInstance = Tlv{0, requestBody}.U32(0);
    return hello.Append(RSVP_CLASS_HELLO, kAck, Fields().U32(kEpoch).U32(routersInstance));
}
