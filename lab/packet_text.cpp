#include "lab/packet_text.h"

#include <cstdio>
#include <vector>

#include "platform/bytes.h"
#include "platform/sim/topology.h"

namespace
{
enum class Detail { None, Lsp, Hello, Messages };

struct MessageKind {
    uint8_t type;
    const char *name;
    Detail detail;
};
// clang-format off
constexpr MessageKind kMessages[] = {
    {1, "Path", Detail::Lsp},
    {2, "Resv", Detail::Lsp},
    {3, "PathErr", Detail::Lsp},
    {4, "ResvErr", Detail::Lsp},
    {5, "PathTear", Detail::Lsp},
    {6, "ResvTear", Detail::Lsp},
    {7, "ResvConf", Detail::Lsp},
    {12, "Bundle", Detail::Messages},
    {13, "Ack", Detail::None},
    {15, "Srefresh", Detail::None},
    {20, "Hello", Detail::Hello},
    {21, "Notify", Detail::Lsp},
    {25, "Challenge", Detail::None},
    {26, "Response", Detail::None},
    {30, "RecoveryPath", Detail::Lsp},
};
// clang-format on

// Classes of objects.
constexpr uint8_t kSession = 1;
constexpr uint8_t kErrorSpec = 6;
constexpr uint8_t kFilterSpec = 10;
constexpr uint8_t kSenderTemplate = 11;
constexpr uint8_t kLabel = 16;
constexpr uint8_t kHello = 22;
constexpr uint8_t kMessageId = 23;
constexpr uint8_t kMessageIdAck = 24;
constexpr uint8_t kMessageIdList = 25;
constexpr uint8_t kRecoveryLabel = 34;
constexpr uint8_t kUpstreamLabel = 35;
constexpr uint8_t kSubLsp = 50;
constexpr uint8_t kDetour = 63;
constexpr uint8_t kAdminStatus = 196;

constexpr uint8_t kResv = 2;
constexpr uint8_t kResvConf = 7;
constexpr size_t kMessageHead = 8;
constexpr size_t kObjectHead = 4;
constexpr size_t kMostListed = 3;

using Object = std::span<const uint8_t>; // header included

// The objects of this class that have at least 'size' bytes.
std::vector<Object> FindAll(std::span<const uint8_t> message, uint8_t objectClass, size_t size)
{
    std::vector<Object> objects;
    for (size_t at = kMessageHead; at + kObjectHead <= message.size();) {
        const size_t length = LoadBe16(&message[at]);
        if (length < kObjectHead || at + length > message.size())
            break;
        if (message[at + 2] == objectClass && length >= size)
            objects.push_back(message.subspan(at, length));
        at += length;
    }
    return objects;
}

Object Find(std::span<const uint8_t> message, uint8_t objectClass, size_t size)
{
    const std::vector<Object> objects = FindAll(message, objectClass, size);
    return objects.empty() ? Object{} : objects.front();
}

std::string Number(std::span<const uint8_t> message, uint8_t objectClass, const char *name)
{
    const Object object = Find(message, objectClass, 8);
    return object.empty() ? "" : name + std::to_string(LoadBe32(&object[4]));
}

// Of a tree (RFC 4875 19.2.1). The originator is named when it is not the ingress.
std::string SubGroupText(Object session, Object sender)
{
    if (session.empty() || sender.size() < 20)
        return "";
    const uint32_t originator = LoadBe32(&sender[12]);
    return " sub-group " + std::to_string(LoadBe16(&sender[18])) +
           (originator == LoadBe32(&session[12]) ? "" : " of " + AddressText(originator));
}

std::string LspText(std::span<const uint8_t> message)
{
    const Object session = Find(message, kSession, 16);
    Object sender = Find(message, kSenderTemplate, 12);
    if (sender.empty())
        sender = Find(message, kFilterSpec, 12);
    std::string text = session.empty() ? "" : " tunnel " + std::to_string(LoadBe16(&session[10]));
    if (!sender.empty())
        text += " lsp " + std::to_string(LoadBe16(&sender[10]));
    if (!sender.empty() && !session.empty() && LoadBe32(&sender[4]) != LoadBe32(&session[12])) // RFC 4090 6.4.3
        text += " sender " + AddressText(LoadBe32(&sender[4]));
    for (const Object &leaf : FindAll(message, kSubLsp, 8))
        text += " leaf " + AddressText(LoadBe32(&leaf[4]));
    text += SubGroupText(session, sender);
    if (!Find(message, kDetour, kObjectHead).empty())
        text += " detour";
    if (message[1] == kResv)
        text += Number(message, kLabel, " label ");
    text += Number(message, kUpstreamLabel, " upstream label ") + Number(message, kRecoveryLabel, " recovery label ");
    if (const Object admin = Find(message, kAdminStatus, 8); !admin.empty()) {
        char hex[24];
        std::snprintf(hex, sizeof hex, " admin %#x", LoadBe32(&admin[4]));
        text += hex;
    }
    if (const Object error = Find(message, kErrorSpec, 12); !error.empty() && message[1] != kResvConf)
        text += " error " + std::to_string(error[9]) + "/" + std::to_string(LoadBe16(&error[10]));
    return text;
}

// " ack 4 5", or " ack of 65" where they are many.
std::string ListText(const char *name, const std::vector<uint32_t> &ids)
{
    if (ids.size() > kMostListed)
        return name + (" of " + std::to_string(ids.size()));
    std::string text = ids.empty() ? "" : name;
    for (uint32_t id : ids)
        text += " " + std::to_string(id);
    return text;
}

// The message identifiers of RFC 2961.
std::string IdText(std::span<const uint8_t> message)
{
    std::vector<uint32_t> own, acks, nacks, listed;
    for (const Object &id : FindAll(message, kMessageId, 12))
        own.push_back(LoadBe32(&id[8]));
    for (const Object &ack : FindAll(message, kMessageIdAck, 12))
        (ack[3] == 1 ? acks : nacks).push_back(LoadBe32(&ack[8]));
    for (const Object &list : FindAll(message, kMessageIdList, 12))
        for (size_t at = 8; at + 4 <= list.size(); at += 4)
            listed.push_back(LoadBe32(&list[at]));
    return ListText(" list", listed) + ListText(" ack", acks) + ListText(" nack", nacks) + ListText(" id", own);
}

std::string DetailText(std::span<const uint8_t> message, Detail detail)
{
    std::string text = detail == Detail::Lsp ? LspText(message) : "";
    if (const Object hello = Find(message, kHello, 12); detail == Detail::Hello && !hello.empty())
        text = hello[3] == 1 ? " request" : " answer";
    text += IdText(message);
    return text.empty() ? text : text.substr(1);
}

std::string MessageText(std::span<const uint8_t> message);

// The messages in a Bundle, one behind the other.
std::string BundleText(std::span<const uint8_t> bundle)
{
    std::string text;
    for (size_t at = kMessageHead; at + kMessageHead <= bundle.size();) {
        const size_t length = LoadBe16(&bundle[at + 6]);
        if (length < kMessageHead || at + length > bundle.size())
            break;
        text.append(text.empty() ? "" : ", ").append(MessageText(bundle.subspan(at, length)));
        at += length;
    }
    return text;
}

std::string MessageText(std::span<const uint8_t> message)
{
    for (const MessageKind &kind : kMessages) {
        if (kind.type != message[1])
            continue;
        const std::string detail =
            kind.detail == Detail::Messages ? BundleText(message) : DetailText(message, kind.detail);
        return detail.empty() ? kind.name : std::string(kind.name) + "  " + detail;
    }
    return "message " + std::to_string(message[1]);
}

constexpr uint8_t kRsvp = 46;

// Empty when the IP packet cannot hold an RSVP header.
std::span<const uint8_t> MessageOf(std::span<const uint8_t> packet)
{
    const size_t head = packet.empty() ? 0 : size_t{packet[0]} % 16 * 4;
    return head < 20 || packet.size() < head + kMessageHead ? std::span<const uint8_t>{} : packet.subspan(head);
}
} // namespace

uint8_t MessageType(std::span<const uint8_t> packet)
{
    return MessageOf(packet).empty() || packet[9] != kRsvp ? 0 : MessageOf(packet)[1];
}

std::string PacketText(std::span<const uint8_t> packet)
{
    if (MessageOf(packet).empty())
        return "damaged packet";
    if (packet[9] != kRsvp)
        return "protocol " + std::to_string(packet[9]);
    return MessageText(MessageOf(packet));
}
