// Leads packets through the codec the way a router does: the checks at the door, the first passes of the neighbour
// side, the decoder of the core side, the printer, and the encoder. Fed by the fuzz target and, with the inputs that it
// left in tests/corpus/, by the tests.
#pragma once
#include <optional>
#include <span>
#include <string>

#include "include/rsvp_local.h"
#include "platform/sim/host.h"
#include "platform/sim/secrets.h"

// One instance serves any number of packets. The reserved byte of the common header, which nobody reads, says how it is
// set up for a packet: see Configure.
class CodecFeeder
{
  public:
    CodecFeeder();
    ~CodecFeeder();

    // What went wrong; empty when nothing did. Steps outside the packet are the sanitizers' to find: it is copied into
    // a block of just its length.
    std::string Feed(std::span<const uint8_t> bytes);
    bool WasAccepted() const { return isAccepted; } // the last packet, by every decoder that its type has

  private:
    enum Fate { TAKEN, ANSWERED, DROPPED }; // by an error, without a word
    void Configure(uint8_t switches);
    Fate Receive(uint8_t *packet, uint32_t size);
    void Print(uint8_t *packet, uint32_t size);
    Fate DecodeForCore(const uint8_t *packet, uint32_t size);
    void SendOn(RSVP_COMM_MSG_S *msg);

    Loop loop;
    Router router{loop, "A"};
    KeychainStore keychains{router};
    Component &rsvp;
    std::optional<Component::Scope> scope;
    RSVP_LOCAL_DATA_S *local = nullptr;
    uint64_t bytesAtStart = 0;
    std::string complaints;
    bool isAccepted = false;
    bool isSentOn = false; // the packet in hand has been sent on by this router itself
};
