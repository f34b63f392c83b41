// Detours of a block: their pairs, cross-connects and nodes, and what messages and queries tell of them.
#include "basic/detour/rsvp_bas_detour.h"

#include "basic/detour/rsvp_bas_detour_query.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_nbr.h"
#include "platform/memory.h"
#include "platform/timer.h"
#include "tests/support/model.h"

// A block on which detours come from 0x..21, 0x..22 and leave to 0x..31, 0x..32.
class Detour : public ModelTest
{
  protected:
    // The block starts with its own hops linked, so a count of its upstream nodes begins at one
    // before a test adds its first.
    Detour() : psb(AddPsb({})) { LinkHops(psb); }

    // Adding the upstream neighbour yields a result code, not the node, so the node is looked up
    // afterwards by the same address. Its detour information has to be allocated and initialised
    // before the pairs go in, as they are kept in a tree inside it.
    RSVP_PSB_NBR_NODE_S *AddUp(uint32_t addr, std::initializer_list<RSVP_DETOUR_ENTRY_S> pairs = {})
    {
        EXPECT_EQ(RSVP_AddPsbInUpStreamNbr(psb, Nbr(addr, 1), local), 0u);
        RSVP_PSB_NBR_NODE_S *node = RSVP_GetPsbNbrNodeFromUpStreamNbr(psb, Nbr(addr), local);
        node->upDetour = RSVP_New<RSVP_UPSTREAM_DETOUR_INFO_S>(RSVP_MEM_DETOUR, local);
        RSVP_InitUpStreamDetourInfo(node->upDetour);
        for (const RSVP_DETOUR_ENTRY_S &pair : pairs)
            EXPECT_EQ(RSVP_DB_AddDetourInfoInNbrNode(&pair, node, local), 0u);
        return node;
    }
    // Here the add returns the node itself. With isConnected the node counts as having a
    // reservation, which matters when it is taken down: a label is then given back, as the test of
    // a held cross-connect shows.
    RSVP_PSB_NBR_NODE_S *AddDown(uint32_t addr, bool isConnected = false)
    {
        RSVP_PSB_NBR_NODE_S *node = RSVP_AddPsbInDownStreamNbr(psb, Nbr(addr), local);
        node->downDetour = RSVP_New<RSVP_DOWNSTREAM_DETOUR_INFO_S>(RSVP_MEM_DETOUR, local);
        RSVP_InitDownStreamDetourInfo(node->downDetour);
        node->downDetour->DetourXcFrist = 1;
        node->ResvState = isConnected;
        return node;
    }
    // Call it once per test at most: it overwrites the block's pointer without freeing what stood
    // there. The tree must be initialised before a node is tied, because tying an upstream node
    // inserts into it.
    RSVP_MAIN_XC_INFO_S *AddMainXc()
    {
        psb->mainXc = RSVP_New<RSVP_MAIN_XC_INFO_S>(RSVP_MEM_DETOUR, local);
        RSVP_TREE_INIT(psb->mainXc->MainFrrUpStreamNbr, RSVP_CompareNbr, nbrKey, xcNode);
        return psb->mainXc;
    }
    // Works for upstream and downstream information alike, since both have a pairTree and a
    // DetourInfoCnt. The pairs come out in tree order as decimal "plr/avoidNode", each followed by
    // a space, so {2, 2} and {5, 1} give "2/2 5/1 ". Each use also checks the stored counter
    // against the number of pairs found.
    template <class Info> static std::string Pairs(const Info *info)
    {
        std::string text;
        uint32_t count = 0;
        for (const RSVP_DETOUR_PAIR_S &pair : info->pairTree) {
            text += std::to_string(pair.key.plr) + "/" + std::to_string(pair.key.avoidNode) + " ";
            count++;
        }
        EXPECT_EQ(info->DetourInfoCnt, count);
        return text;
    }

    static constexpr uint32_t kUp1 = 0x0A010121, kUp2 = 0x0A010122, kDown1 = 0x0A010131, kDown2 = 0x0A010132;
    RSVP_PSB_S *psb;
};

