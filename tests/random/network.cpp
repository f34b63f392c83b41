/*
 * Puts a network of routers through a random life that follows from one seed, and reports the
 * first faults it finds. The constructor draws which troubles may occur, configures the routers
 * and starts them. Run then builds bypasses and tunnels and goes through spells: weighted events
 * upset the network, Calm ends the troubles, the state is judged, and a strike follows. Troubles
 * leave their cure with Until, so that a timer or Calm ends them. Packet fates have a generator of
 * their own, apart from the one that picks the events.
 */
#include "tests/random/network.h"

#include <algorithm>

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "include/rsvp_local.h"
#include "lab/packet_text.h"
#include "lab/te_link.h"
#include "platform/host.h"
#include "tests/random/verdict.h"

using namespace std::chrono_literals;

// S and its link to B must stay last in both maps: AnyRouter and AnyLink leave out the last router
// and the last link, and Configure takes the last link down before the start.
static constexpr const char *kMap = "A-B-C-D-E-F-A G-A G-B G-D G-E B-F S-B";
static constexpr const char *kMapWithParallelLinks = "A-B-C-D-E-F-A G-A G-B G-D G-E B-F B-C D-G S-B";

// clang-format off
const RandomNetwork::Choice RandomNetwork::kKinds[] = {
    {"plain",      3, &RandomNetwork::AddPlain},
    {"loose",      2, &RandomNetwork::AddLoose},
    {"facility",   4, &RandomNetwork::AddFacility},
    {"one-to-one", 2, &RandomNetwork::AddOneToOne},
    {"tree",       1, &RandomNetwork::AddTree},
    {"gmpls",      1, &RandomNetwork::AddGmpls},
};
// The name is what the setup can rule out, and the weight counts against the others that are kept:
// with only create (8) and cut (2) left, eight picks in ten create a tunnel.
const RandomNetwork::Choice RandomNetwork::kEvents[] = {
    {"create",     8, &RandomNetwork::AddTunnel},
    {"delete",     6, &RandomNetwork::DeleteTunnel},
    {"move",       6, &RandomNetwork::MoveTunnel},
    {"graft",      6, &RandomNetwork::ChangeTree},
    {"bypass",     2, &RandomNetwork::AddBypass},
    {"resignal",   3, &RandomNetwork::ChangeBypass},
    {"preempt",    4, &RandomNetwork::Preempt},
    {"refuse",     2, &RandomNetwork::Refuse},
    {"loss",       3, &RandomNetwork::Lose},
    {"delay",      3, &RandomNetwork::Delay},
    {"duplicate",  3, &RandomNetwork::Duplicate},
    {"flap",       5, &RandomNetwork::Flap},
    {"cut",        2, &RandomNetwork::CutForLong},
    {"cut-off",    1, &RandomNetwork::CutOff},
    {"te-link",    1, &RandomNetwork::FlapTeLink},
    {"silence",    2, &RandomNetwork::SilenceLink},
    {"one-way",    1, &RandomNetwork::SilenceOneWay},
    {"bfd",        1, &RandomNetwork::FailBfd},
    {"restart",    3, &RandomNetwork::RestartPeer},
    {"ifm",        1, &RandomNetwork::RestartInterfaceManager},
    {"slow",       2, &RandomNetwork::SlowPeer},
    {"reboot",     1, &RandomNetwork::RestartRouter},
    {"passes",     1, &RandomNetwork::MoveInterface},
    {"verify",     1, &RandomNetwork::Verify},
    {"takeover",   2, &RandomNetwork::TakeOver},
    {"standby",    1, &RandomNetwork::RestartStandby},
    {"config",     3, &RandomNetwork::ChangeRecord},
    {"interface",  2, &RandomNetwork::ChangeInterface},
};
// The first entry has a second role. It is what remains when the draw, or the handshake in
// ChooseKeys, leaves no other strike.
const RandomNetwork::Choice RandomNetwork::kStrikes[] = {
    {"flap",    2, &RandomNetwork::Flap},
    {"silence", 1, &RandomNetwork::SilenceLink},
    {"one-way", 2, &RandomNetwork::SilenceOneWay},
    {"passes",  2, &RandomNetwork::MoveInterface},
    {"cut-off", 1, &RandomNetwork::CutOff},
    {"bfd",     1, &RandomNetwork::FailBfd},
};
// clang-format on

