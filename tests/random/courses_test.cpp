// Random courses: a few LSPs on four routers, and a dozen or more events that follow each other at once or after
// minutes. Afterwards all must be well, as in the random network. A course takes some milliseconds, so that thousands
// are tried in a minute, and what it finds needs little to go wrong:
//
//     RSVP_SEED=1000 RSVP_COUNT=20000 build/release/rsvp_tests_random --gtest_filter='RandomCourses*'
//
// Without a count it is that course alone, of which RSVP_WITHOUT, RSVP_STORY and RSVP_DEBUG tell more; see
// network_test.cpp.
#include <gtest/gtest.h>

#include "lab/configure.h"
#include "lab/lab.h"
#include "tests/random/chance.h"
#include "tests/random/peers.h"
#include "tests/random/settings.h"
#include "tests/random/story.h"
#include "tests/random/verdict.h"
#include "tests/support/takeover.h"

using namespace std::chrono_literals;

namespace
{
constexpr uint16_t kRefreshSeconds = 10;
constexpr uint16_t kOneToOne = 2, kFacility = 3, kLast = 4; // tunnels from A to C; the others are not protected
// Both lie outside 1 to kLast, the range from which Create, Delete, Move and Preempt draw, so
// those events leave the tree and the bypasses alone.
constexpr uint16_t kTree = 9, kFirstBypass = 100;
constexpr const char *kWays[] = {"B", "D", "B-D", "D-B"};

// Every choice comes from the one generator in Chance: first the lab's setup, then the
// configuration, the list of events, and at last the events themselves as Run makes them. The
// order of the draws is therefore part of what a seed means, and one more draw anywhere changes
// all that follows it.
class Course : Chance
{
  public:
    Course(uint64_t seed, std::FILE *out);
    std::string Run(); // what was wrong; empty: nothing

  private:
    struct Event {
        const char *name;
        uint32_t weight;
        void (Course::*make)();
    };
    static const Event kEvents[];

    LabSetup AnySetup();
    void Configure();
    void ChooseEvents();
    void Mend();
    void DeleteEverything();
    // Half the draws take the first router outright and the rest take any, so with four routers
    // the first comes up in 1/2 + 1/8 = 5/8 of the cases.
    LabRouter &AnyRouter() { return *lab.Routers()[OneIn(2) ? 0 : Below(lab.Routers().size())]; }
    bool AreAllLinksUp() const;
    void Leave(const void *who, const std::string &name, std::function<void()> back);
    bool Returns(const void *who); // if it has left

    void Create();
    void Delete();
    void Move();
    void ChangeTree();
    void ChangeBypass();
    void Preempt();
    void Refuse();
    void SlowPeer();
    void ChangePeer();
    void ChangeLink();
    void Verify();
    void TakeOver();
    void RestartStandby();
    void ChangeInstance();

