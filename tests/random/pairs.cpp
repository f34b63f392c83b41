/*
 * Sends one LSP from A across a small network, lets two events strike it a given time apart and
 * judges whether its packet came through as the protection promises. The network number selects
 * map and protection, the pair number both events and the delay. Whenever a label controller has
 * served, Follow traces the packet again; Judge makes a fault of a loss or a stray that lasted too
 * long, and Promise settles after an event what may be expected from then on. Judge has to run
 * before anything changes the promise or the packet's state, because it measures the time that
 * ends there. Faults gather as text, and an empty text means success.
 */
#include "tests/random/pairs.h"

#include <algorithm>
#include <sstream>

#include "include/rsvp_local.h"
#include "lab/configure.h"
#include "lab/trace.h"
#include "tests/random/peers.h"
#include "tests/random/verdict.h"

using namespace std::chrono_literals;

// The pair number modulo kDelays selects one of these; Run cuts it to seven refresh periods.
static constexpr Loop::Time kBetween[PairOfFailures::kDelays] = {0ms, 1ms, 30ms, 300ms, 3s, 12s, 40s, 200s};
static constexpr Loop::Time kBlink = 100ms; // for so long a packet may be lost at any time
static constexpr Loop::Time kSettling = 1s; // after which it shows what an event has ended
// The bypass that starts at hop n of the LSP has the number 100 + n, so that of the second router
// is 101.
static constexpr uint16_t kTunnel = 1, kOtherTunnel = 2, kFirstBypass = 100;

struct PairOfFailures::Map {
    const char *name;
    const char *links;
    // Hop 0 is the ingress A and hop number "hops" the egress: on the square, with 2 hops, B is
    // hop 1 and C hop 2.
    size_t hops;       // of the LSP, over the first routers
    const char *via;   // these without its ends
    const char *other; // where it goes when it is moved
};

struct PairOfFailures::Protection {
    enum Backup { Bypass, Automatic, Detour };
    const char *name;
    Backup backup;
    bool isForNodes;
    bool hasCspf;
    bool hasHello;
    bool hasBfd;
    // Switches on both summary refresh and reliable delivery.
    bool isReliable;
};

// clang-format off
const PairOfFailures::Map PairOfFailures::kMaps[] = {
    {"square",   "A-B-C A-D-C B-D",                 2, "B",   "D"},
    {"rails",    "A-B-C-D E-F-G-H A-E B-F C-G D-H", 3, "B-C", "E-F-G-H"},
    {"ring",     "A-B-C-D-E-F-A B-F C-E",           3, "B-C", "F-E"},
    {"parallel", "A-B-C-D B-C C-D B-E-D E-C A-E",   3, "B-C", "E"},
};
// The position in this table and in kMaps makes up the network number, so a new row changes what
// the existing numbers stand for.
const PairOfFailures::Protection PairOfFailures::kProtections[] = {
    // name                       backup                 nodes  cspf   hello  bfd    reliable
    {"link",                      Protection::Bypass,    false, false, true,  false, false},
    {"link, path computation",    Protection::Bypass,    false, true,  false, true,  true},
    {"node",                      Protection::Bypass,    true,  false, true,  false, true},
    {"node, path computation",    Protection::Bypass,    true,  true,  false, true,  false},
    {"node, nobody looks",        Protection::Bypass,    true,  false, false, false, false},
    {"automatic link",            Protection::Automatic, false, true,  true,  false, false},
    {"automatic node",            Protection::Automatic, true,  true,  true,  true,  true},
    {"link detour",               Protection::Detour,    false, false, true,  false, false},
    {"node detour",               Protection::Detour,    true,  false, false, true,  true},
};
// The constructor makes the choices in this order, so pair numbers depend on it. The second column
// says how many targets an event has.
const PairOfFailures::Event PairOfFailures::kEvents[] = {
    {"link",              EachLink,    &PairOfFailures::FailLink},
    {"router",            EachTransit, &PairOfFailures::FailRouter},
    {"silent link",       EachLink,    &PairOfFailures::SilenceLink},
    {"silent router",     EachTransit, &PairOfFailures::SilenceRouter},
    {"BFD",               EachHop,     &PairOfFailures::FailBfd},
    {"bypass withdrawn",  EachHop,     &PairOfFailures::WithdrawBypass},
    {"no protection",     Once,        &PairOfFailures::WithdrawProtection},
    {"move",              Once,        &PairOfFailures::Move},
    {"tear",              Once,        &PairOfFailures::Tear},
    {"preemption",        EachTransit, &PairOfFailures::Preempt},
    {"other LSP",         Once,        &PairOfFailures::AddOther},
    {"tunnel manager",    EachHop,     &PairOfFailures::RestartTem},
    {"label controller",  EachHop,     &PairOfFailures::RestartLsc},
};
// clang-format on

