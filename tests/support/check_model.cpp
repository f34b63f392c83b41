/*
 * Walks the model of an instance from its sessions and neighbours down, works out every link and
 * count it tests a second time, and turns disagreements into lines of text. The walk over sessions
 * and neighbours has two jobs: it tests the records against each other on the spot, and it adds up
 * what the counters ought to say. The interfaces and the instance are compared with those sums
 * afterwards, so the order of the steps matters. The second half adds up the bytes of the records
 * that the trees lead to, for comparison with what the allocator has given out.
 */
#include "tests/support/check_model.h"

#include <cstdarg>
#include <cstdio>
#include <map>

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/maintain/rsvp_cor_msg.h"
#include "include/rsvp_local.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_if_stat.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_session.h"
#include "tests/support/check_frr.h"

namespace
{
// Walks the collection instead of asking for its stored size, so the result can be held against
// that size.
template <class Collection> uint32_t Count(const Collection &collection)
{
    uint32_t count = 0;
    for ([[maybe_unused]] const auto &elem : collection)
        count++;
    return count;
}

// Compares addresses, not keys: another record with an equal key does not pass. The wanted pointer
// is not followed, so it may even point to a record that has been freed. The walk is linear.
template <class Collection, class Elem> bool Holds(const Collection &collection, const Elem *wanted)
{
    for (const auto &elem : collection)
        if (&elem == wanted)
            return true;
    return false;
}

// Good for one run, since the sums below start from zero and grow with each record visited. A
// second run on the same object would count everything twice.
class Checker
{
  public:
    explicit Checker(RSVP_LOCAL_DATA_S *instance) : local(instance) {}
    std::string Run();

  private:
    // Notes a broken rule of the record in hand.
    [[gnu::format(printf, 3, 4)]] void Rule(bool holds, const char *format, ...);
    void CheckSession(RSVP_SESSIONENTRY_S &session);
    template <class Tree> void CheckCaches(RSVP_SESSIONENTRY_S &session, const Tree &tree, uint8_t type);
    void CheckCacheInNbr(const RSVP_CACHE_S &cache);
    void CheckCacheLeaves(const RSVP_SESSIONENTRY_S &session);
    void CheckActions(const RSVP_SESSIONENTRY_S &session);
    void CheckLsp(RSVP_SESSIONENTRY_S &session, RSVP_LSP_NODE_S &lsp);
    void CheckBranches(const RSVP_LSP_NODE_S &lsp);
    void CheckPsb(const RSVP_LSP_NODE_S &lsp, RSVP_PSB_S &psb);
    void CheckNodes(RSVP_PSB_S &psb, bool isUp);
    void CheckXcsOfNode(const RSVP_PSB_S &psb, const RSVP_PSB_NBR_NODE_S &node, bool isUp);
    void CheckXcs(RSVP_PSB_S &psb);
    void CheckObjects(const RSVP_PSB_S &psb);
    void CheckNbr(RSVP_NBR_S &nbr);
    void CheckPriorities(const RSVP_NBR_S &nbr);
    void CheckInterfaces();
    void CheckCounters();
    void CheckWhiteList();

