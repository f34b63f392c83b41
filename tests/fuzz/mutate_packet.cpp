#include "tests/fuzz/mutate_packet.h"

#include <algorithm>
#include <vector>

#include "platform/bytes.h"

using Bytes = std::vector<uint8_t>;

namespace
{
constexpr size_t kHeads = 28;

// A packet with a plain IP header, taken apart. Bytes that are no object stand at the end as one.
struct Parts {
    Bytes heads;
    std::vector<Bytes> objects;
};

Parts TakeApart(const uint8_t *data, size_t size)
{
    Parts parts{{data, data + std::min(size, kHeads)}, {}};
    parts.heads.resize(kHeads);
    for (size_t at = kHeads; at < size;) {
        size_t length = size - at < 4 ? size - at : LoadBe16(data + at);
        if (length < 4 || length > size - at)
            length = size - at;
        parts.objects.emplace_back(data + at, data + at + length);
        at += length;
    }
    return parts;
}

size_t PutTogether(const Parts &parts, uint8_t *data, size_t maxSize)
{
    Bytes packet = parts.heads;
    for (const Bytes &object : parts.objects)
        packet.insert(packet.end(), object.begin(), object.end());
    packet.resize(std::min(packet.size(), maxSize));
    std::copy(packet.begin(), packet.end(), data);
    return packet.size();
}

// Gives the packet whole words, an IP and a common header that fit it, and no checksum. Now and then the instance is
// set up otherwise.
size_t Mend(uint8_t *data, size_t size, std::minstd_rand &random)
{
    size -= size % 4;
    if (size < kHeads)
        return size;
    if (data[0] != 0x46 || size < kHeads + 4)
        data[0] = 0x45;
    data[8] |= 1; // TTL
    uint8_t *head = data + data[0] % 16 * 4;
    head[0] = 0x10;
    StoreBe16(head + 2, 0);
    head[4] |= 1; // Send_TTL
    if (random() % 32 == 0)
        head[5] = random() % 2 == 0 ? 0 : static_cast<uint8_t>(random() >> 8);
    StoreBe16(head + 6, static_cast<uint16_t>(data + size - head));
    return size;
}

// Changes the body of one object as libFuzzer likes, then its length.
void ChangeObject(Bytes &object, std::minstd_rand &random)
{
    if (object.size() < 4)
        return;
    const size_t bodySize = object.size() - 4;
    const size_t room = bodySize + random() % 4 * 4;
    object.resize(4 + room + 4);
    object.resize(4 + LLVMFuzzerMutate(object.data() + 4, bodySize, room + 1));
    object.resize((object.size() + 3) & ~size_t{3});
    StoreBe16(object.data(), static_cast<uint16_t>(object.size()));
}
} // namespace

size_t MutatePacket(uint8_t *data, size_t size, size_t maxSize, std::minstd_rand &random)
{
    Parts parts = TakeApart(data, size);
    std::vector<Bytes> &objects = parts.objects;
    const size_t one = objects.empty() ? 0 : random() % objects.size();
    const size_t other = objects.empty() ? 0 : random() % objects.size();
    const auto change = objects.empty() ? 0 : random() % 8;
    switch (change) {
    case 4:
        objects.erase(objects.begin() + static_cast<ptrdiff_t>(one));
        break;
    case 5: {
        const Bytes copy = objects[one];
        objects.insert(objects.begin() + static_cast<ptrdiff_t>(other), copy);
        break;
    }
    case 6:
        std::swap(objects[one], objects[other]);
        break;
    case 7:
    case 3:
        ChangeObject(objects[one], random);
        break;
    default:
        break;
    }
    size = change < 3 ? LLVMFuzzerMutate(data, size, maxSize) : PutTogether(parts, data, maxSize);
    return random() % 8 == 0 ? size : Mend(data, size, random);
}

size_t CrossPackets(std::span<const uint8_t> packet, std::span<const uint8_t> donor, std::span<uint8_t> out,
                    std::minstd_rand &random)
{
    Parts parts = TakeApart(packet.data(), packet.size());
    const Parts others = TakeApart(donor.data(), donor.size());
    if (!others.objects.empty())
        parts.objects.insert(parts.objects.begin() + static_cast<ptrdiff_t>(random() % (parts.objects.size() + 1)),
                             others.objects[random() % others.objects.size()]);
    return Mend(out.data(), PutTogether(parts, out.data(), out.size()), random);
}