// Of one seed in three, half the routers have two instances.
static std::vector<std::string> Instances(const RandomSetup &setup)
{
    // A generator of its own, so that ruling out the split does not shift the draws that decide
    // everything else.
    std::mt19937_64 random(setup.seed * 7);
    std::vector<std::string> instances;
    if (random() % 3 != 0 || !setup.Allows("split"))
        return instances;
    for (char router = 'A'; router <= 'G'; router++) {
        // A line such as "C: A D" names neighbours by chance, whether or not there is a link to
        // them. The names are drawn before it is known whether the router gets the line at all, so
        // each router uses eight draws.
        std::string links = std::string(1, router) + ":";
        for (char neighbour = 'A'; neighbour <= 'G'; neighbour++)
            links += random() % 2 == 0 ? std::string(" ") + neighbour : "";
        if (random() % 2 == 0)
            instances.push_back(links);
    }
    return instances;
}

// Of one seed in four, two pairs of routers have two links.
static const char *Map(const RandomSetup &setup)
{
    std::mt19937_64 random(setup.seed * 5);
    return random() % 4 == 0 && setup.Allows("parallel") ? kMapWithParallelLinks : kMap;
}

// Without, the same things happen: so one sees whether a fault has to do with the second copy.
static bool HasStandby(const RandomSetup &setup)
{
    return setup.Allows("copies");
}

// The choices are drawn before Configure, since ChooseKeys may still take a strike away. Listening
// begins before Configure too, because that is where the lab starts and the first packets are
// sent.
RandomNetwork::RandomNetwork(const RandomSetup &wanted)
    : Chance(wanted.seed), setup(wanted), fates(~wanted.seed), instances(Instances(wanted)), story(lab, wanted.story),
      watch(lab, story), lab(Map(wanted), {.hasStandby = HasStandby(wanted),
                                           .instances = instances,
                                           .isAtWork = false,
                                           .isRecorded = false,
                                           .seed = wanted.seed})
{
    for (const std::string &further : instances)
        Tell("another instance " + further);
    kinds = Allowed(kKinds);
    events = Allowed(kEvents);
    strikes = Allowed(kStrikes);
    Listen();
    Configure();
}

// Chance

// The last router and the last link are the stranger's. One of another make runs no instance.
LabRouter &RandomNetwork::AnyRouter()
{
    const size_t count = lab.Routers().size() - 1;
    LabRouter &router = *lab.Routers()[Below(count)];
    if (router.instances.empty())
        return AnyRouter();
    // While a router is hurried, two in three of the draws that hit another one go to it instead.
    // With seven routers that makes 1/7 + 6/7 * 2/3 = 5/7 of all draws.
    return !hurried || &router == hurried || OneIn(3) ? router : lab[hurried->Name()];
}

LabRouter &RandomNetwork::AnyIngress()
{
    // The router of another make is not found by AnyRouter, as it runs no instance. With the eight
    // routers of the map it is the ingress in one case of eight.
    return other && OneIn(lab.Routers().size()) ? other->Place() : AnyRouter();
}

Link &RandomNetwork::AnyLink()
{
    const auto &links = lab.world.network.Links();
    for (;;) {
        Link &link = *links[Below(links.size() - 1)];
        const auto isThere = [this](const Interface *end) { return end->node == &hurried->sim.node; };
        // The test for a hurried router must come first, because isThere follows that pointer. A
        // link that does not touch the hurried router is taken only one time in three, otherwise
        // another is drawn.
        if (!hurried || std::ranges::any_of(link.Ends(), isThere) || OneIn(3))
            return link;
    }
}

// A seed goes without a third of the choices: a few troubles that come often meet in ways in which many do not.
std::vector<const RandomNetwork::Choice *> RandomNetwork::Allowed(std::span<const Choice> choices)
{
    std::vector<const Choice *> allowed;
    for (const Choice &choice : choices)
        if (!OneIn(3) && setup.Allows(choice.name))
            allowed.insert(allowed.end(), choice.weight, &choice);
    if (allowed.empty())
        allowed.push_back(&choices.front());
    return allowed;
}

