#include "tests/support/router_feeder.h"

#include <algorithm>
#include <deque>
#include <map>
#include <set>

#include "include/rsvp_local.h"
#include "lab/configure.h"
#include "lab/lab.h"
#include "lab/te_link.h"
#include "platform/bytes.h"
#include "platform/number.h"
#include "tests/support/check_model.h"

using namespace std::chrono_literals;

static constexpr size_t kMostSteps = 24;
static constexpr size_t kStepHeader = 4;

Script ReadScript(ByteView bytes)
{
    Script script{bytes.empty() ? uint8_t{0} : bytes[0], {}};
    for (size_t at = 1; at + kStepHeader <= bytes.size() && script.steps.size() < kMostSteps;) {
        const size_t size = std::min<size_t>(LoadBe16(&bytes[at + 2]), bytes.size() - at - kStepHeader);
        const ByteView body = bytes.subspan(at + kStepHeader, size);
        script.steps.push_back({static_cast<ScriptStep::Kind>(bytes[at] % ScriptStep::kKindCount),
                                bytes[at + 1],
                                {body.begin(), body.end()}});
        at += kStepHeader + size;
    }
    return script;
}

Bytes WriteScript(const Script &script)
{
    Fields out;
    out.U8(script.switches);
    for (const ScriptStep &step : script.steps)
        out.U8(step.kind).U8(step.which).U16(static_cast<uint32_t>(step.bytes.size())).Add(step.bytes);
    return out.bytes;
}

namespace
{
constexpr const char *kNeighbours[] = {"A", "C", "D"};

// The header of a peer's message.
constexpr size_t kFlagsAt = 2;
constexpr size_t kTypeAt = 3;
constexpr size_t kNumberAt = 4;
constexpr size_t kLeastHeader = 8;
constexpr size_t kTemHeader = 12;

bool IsAnswer(const Bytes &message)
{
    return message.size() >= kLeastHeader && (message[kFlagsAt] & 0x80) != 0;
}

// B is the router that is tried. It is the PLR for its link to C, and the MP for its link from A.
struct Stage {
    explicit Stage(uint8_t wanted);
    bool Has(Script::Switch one) const { return (switches & one) != 0; }
    void BringUp();
    void Play(const ScriptStep &step);
    void SendPacket(const char *from, Bytes packet);
    void SendMessage(size_t peer, const Bytes &message);
    void ReplaceAnswer(size_t peer, Bytes &message);

