// What the simulated network looks like: routers with their interfaces and addresses, the links between them, and the
// routes that follow. Everything that knows of the network asks here, so that no two services can disagree.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <random>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/sim/link.h"

class Loop;
class PeerExchange;
class Topology;
struct Node;

struct IfAddress {
    uint32_t ip;
    uint8_t prefix;
    bool operator==(const IfAddress &) const = default;
};
uint32_t ParseAddress(std::string_view text);    // "1.1.1.1"; 0 when it is none
IfAddress ParseIfAddress(std::string_view text); // "10.0.0.1/30"; without a length /32
std::string AddressText(uint32_t ip);

struct TeLink {
    uint32_t linkId;
    uint32_t neighbour;
    uint32_t state; // 1: up
    uint32_t peer;
    uint32_t controlIf;
    bool operator==(const TeLink &) const = default;
};

// After a change of its fields call Topology::Changed().
struct Interface {
    Node *node;
    uint32_t index;                   // from 1
    std::vector<IfAddress> addresses; // the main one first
    uint32_t mtu = 1500;
    uint32_t vrf = 0;
    bool isEnabled = true;
    Link *link = nullptr; // none: a loopback
    std::optional<TeLink> teLink;

    bool IsUp() const { return isEnabled && (!link || link->IsUp()); }
    bool Owns(uint32_t ip) const;
};

struct Node {
    std::string name;
    uint32_t routerId; // main address of the loopback interface, which is the first one
    std::vector<std::unique_ptr<Interface>> interfaces;           // number i has index i + 1
    std::function<void(Interface &in, PacketPtr packet)> receive; // set by whoever takes the packets
    std::vector<IfAddress> prefixes;                              // routed to it, besides its own addresses
    PeerExchange *exchange = nullptr;                             // set by itself

    Interface *Find(uint32_t ifIndex) const; // null when there is none
    Interface *Owner(uint32_t ip) const;     // the one of this router that has the address
};

class Topology
{
  public:
    Topology(Loop &clock, uint64_t seed) : loop(clock), random(seed) {}
    Topology(const Topology &) = delete;

    Node &AddNode(std::string name, uint32_t routerId);
    Interface &AddInterface(Node &node, IfAddress address);
    Link &AddLink(const std::vector<Interface *> &ends);

    void Changed();                            // forgets the routes and tells everybody who asked for it
    void OnChange(std::function<void()> told); // for as long as the topology lives

    Node *FindNode(std::string_view name) const;
    Interface *Owner(uint32_t ip); // over all routers; null when nobody has the address
    // The way over links that are up: no value when there is none, empty from a router to itself.
    std::optional<std::vector<Hop>> Route(const Node &from, const Node &to);
    // The same over the hops that pass a test.
    using HopTest = std::function<bool(const Hop &hop)>;
    std::optional<std::vector<Hop>> Route(const Node &from, const Node &to, const HopTest &mayUse) const;
    // The first hop towards an address of another router; no value when it cannot be reached.
    std::optional<Hop> NextHop(const Node &from, uint32_t ip);

    const std::vector<std::unique_ptr<Node>> &Nodes() const { return nodes; }
    const std::vector<std::unique_ptr<Link>> &Links() const { return links; }

    void Tap(PacketTap tap) { taps.push_back(std::move(tap)); } // sees what is put on any link

  private:
    friend class Link;
    using Tree = std::unordered_map<const Node *, Hop>; // how each router is entered on the way from the root

    const Node *RouterOf(uint32_t ip); // null when nobody has the address, or its interface is down
    const Tree &TreeFrom(const Node &root);
    static Tree Grow(const Node &root, const HopTest &mayUse);
    static std::optional<std::vector<Hop>> WayIn(const Tree &tree, const Node &from, const Node &to);

    Loop &loop;
    std::mt19937_64 random; // one draw for each packet, so that a change of one link leaves the others' drops alone
    std::vector<std::unique_ptr<Node>> nodes;
    std::vector<std::unique_ptr<Link>> links;
    std::vector<std::function<void()>> observers;
    std::vector<PacketTap> taps;
    std::unordered_map<uint32_t, Interface *> owners; // empty: to be made again
    std::unordered_map<const Node *, Tree> trees;
};
