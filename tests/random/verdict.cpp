/*
 * Turns the state of a simulated network into text that tells of its faults, or an empty string if
 * none is found. WaysOfAll traces the wanted LSPs, and these traces are the yardstick: Faults
 * compares them with what the routers hold, and a '|' in a trace counts as a break. BrokenRules
 * looks inside the master instances instead. The functions that watch over a stretch of time run
 * the clock themselves and finish with BrokenRules. Root causes pile up in the tunnel manager of
 * each router until TakeCauses empties it, so whoever wants to judge a period has to take the
 * older ones first.
 */
#include "tests/random/verdict.h"

#include <algorithm>
#include <set>
#include <utility>

#include "basic/model/rsvp_bas_data_query.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "include/rsvp_local.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_session.h"
#include "lab/trace.h"
#include "platform/calendar.h"
#include "tests/random/peers.h"
#include "tests/support/check_model.h"
#include "tests/support/leftovers.h"
#include "tests/support/standby_copy.h"

using namespace std::chrono_literals;

// Time from the start of a quiet spell to the one call of TimeOutProtected on the routers.
static constexpr Loop::Time kSetupLimit = 10min;

// A tree without leaves gets no entry. StateWithoutOwner then treats what is left of it as state
// that nobody wants.
LspWays WaysOfAll(Lab &lab)
{
    LspWays traces;
    for (const auto &router : lab.Routers())
        for (const Lsp &lsp : router->tem.WantedLsps())
            if (!lsp.isTree || !router->tem.LeavesOf(lsp).empty())
                traces[lsp] = lab.Trace(lsp);
    return traces;
}

bool IsOnTrace(const LabRouter &router, const std::string &trace)
{
    // A trace begins with the name of its first router, and the later ones follow "> ". In "A > B
    // 2000 > C 5000", A is found by the first test, B and C by the second.
    return trace.starts_with(router.Name()) || trace.find("> " + router.Name()) != std::string::npos;
}