    RSVP_LOCAL_DATA_S *local;
    // Names the record in hand at the start of each line. A nested check appends to it and puts
    // the old text back before it returns, or the next record would carry the wrong name.
    std::string where;
    std::string faults;
    RSVP_LOCAL_MODEL_S counted = {}; // what the counters of the instance should be
    // Counterpart of the counters in local->lsp, fed from the blocks that are marked as counted
    // up.
    RSVP_LOCAL_LSP_S up = {};
    // Filled through operator[], so an interface that no block uses reads as all zero.
    std::map<uint32_t, RSVP_IFENTRY_STAT_INFO_S> links; // by interface
    // Sum of the queue lengths of the sessions.
    uint32_t queuedMsgs = 0;
    // Number of sessions whose workLink is linked. It has to equal the lengths of the unblocked
    // and the held list together.
    uint32_t unblocked = 0;
};

// The check goes on after a broken rule, so one run can report several. The arguments are
// evaluated by the caller even when the rule holds, so they must not follow a pointer that the
// condition itself is still testing. The format attribute counts the hidden object as the first
// argument, hence its 3 and 4.
void Checker::Rule(bool holds, const char *format, ...)
{
    if (holds)
        return;
    // A longer text is cut to 255 characters and still ends with a zero.
    char text[256];
    va_list args;
    va_start(args, format);
    std::vsnprintf(text, sizeof(text), format, args);
    va_end(args);
    faults += where + ": " + text + "\n";
}

// Tests the link from the cache's side; CheckNbr tests from the list's side that the entries
// belong there.
void Checker::CheckCacheInNbr(const RSVP_CACHE_S &cache)
{
    // A detached cache must hang in no list, and its neighbour is not looked up at all.
    if (cache.flags & RSVP_CACHE_FLAG_DETACH_FROM_NBR)
        return Rule(!cache.nbrNode.next, "detached cache is in a neighbour");
    RSVP_NBR_S *nbr = RSVP_GetNbr(&cache.localAddr, &cache.nbrAddr, local);
    if (!nbr)
        return Rule(false, "cache without its neighbour 0x%x", cache.nbrAddr);
    Rule(cache.nbrNode.next != nullptr, "cache is not in its neighbour"); // the neighbour's own check tells a wrong one
}

// The type has to be 1 to 4 in the order of the columns below, because it picks the counter. A
// P2MP session with type 3, for instance, lands in row 1, column 2, which is
// p2mpPathRcvCacheCount.
template <class Tree> void Checker::CheckCaches(RSVP_SESSIONENTRY_S &session, const Tree &tree, uint8_t type)
{
    RSVP_LOCAL_MODEL_S &own = counted;
    bool isP2mp = session.key.cType == RSVP_SESSION_P2MP;
    uint32_t *counters[2][4] = {
        {&own.PathSndCacheCount, &own.ResvSndCacheCount, &own.PathRcvCacheCount, &own.ResvRcvCacheCount},
        {&own.p2mpPathSndCacheCount, &own.p2mpResvSndCacheCount, &own.p2mpPathRcvCacheCount,
         &own.p2mpResvRcvCacheCount}};
    for (const RSVP_CACHE_S &cache : tree) {
        Rule(cache.session == &session, "cache of type %u names another session", type);
        Rule(cache.type == type, "cache of type %u in the tree of type %u", cache.type, type);
        Rule(RSVP_Compare_Sessions(&cache.sessionKey, &session.key) == 0, "cache with another session key");
        CheckCacheInNbr(cache);
        // Tests both directions: the leaf points back to this cache, and the session's tree holds
        // that very leaf.
        for (const RSVP_CACHE_LEAF_S &leaf : cache.leafList)
            Rule(leaf.cache == &cache && Holds(session.leafTree, &leaf), "leaf of a cache is not in the session");
        // Indexes by the type of the tree, not by that of the cache, so a cache with a wrong type
        // is reported above and cannot lead outside the table.
        ++*counters[isP2mp][type - 1];
    }
}

// A leaf may stand in the session without a cache, but then it must be out of the cache's list
// too.
void Checker::CheckCacheLeaves(const RSVP_SESSIONENTRY_S &session)
{
    for (const RSVP_CACHE_LEAF_S &leaf : session.leafTree) {
        bool isLinked = leaf.leafNode.next != nullptr;
        Rule(isLinked == (leaf.cache != nullptr), "leaf 0x%x is half linked", leaf.key.leafDest);
        // Only the tree of received Resv caches is searched, so a leaf that names a cache of
        // another kind is reported as well.
        if (leaf.cache)
            Rule(Holds(session.resvRecvTree, leaf.cache), "leaf 0x%x names a cache that is gone", leaf.key.leafDest);
    }
}

// An action may have no block. If it has one, a fresh lookup by the action's key must give the
// same address, which exposes a block that was freed or replaced.
void Checker::CheckActions(const RSVP_SESSIONENTRY_S &session)
{
    for (const RSVP_TC_ACTION_S &action : session.actionTree) {
        Rule(action.session == &session, "action %u names another session", action.type);
        Rule(!action.psb || action.psb == RSVP_GetPsbByLeafKey(&action.key, local),
             "action %u names a block that is gone", action.type);
    }
}

void Checker::CheckSession(RSVP_SESSIONENTRY_S &session)
{
    char name[64];
    std::snprintf(name, sizeof(name), "session %u %u to 0x%x", session.key.cType, session.key.tunnelId,
                  session.key.destination);
    where = name;
    // A session is counted as P2MP or as not P2MP, and one with the GMPLS flag is counted in
    // GmplsSessionCount on top of that.
    ++(session.key.cType == RSVP_SESSION_P2MP ? counted.p2mpSessionCount : counted.SessionCount);
    if (session.key.flags & RSVP_SESSION_GMPLS)
        counted.GmplsSessionCount++;

    // References are held for the length of an operation, and none is under way here, so any
    // number but zero was left behind.
    Rule(session.refCount == 0, "%u references are held", session.refCount);
    Rule(!RSVP_IsEmptySessionEntry(&session, local), "empty, yet there");
    Rule(session.lspCount == Count(session.lspTree), "lspCount %u", session.lspCount);
    // Both words are expected to be zero for as long as the session lives; another value means
    // that something wrote over them.
    Rule(session.guard[0] == 0 && session.guard[1] == 0, "guard words were written");
    Rule(RSVP_ListSize(session.msgQueue) == Count(session.msgQueue), "length of the queue");
    for (const RSVP_SESSION_QUEUE_NODE_S &node : session.msgQueue)
        Rule(node.msg != nullptr, "queued node without a message");
    // Adds the stored length, which was compared with a walk just above.
    queuedMsgs += RSVP_ListSize(session.msgQueue);
    // A set link means that the session is in a list. Which of the two lists it is stays open, so
    // CheckCounters compares the sum of both.
    unblocked += session.workLink.next != nullptr;

    CheckActions(session);
    CheckCaches(session, session.pathSendTree, RSVP_CACHE_PATH_SEND);
    CheckCaches(session, session.resvSendTree, RSVP_CACHE_RESV_SEND);
    CheckCaches(session, session.pathRecvTree, RSVP_CACHE_PATH_RECV);
    CheckCaches(session, session.resvRecvTree, RSVP_CACHE_RESV_RECV);
    CheckCacheLeaves(session);
    for (RSVP_LSP_NODE_S &lsp : session.lspTree)
        CheckLsp(session, lsp);
}

// Tests the node and its blocks. The name is extended for the time of the call and restored at the
// end.
void Checker::CheckLsp(RSVP_SESSIONENTRY_S &session, RSVP_LSP_NODE_S &lsp)
{
    std::string outer = where;
    where += " LSP " + std::to_string(lsp.lspId);
    Rule(lsp.session == &session, "names another session");
    Rule(lsp.refCount == 0, "%u references are held", lsp.refCount);
    Rule(lsp.psbCount == Count(lsp.psbTree), "psbCount %u", lsp.psbCount);
    // A node has to go together with its last block.
    Rule(lsp.psbCount != 0, "without a block, yet there");
    CheckBranches(lsp);
    uint32_t upPsbs = 0;
    for (RSVP_PSB_S &psb : lsp.psbTree) {
        CheckPsb(lsp, psb);
        // Counts marks, not states: upPsbCount must follow the blocks that were entered in the
        // counters as up.
        upPsbs += (psb.countMarks & RSVP_COUNTED_UP) != 0;
    }
    Rule(lsp.upPsbCount == upPsbs, "upPsbCount %u", lsp.upPsbCount);
    where = outer;
}

// Goes from the groups to their blocks; CheckPsb goes back from a block to its groups. Only both
// together prove a link.
void Checker::CheckBranches(const RSVP_LSP_NODE_S &lsp)
{
    // A missing session has been reported by CheckLsp already, so here it just counts as not P2MP.
    bool isP2mp = lsp.session && lsp.session->key.cType == RSVP_SESSION_P2MP;
    for (const RSVP_IN_BRANCH_S &branch : lsp.inBranchTree) {
        Rule(branch.lsp == &lsp, "in-branch %u names another node", branch.key.ifIndex);
        Rule(RSVP_ListSize(branch.psbList) != 0, "in-branch %u is empty, yet there", branch.key.ifIndex);
        for (const RSVP_PSB_S &psb : branch.psbList)
            Rule(psb.inBranch == &branch && psb.lsp == &lsp, "in-branch %u lists a stranger", branch.key.ifIndex);
        // Adds one for a P2MP session and zero otherwise: the branches of other sessions are
        // tested but not counted.
        counted.inBranchCount += isP2mp;
    }
    for (const RSVP_OUT_BRANCH_S &branch : lsp.outBranchTree) {
        Rule(branch.lsp == &lsp, "out-branch %u names another node", branch.key.ifIndex);
        Rule(RSVP_ListSize(branch.psbList) != 0, "out-branch %u is empty, yet there", branch.key.ifIndex);
        for (const RSVP_PSB_S &psb : branch.psbList)
            Rule(psb.outBranch == &branch && psb.lsp == &lsp, "out-branch %u lists a stranger", branch.key.ifIndex);
        counted.outBranchCount += isP2mp;
    }
    // A leaf entry collects the blocks with its destination, so besides the pointer the address in
    // the block's key is compared.
    for (const RSVP_LEAF_S &leaf : lsp.leafTree) {
        Rule(RSVP_ListSize(leaf.psbList) != 0, "leaf 0x%x is empty, yet there", leaf.leafDest);
        for (const RSVP_PSB_S &psb : leaf.psbList)
            Rule(psb.leaf == &leaf && psb.leafKey.subLsp.leafDest == leaf.leafDest, "leaf 0x%x lists a stranger",
                 leaf.leafDest);
    }
    for (const RSVP_IN_SUBGROUP_S &group : lsp.inSubGroupTree) {
        Rule(group.lsp == &lsp, "in-sub-group %u names another node", group.key.subGroupId);
        // Unlike a branch, an in-sub-group may be without blocks as long as something still holds
        // a reference to it.
        Rule(group.refCount != 0 || !RSVP_TreeIsEmpty(group.psbTree), "in-sub-group %u is empty, yet there",
             group.key.subGroupId);
        for (const RSVP_PSB_S &psb : group.psbTree)
            Rule(psb.inSubGroup == &group, "in-sub-group %u lists a stranger", group.key.subGroupId);
    }
    // An out-sub-group belongs to a single block, so a pair of pointers takes the place of a list.
    // The order of the conditions keeps a null block from being followed.
    for (const RSVP_OUT_SUBGROUP_S &group : lsp.outSubGroupTree)
        Rule(group.lsp == &lsp && group.psb && group.psb->outSubGroup == &group, "out-sub-group %u has no block",
             group.key.subGroupId);
}

// Tests a block against the groups it names, then its objects, neighbour nodes and cross-connects,
// and enters it in the sums.
void Checker::CheckPsb(const RSVP_LSP_NODE_S &lsp, RSVP_PSB_S &psb)
{
    std::string outer = where;
    char leaf[32];
    std::snprintf(leaf, sizeof(leaf), " leaf 0x%x", psb.leafKey.subLsp.leafDest);
    where += leaf;
    const RSVP_SESSION_KEY_S &session = lsp.session->key;
    const RSVP_S2L_LEAF_KEY_S &key = psb.leafKey;
    Rule(psb.lsp == &lsp, "names another node");
    // The key of a block repeats the session's fields and the LSP's number. Lookups by key depend
    // on it, so a key that differs in one field would lead to another block or to none.
    Rule(key.cType == session.cType && key.tunnelId == session.tunnelId && key.destination == session.destination &&
             key.tunnelExtId == session.tunnelExtId && key.lspId == lsp.lspId,
         "its key is that of another LSP");

    // Here and in the next three rules, the pointer to the group and the link in its list or tree
    // must be set together or clear together. One without the other is what an unlinking that
    // stopped halfway leaves.
    Rule((psb.inBranch != nullptr) == (psb.inBranchNode.next != nullptr), "half linked to its in-branch");
    Rule((psb.outBranch != nullptr) == (psb.outBranchNode.next != nullptr), "half linked to its out-branch");
    Rule((psb.leaf != nullptr) == (psb.leafNode.next != nullptr), "half linked to its leaf entry");
    Rule((psb.inSubGroup != nullptr) == AVL3_IsLinked(&psb.subGroupNode), "half linked to its in-sub-group");
    // A null pointer passes here and in the next four rules; a pointer that is set must be found
    // in the node's own tree.
    Rule(!psb.inBranch || Holds(lsp.inBranchTree, psb.inBranch), "its in-branch is gone");
    Rule(!psb.outBranch || Holds(lsp.outBranchTree, psb.outBranch), "its out-branch is gone");
    Rule(!psb.leaf || Holds(lsp.leafTree, psb.leaf), "its leaf entry is gone");
    Rule(!psb.inSubGroup || Holds(lsp.inSubGroupTree, psb.inSubGroup), "its in-sub-group is gone");
    Rule(!psb.outSubGroup || Holds(lsp.outSubGroupTree, psb.outSubGroup), "its out-sub-group is gone");

    CheckObjects(psb);
    CheckNodes(psb, true);
    CheckNodes(psb, false);
    CheckXcs(psb);
    Rule(!psb.frrInfo || psb.frrInfo->psb == &psb, "fast-reroute record of another block");

    counted.totalPsbCount++;
    // One of the two is raised for each block, so they always add up to totalPsbCount.
    ++(key.cType == RSVP_SESSION_P2MP ? counted.p2mpPsbCount : counted.PsbCount);
    counted.GmplsPsbCount += lsp.lspKind == RSVP_LSP_GMPLS;
    counted.ingressPsbCount += psb.LsrRole == RSVP_LSR_INGRESS;
    // A marked block raises three sums: the total, the one of its kind, and the one of its
    // incoming interface. Coming in on interface 7, it adds one to links[7].upLspCount.
    if (psb.countMarks & RSVP_COUNTED_UP) {
        Rule(psb.inBranch, "counted as up without an in-branch");
        up.TotalLspNum++;
        ++(key.cType == RSVP_SESSION_P2MP ? up.upP2mpSubLspCount : up.upP2pLspCount);
        links[psb.InIfIndex].upLspCount++;
    }
    where = outer;
}

// The mark in the object mask must say the same as the list: set when the list has entries, clear
// when it is empty. The stored lengths are compared with a walk.
void Checker::CheckObjects(const RSVP_PSB_S &psb)
{
    Rule(RSVP_HasObject(psb.pathObjects, RSVP_HAS_UNKNOWN) == (RSVP_SListSize(psb.pathUnknownList) != 0),
         "mark of the Path's unknown objects");
    Rule(RSVP_HasObject(psb.resvObjects, RSVP_HAS_UNKNOWN) == (RSVP_SListSize(psb.resvUnknownList) != 0),
         "mark of the Resv's unknown objects");
    Rule(RSVP_SListSize(psb.pathUnknownList) == Count(psb.pathUnknownList), "length of the Path's unknown objects");
    Rule(RSVP_SListSize(psb.resvUnknownList) == Count(psb.resvUnknownList), "length of the Resv's unknown objects");
}

// Each node hangs in two trees, one of the block and one of the neighbour. This goes from the
// block to the neighbour, CheckNbr the other way.
void Checker::CheckNodes(RSVP_PSB_S &psb, bool isUp)
{
    const char *side = isUp ? "upstream" : "downstream";
    for (const RSVP_PSB_NBR_NODE_S &node : isUp ? psb.upNbrTree : psb.stDownStreamNbrTree) {
        uint32_t addr = node.nbrKey.nbrAddr;
        // Asks for the bit of this side; other role bits may be set as well.
        Rule(node.FrrRole & (isUp ? RSVP_ROLE_UPSTREAM : RSVP_ROLE_DOWNSTREAM), "%s node 0x%x has another side", side,
             addr);
        Rule(RSVP_CompareS2LLeafKey(&node.psbKey, &psb.leafKey) == 0, "%s node 0x%x of another block", side, addr);
        Rule(isUp ? !node.downDetour : !node.upDetour, "%s node 0x%x with detour data of the other side", side, addr);
        // The neighbour is found by the pair of local and remote address, and its tree is searched
        // by the block's serial. The result must be this very node, not one like it.
        const RSVP_NBR_S *nbr = RSVP_GetNbr(&node.nbrKey.localAddr, &node.nbrKey.nbrAddr, local);
        Rule(nbr && RSVP_TreeFind(isUp ? nbr->upPsbTree : nbr->downPsbTree, psb.serial) == &node,
             "%s node 0x%x is not in its neighbour", side, addr);

        // Counts the node for its own interface, which need not be the one the block comes in on.
        ++(isUp ? links[node.IfIndex].upPsbLinks : links[node.IfIndex].downPsbLinks);
        CheckXcsOfNode(psb, node, isUp);
    }
}

// Tests the index and the mark in the node against real membership in the detour and the main
// cross-connect.
void Checker::CheckXcsOfNode(const RSVP_PSB_S &psb, const RSVP_PSB_NBR_NODE_S &node, bool isUp)
{
    const char *side = isUp ? "upstream" : "downstream";
    const uint32_t addr = node.nbrKey.nbrAddr;
    // Exempts some upstream nodes with index 0 from the next rule: those whose ResvState is not 1,
    // and those with the main mark. With index 0, ResvState 1 and no main mark, a node must be
    // outside any detour cross-connect. A downstream node is not exempt.
    const bool isUnrouted = isUp && node.DetourXCIndex == 0 && (node.ResvState != 1 || node.IsMainXCIndex);
    Rule(isUnrouted || RSVP_IsInDetourXc(&node) == (node.DetourXCIndex != 0), "%s node 0x%x: detour index", side, addr);
    if (node.DetourXCIndex != 0) {
        // An upstream node is listed in the cross-connect's tree, while a downstream node is named
        // by key, either as the current one or as the one to be deleted.
        const RSVP_DETOUR_XC_S *xc = RSVP_DetourXcOf(&psb, &node);
        Rule(xc && (isUp ? Holds(xc->upstreamTree, &node)
                         : RSVP_IsNodeOf(&node, xc->downKey) || RSVP_IsNodeOf(&node, xc->toBeDelKey)),
             "%s node 0x%x is not in its cross-connect", side, addr);
    }
    Rule(RSVP_IsInMainXc(&node) == (node.IsMainXCIndex != 0), "%s node 0x%x: main mark", side, addr);
    // Upstream, the main cross-connect lists its nodes. Downstream it has one, the block's own
    // detour node, so the addresses must be equal.
    if (node.IsMainXCIndex)
        Rule(psb.mainXc && (isUp ? Holds(psb.mainXc->MainFrrUpStreamNbr, &node) : RSVP_OwnDetourNode(&psb) == &node),
             "%s node 0x%x is not in the main cross-connect", side, addr);
}

// The reverse of CheckXcsOfNode: from the cross-connects to the nodes they name.
void Checker::CheckXcs(RSVP_PSB_S &psb)
{
    for (const RSVP_DETOUR_XC_S &xc : psb.detourXcTree) {
        Rule(xc.DetourRefCount == 0, "cross-connect %u is held", xc.XcIndex);
        for (const RSVP_PSB_NBR_NODE_S &node : xc.upstreamTree)
            Rule(node.DetourXCIndex == xc.XcIndex && Holds(psb.upNbrTree, &node), "cross-connect %u lists a stranger",
                 xc.XcIndex);
        // An address of zero means that the key is not in use. Otherwise the downstream node must
        // still exist, the one that is to be deleted included.
        for (const RSVP_NBR_KEY_S *key : {&xc.downKey, &xc.toBeDelKey})
            if (key->nbrAddr != 0)
                Rule(RSVP_TreeFind(psb.stDownStreamNbrTree, *key) != nullptr, "cross-connect %u: 0x%x is gone",
                     xc.XcIndex, key->nbrAddr);
    }
    if (!psb.mainXc)
        return;
    // With no downstream address there is no own detour to look for.
    Rule(psb.mainXc->downKey.nbrAddr == 0 || RSVP_IsInMainXc(RSVP_OwnDetourNode(&psb)), "the own detour is gone");
    for (const RSVP_PSB_NBR_NODE_S &node : psb.mainXc->MainFrrUpStreamNbr)
        Rule(node.IsMainXCIndex && Holds(psb.upNbrTree, &node), "main cross-connect lists a stranger");
}

// The tree sorts the neighbour's downstream blocks by service priority. An entry is right when its
// block still exists, has this priority now, and is in the downstream tree of this same neighbour.
// A block that changed its priority without being moved shows up here.
void Checker::CheckPriorities(const RSVP_NBR_S &nbr)
{
    for (const RSVP_SRV_PRI_NODE_S &priority : nbr.srvPriTree) {
        Rule(!RSVP_TreeIsEmpty(priority.psbTree), "service priority %u is empty, yet there", priority.srvPri);
        for (const RSVP_SRV_PRI_PSB_NODE_S &node : priority.psbTree) {
            const RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&node.leafKey, local);
            Rule(psb && psb->servicePriority == priority.srvPri && RSVP_TreeFind(nbr.downPsbTree, psb->serial),
                 "service priority %u has a stranger", priority.srvPri);
        }
    }
}

