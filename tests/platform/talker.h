// A component that uses the socket service the way the signalling one does, and keeps what it gets.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/sim/world.h"

struct PacketSetup {
    uint32_t source;
    uint32_t destination;
    bool hasRouterAlert = true;
    uint8_t ttl = 255;
    uint8_t protocol = 46;
    std::vector<uint8_t> payload = {0x10, 20, 0, 0, 255, 0, 0, 8}; // an RSVP hello without objects
};
Bytes MakePacket(const PacketSetup &setup);

class Talker
{
  public:
    explicit Talker(SimRouter &home, uint32_t pid = 0);
    Talker(const Talker &) = delete;

    struct SocketHandle {
        uint32_t id;
        uint32_t pipe;
    };
    // Creates the socket, waits for the answer and opens its pipe. Handle 0: the global socket.
    SocketHandle Open(uint32_t handle);
    void Bind(SocketHandle socket, uint32_t ifIndex);
    uint32_t Send(SocketHandle socket, const Bytes &packet, const SOCK_CTRL_S &ctrl);

    struct Received {
        uint32_t handle;
        uint32_t ifIndex;
        Bytes bytes;
        auto operator<=>(const Received &) const = default;
    };

    SimRouter &router;
    Component &component;
    SOCK_APP_S app;
    std::vector<SOCK_PARSED_S> answers;
    std::vector<Bytes> notices; // socket-service messages that are no answers
    std::vector<Bytes> pipeMessages;
    std::vector<Received> packets;
    std::vector<std::string> diary; // "15 packets", "message"
    bool isReady = true;            // reads its pipes

  private:
    void TakeMessage(const uint8_t *msg);
    void ReadPipe(uint32_t pipe);
};
