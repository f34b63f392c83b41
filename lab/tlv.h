// The lab's own way to read and write the messages of peer components: big-endian fields, and TLVs of a 16-bit type and
// the 16-bit length of their value. It shares nothing with the component's codecs, where a mistake would cancel out.
#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

using Bytes = std::vector<uint8_t>;
using ByteView = std::span<const uint8_t>;

// Points into a message. What lies beyond the value reads as 0.
struct Tlv {
    uint16_t type;
    ByteView value;

    uint8_t U8(size_t at) const;
    uint16_t U16(size_t at) const;
    uint32_t U32(size_t at) const;
    std::vector<Tlv> Inner(size_t from = 0) const; // the TLVs that fill the value from there on
    std::optional<Tlv> Find(uint16_t innerType, size_t from = 0) const;
};

std::vector<Tlv> Tlvs(ByteView bytes, size_t from = 0); // up to the first one that does not fit

//     Fields().U32(destination).U16(lspId).Zeros(2).Tlv(4, Fields().U32(1))
class Fields
{
  public:
    Fields &U8(uint32_t value);
    Fields &U16(uint32_t value);
    Fields &U32(uint32_t value);
    Fields &Zeros(size_t count);
    Fields &Add(ByteView more);
    Fields &Tlv(uint16_t type, ByteView value);
    Fields &Tlv(const ::Tlv &copied) { return Tlv(copied.type, copied.value); }

    operator ByteView() const { return bytes; }

    Bytes bytes;
};
