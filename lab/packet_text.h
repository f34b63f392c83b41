// An RSVP packet as one line for the ladder: its message and what tells one such message from another. Reads the bytes
// by RFC 2205, 3209 and 2961, by hand, so that a mistake in the component's codec shows.
#pragma once
#include <cstdint>
#include <span>
#include <string>

std::string PacketText(std::span<const uint8_t> packet); // "Resv  tunnel 5 lsp 1 label 17"
uint8_t MessageType(std::span<const uint8_t> packet);    // 0: no RSVP packet