// Needs the sums that the walk over the sessions leaves in links.
void Checker::CheckInterfaces()
{
    where = "interfaces";
    for (const RSVP_IFENTRY_S &ifEntry : local->interface.ifTree) {
        // An interface without a statistics record is read as all zero, so it passes as long as no
        // block has been counted for it.
        const RSVP_IFENTRY_STAT_INFO_S is = ifEntry.statInfo ? *ifEntry.statInfo : RSVP_IFENTRY_STAT_INFO_S{};
        const RSVP_IFENTRY_STAT_INFO_S &should = links[ifEntry.IfIndex];
        Rule(is.upPsbLinks == should.upPsbLinks && is.downPsbLinks == should.downPsbLinks &&
                 is.upLspCount == should.upLspCount,
             "%u has %u and %u links, %u LSPs up; counted %u, %u, %u", ifEntry.IfIndex, is.upPsbLinks, is.downPsbLinks,
             is.upLspCount, should.upPsbLinks, should.downPsbLinks, should.upLspCount);
    }
}

// Tests a neighbour's trees and cache lists against the blocks and caches they hold.
void Checker::CheckNbr(RSVP_NBR_S &nbr)
{
    char name[32];
    std::snprintf(name, sizeof(name), "neighbour 0x%x", nbr.key.nbrAddr);
    where = name;
    counted.NbrCount++;
    CheckPriorities(nbr);
    Rule(nbr.upPsbNum == Count(nbr.upPsbTree), "upPsbNum %u", nbr.upPsbNum);
    Rule(nbr.downPsbNum == Count(nbr.downPsbTree), "downPsbNum %u", nbr.downPsbNum);
    for (bool isUp : {true, false}) {
        for (const RSVP_PSB_NBR_NODE_S &node : isUp ? nbr.upPsbTree : nbr.downPsbTree) {
            // From the node's key to the block and from the neighbour's key back to the node: the
            // round trip must end at the same address.
            const RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&node.psbKey, local);
            Rule(psb && RSVP_TreeFind(isUp ? psb->upNbrTree : psb->stDownStreamNbrTree, nbr.key) == &node,
                 "node of a block that is gone");
        }
    }
    // The lists are numbered from 0, the types in the caches from 1, hence the added one below.
    for (uint32_t type = 0; type < RSVP_CACHE_TYPES; type++) {
        uint32_t p2mp = 0;
        uint32_t all = 0;
        for (const RSVP_CACHE_S &cache : nbr.cacheLists[type]) {
            Rule(cache.nbrAddr == nbr.key.nbrAddr && cache.localAddr == nbr.key.localAddr && cache.type == type + 1,
                 "cache of another neighbour or type");
            p2mp += cache.sessionKey.cType == RSVP_SESSION_P2MP;
            all++;
        }
        // Row 0 holds the caches that are not P2MP, row 1 those that are. A list of five with two
        // P2MP ones needs 3 and 2.
        Rule(nbr.cacheNum[0][type] == all - p2mp && nbr.cacheNum[1][type] == p2mp, "count of caches of type %u",
             type + 1);
    }
}

