// Neighbours of other makes. What leaves a router is changed on its link into what another implementation might have
// sent in its place: as good by the RFCs, but not what this component would write itself.
#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "platform/bytes.h"
#include "platform/sim/link.h"
#include "platform/sim/topology.h"

// The habits of a make are bits.
inline constexpr uint32_t kAllHabits = 0x3F;
std::string HabitNames(uint32_t habits);

// No value for a packet that stays as it is: signed, under way through a bypass, or not between the ends of its link.
std::optional<std::vector<uint8_t>> InOtherMake(const PacketEvent &packet, uint32_t habits);