size_t RandomNetwork::AnyInstance(const LabRouter &router)
{
    return router.instances.size() == 1 ? 0 : Below(router.instances.size());
}

void RandomNetwork::Pick(const std::vector<const Choice *> &choices)
{
    (this->*AnyOf(choices)->make)();
}

// A tree over the links that are up, grown at random: the way to each router that it reaches.
std::vector<RandomNetwork::Way> RandomNetwork::WaysFrom(LabRouter &root, const std::function<bool(const Hop &)> &mayUse)
{
    // The first entry is the root by itself and is cut off on return. Each round collects every
    // step from a router already reached to a new one and adds just one of them, so no router is
    // reached twice and the loop ends when no step is left.
    std::vector<Way> ways = {{&root}};
    for (;;) {
        std::vector<Way> longer;
        for (const Way &way : ways) {
            for (const auto &out : way.back()->sim.node.interfaces) {
                Interface *in =
                    out->IsUp() && out->link && out->link->IsRouted() ? out->link->Receiver(*out, 0) : nullptr;
                const auto endsThere = [in](const Way &each) { return &each.back()->sim.node == in->node; };
                if (in && in->IsUp() && std::ranges::none_of(ways, endsThere) && (!mayUse || mayUse({out.get(), in})))
                    longer.emplace_back(way).push_back(&lab[in->node->name]);
            }
        }
        if (longer.empty())
            return {ways.begin() + 1, ways.end()};
        // The last step found extends one of the latest ways, so taking it half the time gives
        // long chains such as A-B-C-D rather than a star around the root.
        ways.push_back(OneIn(2) ? longer.back() : AnyOf(longer));
    }
}

std::optional<RandomNetwork::Way> RandomNetwork::AnyWay(LabRouter &from, uint32_t to,
                                                        const std::function<bool(const Hop &)> &mayUse)
{
    // Each call grows a new tree, so asking twice may give two different ways. There is none if
    // the router cannot be reached over the links that may be used, or if it is the start itself.
    for (const Way &way : WaysFrom(from, mayUse))
        if (way.back()->sim.node.routerId == to)
            return way;
    return std::nullopt;
}

std::string RandomNetwork::Names(std::span<LabRouter *const> routers)
{
    std::string names;
    for (const LabRouter *router : routers)
        names += (names.empty() ? "" : "-") + router->Name();
    return names;
}

std::string RandomNetwork::NameOf(const Link &link)
{
    return link.Ends()[0]->node->name + "-" + link.Ends()[1]->node->name;
}

// The frame

bool RandomNetwork::Has(const char *setting, size_t oneIn)
{
    // The draw is made even if the setup rules the setting out. So a run without it has the same
    // draws up to here, and can be compared with the run that had it.
    return OneIn(oneIn) && setup.Allows(setting);
}

GlobalConfig RandomNetwork::AnyConfig()
{
    static constexpr uint16_t kRefreshSeconds[] = {10, 30};
    // Members are initialised in the order written, so that is also the order of the draws; moving
    // a line would give old seeds another configuration.
    return {.hello = !OneIn(4),
            .gracefulRestart = OneIn(2),
            .srefresh = !OneIn(3),
            .reliable = OneIn(2),
            .refreshSeconds = AnyOf(kRefreshSeconds),
            .bfd = OneIn(2),
            .detour = true};
}

static std::string Text(const GlobalConfig &config)
{
    std::string text = "refresh " + std::to_string(config.refreshSeconds);
    for (const auto &[name, isOn] : {std::pair{" hello", config.hello},
                                     {" restart", config.gracefulRestart},
                                     {" srefresh", config.srefresh},
                                     {" reliable", config.reliable},
                                     {" bfd", config.bfd}})
        text += isOn ? name : "";
    return text;
}

