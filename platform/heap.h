// Inside the memory accounts: where their blocks come from. Nobody else includes it.
//
// A million LSPs are 26 million small blocks, so a small block costs only its tag of 8 bytes, and stands with others of
// its size in a slab. Slabs lie in huge pages, since at that scale a miss of the TLB costs as much as one of the cache.
// An emptied slab serves any size again, but does not go back to the system. Large blocks come from malloc, and so do
// all under the address sanitizer, which then sees every overrun.
#pragma once
#include <cstdint>
#include <functional>

namespace heap
{
struct Tag { // stands in front of its block
    uint32_t size;
    uint16_t account; // these two are the caller's
    uint16_t site;
};

Tag *Take(uint32_t size); // the block is aligned for any type; null when memory is short
void Give(Tag *tag);
void ForEach(const std::function<void(Tag *tag)> &visit); // it must neither take nor give
} // namespace heap
