// The fuzz target of the codec: an input is one packet. Built by the preset "fuzz", run by tools/fuzz.sh.
#include <cstdio>
#include <cstdlib>

#include "tests/fuzz/mutate_packet.h"
#include "tests/support/codec_feeder.h"

int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static auto *feeder = new CodecFeeder; // stays until the process ends
    const std::string complaints = feeder->Feed({data, size});
    if (complaints.empty())
        return 0;
    std::fputs(complaints.c_str(), stderr);
    std::abort();
}

size_t LLVMFuzzerCustomMutator(uint8_t *data, size_t size, size_t maxSize, unsigned seed)
{
    std::minstd_rand random(seed);
    return MutatePacket(data, size, maxSize, random);
}

size_t LLVMFuzzerCustomCrossOver(const uint8_t *data1, size_t size1, const uint8_t *data2, size_t size2, uint8_t *out,
                                 size_t maxOutSize, unsigned seed)
{
    std::minstd_rand random(seed);
    return CrossPackets({data1, size1}, {data2, size2}, {out, maxOutSize}, random);
}
