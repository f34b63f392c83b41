/*
 * Compares floats, turns them into integers and text, writes IPv4 addresses as text and computes
 * the Internet checksum. The functions share no state. The float comparison goes through the
 * double one, which is exact because widening loses nothing.
 */
#include "platform/number.h"

#include <bit>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>

#include "platform/bytes.h"

int ZIB_Dcmp(double a, double b)
{
    // A not-a-number compares false with everything, so without this test the result would be 2,
    // "smaller".
    if (std::isnan(a) || std::isnan(b))
        return 3;
    return a == b ? 0 : a > b ? 1 : 2;
}

int ZIB_Scmp(float a, float b)
{
    return ZIB_Dcmp(a, b);
}

int ZIB_FPCLASSIFY_Check(float dividend, float divisor)
{
    return std::isfinite(dividend) && std::isfinite(divisor) && divisor != 0 ? 0 : 1;
}

uint32_t ZIB_Float2Uint32(float value)
{
    if (!(value > 0)) // also not-a-number
        return 0;
    // 4294967296 is 2 to the power of 32. From there on the cast would be undefined, so such
    // values and infinity end in UINT32_MAX.
    return value < 4294967296.0f ? static_cast<uint32_t>(value) : UINT32_MAX;
}

void ZIB_Float2String(float value, char *buf, uint32_t size)
{
    if (buf && size > 0)
        std::snprintf(buf, size, "%f", static_cast<double>(value));
}

void QOD_IpAddrToStr(uint32_t addr, char *buf)
{
    for (int shift = 24; shift >= 0; shift -= 8) {
        buf = std::to_chars(buf, buf + 3, addr >> shift & 0xFF).ptr;
        *buf++ = shift != 0 ? '.' : '\0';
    }
}

// The sum is the same in either byte order (RFC 1071 2.B), so whole words are added as they lie in memory.
uint16_t QOD_INET_Cksum(const void *data, uint32_t len)
{
    const auto *at = static_cast<const uint8_t *>(data);
    uint64_t sum = 0;
    uint32_t words[4];
    for (; len >= sizeof words; at += sizeof words, len -= uint32_t{sizeof words}) {
        std::memcpy(words, at, sizeof words);
        sum += uint64_t{words[0]} + words[1] + words[2] + words[3];
    }
    for (; len >= sizeof words[0]; at += sizeof words[0], len -= uint32_t{sizeof words[0]}) {
        std::memcpy(words, at, sizeof words[0]);
        sum += words[0];
    }
    uint8_t rest[4] = {};
    for (uint32_t i = 0; i < len; i++)
        rest[i] = at[i];
    // One to three left-over bytes are added as a word padded with zeros at its end.
    sum += std::bit_cast<uint32_t>(rest);
    // One pass can carry again: 0x1FFFF becomes 0x10000, and only then 1.
    while (sum >> 16)
        sum = (sum & 0xFFFF) + (sum >> 16);
    const auto inMemory = static_cast<uint16_t>(~sum);
    return LoadBe16(&inMemory);
}