    const uint8_t switches;
    std::map<size_t, std::deque<Bytes>> waitingAnswers; // by peer; the peers answer until the lab is gone
    Lab lab{"A-B-C A-D-C B-D", {.isAtWork = false, .isRecorded = false}};
    LabRouter &a = lab["A"];
    LabRouter &b = lab["B"];
    LabRouter &c = lab["C"];
    const std::vector<StandIn *> peers = {&b.tem, &b.lsc, &b.cspf, &b.rm, &b.gfd, &b.bfd};
    Lsp transit;
    Lsp ingress;
    Lsp egress;
    Lsp tree{};
};

// clang-format off
constexpr void (*kEvents[])(Stage &) = {
    [](Stage &s) { s.lab.RunFor(1s); },
    [](Stage &s) { s.lab.RunFor(6s); },   // requests and packets are repeated
    [](Stage &s) { s.lab.RunFor(46s); },  // refreshes
    [](Stage &s) { s.lab.RunFor(170s); }, // a lifetime
    [](Stage &s) { s.a.tem.Create({.to = "C", .via = "B", .tunnel = 11, .kbits = 100, .recordsRoute = true}); },
    [](Stage &s) { s.a.tem.Create({.to = "C", .via = "B", .tunnel = 12, .route = std::vector<RouteHop>{}}); },
    [](Stage &s) { s.a.tem.Create({.to = "C", .via = "B", .tunnel = 1, .id = 2, .kbits = 200}); },
    [](Stage &s) { s.b.tem.Create({.to = "C", .tunnel = 13, .kbits = 100, .recordsRoute = true}); },
    [](Stage &s) { s.a.tem.Create({.to = "B", .tunnel = 14, .flags = 0}); },
    [](Stage &s) { s.a.tem.Delete(s.transit); },
    [](Stage &s) { s.b.tem.Delete(s.ingress); },
    [](Stage &s) { s.a.tem.Delete(s.egress); },
    [](Stage &s) { s.b.lsc.Preempt(s.transit); },
    [](Stage &s) { s.c.lsc.Preempt(s.transit); },
    [](Stage &s) { s.c.lsc.Preempt(s.ingress); },
    [](Stage &s) { s.a.lsc.RefuseNext(LabelController::kConnect, 10); s.a.tem.Create({.to = "C", .via = "B", .tunnel = 15}); },
    [](Stage &s) { s.b.lsc.Delay(500ms); s.b.cspf.Delay(500ms); s.b.rm.Delay(500ms); },
    [](Stage &s) { s.b.rm.Withdraw(s.transit.destination); },
    [](Stage &s) { s.lab.Between("A", "B").Down(); },
    [](Stage &s) { s.lab.Between("B", "C").Down(); },
    [](Stage &s) { s.lab.Between("B", "D").Down(); },
    [](Stage &s) { s.lab.Between("A", "B").Up(); s.lab.Between("B", "C").Up(); },
    [](Stage &s) { s.lab.Between("A", "B").Loss(1); },
    [](Stage &s) { s.lab.Between("B", "C").Loss(1); },
    [](Stage &s) { s.b.tem.Restart(10ms); s.lab.RunFor(1s); },
    [](Stage &s) { s.b.lsc.Restart(10ms); s.lab.RunFor(1s); },
    [](Stage &s) { s.b.cspf.Restart(10ms); s.lab.RunFor(1s); },
    [](Stage &s) { s.b.rm.Restart(10ms); s.lab.RunFor(1s); },
    [](Stage &s) { s.b.gfd.Restart(10ms); s.lab.RunFor(1s); },
    [](Stage &s) { s.b.bfd.Restart(10ms); s.lab.RunFor(1s); },
    [](Stage &s) { s.b.bfd.Fail(ParseAddress("10.0.2.2")); s.lab.RunFor(100ms); },
    [](Stage &s) { s.a.tem.DeleteAll(); },
    [](Stage &s) { s.a.tem.Create(Protected({.to = "C", .via = "B", .tunnel = 16})); },
    [](Stage &s) { s.b.tem.bypasses.Create({.to = "C", .via = "D", .protects = "C", .tunnel = 102, .kbits = 1000}); },
    [](Stage &s) { s.b.tem.Create(Protected({.to = "C", .tunnel = 17}, FastReroute{.methods = FastReroute::kOneToOne})); },
    [](Stage &s) { s.b.tem.CreateTree({.tunnel = 18}, {{"C"}, {"D"}}); },
    [](Stage &s) { if (s.a.tem.LeavesUp(s.tree) != 0) s.a.tem.Graft(s.tree, {{"D", "B"}, {"10.0.4.1", "B-C"}}); },
    [](Stage &s) { if (s.a.tem.LeavesUp(s.tree) != 0) s.a.tem.Prune(s.tree, "C"); },
};
// clang-format on

Stage::Stage(uint8_t wanted) : switches(wanted)
{
    ConfigureAll(lab, GlobalConfig{.hello = Has(Script::kHello),
                                   .gracefulRestart = Has(Script::kHello),
                                   .srefresh = Has(Script::kSummaryRefresh),
                                   .reliable = Has(Script::kSummaryRefresh),
                                   .egressResv = true,
                                   .sendDownReason = true,
                                   .bfd = Has(Script::kBfd),
                                   .detour = Has(Script::kCspf)});
    ConfigureLinks(lab, InterfaceConfig{.hello = Has(Script::kHello)});
    if (Has(Script::kDsTe))
        ConfigureAll(lab, DsteModelConfig{});
    if (Has(Script::kCspf)) {
        ConfigureAll(lab, CspfConfig{});
        ConfigureAll(lab, DetourCapabilityConfig{});
        Configure(b, TeSiteConfig{.autoFrr = 3, .p2mpAutoFrr = true});
    }
    lab.Start();
    if (Has(Script::kTree))
        EnableTrees(lab);
    if (Has(Script::kGmpls))
        AddTeLinks(lab);
    if (Has(Script::kDebug))
        b.first.Local()->frame.debugSwitch = UINT32_MAX;
    for (size_t peer = 0; peer < peers.size(); peer++)
        peers[peer]->OnSend([this, peer](Bytes &message) { ReplaceAnswer(peer, message); });
}

void Stage::BringUp()
{
    constexpr uint8_t kFlags = LspSpec::kSharedExplicit | LspSpec::kLabelRecording;
    a.tem.bypasses.Create({.to = "B", .via = "D", .protects = "B"});
    if (!Has(Script::kCspf))
        b.tem.bypasses.Create({.to = "C", .via = "D", .protects = "C", .tunnel = 101});
    transit = a.tem.Create(
        Protected({.to = "C", .via = "B", .tunnel = 1, .kbits = 100, .flags = kFlags | LspSpec::kSoftPreemption}));
    ingress = b.tem.Create({.to = "C", .tunnel = 2, .flags = kFlags});
    egress = a.tem.Create({.to = "B", .tunnel = 3, .flags = 0});
    if (Has(Script::kCspf))
        a.tem.Create(Protected({.to = "C", .via = "B", .tunnel = 4}, FastReroute{.methods = FastReroute::kOneToOne}));
    if (Has(Script::kTree))
        tree = a.tem.CreateTree(Protected({.tunnel = 5}), {{"B"}, {"C", "B"}});
    if (Has(Script::kGmpls)) {
        a.tem.Create({.to = "C", .via = "B", .tunnel = 6, .kbits = 8000, .gmpls = GmplsSpec{}});
        b.tem.Create({.to = "C", .tunnel = 7, .kbits = 8000, .gmpls = GmplsSpec{.asksForNotify = true}});
    }
    lab.RunFor(1s);
}

// The network carries only what has a sound IP header.
void Stage::SendPacket(const char *from, Bytes packet)
{
    const size_t headerSize = packet.empty() ? 0 : packet[0] % 16u * 4;
    if (headerSize < 20 || headerSize > packet.size())
        return;
    StoreBe16(&packet[2], static_cast<uint16_t>(packet.size()));
    StoreBe16(&packet[10], 0);
    StoreBe16(&packet[10], QOD_INET_Cksum(packet.data(), static_cast<uint32_t>(headerSize)));
    lab.Inject(from, "B", std::move(packet));
}

// The tunnel manager's requests count only in the order of their numbers.
void Stage::SendMessage(size_t peer, const Bytes &message)
{
    if (IsAnswer(message))
        return waitingAnswers[peer].push_back(message);
    const auto type = static_cast<TunnelManager::Type>(message.size() < kTemHeader ? 0 : message[kTypeAt]);
    if (peers[peer] == &b.tem && (type == TunnelManager::kRequest || type == TunnelManager::kTunnelInfo))
        b.tem.Request(ByteView(message).subspan(kTemHeader), type);
    else
        peers[peer]->Send(message);
}

void Stage::ReplaceAnswer(size_t peer, Bytes &message)
{
    std::deque<Bytes> &waiting = waitingAnswers[peer];
    if (waiting.empty() || !IsAnswer(message) || waiting.front()[kTypeAt] != message[kTypeAt])
        return;
    StoreBe32(&waiting.front()[kNumberAt], LoadBe32(&message[kNumberAt]));
    message = std::move(waiting.front());
    waiting.pop_front();
}

void Stage::Play(const ScriptStep &step)
{
    if (step.kind == ScriptStep::kPacket)
        SendPacket(kNeighbours[step.which % std::size(kNeighbours)], step.bytes);
    else if (step.kind == ScriptStep::kMessage)
        SendMessage(step.which % peers.size(), step.bytes);
    else
        kEvents[step.which % std::size(kEvents)](*this);
    lab.RunFor(20ms);
}

std::string BrokenRules(const LabRouter &router)
{
    Component::Scope scope(router.first);
    return CheckModel(router.first.Local());
}

} // namespace

