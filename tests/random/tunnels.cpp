// The tunnels of the random network, and what their tunnel managers do with them.
#include <algorithm>

#include "tests/random/network.h"
#include "tests/random/peers.h"

// Kinds of tunnels. Their identifiers are unique in the network, so that a story can be searched for one.

LspSpec RandomNetwork::AnySpec()
{
    // Half of the tunnels reserve nothing, the others 1 to 1000 kbit/s. The number is used up even
    // if the caller then finds no way, so there can be gaps.
    LspSpec spec{.tunnel = ++lastTunnel, .kbits = OneIn(2) ? 0 : 1 + Below(1000), .recordsRoute = OneIn(2)};
    // Labels are recorded in the same object as the route, so they are asked for only along with
    // it.
    if (spec.recordsRoute && OneIn(2))
        spec.flags |= LspSpec::kLabelRecording;
    if (OneIn(3))
        spec.flags |= LspSpec::kSoftPreemption;
    return spec;
}

// Over any of parallel links, but over one that is up if there is one.
std::vector<Hop> RandomNetwork::HopsAlong(const Way &way)
{
    std::vector<Hop> hops;
    // Starts at 1 because each step joins a router to the one before it: a way of three routers
    // gives two hops. Neighbours on the way must share a link, or there is nothing to pick from.
    for (size_t at = 1; at < way.size(); at++) {
        std::vector<Hop> links;
        for (const auto &out : way[at - 1]->sim.node.interfaces)
            if (Interface *in = out->link ? out->link->Receiver(*out, 0) : nullptr;
                in && in->node == &way[at]->sim.node)
                links.push_back({out.get(), in});
        // Links that are down are dropped only if one that is up remains. If all are down, they
        // stay in the list, so that the hop is still found.
        if (std::ranges::any_of(links, [](const Hop &hop) { return hop.out->IsUp(); }))
            std::erase_if(links, [](const Hop &hop) { return !hop.out->IsUp(); });
        hops.push_back(AnyOf(links));
    }
    return hops;
}

void RandomNetwork::AddAlongAnyWay(LspSpec spec)
{
    // A GMPLS tunnel may pass only routers that have an instance, while other tunnels may pass any
    // router.
    const auto mayUse = [&](const Hop &hop) { return !spec.gmpls || !lab[hop.in->node->name].instances.empty(); };
    LabRouter &ingress = spec.gmpls ? AnyRouter() : AnyIngress();
    const std::vector<Way> ways = WaysFrom(ingress, mayUse);
    if (ways.empty())
        return;
    const Way &way = AnyOf(ways);
    spec.to = way.back()->Name();
    spec.via = Via(way);
    // Other tunnels get an explicit route with one hop per router, named by the address of the
    // interface where the way enters it. A GMPLS tunnel has only the path in via.
    if (!spec.gmpls) {
        spec.route.emplace();
        for (const Hop &hop : HopsAlong(way))
            spec.route->push_back({hop.in->addresses.front().ip});
    }
    // The last field tells MoveTunnel whether it may move the tunnel, which it may not for GMPLS.
    tunnels.push_back({&ingress, ingress.tem.Create(spec), !spec.gmpls});
    Tell("create tunnel " + std::to_string(spec.tunnel) + " " + Names(way) + " flags " + std::to_string(spec.flags) +
         (spec.gmpls ? " gmpls" : ""));
}

// Without an ERO, or with the egress as a loose hop.
void RandomNetwork::AddLoose()
{
    LabRouter &ingress = AnyIngress();
    LabRouter &egress = AnyRouter();
    if (&ingress == &egress)
        return;
    LspSpec spec = AnySpec();
    spec.to = egress.Name();
    // The route is present but empty, which differs from leaving it unset. Half of the time it
    // then gets a single loose hop, the router ID of the egress.
    spec.route.emplace();
    if (OneIn(2))
        spec.route->push_back({egress.sim.node.routerId, true});
    tunnels.push_back({&ingress, ingress.tem.Create(spec), true});
    Tell("create tunnel " + std::to_string(spec.tunnel) + " " + ingress.Name() + " to " + spec.to +
         (spec.route->empty() ? " without ERO" : " loose"));
}

void RandomNetwork::AddFacility()
{
    LspSpec spec = AnySpec();
    if (OneIn(2))
        spec.flags |= LspSpec::kNodeProtection;
    // Protection is asked for with or without a FastReroute object, so that both forms of the
    // request occur. AddOneToOne always sends one, as it has to name its method.
    AddAlongAnyWay(Protected(spec, OneIn(2) ? std::optional(FastReroute{}) : std::nullopt));
}

