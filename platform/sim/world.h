// A network of routers in one process: one clock, links that carry real packets, and around each router the services
// of its platform. The same seed and the same scenario give the same run.
//
//     World world;
//     SimRouter &a = world.Router("A", "1.1.1.1");
//     SimRouter &b = world.Router("B", "2.2.2.2");
//     Link &link = world.Link(a, "10.0.0.1/30", b, "10.0.0.2/30").Delay(2ms);
//     world.RunFor(30s);
#pragma once
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/sim/config.h"
#include "platform/sim/dix.h"
#include "platform/sim/host.h"
#include "platform/sim/ifm.h"
#include "platform/sim/log.h"
#include "platform/sim/loop.h"
#include "platform/sim/maintenance.h"
#include "platform/sim/pcap.h"
#include "platform/sim/secrets.h"
#include "platform/sim/sockets.h"
#include "platform/sim/supervisor.h"
#include "platform/sim/topology.h"

struct SimRouter {
    SimRouter(Loop &loop, Topology &network, const std::string &name, uint32_t address);

    Component &Add(Component::Setup setup);
    // Writes into the configuration that this component is a signalling instance and manages all interfaces of now.
    void Deploy(const Component &instance);

    Router host; // its components
    Node &node;  // its place in the network
    ConfigFramework config;
    Supervisor supervisor;
    KeychainStore keychains;
    Maintenance maintenance;
    SocketService sockets;
    InterfaceManager interfaces;
    PeerExchange exchange;
};

class World
{
  public:
    explicit World(Clock clock = Clock::Simulated, uint64_t seed = 1);
    ~World();
    World(const World &) = delete;
    World &operator=(const World &) = delete;

    SimRouter &Router(const std::string &name, std::string_view address);
    ::Link &Link(SimRouter &a, std::string_view addressA, SimRouter &b, std::string_view addressB);
    ::Link &Link(std::initializer_list<std::pair<SimRouter *, std::string_view>> ends); // a segment of several

    bool Capture(const char *path); // all links, from now on; false when the file cannot be written

    bool RunReady() { return loop.RunReady(); }
    bool RunFor(Loop::Time duration) { return loop.RunFor(duration); }
    bool RunUntil(const std::function<bool()> &isReached, Loop::Time limit) { return loop.RunUntil(isReached, limit); }

    // What the services have handed out and components have not given back: empty at the end of a sound test.
    std::vector<std::string> Leaks() const;

    Loop loop;
    Topology network;
    LogSink log;
    Crypto crypto;

  private:
    std::vector<std::unique_ptr<SimRouter>> routers;
};
