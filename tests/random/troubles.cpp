// What goes wrong in the random network: with label controllers, links, and the components of a router.
#include "lab/te_link.h"
#include "tests/random/network.h"
#include "tests/random/peers.h"
#include "tests/support/instances.h"
#include "tests/support/takeover.h"

using namespace std::chrono_literals;

// What label controllers do

void RandomNetwork::Preempt()
{
    // Picks one LSP that a registered label controller has cross-connected and takes it away. The
    // tests for an empty table and for no outgoing branches come before the picks, since AnyOf
    // needs something to choose from.
    LabRouter &router = AnyRouter();
    if (router.lsc.CrossConnects().empty() || !router.lsc.IsRegistered())
        return;
    const auto &[key, xc] = AnyOf(router.lsc.CrossConnects());
    if (xc.outs.empty())
        return;
    Tell(router.Name() + " preempts " + key.lsp.Text());
    // A tree loses only the one branch that leaves by the drawn interface, while another LSP is
    // preempted as a whole.
    if (key.lsp.isTree)
        router.lsc.Preempt(key.lsp, AnyOf(xc.outs).ifIndex);
    else
        router.lsc.Preempt(key.lsp);
}

void RandomNetwork::Refuse()
{
    static constexpr uint16_t kResults[] = {2, 10}; // a plain failure; the LSP cannot be kept
    LabRouter &router = AnyRouter();
    const auto request = OneIn(2) ? LabelController::kReserve : LabelController::kConnect;
    // Below(5) gives 0 to 4, so between one and five requests are refused. RefuseNoMore ends the
    // refusals early if fewer requests than that arrive in time.
    const size_t times = 1 + Below(5);
    Tell(router.Name() + " will refuse " + (request == LabelController::kReserve ? "reserve" : "connect"));
    router.lsc.RefuseNext(request, AnyOf(kResults), times);
    Until(AnyTime(200s), [&router] { router.lsc.RefuseNoMore(); });
}

// What links do

void RandomNetwork::Lose()
{
    const Link &link = AnyLink();
    // The percentage, 0 to 49, replaces the one the link had, so a draw of 0 ends an earlier loss.
    // Unlike Flap, this schedules no end of its own. Delay and Duplicate work the same way on
    // their own fields.
    weather[&link].lost = Below(50);
    Tell("link " + NameOf(link) + " loses " + std::to_string(weather[&link].lost) + "%");
}

void RandomNetwork::Delay()
{
    const Link &link = AnyLink();
    weather[&link].late = Below(50);
    Tell("link " + NameOf(link) + " delays " + std::to_string(weather[&link].late) + "%");
}

void RandomNetwork::Duplicate()
{
    const Link &link = AnyLink();
    weather[&link].doubled = Below(40);
    Tell("link " + NameOf(link) + " duplicates " + std::to_string(weather[&link].doubled) + "%");
}

void RandomNetwork::Flap()
{
    Link &link = AnyLink();
    Tell("link " + NameOf(link) + " down");
    link.Down();
    // The undoing runs long after this method has returned and holds the link by reference, so
    // links must stay in place while troubles are pending.
    Until(AnyTime(300s), [this, &link] { Raise(link); });
}

// Also through the next quiet spell. There is another way to each router.
void RandomNetwork::CutForLong()
{
    // Only one link is cut this way at a time. With a second one gone as well, there might be no
    // other way left to some router.
    if (cut)
        return;
    cut = &AnyLink();
    Tell("link " + NameOf(*cut) + " down for long");
    // No Until here, so that the link does not come up by itself. It stays recorded in cut for
    // whoever raises it.
    cut->Down();
}

// A router loses all its links at once.
void RandomNetwork::CutOff()
{
    const LabRouter &router = AnyRouter();
    // The last link of the network is spared, which relies on the order in which the links were
    // added.
    const Link *strangers = lab.world.network.Links().back().get();
    Tell(router.Name() + " is cut off");
    std::vector<Link *> links;
    for (const auto &end : router.sim.node.interfaces)
        if (end->link && end->link != strangers)
            links.push_back(end->link);
    for (Link *link : links)
        link->Down();
    // The undoing takes its own copy of the list, because the local one is gone by then, and
    // raises just the links that were collected here.
    Until(AnyTime(100s), [this, links] {
        for (Link *link : links)
            Raise(*link);
    });
}

void RandomNetwork::FlapTeLink()
{
    const Link &link = AnyLink();
    // Changes only the TE state at both ends and leaves the link itself alone. Changed() comes
    // after both ends are set, so that nobody is told of a link that is half up.
    const auto set = [this, &link](bool isUp) {
        Tell("TE link " + NameOf(link) + (isUp ? " up" : " down"));
        for (const Interface *end : link.Ends())
            TeLinkBeside(*end)->teLink->state = isUp;
        lab.world.network.Changed();
    };
    set(false);
    // The inner lambda is copied into the outer one, because it is a local that ends with this
    // method.
    Until(AnyTime(300s), [set] { set(true); });
}

