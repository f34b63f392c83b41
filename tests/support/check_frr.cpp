#include "tests/support/check_frr.h"

#include <map>
#include <set>

#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/bypass/rsvp_bas_frr.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "include/rsvp_type_route.h"
#include "include/rsvp_type_session.h"

namespace
{
class FrrChecker
{
  public:
    explicit FrrChecker(RSVP_LOCAL_DATA_S *instance) : local(instance) {}
    std::string Run();

  private:
    void Rule(bool holds, const char *broken);
    void CheckPsb(const RSVP_PSB_S &psb);
    void CheckBinding(const RSVP_PSB_S &psb);
    void CheckSlot(const RSVP_PSB_S &psb, const RSVP_BYPASS_INFO_S &slot);
    void Own(uint32_t bindingId, const void *owner);
    void CheckProtIf(const RSVP_PROT_IF_INFO_S &protIf);
    void CheckNode(const RSVP_BYPASS_TUNNEL_S &bypass, const RSVP_BYPASS_PROT_IF_INFO_S &node);

    RSVP_LOCAL_DATA_S *local;
    std::string where;
    std::string faults;
    std::map<uint32_t, const void *> owners; // of the binding identifiers: a slot, an update record or an out-branch
    // What the PSBs say they are linked into. Each is struck out where it is found.
    std::set<const RSVP_FRR_INFO_S *> onInterface;
    std::set<const RSVP_FRR_INFO_S *> bound;
    std::set<const RSVP_BYPASS_INFO_S *> waiting;
    bool hasHandMadeBinding = false; // tests of other features make those, outside all trees
};

void FrrChecker::Rule(bool holds, const char *broken)
{
    if (!holds)
        faults += where + ": " + broken + "\n";
}

void FrrChecker::Own(uint32_t bindingId, const void *owner)
{
    if (bindingId != 0)
        Rule(owners.emplace(bindingId, owner).first->second == owner, "its binding id has another owner");
}

void FrrChecker::CheckSlot(const RSVP_PSB_S &psb, const RSVP_BYPASS_INFO_S &slot)
{
    Own(slot.bindingId, &slot);
    Rule((slot.slotNode.next != nullptr) == (slot.waitsAt != nullptr), "a slot does not know the list that it is in");
    if (!slot.waitsAt)
        return;
    waiting.insert(&slot);
    Rule(slot.bindingId != 0, "a slot waits without a binding id");
    Rule(RSVP_CompareS2LLeafKey(&slot.leafKey, &psb.leafKey) == 0, "a slot waits under another key");
}

void FrrChecker::CheckBinding(const RSVP_PSB_S &psb)
{
    const RSVP_FRR_INFO_S &frr = *psb.frrInfo;
    Rule(frr.psb == &psb, "its fast-reroute record has another PSB");
    Rule(RSVP_CompareS2LLeafKey(&frr.leafKey, &psb.leafKey) == 0, "its fast-reroute record has another key");
    Rule(RSVP_IsBound(&psb) == AVL3_IsLinked(&frr.boundNode), "bound, or in the tree of a bypass, but not both");
    Rule(RSVP_IsBound(&psb) == (frr.bindingId != 0), "bound, or with a binding id, but not both");
    Own(frr.bindingId, psb.outBranch);
    if (!RSVP_IsBound(&psb)) {
        Rule(psb.RROFlag == 0 || RSVP_IsOneToOneProtected(&psb), "advertises protection without a binding");
        return;
    }
    Rule(frr.route && frr.route->entries[0].address == frr.mergePoint, "bound without a route that begins at the MP");
    Rule(frr.mergePointLabel != RSVP_NONE, "bound without the label of the MP");
    Rule(psb.outBranch && (psb.outBranch->ucFrrState & RSVP_OUTBRANCH_FRR_BINDED) != 0, "bound on an unbound branch");
    Rule(psb.RROFlag != 0 || frr.isXcPending, "bound without advertising it");
}

void FrrChecker::CheckPsb(const RSVP_PSB_S &psb)
{
    where = "PSB of tunnel " + std::to_string(psb.leafKey.tunnelId) + ", lsp " + std::to_string(psb.leafKey.lspId);
    if (const RSVP_FRR_INFO_S *frr = psb.frrInfo) {
        if (AVL3_IsLinked(&frr->boundNode))
            bound.insert(frr);
        if (AVL3_IsLinked(&frr->protIfNode)) {
            onInterface.insert(frr);
            CheckBinding(psb);
        } else if (frr->bindingId != 0) {
            hasHandMadeBinding = true;
        }
    }
    if (const RSVP_TEMP_BIND_INFO_S *bind = psb.tempBind) {
        CheckSlot(psb, bind->main);
        for (const RSVP_BYPASS_INFO_S &slot : bind->upgrade)
            CheckSlot(psb, slot);
        if (bind->update)
            Own(bind->update->bindingId, bind->update);
    }
}

void FrrChecker::CheckProtIf(const RSVP_PROT_IF_INFO_S &protIf)
{
    where = "protected interface " + std::to_string(protIf.ifIndex);
    for (const RSVP_FRR_INFO_S &frr : protIf.psbTree)
        Rule(onInterface.erase(&frr) && frr.psb->OutIfIndex == protIf.ifIndex,
             "holds an LSP that does not leave by it");
    std::set<const RSVP_BYPASS_TUNNEL_S *> unlisted;
    for (const RSVP_BYPASS_TUNNEL_S &bypass : local->bypass.bypassTree)
        if (RSVP_TreeFind(bypass.protIfTree, protIf.ifIndex))
            unlisted.insert(&bypass);
    for (const RSVP_PROT_IF_BYPASS_S &entry : protIf.bypassList)
        Rule(unlisted.erase(entry.bypass), "lists a bypass twice, or one that has no node for it");
    for (const RSVP_BYPASS_TUNNEL_S *bypass : unlisted)
        Rule(RSVP_TreeFind(bypass->protIfTree, protIf.ifIndex)->state != RSVP_BYPASS_IF_NORMAL,
             "does not list a bypass that protects it");
}

void FrrChecker::CheckNode(const RSVP_BYPASS_TUNNEL_S &bypass, const RSVP_BYPASS_PROT_IF_INFO_S &node)
{
    where = "bypass " + std::to_string(bypass.key.tunnelId) + " on interface " + std::to_string(node.ifIndex);
    for (const RSVP_FRR_INFO_S &frr : node.boundTree)
        Rule(bound.erase(&frr) && RSVP_IsBoundTo(frr.psb, bypass.key) && frr.psb->OutIfIndex == node.ifIndex,
             "holds an LSP that is not bound through it");
    for (const RSVP_BYPASS_INFO_S &slot : node.slotList)
        Rule(waiting.erase(&slot) && slot.waitsAt == &node, "holds a slot that does not wait for it");
}

std::string FrrChecker::Run()
{
    for (const RSVP_SESSIONENTRY_S &session : local->model.sessionTree)
        for (const RSVP_LSP_NODE_S &lsp : session.lspTree)
            for (const RSVP_PSB_S &psb : lsp.psbTree)
                CheckPsb(psb);
    for (const RSVP_PROT_IF_INFO_S &protIf : local->bypass.protIfTree)
        CheckProtIf(protIf);
    for (const RSVP_BYPASS_TUNNEL_S &bypass : local->bypass.bypassTree)
        for (const RSVP_BYPASS_PROT_IF_INFO_S &node : bypass.protIfTree)
            CheckNode(bypass, node);

    where = "facility backup";
    Rule(onInterface.empty() && bound.empty() && waiting.empty(), "a record is linked into something that has gone");
    if (local->frame.bindIdPool && !hasHandMadeBinding)
        Rule(GRESM_TakenCount(local->frame.bindIdPool) == owners.size(), "the pool counts other ids than are held");
    return faults;
}
} // namespace

std::string CheckFacilityBackup(RSVP_LOCAL_DATA_S *local)
{
    return FrrChecker(local).Run();
}
