// RSVP packets put together and taken apart by hand (RFC 2205 3.1), for a test that plays a router's neighbour.
//
//     lab.Inject("A", "B", HandMessage{5, from, to}.With(1, 7, session).With(3, 1, hop).Packet());
//     EXPECT_EQ(ObjectHex(packet, 3), "0a000201 00000003");
#pragma once
#include <string>
#include <vector>

#include "lab/tlv.h"
#include "platform/bytes.h"
#include "tests/support/hex.h"

struct HandMessage {
    struct Object {
        uint8_t classNum;
        uint8_t cType;
        Bytes body;
    };
    uint8_t type;
    uint32_t source;
    uint32_t destination;
    uint8_t ttl = 250; // IP TTL and Send_TTL
    std::vector<Object> objects;
    uint8_t flags = 0; // 1: capable of refresh reduction

    HandMessage &Append(uint8_t classNum, uint8_t cType, ByteView body)
    {
        objects.push_back({classNum, cType, Bytes(body.begin(), body.end())});
        return *this;
    }
    // In place of the first object of the class, or last.
    HandMessage &With(uint8_t classNum, uint8_t cType, ByteView body)
    {
        for (Object &object : objects) {
            if (object.classNum == classNum) {
                object = {classNum, cType, Bytes(body.begin(), body.end())};
                return *this;
            }
        }
        return Append(classNum, cType, body);
    }
    HandMessage &Without(uint8_t classNum)
    {
        std::erase_if(objects, [classNum](const Object &object) { return object.classNum == classNum; });
        return *this;
    }

    // With its IP header; Path and PathTear have the Router Alert option.
    Bytes Packet() const
    {
        Fields message;
        message.U8(0x10u | flags).U8(type).U16(0).U8(ttl).U8(0).U16(0);
        for (const Object &object : objects)
            message.U16(static_cast<uint32_t>(object.body.size() + 4))
                .U8(object.classNum)
                .U8(object.cType)
                .Add(object.body);
        StoreBe16(&message.bytes[6], static_cast<uint16_t>(message.bytes.size()));
        StoreBe16(&message.bytes[2], Checksum(message.bytes));

        const bool hasAlert = type == 1 || type == 5;
        const uint32_t headSize = hasAlert ? 24 : 20;
        Fields packet;
        packet.U8(0x40 + headSize / 4).U8(0).U16(static_cast<uint32_t>(headSize + message.bytes.size())).U32(0);
        packet.U8(ttl).U8(46).U16(0).U32(source).U32(destination);
        if (hasAlert)
            packet.U32(0x94040000);
        StoreBe16(&packet.bytes[10], Checksum(packet.bytes));
        return packet.Add(message).bytes;
    }

    static uint16_t Checksum(const Bytes &bytes)
    {
        uint32_t sum = 0;
        for (size_t at = 0; at < bytes.size(); at += 2)
            sum += LoadBe16(&bytes[at]);
        while (sum > 0xFFFF)
            sum = (sum & 0xFFFF) + (sum >> 16);
        return static_cast<uint16_t>(~sum);
    }
};

// The body of the packet's first object of the class, in words with blanks between them; empty when it has none.
inline std::string ObjectHex(const Bytes &packet, uint8_t classNum)
{
    std::string text;
    for (size_t at = packet[0] % 16 * 4 + 8; at + 4 <= packet.size() && text.empty();) {
        const size_t length = LoadBe16(&packet[at]);
        if (length < 4 || length % 4 != 0 || length > packet.size() - at) // a router has passed on what was made up
            return "";
        for (size_t word = 4; packet[at + 2] == classNum && word < length; word += 4)
            text += (text.empty() ? "" : " ") + ToHex(&packet[at + word], 4);
        at += length;
    }
    return text;
}
