/*
 * Walks the way of an LSP as a packet would take it and writes it as text. FromIngress starts at
 * the sender's cross-connect; Switch chooses between detour, out-segment and branches; Leave
 * crosses the link or enters a bypass, and Arrive looks the labels up at the next router, which
 * leads back to Switch. This recursion ends at an egress, at a fault or at the hop limit.
 * TraceLspBack has a loop of its own for the reverse direction.
 */
#include "lab/trace.h"

#include "lab/lab.h"
#include "lab/te_link.h"

namespace
{
struct Tracer {
    struct Label {
        uint32_t value;
        Lsp lsp; // that it was given to
    };
    using Labels = std::vector<Label>; // the outer one last
    static constexpr int kMaxHops = 64;

    std::string Arrive(LabRouter &router, Labels labels, int hops) const;
    std::string Switch(LabRouter &router, const Lsp &on, const CrossConnect &xc, const Labels &inner, int hops) const;
    std::string Leave(LabRouter &router, const Lsp &on, const OutSegment &out, Labels labels, int hops) const;
    std::string EnterBypass(LabRouter &router, const Lsp &on, const BypassBinding &bypass, Labels labels,
                            int hops) const;
    bool IsLost(const LabRouter &router, const OutSegment &out) const;

    Lab &lab;
    Lsp lsp;
    // Null means that no link is lost.
    const std::set<const Link *> *lost = nullptr;
    bool isRepaired = false; // each PLR knows that they are lost, and goes around them
};

bool EndsAt(const LabRouter &router, const Lsp &lsp)
{
    const CrossConnect *xc = router.lsc.Find(lsp);
    return xc && xc->isEgress;
}

std::string Tracer::Arrive(LabRouter &router, Labels labels, int hops) const
{
    // Takes the labels from the outer one inwards. A label whose LSP ends here exposes the next:
    // with 5000 of a bypass over 3000 of the LSP, the merge point pops 5000 and then switches on
    // 3000.
    for (; !labels.empty(); labels.pop_back()) {
        const auto &[label, owner] = labels.back();
        if (label == kExplicitNull || label == kImplicitNull)
            continue;
        const auto *entry = router.lsc.Lookup(label);
        if (!entry)
            return " | unknown label";
        const auto &[key, xc] = *entry;
        // The label is known here but belongs to another LSP, so the packet would go astray
        // although the lookup succeeds.
        if (key.lsp != owner)
            return " | label of " + key.lsp.Text();
        if (!xc.outs.empty() || xc.isOnDetour) {
            // The incoming label goes before Switch runs, because Leave pushes the outgoing one in
            // its place. What remains are the inner labels, which pass through unchanged.
            labels.pop_back();
            return (xc.isEgress ? "*" : "") + Switch(router, key.lsp, xc, labels, hops);
        }
        if (!EndsAt(router, key.lsp))
            return " | no out-segment";
    }
    // No label is left to name an LSP, so the packet has to be at the egress of the one being
    // traced.
    return EndsAt(router, lsp) ? "" : " | not the egress";
}

std::string Tracer::Switch(LabRouter &router, const Lsp &on, const CrossConnect &xc, const Labels &inner,
                           int hops) const
{
    // A detour replaces all out-segments, either because the router is on it already or because a
    // repair is assumed and the first out-segment's link is lost. With isOnDetour set there must
    // be a detour, as it is dereferenced.
    if (xc.isOnDetour || (isRepaired && xc.detour && !xc.outs.empty() && IsLost(router, xc.outs[0])))
        return Leave(router, on, *xc.detour, inner, hops);
    if (xc.outs.size() == 1)
        return Leave(router, on, xc.outs[0], inner, hops);
    std::multiset<std::string> branches; // whatever their order in the table
    // What Leave returns starts with a space, which substr drops: " > C 3000" becomes " (> C
    // 3000)". The multiset sorts the branches and keeps equal ones.
    for (const OutSegment &out : xc.outs)
        branches.insert(" (" + Leave(router, on, out, inner, hops).substr(1) + ")");
    std::string text;
    for (const std::string &branch : branches)
        text += branch;
    return text.empty() ? " | no out-segment" : text;
}

std::string Tracer::EnterBypass(LabRouter &router, const Lsp &on, const BypassBinding &bypass, Labels labels,
                                int hops) const
{
    // Below the bypass label goes the one that the merge point expects. For implicit null there is
    // none, and the packet reaches it with the inner labels alone.
    if (bypass.mergeLabel != kImplicitNull)
        labels.push_back({bypass.mergeLabel, on});
    const LabelController::Table &table = router.lsc.CrossConnects();
    // The table is ordered by LSP and the binding does not tell the bypass's LSP ID. So the search
    // starts at the lowest possible key, and the ID is cleared before the entry found is compared.
    const auto entry = table.lower_bound({bypass.tunnel, 0});
    if (entry == table.end())
        return " | no bypass";
    Lsp found = entry->first.lsp;
    found.id = 0;
    if (found != bypass.tunnel)
        return " | no bypass";
    if (labels.empty()) // the merge point is the egress, and the packet leaves the bypass there
        return Tracer{lab, entry->first.lsp, lost, isRepaired}.Switch(router, entry->first.lsp, entry->second, labels,
                                                                      hops + 1);
    return Switch(router, entry->first.lsp, entry->second, labels, hops + 1);
}

bool Tracer::IsLost(const LabRouter &router, const OutSegment &out) const
{
    const Interface *from = router.sim.node.Find(out.ifIndex);
    return lost && from && lost->contains(from->link);
}

std::string Tracer::Leave(LabRouter &router, const Lsp &on, const OutSegment &out, Labels labels, int hops) const
{
    if (hops > kMaxHops)
        return " | loop";
    // This comes before the checks of the link, since a packet that goes around the link does not
    // need it. In a repaired trace the bypass must also still be among the router's tunnels.
    if (out.bypass && (out.bypass->isInUse || (isRepaired && IsLost(router, out))))
        return isRepaired && !router.tem.bypasses.Tunnels().contains(out.bypass->tunnel.tunnel)
                   ? " | bypass withdrawn"
                   : EnterBypass(router, on, *out.bypass, labels, hops);
    const Interface *from = router.sim.node.Find(out.ifIndex);
    if (!from || !from->IsUp())
        return " | link down";
    // A plain link finds its receiver by the next hop, a TE link by its identifiers.
    const Interface *to = from->link     ? from->link->Receiver(*from, out.nextHop)
                          : from->teLink ? FarEnd(lab, *from)
                                         : nullptr;
    if (!to || !to->IsUp() || IsLost(router, out))
        return " | link down";
    if (from->link && from->link->IsSilentFrom(*from))
        return " | link silent";

    // The new label becomes the outer one. Printing runs from the back, so 5000 pushed onto 3000
    // reads "5000/3000".
    labels.push_back({out.label, on});
    std::string text = " > " + to->node->name;
    for (auto label = labels.rbegin(); label != labels.rend(); ++label)
        text += (label == labels.rbegin() ? " " : "/") + std::to_string(label->value);
    return text + Arrive(lab[to->node->name], labels, hops + 1);
}
} // namespace

