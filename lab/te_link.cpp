/*
 * Puts a TE interface beside both ends of a lab link and finds these interfaces again. AddTeLinks
 * derives their identifiers from the addresses of the plain link, so no table is kept:
 * TeLinkBeside works the identifier out again, while TeLinkBetween compares router IDs. FarEnd
 * goes from one end to the other through the peer's router ID and the neighbour's identifier.
 */
#include "lab/te_link.h"

#include <cstdio>
#include <cstdlib>

#include "lab/lab.h"

static constexpr uint32_t kIdentifiers = 0xAC100000; // 172.16.0.0
static constexpr uint32_t kNoInterface = 0xFFFFFFFF;

static uint32_t IdentifierOf(const Interface &linkEnd)
{
    return kIdentifiers | (linkEnd.addresses.front().ip & 0xFFFF);
}

static void AddEnd(Topology &network, const Interface &near, const Interface &far, ControlChannel control)
{
    Interface &end = network.AddInterface(*near.node, {});
    // The new end holds no address, so it must not be passed to IdentifierOf itself.
    end.addresses.clear();
    end.teLink = {.linkId = IdentifierOf(near),
                  .neighbour = IdentifierOf(far),
                  .state = 1,
                  .peer = far.node->routerId,
                  .controlIf = control == ControlChannel::Routed ? kNoInterface : near.index};
}

void AddTeLinks(Lab &lab, ControlChannel control)
{
    Topology &network = lab.world.network;
    for (const auto &link : network.Links()) {
        AddEnd(network, *link->Ends()[0], *link->Ends()[1], control);
        AddEnd(network, *link->Ends()[1], *link->Ends()[0], control);
    }
    network.Changed();
    lab.RunFor(std::chrono::seconds(1));
}

Interface *TeLinkBetween(const Node &from, const Node &to)
{
    // With several TE links to the same peer, the first in the node's order is taken.
    for (const auto &interface : from.interfaces)
        if (interface->teLink && interface->teLink->peer == to.routerId)
            return interface.get();
    return nullptr;
}

Interface *TeLinkBeside(const Interface &linkEnd)
{
    for (const auto &interface : linkEnd.node->interfaces)
        if (interface->teLink && interface->teLink->linkId == IdentifierOf(linkEnd))
            return interface.get();
    return nullptr;
}

Interface &TeLinkOf(Lab &lab, std::string_view from, std::string_view to)
{
    if (Interface *end = TeLinkBetween(lab[from].sim.node, lab[to].sim.node))
        return *end;
    std::fprintf(stderr, "no TE link from %s to %s in this lab\n", lab[from].Name().c_str(), lab[to].Name().c_str());
    std::abort();
}

const Interface *FarEnd(Lab &lab, const Interface &near)
{
    const Interface *peer = near.teLink ? lab.world.network.Owner(near.teLink->peer) : nullptr;
    if (!peer)
        return nullptr;
    for (const auto &far : peer->node->interfaces)
        if (far->teLink && far->teLink->linkId == near.teLink->neighbour)
            return far.get();
    return nullptr;
}
