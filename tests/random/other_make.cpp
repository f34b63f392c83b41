#include "tests/random/other_make.h"

#include <algorithm>

#include "include/rsvp_object.h"
#include "lab/packet_text.h"
#include "platform/number.h"
#include "tests/support/wire_packet.h"

namespace
{
using Objects = std::vector<Bytes>;

uint8_t ClassOf(const Bytes &object)
{
    return object[2];
}

bool IsPlain(const Bytes &object, uint8_t classNum) // with C-Type 1
{
    return ClassOf(object) == classNum && object[3] == 1;
}

void Add(Bytes &object, size_t at, uint32_t amount)
{
    StoreBe32(&object[at], LoadBe32(&object[at]) + amount);
}

// What stands between the message identifiers and the sender descriptor or the style comes the other way round.
void Reorder(Objects &objects)
{
    const auto isFront = [](const Bytes &object) {
        return ClassOf(object) == RSVP_CLASS_MESSAGE_ID || ClassOf(object) == RSVP_CLASS_MESSAGE_ID_ACK;
    };
    const auto isBack = [](const Bytes &object) {
        return ClassOf(object) == RSVP_CLASS_SENDER_TEMPLATE || ClassOf(object) == RSVP_CLASS_STYLE;
    };
    std::reverse(std::ranges::find_if_not(objects, isFront), std::ranges::find_if(objects, isBack));
}

// One that a receiver ignores, one that it forwards (RFC 2205 3.10), both private to another enterprise.
void AddPrivateObjects(Objects &objects)
{
    const auto session = std::ranges::find(objects, RSVP_CLASS_SESSION, ClassOf);
    if (session != objects.end())
        objects.insert(session + 1,
                       {{0, 12, 0xBC, 1, 0, 0, 0, 9, 1, 2, 3, 4}, {0, 12, 0xFD, 1, 0, 0, 0, 9, 5, 6, 7, 8}});
}

void DropAdspec(Objects &objects)
{
    std::erase_if(objects, [](const Bytes &object) { return ClassOf(object) == RSVP_CLASS_ADSPEC; });
}

// The receiver returns the LIH as it came, so the same change leads back to the sender's own.
void ChangeLih(Objects &objects)
{
    for (Bytes &object : objects)
        if (IsPlain(object, RSVP_CLASS_HOP))
            StoreBe32(&object[8], LoadBe32(&object[8]) ^ 0x00ABCDEF);
}

// Far from those that the sender gives to the messages in its bypasses, which nobody shifts. An acknowledgement names
// those of the other side.
void ShiftMessageIds(Objects &objects)
{
    constexpr uint32_t kShift = INT32_MAX - 300;
    for (Bytes &object : objects) {
        if (ClassOf(object) == RSVP_CLASS_MESSAGE_ID)
            Add(object, 8, kShift);
        else if (ClassOf(object) == RSVP_CLASS_MESSAGE_ID_ACK)
            Add(object, 8, -kShift);
        else if (IsPlain(object, RSVP_CLASS_MESSAGE_ID_LIST))
            for (size_t at = 8; at < object.size(); at += 4)
                Add(object, at, kShift);
    }
}

void RecordNoLabels(Objects &objects)
{
    constexpr uint8_t kLabel = 3;
    for (Bytes &object : objects) {
        if (ClassOf(object) != RSVP_CLASS_RRO)
            continue;
        Bytes kept(object.begin(), object.begin() + 4);
        for (size_t at = 4; at + 2 <= object.size() && object[at + 1] != 0; at += object[at + 1])
            if (object[at] != kLabel)
                kept.insert(kept.end(), &object[at], &object[at] + object[at + 1]);
        StoreBe16(kept.data(), static_cast<uint16_t>(kept.size()));
        object = kept;
    }
}

constexpr struct {
    const char *name;
    void (*change)(Objects &objects);
} kHabits[] = {
    {"order", Reorder}, {"private objects", AddPrivateObjects},   {"no ADSPEC", DropAdspec},
    {"LIH", ChangeLih}, {"message identifiers", ShiftMessageIds}, {"no recorded labels", RecordNoLabels},
};
static_assert(kAllHabits == (1u << std::size(kHabits)) - 1);

// By RSVP_HOP, and without it by the addresses of the packet.
bool IsBetweenTheEnds(const PacketEvent &packet, const Objects &objects)
{
    const auto hop = std::ranges::find(objects, RSVP_CLASS_HOP, ClassOf);
    if (hop != objects.end())
        return IsPlain(*hop, RSVP_CLASS_HOP) && packet.from.Owns(LoadBe32(&(*hop)[4]));
    return packet.from.Owns(LoadBe32(&packet.bytes[12])) && packet.to.Owns(LoadBe32(&packet.bytes[16]));
}
} // namespace

std::string HabitNames(uint32_t habits)
{
    std::string names;
    for (size_t i = 0; i < std::size(kHabits); i++)
        if ((habits >> i & 1) != 0)
            names += (names.empty() ? "" : ", ") + std::string(kHabits[i].name);
    return names;
}

std::optional<Bytes> InOtherMake(const PacketEvent &packet, uint32_t habits)
{
    if (packet.isTunnelled || MessageType(packet.bytes) == 0)
        return std::nullopt;
    WirePacket message(packet.bytes);
    Objects &objects = message.All();
    if (std::ranges::find(objects, RSVP_CLASS_INTEGRITY, ClassOf) != objects.end() ||
        !IsBetweenTheEnds(packet, objects))
        return std::nullopt;
    for (size_t i = 0; i < std::size(kHabits); i++)
        if ((habits >> i & 1) != 0)
            kHabits[i].change(objects);
    return message.Build();
}
