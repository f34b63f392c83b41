/*
 * Builds small LSPs record by record through the model's own functions, without any messages, and
 * removes them again. AddPsb makes the session, LSP node and path block that the other steps start
 * from; Connect and LinkHops then attach branches and neighbours, while AddCache and AddLeaf make
 * message caches. The destructor checks the model with the test's records in place, takes them
 * down and checks again. Keys come from the same few helpers, so a TestLsp finds what it made.
 */
#include "tests/support/model.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_branch.h"
#include "basic/model/rsvp_bas_data_cache.h"
#include "basic/model/rsvp_bas_data_count.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_if.h"
#include "platform/memory.h"

static constexpr uint32_t kInterfaces[] = {1, 2, RSVP_DEFAULT_IF};

ModelTest::ModelTest()
{
    RSVP_IFENTRY_S *ifEntry = nullptr;
    for (uint32_t ifIndex : kInterfaces) {
        EXPECT_EQ(RSVP_CreateIfEntry(ifIndex, &ifEntry, local), 0u);
        ifEntry->IfState = 1;
    }
}

ModelTest::~ModelTest()
{
    // The order matters. Signalling memory is compared with what the model can reach while the
    // records still stand, which shows a block that was lost from the trees. The interfaces go
    // last, but still here: the base class took its baseline before they were made and compares
    // when this destructor is done.
    EXPECT_EQ(CheckModel(local), "");
    EXPECT_EQ(ReachableSignalBytes(local), QOD_MemUserSizeGet(local->frame.memHandles[RSVP_MEM_SIGNAL]));
    TakeDown();
    EXPECT_EQ(CheckModel(local), "");
    for (uint32_t ifIndex : kInterfaces)
        RSVP_DeleteIfEntryByPointer(RSVP_FindIfEntry(ifIndex, local), local);
}

RSVP_SESSION_KEY_S ModelTest::SessionKey(const TestLsp &lsp)
{
    return {.cType = lsp.cType,
            .flags = lsp.flags,
            .destination = kEgress,
            .tunnelId = lsp.tunnel,
            .tunnelExtId = lsp.ingress};
}

RSVP_S2L_LEAF_KEY_S ModelTest::LeafKey(const TestLsp &lsp)
{
    // The originator is set only along with a subgroup: with subGroup 0 both fields are 0, with 3
    // the originator is the ingress.
    return {
        .cType = lsp.cType,
        .flags = lsp.flags,
        .tunnelId = lsp.tunnel,
        .lspId = lsp.lspId,
        .destination = kEgress,
        .sender = lsp.ingress,
        .tunnelExtId = lsp.ingress,
        .subLsp = {.subGroupId = lsp.subGroup, .subGroupOrigId = lsp.subGroup ? lsp.ingress : 0, .leafDest = lsp.leaf}};
}

RSVP_PSB_S *ModelTest::AddPsb(const TestLsp &want)
{
    const RSVP_SESSION_KEY_S sessionKey = SessionKey(want);
    RSVP_SESSIONENTRY_S *session = nullptr;
    EXPECT_EQ(RSVP_GetOrCreateSessionEntry(&sessionKey, &session, local), 0u);
    // Two calls that differ only in the leaf share the session and this node, which makes a
    // branching LSP.
    RSVP_LSP_NODE_S *lsp = RSVP_GetLspNode(session, want.lspId, local);
    if (!lsp) {
        EXPECT_EQ(RSVP_CreateLspNode(&lsp, local), 0u);
        lsp->lspId = want.lspId;
        lsp->senderAddr = want.ingress;
        // A point-to-multipoint session decides before the flag: with both, the kind is P2MP and
        // not GMPLS.
        lsp->lspKind = want.cType == RSVP_SESSION_P2MP          ? RSVP_LSP_P2MP
                       : (want.flags & RSVP_SESSION_GMPLS) != 0 ? RSVP_LSP_GMPLS
                                                                : RSVP_LSP_P2P;
        EXPECT_EQ(RSVP_AddLspNodeToSession(session, lsp, local), 0u);
    }
    RSVP_PSB_S *psb = nullptr;
    EXPECT_EQ(RSVP_CreatePsb(&psb, local), 0u);
    // The key must be complete before the block is added to the node, since its place there
    // depends on it. Counting follows after that, when the block belongs to an LSP.
    psb->leafKey = LeafKey(want);
    psb->LsrRole = want.role;
    EXPECT_EQ(RSVP_AddPsbToLspNode(lsp, psb, local), 0u);
    RSVP_CountPsb(psb, local);
    RSVP_IncPsbCntOnIngress(psb, local);
    return psb;
}

