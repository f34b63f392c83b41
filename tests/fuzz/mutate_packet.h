// A packet changed at random mostly ends at the first look at its lengths. Therefore whole objects are changed, moved
// and exchanged too, and the lengths are mended afterwards in all but one of eight packets.
#pragma once
#include <cstdint>
#include <random>
#include <span>

// What libFuzzer offers, and what it looks for in a target.
extern "C" {
size_t LLVMFuzzerMutate(uint8_t *data, size_t size, size_t maxSize);
int LLVMFuzzerInitialize(int *argc, char ***argv);
int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size);
size_t LLVMFuzzerCustomMutator(uint8_t *data, size_t size, size_t maxSize, unsigned seed);
size_t LLVMFuzzerCustomCrossOver(const uint8_t *data1, size_t size1, const uint8_t *data2, size_t size2, uint8_t *out,
                                 size_t maxOutSize, unsigned seed);
}

// Both return the new size.
size_t MutatePacket(uint8_t *data, size_t size, size_t maxSize, std::minstd_rand &random);
// 'packet' with one object of 'donor' in it.
size_t CrossPackets(std::span<const uint8_t> packet, std::span<const uint8_t> donor, std::span<uint8_t> out,
                    std::minstd_rand &random);
