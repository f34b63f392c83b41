// Writes packets into a capture file that any packet analyser reads.
#pragma once
#include <cstdio>
#include <memory>

#include "platform/sim/link.h"

class PcapWriter
{
  public:
    explicit PcapWriter(const char *path);
    bool IsOpen() const { return file != nullptr; }
    void Write(const PacketEvent &event); // flushed at once, so that a crashed run leaves a readable file

  private:
    struct Close {
        void operator()(std::FILE *open) const { std::fclose(open); }
    };
    std::unique_ptr<std::FILE, Close> file;
};