// Has to come after the sessions and neighbours, which supply the second value of each pair. A
// counter that is added to the model needs a line here and a place in the walk that raises it.
void Checker::CheckCounters()
{
    where = "instance";
    const RSVP_LOCAL_MODEL_S &is = local->model;
    // The map sorts by the addresses of the names, not by their letters, so the order of the
    // reported lines may differ from that of the table.
    const std::map<const char *, std::pair<uint32_t, uint32_t>> counters = {
        {"SessionCount", {is.SessionCount, counted.SessionCount}},
        {"p2mpSessionCount", {is.p2mpSessionCount, counted.p2mpSessionCount}},
        {"GmplsSessionCount", {is.GmplsSessionCount, counted.GmplsSessionCount}},
        {"totalPsbCount", {is.totalPsbCount, counted.totalPsbCount}},
        {"PsbCount", {is.PsbCount, counted.PsbCount}},
        {"p2mpPsbCount", {is.p2mpPsbCount, counted.p2mpPsbCount}},
        {"GmplsPsbCount", {is.GmplsPsbCount, counted.GmplsPsbCount}},
        {"ingressPsbCount", {is.ingressPsbCount, counted.ingressPsbCount}},
        {"inBranchCount", {is.inBranchCount, counted.inBranchCount}},
        {"outBranchCount", {is.outBranchCount, counted.outBranchCount}},
        {"NbrCount", {is.NbrCount, counted.NbrCount}},
        {"PathSndCacheCount", {is.PathSndCacheCount, counted.PathSndCacheCount}},
        {"ResvSndCacheCount", {is.ResvSndCacheCount, counted.ResvSndCacheCount}},
        {"PathRcvCacheCount", {is.PathRcvCacheCount, counted.PathRcvCacheCount}},
        {"ResvRcvCacheCount", {is.ResvRcvCacheCount, counted.ResvRcvCacheCount}},
        {"p2mpPathSndCacheCount", {is.p2mpPathSndCacheCount, counted.p2mpPathSndCacheCount}},
        {"p2mpResvSndCacheCount", {is.p2mpResvSndCacheCount, counted.p2mpResvSndCacheCount}},
        {"p2mpPathRcvCacheCount", {is.p2mpPathRcvCacheCount, counted.p2mpPathRcvCacheCount}},
        {"p2mpResvRcvCacheCount", {is.p2mpResvRcvCacheCount, counted.p2mpResvRcvCacheCount}},
        {"TotalLspNum", {local->lsp.TotalLspNum, up.TotalLspNum}},
        {"upP2pLspCount", {local->lsp.upP2pLspCount, up.upP2pLspCount}},
        {"upP2mpSubLspCount", {local->lsp.upP2mpSubLspCount, up.upP2mpSubLspCount}},
        {"queuedMsgCount", {local->lsp.queuedMsgCount, queuedMsgs}},
        {"unblockedList", {RSVP_ListSize(local->lsp.unblockedList) + RSVP_ListSize(local->lsp.lscHeldList), unblocked}},
    };
    for (const auto &[name, values] : counters)
        Rule(values.first == values.second, "%s is %u, counted %u", name, values.first, values.second);
    // The index is a second way to the same sessions. Only the sizes are compared, not the
    // entries.
    Rule(RSVP_IndexSize(is.sessionIndex) == Count(is.sessionTree), "sessions and their index");
    // The last record found is remembered to shorten the next lookup, so it must be forgotten when
    // the record goes. Null is fine.
    Rule(!is.lastSession || Holds(is.sessionTree, is.lastSession), "the last session found is gone");
    Rule(!is.lastNbr || Holds(is.nbrTree, is.lastNbr), "the last neighbour found is gone");
}

