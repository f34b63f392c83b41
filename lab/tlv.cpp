/*
 * Cuts big-endian messages into TLVs and builds them. Tlvs makes views that point into the
 * message, so it must outlive them; Inner and Find cut a value in the same way, from an offset
 * that skips its fixed fields. Fields appends to one buffer and returns itself, so that calls
 * chain.
 */
#include "lab/tlv.h"

#include "platform/bytes.h"

static constexpr size_t kTlvHead = 4;

uint8_t Tlv::U8(size_t at) const
{
    return at < value.size() ? value[at] : 0;
}

uint16_t Tlv::U16(size_t at) const
{
    return at + 2 <= value.size() ? LoadBe16(&value[at]) : 0;
}

uint32_t Tlv::U32(size_t at) const
{
    return at + 4 <= value.size() ? LoadBe32(&value[at]) : 0;
}

std::vector<Tlv> Tlv::Inner(size_t from) const
{
    return Tlvs(value, from);
}

std::optional<Tlv> Tlv::Find(uint16_t innerType, size_t from) const
{
    for (const Tlv &inner : Inner(from))
        if (inner.type == innerType)
            return inner;
    return std::nullopt;
}

std::vector<Tlv> Tlvs(ByteView bytes, size_t from)
{
    std::vector<Tlv> tlvs;
    // A length that runs past the end stops the loop, and the TLVs before it are kept. No padding
    // is skipped: a TLV at 0 with length 5 puts the next at 9.
    for (size_t at = from; at + kTlvHead <= bytes.size();) {
        const size_t length = LoadBe16(&bytes[at + 2]);
        if (at + kTlvHead + length > bytes.size())
            break;
        tlvs.push_back({LoadBe16(&bytes[at]), bytes.subspan(at + kTlvHead, length)});
        at += kTlvHead + length;
    }
    return tlvs;
}

Fields &Fields::U8(uint32_t value)
{
    bytes.push_back(static_cast<uint8_t>(value));
    return *this;
}

Fields &Fields::U16(uint32_t value)
{
    AppendBe16(bytes, static_cast<uint16_t>(value));
    return *this;
}

Fields &Fields::U32(uint32_t value)
{
    AppendBe32(bytes, value);
    return *this;
}

Fields &Fields::Zeros(size_t count)
{
    bytes.resize(bytes.size() + count);
    return *this;
}

Fields &Fields::Add(ByteView more)
{
    bytes.insert(bytes.end(), more.begin(), more.end());
    return *this;
}

Fields &Fields::Tlv(uint16_t type, ByteView value)
{
    return U16(type).U16(static_cast<uint32_t>(value.size())).Add(value);
}
