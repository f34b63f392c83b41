#include "tests/random/network.h"

#include <algorithm>

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "include/rsvp_local.h"
#include "lab/packet_text.h"
#include "lab/te_link.h"
#include "platform/host.h"
#include "tests/random/other_make.h"
#include "tests/random/peers.h"
#include "tests/random/verdict.h"
#include "tests/support/takeover.h"

using namespace std::chrono_literals;

static constexpr const char *kMap = "A-B-C-D-E-F-A G-A G-B G-D G-E B-F S-B";

// clang-format off
const RandomNetwork::Choice RandomNetwork::kKinds[] = {
    {"plain",      3, &RandomNetwork::AddPlain},
    {"loose",      2, &RandomNetwork::AddLoose},
    {"facility",   4, &RandomNetwork::AddFacility},
    {"one-to-one", 2, &RandomNetwork::AddOneToOne},
    {"tree",       1, &RandomNetwork::AddTree},
    {"gmpls",      1, &RandomNetwork::AddGmpls},
};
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
    {"te-link",    1, &RandomNetwork::FlapTeLink},
    {"silence",    2, &RandomNetwork::Silence},
    {"bfd",        1, &RandomNetwork::FailBfd},
    {"restart",    3, &RandomNetwork::RestartPeer},
    {"ifm",        1, &RandomNetwork::RestartInterfaceManager},
    {"slow",       2, &RandomNetwork::SlowPeer},
    {"reboot",     1, &RandomNetwork::RestartRouter},
    {"verify",     1, &RandomNetwork::Verify},
    {"takeover",   2, &RandomNetwork::TakeOver},
    {"standby",    1, &RandomNetwork::RestartStandby},
    {"config",     3, &RandomNetwork::ChangeRecord},
    {"interface",  2, &RandomNetwork::ChangeInterface},
};
// clang-format on

// Of one seed in three, half the routers have two instances.
static std::vector<std::string> Instances(const RandomSetup &setup)
{
    std::mt19937_64 random(setup.seed * 7);
    std::vector<std::string> instances;
    if (random() % 3 != 0 || setup.without.find("split") != std::string::npos)
        return instances;
    for (char router = 'A'; router <= 'G'; router++) {
        std::string links = std::string(1, router) + ":";
        for (char neighbour = 'A'; neighbour <= 'G'; neighbour++)
            links += random() % 2 == 0 ? std::string(" ") + neighbour : "";
        if (random() % 2 == 0)
            instances.push_back(links);
    }
    return instances;
}

// Without, the same things happen: so one sees whether a fault has to do with the second copy.
static bool HasStandby(const RandomSetup &setup)
{
    return setup.without.find("copies") == std::string::npos;
}

RandomNetwork::RandomNetwork(const RandomSetup &wanted)
    : Chance(wanted.seed), setup(wanted), fates(~wanted.seed), instances(Instances(wanted)), story(lab, wanted.story),
      lab(kMap, {.hasStandby = HasStandby(wanted),
                 .instances = instances,
                 .isAtWork = false,
                 .isRecorded = false,
                 .seed = wanted.seed})
{
    for (const std::string &further : instances)
        Tell("another instance " + further);
    kinds = Allowed(kKinds);
    events = Allowed(kEvents);
    Listen();
    Configure();
}

// Chance

// The last router and the last link are the stranger's.
LabRouter &RandomNetwork::AnyRouter()
{
    const size_t count = lab.Routers().size() - 1;
    LabRouter &router = *lab.Routers()[Below(count)];
    return !hurried || &router == hurried || OneIn(3) ? router : lab[hurried->Name()];
}

Link &RandomNetwork::AnyLink()
{
    const auto &links = lab.world.network.Links();
    for (;;) {
        Link &link = *links[Below(links.size() - 1)];
        const auto isThere = [this](const Interface *end) { return end->node == &hurried->sim.node; };
        if (!hurried || std::ranges::any_of(link.Ends(), isThere) || OneIn(3))
            return link;
    }
}