size_t PairOfFailures::NetworkCount()
{
    return std::size(kMaps) * std::size(kProtections);
}

static std::string NameOfLink(const Link &link)
{
    return link.Ends()[0]->node->name + "-" + link.Ends()[1]->node->name;
}

// The quotient selects the map and the remainder the protection: with nine protections, network 13
// is map 1, "rails", with protection 4, "node, nobody looks".
PairOfFailures::PairOfFailures(size_t network, size_t pair, std::chrono::seconds refreshPeriod, std::FILE *out,
                               Loop::Time debugAt)
    : map(kMaps[network / std::size(kProtections)]), protection(kProtections[network % std::size(kProtections)]),
      number(pair), refresh(refreshPeriod), story(lab, out), lab(map.links)
{
    for (const Event &event : kEvents) {
        const size_t targets = event.target == EachLink      ? lab.world.network.Links().size()
                               : event.target == EachTransit ? map.hops - 1
                               : event.target == EachHop     ? map.hops
                                                             : 1;
        // Without BFD sessions there is nothing to fail, and only configured bypasses, which
        // OfferBypass creates, can be withdrawn and offered again.
        const bool isPossible =
            (event.make != &PairOfFailures::FailBfd || protection.hasBfd) &&
            (event.make != &PairOfFailures::WithdrawBypass || protection.backup == Protection::Bypass);
        // Transit routers count from 1, as hop 0 is the ingress; the comparison adds that 1.
        for (size_t target = 0; isPossible && target < targets; target++)
            choices.push_back({&event, target + (event.target == EachTransit)});
    }
    story.Listen();
    story.DebugAt(debugAt);
    for (const auto &router : lab.Routers())
        router->lsc.onServed = [this, told = std::move(router->lsc.onServed)] {
            // The handler that was there before still runs, and runs first.
            if (told)
                told();
            Follow();
        };
}

std::string PairOfFailures::NetworkName(size_t network)
{
    return kMaps[network / std::size(kProtections)].name + std::string(", ") +
           kProtections[network % std::size(kProtections)].name;
}

size_t PairOfFailures::PairCount() const
{
    // On the square with the protection "link" there are 23 choices, which makes 23 * 23 * 8 =
    // 4232 pairs. An event may also be paired with itself.
    return choices.size() * choices.size() * kDelays;
}

std::string PairOfFailures::NameOf(const Choice &choice)
{
    const Target target = choice.event->target;
    return choice.event->name + (target == Once       ? ""
                                 : target == EachLink ? " " + NameOfLink(LinkAt(choice.target))
                                                      : " " + Hop(choice.target).Name());
}

// Reduces a trace to its way, such as "ABC". This works because the routers on the maps are named
// by single capital letters.
static std::string RoutersOn(const std::string &trace)
{
    std::string names;
    for (char letter : trace)
        if (letter >= 'A' && letter <= 'Z')
            names += letter;
    return names;
}

