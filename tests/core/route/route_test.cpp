// From the route manager's next hops to the outgoing interface and ERO of a PSB.
#include "core/route/rsvp_cor_route_apply.h"

#include <set>

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/route/rsvp_bas_encdec_rmi.h"
#include "core/route/rsvp_cor_route_subs.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_job.h"
#include "include/rsvp_type_psb_nbr.h"
#include "lab/tlv.h"
#include "tests/support/model.h"

namespace
{
// Small numbers stand for addresses. This router is 1; its interfaces 2, 3 and 4 have the addresses 20, 30 and 40.
constexpr uint32_t kLsrId = 1;
constexpr uint32_t kDestination = 90;
// Interface 4 is both the end of the loops over the interfaces and the one that the constructor
// leaves down, so a next hop such as {4, 41} is well formed but not usable.
constexpr uint32_t kDownIf = 4;
// This bit marks a loose hop in the numbers that the tests pass to Ero(), which moves it into the
// type of the entry and clears it from the address.
constexpr uint32_t kLoose = 0x80000000;
using Hops = std::vector<std::pair<uint32_t, uint32_t>>; // interface, next hop

// Each hop is written with a space in front, so the text can follow a colon directly. A null ERO
// and one with no entries both give an empty string, and the tests can't tell them apart by this
// text.
std::string Text(const RSVP_ERO_INFO_S *ero)
{
    std::string text;
    for (uint32_t i = 0; ero && i < ero->count; i++)
        text +=
            ((ero->entries[i].type & RSVP_SUBOBJ_LOOSE) != 0 ? " ~" : " ") + std::to_string(ero->entries[i].address);
    return text;
}
} // namespace

class Route : public ModelTest
{
  protected:
    // The constructor builds what the route functions look up: three interfaces, their /24
    // addresses and an empty list of next hops.
    Route()
    {
        local->LsrId = kLsrId;
        for (uint32_t ifIndex = 2; ifIndex <= kDownIf; ifIndex++) {
            RSVP_IFENTRY_S *ifEntry = nullptr;
            RSVP_CreateIfEntry(ifIndex, &ifEntry, local);
            ifEntry->MainIpAddr = ifIndex * 10;
            // The owner differs for each interface, so a test can tell from a copied pid which
            // interface it was taken from: 702 belongs to interface 2.
            ifEntry->ownerPid = 700 + ifIndex;
            ifEntry->IfState = ifIndex != kDownIf;
            ifEntry->teLinkEnable = ifEntry->rsvpEnable = 1;
            RSVP_TreeInsert(local->interface.addrTree, RSVP_NewAddr(ifIndex * 10, 24, ifIndex, local));
        }
        // The list has to be initialised before the first SetHops(), because that function starts
        // by destroying the hops already in it.
        RSVP_LIST_INIT(node.hopList, listNode);
    }
    // The PSBs go first, while the interfaces they may have been routed over still exist; the next
    // hops and addresses follow, and the interfaces come last.
    ~Route() override
    {
        TakeDown();
        RSVP_DestroyRouteSubsNextHopList(&node.hopList, local);
        // The tree is emptied from its front, and each address is taken out before it is freed, so
        // the tree doesn't hold a freed entry when the next first one is asked for.
        while (RSVP_ADDR_S *addr = RSVP_TreeFirst(local->interface.addrTree)) {
            RSVP_TreeRemove(local->interface.addrTree, addr);
            RSVP_Free(&addr, local);
        }
        // Interface 2 isn't freed here like 3 and 4; only the two enable flags set by the
        // constructor are cleared again.
        RSVP_IFENTRY_S *shared = RSVP_FindIfEntry(2, local);
        shared->teLinkEnable = shared->rsvpEnable = 0;
        for (uint32_t ifIndex : {3u, kDownIf})
            RSVP_FreeIfEntry(RSVP_FindIfEntry(ifIndex, local), local);
    }

