/*
 * Converts IPv4 addresses between text and numbers, builds the simulated network, and works out
 * who holds an address and which way leads there. Owner lookups and the route trees without a hop
 * test are computed on first use and kept until Changed drops them. Adding an interface or link
 * calls it, but code that edits fields must do so itself, or old answers remain. Routing queries
 * build a tree with Grow, then walk it back from the destination.
 */
#include "platform/sim/topology.h"

#include <algorithm>
#include <charconv>
#include <deque>

uint32_t ParseAddress(std::string_view text)
{
    return ParseIfAddress(text).ip;
}

IfAddress ParseIfAddress(std::string_view text)
{
    const char *at = text.data();
    const char *end = at + text.size();
    uint32_t numbers[5] = {0, 0, 0, 0, 32};
    for (int i = 0; i < 5 && at != end; i++) {
        const auto [next, error] = std::from_chars(at, end, numbers[i]);
        if (error != std::errc() || numbers[i] > (i < 4 ? 255u : 32u) || (i < 3 && (next == end || *next != '.')) ||
            (i == 3 && next != end && *next != '/') || (next != end && next + 1 == end))
            return {};
        at = next == end ? end : next + 1;
    }
    return {numbers[0] << 24 | numbers[1] << 16 | numbers[2] << 8 | numbers[3], static_cast<uint8_t>(numbers[4])};
}

std::string AddressText(uint32_t ip)
{
    std::string text = std::to_string(ip >> 24);
    for (int shift = 16; shift >= 0; shift -= 8)
        text.append(".").append(std::to_string(ip >> shift & 0xFF));
    return text;
}

bool Interface::Owns(uint32_t ip) const
{
    return std::any_of(addresses.begin(), addresses.end(), [ip](const IfAddress &address) { return address.ip == ip; });
}

Interface *Node::Find(uint32_t ifIndex) const
{
    // Index 0 wraps to the largest unsigned value, so the one comparison refuses it too.
    return ifIndex - 1 < interfaces.size() ? interfaces[ifIndex - 1].get() : nullptr;
}

Interface *Node::Owner(uint32_t ip) const
{
    for (const auto &interface : interfaces)
        if (interface->Owns(ip))
            return interface.get();
    return nullptr;
}

Node &Topology::AddNode(std::string name, uint32_t routerId)
{
    Node &node = *nodes.emplace_back(std::make_unique<Node>());
    // Name and router ID are set before AddInterface, which already tells the observers about the
    // new node.
    node.name = std::move(name);
    node.routerId = routerId;
    AddInterface(node, {routerId, 32});
    return node;
}

Interface &Topology::AddInterface(Node &node, IfAddress address)
{
    Interface &interface = *node.interfaces.emplace_back(std::make_unique<Interface>());
    interface.node = &node;
    // Taken after the insertion, so the first interface gets index 1, as Find expects.
    interface.index = static_cast<uint32_t>(node.interfaces.size());
    interface.addresses = {address};
    Changed();
    return interface;
}

Link &Topology::AddLink(const std::vector<Interface *> &ends)
{
    Link &link = *links.emplace_back(std::make_unique<Link>(*this, ends));
    for (Interface *end : ends)
        end->link = &link;
    Changed();
    return link;
}

void Topology::Changed()
{
    // Both caches go before anyone is told, so an observer that asks for a route gets the new one.
    owners.clear();
    trees.clear();
    for (const auto &told : observers)
        told();
}

void Topology::OnChange(std::function<void()> told)
{
    observers.push_back(std::move(told));
}

Node *Topology::FindNode(std::string_view name) const
{
    for (const auto &node : nodes)
        if (node->name == name)
            return node.get();
    return nullptr;
}

Interface *Topology::Owner(uint32_t ip)
{
    if (owners.empty())
        for (const auto &node : nodes)
            for (const auto &interface : node->interfaces)
                for (const IfAddress &address : interface->addresses)
                    owners.emplace(address.ip, interface.get()); // the first one keeps it
    const auto found = owners.find(ip);
    return found == owners.end() ? nullptr : found->second;
}

std::optional<std::vector<Hop>> Topology::Route(const Node &from, const Node &to)
{
    return WayIn(TreeFrom(from), from, to);
}

std::optional<std::vector<Hop>> Topology::Route(const Node &from, const Node &to, const HopTest &mayUse) const
{
    // Built anew on each call, since the kept trees hold only routes without a test.
    return WayIn(Grow(from, mayUse), from, to);
}

std::optional<std::vector<Hop>> Topology::WayIn(const Tree &tree, const Node &from, const Node &to)
{
    std::vector<Hop> way;
    // For A to B to C this collects the hop into C, then the one into B, and the reversal puts
    // them in travel order. When both routers are the same the way stays empty.
    for (const Node *at = &to; at != &from; at = way.back().out->node) {
        const auto entered = tree.find(at);
        if (entered == tree.end())
            return std::nullopt;
        way.push_back(entered->second);
    }
    std::reverse(way.begin(), way.end());
    return way;
}

const Node *Topology::RouterOf(uint32_t ip)
{
    if (const Interface *owner = Owner(ip))
        return owner->IsUp() ? owner->node : nullptr;
    for (const auto &node : nodes)
        for (const IfAddress &prefix : node->prefixes)
            if (uint64_t{ip ^ prefix.ip} >> (32 - prefix.prefix) == 0)
                return node.get();
    return nullptr;
}

std::optional<Hop> Topology::NextHop(const Node &from, uint32_t ip)
{
    const Node *at = RouterOf(ip);
    if (!at || at == &from)
        return std::nullopt;
    if (Interface *in = Owner(ip); in && in->link && !in->link->IsRouted()) // what is connected needs no protocol
        for (Interface *out : in->link->Ends())
            if (out->node == &from && out->IsUp())
                return Hop{out, in};
    const Tree &tree = TreeFrom(from);
    // Walks back from the destination until a hop leaves 'from'; that one is the first hop.
    for (auto entered = tree.find(at); entered != tree.end(); entered = tree.find(at)) {
        at = entered->second.out->node;
        if (at == &from)
            return entered->second;
    }
    return std::nullopt;
}

const Topology::Tree &Topology::TreeFrom(const Node &root)
{
    // The reference returned stays valid until Changed clears the trees.
    const auto [known, isNew] = trees.try_emplace(&root);
    if (isNew)
        known->second = Grow(root, [](const Hop &) { return true; });
    return known->second;
}

// Breadth first, so the way has the fewest hops; of equal ones the one over the lowest interface index.
Topology::Tree Topology::Grow(const Node &root, const HopTest &mayUse)
{
    Tree tree;
    std::deque<const Node *> reached{&root};
    for (; !reached.empty(); reached.pop_front()) {
        for (const auto &out : reached.front()->interfaces) {
            if (!out->link || !out->IsUp() || !out->link->IsRouted())
                continue;
            // The test comes before try_emplace, so a refused hop cannot take the place of a later
            // permitted one. The root is never entered, which is where the walks back end.
            for (Interface *in : out->link->Ends())
                if (const Hop hop{out.get(), in};
                    in->IsUp() && in->node != &root && mayUse(hop) && tree.try_emplace(in->node, hop).second)
                    reached.push_back(in->node);
        }
    }
    return tree;
}
