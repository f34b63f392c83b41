// The tunnel manager's trees (RFC 4875): a request creates or replaces one sub-group, and a delete names one leaf.
#include "lab/tunnel_manager.h"

// Keeps each tree as an index of leaves and an index of sub-groups that must agree, and turns
// changes to them into requests to the first instance. Grafting stores a leaf's encoded request
// and then sends its whole sub-group, while pruning sends a delete for a single leaf before
// forgetting it. Reports come back through SettleLeaf, which keeps the tree's count of up leaves
// equal to the number of leaves marked up and prunes, retries or keeps a leaf that failed.
enum : uint16_t {
    kTlvCreate = 7,
    kTlvDelete = 9,
    kTlvSubGroup = 44,
    kTlvLeaf = 45,
};
static constexpr size_t kSubGroupFixed = 8;

// Each link gives two strict hops, the near end and then the far end, so a way over two links
// gives four. A route in the spec wins even when it has no hops.
Fields TunnelManager::LeafRequest(const LeafSpec &spec) const
{
    const uint32_t leaf = AddressOf(spec.to);
    std::vector<RouteHop> hops;
    for (const Hop &hop : WayTo(leaf, spec.via))
        for (const Interface *end : {hop.out, hop.in})
            hops.push_back({end->addresses.front().ip});
    return Fields().U32(leaf).Add(RouteTlv(spec.route.value_or(hops))).Add(spec.more);
}

Fields TunnelManager::SubGroupRequest(const Tree &tree, uint16_t subGroup) const
{
    // These are the 8 bytes of kSubGroupFixed: address, zero and the id at offset 6, where
    // SubGroup() reads it. The leaf TLVs follow.
    Fields group = Fields().U32(home.router.node.routerId).U16(0).U16(subGroup);
    for (const uint32_t leaf : tree.subGroups.at(subGroup))
        group.Tlv(kTlvLeaf, tree.leaves.at(leaf).request);
    return Fields(tree.attributes).Tlv(kTlvSubGroup, group);
}

// The request names every leaf of the sub-group, so reports count again for all of them, including
// those still waiting for a retry of their own.
void TunnelManager::SendSubGroup(Tree &tree, uint16_t subGroup)
{
    for (const uint32_t leaf : tree.subGroups.at(subGroup))
        tree.leaves.at(leaf).isWithdrawn = false;
    With(home.instances.front(), [&] { Request(Fields().Tlv(kTlvCreate, SubGroupRequest(tree, subGroup))); });
}

Lsp TunnelManager::CreateTree(const LspSpec &spec, const std::vector<LeafSpec> &leaves)
{
    const uint32_t p2mpId = spec.to.empty() ? spec.tunnel : ParseAddress(spec.to);
    const Lsp tree{home.router.node.routerId, p2mpId, spec.tunnel, spec.id, true};
    errors.erase(tree);
    // A new tree starts with lastSubGroup at 0, so its first three leaves land in sub-groups 1, 2
    // and 3.
    trees[tree].attributes = CreateRequest(spec, tree);
    for (const LeafSpec &leaf : leaves)
        Graft(tree, {leaf});
    return tree;
}

// Changes only the records and sends nothing. A sub-group goes with its last leaf, so those in the
// map are never left empty here.
void TunnelManager::DropLeaf(Tree &tree, uint32_t leaf)
{
    const auto dropped = tree.leaves.extract(leaf);
    if (!dropped)
        return;
    tree.upCount -= dropped.mapped().isUp;
    const auto group = tree.subGroups.find(dropped.mapped().subGroup);
    group->second.erase(leaf);
    if (group->second.empty())
        tree.subGroups.erase(group);
}

// Needs at least one leaf, as the lookups with at() throw for a sub-group without any. If
// sub-group 2 holds A and B and the call names B and C, A is dropped and the request carries B and
// C.
uint16_t TunnelManager::Graft(const Lsp &lsp, const std::vector<LeafSpec> &leaves, uint16_t subGroup)
{
    Tree &tree = trees.at(lsp);
    if (subGroup == 0)
        subGroup = ++tree.lastSubGroup;
    std::set<uint32_t> named;
    for (const LeafSpec &spec : leaves) {
        const uint32_t address = AddressOf(spec.to);
        // A leaf belongs to one sub-group at a time, so it leaves the old one before its entry is
        // overwritten. Within the same sub-group the entry stays, and with it isUp, which upCount
        // relies on.
        if (const auto known = tree.leaves.find(address);
            known != tree.leaves.end() && known->second.subGroup != subGroup)
            Prune(lsp, address);
        Leaf &leaf = tree.leaves[address];
        leaf.subGroup = subGroup;
        leaf.request = LeafRequest(spec).bytes;
        tree.subGroups[subGroup].insert(address);
        named.insert(address);
    }
    // Iterates over a copy, because DropLeaf erases from the set itself.
    for (const uint32_t leaf : std::set(tree.subGroups.at(subGroup)))
        if (!named.contains(leaf))
            DropLeaf(tree, leaf); // the instance tears what the request leaves out
    SendSubGroup(tree, subGroup);
    return subGroup;
}