// A seed goes without a third of the choices: a few troubles that come often meet in ways in which many do not.
std::vector<const RandomNetwork::Choice *> RandomNetwork::Allowed(std::span<const Choice> choices)
{
    std::vector<const Choice *> allowed;
    for (const Choice &choice : choices)
        if (!OneIn(3) && setup.without.find(choice.name) == std::string::npos)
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
    std::vector<Way> ways = {{&root}};
    for (;;) {
        std::vector<Way> longer;
        for (const Way &way : ways) {
            for (const auto &out : way.back()->sim.node.interfaces) {
                Interface *in = out->link && out->IsUp() ? out->link->Receiver(*out, 0) : nullptr;
                const auto endsThere = [in](const Way &each) { return &each.back()->sim.node == in->node; };
                if (in && in->IsUp() && std::ranges::none_of(ways, endsThere) && (!mayUse || mayUse({out.get(), in})))
                    longer.emplace_back(way).push_back(&lab[in->node->name]);
            }
        }
        if (longer.empty())
            return {ways.begin() + 1, ways.end()};
        ways.push_back(OneIn(2) ? longer.back() : AnyOf(longer));
    }
}

std::optional<RandomNetwork::Way> RandomNetwork::AnyWay(LabRouter &from, uint32_t to,
                                                        const std::function<bool(const Hop &)> &mayUse)
{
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
    return OneIn(oneIn) && setup.without.find(setting) == std::string::npos;
}

GlobalConfig RandomNetwork::AnyConfig()
{
    static constexpr uint16_t kRefreshSeconds[] = {10, 30};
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
        const KeyConfig &key = keys[end->link];
        ::Configure(router, InterfaceConfig{.ifIndex = end->index, .hello = hasHello, .keys = key});
        if (!key.key.empty())
            ::Configure(router, PeerConfig{end->link->Receiver(*end, 0)->node->routerId, key});
    }
}

void RandomNetwork::ChooseKeys()
{
    const bool hasHandshake = OneIn(2) || hasStranger;
    for (const auto &link : lab.world.network.Links()) {
        if (hasStranger ? link == lab.world.network.Links().back() : OneIn(3))
            continue;
        const std::string key = OneIn(2) ? "common" : NameOf(*link);
        keys[link.get()] = {.key = key, .handshake = hasHandshake, .windowSize = 32};
        Tell("link " + NameOf(*link) + " has the key " + key + (hasHandshake ? " with handshake" : ""));
    }
}

// A link with a key is left as it is.
void RandomNetwork::ChooseMakes()
{
    for (const auto &link : lab.world.network.Links()) {
        if (OneIn(2) || !keys[link.get()].key.empty())
            continue;
        makes[link.get()] = static_cast<uint32_t>(random()) & kAllHabits;
        Tell("link " + NameOf(*link) + " has other makes: " + HabitNames(makes[link.get()]));
    }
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
    if (Has("makes", 3))
        ChooseMakes();
    lab.world.network.Links().back()->Down(); // the stranger's
    for (const auto &router : lab.Routers()) {
        const TeSiteConfig site{.autoFrr = AnyOf(kAutoFrr), .p2mpAutoFrr = OneIn(2)};
        const bool hasCspf = !OneIn(4);
        if (isMixed)
            global = AnyConfig();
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
        fingerprint = fingerprint * 31 + std::hash<std::string_view>{}(bytes) + uint64_t(packet.time.count());
        if (hasStranger && fingerprint % 500 == 0 &&
            PacketText(packet.bytes).find("sender") == std::string::npos) // no PLR's
            overheard.emplace_back(packet.bytes.begin(), packet.bytes.end());
    });
    for (const auto &router : lab.Routers())
        router->tem.OnSend([this](const Bytes &message) { NoteRoutes(message); });
    story.Listen();
    story.DebugAt(setup.debugAt);
    if (Has("backup loss", 3))
        lab.world.loop.Tap([this](const uint8_t *message) { return PassesBackup(message); });
}

// Messages between the two copies of an instance get lost, or come twice.
bool RandomNetwork::PassesBackup(const uint8_t *message)
{
    constexpr uint8_t kBackupPartner = 50; // sub-interface
    constexpr uint32_t kOneIn = 200;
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
    return fate != 0;
}