// The link stays up and carries nothing, or nothing from one end: only BFD, Hello and the lifetimes tell.
void RandomNetwork::Silence(Link &link, const Interface *from)
{
    // One lambda both starts and ends the silence, so that each step has its counterpart. Without
    // a sender given, the link loses everything; with one, only what that end sends is muted.
    const auto set = [this, &link, from](bool isSilent) {
        Tell("link " + NameOf(link) + (isSilent ? " silent" : " no longer silent") +
             (from ? " from " + from->node->name : ""));
        if (from)
            link.Mute(isSilent ? from : nullptr);
        else
            link.Loss(isSilent);
        link.Route(!isSilent);
        // BFD is failed at both ends even if only one direction is silent, since a session needs
        // both directions. Each router knows the session by the first address of the interface
        // opposite: on a link from A to B, A's BFD fails for B's address and B's for A's.
        for (const Interface *end : link.Ends()) {
            Bfd &bfd = lab[end->node->name].bfd;
            const uint32_t neighbour = link.Receiver(*end, 0)->addresses.front().ip;
            isSilent ? bfd.Fail(neighbour) : bfd.Mend(neighbour);
        }
    };
    set(true);
    // Whole seconds from 0 to 299, so the silence may also end almost at once.
    Until(Below(300) * 1s, [set] { set(false); });
}

void RandomNetwork::SilenceOneWay()
{
    Link &link = AnyLink();
    Silence(link, AnyOf(link.Ends()));
}

void RandomNetwork::FailBfd()
{
    // Only the BFD of one end reports a failure. The link goes on carrying everything, and the
    // other end's BFD is left alone, unlike in Silence.
    const Link &link = AnyLink();
    const Interface *near = AnyOf(link.Ends());
    Bfd &bfd = lab[near->node->name].bfd;
    const uint32_t neighbour = link.Receiver(*near, 0)->addresses.front().ip;
    Tell("link " + NameOf(link) + " fails for BFD at " + near->node->name);
    bfd.Fail(neighbour);
    Until(AnyTime(100s), [&bfd, neighbour] { bfd.Mend(neighbour); });
}

// What the components of a router do

void RandomNetwork::RestartPeer()
{
    LabRouter &router = AnyRouter();
    const auto peers = PeersOf(router);
    // Half of the time the choice is among the first two peers, otherwise among all, so the first
    // two are hit more often. With five peers, each of the first two has a chance of 35% and each
    // other one 10%. The list must hold at least two.
    const auto [name, peer] = peers[Below(OneIn(2) ? 2 : peers.size())];
    const Loop::Time away = 1ms + AnyTime(100s);
    // A peer that is away already stays as it is, so that each GoAway is matched by one ComeBack.
    // The added millisecond keeps the return from falling on the same moment as the departure.
    if (!troubled.insert(peer).second)
        return;
    const std::string who = router.Name() + "'s " + name;
    Tell(who + " goes away");
    peer->GoAway();
    Until(away, [this, who, back = peer] {
        Tell(who + " comes back");
        troubled.erase(back);
        back->ComeBack();
    });
}

// It tells nothing while it is away.
void RandomNetwork::RestartInterfaceManager()
{
    LabRouter &router = AnyRouter();
    const Loop::Time away = AnyTime(100s);
    InterfaceManager &ifm = router.sim.interfaces;
    if (!troubled.insert(&ifm).second)
        return;
    Tell(router.Name() + "'s ifm goes away");
    // The supervisor learns that the partner is gone, and its subscriptions are dropped. The
    // return does not restore them, it only reports the partner as present again.
    router.sim.supervisor.SetPartner(ifm.Pid(), false);
    ifm.ForgetSubscriptions();
    Until(away, [this, &router, &ifm] {
        Tell(router.Name() + "'s ifm comes back");
        troubled.erase(&ifm);
        router.sim.supervisor.SetPartner(ifm.Pid(), true);
    });
}

void RandomNetwork::SlowPeer()
{
    LabRouter &router = AnyRouter();
    const auto peers = PeersOf(router);
    const auto [name, peer] = peers[Below(OneIn(2) ? 2 : peers.size())];
    const Loop::Time delay = AnyTime(4s);
    Tell(router.Name() + "'s " + name + " is slow by " + std::to_string(delay / 1ms) + " ms");
    // A slow peer is not entered in troubled, so slowness can overlap with other troubles. A delay
    // of zero ends it.
    peer->Delay(delay);
    Until(Below(200) * 1s, [slow = peer] { slow->Delay(0us); });
}

// Both copies of the instance lose all that they knew; its peers and the forwarding table stay.
void RandomNetwork::RestartRouter()
{
    LabRouter &router = AnyRouter();
    const Loop::Time away = AnyTime(200s);
    // IsBusy is asked first, so that a busy router is not marked. A mark set before giving up
    // would stay, as only the undoing below erases it.
    if (router.sim.supervisor.IsBusy() || !troubled.insert(&router).second)
        return;
    const LabInstance &instance = router.instances[AnyInstance(router)];
    const std::string name = router.Name() + "'s instance " + std::to_string(instance.Pid());
    Tell(name + " ends");
    for (const auto &end : router.sim.node.interfaces)
        hit.insert(end->link);
    // The standby goes too, or it could carry on with the state that is meant to be lost. Other
    // instances of the router are not touched.
    instance.first.Destroy();
    if (instance.standby)
        instance.standby->Destroy();
    // The instance is held by reference, so router.instances must not be rearranged before it
    // starts again.
    Until(away, [this, &router, &instance, name] {
        Tell(name + " starts");
        troubled.erase(&router);
        router.sim.supervisor.Start(instance.first, instance.standby);
    });
}