void ModelTest::Connect(RSVP_PSB_S *psb, uint32_t inIfIndex, uint32_t outIfIndex)
{
    psb->InIfIndex = inIfIndex;
    psb->OutIfIndex = outIfIndex;
    // Needs a block from AddPsb, as the branches belong to its LSP. Blocks with equal keys share a
    // branch: two leaves going 1 to 2 and 1 to 3 have one incoming branch and two outgoing ones.
    const RSVP_IN_BRANCH_KEY_S inKey{inIfIndex, kPrevHop};
    RSVP_IN_BRANCH_S *inBranch = RSVP_GetInBranch(psb->lsp, &inKey, local);
    if (!inBranch) {
        RSVP_CreateInBranch(&inBranch, &inKey, local);
        RSVP_AddInBranchToLspNode(psb->lsp, inBranch, local);
    }
    RSVP_AddPsbToInBranch(inBranch, psb, local);
    const RSVP_OUT_BRANCH_KEY_S outKey{outIfIndex, kNextHop, 17};
    RSVP_OUT_BRANCH_S *outBranch = RSVP_GetOutBranch(psb->lsp, &outKey, local);
    if (!outBranch) {
        RSVP_CreateOutBranch(&outBranch, &outKey, local);
        RSVP_AddOutBranchToLspNode(psb->lsp, outBranch, local);
    }
    RSVP_AddPsbToOutBranch(outBranch, psb, local);
    // States are written directly, without a label or bandwidth request, so the block looks
    // reserved at once.
    inBranch->state = RSVP_BRANCH_CONNECTED;
    outBranch->state = RSVP_BRANCH_CONNECTED;
    psb->PsbReserveState = RSVP_PSB_RESERVED | RSVP_PSB_LABEL | RSVP_PSB_BANDWIDTH;
}

RSVP_NBR_S *ModelTest::Nbr(uint32_t nbrAddr, uint32_t ifIndex)
{
    RSVP_NBR_S *nbr = RSVP_GetNbr(&kOwnAddr, &nbrAddr, local); // on whatever interface it was first named
    if (!nbr) {
        EXPECT_EQ(RSVP_GetOrCreateNbr(&kOwnAddr, &nbrAddr, ifIndex, &nbr, local), 0u);
    }
    return nbr;
}

RSVP_PSB_NBR_NODE_S *ModelTest::LinkHops(RSVP_PSB_S *psb, uint32_t prevHop, uint32_t nextHop)
{
    psb->InIfAddr = kOwnAddr;
    psb->OutIfAddr = kOwnAddr;
    psb->PrevHopAddr = prevHop;
    psb->NextHopAddr = nextHop;
    // An ingress has no hop before it and an egress none behind it. For an egress the result is
    // therefore null, which the caller must expect.
    if (psb->LsrRole != RSVP_LSR_INGRESS) {
        EXPECT_EQ(RSVP_AddPsbInUpStreamNbr(psb, Nbr(prevHop, 1), local), 0u);
    }
    RSVP_PSB_NBR_NODE_S *node = nullptr;
    if (psb->LsrRole != RSVP_LSR_EGRESS)
        node = RSVP_AddPsbInDownStreamNbr(psb, Nbr(nextHop, 2), local);
    return node;
}

RSVP_PSB_S *ModelTest::FindPsb(const TestLsp &lsp)
{
    const RSVP_S2L_LEAF_KEY_S key = LeafKey(lsp);
    return RSVP_GetPsbByLeafKey(&key, local);
}

