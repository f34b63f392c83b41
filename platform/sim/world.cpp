/*
 * Builds a simulated network: routers with their platform services, links between them and a
 * packet capture. A router comes up in steps: the constructor enters its services as peers in the
 * configuration, Add creates a component and points its location at the router's socket service,
 * and Deploy enters the component's PID as an instance for the interfaces that exist at that
 * moment. Links create the interfaces, so Deploy belongs after them. Routers made by World work on
 * its loop and its network.
 */
#include "platform/sim/world.h"

SimRouter::SimRouter(Loop &loop, Topology &network, const std::string &name, uint32_t address)
    : host(loop, name, address), node(network.AddNode(name, address)), config(host), supervisor(host), keychains(host),
      maintenance(host), sockets(host, network, node), interfaces(host, network, node), exchange(host, network, node)
{
    constexpr uint32_t kSockets = 101;
    constexpr uint32_t kInterfaces = 122;
    constexpr uint32_t kExchange = 2047;
    config.Places().AddPeer(kSockets, sockets.Pid());
    config.Places().AddPeer(kInterfaces, interfaces.Pid());
    config.Places().AddPeer(kExchange, exchange.Pid());
}

Component &SimRouter::Add(Component::Setup setup)
{
    Component &component = host.Add(std::move(setup));
    config.Places().SetCid(component.Location(), sockets.Pid(), sockets.Cid()); // one service for all boards
    return component;
}

void SimRouter::Deploy(const Component &instance)
{
    config.Places().AddInstance(instance.Pid());
    for (const auto &interface : node.interfaces)
        config.Places().AddInterface(interface->index, instance.Pid());
}

World::World(Clock clock, uint64_t seed) : loop(clock, seed), network(loop, seed) {}

// The vector of routers is the last member of World, so the routers are destroyed before the loop
// and the network to which they refer.
World::~World()
{
    for (const auto &router : routers) // the services must still be there when components end
        for (const auto &component : router->host.Components())
            component->Kill();
}

SimRouter &World::Router(const std::string &name, std::string_view address)
{
    return *routers.emplace_back(std::make_unique<SimRouter>(loop, network, name, ParseAddress(address)));
}

Link &World::Link(SimRouter &a, std::string_view addressA, SimRouter &b, std::string_view addressB)
{
    return Link({{&a, addressA}, {&b, addressB}});
}

Link &World::Link(std::initializer_list<std::pair<SimRouter *, std::string_view>> ends)
{
    std::vector<Interface *> interfaces;
    for (const auto &[router, address] : ends)
        interfaces.push_back(&network.AddInterface(router->node, ParseIfAddress(address)));
    return network.AddLink(interfaces);
}

bool World::Capture(const char *path)
{
    // The tap holds a share of the writer, which therefore lives on after the return. When the
    // file did not open, no tap is set and the writer ends here.
    const auto file = std::make_shared<PcapWriter>(path);
    if (file->IsOpen())
        network.Tap([file](const PacketEvent &event) { file->Write(event); });
    return file->IsOpen();
}

std::vector<std::string> World::Leaks() const
{
    std::vector<std::string> leaks;
    const auto note = [&leaks](const SimRouter &router, const std::string &leak) {
        if (!leak.empty())
            leaks.push_back(router.host.Name() + ": " + leak);
    };
    for (const auto &router : routers) {
        for (const std::string &leak : router->sockets.Leaks())
            note(*router, leak);
        note(*router, router->config.Leaks());
    }
    return leaks;
}
