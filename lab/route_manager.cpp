#include "lab/route_manager.h"

enum : uint16_t {
    kTlvActiveRoute = 9,
    kTlvNextHopList = 17,
    kTlvPrefix = 32, // the destination at 16
    kTlvResult = 33,
    kTlvNextHops = 40,
};

// clang-format off
static constexpr StandInRequest kRequests[] = {
    {RouteManager::kRegister,    0,          "register", StandInRequest::Registers},
    {RouteManager::kSubscribe,   kTlvPrefix, "subscribe"},
    {RouteManager::kUnsubscribe, kTlvPrefix, "unsubscribe"},
    {RouteManager::kUpdate,      0,          "route update"},
};
// clang-format on
static constexpr StandInKind kKind = {"rm", 113, 0x0300, 20, kRequests};

RouteManager::RouteManager(const StandInHome &place) : StandIn(place, kKind)
{
    home.network.OnChange([this] { TellChanges(); });
}

RouteManager::Route RouteManager::Find(uint32_t destination) const
{
    if (withdrawn.contains(destination))
        return std::nullopt;
    const Node &node = home.router.node;
    for (const auto &out : node.interfaces) { // a connected route wins over a parallel link
        if (!out->link || !out->IsUp())
            continue;
        for (const Interface *end : out->link->Ends())
            if (end != out.get() && end->IsUp() && end->Owns(destination))
                return NextHop{out->index, destination};
    }
    const std::optional<Hop> hop = home.network.NextHop(node, destination);
    if (!hop || hop->in->addresses.empty())
        return std::nullopt;
    return NextHop{hop->out->index, hop->in->addresses.front().ip};
}

Fields RouteManager::Result(uint32_t destination, const Route &route)
{
    Fields hops;
    if (route)
        hops.U32(route->ifIndex).U32(route->address);
    return Fields().Tlv(kTlvResult, Fields()
                                        .Tlv(kTlvPrefix, Fields().Zeros(16).U32(destination))
                                        .Tlv(kTlvActiveRoute, Fields().Zeros(32))
                                        .Tlv(kTlvNextHops, Fields().Zeros(28).Tlv(kTlvNextHopList, hops)));
}

void RouteManager::Serve(const Bytes &request)
{
    Fields answer;
    for (const Tlv &tlv : TlvsOf(request)) {
        if (tlv.type != kTlvPrefix)
            continue;
        const uint32_t destination = tlv.U32(16);
        if (TypeOf(request) == kSubscribe) {
            answer.Add(Result(destination, told[Partner()][destination] = Find(destination)));
        } else if (TypeOf(request) == kUnsubscribe) {
            told[Partner()].erase(destination);
            answer.Tlv(tlv);
        }
    }
    if (!answer.bytes.empty())
        Send(Accept(request, answer));
}

void RouteManager::TellChanges()
{
    WithEach([this] {
        for (auto &[destination, route] : told[Partner()]) {
            if (const Route now = Find(destination); now != route) {
                route = now;
                Send(Message(kUpdate, ++lastUpdate, Result(destination, route)));
            }
        }
    });
}

void RouteManager::Withdraw(uint32_t destination)
{
    withdrawn.insert(destination);
    TellChanges();
}

void RouteManager::Restore(uint32_t destination)
{
    withdrawn.erase(destination);
    TellChanges();
}

std::vector<uint32_t> RouteManager::Subscriptions() const
{
    std::set<uint32_t> destinations;
    for (const auto &[instance, routes] : told)
        for (const auto &[destination, route] : routes)
            destinations.insert(destination);
    return {destinations.begin(), destinations.end()};
}