// The update makes the set equal to that of the object: of 1/1, 2/2 and 3/3, the first and last
// go, 2/2 stays and 5/1 is new. The text follows the order of the keys, not that of the object,
// where 5/1 stands first.
TEST_F(Detour, AReceivedObjectReplacesThePairs)
{
    RSVP_PSB_NBR_NODE_S *node = AddUp(kUp1, {{1, 1}, {2, 2}, {3, 3}});
    const RSVP_DETOUR_ENTRY_S present{2, 2};
    // A pair already present is refused with an error, and the later count shows that it was not
    // entered twice.
    EXPECT_EQ(RSVP_DB_AddDetourInfoInNbrNode(&present, node, local), RSVP_ERR);
    auto *object = RSVP_NewRoute<RSVP_DETOUR_INFO_S>(RSVP_MEM_DETOUR, 2, local);
    object->entries[0] = {5, 1};
    object->entries[1] = {2, 2};
    RSVP_DB_UpdateDetourInfo(object, node, local);
    EXPECT_EQ(Pairs(node->upDetour), "2/2 5/1 ");
    // The update does not take over the object, so whoever made it still has to free it.
    RSVP_Free(&object, local);
}

TEST_F(Detour, IndexesGoRoundAndSkipThoseInUse)
{
    // The three cross-connects get the indexes 1, 2 and 3.
    for (int i = 0; i < 3; i++)
        RSVP_CreateDetourXc(psb, local);
    // Setting the last index back to 0 lets the search begin at 1. It passes over 1, 2 and 3,
    // which are in use, and ends at 4, which it also stores as the last index.
    psb->lastXcIndex = 0;
    EXPECT_EQ(RSVP_GetDetourXcIndex(psb, local), 4u);
    EXPECT_EQ(psb->lastXcIndex, 4u);
    // Index 1 has to be free for the next step; otherwise the search after the wrap would pass
    // over it as well.
    RSVP_DeleteDetourXc(psb, RSVP_GetDetourXc(psb, 1, local), local);
    // 65535 is the highest index. The search wraps from there to 1 and not to 0, so 0 is not
    // handed out.
    psb->lastXcIndex = 65535;
    EXPECT_EQ(RSVP_GetDetourXcIndex(psb, local), 1u);
}

TEST_F(Detour, ACrossConnectThatIsHeldIsOnlyEmptied)
{
    RSVP_DETOUR_XC_S *xc = RSVP_CreateDetourXc(psb, local);
    RSVP_AddUpStreamNbrInDetourXc(xc, AddUp(kUp1), local);
    RSVP_AddDownStreamNbrInDetourXc(xc, AddDown(kDown1, true), local);
    // The reference has to be taken before the deletion. It is what keeps xc valid in the checks
    // that follow.
    RSVP_IncReferenceToDetourXc(xc, local);
    RSVP_DeleteDetourXc(psb, xc, local);
    EXPECT_EQ(local->label.releaseFail, 1u); // asked for once: there is no label controller
    EXPECT_EQ(RSVP_GetDetourXc(psb, 1, local), xc);
    EXPECT_TRUE(RSVP_TreeIsEmpty(xc->upstreamTree));
    // The count proves that the upstream node has left the block as well, not merely the tree of
    // the cross-connect.
    EXPECT_EQ(RSVP_GetPsbUpStreamNbrNodeCnt(psb, local), 1u); // its own previous hop
    // Dropping the last reference completes the deletion that was put off: index 1 is no longer
    // found, and xc must not be used from here on.
    RSVP_DecReferenceToDetourXc(psb, xc, local);
    EXPECT_EQ(RSVP_GetDetourXc(psb, 1, local), nullptr);
}