static std::string FromIngress(const Tracer &tracer)
{
    const Interface *sender = tracer.lab.world.network.Owner(tracer.lsp.sender);
    if (!sender)
        return "| no ingress";
    LabRouter &ingress = tracer.lab[sender->node->name];
    const CrossConnect *xc = ingress.lsc.Find(tracer.lsp);
    return sender->node->name + (xc ? tracer.Switch(ingress, tracer.lsp, *xc, {}, 0) : " | no cross-connect");
}

std::string TraceLsp(Lab &lab, const Lsp &lsp)
{
    return FromIngress({lab, lsp});
}

std::string TraceRepaired(Lab &lab, const Lsp &lsp, const std::set<const Link *> &lost)
{
    return FromIngress({lab, lsp, &lost, true});
}

std::string TraceWithout(Lab &lab, const Lsp &lsp, const std::set<const Link *> &links)
{
    return FromIngress({lab, lsp, &links});
}

std::string TraceBackup(Lab &lab, LabRouter &plr, const Lsp &lsp)
{
    const CrossConnect *xc = plr.lsc.Find(lsp);
    if (!xc)
        return "";
    CrossConnect switched = *xc;
    switched.isOnDetour = xc->detour.has_value();
    // Out-segments without a bypass have nothing to switch to and are left out, so a tree shows
    // its protected branches alone. If there is a detour, Switch takes that and ignores them all.
    std::erase_if(switched.outs, [](const OutSegment &out) { return !out.bypass; });
    for (OutSegment &out : switched.outs)
        out.bypass->isInUse = true;
    if (!switched.isOnDetour && switched.outs.empty())
        return "";
    return plr.Name() + Tracer{lab, lsp}.Switch(plr, lsp, switched, {}, 0);
}

std::string TraceLspBack(Lab &lab, const Lsp &lsp)
{
    const Interface *egress = lab.world.network.Owner(lsp.destination);
    if (!egress)
        return "| no egress";
    LabRouter *router = &lab[egress->node->name];
    std::string text = router->Name();
    const CrossConnect *xc = router->lsc.Find(lsp);
    for (int hops = 0; xc && xc->reverseOut && hops < Tracer::kMaxHops; hops++) {
        const OutSegment &out = *xc->reverseOut;
        const Interface *from = router->sim.node.Find(out.ifIndex);
        // FarEnd gives null for an interface that is no TE link, so a reverse way over a plain
        // link ends as "link down".
        const Interface *to = from && from->IsUp() ? FarEnd(lab, *from) : nullptr;
        if (!to || !to->IsUp())
            return text + " | link down";
        router = &lab[to->node->name];
        text += " > " + router->Name() + " " + std::to_string(out.label);
        xc = router->lsc.Find(lsp);
        // The label sent must be the one that this router expects in the reverse direction, and on
        // the interface where it arrives.
        if (!xc || !xc->reverseIn || xc->reverseIn->label != out.label || xc->reverseIn->ifIndex != to->index)
            return text + " | unknown label";
    }
    // The loop returns by itself when a later router lacks the LSP, so a null here means that the
    // egress has no cross-connect.
    if (!xc)
        return text + " | no cross-connect";
    return router->sim.node.routerId == lsp.sender ? text : text + " | no out-segment";
}