namespace
{
std::string Line(const LabRouter &router, const std::string &text)
{
    return router.Name() + ": " + text + "\n";
}

// The packets of a tree are delivered at its leaves, and nowhere else.
bool ReachesItsLeaves(Lab &lab, const Lsp &tree, const std::set<uint32_t> &leaves, const std::string &trace)
{
    return std::ranges::all_of(lab.Routers(), [&](const auto &router) {
        const CrossConnect *xc = router->lsc.Find(tree);
        // Comparing the two truth values catches both errors: a leaf that delivers nothing, and a
        // router that delivers without being a leaf. A cross-connect for the egress counts only if
        // the trace comes by, so one left over elsewhere is no delivery.
        return leaves.contains(router->sim.node.routerId) == (xc && xc->isEgress && IsOnTrace(*router, trace));
    });
}

// A broken backup counts only while the LSP itself is whole. If that is broken too,
// LspsThatAreDown reports it.
std::string BackupsThatLeadNowhere(Lab &lab, LabRouter &plr, const LspWays &traces)
{
    std::string faults;
    for (const auto &[lsp, trace] : traces)
        if (const std::string backup = TraceBackup(lab, plr, lsp);
            backup.find('|') != std::string::npos && trace.find('|') == std::string::npos)
            faults += Line(plr, "the backup of " + lsp.Text() + " is broken: " + backup);
    return faults;
}

// The LSPs of a session that have their core in another instance.
std::set<uint16_t> ForeignLspsOf(const RSVP_SESSIONENTRY_S &session, uint32_t pid)
{
    std::set<uint16_t> ids;
    // An LSP may have several caches here, in both trees. The set makes the caller check it once.
    for (const auto *caches : {&session.pathRecvTree, &session.pathSendTree})
        for (const RSVP_CACHE_S &cache : *caches)
            if (cache.corePid != pid)
                ids.insert(cache.key.sender.lspId);
    return ids;
}

// Where a detour merges, the LSP leads on to its egress, even if it runs elsewhere itself.
bool IsOnDetour(Lab &lab, const LabRouter &router, const Lsp &lsp)
{
    // Any router whose cross-connect has a detour may be the one that needs this state. If the LSP
    // runs A > B > C and the detour of A runs A > E > X > C, state in X is found by tracing the
    // backup from A.
    return std::ranges::any_of(lab.Routers(), [&](const auto &plr) {
        const CrossConnect *xc = plr->lsc.Find(lsp);
        return xc && xc->detour && IsOnTrace(router, TraceBackup(lab, *plr, lsp));
    });
}

// Looks at the models of the instances, the cross-connects and the bypass bindings of one router.
// With an empty map, as FaultsAtTheEnd passes it, whatever is found there is a fault.
std::string StateWithoutOwner(Lab &lab, const LabRouter &router, const LspWays &traces)
{
    std::string faults;
    // An LSP without a trace is a fault in any case. The place is judged only if the trace is
    // whole, since a broken one does not show where the LSP would lead on. 'mayBeDetour' waives
    // the place, but not the need for an owner.
    const auto check = [&](const char *what, const Lsp &lsp, bool mayBeDetour = false) {
        const auto wanted = traces.find(lsp);
        if (wanted == traces.end())
            faults += Line(router, what + (" of " + lsp.Text()) + ", which nobody wants");
        else if (!mayBeDetour && wanted->second.find('|') == std::string::npos && !IsOnTrace(router, wanted->second) &&
                 !IsOnDetour(lab, router, lsp))
            faults += Line(router, what + (" of " + lsp.Text()) + ", which runs elsewhere: " + wanted->second);
    };
    // Filled while the models are walked, and read again for the cross-connects, which do not show
    // by themselves that their LSP has detours. So the models have to come first.
    std::set<Lsp> oneToOne;
    for (const LabInstance &instance : router.instances) {
        const RSVP_LOCAL_MODEL_S &model = instance.Master().Local()->model;
        for (RSVP_SESSIONENTRY_S &session : model.sessionTree) {
            const RSVP_SESSION_KEY_S &key = RSVP_TreeKey(model.sessionTree, &session);
            // The id stays 0 until one of the loops below sets it. Only a session with neither an
            // LSP nor a foreign cache is looked up with 0.
            Lsp lsp{key.tunnelExtId, key.destination, key.tunnelId, 0, key.cType == RSVP_SESSION_P2MP};
            const std::set<uint16_t> foreign = ForeignLspsOf(session, instance.Pid());
            if (RSVP_TreeIsEmpty(session.lspTree) && foreign.empty())
                check("session", lsp);
            for (const uint16_t id : foreign) {
                lsp.id = id;
                check("cache", lsp, true);
            }
            for (const RSVP_LSP_NODE_S &node : session.lspTree) {
                lsp.id = node.lspId;
                // This has to come before the check, which asks the set about the same LSP.
                if (const RSVP_PSB_S *psb = RSVP_TreeFirst(node.psbTree); psb && RSVP_HasDetourHops(psb))
                    oneToOne.insert(lsp);
                check("state", lsp, oneToOne.contains(lsp));
            }
        }
    }
    for (const auto &[key, xc] : router.lsc.CrossConnects())
        check("cross-connect", key.lsp, key.index != 0 || oneToOne.contains(key.lsp));
    for (const auto &[id, binding] : router.tem.bypasses.Bindings())
        check("binding", binding.lsp);
    return faults;
}

bool HasReceiveCache(const RSVP_TREE_S<RSVP_CACHE_S, RSVP_CACHE_KEY_S> &caches, const RSVP_PSB_S &psb)
{
    // The previous hop tells caches apart only for these PSBs. For the others a cache with the
    // same LSP id and subgroup is enough, whichever hop it came from.
    const bool hasOwnHop = (psb.inBranch || RSVP_IsP2mp(&psb)) && !RSVP_IsMpInUse(&psb) && !RSVP_IsGmpls(&psb);
    for (const RSVP_CACHE_S &cache : caches)
        if (cache.key.sender.lspId == psb.leafKey.lspId &&
            cache.key.sender.subGroupId == psb.leafKey.subLsp.subGroupId &&
            (!hasOwnHop || cache.key.hop.address == psb.PrevHopAddr))
            return true;
    return false;
}

// After a switchover the timer of its neighbour stands in for that of a receive cache which is still to come.
bool IsCleanedUp(const RSVP_PSB_S &psb, const RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_PSB_NBR_NODE_S &node : psb.upNbrTree) {
        const RSVP_NBR_S *nbr = RSVP_TreeFind(local->model.nbrTree, node.nbrKey);
        if (nbr && nbr->diCleanTimer != 0)
            return true;
    }
    return false;
}

// Tells whether the master of the instance with this pid has its promptPrimaryTick less than
// 'sinceMs' ago. The tick is converted, so that both sides are in milliseconds. An instance whose
// master has no local data does not count.
bool HasNewMaster(const LabRouter &router, uint32_t pid, uint64_t sinceMs)
{
    return std::ranges::any_of(router.instances, [&](const LabInstance &instance) {
        const RSVP_LOCAL_DATA_S *master = instance.Pid() == pid ? instance.Master().Local() : nullptr;
        return master && QOD_TickGet() - QOD_CpuTick2Ms(master->peers.promptPrimaryTick) < sinceMs;
    });
}

