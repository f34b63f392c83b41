// The LSPs of a measurement, numbered from 0, and the messages that the router's neighbours send about them. Each has
// five strict hops, a name of 16 characters and two recorded hops; 64 tunnels go to one destination. The bytes are
// written by hand (RFC 2205, 2961, 3209).
#pragma once
#include <cstdint>
#include <span>

#include "lab/lsp.h"
#include "tests/support/hand_message.h"

inline constexpr uint32_t kNeighboursPerSide = 8; // the upstream ones are 0 to 7, the downstream ones 8 to 15
inline constexpr uint32_t kNeighbours = 2 * kNeighboursPerSide;
inline constexpr uint32_t kRefreshSeconds = 30;

uint32_t RouterAddress(uint32_t neighbour); // the two ends of the link to it
uint32_t NeighbourAddress(uint32_t neighbour);
uint32_t NeighbourId(uint32_t neighbour);

Lsp LspOf(uint32_t number);
uint32_t NumberOf(ByteView sessionBody);
uint32_t UpstreamOf(uint32_t number);
uint32_t DownstreamOf(uint32_t number);
uint32_t DownstreamLabel(uint32_t number);

// The identifier of an LSP's Path, and of its Resv, is its number.
enum class Acknowledge : uint8_t { kNo, kPlease };
HandMessage PathOf(uint32_t number, Acknowledge acknowledge);
HandMessage ResvOf(uint32_t number);
HandMessage PathTearOf(uint32_t number);
HandMessage SrefreshOf(uint32_t neighbour, std::span<const uint32_t> numbers);
HandMessage AckOf(uint32_t neighbour, ByteView messageIdBody);
HandMessage HelloAckOf(uint32_t neighbour, ByteView requestBody);