// Follows a downstream node through a change of route: it is set aside with a timer, a replacement
// takes its place, and when the replacement is deleted before the timer expires, the old node
// takes over again.
TEST_F(Detour, AReplacedNodeReturnsWhenTheNewOneGoes)
{
    RSVP_DETOUR_XC_S *xc = RSVP_CreateDetourXc(psb, local);
    RSVP_AddUpStreamNbrInDetourXc(xc, AddUp(kUp1, {{1, 2}}), local);
    RSVP_PSB_NBR_NODE_S *old = AddDown(kDown1, true);
    RSVP_AddDownStreamNbrInDetourXc(xc, old, local);
    // The move frees the place of the current downstream node, so that a replacement can be tied
    // while the old node waits under toBeDelKey.
    EXPECT_EQ(RSVP_MoveDetourXcToBeDelNbrNode(psb, xc, local), 0u);
    // The delay is not one fixed value, so the test checks its bounds: 30 to 60 seconds, in
    // milliseconds.
    uint32_t left = APPTMR_GetRemainTime(local->frame.timerInst, old->downDetour->toBeDelTimer);
    EXPECT_TRUE(left >= 30000 && left <= 60000) << left;

    RSVP_PSB_NBR_NODE_S *replacement = AddDown(kDown2);
    RSVP_AddDownStreamNbrInDetourXc(xc, replacement, local);
    // While both nodes exist, the upstream node leads to the old one through this separate query,
    // and to the current one through RSVP_GetDownStreamNbrNodeByUpStream.
    EXPECT_EQ(RSVP_GetTobedelNbrNodeByUpStream(psb, RSVP_TreeFirst(xc->upstreamTree), local), old);
    RSVP_AddUpStreamNbrInDetourXc(xc, AddUp(kUp2, {{3, 4}}), local); // merged meanwhile
    EXPECT_EQ(CheckModel(local), "");

    // Restoring the old node takes several steps that belong together: it becomes the current one,
    // its timer is stopped so that it is not deleted later, and toBeDelKey is cleared.
    RSVP_DeleteDownStreamNbr(psb, replacement, 1, local);
    EXPECT_EQ(RSVP_GetDownStreamNbrNodeByUpStream(psb, RSVP_TreeFirst(xc->upstreamTree), local), old);
    EXPECT_EQ(old->downDetour->toBeDelTimer, 0u);
    // The pair 3/4 came with the second upstream node while the old node was set aside. It must be
    // there after the return, so the pairs have to be brought up to date and not just left as they
    // were.
    EXPECT_EQ(Pairs(old->downDetour), "1/2 3/4 ");
    EXPECT_EQ(xc->toBeDelKey.nbrAddr, 0u);
    EXPECT_EQ(CheckModel(local), "");
}

// One downstream node serves both the main cross-connect, as the next hop of this router's own
// detour, and a detour cross-connect that passes through. Deleting the latter must take away its
// role alone and leave the node to the former.
TEST_F(Detour, TheNodeOfAnOwnDetourIsOnlyUntied)
{
    RSVP_MAIN_XC_INFO_S *mainXc = AddMainXc();
    RSVP_PSB_NBR_NODE_S *shared = AddDown(kDown1, true);
    RSVP_AddDownStreamNbrInMainXc(mainXc, shared, local);
    RSVP_DETOUR_XC_S *xc = RSVP_CreateDetourXc(psb, local);
    RSVP_AddUpStreamNbrInDetourXc(xc, AddUp(kUp1, {{1, 2}}), local);
    RSVP_AddDownStreamNbrInDetourXc(xc, shared, local);
    // Besides the pair 1/2 from upstream, the node gets the pair of this router's own detour, made
    // of its own address and the next hop to be avoided, because it is tied to the main
    // cross-connect too.
    RSVP_AddUpStreamDetourInfoToDownStream(psb, xc, shared, local);
    EXPECT_EQ(Pairs(shared->downDetour),
              "1/2 " + std::to_string(kOwnAddr) + "/" + std::to_string(kNextHop) + " "); // and the own one
    RSVP_DeleteDetourXc(psb, xc, local);
    EXPECT_EQ(RSVP_GetPsbDownStreamNbrNode(psb, &shared->nbrKey, local), shared);
    // The role is a set of bits. The one for the detour cross-connect is gone and the other two
    // are untouched.
    EXPECT_EQ(shared->FrrRole, RSVP_ROLE_DOWNSTREAM | RSVP_ROLE_MAIN_XC);
    EXPECT_EQ(CheckModel(local), "");

    // Deleting the node itself must also clear the key in the main cross-connect, or that key
    // would name a node that no longer exists.
    RSVP_DeleteDownStreamNbr(psb, shared, 1, local);
    EXPECT_EQ(mainXc->downKey.nbrAddr, 0u);
}

