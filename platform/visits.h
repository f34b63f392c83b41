// Counts the elements of trees and lists that are looked at. So a test can tell how much work something is, also while
// the machine is busy.
#pragma once
#include <cstdint>

inline uint64_t visitCount; // so far, by all components; stays 0 in a release build, where counting would cost time

inline void CountVisit()
{
#ifndef NDEBUG
    visitCount++;
#endif
}