void Checker::CheckWhiteList()
{
    where = "white list";
    for (const RSVP_PATH_SRC_WL_CB_S &source : local->model.pathWlTree) {
        // A source has to disappear with its last session.
        Rule(RSVP_IndexSize(source.sessions) != 0, "source 0x%x is empty, yet there", source.srcAddr);
        // The session's extended tunnel ID is the source address under which it is filed.
        for (const RSVP_PATH_WL_SESSION_S &session : source.sessions)
            Rule(session.sessionKey.tunnelExtId == source.srcAddr, "source 0x%x has a stranger's session",
                 source.srcAddr);
    }
}

// Interfaces and counters come after the two walks because they use the sums. The white list uses
// none of them, so its place is free.
std::string Checker::Run()
{
    for (RSVP_SESSIONENTRY_S &session : local->model.sessionTree)
        CheckSession(session);
    for (RSVP_NBR_S &nbr : local->model.nbrTree)
        CheckNbr(nbr);
    CheckInterfaces();
    CheckWhiteList();
    CheckCounters();
    return faults;
}

// The entries follow the head in one allocation. A route that is absent costs nothing.
template <class Route> uint64_t RouteBytes(const Route *route)
{
    return route ? sizeof(Route) + route->count * sizeof(route->entries[0]) : 0;
}