// An instance that starts while an interface passes to it hears of the Paths there from the former owner. When that
// loses its master at this moment, their receive caches are lost. The neighbour's next Path comes to the new owner, and
// has as long as such a cache would have lived.
bool AwaitsPathAtNewOwner(const LabRouter &router, const RSVP_PSB_S &psb, const RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_PSB_NBR_NODE_S &node : psb.upNbrTree) {
        const RSVP_UPSTREAM_DETOUR_INFO_S *detour = node.upDetour;
        // A detour that merges here has its own sender instance and refresh period, which go
        // before those of the PSB.
        const uint32_t cameBy = detour ? detour->nmPid : psb.upNmPid;
        const uint64_t refreshMs = detour ? detour->pathRefreshMs : psb.pathRefreshMs;
        // The excuse holds only if the interface belongs to this instance by now while the Path
        // came by another one, and that one has changed its master within a lifetime. The lifetime
        // is (3 + 0.5) * 1.5 = 21/4 refresh periods, so 30000 ms give 157500 ms.
        const RSVP_IFENTRY_S *inIf = RSVP_TreeFind(local->interface.ifTree, node.IfIndex);
        if (inIf && inIf->ownerPid == local->RsvpPid && cameBy != local->RsvpPid &&
            HasNewMaster(router, cameBy, refreshMs * 21 / 4))
            return true;
    }
    return false;
}

std::string PreviousHops(const RSVP_PSB_S &psb)
{
    std::string text;
    for (const RSVP_PSB_NBR_NODE_S &node : psb.upNbrTree)
        text += " " + AddressText(node.nbrKey.nbrAddr) + " at " + AddressText(node.nbrKey.localAddr);
    return text;
}

// Soft state ends by the timer of its receive cache. Without one it would stay for ever if its neighbour fell silent
// now.
std::set<std::string> StateWithoutLifetime(const LabRouter &router, const RSVP_LOCAL_DATA_S *local)
{
    // The faults are kept as a set of texts because BrokenRules looks twice and compares the two
    // results.
    std::set<std::string> faults;
    // The receive cache may be held by another instance than the path state, so the masters of the
    // whole router are searched.
    const auto isTimed = [&](const RSVP_SESSION_KEY_S &key, const RSVP_PSB_S &psb) {
        return std::ranges::any_of(router.instances, [&](const LabInstance &instance) {
            const RSVP_LOCAL_DATA_S *owner = instance.Master().Local();
            const RSVP_SESSIONENTRY_S *session = owner ? RSVP_TreeFind(owner->model.sessionTree, key) : nullptr;
            return session && HasReceiveCache(session->pathRecvTree, psb);
        });
    };
    for (const RSVP_SESSIONENTRY_S &session : local->model.sessionTree) {
        if (RSVP_ListSize(session.msgQueue) != 0) // a tear may wait there
            continue;
        for (const RSVP_LSP_NODE_S &lsp : session.lspTree)
            for (const RSVP_PSB_S &psb : lsp.psbTree)
                if (!RSVP_IsIngress(&psb) && !isTimed(session.key, psb) && !IsCleanedUp(psb, local) &&
                    !AwaitsPathAtNewOwner(router, psb, local))
                    faults.insert(Line(router, "tunnel " + std::to_string(psb.leafKey.tunnelId) + " lsp " +
                                                   std::to_string(lsp.lspId) +
                                                   " has path state without a lifetime from" + PreviousHops(psb)));
    }
    return faults;
}

// False while another instance in the list is not registered, or while the smoothing and
// verification check returns anything but 1. BrokenRules does not look for state without a
// lifetime until then.
bool KnowsItsPartners(RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList)
        if (instance.pid != local->RsvpPid && instance.cmptState != RSVP_CMPT_REGISTERED)
            return false;
    return RSVP_ChkSmoothAndVerificationIsOver(local) == 1;
}

std::string Faults(Lab &lab)
{
    const LspWays traces = WaysOfAll(lab);
    std::string faults = LspsThatAreDown(lab, traces);
    for (const auto &router : lab.Routers())
        faults += StateWithoutOwner(lab, *router, traces) + BackupsThatLeadNowhere(lab, *router, traces);
    return faults;
}

// An LSP that fails and recovers within one refresh period looks well in the traces before and
// after. Only this sum, compared across the period, gives it away.
size_t FailureCount(const Lab &lab)
{
    size_t count = 0;
    for (const auto &router : lab.Routers())
        count += router->tem.FailureCount();
    return count;
}