std::string PairOfFailures::Run()
{
    // The number must be below PairCount(). With 23 choices, 1003 gives 1003 / 8 = 125, hence
    // choice 125 / 23 = 5, then choice 125 % 23 = 10, and delay 1003 % 8 = 3, which is 300 ms.
    const Choice first = choices[number / kDelays / choices.size()];
    const Choice second = choices[number / kDelays % choices.size()];
    // With a refresh period of 5 s, both 40 s and 200 s become 35 s.
    const Loop::Time between = std::min<Loop::Time>(kBetween[number % kDelays], 7 * refresh);
    Configure();
    route = RouteOver(map.via);
    Signal();
    lab.RunFor(2 * refresh);
    const std::string wayBefore = RoutersOn(trace), protectionBefore = lab["A"].tem.RecordedProtection(lsp);
    // Without this check, a pair whose LSP never had protection could pass without having tested
    // anything.
    if (packet != Packet::Delivered || protectionBefore.empty())
        Fault("nothing to protect: " + trace);
    CheckRecord();

    Make(first);
    lab.RunFor(between);
    Make(second);
    lab.RunFor(7 * refresh);
    Mend();
    faults += FaultsAfterQuietSpell(lab, refresh, [this] { MoveRepaired(); });
    Judge();
    CheckRecord();
    const auto protectionNow = [this] { return lab["A"].tem.RecordedProtection(lsp); };
    // Only on its old way can the LSP be expected to have its old protection; after a move, others
    // protect it.
    if (RoutersOn(trace) == wayBefore && // a lost detour is tried again ever more seldom
        !lab.RunUntil([&] { return protectionNow() == protectionBefore; }, 5min))
        Fault("protected by " + protectionNow() + " in place of " + protectionBefore);

    // From here on the LSP is taken down on purpose, so its loss must not count. Automatic
    // bypasses are limited to none before the deletion, or new ones could take the place of those
    // deleted.
    isPromised = false;
    for (const auto &router : lab.Routers()) {
        BypassManager &bypasses = router->tem.bypasses;
        bypasses.LimitAutomatic(0);
        while (!bypasses.Tunnels().empty())
            bypasses.Delete(bypasses.Tunnels().begin()->first);
        router->tem.DeleteAll();
    }
    faults += FaultsAtTheEnd(lab);
    if (faults.empty())
        return "";
    return "pair " + std::to_string(number) + ", " + NameOf(first) + ", then " + NameOf(second) + " after " +
           std::to_string(between / 1ms) + " ms:\n" + faults;
}

// The network

void PairOfFailures::Configure()
{
    const bool isAutomatic = protection.backup == Protection::Automatic;
    ConfigureAll(lab, GlobalConfig{.hello = protection.hasHello,
                                   .srefresh = protection.isReliable,
                                   .reliable = protection.isReliable,
                                   .refreshSeconds = static_cast<uint16_t>(refresh.count()),
                                   .bfd = protection.hasBfd,
                                   .detour = protection.backup == Protection::Detour});
    ConfigureLinks(lab, InterfaceConfig{.hello = protection.hasHello});
    if (protection.hasCspf)
        ConfigureAll(lab, CspfConfig{});
    if (isAutomatic)
        ConfigureAll(lab, TeSiteConfig{.autoFrr = protection.isForNodes ? RSVP_AUTO_FRR_NODE : RSVP_AUTO_FRR_LINK});
    // The ingress has to try again by itself, as nothing in Mend signals an LSP that failed on the
    // way.
    for (const auto &router : lab.Routers())
        router->tem.onFailure = TunnelManager::OnFailure::Retry;
    lab.RunFor(10s);
    for (size_t hop = 0; protection.backup == Protection::Bypass && hop < map.hops; hop++)
        OfferBypass(hop);
    lab.RunFor(1s);
}

// Around the next router where there is one after it, otherwise around the link.
void PairOfFailures::OfferBypass(size_t hop)
{
    const Node &next = Hop(hop + 1).sim.node;
    // On the rails with node protection, A's bypass avoids B and merges at C. C has only the
    // egress D after it, so its bypass avoids just the link and merges at D.
    const Node &merge = protection.isForNodes && hop + 1 < map.hops ? Hop(hop + 2).sim.node : next;
    const auto isAround = [&](const ::Hop &each) {
        // The next router may be entered only if it is the merge point, and then not straight from
        // here. This also rules out a second link between the two, so on the map "parallel" B's
        // bypass to C goes through E.
        return each.in->node != &next || (&merge == &next && each.out->node != &Hop(hop).sim.node);
    };
    const auto way = lab.world.network.Route(Hop(hop).sim.node, merge, isAround);
    if (!way)
        return;
    // Only the routers strictly between both ends are named, as in "E-F-G" for a bypass from A to
    // C on the rails.
    std::string via;
    for (const ::Hop &each : *way)
        if (each.in->node != &merge)
            via += (via.empty() ? "" : "-") + each.in->node->name;
    Hop(hop).tem.bypasses.Create(
        {.to = merge.name, .via = via, .protects = next.name, .tunnel = static_cast<uint16_t>(kFirstBypass + hop)});
}