// Another instance of a router gets one end of the link, if any end has one. Its LSPs end before.
bool RandomNetwork::PassOn(const Link &link)
{
    // Takes the first end whose router has more than one instance and stops there. False means
    // that neither end could pass on anything and that nothing was changed.
    for (const Interface *end : link.Ends()) {
        const LabRouter &router = lab[end->node->name];
        if (router.instances.size() <= 1)
            continue;
        const size_t owner = AnyInstance(router);
        Tell(router.Name() + "'s interface " + std::to_string(end->index) + " passes to instance " +
             std::to_string(router.instances[owner].Pid()));
        hit.insert(&link);
        // The router is only readable through the reference above, so it is looked up again by
        // name.
        PassInterface(lab[router.Name()], end->index, owner);
        return true;
    }
    return false;
}

void RandomNetwork::Verify()
{
    LabRouter &router = AnyRouter();
    if (troubled.contains(&router))
        return;
    const size_t instance = AnyInstance(router);
    Tell(router.Name() + "'s instance " + std::to_string(router.instances[instance].Pid()) + " verifies its state");
    VerifyInstance(router, instance);
}

// The standby takes over, because the master's board is lost or because it is told to. Its former master is the next
// standby. Much happens around that moment, of which the standby may not have heard.
void RandomNetwork::TakeOver()
{
    LabRouter &router = AnyRouter();
    const uint32_t pid = router.instances[AnyInstance(router)].Pid();
    // Half of the time, up to seven more events are strewn over the next second. The takeover
    // comes within 300 ms, so some can fall before it and some after. Things may change until
    // then, which is why ChangeMaster checks the conditions itself.
    if (OneIn(2))
        Hurry(router);
    lab.world.loop.After(AnyTime(300ms), [this, &router, pid] { ChangeMaster(router, pid); });
}

void RandomNetwork::Hurry(LabRouter &router)
{
    // If a hurry is running, the router replaces the former one in hurried, but no more events are
    // added and the first timer still clears it. With A at 0 s and B at 0.4 s, B is the hurried
    // one until 1 s.
    if (std::exchange(hurried, &router))
        return;
    for (size_t count = Below(8); count > 0; count--)
        lab.world.loop.After(AnyTime(1s), [this] {
            // Asked when the event is due, since calm may have begun after it was scheduled.
            if (!isCalm)
                Pick(events);
        });
    lab.world.loop.After(1s, [this] { hurried = nullptr; });
}

void RandomNetwork::ChangeMaster(LabRouter &router, uint32_t pid)
{
    Supervisor &supervisor = router.sim.supervisor;
    // BFD hears of a new master from fault detection, and only while that is there.
    const bool isBusy = supervisor.IsBusy() || troubled.contains(&router) || troubled.contains(&router.gfd);
    if (isCalm || isBusy || !supervisor.IsProtected(pid))
        return;
    switchovers++;
    const std::string name = router.Name() + "'s instance " + std::to_string(pid);
    // A change of roles leaves both copies running, so nothing has to be brought back. A lost
    // master needs ReturnBoard later.
    if (OneIn(2)) {
        Tell(name + " changes its roles");
        supervisor.SwitchOver(pid);
        return;
    }
    Tell(name + " loses its master");
    supervisor.FailMaster(pid, AnyTime(3s));
    // Until ReturnBoard erases it, this mark holds off RestartRouter, RestartStandby, Verify and
    // another ChangeMaster on this router.
    troubled.insert(&router);
    Until(AnyTime(200s), [this, &router, pid] { ReturnBoard(router, pid); });
}

void RandomNetwork::ReturnBoard(LabRouter &router, uint32_t pid)
{
    Supervisor &supervisor = router.sim.supervisor;
    if (supervisor.IsBusy()) { // the standby has not taken over yet
        // The board may be due before the takeover is done, as the two times are drawn
        // independently. It then tries again each second, and the router stays marked meanwhile.
        lab.world.loop.After(1s, [this, &router, pid] { ReturnBoard(router, pid); });
        return;
    }
    Tell(router.Name() + "'s lost board is back");
    troubled.erase(&router);
    supervisor.RestartSlave(pid);
}

void RandomNetwork::RestartStandby()
{
    LabRouter &router = AnyRouter();
    // With a takeover under way or a board lost, the standby may be the only copy left, so it is
    // not restarted then.
    if (!router.standby || router.sim.supervisor.IsBusy() || troubled.contains(&router))
        return;
    const uint32_t pid = router.instances[AnyInstance(router)].Pid();
    Tell("the standby of " + router.Name() + "'s instance " + std::to_string(pid) + " starts anew");
    router.sim.supervisor.RestartSlave(pid);
}
