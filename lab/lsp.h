// An LSP as the lab's peers name it. Its extended tunnel id is always its sender.
#pragma once
#include <compare>
#include <cstdint>
#include <string>

#include "platform/sim/topology.h"

struct Lsp {
    uint32_t sender;
    uint32_t destination; // of a tree: its P2MP ID
    uint16_t tunnel;
    uint16_t id;
    bool isTree;

    auto operator<=>(const Lsp &) const = default;
    std::string Text() const
    {
        return AddressText(sender) + " to " + AddressText(destination) + " tunnel " + std::to_string(tunnel) + " lsp " +
               std::to_string(id);
    }
};