// An SRLG entry has its numbers in a block of their own, four bytes each: five of them add 20
// bytes. The loop's condition also covers a null route.
uint64_t RroBytes(const RSVP_RRO_INFO_S *rro)
{
    uint64_t bytes = RouteBytes(rro);
    for (uint32_t i = 0; rro && i < rro->count; i++)
        if (rro->entries[i].type == RSVP_SUBOBJ_SRLG)
            bytes += rro->entries[i].srlgCount * sizeof(uint32_t);
    return bytes;
}

uint64_t UnknownBytes(const RSVP_SLIST_S<RSVP_UNKNOWN_OBJ_S> &list)
{
    uint64_t bytes = 0;
    // The length includes the four bytes of the object's header, which are not part of the body:
    // an object of length 12 has a body of 8 bytes. Without a body only the record counts.
    for (const RSVP_UNKNOWN_OBJ_S &object : list)
        bytes += sizeof(object) + (object.body ? object.length - 4u : 0u);
    return bytes;
}

uint64_t PsbBytes(const RSVP_PSB_S &psb)
{
    uint64_t bytes = sizeof(psb) + RouteBytes(psb.ero) + RouteBytes(psb.recvEro) + RouteBytes(psb.reEvalEro) +
                     RouteBytes(psb.xro) + RroBytes(psb.pathRro) + RroBytes(psb.resvRro) +
                     UnknownBytes(psb.pathUnknownList) + UnknownBytes(psb.resvUnknownList);
    // The name takes up whole words of four bytes: 5 characters need 8 bytes, 8 need 8, and none
    // needs 0.
    if (psb.sessionAttr)
        bytes += sizeof(*psb.sessionAttr) + (psb.sessionAttr->nameLength + size_t{3}) / 4 * 4;
    if (psb.resvLspAttr)
        bytes += sizeof(*psb.resvLspAttr) + (psb.resvLspAttr->body ? psb.resvLspAttr->length - 4u : 0u);
    return bytes;
}

