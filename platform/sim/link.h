// A simulated link: carries packets between interfaces after a delay, loses some, and can be cut.
#pragma once
#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

class Topology;
struct Interface;

struct Hop {
    Interface *out;
    Interface *in; // at the next router
};

struct Packet {
    std::vector<uint8_t> bytes;      // a complete IPv4 packet
    std::vector<Hop> tunnel;         // hops through a bypass tunnel still to go, last one first: nobody looks inside
    Interface *tunnelExit = nullptr; // where it comes out then; none, or one that is down: where the last hop enters
    bool isTunnelled = false;
    std::shared_ptr<void> onTheWay; // let go when the packet has left the first link
};
using PacketPtr = std::shared_ptr<Packet>;

struct PacketEvent {
    std::chrono::microseconds time; // since 1970
    const Interface &from;
    const Interface &to;
    bool isDropped;
    std::span<const uint8_t> bytes;
    bool isTunnelled; // the receiver only passes it on, or takes it out of a bypass
};
using PacketTap = std::function<void(const PacketEvent &)>;

struct PacketFate {
    bool isDropped = false;
    std::chrono::microseconds later{}; // on top of the link's delay; others may overtake the packet
};
inline constexpr PacketFate kPass{};
inline constexpr PacketFate kDrop{.isDropped = true};

class Link
{
  public:
    Link(Topology &network, std::vector<Interface *> interfaces);
    Link(const Link &) = delete;

    Link &Delay(std::chrono::microseconds each);
    Link &Loss(double rate); // 0 to 1
    void Down();             // what is in flight is lost
    void Up();
    bool IsUp() const { return isUp; }
    void Mute(const Interface *end); // nothing that it sends gets through; null: none any longer
    // Nothing gets through, and nobody is told: from this end, or from any.
    bool IsSilentFrom(const Interface &end) const { return loss >= 1 || mute == &end; }
    bool IsSilent() const { return loss >= 1 || mute; }
    void Route(bool isWanted); // false: the routing protocol has found it silent, and goes around it
    bool IsRouted() const { return isRouted; }

    void OnPacket(std::function<PacketFate(const PacketEvent &)> fate); // for exact tests; null removes it

    const std::vector<Interface *> &Ends() const { return ends; }
    // The interface that takes a packet for 'nextHop': its owner, or on a link of two ends always the other one.
    Interface *Receiver(const Interface &from, uint32_t nextHop) const;
    void Send(Interface &from, Interface &to, PacketPtr packet);

  private:
    void Arrive(Interface &to, const PacketPtr &packet);

    Topology &topology;
    std::vector<Interface *> ends;
    std::chrono::microseconds delay{1000};
    double loss = 0;
    const Interface *mute = nullptr;
    bool isUp = true;
    bool isRouted = true;
    uint32_t cuts = 0;                       // a packet sent before the last one never arrives
    std::chrono::microseconds lastArrival{}; // packets keep their order when the delay gets shorter
    std::function<PacketFate(const PacketEvent &)> decide;
};
