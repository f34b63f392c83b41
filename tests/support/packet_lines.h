// A packet as text, one object a line. Reads the lengths by hand.
#pragma once
#include <algorithm>

#include "tests/support/hex.h"

// Bytes in words of four: "00080501 00007530\n".
inline std::string WordsOf(const uint8_t *bytes, size_t size)
{
    std::string text;
    for (size_t i = 0; i < size; i += 4)
        text += (i != 0 ? " " : "") + ToHex(bytes + i, std::min<size_t>(4, size - i));
    return text + "\n";
}

// With a line for the IP header and one for the common header in front.
inline std::string LinesOf(const uint8_t *packet, size_t size)
{
    const size_t ipHead = (packet[0] & 15u) * 4;
    std::string text = WordsOf(packet, ipHead) + WordsOf(packet + ipHead, 8);
    for (size_t at = ipHead + 8; at < size;) {
        const size_t object = packet[at] * 256u + packet[at + 1];
        if (object < 4 || at + object > size)
            return text + "bad object";
        text += WordsOf(packet + at, object);
        at += object;
    }
    return text;
}