RSVP_CACHE_S ModelTest::CacheTemplate(const TestLsp &lsp, uint32_t type, uint16_t length)
{
    // The neighbour and the interfaces follow different rules. Received Path and sent Resv concern
    // kPrevHop, the other two kNextHop. Path types enter at 1 and leave at 2, Resv types the
    // reverse: a sent Resv has kPrevHop, in 2, out 1.
    bool isUp = type == RSVP_CACHE_PATH_RECV || type == RSVP_CACHE_RESV_SEND;
    RSVP_CACHE_S tmpl{};
    tmpl.sessionKey = SessionKey(lsp);
    tmpl.key.sender = {.cType = lsp.cType == RSVP_SESSION_P2P ? RSVP_SENDER_P2P : RSVP_SENDER_P2MP,
                       .sender = lsp.ingress,
                       .lspId = lsp.lspId,
                       .subGroupId = lsp.subGroup,
                       .subGroupOrigId = lsp.subGroup ? lsp.ingress : 0};
    tmpl.key.hop = {.cType = 1, .address = isUp ? kPrevHop : kNextHop};
    tmpl.resvSendKey = {{lsp.lspId, lsp.subGroup}};
    tmpl.nbrAddr = tmpl.key.hop.address;
    tmpl.localAddr = kOwnAddr;
    bool isResv = type == RSVP_CACHE_RESV_SEND || type == RSVP_CACHE_RESV_RECV; // it travels the other way
    tmpl.inIfIndex = isResv ? 2 : 1;
    tmpl.outIfIndex = isResv ? 1 : 2;
    tmpl.msgLength = length;
    return tmpl;
}

RSVP_CACHE_S *ModelTest::AddCache(const TestLsp &lsp, uint32_t type)
{
    const RSVP_CACHE_S tmpl = CacheTemplate(lsp, type);
    RSVP_CACHE_S *cache = nullptr;
    EXPECT_EQ(RSVP_GetOrCreateCache(&tmpl, type, &cache, local), 0u);
    // Only a received Resv gets its leaf here; for other types a test calls AddLeaf itself.
    if (cache && type == RSVP_CACHE_RESV_RECV)
        AddLeaf(cache, lsp.leaf);
    return cache;
}

RSVP_CACHE_LEAF_S *ModelTest::AddLeaf(RSVP_CACHE_S *cache, uint32_t leafDest)
{
    auto *leaf = RSVP_New<RSVP_CACHE_LEAF_S>(RSVP_MEM_SIGNAL, local);
    RSVP_InitLeaf(leaf, &cache->key.sender, leafDest, cache->key.hop.address, 0, local);
    // The tree is the session's, shared by its caches. A null result means that the leaf went in;
    // a second one with the same key would fail the test here.
    EXPECT_EQ(RSVP_TreeInsert(cache->session->leafTree, leaf), nullptr);
    if (cache->type == RSVP_CACHE_RESV_RECV) {
        RSVP_ListPushBack(cache->leafList, leaf);
        leaf->cache = cache;
    }
    return leaf;
}

// Begins anew after each deletion, which may take more than one record.
void ModelTest::TakeDown()
{
    // Looks up the first session anew in each round, because a deletion may take the LSP node and
    // the session with it and leave old pointers invalid. Path blocks go first, then caches, then
    // leaves that remain. The assertions leave the function when a record has nothing to delete,
    // as the loop would otherwise never end.
    while (RSVP_SESSIONENTRY_S *session = RSVP_TreeFirst(local->model.sessionTree)) {
        if (RSVP_LSP_NODE_S *lsp = RSVP_TreeFirst(session->lspTree)) {
            RSVP_PSB_S *psb = RSVP_TreeFirst(lsp->psbTree);
            ASSERT_TRUE(psb);
            RSVP_DeletePsb(&psb, local);
            continue;
        }
        RSVP_CACHE_S *cache = RSVP_TreeFirst(session->pathSendTree);
        cache = cache ? cache : RSVP_TreeFirst(session->pathRecvTree);
        cache = cache ? cache : RSVP_TreeFirst(session->resvSendTree);
        if (cache) {
            RSVP_RemoveLeafAndCache(&cache, local);
            continue;
        }
        RSVP_CACHE_LEAF_S *leaf = RSVP_TreeFirst(session->leafTree);
        ASSERT_TRUE(leaf) << "an empty session";
        RSVP_DeleteLeaf(session, &leaf, local);
    }
}
