// Everything that chance decides in a run, by one seed.
#pragma once
#include <algorithm>
#include <bit>
#include <chrono>
#include <cstdint>
#include <iterator>
#include <random>

#include "platform/sim/loop.h"

class Chance
{
  protected:
    explicit Chance(uint64_t seed) : random(seed) {}

    uint32_t Below(size_t limit) { return static_cast<uint32_t>(random() % limit); }
    bool OneIn(size_t count) { return Below(count) == 0; }
    auto &AnyOf(auto &range) { return *std::next(std::begin(range), Below(std::size(range))); }

    // Each order of magnitude from a millisecond on is as likely.
    Loop::Time AnyTime(Loop::Time most)
    {
        constexpr Loop::Time kLeast = std::chrono::milliseconds(1);
        const Loop::Time limit =
            std::max<Loop::Time>(most / (1 << Below(std::bit_width(size_t(most / kLeast)))), kLeast);
        return Loop::Time(Below(static_cast<size_t>(limit.count())));
    }

    std::mt19937_64 random;
};