// Nothing that a neighbour sends is worth an assertion. A peer component that speaks nonsense is, and may lose step
// with the instance; but the instance's own records stay sound, and all memory comes back at its end.
std::string PlayScript(const Script &script)
{
    const bool arePeersSane = std::none_of(script.steps.begin(), script.steps.end(),
                                           [](const ScriptStep &step) { return step.kind == ScriptStep::kMessage; });
    static std::string complaints;
    const auto usualReport = std::exchange(Lab::onReport, [](const std::string &line) { complaints += line + "\n"; });
    const auto usualInspect = std::exchange(Lab::inspect, arePeersSane ? Lab::inspect : nullptr);
    {
        Stage stage(script.switches);
        stage.BringUp();
        for (const ScriptStep &step : script.steps) {
            stage.Play(step);
            complaints += BrokenRules(stage.b);
        }
        stage.lab.RunFor(2s);
        complaints += BrokenRules(stage.b) + stage.lab.world.loop.Livelock();
        if (!arePeersSane)
            stage.lab.TakeReports();
    }
    Lab::onReport = usualReport;
    Lab::inspect = usualInspect;
    return std::exchange(complaints, {});
}

static void Record(uint8_t switches, std::optional<uint8_t> event, std::vector<Script> &scripts)
{
    std::vector<ScriptStep> seen;
    {
        Stage stage(switches);
        if (event)
            stage.BringUp();
        stage.lab.world.network.Tap([&](const PacketEvent &packet) {
            const auto from = std::find(std::begin(kNeighbours), std::end(kNeighbours), packet.from.node->name);
            if (packet.to.node == &stage.b.sim.node)
                seen.push_back({ScriptStep::kPacket,
                                static_cast<uint8_t>(from - kNeighbours),
                                {packet.bytes.begin(), packet.bytes.end()}});
        });
        for (uint8_t peer = 0; peer < stage.peers.size(); peer++)
            stage.peers[peer]->OnSend([&, peer](Bytes &message) {
                seen.push_back({ScriptStep::kMessage, peer, message});
            });
        if (event)
            stage.Play({ScriptStep::kEvent, *event});
        else
            stage.BringUp();
    }
    std::set<std::tuple<uint8_t, uint8_t, size_t>> shapes;
    for (const ScriptStep &step : seen) {
        if (!shapes.emplace(step.kind, step.which, step.bytes.size()).second)
            continue;
        Script &script = scripts.emplace_back(Script{switches, {step}});
        if (event && step.kind == ScriptStep::kMessage && IsAnswer(step.bytes))
            script.steps.push_back({ScriptStep::kEvent, *event});
    }
}

std::vector<Script> RecordScripts(uint8_t switches)
{
    std::vector<Script> scripts;
    Record(switches, std::nullopt, scripts);
    for (uint8_t event = 0; event < std::size(kEvents); event++) {
        scripts.push_back({switches, {{ScriptStep::kEvent, event}}});
        Record(switches, event, scripts);
    }
    return scripts;
}