    // The new hops replace the old ones and keep the order of the vector. That order matters,
    // since several rows expect the first suitable hop to be chosen.
    void SetHops(const Hops &hops)
    {
        RSVP_DestroyRouteSubsNextHopList(&node.hopList, local);
        for (const auto &[ifIndex, nextHop] : hops) {
            auto *hop = RSVP_New<RSVP_ROUTE_HOP_S>(RSVP_MEM_ROUTE, local);
            *hop = {.outIfIndex = ifIndex, .nextHop = nextHop};
            // The assignment above writes the whole structure, the list link included, so it must
            // come before the hop is linked in.
            RSVP_ListPushBack(node.hopList, hop);
        }
    }
    // An empty vector gives a null pointer, which stands for a PSB without an ERO, and not an ERO
    // with zero entries.
    RSVP_ERO_INFO_S *Ero(const std::vector<uint32_t> &hops)
    {
        if (hops.empty())
            return nullptr;
        // The number of hops goes to the allocation, and no count is set afterwards, although
        // Text() relies on it.
        auto *ero = RSVP_NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_SIGNAL, static_cast<uint32_t>(hops.size()), local);
        // The shift binds tighter than the bitwise or, so only the top byte of the number is added
        // to the type. For example, 0x80000000 | 90 becomes an IPv4 entry with the loose bit 0x80
        // and the address 90. Addresses must therefore stay below 2^24, or their top byte would
        // end up in the type.
        for (size_t i = 0; i < hops.size(); i++)
            ero->entries[i] = {.type = static_cast<uint8_t>(RSVP_SUBOBJ_IPV4 | hops[i] >> 24),
                               .address = hops[i] & ~kLoose,
                               .prefixLength = 32};
        return ero;
    }
    // This adds one more upstream neighbour to the PSB and gives its node a detour with its own
    // ERO. Callers pass a different prevHop for each detour, so that each gets a node of its own.
    RSVP_PSB_NBR_NODE_S *AddDetour(RSVP_PSB_S *psb, uint32_t prevHop, const std::vector<uint32_t> &ero)
    {
        RSVP_NBR_S *nbr = Nbr(prevHop, 1);
        RSVP_AddPsbInUpStreamNbr(psb, nbr, local);
        // The node can only be fetched after the neighbour has been added to the PSB.
        RSVP_PSB_NBR_NODE_S *upNode = RSVP_GetPsbNbrNodeFromUpStreamNbr(psb, nbr, local);
        upNode->upDetour = RSVP_New<RSVP_UPSTREAM_DETOUR_INFO_S>(RSVP_MEM_DETOUR, local);
        // The initialisation comes before the fields are set, so that it can't overwrite them.
        RSVP_InitUpStreamDetourInfo(upNode->upDetour);
        upNode->upDetour->InIfIndex = 1;
        upNode->upDetour->ero = Ero(ero);
        return upNode;
    }

    // This is the subscription whose result the tests apply. It is a member and not in the
    // subscription tree, so the destructor has to release its hops itself.
    RSVP_ROUTE_SUBS_NODE_S node{.key = {kDestination, 32}};
};