// What the ingresses have been told of failures since the last call, as far as it matters.
std::string TakeCauses(Lab &lab, const std::function<bool(const RootCause &)> &matters)
{
    std::string told;
    for (const auto &router : lab.Routers()) {
        for (const RootCause &cause : router->tem.Causes())
            if (matters(cause))
                told += Line(*router, "was told why " + cause.lsp.Text() + " has failed: " + cause.Text());
        // Causes that do not matter are dropped along with the others. FaultsOfBystanders relies
        // on this to clear old ones with a filter that matches nothing.
        router->tem.TakeCauses();
    }
    return told;
}
} // namespace

// An LSP gets at most one line, for the first that applies: a break, wrong leaves, or an ingress
// that does not report it as up.
std::string LspsThatAreDown(Lab &lab, const LspWays &traces)
{
    std::string faults;
    for (const auto &[lsp, trace] : traces) {
        const LabRouter &ingress = IngressOf(lab, lsp);
        const CrossConnect *xc = ingress.lsc.Find(lsp);
        // Where the cross-connect of the ingress has a switching type, the way back is traced as
        // well, and a break in either direction counts.
        const std::string bothWays = trace + (xc && xc->switching != 0 ? ", " + TraceLspBack(lab, lsp) : "");
        if (bothWays.find('|') != std::string::npos)
            faults += Line(ingress, lsp.Text() + (ingress.tem.IsUp(lsp) ? " is broken: " : " is down: ") + bothWays);
        else if (lsp.isTree && !ReachesItsLeaves(lab, lsp, ingress.tem.LeavesOf(lsp), trace))
            faults += Line(ingress, lsp.Text() + " has other leaves than wanted: " + trace);
        else if (!ingress.tem.IsUp(lsp))
            faults += Line(ingress, lsp.Text() + " is not reported to be up: " + trace);
    }
    return faults;
}

// May run the clock for 1 ms, so a caller cannot count on the time standing still.
std::string BrokenRules(Lab &lab)
{
    std::string faults = lab.world.loop.Livelock();
    std::set<std::string> lifeless;
    const auto check = [&](const LabRouter &router, Component &master) {
        Component::Scope scope(master);
        if (const std::string broken = CheckModel(master.Local()); !broken.empty())
            faults += Line(router, broken);
        if (KnowsItsPartners(master.Local())) // until then what is missing may still come
            lifeless.merge(StateWithoutLifetime(router, master.Local()));
    };
    // Routers whose supervisor is busy are passed over, as are masters that are not alive.
    const auto checkAll = [&] {
        for (const auto &router : lab.Routers())
            for (const LabInstance &instance : router->instances)
                if (instance.Master().IsAlive() && !router->sim.supervisor.IsBusy())
                    check(*router, instance.Master());
    };
    checkAll();
    // The exchange empties the set for the second look. If the first look finds nothing, there is
    // no second one and the clock stays where it is.
    if (const auto before = std::exchange(lifeless, {}); !before.empty()) {
        lab.RunFor(1ms); // a tear may be on its way from one instance to the other, and by then another one
        checkAll();
        // Only what both looks have found remains. If tunnel 1 lacks a lifetime at first and
        // tunnel 2 a millisecond later, each may just be waiting for its tear, and neither is
        // reported.
        std::erase_if(lifeless, [&](const std::string &fault) { return !before.contains(fault); });
    }
    for (const std::string &fault : lifeless)
        faults += fault;
    // Taken last, so that reports from the extra millisecond are included.
    for (const std::string &report : lab.TakeReports())
        faults += report + "\n";
    return faults;
}

std::string DifferencesOfCopies(Lab &lab)
{
    const auto compareAll = [&] {
        std::string faults;
        for (const auto &router : lab.Routers()) {
            // A router without a standby gives an empty text, and so no lines.
            std::istringstream lines(router->standby ? CompareCopies(*router) : "");
            for (std::string line; std::getline(lines, line);)
                faults += Line(*router, "standby: " + line);
        }
        return faults;
    };
    if (compareAll().empty())
        return "";
    lab.RunFor(1ms); // an update may be on its way to the standby
    // Unlike in BrokenRules, the second look counts by itself, whatever the first one has found.
    return compareAll();
}

