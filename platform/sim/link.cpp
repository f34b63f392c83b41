#include "platform/sim/link.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/sim/loop.h"
#include "platform/sim/topology.h"

Link::Link(Topology &network, std::vector<Interface *> interfaces) : topology(network), ends(std::move(interfaces)) {}

Link &Link::Delay(std::chrono::microseconds each)
{
    delay = each;
    return *this;
}

Link &Link::Loss(double rate)
{
    loss = rate;
    return *this;
}

void Link::Mute(const Interface *end)
{
    mute = end;
}

void Link::Down()
{
    if (!isUp)
        return;
    isUp = false;
    cuts++;
    topology.Changed();
}

void Link::Up()
{
    if (isUp)
        return;
    isUp = true;
    topology.Changed();
}

void Link::Route(bool isWanted)
{
    if (std::exchange(isRouted, isWanted) != isWanted)
        topology.Changed();
}

void Link::OnPacket(std::function<PacketFate(const PacketEvent &)> fate)
{
    decide = std::move(fate);
}

Interface *Link::Receiver(const Interface &from, uint32_t nextHop) const
{
    for (Interface *end : ends)
        if (end != &from && (ends.size() == 2 || end->Owns(nextHop)))
            return end;
    return nullptr;
}

void Link::Send(Interface &from, Interface &to, PacketPtr packet)
{
    if (!from.IsUp())
        return;
    Loop &loop = topology.loop;
    PacketEvent event{loop.SinceEpoch(), from, to, false, packet->bytes, packet->isTunnelled};
    const bool isLost = std::ldexp(static_cast<double>(topology.random() >> 11), -53) < loss;
    const PacketFate fate = decide ? decide(event) : kPass;
    event.isDropped = isLost || mute == &from || fate.isDropped;
    for (const PacketTap &tap : topology.taps)
        tap(event);
    if (event.isDropped)
        return;

    lastArrival = std::max(lastArrival, loop.Now() + delay);
    loop.After(lastArrival + fate.later - loop.Now(), [this, &to, packet = std::move(packet), sentAt = cuts] {
        if (sentAt == cuts)
            Arrive(to, packet);
    });
}

void Link::Arrive(Interface &to, const PacketPtr &packet)
{
    packet->onTheWay.reset();
    if (!to.IsUp())
        return;
    if (!packet->tunnel.empty()) {
        const Hop next = packet->tunnel.back();
        packet->tunnel.pop_back();
        next.out->link->Send(*next.out, *next.in, packet);
        return;
    }
    Interface *exit = packet->tunnelExit;
    Interface &in = exit && exit->IsUp() ? *exit : to;
    if (in.node->receive)
        in.node->receive(in, packet);
}