TEST_F(Detour, AnotherUpstreamNodeSpeaksWhenTheFirstGoes)
{
    RSVP_DETOUR_XC_S *xc = RSVP_CreateDetourXc(psb, local);
    RSVP_PSB_NBR_NODE_S *first = AddUp(kUp1, {{1, 2}});
    RSVP_PSB_NBR_NODE_S *second = AddUp(kUp2, {{3, 4}});
    RSVP_PSB_NBR_NODE_S *down = AddDown(kDown1);
    for (RSVP_PSB_NBR_NODE_S *node : {first, second})
        EXPECT_EQ(RSVP_AddUpStreamNbrInDetourXc(xc, node, local), 0u);
    // Tying the same node twice is refused.
    EXPECT_EQ(RSVP_AddUpStreamNbrInDetourXc(xc, first, local), RSVP_ERR);
    RSVP_AddDownStreamNbrInDetourXc(xc, down, local);
    // With several upstream nodes merged into one downstream node, the query answers with one of
    // them, here the one tied first.
    EXPECT_EQ(RSVP_GetUpStreamNbrNodeByDownStream(psb, down, local), first);
    RSVP_DeleteUpStreamNbr(psb, first, local);
    EXPECT_EQ(RSVP_GetUpStreamNbrNodeByDownStream(psb, down, local), second);
    // The pair 1/2 came from the deleted node and leaves with it, so that the downstream node no
    // longer announces a detour that has ended.
    EXPECT_EQ(Pairs(down->downDetour), "3/4 ");
}

TEST_F(Detour, IsSeenInWhatTheNodesAreTiedTo)
{
    // The block's own hops do not count as a detour.
    EXPECT_FALSE(RSVP_IsExistDetour(psb, local));
    RSVP_PSB_NBR_NODE_S *up = AddUp(kUp1);
    up->upDetour->sessionAttr = RSVP_New<RSVP_SESSION_ATTR_S>(RSVP_MEM_DETOUR, local);
    // A node that is not yet tied to a cross-connect is passed over, even though it already holds
    // session attributes.
    EXPECT_EQ(RSVP_GetSessionAttrib(psb, local), nullptr);
    RSVP_AddUpStreamNbrInDetourXc(RSVP_CreateDetourXc(psb, local), up, local);
    EXPECT_TRUE(RSVP_IsExistDetour(psb, local));
    EXPECT_TRUE(RSVP_IsDetourTranist(psb, local));
    EXPECT_EQ(RSVP_GetSessionAttrib(psb, local), up->upDetour->sessionAttr);
    // Being tied is not enough for either query; both turn true once the upstream node has its
    // reservation. The "or" here and the "and" below make each check cover both.
    EXPECT_FALSE(RSVP_IsPsbConnectSuccess(psb) || RSVP_IsDetourLspExist(psb, local));
    up->ResvState = 1;
    EXPECT_TRUE(RSVP_IsPsbConnectSuccess(psb) && RSVP_IsDetourLspExist(psb, local));
}

// Builds the block with a node in each place: upstream in the main and in a detour cross-connect,
// downstream set aside, and downstream current. Deleting the block must then give back all memory
// of detours and timers, including the timer still running for the node set aside, and leave no
// neighbour behind.
TEST_F(Detour, GoesWholeWithItsBlock)
{
    RSVP_MAIN_XC_INFO_S *mainXc = AddMainXc();
    RSVP_AddUpStreamNbrInMainXc(mainXc, AddUp(kUp2, {{7, 7}}), local);
    RSVP_DETOUR_XC_S *xc = RSVP_CreateDetourXc(psb, local);
    RSVP_AddUpStreamNbrInDetourXc(xc, AddUp(kUp1, {{1, 2}}), local);
    RSVP_AddDownStreamNbrInDetourXc(xc, AddDown(kDown1, true), local);
    RSVP_MoveDetourXcToBeDelNbrNode(psb, xc, local);
    RSVP_AddDownStreamNbrInDetourXc(xc, AddDown(kDown2, true), local);
    EXPECT_EQ(CheckModel(local), "");
    RSVP_DeletePsb(&psb, local);
    EXPECT_EQ(QOD_MemUserSizeGet(local->frame.memHandles[RSVP_MEM_DETOUR]), 0u);
    EXPECT_EQ(QOD_MemUserSizeGet(local->frame.memHandles[RSVP_MEM_TIMER]), 0u);
    EXPECT_TRUE(RSVP_TreeIsEmpty(local->model.nbrTree));
}