// In the row {20, 22, 50}, 20 is our own address on interface 2 and is dropped, which leaves 22 as
// the hop to reach. The next hop 3/22 has the right address on the wrong interface, so 2/22 wins
// and the ERO becomes 22 50. If no next hop is 22, the first one on interface 2 is taken, here
// 2/21, and 22 stays in the ERO. A loose hop gets the next hop put in front of it, unless it is
// that next hop itself.
TEST_F(Route, TheNextHopAgreesWithTheEroAndLeadsIt)
{
    const struct {
        const char *name;
        std::vector<uint32_t> ero;
        Hops hops;
        uint32_t directTo; // 0: the destination is not on a link of ours
        const char *outcome;
    } rows[] = {
        // clang-format off
        {"no ERO: the first one",      {},                    {{3, 31}, {2, 21}},                  0,  "if 3 to 31: 31"},
        {"the first usable one",       {},                    {{4, 41}, {9, 91}, {3, 0}, {2, 21}}, 0,  "if 2 to 21: 21"},
        {"directly connected",         {},                    {{2, 0}},                            25, "if 2 to 25: 25"},
        {"connected, and ourselves",   {},                    {{2, 0}},                            20, "reason 5 at 20"},
        {"no route",                   {21},                  {},                                  0,  "reason 5 at 0"},
        {"only an interface down",     {41},                  {{4, 41}},                           0,  "reason 5 at 0"},
        {"the ERO's own hop wins",     {20, 22, 50},          {{2, 21}, {3, 22}, {2, 22}},         0,  "if 2 to 22: 22 50"},
        {"else its interface",         {20, 22},              {{3, 22}, {2, 21}, {2, 23}},         0,  "if 2 to 21: 22"},
        {"not on the ERO's interface", {20, 22},              {{3, 22}},                           0,  "reason 61 at 22"},
        {"a loose hop is led to",      {kLsrId, kLoose | 90}, {{2, 21}},                           0,  "if 2 to 21: 21 ~90"},
        {"a loose hop next door",      {kLoose | 21},         {{2, 21}},                           0,  "if 2 to 21: ~21"},
        {"nothing but our interface",  {30},                  {{2, 21}, {3, 31}},                  0,  "if 3 to 31: 31"},
        // clang-format on
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        RSVP_PSB_S *psb = AddPsb({});
        psb->InIfIndex = 1;
        // The update rewrites the ERO that the PSB holds, so the ERO has to be set before it.
        RSVP_SetPsbEro(psb, Ero(row.ero), local);
        SetHops(row.hops);
        // The node is shared by all rows, so the key and the flags are both set each time;
        // otherwise the direct destination 25 would carry over into the next row.
        node.key.destination = row.directTo != 0 ? row.directTo : kDestination;
        node.activeFlags = row.directTo != 0 ? RSVP_ROUTE_DIRECT : 0;

        // On success the outcome shows the interface, the next hop and the resulting ERO; on
        // failure it shows the reason and the address stored with it, which is 0 when no next hop
        // was usable.
        if (RSVP_UpdatePsbByRMRoute(&node, psb, local) == RSVP_OK) {
            EXPECT_EQ("if " + std::to_string(psb->OutIfIndex) + " to " + std::to_string(psb->NextHopAddr) + ":" +
                          Text(psb->ero),
                      row.outcome);
            EXPECT_EQ(psb->OutIfAddr, psb->OutIfIndex * 10);
            EXPECT_EQ(psb->downNmPid, 700 + psb->OutIfIndex);
            // This also holds for the rows that start without an ERO, as they end with one that
            // contains just the next hop.
            EXPECT_TRUE(RSVP_HasObject(psb->pathObjects, RSVP_HAS_ERO));
        } else {
            EXPECT_EQ("reason " + std::to_string(psb->downReason.lastError) + " at " +
                          std::to_string(psb->downReason.ifAddr),
                      row.outcome);
        }
        TakeDown();
    }
}

// The hops to keep are counted from the end: 3 of {20, 22, 50, 60} are 22, 50 and 60. The PSB's
// next hop 21 is put in front of them when the exit names 22, but not when the exit names 21 as
// well.
TEST_F(Route, ARebuiltEroKeepsItsLastHops)
{
    RSVP_PSB_S *psb = AddPsb({});
    psb->NextHopAddr = 21;
    for (const auto &[eroNextHop, rebuilt] : {std::pair{22u, " 21 22 50 60"}, {21u, " 22 50 60"}}) {
        // The ERO is set anew in each pass, because the pass before has rebuilt it.
        RSVP_SetPsbEro(psb, Ero({20, 22, 50, 60}), local);
        EXPECT_EQ(RSVP_UpdatePsbEro({.exit = {.nextHop = eroNextHop}, .hopsToKeep = 3}, psb, local), RSVP_OK);
        EXPECT_EQ(Text(psb->ero), rebuilt);
    }
}

