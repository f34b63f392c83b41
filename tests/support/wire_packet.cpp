#include "tests/support/wire_packet.h"

#include <gtest/gtest.h>

#include "lab/packet_text.h"
#include "platform/bytes.h"
#include "platform/number.h"
#include "tests/support/packet_lines.h"

static constexpr size_t kCommonHead = 8;

static std::vector<Bytes> Split(ByteView bytes)
{
    std::vector<Bytes> objects;
    while (bytes.size() >= 4) {
        const size_t length = std::clamp<size_t>(LoadBe16(bytes.data()), 4, bytes.size());
        objects.emplace_back(bytes.data(), bytes.data() + length);
        bytes = bytes.subspan(length);
    }
    return objects;
}

WirePacket::WirePacket(ByteView ipPacket)
{
    const size_t ipLength = (ipPacket[0] & 15u) * 4;
    ipHead.assign(ipPacket.data(), ipPacket.data() + ipLength);
    head.assign(ipPacket.data() + ipLength, ipPacket.data() + ipLength + kCommonHead);
    objects = Split(ipPacket.subspan(ipLength + kCommonHead));
}

size_t WirePacket::IndexOf(uint8_t classNum) const
{
    size_t index = 0;
    while (index < objects.size() && objects[index][2] != classNum)
        index++;
    return index;
}

std::string WirePacket::Object(uint8_t classNum) const
{
    const size_t index = IndexOf(classNum);
    if (index == objects.size())
        return "";
    std::string words = WordsOf(objects[index].data(), objects[index].size());
    words.pop_back();
    return words;
}

std::string WirePacket::Objects() const
{
    std::string text;
    for (const Bytes &object : objects)
        text += WordsOf(object.data(), object.size());
    return text;
}

const Bytes *WirePacket::Find(uint8_t classNum) const
{
    const size_t index = IndexOf(classNum);
    return index == objects.size() ? nullptr : &objects[index];
}

uint32_t WirePacket::Source() const
{
    return LoadBe32(&ipHead[12]);
}

uint32_t WirePacket::Destination() const
{
    return LoadBe32(&ipHead[16]);
}

WirePacket &WirePacket::Put(const Bytes &object)
{
    const size_t index = IndexOf(object[2]);
    objects.resize(std::max(objects.size(), index + 1));
    objects[index] = object;
    return *this;
}

WirePacket &WirePacket::Set(const std::string &object)
{
    return Put(FromHex(object));
}

WirePacket &WirePacket::Insert(const std::string &more, uint8_t beforeClass)
{
    const std::vector<Bytes> inserted = Split(FromHex(more));
    objects.insert(objects.begin() + static_cast<ptrdiff_t>(IndexOf(beforeClass)), inserted.begin(), inserted.end());
    return *this;
}

WirePacket &WirePacket::Append(const std::string &more)
{
    return Insert(more, 0);
}

WirePacket &WirePacket::Remove(uint8_t classNum)
{
    std::erase_if(objects, [&](const Bytes &object) { return object[2] == classNum; });
    return *this;
}

WirePacket &WirePacket::Type(uint8_t msgType)
{
    head[1] = msgType;
    return *this;
}

WirePacket &WirePacket::Flags(uint8_t flags)
{
    constexpr uint8_t kVersion = 0x10;
    head[0] = kVersion | flags;
    return *this;
}

WirePacket &WirePacket::Between(std::string_view source, std::string_view destination)
{
    StoreBe32(&ipHead[12], ParseAddress(source));
    StoreBe32(&ipHead[16], ParseAddress(destination));
    return *this;
}

WirePacket &WirePacket::Ttls(uint8_t ipTtl, uint8_t sendTtl)
{
    ipHead[8] = ipTtl;
    head[4] = sendTtl;
    return *this;
}

WirePacket &WirePacket::Alert(bool isOn)
{
    ipHead.resize(20);
    if (isOn)
        AppendBe32(ipHead, 0x94040000);
    ipHead[0] = static_cast<uint8_t>(0x40 + ipHead.size() / 4);
    return *this;
}

Bytes WirePacket::Build() const
{
    Bytes message = head;
    for (const Bytes &object : objects)
        message.insert(message.end(), object.begin(), object.end());
    StoreBe16(&message[2], 0);
    StoreBe16(&message[6], static_cast<uint16_t>(message.size()));
    StoreBe16(&message[2], QOD_INET_Cksum(message.data(), static_cast<uint32_t>(message.size())));

    Bytes packet = ipHead;
    StoreBe16(&packet[2], static_cast<uint16_t>(ipHead.size() + message.size()));
    StoreBe16(&packet[10], 0);
    StoreBe16(&packet[10], QOD_INET_Cksum(packet.data(), static_cast<uint32_t>(packet.size())));
    packet.insert(packet.end(), message.begin(), message.end());
    return packet;
}

LinkTap::LinkTap(Lab &tapped, std::string oneEnd, std::string otherEnd)
    : lab(tapped), ends{std::move(oneEnd), std::move(otherEnd)}
{
    lab.Between(ends[0], ends[1]).OnPacket([this](const PacketEvent &event) {
        if (isSending)
            return kPass;
        const uint8_t msgType = MessageType(event.bytes);
        last[{event.from.node->name, msgType}].assign(event.bytes.begin(), event.bytes.end());
        return dropped.contains(msgType) ? kDrop : kPass;
    });
}

LinkTap::~LinkTap()
{
    lab.Between(ends[0], ends[1]).OnPacket(nullptr);
}

WirePacket LinkTap::Last(const std::string &from, uint8_t msgType) const
{
    if (const auto found = last.find({from, msgType}); found != last.end())
        return WirePacket(found->second);
    ADD_FAILURE() << from << " has sent no message of type " << int{msgType};
    Bytes empty(20 + kCommonHead);
    empty[0] = 0x45;
    return WirePacket(empty);
}

void LinkTap::Send(const std::string &from, const WirePacket &packet)
{
    isSending = true;
    lab.Inject(from, ends[ends[0] == from], packet.Build());
    isSending = false;
    lab.RunFor(std::chrono::milliseconds(100));
}