// Links that lead nowhere are reported, and the deletion goes on.
TEST_F(Detour, DeletionCopesWithMissingPartners)
{
    RSVP_PSB_NBR_NODE_S *up = AddUp(kUp1, {{1, 2}});
    RSVP_PSB_NBR_NODE_S *down = AddDown(kDown1);
    up->DetourXCIndex = down->DetourXCIndex = 9; // no such cross-connect
    // Each of the two deletions fails to find cross-connect 9 and reports it once, which makes two
    // assertions.
    RSVP_DeleteUpStreamNbr(psb, up, local);
    RSVP_DeleteDownStreamNbr(psb, down, 1, local);
    EXPECT_EQ(TakeAssertions(), 2u);

    RSVP_DETOUR_XC_S *xc = RSVP_CreateDetourXc(psb, local);
    // Both keys name neighbours for which the block has no node: the one at kDown1 was deleted
    // just above, and one at kDown2 was not added in this test.
    xc->downKey = {kOwnAddr, kDown1};
    xc->toBeDelKey = {kOwnAddr, kDown2};
    EXPECT_EQ(RSVP_DeleteDetourXc(psb, xc, local), 0u);
    EXPECT_EQ(CheckModel(local), "");

    xc = RSVP_CreateDetourXc(psb, local); // one node in both places
    RSVP_AddDownStreamNbrInDetourXc(xc, AddDown(kDown1), local);
    // The same node now stands as current and as set aside. The deletion must cope with finding it
    // gone at the second key and not free it twice.
    xc->toBeDelKey = xc->downKey;
    EXPECT_EQ(RSVP_DeleteDetourXc(psb, xc, local), 0u);
    EXPECT_EQ(CheckModel(local), "");
}

// Untying takes away the label and the role but keeps the node, which is still usable as a plain
// upstream node afterwards.
TEST_F(Detour, ANodeLeavesItsLabelWithTheMainCrossConnect)
{
    RSVP_PSB_NBR_NODE_S *up = AddUp(kUp1);
    RSVP_AddUpStreamNbrInMainXc(AddMainXc(), up, local);
    up->upDetour->LabelToUpStream = 17;
    RSVP_RemoveUpStreamNbrFromMainXc(psb->mainXc, up, local);
    EXPECT_EQ(up->upDetour->LabelToUpStream, RSVP_NONE);
    EXPECT_EQ(up->FrrRole, RSVP_ROLE_UPSTREAM);
    EXPECT_TRUE(RSVP_TreeIsEmpty(psb->mainXc->MainFrrUpStreamNbr));
}

// Messages and queries

template <class Route>
static Route *NewRoute(RSVP_MEM_AREA area, std::initializer_list<uint32_t> hops, RSVP_LOCAL_DATA_S *local)
{
    // The number of entries is fixed at allocation. The caller owns the route until it is freed or
    // hung on a node or block.
    auto *route = RSVP_NewRoute<Route>(area, static_cast<uint32_t>(hops.size()), local);
    uint32_t at = 0;
    for (uint32_t hop : hops)
        route->entries[at++] = {.type = RSVP_SUBOBJ_IPV4, .address = hop, .prefixLength = 32};
    return route;
}

TEST_F(Detour, RoutesAreComparedBehindThisRouter)
{
    local->LsrId = 1;
    // Leading hops that are this router, here 1, are skipped in both routes: {1, 5, 6} and {5, 6}
    // both leave 5, 6, and {1, 1, 5} and {1, 5} both leave 5. Routes with nothing left behind this
    // router, as {1} and {1, 1}, do not count as equal.
    struct {
        std::initializer_list<uint32_t> a;
        std::initializer_list<uint32_t> b;
        bool isEqual;
    } rows[] = {{{1, 5, 6}, {5, 6}, true},
                {{1, 1, 5}, {1, 5}, true},
                {{1}, {1, 1}, false},
                {{1, 5}, {1, 6}, false},
                {{5, 6}, {5}, false}};
    for (const auto &row : rows) {
        RSVP_ERO_INFO_S *a = NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_DETOUR, row.a, local);
        RSVP_ERO_INFO_S *b = NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_DETOUR, row.b, local);
        // The function answers 0 for equal routes, hence the comparison with 0.
        EXPECT_EQ(RSVP_CheckTwoEroEqual(a, b, local) == 0, row.isEqual);
        RSVP_Free(&a, local);
        RSVP_Free(&b, local);
    }
}