// GMPLS signalling goes to the LSR-ID, so the neighbour on a link with a key is a manual peer as well.
void RandomNetwork::ConfigureLinks(LabRouter &router, bool hasHello)
{
    for (const auto &end : router.sim.node.interfaces) {
        if (!end->link)
            continue;
        // The lookup adds an empty entry for a link without a key, and the empty key is what keeps
        // the peer from being configured below.
        const KeyConfig &key = keys[end->link];
        ::Configure(router, InterfaceConfig{.ifIndex = end->index, .hello = hasHello, .keys = key});
        if (!key.key.empty())
            ::Configure(router, PeerConfig{end->link->Receiver(*end, 0)->node->routerId, key});
    }
}

void RandomNetwork::ChooseKeys()
{
    // A stranger always brings the handshake, and then every link but its own gets a key. Without
    // a stranger, one link in three goes without.
    const bool hasHandshake = OneIn(2) || hasStranger;
    // A merge point takes the Path of a PLR that it has never met only after the handshake. The router that the repair
    // leaves out may be back before, and tear the LSP there.
    if (hasHandshake)
        std::erase_if(strikes, [](const Choice *choice) { return choice->make == &RandomNetwork::CutOff; });
    // The cut-off may have been the only strike allowed, and picking from an empty list is not
    // possible.
    if (strikes.empty())
        strikes.push_back(&kStrikes[0]);
    constexpr uint8_t kWindow = 128; // what is refreshed together may come over two bypasses, and in any order
    for (const auto &link : lab.world.network.Links()) {
        if (hasStranger ? link == lab.world.network.Links().back() : OneIn(3))
            continue;
        const std::string key = OneIn(2) ? "common" : NameOf(*link);
        keys[link.get()] = {.key = key, .handshake = hasHandshake, .windowSize = kWindow};
        Tell("link " + NameOf(*link) + " has the key " + key + (hasHandshake ? " with handshake" : ""));
    }
}

// It has no keys, and trees and bidirectional LSPs do not begin there.
void RandomNetwork::ChooseOther()
{
    // This has to come after ChooseKeys, whose keys it takes from the router's links, and before
    // ConfigureLinks, which would hand them to the neighbours.
    LabRouter &router = AnyRouter();
    for (const auto &end : router.sim.node.interfaces)
        keys.erase(end->link);
    // A bit survives only if both random numbers have it, so each habit comes with a chance of one
    // in four.
    const uint32_t habits = static_cast<uint32_t>(random() & random()) & OtherRouter::kAllHabits;
    other.emplace(lab, router.Name(), habits);
    // Behind a silent link, or a merge point that does not answer, its reservations end by their lifetime alone.
    if ((habits & OtherRouter::kRefreshesSlowly) != 0)
        healing += OtherRouter::kSlowRefresh * 21 / 4;
    Tell(router.Name() + " is of another make: " + OtherRouter::NamesOf(habits));
}

void RandomNetwork::Configure()
{
    static constexpr uint32_t kAutoFrr[] = {kAutoFrrOff, RSVP_AUTO_FRR_LINK, RSVP_AUTO_FRR_NODE, RSVP_AUTO_FRR_EITHER};
    GlobalConfig global = AnyConfig();
    const bool isMixed = Has("mixed", 3);
    const bool movesRepaired = OneIn(2);
    hasCrowd = Has("crowd", 3);
    hasStranger = Has("stranger", 5);
    if (Has("keys", 3) || hasStranger)
        ChooseKeys();
    if (Has("makes", 3) && !hasStranger)
        ChooseOther();
    lab.world.network.Links().back()->Down(); // the stranger's
    for (const auto &router : lab.Routers()) {
        const TeSiteConfig site{.autoFrr = AnyOf(kAutoFrr), .p2mpAutoFrr = OneIn(2)};
        const bool hasCspf = !OneIn(4);
        // With mixed settings each router draws its own configuration; otherwise all share the one
        // drawn above.
        if (isMixed)
            global = AnyConfig();
        // The longest period of all routers counts, since the judgement after a calm waits by it:
        // with routers at 10 and 30 seconds it is 30.
        refresh = std::max<Loop::Time>(refresh, std::chrono::seconds(global.refreshSeconds));
        ::Configure(*router, IdentityConfig{.egressLabel = static_cast<IdentityConfig::EgressLabel>(Below(3))});
        ::Configure(*router, global);
        ::Configure(*router, site);
        if (hasCspf)
            ::Configure(*router, CspfConfig{});
        ConfigureLinks(*router, global.hello);
        router->tem.onFailure = TunnelManager::OnFailure::Retry;
        router->tem.movesRepaired = movesRepaired;
        Tell(router->Name() + " has " + Text(global) + (hasCspf ? " cspf" : "") + " auto " +
             std::to_string(site.autoFrr) + (movesRepaired ? " moves" : ""));
    }
    if (Has("diagnosis", 3))
        Diagnose();
    // Everything above is in place before the routers start. Trees and TE links are added to the
    // running lab, and the records are noted last.
    lab.Start();
    EnableTrees(lab);
    AddTeLinks(lab);
    NoteRecords();
}