// The explicit route along these routers, one incoming address for each hop. It is empty if the
// way would pass a router twice, and callers take that as no way at all.
std::vector<RouteHop> PairOfFailures::RouteOver(const char *via)
{
    std::vector<RouteHop> hops;
    std::set<const Node *> passed{&lab["A"].sim.node};
    for (const ::Hop &hop : lab["A"].tem.WayTo(Hop(map.hops).sim.node.routerId, via)) {
        if (!passed.insert(hop.in->node).second) // around a link that is down
            return {};
        hops.push_back({hop.in->addresses.front().ip});
    }
    return hops;
}

// Serves for the first setup, for the setup after Tear and for a change of protection. It keeps
// the present LSP ID and route, so a change of protection concerns the LSP that is already there.
void PairOfFailures::Signal()
{
    LspSpec spec{.to = Hop(map.hops).Name(), .tunnel = kTunnel, .id = lsp.id, .recordsRoute = true, .route = route};
    if (protection.isForNodes)
        spec.flags |= LspSpec::kNodeProtection;
    const bool hasDetours = protection.backup == Protection::Detour;
    const FastReroute wish{.methods = hasDetours ? FastReroute::kOneToOne : FastReroute::kFacility};
    lsp = lab["A"].tem.Create(isProtected ? Protected(spec, wish) : spec);
}

// Events

void PairOfFailures::Make(const Choice &choice)
{
    // The time so far is judged by the old promise. Then the event changes the state, SetLinks
    // carries it over to the links, and only then can Promise see what is left.
    Judge();
    story.Tell(NameOf(choice));
    (this->*choice.event->make)(choice.target);
    SetLinks();
    Promise();
}

void PairOfFailures::Mend()
{
    Judge();
    story.Tell("all is mended");
    down.clear();
    silent.clear();
    withoutBfd.clear();
    SetLinks();
    // WithdrawProtection toggles, so it may be called only if protection is off now. A move is not
    // undone: the LSP stays on the way it has.
    if (!isProtected)
        WithdrawProtection(0);
    for (size_t hop = 0; protection.backup == Protection::Bypass && hop < map.hops; hop++)
        if (!Hop(hop).tem.bypasses.Tunnels().contains(static_cast<uint16_t>(kFirstBypass + hop)))
            OfferBypass(hop);
    Promise();
}

// The same event twice on one target cancels itself: a link that fails and is hit again 3 s later
// is up again.
void PairOfFailures::Toggle(std::set<const void *> &which, const void *what)
{
    if (!which.insert(what).second)
        which.erase(what);
}

// The sets hold links and nodes alike, so a node in one stands for all its links. What is put in
// must be the address of the Node itself, as the comparison is by bare pointer.
static bool IsAny(const std::set<const void *> &which, const Link &link)
{
    return which.contains(&link) ||
           std::ranges::any_of(link.Ends(), [&](const Interface *end) { return which.contains(end->node); });
}

// Derives the state of every link from the sets down, silent and withoutBfd, so it can run after
// any event, also one that changed none of them.
void PairOfFailures::SetLinks()
{
    for (const auto &link : lab.world.network.Links()) {
        const bool isSilent = IsAny(silent, *link);
        if (!isSilent)
            unnoticed.erase(link.get());
        else if (!link->IsSilent() && !protection.hasBfd &&
                 !std::ranges::all_of(link->Ends(), [this](auto *end) { return HasHello(lab[end->node->name], *end); }))
            unnoticed.insert(link.get());
        link->Loss(isSilent);
        IsAny(down, *link) ? link->Down() : link->Up();
        // BFD fails at both ends of a silent link, but also on a link in withoutBfd, whose packets
        // still pass.
        const bool isLost = link->IsSilent() || withoutBfd.contains(link.get());
        link->Route(!isLost);
        for (const Interface *end : link->Ends()) {
            Bfd &bfd = lab[end->node->name].bfd;
            const uint32_t neighbour = link->Receiver(*end, 0)->addresses.front().ip;
            isLost ? bfd.Fail(neighbour) : bfd.Mend(neighbour);
        }
    }
}

void PairOfFailures::WithdrawBypass(size_t hop)
{
    const auto tunnel = static_cast<uint16_t>(kFirstBypass + hop);
    if (Hop(hop).tem.bypasses.Tunnels().contains(tunnel))
        Hop(hop).tem.bypasses.Delete(tunnel);
    else
        OfferBypass(hop);
}

