/*
 * Sets up a lab in which A signals one tree to addresses spread in turn over C, D and E, and asks
 * for its leaves in portions so that the network can work between requests.
 */
#include "bench/scale/tree.h"

#include <algorithm>

#include "lab/configure.h"

using namespace std::chrono_literals;

static constexpr uint32_t kFirstLeaf = 0x14000001;

static std::vector<LeafSpec> Leaves(uint32_t count)
{
    std::vector<LeafSpec> leaves;
    for (uint32_t i = 0; i < count; i++)
        leaves.push_back({AddressText(kFirstLeaf + i)});
    return leaves;
}

TreeNetwork::TreeNetwork(uint32_t leafCount) : leaves(Leaves(leafCount))
{
    EnableTrees(lab);
    for (uint32_t i = 0; i < leafCount; i++)
        lab[i % 3 == 0 ? "C" : i % 3 == 1 ? "D" : "E"].sim.node.Find(2)->addresses.push_back({kFirstLeaf + i, 32});
    lab.world.network.Changed();
    lab.RunFor(10s);
    lab["A"].tem.onFailure = TunnelManager::OnFailure::Retry;
    tree = lab["A"].tem.CreateTree({}, {{"C"}});
    Graft(leaves);
    lab.RunFor(60s);
}

void TreeNetwork::Graft(const std::vector<LeafSpec> &wanted)
{
    constexpr size_t kPerRequest = 50;
    for (size_t at = 0; at < wanted.size(); at += kPerRequest) {
        const auto first = wanted.begin() + static_cast<ptrdiff_t>(at);
        // The last portion may be shorter: 120 leaves go out as 50, 50 and 20, and the minimum
        // keeps the range within the vector.
        lab["A"].tem.Graft(tree, {first, first + static_cast<ptrdiff_t>(std::min(kPerRequest, wanted.size() - at))});
        lab.RunFor(1s);
    }
}
