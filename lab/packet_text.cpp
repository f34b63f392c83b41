#include "lab/packet_text.h"

#include <optional>

#include "platform/bytes.h"

namespace
{
enum class Detail { None, Lsp, Label, Error, Hello, Messages };

struct MessageKind {
    uint8_t type;
    const char *name;
    Detail detail;
};
// clang-format off
constexpr MessageKind kMessages[] = {
    {1, "Path", Detail::Lsp},
    {2, "Resv", Detail::Label},
    {3, "PathErr", Detail::Error},
    {4, "ResvErr", Detail::Error},
    {5, "PathTear", Detail::Lsp},
    {6, "ResvTear", Detail::Lsp},
    {7, "ResvConf", Detail::Lsp},
    {12, "Bundle", Detail::Messages},
    {13, "Ack", Detail::None},
    {15, "Srefresh", Detail::None},
    {20, "Hello", Detail::Hello},
    {21, "Notify", Detail::Error},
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

constexpr size_t kMessageHead = 8;
constexpr size_t kObjectHead = 4;

// The first object of this class, head included; empty when there is none or it is shorter than 'size'.
std::span<const uint8_t> Find(std::span<const uint8_t> message, uint8_t objectClass, size_t size)
{
    for (size_t at = kMessageHead; at + kObjectHead <= message.size();) {
        const size_t length = LoadBe16(&message[at]);
        if (length < kObjectHead || at + length > message.size())
            break;
        if (message[at + 2] == objectClass)
            return length >= size ? message.subspan(at, length) : std::span<const uint8_t>{};
        at += length;
    }
    return {};
}

std::string LspText(std::span<const uint8_t> message)
{
    const auto session = Find(message, kSession, 16);
    auto sender = Find(message, kSenderTemplate, 12);
    if (sender.empty())
        sender = Find(message, kFilterSpec, 12);
    std::string text = session.empty() ? "" : "tunnel " + std::to_string(LoadBe16(&session[10]));
    if (!sender.empty())
        text += " lsp " + std::to_string(LoadBe16(&sender[10]));
    return text;
}

std::string DetailText(std::span<const uint8_t> message, Detail detail)
{
    switch (detail) {
    case Detail::Lsp:
        return LspText(message);
    case Detail::Label:
        if (const auto label = Find(message, kLabel, 8); !label.empty())
            return "label " + std::to_string(LoadBe32(&label[4]));
        break;
    case Detail::Error:
        if (const auto error = Find(message, kErrorSpec, 12); !error.empty())
            return "error " + std::to_string(error[9]) + "/" + std::to_string(LoadBe16(&error[10]));
        break;
    case Detail::Hello:
        if (const auto hello = Find(message, kHello, 12); !hello.empty())
            return hello[3] == 1 ? "request" : "answer";
        break;
    default:
        break;
    }
    return "";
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
} // namespace

std::string PacketText(std::span<const uint8_t> packet)
{
    constexpr uint8_t kRsvp = 46;
    const size_t head = packet.empty() ? 0 : size_t{packet[0]} % 16 * 4;
    if (head < 20 || packet.size() < head + kMessageHead)
        return "damaged packet";
    if (packet[9] != kRsvp)
        return "protocol " + std::to_string(packet[9]);
    return MessageText(packet.subspan(head));
}