void TunnelManager::SendPrune(const Lsp &tree, uint16_t subGroup, uint32_t leaf)
{
    const Fields group = Fields().U32(tree.sender).U16(0).U16(subGroup).Tlv(kTlvLeaf, Fields().U32(leaf));
    With(home.instances.front(), [&] { Request(Fields().Tlv(kTlvDelete, KeyOf(tree).Tlv(kTlvSubGroup, group))); });
}

void TunnelManager::Prune(const Lsp &lsp, uint32_t leaf)
{
    const auto tree = trees.find(lsp);
    if (tree == trees.end() || !tree->second.leaves.contains(leaf))
        return;
    // Sent first, since the sub-group id is lost once the leaf is dropped.
    SendPrune(lsp, tree->second.leaves[leaf].subGroup, leaf);
    DropLeaf(tree->second, leaf);
}

void TunnelManager::DeleteTree(const Lsp &lsp)
{
    // The tree leaves the map before the deletes go out, so SettleLeaf ignores later reports of
    // it.
    if (const auto tree = trees.extract(lsp))
        for (const auto &[address, leaf] : tree.mapped().leaves)
            SendPrune(lsp, leaf.subGroup, address);
}

uint16_t TunnelReport::SubGroup() const
{
    return Find(kTlvSubGroup).value_or(Tlv{}).U16(6);
}

// A report names its leaf twice: in the key and in the sub-group TLV.
void TunnelManager::CheckLeaf(const TunnelReport &report) const
{
    const std::optional<Tlv> group = report.Find(kTlvSubGroup);
    // The search starts behind the fixed 8 bytes, which are not TLVs.
    const std::optional<Tlv> leaf = group ? group->Find(kTlvLeaf, kSubGroupFixed) : std::nullopt;
    if (!leaf || leaf->U32(0) != report.leaf)
        home.report("tem got a " + report.Text() + " without its leaf " + AddressText(report.leaf));
}

void TunnelManager::SettleLeaf(const TunnelReport &report, bool isUp)
{
    const auto entry = trees.find(report.lsp);
    if (entry == trees.end() || !entry->second.leaves.contains(report.leaf))
        return;
    Tree &tree = entry->second;
    Leaf &leaf = tree.leaves[report.leaf];
    if (leaf.isWithdrawn)
        return;
    // Adds the new state and subtracts the old: a repeated up report gives +1 - 1, and a first
    // failure after up gives 0 - 1. A prune that follows then finds isUp false and subtracts
    // nothing more.
    tree.upCount += isUp;
    tree.upCount -= std::exchange(leaf.isUp, isUp);
    if (isUp || onFailure == OnFailure::Keep)
        return;
    if (onFailure == OnFailure::Delete)
        return Prune(report.lsp, report.leaf);

    // For a retry the leaf stays wanted, and the withdrawn mark keeps further failure reports from
    // starting a second timer.
    SendPrune(report.lsp, leaf.subGroup, report.leaf);
    leaf.isWithdrawn = true;
    // Captures copies of the key and address and looks both up again, as the tree or leaf may be
    // gone by then.
    After(retryAfter, [this, lsp = report.lsp, address = report.leaf] {
        const auto again = trees.find(lsp);
        if (again == trees.end() || !again->second.leaves.contains(address))
            return;
        // If two leaves of one sub-group fail, the first timer requests both and clears their
        // marks, so the second sends nothing.
        if (const Leaf &failed = again->second.leaves[address]; failed.isWithdrawn)
            SendSubGroup(again->second, failed.subGroup);
    });
}

bool TunnelManager::IsUp(const Lsp &lsp, const std::string &leaf) const
{
    const auto tree = trees.find(lsp);
    if (tree == trees.end())
        return false;
    const auto entry = tree->second.leaves.find(AddressOf(leaf));
    return entry != tree->second.leaves.end() && entry->second.isUp;
}

size_t TunnelManager::LeavesUp(const Lsp &lsp) const
{
    const auto tree = trees.find(lsp);
    return tree == trees.end() ? 0 : tree->second.upCount;
}

// Throws for an unknown tree, whereas LeavesUp returns 0.
std::set<uint32_t> TunnelManager::LeavesOf(const Lsp &tree) const
{
    std::set<uint32_t> addresses;
    for (const auto &[address, leaf] : trees.at(tree).leaves)
        addresses.insert(address);
    return addresses;
}