    std::vector<const Event *> events;
    std::map<std::string, std::vector<RouteHop>> routes; // of each way, while all links are up
    // The key is the address of what left. TakeOver and ChangeInstance both use the router's
    // address, so either event brings back what the other took away, and a router is away for one
    // reason at a time.
    std::map<const void *, std::function<void()>> away;  // links, peers and routers, and how they return
    Loop::Time longest{};                                // between two events
    Story story;
    Lab lab; // last: its end runs the clock
};

// clang-format off
const Course::Event Course::kEvents[] = {
    {"create",   6, &Course::Create},
    {"delete",   4, &Course::Delete},
    {"move",     4, &Course::Move},
    {"tree",     2, &Course::ChangeTree},
    {"bypass",   2, &Course::ChangeBypass},
    {"preempt",  2, &Course::Preempt},
    {"refuse",   2, &Course::Refuse},
    {"slow",     2, &Course::SlowPeer},
    {"peer",     4, &Course::ChangePeer},
    {"link",     2, &Course::ChangeLink},
    {"verify",   1, &Course::Verify},
    {"takeover", 6, &Course::TakeOver},
    {"standby",  2, &Course::RestartStandby},
    {"instance", 1, &Course::ChangeInstance},
};
// clang-format on

Course::Course(uint64_t seed, std::FILE *out) : Chance(seed), story(lab, out), lab("A-B-C A-D-C B-D", AnySetup())
{
    // The story is given its reference to the lab before the lab is built, as the members' order
    // demands. Only here does the lab exist, so listening starts in the body.
    story.Listen();
    story.DebugAt(DebugTime());
    Configure();
    ChooseEvents();
}

LabSetup Course::AnySetup()
{
    // The lab's own seed is drawn from the course's generator, so the one seed of the course
    // settles what happens inside the lab as well.
    LabSetup setup{.hasStandby = OneIn(2), .isRecorded = false, .seed = random()};
    for (const char *further : {"B: A", "A: D"})
        if (OneIn(3))
            setup.instances.push_back(further);
    return setup;
}

void Course::Configure()
{
    // Each switch sets several options together: summary refresh goes with reliable delivery, and
    // the hello of the interfaces with the global one. Graceful restart is drawn only if there are
    // hellos, so without them the later draws move up by one.
    const bool isReliable = OneIn(2), hasHello = OneIn(2);
    ConfigureAll(lab, GlobalConfig{.hello = hasHello,
                                   .gracefulRestart = hasHello && OneIn(2),
                                   .srefresh = isReliable,
                                   .reliable = isReliable,
                                   .refreshSeconds = kRefreshSeconds,
                                   .detour = OneIn(2)});
    ConfigureLinks(lab, InterfaceConfig{.hello = hasHello});
    EnableTrees(lab);
    const Loop::Time retryAfter = OneIn(2) ? 5s : 100ms;
    for (const auto &router : lab.Routers()) {
        router->tem.onFailure = TunnelManager::OnFailure::Retry;
        router->tem.retryAfter = retryAfter;
    }
    lab.RunFor(5s);
    // The ways are read once, before any event takes a link down. For each hop the first address
    // of the interface on which it comes in is kept, and Create uses these as its route even when
    // a link on the way is down by then.
    for (const char *way : kWays)
        for (const Hop &hop : lab["A"].tem.WayTo(lab["C"].sim.node.routerId, way))
            routes[way].push_back({hop.in->addresses.front().ip});
}

// A course goes without a third of the events, so that the others meet more often.
void Course::ChooseEvents()
{
    const std::string without = Setting("RSVP_WITHOUT");
    // The draw comes before the look at RSVP_WITHOUT, so an event left out by hand does not change
    // which of the others are kept. An event stands in the list as often as its weight: with only
    // create (6) and delete (4) left, six picks in ten create.
    for (const Event &event : kEvents)
        if ((event.make == &Course::Create || !OneIn(3)) && without.find(event.name) == std::string::npos)
            events.insert(events.end(), event.weight, &event);
    // A power of two from 1 to 512 seconds, drawn once, so that some courses are hectic throughout
    // and others have long pauses.
    longest = 1s * (1 << Below(10));
}

std::string Course::Run()
{
    // Between 10 and 34 events. After one in three the clock does not run, so the next event meets
    // the routers before they have dealt with this one.
    for (size_t count = 10 + Below(25); count > 0; count--) {
        (this->*AnyOf(events)->make)();
        if (!OneIn(3))
            lab.RunFor(AnyTime(longest));
    }
    // The order matters: what is away must be back before the quiet spell is judged, and the LSPs
    // must still be there. Only then is all deleted, and what is left over is added to the same
    // text.
    Mend();
    const std::string faults = FaultsAfterQuietSpell(lab, std::chrono::seconds(kRefreshSeconds), [] {});
    DeleteEverything();
    return faults + FaultsAtTheEnd(lab);
}

void Course::Mend()
{
    story.Tell("all is mended");
    // The map is emptied before the first callback runs, so the loop walks a copy of its own while
    // the callbacks act on the lab. The one from TakeOver even runs the clock.
    for (const auto &[who, back] : std::exchange(away, {}))
        back();
    for (const auto &router : lab.Routers()) {
        // Refusals and delays are not noted in the map of what is away, so they are ended here on
        // every router, whether or not it had any.
        router->lsc.RefuseNoMore();
        for (const auto &[name, peer] : PeersOf(*router))
            peer->Delay(0ms);
    }
}

void Course::DeleteEverything()
{
    story.Tell("all is deleted");
    for (const auto &router : lab.Routers()) {
        // The list is asked for anew on each turn, because deleting changes it while the loop goes
        // on.
        while (!router->tem.bypasses.Tunnels().empty())
            router->tem.bypasses.Delete(router->tem.bypasses.Tunnels().begin()->first);
        router->tem.DeleteAll();
    }
}

bool Course::AreAllLinksUp() const
{
    // Only links count here. A peer or a router that is away does not keep Move, ChangeTree or
    // ChangeBypass from acting.
    return std::ranges::none_of(lab.world.network.Links(),
                                [this](const auto &link) { return away.contains(link.get()); });
}

void Course::Leave(const void *who, const std::string &name, std::function<void()> back)
{
    story.Tell(name + " leaves");
    // This would overwrite an earlier way back for the same key, so callers first ask Returns and
    // leave only if it says no.
    away[who] = [this, name, back = std::move(back)] {
        story.Tell(name + " returns");
        back();
    };
}

bool Course::Returns(const void *who)
{
    // Taking the entry out before calling it makes the event a toggle: the first time link A-B is
    // drawn it goes down, the next time it comes up. For something that is not away the handle is
    // empty, and the answer is false.
    auto left = away.extract(who);
    if (left)
        left.mapped()();
    return !left.empty();
}

// What the ingress does

void Course::Create()
{
    const auto tunnel = static_cast<uint16_t>(1 + Below(kLast));
    const std::string way = AnyOf(kWays);
    if (!LspsOf(lab["A"].tem, tunnel).empty())
        return;
    LspSpec spec{.to = "C", .tunnel = tunnel, .route = routes[way]};
    if (tunnel == kOneToOne)
        spec = Protected(spec, FastReroute{.methods = FastReroute::kOneToOne});
    if (tunnel == kFacility)
        spec = Protected(spec);
    story.Tell("create tunnel " + std::to_string(tunnel) + " via " + way);
    lab["A"].tem.Create(spec);
}

void Course::Delete()
{
    const auto tunnel = static_cast<uint16_t>(1 + Below(kLast));
    for (const Lsp &lsp : LspsOf(lab["A"].tem, tunnel)) {
        story.Tell("delete " + lsp.Text());
        lab["A"].tem.Delete(lsp);
    }
}

void Course::Move()
{
    const auto tunnel = static_cast<uint16_t>(1 + Below(kLast));
    const std::string way = AnyOf(kWays);
    const std::vector<Lsp> lsps = LspsOf(lab["A"].tem, tunnel);
    // A move needs exactly one LSP that is up. It also waits for all links, since the new way is
    // looked up now and not taken from the routes kept at the start.
    if (lsps.size() != 1 || !lab["A"].tem.IsUp(lsps.front()) || !AreAllLinksUp())
        return;
    story.Tell("move tunnel " + std::to_string(tunnel) + " to " + way);
    lab["A"].tem.Move(lsps.front(), way);
}

void Course::ChangeTree()
{
    TunnelManager &tem = lab["A"].tem;
    const std::string leaf = OneIn(2) ? "C" : "D";
    const std::vector<Lsp> trees = LspsOf(tem, kTree);
    if (!AreAllLinksUp())
        return;
    // The first tree is created without leaves and gets its first one by the graft below, in the
    // same event.
    const Lsp tree = trees.empty() ? tem.CreateTree({.tunnel = kTree}, {}) : trees.front();
    const bool isLeaf = tem.LeavesOf(tree).contains(lab[leaf].sim.node.routerId);
    story.Tell((isLeaf ? "prune " : "graft ") + leaf);
    if (isLeaf)
        tem.Prune(tree, leaf);
    else
        tem.Graft(tree, {{.to = leaf, .via = "B"}});
}

// Of A around B or around the link to it, of B around the link to C.
void Course::ChangeBypass()
{
    static const BypassSpec kBypasses[] = {{.to = "C", .via = "D", .protects = "B", .tunnel = kFirstBypass},
                                           {.to = "B", .via = "D", .protects = "B", .tunnel = kFirstBypass + 1},
                                           {.to = "C", .via = "D", .protects = "C", .tunnel = kFirstBypass + 2}};
    const BypassSpec &spec = AnyOf(kBypasses);
    // The router that repairs is the one before what is protected: A for tunnels 100 and 101,
    // which protect B, and B for tunnel 102, which protects C.
    LabRouter &plr = lab[spec.protects == "B" ? "A" : "B"];
    if (!TakesOrders(plr) || !AreAllLinksUp())
        return;
    const bool isThere = plr.tem.bypasses.Tunnels().contains(spec.tunnel);
    story.Tell((isThere ? "delete bypass " : "create bypass ") + std::to_string(spec.tunnel));
    if (isThere)
        plr.tem.bypasses.Delete(spec.tunnel);
    else
        plr.tem.bypasses.Create(spec);
}

// What else happens. What leaves returns when the event meets it again.

void Course::Preempt()
{
    LabRouter &router = AnyRouter();
    // The LSP is one of A's but the router is any, so a router may be told to preempt an LSP that
    // does not pass through it.
    const std::vector<Lsp> lsps = LspsOf(lab["A"].tem, static_cast<uint16_t>(1 + Below(kLast)));
    if (lsps.empty())
        return;
    story.Tell(router.Name() + " preempts " + lsps.front().Text());
    router.lsc.Preempt(lsps.front());
}

void Course::Refuse()
{
    static constexpr uint16_t kResults[] = {2, 10}; // a plain failure; the LSP cannot be kept
    LabRouter &router = AnyRouter();
    const auto request = OneIn(2) ? LabelController::kReserve : LabelController::kConnect;
    story.Tell(router.Name() + " will refuse " + (request == LabelController::kReserve ? "reserve" : "connect"));
    router.lsc.RefuseNext(request, AnyOf(kResults), 1 + Below(4));
}

void Course::SlowPeer()
{
    // A delay of 0 ms is a choice of its own: it ends an earlier delay of the same peer before
    // Mend would.
    static constexpr Loop::Time kDelays[] = {0ms, 5ms, 700ms};
    LabRouter &router = AnyRouter();
    const auto [name, peer] = PeersOf(router)[Below(2)];
    const Loop::Time delay = AnyOf(kDelays);
    story.Tell(router.Name() + "'s " + name + " is slow by " + std::to_string(delay / 1ms) + " ms");
    peer->Delay(delay);
}

void Course::ChangePeer()
{
    LabRouter &router = AnyRouter();
    const auto peers = PeersOf(router);
    // Three draws in four take one of the first two peers. With four peers, the third is hit in
    // 1/4 * 1/4 = 1/16 of the cases.
    const auto [name, peer] = peers[Below(OneIn(4) ? peers.size() : 2)];
    if (Returns(peer))
        return;
    peer->GoAway();
    Leave(peer, router.Name() + "'s " + name, [back = peer] { back->ComeBack(); });
}

void Course::ChangeLink()
{
    const std::string neighbour = OneIn(2) ? "B" : "D";
    Link &link = lab.Between("A", neighbour);
    if (Returns(&link))
        return;
    link.Down();
    // Here link is itself a reference, so the capture refers to the lab's link and stays good
    // after this method has returned.
    Leave(&link, "link A-" + neighbour, [&link] { link.Up(); });
}

void Course::Verify()
{
    LabRouter &router = AnyRouter();
    if (away.contains(&router))
        return;
    const size_t instance = Below(router.instances.size());
    story.Tell(router.Name() + "'s instance " + std::to_string(instance) + " verifies its state");
    VerifyInstance(router, instance);
}

// A lost master's board returns as the next standby.
void Course::TakeOver()
{
    LabRouter &router = AnyRouter();
    Supervisor &supervisor = router.sim.supervisor;
    const uint32_t pid = AnyOf(router.instances).Pid();
    // The order of the tests matters, because Returns acts. While the supervisor is busy it is not
    // asked, so nothing comes back in the middle of a change of roles.
    if (supervisor.IsBusy() || Returns(&router) || !supervisor.IsProtected(pid))
        return;
    if (OneIn(2)) {
        story.Tell(router.Name() + "'s instance " + std::to_string(pid) + " changes its roles");
        return supervisor.SwitchOver(pid);
    }
    supervisor.FailMaster(pid, AnyTime(3s));
    Leave(&router, router.Name() + "'s master of " + std::to_string(pid), [this, &supervisor, pid] {
        // The wait runs the lab's clock inside the callback, for a minute at most, so that the old
        // board is not started as standby while the takeover is still going on.
        lab.RunUntil([&] { return !supervisor.IsBusy(); }, 1min); // until the standby has taken over
        supervisor.RestartSlave(pid);
    });
}

void Course::RestartStandby()
{
    LabRouter &router = AnyRouter();
    if (!router.standby || router.sim.supervisor.IsBusy() || away.contains(&router))
        return;
    const uint32_t pid = AnyOf(router.instances).Pid();
    story.Tell("the standby of " + router.Name() + "'s instance " + std::to_string(pid) + " starts anew");
    router.sim.supervisor.RestartSlave(pid);
}

// Both copies lose all that they knew.
void Course::ChangeInstance()
{
    LabRouter &router = AnyRouter();
    // As in TakeOver, a busy supervisor is left alone first, and only then may the router return.
    // A router that has just returned loses nothing more in this event.
    if (router.sim.supervisor.IsBusy() || Returns(&router))
        return;
    const LabInstance &instance = AnyOf(router.instances);
    instance.first.Destroy();
    if (instance.standby)
        instance.standby->Destroy();
    Leave(&router, router.Name() + "'s instance " + std::to_string(instance.Pid()),
          [&] { router.sim.supervisor.Start(instance.first, instance.standby); });
}
} // namespace

TEST(RandomCourses, EndWell)
{
    const bool isChosen = !Setting("RSVP_SEED").empty();
    // A seed given alone runs that one course. Without a seed it is 60 courses from seed 1 on, and
    // a count overrides either: seed 1000 with count 3 runs 1000, 1001 and 1002.
    const size_t first = Number("RSVP_SEED", 1), count = Number("RSVP_COUNT", isChosen ? 1 : 60);
    const auto story = StoryFile();
    for (size_t seed = first; seed < first + count; seed++)
        EXPECT_EQ(Course(seed, story.get()).Run(), "") << "seed " << seed;
}
