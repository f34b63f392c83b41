// Received packets for the decoders' tests: written as text, and spoiled in the ways that strangers spoil them.
#pragma once
#include <cstring>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "tests/support/hex.h"

inline uint8_t ClassOf(const std::string &object)
{
    return FromHex(object).at(2);
}

// A packet from 10.0.1.2 to 10.0.0.9 with IP TTL 64 and Send_TTL 63.
inline Bytes PacketOf(uint8_t msgType, const std::string &objects)
{
    Bytes packet = FromHex("45c00000 00000000 402e0000 0a000102 0a000009 10000000 3f000000");
    packet[21] = msgType;
    Bytes body = FromHex(objects);
    packet.insert(packet.end(), body.begin(), body.end());
    auto put = [&](size_t at, size_t value) {
        packet[at] = static_cast<uint8_t>(value >> 8);
        packet[at + 1] = static_cast<uint8_t>(value);
    };
    put(2, packet.size());
    put(26, packet.size() - 20);
    return packet;
}

// Hands 'decode' every shorter prefix of a good packet and many altered copies of it, each in a heap block of just its
// length, so that a sanitizer sees every read outside. 'decode' takes (const uint8_t *packet, uint32_t length) and
// frees what it made.
template <class Decode> void FeedSpoiled(const Bytes &good, Decode decode)
{
    auto feed = [&](const Bytes &packet, size_t length) {
        auto block = std::make_unique<uint8_t[]>(length);
        if (length != 0)
            std::memcpy(block.get(), packet.data(), length);
        decode(block.get(), static_cast<uint32_t>(length));
    };
    for (size_t length = 0; length <= good.size(); length++)
        feed(good, length);

    static constexpr uint8_t kTelling[] = {0, 1, 2, 3, 4, 7, 8, 12, 0x7F, 0x80, 0xFC, 0xFF};
    std::mt19937 random(20);
    auto below = [&](size_t limit) { return static_cast<size_t>(random() % limit); };
    for (uint32_t round = 0; round < 3000; round++) {
        Bytes packet = good;
        for (size_t changes = 1 + below(3); changes > 0; changes--) {
            size_t at = below(4) == 0 ? below(packet.size() / 4) * 4 + 1 // the low byte of many a length
                                      : below(packet.size());
            packet[at] = below(2) == 0 ? kTelling[below(sizeof(kTelling))] : static_cast<uint8_t>(random());
        }
        SCOPED_TRACE("round " + std::to_string(round));
        feed(packet, packet.size() - below(2) * below(9));
    }
}