// Most routers tell the ingress of an LSP why it has failed.
void RandomNetwork::Diagnose()
{
    for (const auto &router : lab.Routers()) {
        if (OneIn(4))
            continue;
        ::Configure(*router, DiagnosisConfig{});
        Tell(router->Name() + " diagnoses");
    }
}

void RandomNetwork::Listen()
{
    for (const auto &link : lab.world.network.Links())
        link->OnPacket([this, &on = *link](const PacketEvent &packet) { return Fate(on, packet); });
    lab.world.network.Tap([this](const PacketEvent &packet) {
        const std::string_view bytes(reinterpret_cast<const char *>(packet.bytes.data()), packet.bytes.size());
        // The number depends on the bytes, the time and the order of all packets, so two runs of a
        // seed that part ways differ in it. It also picks about one packet in 500 for the
        // stranger, without a draw that would disturb other choices.
        fingerprint = fingerprint * 31 + std::hash<std::string_view>{}(bytes) + uint64_t(packet.time.count());
        if (hasStranger && fingerprint % 500 == 0 &&
            PacketText(packet.bytes).find("sender") == std::string::npos) // no PLR's
            overheard.emplace_back(packet.bytes.begin(), packet.bytes.end());
    });
    for (const auto &router : lab.Routers())
        router->tem.OnSend([this](const Bytes &message) { NoteRoutes(message); });
    story.Listen();
    watch.Listen();
    story.DebugAt(setup.debugAt);
    if (Has("backup loss", 3))
        lab.world.loop.Tap([this](const uint8_t *message) { return PassesBackup(message); });
}

// Messages between the two copies of an instance get lost, or come twice.
bool RandomNetwork::PassesBackup(const uint8_t *message)
{
    constexpr uint8_t kBackupPartner = 50; // sub-interface
    constexpr uint32_t kOneIn = 200;
    // Only messages for the partner copy can be lost or doubled. The begin of a batch is told even
    // in calm times, but after that a calm network lets all pass without drawing a fate.
    if (DMS_ZIB_MSG_GET_SUB_INTF(message) != kBackupPartner)
        return true;
    if (message[3] == RSVP_HAI_BATCH_BEGIN && (message[2] & RSVP_PEER_FLAG_RESPONSE) == 0)
        Tell("a batch for a standby begins");
    if (isCalm)
        return true;
    const uint64_t fate = fates() % kOneIn;
    if (fate == 0)
        Tell("a backup message is lost: type " + std::to_string(message[3]));
    // The channel repeats no begin of a task after its end, and this one would come behind it.
    if (fate == 1 && message[3] != RSVP_HAI_TASK_BEGIN) {
        Tell("a backup message comes twice: type " + std::to_string(message[3]));
        lab.world.loop.Post(DMS_MsgRecvCidGet(message), DMS_MsgRecvIidGet(message), DMS_ZIB_MSG_GET_INTF(message),
                            kBackupPartner, DMS_MsgSendCidGet(message), {message, DMS_MsgLenGet(message)});
    }
    // Only fate 0 stops the message. With fate 1 the original passes as well, next to the copy
    // posted above, so each trouble hits about one message in 200.
    return fate != 0;
}