// The state builds up from step to step: bare nodes first, then nodes with routes and a bandwidth,
// then nodes tied by a cross-connect. The order of the checks therefore matters.
TEST_F(Detour, SizesOfAQuery)
{
    RSVP_PSB_NBR_NODE_S *up = AddUp(kUp1);
    RSVP_PSB_NBR_NODE_S *down = AddDown(kDown1);
    EXPECT_EQ(RSVP_DetourExcludeRroLen(psb, up, down, local), 24u + 12);
    EXPECT_EQ(RSVP_DetourDestInfoLenForFinalPath(psb, up, local), 24u);
    EXPECT_EQ(RSVP_DetourExsitPathLenForFinalPath(down, psb->lsp, local), 20u + 24);
    psb->InIfAddr = 0; // as at the ingress
    EXPECT_EQ(RSVP_DetourExcludeRroLen(psb, nullptr, down, local), 4u);

    up->upDetour->ero = NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_DETOUR, {1, 2}, local);
    down->downDetour->ero = NewRoute<RSVP_ERO_INFO_S>(RSVP_MEM_DETOUR, {1, 2, 3}, local);
    up->upDetour->rro = RSVP_NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_DETOUR, 3, local);
    up->upDetour->rro->entries[0] = {.type = RSVP_SUBOBJ_IPV4, .address = 1};
    up->upDetour->rro->entries[1] = {.type = RSVP_SUBOBJ_LABEL};
    up->upDetour->rro->entries[2] = {.type = RSVP_SUBOBJ_IPV4, .flags = RSVP_RRO_NODE_ID, .address = 2};
    psb->lsp->classType.bandwidth[0] = 1000;
    psb->lsp->classType.bandwidth[3] = 1e-7F; // as good as none
    EXPECT_EQ(RSVP_DetourDestInfoLenForFinalPath(psb, up, local), 3 * 24u + 32);
    // It was 20 + 24 = 44 before; the three hops of the route add 3 * 24 = 72 and the bandwidth 4,
    // which makes 120.
    EXPECT_EQ(RSVP_DetourExsitPathLenForFinalPath(down, psb->lsp, local), 4 + 20 + 4 * 24u);
    EXPECT_EQ(RSVP_DetourExcludeRroLen(psb, up, down, local), 2 * 24u + 12);

    RSVP_DETOUR_XC_S *xc = RSVP_CreateDetourXc(psb, local);
    RSVP_AddUpStreamNbrInDetourXc(xc, up, local);
    RSVP_AddDownStreamNbrInDetourXc(xc, down, local);
    // Tying the two nodes adds 3 * 24 + 8 = 80 to the 60 of before. With InIfAddr still 0, two of
    // the three recorded entries count, the label being left out.
    EXPECT_EQ(RSVP_DetourExcludeRroLen(psb, up, down, local), 2 * 24u + 12 + (2 + 1) * 24 + 8);
    psb->InIfAddr = kOwnAddr; // then labels take room, too
    EXPECT_EQ(RSVP_DetourExcludeRroLen(psb, up, down, local), 2 * 24u + 12 + (3 + 1) * 24 + 8);
}

TEST_F(Detour, ObjectsOfItsPath)
{
    RSVP_PSB_NBR_NODE_S *down = AddDown(kDown1);
    // The pairs go in unsorted and come out ordered by plr and then by avoidNode: 1/2, 1/9, 3/1.
    for (const RSVP_DETOUR_ENTRY_S &pair : {RSVP_DETOUR_ENTRY_S{3, 1}, {1, 9}, {1, 2}})
        RSVP_DB_AddDetourInfoInNbrNode(&pair, down, local);
    RSVP_COMM_MSG_S msg{};
    RSVP_DB_FillDetourInfoInPathMsg(down, &msg, local);
    // The checks below read through this pointer, so the test must stop here if it is null.
    ASSERT_TRUE(msg.path.detour);
    EXPECT_TRUE(RSVP_HasObject(msg.mask, RSVP_HAS_DETOUR));
    ASSERT_EQ(msg.path.detour->count, 3u);
    EXPECT_EQ(msg.path.detour->entries[0].avoidNode, 2u);
    EXPECT_EQ(msg.path.detour->entries[1].avoidNode, 9u);
    EXPECT_EQ(msg.path.detour->entries[2].plr, 3u);
    RSVP_Free(&msg.path.detour, local);

    // The one bandwidth configured for fast reroute becomes both the rate and the peak rate.
    psb->lsp->fastReroute.bandwidth = 5e6F;
    RSVP_SENDER_TSPEC_S tspec;
    RSVP_FillTSpecForDetourPath(psb, &tspec, local);
    EXPECT_EQ(tspec.bucket.rate, 5e6F);
    EXPECT_EQ(tspec.bucket.peakRate, 5e6F);
    EXPECT_EQ(tspec.bucket.size, 1000.0F);
}

