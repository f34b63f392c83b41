// What tests ask of the memory accounts.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// The n-th allocation from now of this component fails, once: records, messages and the local data. 0: none.
void FailAllocation(uint32_t cid, uint32_t n);
bool HasFailureToCome(uint32_t cid);
bool IsAllocationToFail(uint32_t cid); // for a service that allocates by itself: counts, and is true when it must fail

std::vector<std::string> AllocatedBlocks(uint32_t cid); // "file:line, size bytes", sorted
uint64_t AllocatedBytes(uint32_t cid);
uint64_t MemoryTraffic(); // blocks allocated and freed so far, by all components
void OnFree(std::function<void(std::string_view content, const std::string &place)> watch); // null: nobody watches
void ReleaseMemory(uint32_t cid); // every block and handle of a component that is gone