PacketFate RandomNetwork::Fate(Link &link, const PacketEvent &packet)
{
    const Weather &now = weather[&link];
    // Zero percent is answered without a draw. With 10 percent, the rests 0 to 9 of a hundred
    // count as a hit.
    const auto meets = [this](uint32_t percent) { return percent != 0 && fates() % 100 < percent; };
    // One delay in four comes from a range 150 times as wide as the others, long enough for a
    // packet to arrive well behind later ones.
    const auto anyDelay = [this] { return Loop::Time(fates() % (fates() % 4 == 0 ? 3'000'000 : 20'000)); };
    if (meets(now.lost))
        return kDrop;
    // Loss has been decided before, so a lost packet has no double. The copy owns its bytes,
    // because it is sent only after this event is over.
    if (meets(now.doubled) && !packet.isTunnelled)
        lab.world.loop.After(anyDelay(),
                             [this, &from = packet.from, &to = packet.to,
                              copy = Bytes(packet.bytes.begin(), packet.bytes.end())] { Resend(from, to, copy); });
    return {.later = meets(now.late) ? anyDelay() : 0us};
}

void RandomNetwork::Resend(const Interface &from, const Interface &to, Bytes bytes)
{
    from.link->Send(*from.node->Find(from.index), *to.node->Find(to.index),
                    std::make_shared<Packet>(Packet{std::move(bytes)}));
}

void RandomNetwork::Until(Loop::Time time, std::function<void()> mend)
{
    mends[++lastMend] = std::move(mend);
    if (isCalm) // what happens alone is over when the watch says so
        return;
    // The timer and Mend may both want to end the same trouble. Whoever takes the entry out does
    // it, and the other finds nothing. Numbers are not used twice, so a late timer cannot end a
    // newer trouble.
    lab.world.loop.After(time, [this, number = lastMend] {
        if (const auto due = mends.extract(number))
            due.mapped()();
    });
}

void RandomNetwork::Mend()
{
    // The map is emptied first, so that timers still running find nothing, and a cure that
    // registers something new does not change what is being walked.
    for (const auto &[number, mend] : std::exchange(mends, {}))
        mend();
}

void RandomNetwork::Calm()
{
    // The cures run before the network counts as calm. A link that is cut for long stays down
    // through it, because Raise refuses that link.
    Mend();
    weather.clear();
    isCalm = true;
    Tell("quiet" + (cut ? " but for the link " + NameOf(*cut) : ""));
}

void RandomNetwork::Raise(Link &link)
{
    if (&link == cut)
        return;
    Tell("link " + NameOf(link) + " up");
    link.Up();
}

void RandomNetwork::EndOutage()
{
    // The pointer must be cleared before the call, since Raise does nothing for the link that is
    // still noted as cut.
    if (Link *link = std::exchange(cut, nullptr))
        Raise(*link);
}

void RandomNetwork::NoteRoutes(const Bytes &message)
{
    enum : uint16_t { kExplicitRoute = 4, kCreate = 7, kBatchCreate = 32 }; // TLVs
    constexpr size_t kHeadSize = 12, kKeySize = 28, kHopSize = 12;
    if (message[3] != TunnelManager::kRequest && message[3] != TunnelManager::kBatch)
        return;
    for (const Tlv &tlv : Tlvs(message, kHeadSize)) {
        if (tlv.type != kCreate && tlv.type != kBatchCreate)
            continue;
        // The latest create replaces the route noted before, so an LSP that is created again
        // without an explicit route is left with an empty one.
        std::set<uint32_t> &route = routes[TunnelManager::LspIn(tlv)];
        route.clear();
        // Hops start at offset 4 and are 12 bytes long, with the address 4 bytes into each: it is
        // read at 8, 20, 32 and so on.
        if (const std::optional<Tlv> ero = tlv.Find(kExplicitRoute, kKeySize))
            for (size_t at = 4; at < ero->value.size(); at += kHopSize)
                route.insert(ero->U32(at + 4));
    }
}

bool RandomNetwork::CrossesCut(const Way &way) const
{
    // There must be a cut link when this is called. Only the two routers are compared, in both
    // directions, so a way over a parallel link between them counts as crossing too.
    const Node *ends[] = {cut->Ends()[0]->node, cut->Ends()[1]->node};
    for (size_t at = 1; at < way.size(); at++)
        if (const Node *from = &way[at - 1]->sim.node, *to = &way[at]->sim.node;
            (from == ends[0] && to == ends[1]) || (from == ends[1] && to == ends[0]))
            return true;
    return false;
}

bool RandomNetwork::IsRoutedOver(const Link &link, const Lsp &lsp) const
{
    const auto route = routes.find(lsp);
    // A route may name an end of the link by its address or by the identifier of the TE link
    // beside it, so both are looked for. An LSP without a noted route does not count as routed
    // over the link.
    return route != routes.end() && std::ranges::any_of(link.Ends(), [&](const Interface *end) {
               return route->second.contains(end->addresses.front().ip) ||
                      route->second.contains(TeLinkBeside(*end)->teLink->linkId);
           });
}

// What is down and names the cut link in its ERO cannot come up again.
void RandomNetwork::GiveUpAcrossCut(LabRouter &router)
{
    TunnelManager &tem = router.tem;
    for (const Lsp &lsp : tem.WantedLsps()) {
        // Trees are left to the loop below, which gives up single leaves. The other branches of a
        // tree may well be up.
        if (lsp.isTree || tem.IsUp(lsp) || !IsRoutedOver(*cut, lsp))
            continue;
        // The LSP of a bypass is deleted through its manager, which keeps its own list of tunnels.
        if (tem.bypasses.Tunnels().contains(lsp.tunnel))
            tem.bypasses.Delete(lsp.tunnel);
        else
            tem.Delete(lsp);
    }
    for (const Tunnel &tree : tunnels)
        for (const Way &way : tree.ways)
            if (const std::string &leaf = way.back()->Name();
                tree.ingress == &router && !tem.IsUp(tree.first, leaf) && CrossesCut(way))
                tem.Prune(tree.first, leaf);
}

std::string RandomNetwork::FaultsAfterCalm()
{
    const auto giveUp = [this] {
        // With no link cut there is nothing to give up, and every LSP has to come back by itself.
        for (const auto &router : lab.Routers())
            if (cut)
                GiveUpAcrossCut(*router);
    };
    // An LSP that lives on its detour goes on trying its own way.
    const auto isExplained = [this](const RootCause &cause) { return IsCutOff(cause.lsp); };
    const std::string faults = FaultsAfterQuietSpell(lab, refresh, giveUp, isExplained, healing);
    Tell("judged");
    return faults;
}

void RandomNetwork::DeleteEverything()
{
    Tell("all is deleted");
    for (const auto &router : lab.Routers()) {
        BypassManager &bypasses = router->tem.bypasses;
        // Automatic bypasses are limited to none first, so that none is added while the loop below
        // waits for the list to become empty.
        bypasses.LimitAutomatic(0);
        while (!bypasses.Tunnels().empty())
            bypasses.Delete(bypasses.Tunnels().begin()->first);
        router->tem.DeleteAll();
    }
}

std::string RandomNetwork::Run()
{
    // Up to 29 bypasses come before the first tunnel, so protection can be there when the LSPs are
    // set up.
    for (size_t count = Below(30); count > 0; count--)
        AddBypass();
    for (size_t count = 0; count < setup.tunnels; count++)
        AddTunnel();
    lab.RunFor(AnyTime(60s));

    for (size_t spell = 1; spell <= setup.spells; spell++) {
        std::string faults;
        // From here on troubles end by their timers again and backup messages may be lost, until
        // Calm sets the flag once more.
        isCalm = false;
        for (size_t count = 0; count < setup.events && faults.empty(); count++) {
            Pick(events);
            lab.RunFor(AnyTime(40s));
            // Some rules must hold even in the middle of trouble. The first breach ends the spell,
            // so the event told last is the nearest to its cause.
            faults = BrokenRules(lab);
        }
        Calm();
        // The long judgement is left out if a rule was already broken, so that the first fault is
        // the one reported.
        if (faults.empty())
            faults = FaultsAfterCalm();
        if (!faults.empty())
            return "spell " + std::to_string(spell) + ":\n" + faults;
        // The strike meets a network that has just been judged well, while a link cut for long is
        // still down. EndOutage raises that link only afterwards, before the next spell.
        faults = Strike();
        if (!faults.empty())
            return "after spell " + std::to_string(spell) + ":\n" + faults;
        EndOutage();
    }
    DeleteEverything();
    return FaultsAtTheEnd(lab);
}