uint64_t LspBytes(const RSVP_LSP_NODE_S &lsp)
{
    uint64_t bytes =
        sizeof(lsp) + Count(lsp.inBranchTree) * sizeof(RSVP_IN_BRANCH_S) +
        Count(lsp.outBranchTree) * sizeof(RSVP_OUT_BRANCH_S) + Count(lsp.inSubGroupTree) * sizeof(RSVP_IN_SUBGROUP_S) +
        Count(lsp.outSubGroupTree) * sizeof(RSVP_OUT_SUBGROUP_S) + Count(lsp.leafTree) * sizeof(RSVP_LEAF_S);
    // These records are optional and belong to the node, so they are counted once here and not
    // with each block.
    bytes += (lsp.adspec ? sizeof(*lsp.adspec) : 0) + (lsp.gmpls ? sizeof(*lsp.gmpls) : 0) +
             (lsp.bwExt ? sizeof(*lsp.bwExt) : 0) + (lsp.protection ? sizeof(*lsp.protection) : 0);
    for (const RSVP_PSB_S &psb : lsp.psbTree)
        bytes += PsbBytes(psb);
    return bytes;
}

uint64_t CacheBytes(const auto &tree)
{
    uint64_t bytes = 0;
    // A cache is one allocation: the record, the room between packet and body, and the message.
    // With the body 20 bytes into the packet, that room adds 20.
    for (const RSVP_CACHE_S &cache : tree)
        bytes += static_cast<uint64_t>(cache.body - cache.packet) + sizeof(cache) + cache.msgLength;
    return bytes;
}
} // namespace