void RandomNetwork::AddOneToOne()
{
    LspSpec spec = AnySpec();
    if (OneIn(2))
        spec.flags |= LspSpec::kNodeProtection;
    AddAlongAnyWay(Protected(spec, FastReroute{.methods = FastReroute::kOneToOne}));
    Tell("tunnel " + std::to_string(spec.tunnel) + " asks for detours");
}

void RandomNetwork::AddGmpls()
{
    // Bypasses AnySpec, so it must draw its own number from lastTunnel to stay unique.
    AddAlongAnyWay({.tunnel = ++lastTunnel, .kbits = 8000, .gmpls = GmplsSpec{}});
}

LeafSpec RandomNetwork::LeafAt(const Way &way)
{
    LeafSpec leaf{.to = way.back()->Name(), .route = std::vector<RouteHop>{}};
    // Names both ends of each link, the outgoing address before the incoming one, so a way of
    // three routers gives four hops.
    for (const Hop &hop : HopsAlong(way))
        leaf.route->insert(leaf.route->end(), {{hop.out->addresses.front().ip}, {hop.in->addresses.front().ip}});
    return leaf;
}

void RandomNetwork::AddTree()
{
    LabRouter &ingress = AnyRouter();
    const std::vector<Way> ways = WaysFrom(ingress);
    if (ways.empty())
        return;
    LspSpec spec = OneIn(2) ? Protected(AnySpec()) : AnySpec();
    if (OneIn(2))
        spec.flags |= LspSpec::kLocalProtection; // alone, that is not enough for a bypass
    std::vector<LeafSpec> leaves;
    std::string text;
    for (const Way &way : ways) {
        // Each way becomes a leaf by the toss of a coin. None may be drawn, and the tree then
        // starts without leaves, for ChangeTree to graft some later.
        if (OneIn(2)) {
            leaves.push_back(LeafAt(way));
            text += " " + Names(way);
        }
    }
    // The leaves are either given at creation or grafted in one call onto a tree created empty.
    // Without leaves there is nothing to graft, so that case takes the first path.
    const bool isOneSubGroup = !leaves.empty() && OneIn(2);
    const Lsp tree = ingress.tem.CreateTree(spec, isOneSubGroup ? std::vector<LeafSpec>{} : leaves);
    if (isOneSubGroup)
        ingress.tem.Graft(tree, leaves);
    // All ways are kept, not just those of the first leaves, because ChangeTree draws from them
    // what to graft or prune. They are never empty here, so that draw always finds one.
    tunnels.push_back({&ingress, tree, false, ways});
    Tell("create tunnel " + std::to_string(spec.tunnel) + " tree" + text + " flags " + std::to_string(spec.flags));
}

// What operators and tunnel managers do

void RandomNetwork::DeleteTunnel()
{
    if (tunnels.empty())
        return;
    // The chosen tunnel trades places with the last one, so that pop_back can remove it. If the
    // ingress takes no orders, only the order of the list has changed.
    std::swap(AnyOf(tunnels), tunnels.back());
    const Tunnel &tunnel = tunnels.back();
    if (!TakesOrders(*tunnel.ingress))
        return;
    Tell("delete tunnel " + std::to_string(tunnel.first.tunnel) + " ");
    // Deletes all LSPs of the tunnel, as there can be others than the first one. The entry is
    // removed last, because the reference points into the list.
    for (const Lsp &lsp : LspsOf(tunnel.ingress->tem, tunnel.first.tunnel))
        tunnel.ingress->tem.Delete(lsp);
    tunnels.pop_back();
}

void RandomNetwork::MoveTunnel()
{
    const Tunnel *tunnel = tunnels.empty() ? nullptr : &AnyOf(tunnels);
    if (!tunnel || !tunnel->mayMove)
        return;
    const std::optional<Way> way = AnyWay(*tunnel->ingress, tunnel->first.destination);
    const std::vector<Lsp> lsps = LspsOf(tunnel->ingress->tem, tunnel->first.tunnel);
    // Moves only a tunnel with exactly one LSP: with none there is nothing to move, and with
    // several it would be unclear which one to replace.
    if (!way || lsps.size() != 1)
        return;
    Tell("move tunnel " + std::to_string(tunnel->first.tunnel) + " to " + Names(*way));
    tunnel->ingress->tem.Move(lsps.front(), Via(*way));
}