void PairOfFailures::WithdrawProtection(size_t)
{
    isProtected = !isProtected;
    Signal();
}

void PairOfFailures::Move(size_t)
{
    isMoved = !isMoved;
    MoveToOwnWay();
}

void PairOfFailures::MoveToOwnWay()
{
    const char *via = isMoved ? map.other : map.via;
    const std::vector<RouteHop> next = RouteOver(via);
    // A move needs a way without a loop and an LSP that is up. Otherwise route stays as it was,
    // and a later Signal uses the last way that was really taken.
    if (next.empty() || !lab["A"].tem.IsUp(lsp))
        return;
    route = next;
    lsp = lab["A"].tem.Move(lsp, via);
}

// An LSP stays on its bypass until its ingress moves it.
void PairOfFailures::MoveRepaired()
{
    // The flag "local protection in use" of the RRO. One router that reports it is enough for a
    // move.
    constexpr uint32_t kInUse = 0x02;
    if (std::ranges::any_of(RecordedFlags(), [](const auto &hop) { return (hop.second & kInUse) != 0; }))
        MoveToOwnWay();
}

void PairOfFailures::Tear(size_t)
{
    // Nothing sets this back, so from now on a lost packet is no fault in this run, but one that
    // goes astray still is.
    isEnded = true;
    lab["A"].tem.Delete(lsp);
    lab.world.loop.After(1s, [this] { Signal(); });
}

void PairOfFailures::Preempt(size_t hop)
{
    isEnded = true;
    Hop(hop).lsc.Preempt(lsp);
}

// It may get the labels that the first one has left.
void PairOfFailures::AddOther(size_t)
{
    lab["A"].tem.CreateMany({.to = Hop(map.hops).Name(), .tunnel = kOtherTunnel, .route = route}, 3);
}

void PairOfFailures::RestartLsc(size_t hop)
{
    Hop(hop).lsc.Restart();
    // Promise, which runs after the event, takes the later of this and its own time, so these 10 s
    // are not cut short.
    graceUntil = lab.world.loop.Now() + 10s; // nobody switches meanwhile
}

// The packet

std::string PairOfFailures::TracePacket(const std::set<const Link *> *lost)
{
    // Traces the packet as it is forwarded now or, given the links that are lost, as it would go
    // once they are repaired around. While a move is under way both LSPs of the tunnel may be up,
    // and one that arrives is enough. A '|' in the text marks a packet that does not arrive.
    std::string text = "| no LSP";
    TunnelManager &tem = lab["A"].tem;
    for (const Lsp &each : tem.WantedLsps()) {
        if (each.tunnel != kTunnel || !tem.IsUp(each))
            continue;
        text = lost ? TraceRepaired(lab, each, *lost) : lab.Trace(each);
        if (text.find('|') == text.npos)
            break;
    }
    return text;
}

// Whoever has lost protection keeps only what is in use already.
bool PairOfFailures::IsPromised()
{
    // An LSP without protection has nothing to switch to when BFD fails, even though its packets
    // would still pass.
    if (isEnded || (!isProtected && !withoutBfd.empty()))
        return false;
    std::set<const Link *> lost;
    // Silent links that nobody can notice are left out, because no router will switch away from
    // them.
    for (const auto &link : lab.world.network.Links())
        if (!link->IsUp() || (link->IsSilent() && !unnoticed.contains(link.get())) || withoutBfd.contains(link.get()))
            lost.insert(link.get());
    return TracePacket(isProtected ? &lost : nullptr).find('|') == std::string::npos;
}

// The merge point lives by the state of its PLR and ends with it, also when another router has repaired the LSP around
// that PLR meanwhile. By then the ingress has moved it.
bool PairOfFailures::IsPlrSilent()
{
    // Starts behind the ingress, so only transit routers are examined.
    for (size_t hop = 1; hop < map.hops; hop++) {
        const CrossConnect *xc = Hop(hop).lsc.Find(lsp);
        if (xc && silent.contains(&Hop(hop).sim.node) &&
            std::ranges::any_of(xc->outs, [](const OutSegment &out) { return out.bypass && out.bypass->isInUse; }))
            return true;
    }
    return false;
}