// A new Checker for each call lets the sums start at zero. The result is empty only if both parts
// found nothing.
std::string CheckModel(RSVP_LOCAL_DATA_S *local)
{
    return Checker(local).Run() + CheckFacilityBackup(local);
}

// Each segment is twice the size of the one before it. With segments 0, 1 and 2 present, the sum
// is 1 + 2 + 4 = 7 times the size of the first; a missing segment adds nothing.
static uint64_t IndexBytes(const INDEX &index)
{
    uint64_t bytes = 0;
    for (size_t i = 0; i < std::size(index.segments); i++)
        bytes += index.segments[i] ? sizeof(index.first) << i : 0;
    return bytes;
}

// Each allocation must be counted once and with the size it was asked for, or the comparison with
// the allocator shows a loss that is none. A new kind of record in this area has to be added here.
uint64_t ReachableSignalBytes(RSVP_LOCAL_DATA_S *local)
{
    uint64_t bytes = Count(local->model.nbrTree) * sizeof(RSVP_NBR_S) +
                     Count(local->bfd.nbrIndexTree) * sizeof(RSVP_BFD_NBR_INDEX_S) +
                     Count(local->interface.ifTree) * sizeof(RSVP_IFENTRY_S) +
                     (Count(local->interface.addrTree) + Count(local->interface.teLinkTree)) * sizeof(RSVP_ADDR_S);
    bytes += IndexBytes(local->model.sessionIndex.head);
    for (const RSVP_SESSIONENTRY_S &session : local->model.sessionTree) {
        // The leaves are taken from the session's tree, which also holds those without a cache.
        // Counting them again through the caches would count the linked ones twice.
        bytes += sizeof(session) + Count(session.leafTree) * sizeof(RSVP_CACHE_LEAF_S) +
                 CacheBytes(session.pathSendTree) + CacheBytes(session.resvSendTree) +
                 CacheBytes(session.pathRecvTree) + CacheBytes(session.resvRecvTree);
        for (const RSVP_LSP_NODE_S &lsp : session.lspTree)
            bytes += LspBytes(lsp);
    }
    // The neighbours themselves are in the first sum; this adds what hangs below them.
    for (const RSVP_NBR_S &nbr : local->model.nbrTree)
        for (const RSVP_SRV_PRI_NODE_S &priority : nbr.srvPriTree)
            bytes += sizeof(priority) + Count(priority.psbTree) * sizeof(RSVP_SRV_PRI_PSB_NODE_S);
    for (const RSVP_IFENTRY_S &ifEntry : local->interface.ifTree)
        bytes += ifEntry.statInfo ? sizeof(*ifEntry.statInfo) : 0;
    for (const RSVP_PATH_SRC_WL_CB_S &source : local->model.pathWlTree)
        bytes +=
            sizeof(source) + IndexBytes(source.sessions.head) + Count(source.sessions) * sizeof(RSVP_PATH_WL_SESSION_S);
    for (const RSVP_MSG_SESSION_S &session : local->maintain.msgSessionTree)
        bytes += sizeof(session) + (RSVP_ListSize(session.records[RSVP_MSG_RECORD_ACTIVE]) +
                                    RSVP_ListSize(session.records[RSVP_MSG_RECORD_PASSIVE])) *
                                       sizeof(RSVP_MSG_RECORD_NODE_S);
    return bytes;
}
