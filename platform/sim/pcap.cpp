/*
 * Writes a file header on opening, then a 16-byte head and the bytes of each packet, all in native
 * byte order; without an open file nothing is written.
 */
#include "platform/sim/pcap.h"

PcapWriter::PcapWriter(const char *path) : file(std::fopen(path, "wb"))
{
    static constexpr struct {
        uint32_t magic = 0xA1B2C3D4;
        uint16_t version[2] = {2, 4};
        uint32_t zone = 0;
        uint32_t accuracy = 0;
        uint32_t maxLength = 65535;
        uint32_t linkType = 101; // raw IP
    } kHead;
    if (file)
        std::fwrite(&kHead, sizeof(kHead), 1, file.get());
}

void PcapWriter::Write(const PacketEvent &event)
{
    if (!file)
        return;
    const auto length = static_cast<uint32_t>(event.bytes.size());
    // Time is split into seconds and microseconds: a count of 2500000 gives 2 and 500000.
    const uint32_t head[4] = {static_cast<uint32_t>(event.time.count() / 1000000),
                              static_cast<uint32_t>(event.time.count() % 1000000), length, length};
    std::fwrite(head, sizeof(head), 1, file.get());
    std::fwrite(event.bytes.data(), 1, length, file.get());
    std::fflush(file.get());
}