TEST_F(Detour, CountsAndLabelsOfTheOwnDetour)
{
    uint32_t counts[2] = {};
    // Without a main cross-connect there is no detour of its own, and the label is 0.
    EXPECT_EQ(RSVP_GetOutLabelDetourPlrInUse(psb, local), 0u);
    RSVP_PSB_NBR_NODE_S *down = AddDown(kDown1, true);
    down->downDetour->LabelFromDownStream = 33;
    RSVP_AddDownStreamNbrInMainXc(AddMainXc(), down, local);
    RSVP_GetDetourLspCnt(&counts[0], &counts[1], 2, psb, local);
    EXPECT_EQ(counts[0], 0u);
    EXPECT_EQ(counts[1], 1u);
    EXPECT_EQ(RSVP_GetOutLabelDetourPlrInUse(psb, local), 33u);

    psb->FastRerouteInUseFlag = RSVP_FRR_PLR_IN_USE;
    psb->frrInfo = RSVP_New<RSVP_FRR_INFO_S>(RSVP_MEM_FRR, local);
    // The link back to the block is set by hand, as the structure is allocated directly here.
    psb->frrInfo->psb = psb;
    psb->frrInfo->plrOutIfAddr = kOwnAddr;
    RSVP_GetDetourLspCnt(&counts[0], &counts[1], 1, psb, local);
    EXPECT_EQ(counts[0], 0u);
}

TEST_F(Detour, ReportsTheWholeRouteThroughANode)
{
    // The query allocates the entries and the caller frees them, so each call is complete in
    // itself and may be repeated after every change of the ties.
    auto route = [this](RSVP_PSB_NBR_NODE_S *node) {
        RSVP_RRO_ENTRY_S *entries = nullptr;
        uint32_t count = 0;
        RSVP_GetWholeDetourRro(&entries, &count, psb, node, local);
        std::string text;
        for (uint32_t i = 0; i < count; i++)
            text += std::to_string(entries[i].address) + " ";
        RSVP_Free(&entries, local);
        return text;
    };
    RSVP_PSB_NBR_NODE_S *up = AddUp(kUp1);
    RSVP_PSB_NBR_NODE_S *down = AddDown(kDown1);
    up->upDetour->rro = NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_DETOUR, {2, 1}, local); // the nearest hop stands first
    down->downDetour->rro = NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_DETOUR, {8, 9}, local);
    down->downDetour->OutIfAddr = 5;
    psb->resvRro = NewRoute<RSVP_RRO_INFO_S>(RSVP_MEM_SIGNAL, {6, 7}, local);
    // The upstream record {2, 1} is turned round to read in the direction of the path. An untied
    // node has nothing to follow it.
    EXPECT_EQ(route(up), "1 2 ");
    RSVP_AddUpStreamNbrInMainXc(AddMainXc(), up, local);
    // Tied to the main cross-connect, the route goes on with the record of the block's own
    // reservation, 6 and 7.
    EXPECT_EQ(route(up), "1 2 6 7 ");
    RSVP_RemoveUpStreamNbrFromMainXc(psb->mainXc, up, local);
    RSVP_DETOUR_XC_S *xc = RSVP_CreateDetourXc(psb, local);
    RSVP_AddUpStreamNbrInDetourXc(xc, up, local);
    RSVP_AddDownStreamNbrInDetourXc(xc, down, local);
    // Through a detour cross-connect it goes on with the record of the downstream node instead, 8
    // and 9.
    EXPECT_EQ(route(up), "1 2 8 9 ");
    psb->LsrRole = RSVP_LSR_INGRESS;
    // At the ingress the route begins with the outgoing interface address, 5, and no upstream
    // record is put before it.
    EXPECT_EQ(route(down), "5 8 9 ");
    psb->LsrRole = RSVP_LSR_TRANSIT;
}
