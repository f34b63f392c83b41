// Big-endian numbers at any address: everything that leaves or enters as bytes is read and written with these.
#pragma once
#include <cstdint>

inline uint16_t LoadBe16(const void *from)
{
    const auto *at = static_cast<const uint8_t *>(from);
    return static_cast<uint16_t>(at[0] << 8 | at[1]);
}

inline uint32_t LoadBe32(const void *from)
{
    const auto *at = static_cast<const uint8_t *>(from);
    return uint32_t{at[0]} << 24 | uint32_t{at[1]} << 16 | uint32_t{at[2]} << 8 | at[3];
}

inline void StoreBe16(void *to, uint16_t value)
{
    auto *at = static_cast<uint8_t *>(to);
    at[0] = static_cast<uint8_t>(value >> 8);
    at[1] = static_cast<uint8_t>(value);
}

inline void StoreBe32(void *to, uint32_t value)
{
    auto *at = static_cast<uint8_t *>(to);
    at[0] = static_cast<uint8_t>(value >> 24);
    at[1] = static_cast<uint8_t>(value >> 16);
    at[2] = static_cast<uint8_t>(value >> 8);
    at[3] = static_cast<uint8_t>(value);
}

// Behind the end of a growing byte container, such as std::vector<uint8_t>.
template <class Bytes> void AppendBe16(Bytes &bytes, uint16_t value)
{
    bytes.push_back(static_cast<uint8_t>(value >> 8));
    bytes.push_back(static_cast<uint8_t>(value));
}

template <class Bytes> void AppendBe32(Bytes &bytes, uint32_t value)
{
    AppendBe16(bytes, static_cast<uint16_t>(value >> 16));
    AppendBe16(bytes, static_cast<uint16_t>(value));
}