void PairOfFailures::Promise()
{
    // What the event before has ended may still look whole.
    const Loop::Time now = lab.world.loop.Now();
    // If the last event left no promise, one that follows 300 ms later gets none either; after 3 s
    // the trace is trusted again.
    const bool isEnding = !isPromised && now - lastEvent < kSettling;
    lastEvent = now;
    isPromised = !isEnding && IsPromised();
    // Beyond this time, a loss that begins is excused, as the state from the silent PLR runs out.
    promisedUntil = IsPlrSilent() ? now + 5 * refresh : Loop::Time::max();
    const bool isAnySilent = !silent.empty() || !withoutBfd.empty();
    // The time to find out a silent loss: 1 s with BFD, 15 s with hellos. A link that goes down
    // gets none.
    graceUntil = std::max(graceUntil, now + (!isAnySilent ? 0s : protection.hasBfd ? 1s : 15s));
    Follow();
}

void PairOfFailures::Follow()
{
    std::string text = TracePacket();
    const auto tells = [&text](const char *loss) { return text.find(loss) != std::string::npos; };
    const Packet now = !tells("|")                           ? Packet::Delivered
                       : tells("| label") || tells("| loop") ? Packet::Astray
                                                             : Packet::Lost;
    // The old state is judged before it is overwritten. A new trace with the same outcome leaves
    // the start time alone, so a loss that changes its shape still counts as one.
    if (now != packet) {
        Judge();
        packet = now;
        since = lab.world.loop.Now();
    }
    trace = std::move(text);
    // Until a silent loss is found out, the first repair may cost the LSP its protection against the second.
    if (isPromised && lab.world.loop.Now() < graceUntil && !trace.starts_with('|'))
        isPromised = IsPromised();
}

// A stray packet is a fault after 100 ms, promise or not. A lost one needs a promise, and its 100
// ms start only when the grace is over: with 15 s of grace, a loss from the start is excused up to
// 15.1 s.
void PairOfFailures::Judge()
{
    const Loop::Time now = lab.world.loop.Now();
    const bool isFault = packet == Packet::Astray ? now - since > kBlink
                                                  : packet == Packet::Lost && isPromised && since < promisedUntil &&
                                                        now - std::max(since, graceUntil) > kBlink;
    if (!isFault)
        return;
    Fault("for " + std::to_string((now - since) / 1ms) + " ms, the packet went " + trace);
    // One loss is reported once, until another event renews the promise. The new start time keeps
    // a lasting stray from being reported at every call.
    isPromised = false;
    since = now;
}

void PairOfFailures::Fault(const std::string &text)
{
    story.Tell("fault: " + text);
    faults += text + "\n";
}

// Of each router that says something of its protection in the RRO.
std::map<std::string, uint32_t> PairOfFailures::RecordedFlags()
{
    std::map<std::string, uint32_t> flags;
    std::istringstream record(lab["A"].tem.RecordedProtection(lsp));
    // The text holds pairs of an address and hexadecimal flags. A router may appear with several
    // addresses, so its flags are combined.
    for (std::string address, value; record >> address >> value;)
        flags[lab.world.network.Owner(ParseAddress(address))->node->name] |=
            static_cast<uint32_t>(std::stoul(value, nullptr, 16));
    return flags;
}

void PairOfFailures::CheckRecord()
{
    std::map<std::string, uint32_t> flags = RecordedFlags();
    const std::string way = RoutersOn(trace);
    // The last router on the way has nothing to protect. The sum on the left keeps an empty way
    // from wrapping round.
    for (size_t hop = 0; hop + 1 < way.size(); hop++) {
        const std::string name(1, way[hop]);
        const std::string backup = TraceBackup(lab, lab[name], lsp);
        const bool works = !backup.empty() && backup.find('|') == backup.npos;
        const bool sparesNode = works && RoutersOn(backup).find(way[hop + 1]) == std::string::npos;
        constexpr uint32_t kAvailable = 0x01, kNode = 0x08;
        // A router missing from the record counts as saying 0. "Available" must match a backup
        // that works, in both directions. The node flag is wrong if the backup fails or passes the
        // next router, but leaving it out is no fault.
        if (works != ((flags[name] & kAvailable) != 0) || (!sparesNode && (flags[name] & kNode) != 0))
            Fault(name + " says " + std::to_string(flags[name]) + " of its protection, which is " + backup);
    }
}