// Each pass lets a later allocation of the update fail. The result must be the complete ERO on
// success or no hops at all on an error, but not 21 without the loose 90 behind it.
TEST_F(Route, AShortageOfMemoryNeverLeavesAnEroWithoutItsHops)
{
    SetHops({{2, 21}});
    for (uint32_t failing = 1; failing <= 4; failing++) {
        RSVP_PSB_S *psb = AddPsb({});
        RSVP_SetPsbEro(psb, Ero({kLsrId, kLoose | 90}), local);
        component.FailAllocation(failing);
        uint32_t ret = RSVP_UpdatePsbByRMRoute(&node, psb, local);
        // The failure is switched off before anything else runs, so that it can't hit the set-up
        // of the next pass.
        component.FailAllocation(0);
        EXPECT_EQ(Text(psb->ero), ret == RSVP_OK ? " 21 ~90" : "") << failing;
        TakeDown();
    }
}

TEST_F(Route, ADetourSharesADownstreamNodeOnlyWithTheSameRoute)
{
    // The call returns RSVP_OK even when it finds no downstream node, so the pointer, null
    // beforehand, is what tells the cases apart.
    const auto apply = [&](RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode) {
        const RSVP_TC_ACTION_S action{};
        RSVP_PSB_NBR_NODE_S *downNode = nullptr;
        EXPECT_EQ(RSVP_ProcessDetourPsbEroByRMRoute(&node, psb, upNode, &downNode, &action, local), RSVP_OK);
        return downNode;
    };
    SetHops({{3, 31}, {2, 21}});
    RSVP_PSB_S *psb = AddPsb({});
    // The ERO starts with our address on interface 2, so 2/21 is expected although 3/31 comes
    // first in the list.
    RSVP_PSB_NBR_NODE_S *first = AddDetour(psb, 0x0A010105, {20, 21, 50});
    RSVP_PSB_NBR_NODE_S *downNode = apply(psb, first);
    ASSERT_TRUE(downNode);
    const RSVP_DOWNSTREAM_DETOUR_INFO_S *info = downNode->downDetour;
    EXPECT_EQ(std::tuple(info->OutIfIndex, info->OutIfAddr, info->NextHopAddr, info->nmPid, info->LabelFromDownStream),
              std::tuple(2u, 20u, 21u, 702u, RSVP_NONE));
    EXPECT_EQ(Text(info->ero), " 21 50");
    // The upstream detour's own ERO loses the leading 20 too, not only the copy kept downstream.
    EXPECT_EQ(Text(first->upDetour->ero), " 21 50");

    // The same interface, next hop and remaining ERO give the same node, so the pointers are
    // compared and not just their contents.
    EXPECT_EQ(apply(psb, AddDetour(psb, 0x0A010106, {20, 21, 50})), downNode);
    EXPECT_EQ(apply(psb, AddDetour(psb, 0x0A010107, {20, 21, 60})), nullptr); // path computation has the last word
    // Without an ERO the first next hop counts, 3/31, which leads to another node whose ERO is
    // just that hop.
    RSVP_PSB_NBR_NODE_S *withoutEro = apply(psb, AddDetour(psb, 0x0A010108, {}));
    ASSERT_TRUE(withoutEro);
    EXPECT_EQ(Text(withoutEro->downDetour->ero), " 31");
    component.ClearAssertions(); // one-to-one backup may not be there to take it from here
}