std::string LspsTooLargeForTheirBypass(Lab &lab)
{
    std::string faults;
    const auto check = [&](const LabRouter &plr, const Lsp &lsp, const OutSegment &out) {
        const auto &bypasses = plr.tem.bypasses.Tunnels();
        // A segment without a bypass, or with one that this router does not list, ends up at end()
        // and is not judged. An MTU equal to that of the bypass is fine.
        const auto bypass = out.bypass ? bypasses.find(out.bypass->tunnel.tunnel) : bypasses.end();
        if (bypass != bypasses.end() && out.mtu > bypass->second.mtu)
            faults += Line(plr, lsp.Text() + " has an MTU of " + std::to_string(out.mtu) + ", and its bypass one of " +
                                    std::to_string(bypass->second.mtu));
    };
    for (const auto &router : lab.Routers())
        for (const auto &[key, xc] : router->lsc.CrossConnects())
            for (const OutSegment &out : xc.outs)
                check(*router, key.lsp, out);
    return faults;
}

std::string FaultsAfterQuietSpell(Lab &lab, Loop::Time refresh, const std::function<void()> &operate,
                                  const Explanation &isExplained, Loop::Time longestHealing)
{
    // RFC 2205 3.7, with K = 3. Until a merge point or its PLR has told another period, each takes it for 30 s.
    const Loop::Time lifetime = std::max<Loop::Time>(refresh, 30s) * 21 / 4;
    lab.Settle();
    const Loop::Time start = lab.world.loop.Now();
    Loop::Time wellSince = start;
    std::string faults;
    // 'wellSince' moves on with each fault, so the loop ends after a long enough stretch without
    // any, or when healing has taken too long. With a refresh of 30 s the stretch is 157.5 s + 60
    // s = 217.5 s, which takes 8 rounds if 'operate' does not run the clock.
    while (lab.world.loop.Now() - wellSince < lifetime + 2 * refresh && wellSince - start < longestHealing) {
        const size_t failures = FailureCount(lab);
        operate();
        lab.RunFor(refresh);
        // Holds in the one round that crosses the limit. With a refresh of 30 s that is at 600 s,
        // since 570 s is still below it; at 630 s the second test fails. A spell that ends earlier
        // does without it.
        if (const Loop::Time passed = lab.world.loop.Now() - start;
            passed >= kSetupLimit && passed - refresh < kSetupLimit)
            for (const auto &router : lab.Routers())
                router->tem.TimeOutProtected();
        std::string now = Faults(lab);
        if (now.empty() && FailureCount(lab) != failures)
            now = "LSPs keep failing\n";
        // Taken in each round, so that a cause spoils only the round in which it is found. Those
        // told before the call fall into the first round.
        now += TakeCauses(lab, [&](const RootCause &cause) { return !isExplained(cause); });
        if (!now.empty()) {
            wellSince = lab.world.loop.Now();
            faults = now;
        }
    }
    // Faults on the way to a quiet stretch are forgiven. If healing has taken too long, those of
    // the last bad round are returned.
    faults = wellSince - start < longestHealing ? "" : faults;
    return faults + DifferencesOfCopies(lab) + BrokenRules(lab);
}

std::string FaultsOfBystanders(Lab &lab, const LspWays &bystanders, Loop::Time duration, const Explanation &isExplained)
{
    // Forgets what the ingresses were told before, which is not to be blamed on this period.
    TakeCauses(lab, [](const RootCause &) { return false; });
    for (const Loop::Time end = lab.world.loop.Now() + duration; lab.world.loop.Now() < end;) {
        lab.RunFor(500ms);
        // The whole text of the trace is compared, labels included. The first LSP that differs
        // ends the run, and the root causes and rules are then not looked at.
        for (const auto &[lsp, way] : bystanders)
            if (const std::string now = lab.Trace(lsp); now != way)
                return lsp.Text() + " had nothing to do with it, but has left its way:\n  " + way + "\n  " + now + "\n";
    }
    // A router that a repair has passed by ends the state that it was left with.
    const auto isFalse = [&](const RootCause &cause) {
        const auto bystander = bystanders.find(cause.lsp);
        // The cause names its router by an address. If no interface owns that, the place cannot
        // excuse the report, and it counts as false.
        const Interface *teller = lab.world.network.Owner(cause.router);
        return bystander != bystanders.end() && !isExplained(cause) &&
               (!teller || IsOnTrace(lab[teller->node->name], bystander->second));
    };
    return TakeCauses(lab, isFalse) + BrokenRules(lab);
}

std::string FaultsAtTheEnd(Lab &lab)
{
    // Stops as soon as nothing is left over, and otherwise gives up after 30 minutes in steps of
    // 10 s. What remains then is reported.
    for (Loop::Time waited{}; waited < kLongestHealing && !Leftovers(lab).empty(); waited += 10s)
        lab.RunFor(10s);
    std::string faults = Leftovers(lab);
    for (const auto &router : lab.Routers())
        faults += StateWithoutOwner(lab, *router, {});
    return faults + BrokenRules(lab);
}