PacketFate RandomNetwork::Fate(Link &link, const PacketEvent &packet)
{
    if (const auto make = makes.find(&link); make != makes.end() && !isAsItIs) {
        if (std::optional<Bytes> other = InOtherMake(packet, make->second)) {
            Resend(packet.from, packet.to, std::move(*other));
            return kDrop;
        }
    }
    const Weather &now = weather[&link];
    const auto meets = [this](uint32_t percent) { return percent != 0 && fates() % 100 < percent; };
    const auto anyDelay = [this] { return Loop::Time(fates() % (fates() % 4 == 0 ? 3'000'000 : 20'000)); };
    if (now.isSilent || meets(now.lost))
        return kDrop;
    if (meets(now.doubled) && !packet.isTunnelled)
        lab.world.loop.After(anyDelay(),
                             [this, &from = packet.from, &to = packet.to,
                              copy = Bytes(packet.bytes.begin(), packet.bytes.end())] { Resend(from, to, copy); });
    return {.later = meets(now.late) ? anyDelay() : 0us};
}

void RandomNetwork::Resend(const Interface &from, const Interface &to, Bytes bytes)
{
    isAsItIs = true;
    lab.Inject(from.node->name, to.node->name, std::move(bytes));
    isAsItIs = false;
}

void RandomNetwork::Until(Loop::Time time, std::function<void()> mend)
{
    mends[++lastMend] = std::move(mend);
    lab.world.loop.After(time, [this, number = lastMend] {
        if (const auto due = mends.extract(number))
            due.mapped()();
    });
}

void RandomNetwork::Calm()
{
    for (const auto &[number, mend] : std::exchange(mends, {}))
        mend();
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
        std::set<uint32_t> &route = routes[TunnelManager::LspIn(tlv)];
        route.clear();
        if (const std::optional<Tlv> ero = tlv.Find(kExplicitRoute, kKeySize))
            for (size_t at = 4; at < ero->value.size(); at += kHopSize)
                route.insert(ero->U32(at + 4));
    }
}

bool RandomNetwork::CrossesCut(const Way &way) const
{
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
    return route != routes.end() && std::ranges::any_of(link.Ends(), [&](const Interface *end) {
               const Interface *te = TeLinkBetween(*end->node, *link.Receiver(*end, 0)->node);
               return route->second.contains(end->addresses.front().ip) || route->second.contains(te->teLink->linkId);
           });
}

// What is down and names the cut link in its ERO cannot come up again.
void RandomNetwork::GiveUpAcrossCut(LabRouter &router)
{
    TunnelManager &tem = router.tem;
    for (const Lsp &lsp : tem.WantedLsps()) {
        if (lsp.isTree || tem.IsUp(lsp) || !IsRoutedOver(*cut, lsp))
            continue;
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
        for (const auto &router : lab.Routers())
            if (cut)
                GiveUpAcrossCut(*router);
    };
    // An LSP that lives on its detour goes on trying its own way.
    const auto isExplained = [this](const RootCause &cause) { return IsCutOff(cause.lsp); };
    const std::string faults = FaultsAfterQuietSpell(lab, refresh, giveUp, isExplained);
    Tell("judged");
    return faults;
}

void RandomNetwork::DeleteEverything()
{
    Tell("all is deleted");
    for (const auto &router : lab.Routers()) {
        BypassManager &bypasses = router->tem.bypasses;
        bypasses.LimitAutomatic(0);
        while (!bypasses.Tunnels().empty())
            bypasses.Delete(bypasses.Tunnels().begin()->first);
        router->tem.DeleteAll();
    }
}

std::string RandomNetwork::Run()
{
    for (size_t count = Below(30); count > 0; count--)
        AddBypass();
    for (size_t count = 0; count < setup.tunnels; count++)
        AddTunnel();
    lab.RunFor(AnyTime(60s));

    for (size_t spell = 1; spell <= setup.spells; spell++) {
        std::string faults;
        isCalm = false;
        for (size_t count = 0; count < setup.events && faults.empty(); count++) {
            Pick(events);
            lab.RunFor(AnyTime(40s));
            faults = BrokenRules(lab);
        }
        Calm();
        if (faults.empty())
            faults = FaultsAfterCalm();
        if (!faults.empty())
            return "spell " + std::to_string(spell) + ":\n" + faults;
        faults = Strike();
        if (!faults.empty())
            return "after spell " + std::to_string(spell) + ":\n" + faults;
        EndOutage();
    }
    DeleteEverything();
    return FaultsAtTheEnd(lab);
}

// Kinds of tunnels. Their identifiers are unique in the network, so that a story can be searched for one.

LspSpec RandomNetwork::AnySpec()
{
    LspSpec spec{.tunnel = ++lastTunnel, .kbits = OneIn(2) ? 0 : 1 + Below(1000), .recordsRoute = OneIn(2)};
    if (spec.recordsRoute && OneIn(2))
        spec.flags |= LspSpec::kLabelRecording;
    if (OneIn(3))
        spec.flags |= LspSpec::kSoftPreemption;
    return spec;
}

void RandomNetwork::AddAlongAnyWay(LspSpec spec)
{
    LabRouter &ingress = AnyRouter();
    const std::vector<Way> ways = WaysFrom(ingress);
    if (ways.empty())
        return;
    const Way &way = AnyOf(ways);
    spec.to = way.back()->Name();
    spec.via = Via(way);
    tunnels.push_back({&ingress, ingress.tem.Create(spec), !spec.gmpls});
    Tell("create tunnel " + std::to_string(spec.tunnel) + " " + Names(way) + " flags " + std::to_string(spec.flags) +
         (spec.gmpls ? " gmpls" : ""));
}

// Without an ERO, or with the egress as a loose hop.
void RandomNetwork::AddLoose()
{
    LabRouter &ingress = AnyRouter();
    LabRouter &egress = AnyRouter();
    if (&ingress == &egress)
        return;
    LspSpec spec = AnySpec();
    spec.to = egress.Name();
    spec.route.emplace();
    if (OneIn(2))
        spec.route->push_back({egress.sim.node.routerId, true});
    tunnels.push_back({&ingress, ingress.tem.Create(spec), true});
    Tell("create tunnel " + std::to_string(spec.tunnel) + " " + ingress.Name() + " to " + spec.to +
         (spec.route->empty() ? " without ERO" : " loose"));
}

void RandomNetwork::AddFacility()
{
    LspSpec spec = AnySpec();
    if (OneIn(2))
        spec.flags |= LspSpec::kNodeProtection;
    AddAlongAnyWay(Protected(spec, OneIn(2) ? std::optional(FastReroute{}) : std::nullopt));
}

void RandomNetwork::AddOneToOne()
{
    LspSpec spec = AnySpec();
    if (OneIn(2))
        spec.flags |= LspSpec::kNodeProtection;
    AddAlongAnyWay(Protected(spec, FastReroute{.methods = FastReroute::kOneToOne}));
    Tell("tunnel " + std::to_string(spec.tunnel) + " asks for detours");
}

void RandomNetwork::AddGmpls()
{
    AddAlongAnyWay({.tunnel = ++lastTunnel, .kbits = 8000, .gmpls = GmplsSpec{}});
}

static LeafSpec LeafAt(std::span<LabRouter *const> way)
{
    LeafSpec leaf{.to = way.back()->Name(), .route = std::vector<RouteHop>{}};
    for (size_t at = 1; at < way.size(); at++)
        for (const auto &out : way[at - 1]->sim.node.interfaces)
            if (const Interface *in = out->link ? out->link->Receiver(*out, 0) : nullptr;
                in && in->node == &way[at]->sim.node)
                leaf.route->insert(leaf.route->end(), {{out->addresses.front().ip}, {in->addresses.front().ip}});
    return leaf;
}

void RandomNetwork::AddTree()
{
    LabRouter &ingress = AnyRouter();
    const std::vector<Way> ways = WaysFrom(ingress);
    if (ways.empty())
        return;
    const LspSpec spec = OneIn(2) ? Protected(AnySpec()) : AnySpec();
    std::vector<LeafSpec> leaves;
    std::string text;
    for (const Way &way : ways) {
        if (OneIn(2)) {
            leaves.push_back(LeafAt(way));
            text += " " + Names(way);
        }
    }
    const bool isOneSubGroup = !leaves.empty() && OneIn(2);
    const Lsp tree = ingress.tem.CreateTree(spec, isOneSubGroup ? std::vector<LeafSpec>{} : leaves);
    if (isOneSubGroup)
        ingress.tem.Graft(tree, leaves);
    tunnels.push_back({&ingress, tree, false, ways});
    Tell("create tunnel " + std::to_string(spec.tunnel) + " tree" + text + " flags " + std::to_string(spec.flags));
}

// What operators and tunnel managers do

void RandomNetwork::DeleteTunnel()
{
    if (tunnels.empty())
        return;
    std::swap(AnyOf(tunnels), tunnels.back());
    const Tunnel &tunnel = tunnels.back();
    if (!TakesOrders(*tunnel.ingress))
        return;
    Tell("delete tunnel " + std::to_string(tunnel.first.tunnel) + " ");
    for (const Lsp &lsp : LspsOf(tunnel.ingress->tem, tunnel.first.tunnel))
        tunnel.ingress->tem.Delete(lsp);
    tunnels.pop_back();
}

void RandomNetwork::MoveTunnel()
{
    const Tunnel *tunnel = tunnels.empty() ? nullptr : &AnyOf(tunnels);
    if (!tunnel || !tunnel->mayMove)
        return;
    const std::optional<Way> way = AnyWay(*tunnel->ingress, tunnel->first.destination);
    const std::vector<Lsp> lsps = LspsOf(tunnel->ingress->tem, tunnel->first.tunnel);
    if (!way || lsps.size() != 1)
        return;
    Tell("move tunnel " + std::to_string(tunnel->first.tunnel) + " to " + Names(*way));
    tunnel->ingress->tem.Move(lsps.front(), Via(*way));
}

void RandomNetwork::ChangeTree()
{
    std::vector<const Tunnel *> trees;
    for (const Tunnel &tunnel : tunnels)
        if (tunnel.first.isTree)
            trees.push_back(&tunnel);
    if (trees.empty())
        return;
    const Tunnel &tree = *AnyOf(trees);
    const Way &way = AnyOf(tree.ways);
    TunnelManager &tem = tree.ingress->tem;
    if (!TakesOrders(*tree.ingress))
        return;
    const bool isLeaf = tem.LeavesOf(tree.first).contains(way.back()->sim.node.routerId);
    Tell((isLeaf ? "prune tunnel " : "graft tunnel ") + std::to_string(tree.first.tunnel) + " " + Names(way));
    if (isLeaf)
        tem.Prune(tree.first, way.back()->Name());
    else
        tem.Graft(tree.first, {LeafAt(way)});
}

// Around a link to the next hop, or around that router to one of its neighbours.
void RandomNetwork::AddBypass()
{
    const Link &link = AnyLink();
    const Interface *out = AnyOf(link.Ends());
    const Node &next = *link.Receiver(*out, 0)->node;
    const Interface &onward = *AnyOf(next.interfaces);
    const Node &merge = onward.link && OneIn(2) ? *onward.link->Receiver(onward, 0)->node : next;
    LabRouter &plr = lab[out->node->name];
    const std::optional<Way> way = AnyWay(plr, merge.routerId, [&](const Hop &hop) {
        return hop.out->link != &link && (&merge == &next || hop.in->node != &next);
    });
    if (!way)
        return;
    plr.tem.bypasses.Create({.to = merge.name, .via = Via(*way), .protects = next.name, .tunnel = ++lastTunnel});
    Tell("create tunnel " + std::to_string(lastTunnel) + " " + Names(*way) + " as bypass for " + next.name);
}

void RandomNetwork::ChangeBypass()
{
    LabRouter &plr = AnyRouter();
    BypassManager &bypasses = plr.tem.bypasses;
    if (bypasses.Tunnels().empty() || !TakesOrders(plr))
        return;
    const BypassTunnel &bypass = AnyOf(bypasses.Tunnels()).second;
    const uint16_t tunnel = bypass.lsp.tunnel;
    if (OneIn(3)) {
        Tell("delete tunnel " + std::to_string(tunnel) + " as bypass of " + plr.Name());
        return bypasses.Delete(tunnel);
    }
    const Interface &guarded = *plr.sim.node.Find(bypass.protectedIfs.front());
    const Node *next = guarded.link->Receiver(guarded, 0)->node;
    const std::optional<Way> way = AnyWay(plr, bypass.lsp.destination, [&](const Hop &hop) {
        return hop.out != &guarded && (hop.in->node != next || next->routerId == bypass.lsp.destination);
    });
    if (!way || bypass.carrying != bypass.lsp)
        return;
    Tell("move tunnel " + std::to_string(tunnel) + " to " + Names(*way) + " as bypass");
    bypasses.Resignal(tunnel, Via(*way));
}

// What label controllers do

void RandomNetwork::Preempt()
{
    LabRouter &router = AnyRouter();
    if (router.lsc.CrossConnects().empty() || !router.lsc.IsRegistered())
        return;
    const auto &[key, xc] = AnyOf(router.lsc.CrossConnects());
    if (xc.outs.empty())
        return;
    Tell(router.Name() + " preempts " + key.lsp.Text());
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
    const size_t times = 1 + Below(5);
    Tell(router.Name() + " will refuse " + (request == LabelController::kReserve ? "reserve" : "connect"));
    router.lsc.RefuseNext(request, AnyOf(kResults), times);
    Until(AnyTime(200s), [&router] { router.lsc.RefuseNoMore(); });
}

// What links do

void RandomNetwork::Lose()
{
    const Link &link = AnyLink();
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
    Until(AnyTime(300s), [this, &link] { Raise(link); });
}

// Also through the next quiet spell. There is another way to each router.
void RandomNetwork::CutForLong()
{
    if (cut)
        return;
    cut = &AnyLink();
    Tell("link " + NameOf(*cut) + " down for long");
    cut->Down();
}

void RandomNetwork::FlapTeLink()
{
    const Link &link = AnyLink();
    const auto set = [this, &link](bool isUp) {
        Tell("TE link " + NameOf(link) + (isUp ? " up" : " down"));
        for (const Interface *end : link.Ends())
            TeLinkBetween(*end->node, *link.Receiver(*end, 0)->node)->teLink->state = isUp;
        lab.world.network.Changed();
    };
    set(false);
    Until(AnyTime(300s), [set] { set(true); });
}

// The link stays up and carries nothing: only Hello and the lifetimes tell.
void RandomNetwork::Silence()
{
    const Link &link = AnyLink();
    Tell("link " + NameOf(link) + " silent");
    weather[&link].isSilent = true;
    Until(Below(300) * 1s, [this, &link] {
        Tell("link " + NameOf(link) + " no longer silent");
        weather[&link].isSilent = false;
    });
}

void RandomNetwork::FailBfd()
{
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
    const auto [name, peer] = peers[Below(OneIn(2) ? 2 : peers.size())];
    const Loop::Time away = 1ms + AnyTime(100s);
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
    peer->Delay(delay);
    Until(Below(200) * 1s, [slow = peer] { slow->Delay(0us); });
}

// Both copies of the instance lose all that they knew; its peers and the forwarding table stay.
void RandomNetwork::RestartRouter()
{
    LabRouter &router = AnyRouter();
    const Loop::Time away = AnyTime(200s);
    if (router.sim.supervisor.IsBusy() || !troubled.insert(&router).second)
        return;
    const LabInstance &instance = router.instances[AnyInstance(router)];
    const std::string name = router.Name() + "'s instance " + std::to_string(instance.Pid());
    Tell(name + " ends");
    instance.first.Destroy();
    if (instance.standby)
        instance.standby->Destroy();
    Until(away, [this, &router, &instance, name] {
        Tell(name + " starts");
        troubled.erase(&router);
        router.sim.supervisor.Start(instance.first, instance.standby);
    });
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
    if (OneIn(2))
        Hurry(router);
    lab.world.loop.After(AnyTime(300ms), [this, &router, pid] { ChangeMaster(router, pid); });
}

void RandomNetwork::Hurry(LabRouter &router)
{
    if (std::exchange(hurried, &router))
        return;
    for (size_t count = Below(8); count > 0; count--)
        lab.world.loop.After(AnyTime(1s), [this] {
            if (!isCalm)
                Pick(events);
        });
    lab.world.loop.After(1s, [this] { hurried = nullptr; });
}

void RandomNetwork::ChangeMaster(LabRouter &router, uint32_t pid)
{
    Supervisor &supervisor = router.sim.supervisor;
    if (isCalm || supervisor.IsBusy() || troubled.contains(&router) || !supervisor.IsProtected(pid))
        return;
    switchovers++;
    const std::string name = router.Name() + "'s instance " + std::to_string(pid);
    if (OneIn(2)) {
        Tell(name + " changes its roles");
        supervisor.SwitchOver(pid);
        return;
    }
    Tell(name + " loses its master");
    supervisor.FailMaster(pid, AnyTime(3s));
    troubled.insert(&router);
    Until(AnyTime(200s), [this, &router, pid] { ReturnBoard(router, pid); });
}

void RandomNetwork::ReturnBoard(LabRouter &router, uint32_t pid)
{
    Supervisor &supervisor = router.sim.supervisor;
    if (supervisor.IsBusy()) { // the standby has not taken over yet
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
    if (!router.standby || router.sim.supervisor.IsBusy() || troubled.contains(&router))
        return;
    const uint32_t pid = router.instances[AnyInstance(router)].Pid();
    Tell("the standby of " + router.Name() + "'s instance " + std::to_string(pid) + " starts anew");
    router.sim.supervisor.RestartSlave(pid);
}