void RandomNetwork::ChangeTree()
{
    // The pointers lead into tunnels and hold only as long as nothing is added or removed, which
    // is so within this method.
    std::vector<const Tunnel *> trees;
    for (const Tunnel &tunnel : tunnels)
        if (tunnel.first.isTree)
            trees.push_back(&tunnel);
    if (trees.empty())
        return;
    const Tunnel &tree = *AnyOf(trees);
    const Way &way = AnyOf(tree.ways);
    TunnelManager &tem = tree.ingress->tem;
    if (!TakesOrders(*tree.ingress))
        return;
    // The present state decides: a drawn router that is a leaf already is pruned, otherwise it is
    // grafted. Drawing the same way twice thus adds the leaf and takes it away again.
    const bool isLeaf = tem.LeavesOf(tree.first).contains(way.back()->sim.node.routerId);
    Tell((isLeaf ? "prune tunnel " : "graft tunnel ") + std::to_string(tree.first.tunnel) + " " + Names(way));
    if (isLeaf)
        tem.Prune(tree.first, way.back()->Name());
    else
        tem.Graft(tree.first, {LeafAt(way)});
}

// The hops of a bypass that ends at the next router, but does not go there at once, or that never passes it.
static std::function<bool(const Hop &)> Around(const Node &plr, const Node &next, uint32_t mergePoint)
{
    // With A protecting against B and merging at B, the hop from A to B is refused and one from C
    // to B allowed. If the bypass merges at D instead, every hop into B is refused. The nodes are
    // held by reference and must outlive the function.
    return [&plr, &next, mergePoint](const Hop &hop) {
        return hop.in->node != &next || (next.routerId == mergePoint && hop.out->node != &plr);
    };
}

// Around a link to the next hop, or around that router to one of its neighbours.
void RandomNetwork::AddBypass()
{
    const Link &link = AnyLink();
    const Interface *out = AnyOf(link.Ends());
    const Node &next = *link.Receiver(*out, 0)->node;
    const Interface &onward = *AnyOf(next.interfaces);
    // An interface of the next router is drawn, and half of the time the bypass goes to the router
    // at its other end. If that interface has no link, the bypass ends at the next router itself.
    Guard(*out, onward.link && OneIn(2) ? *onward.link->Receiver(onward, 0)->node : next);
}

void RandomNetwork::Guard(const Interface &out, const Node &merge)
{
    const Node &next = *out.link->Receiver(out, 0)->node;
    LabRouter &plr = lab[out.node->name];
    const std::optional<Way> way = AnyWay(plr, merge.routerId, Around(plr.sim.node, next, merge.routerId));
    // Where no way leads around, no bypass is created and no tunnel number is used up.
    if (!way)
        return;
    plr.tem.bypasses.Create({.to = merge.name, .via = Via(*way), .protects = next.name, .tunnel = ++lastTunnel});
    Tell("create tunnel " + std::to_string(lastTunnel) + " " + Names(*way) + " as bypass for " + next.name);
}

void RandomNetwork::ChangeBypass()
{
    LabRouter &plr = AnyRouter();
    BypassManager &bypasses = plr.tem.bypasses;
    if (bypasses.Tunnels().empty() || !TakesOrders(plr))
        return;
    const BypassTunnel &bypass = AnyOf(bypasses.Tunnels()).second;
    // Copied before anything else, since the bypass is a reference into the manager's table and
    // must not be needed once Delete has run.
    const uint16_t tunnel = bypass.lsp.tunnel;
    if (OneIn(3)) {
        Tell("delete tunnel " + std::to_string(tunnel) + " as bypass of " + plr.Name());
        return bypasses.Delete(tunnel);
    }
    // The router guarded against is found through the first protected interface, so a bypass needs
    // at least one. The new way then obeys the same rule as in Guard and keeps its merge point.
    const Interface &guarded = *plr.sim.node.Find(bypass.protectedIfs.front());
    const Node *next = guarded.link->Receiver(guarded, 0)->node;
    const std::optional<Way> way =
        AnyWay(plr, bypass.lsp.destination, Around(plr.sim.node, *next, bypass.lsp.destination));
    // A bypass is moved only while the LSP that carries is also its current one.
    if (!way || bypass.carrying != bypass.lsp)
        return;
    Tell("move tunnel " + std::to_string(tunnel) + " to " + Names(*way) + " as bypass");
    bypasses.Resignal(tunnel, Via(*way));
}