// The 45 waiters go in slices of 21, 21 and 3, so the first one left is tunnel 22, then 43, then
// none. The aging timer starts only with the slice that empties the tree.
TEST_F(Route, WaitingPsbsGoOnInSlicesAndAgingFollowsTheLast)
{
    auto *subscription = RSVP_New<RSVP_ROUTE_SUBS_NODE_S>(RSVP_MEM_ROUTE, local);
    subscription->key = node.key;
    RSVP_TREE_INIT(subscription->waiterTree, RSVP_CompareS2LLeafKey, leafKey, treeNode);
    RSVP_LIST_INIT(subscription->hopList, listNode);
    // The subscription is reached through this tree by the job's destination, and it is released
    // with the tree at the end of the test.
    RSVP_TreeInsert(local->route.routeSubsTree, subscription);
    for (uint16_t tunnel = 1; tunnel <= 45; tunnel++) { // all have gone meanwhile
        auto *waiter = RSVP_New<RSVP_ROUTE_WAITER_S>(RSVP_MEM_ROUTE, local);
        waiter->leafKey = LeafKey({.tunnel = tunnel});
        RSVP_TreeInsert(subscription->waiterTree, waiter);
    }
    RSVP_JOB_CB_S job{.routeDest = kDestination};
    // The tuple holds the job's result, the tunnel of the first remaining waiter, or 0 when there
    // is none, and whether the aging timer runs.
    const auto runSlice = [&] {
        uint32_t ret = RSVP_BkgdRouteSubscribe(&job, local);
        const RSVP_ROUTE_WAITER_S *next = RSVP_TreeFirst(subscription->waiterTree);
        return std::tuple(ret, next ? next->leafKey.tunnelId : 0, subscription->agingTimer != 0);
    };
    EXPECT_EQ(runSlice(), std::tuple(RSVP_BKGD_COMPLETE, 1, false)); // the job of an earlier subscription
    // Until this is set, the job ends at once and leaves the waiters where they are, as the call
    // before shows.
    subscription->hasResult = true;
    EXPECT_EQ(runSlice(), std::tuple(RSVP_BKGD_CONTINUE, 22, false));
    EXPECT_EQ(runSlice(), std::tuple(RSVP_BKGD_CONTINUE, 43, false));
    EXPECT_EQ(runSlice(), std::tuple(RSVP_BKGD_COMPLETE, 0, true));
    RSVP_DestroyRouteSubsTree(local);
}

// Hops come in two layouts, 20 bytes each in type 66 and 8 bytes each in type 17. The expected
// text lists them in reverse, as each one read goes in front of those before it.
TEST_F(Route, NextHopsAreReadFromEveryKindOfList)
{
    const auto lead = [] { return Fields().Zeros(28); };
    // Several parts must add nothing: the hops 9/91 and 9/92 under type 99, a value shorter than
    // the 28 leading bytes, a hop of zeros, and the final header without its 8 bytes. The first
    // list of type 66 has 45 bytes, which is two hops and 5 bytes left over.
    const Fields result =
        Fields()
            .Tlv(32, Fields().Zeros(16).U32(kDestination))
            .Tlv(9, lead().U32(RSVP_ROUTE_DIRECT))
            .Tlv(99, lead().Tlv(17, Fields().U32(9).U32(91)))
            .Tlv(40, lead().Tlv(66, Fields().U32(2).U32(21).Zeros(12).U32(2).U32(22).Zeros(17))) // and a part of one
            .Tlv(40, lead().Tlv(99, Fields().U32(9).U32(92)))
            .Tlv(40, Fields().Zeros(20))
            .Tlv(73, lead().Tlv(66, Fields().Zeros(20)).Tlv(17, Fields().U32(3).U32(31).U32(3).U32(32)).U16(17).U16(8));
    // Just the first size bytes are copied, so the decoder gets a buffer that really ends at the
    // cut.
    const auto decode = [&](size_t size) {
        const Bytes bytes(result.bytes.begin(), result.bytes.begin() + static_cast<long>(size));
        RSVP_RM_ROUTE_S route{};
        RSVP_LIST_INIT(route.hopList, listNode);
        RSVP_DecRMSubsResultTlv(&route, {bytes.data(), bytes.data() + size, true}, local);
        std::string text = std::to_string(route.key.destination) + " flags " + std::to_string(route.activeFlags);
        for (const RSVP_ROUTE_HOP_S &hop : route.hopList)
            text += " " + std::to_string(hop.outIfIndex) + "/" + std::to_string(hop.nextHop);
        RSVP_DestroyRouteSubsNextHopList(&route.hopList, local);
        return text;
    };
    EXPECT_EQ(decode(result.bytes.size()), "90 flags 4 3/32 3/31 2/22 2/21");

    // The input is cut at each possible length, and only four outcomes may appear. Hops 2/21 and
    // 2/22 come together or not at all, and 3/31 and 3/32 appear in none, so an outer element that
    // is cut short adds no hops.
    std::set<std::string> ofPrefixes;
    for (size_t size = 0; size < result.bytes.size(); size++)
        ofPrefixes.insert(decode(size));
    EXPECT_EQ(ofPrefixes, (std::set<std::string>{"0 flags 0", "90 flags 0", "90 flags 4", "90 flags 4 2/22 2/21"}));
}
