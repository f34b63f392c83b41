#include "tests/support/router_feeder.h"

#include <algorithm>
#include <deque>
#include <initializer_list>
#include <map>
#include <optional>
#include <set>

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/distributed/rsvp_bas_encdec_rsvpdi.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "core/backup/rsvp_cor_ha_bbackup_fsm.h"
#include "include/rsvp_local.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_instance.h"
#include "lab/configure.h"
#include "lab/lab.h"
#include "lab/packet_text.h"
#include "lab/te_link.h"
#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/number.h"
#include "platform/secrets.h"
#include "tests/support/check_model.h"
#include "tests/support/restarting_neighbour.h"

using namespace std::chrono_literals;

static constexpr size_t kStepHeader = 4;

Script ReadScript(ByteView bytes)
{
    Script script{bytes.empty() ? uint8_t{0} : bytes[0], {}};
    for (size_t at = 1; at + kStepHeader <= bytes.size();) {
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
    out.U8(script.setting);
    for (const ScriptStep &step : script.steps)
        out.U8(step.kind).U8(step.which).U16(static_cast<uint32_t>(step.bytes.size())).Add(step.bytes);
    return out.bytes;
}

namespace
{
constexpr const char *kNeighbours[] = {"A", "C", "D"};
constexpr char kKey[] = "secret";

// The header of a peer's message.
constexpr size_t kFlagsAt = 2;
constexpr size_t kTypeAt = 3;
constexpr size_t kNumberAt = 4;
constexpr size_t kLeastHeader = 8;
constexpr size_t kTemHeader = 12;
constexpr uint8_t kBackupPartner = 50; // sub-interface

constexpr size_t kRsvpHeader = 8;
constexpr size_t kIntegritySize = 36;     // the object with an HMAC-MD5 digest
constexpr size_t kNumberInIntegrity = 16; // its lower half
constexpr size_t kDigestInIntegrity = 20;

bool IsAnswer(const Bytes &message)
{
    return message.size() >= kLeastHeader && (message[kFlagsAt] & 0x80) != 0;
}

struct Setting {
    bool hello = false;
    bool reliable = false; // with summary refresh
    bool dste = false;
    bool debug = false;
    bool cspf = false; // with automatic bypasses, and detours
    bool bfd = false;
    bool trees = false;
    bool gmpls = false;
    bool key = false;
    bool handshake = false;
    bool diagnosis = false;
    bool restarts = false;     // C is a neighbour that can do so, with Hello
    const char *cut = nullptr; // the link from B to this router: its LSPs are repaired
    bool standby = false;      // which is tried as well
    bool shared = false;       // by two instances: the link to C belongs to the second
};
constexpr Setting kSettings[] = {
    {},
    {.hello = true, .reliable = true, .bfd = true, .trees = true},
    {.hello = true, .reliable = true, .dste = true, .cspf = true, .trees = true},
    {.hello = true,
     .reliable = true,
     .dste = true,
     .debug = true,
     .cspf = true,
     .bfd = true,
     .trees = true,
     .gmpls = true},
    {.reliable = true, .gmpls = true},
    {.reliable = true, .trees = true, .key = true},
    {.hello = true, .key = true, .handshake = true},
    {.reliable = true, .trees = true, .cut = "C"},
    {.reliable = true, .trees = true, .cut = "A"},
    {.reliable = true, .cspf = true, .cut = "C"},
    {.reliable = true, .key = true, .cut = "C"},
    {.hello = true, .gmpls = true, .restarts = true},
    {.reliable = true, .trees = true, .standby = true},
    {.hello = true, .dste = true, .cspf = true, .gmpls = true, .key = true, .standby = true},
    {.reliable = true, .trees = true, .cut = "C", .standby = true},
    {.hello = true, .reliable = true, .diagnosis = true, .standby = true},
    {.hello = true, .reliable = true, .trees = true, .shared = true},
    {.reliable = true, .cspf = true, .trees = true, .shared = true},
    {.hello = true, .reliable = true, .trees = true, .cut = "C", .standby = true, .shared = true},
    {.hello = true, .trees = true, .key = true, .diagnosis = true},
};
} // namespace

const uint8_t kScriptSettings = std::size(kSettings);

// B is the router that is tried. It is the PLR for its link to C, and the MP for its link from A.
struct TriedRouter {
    struct Sender {
        uint32_t cid;
        uint32_t copy;     // of the instance that it speaks to
        uint8_t interface; // of its last message
        uint8_t subInterface;
    };
    struct Damage {
        uint32_t sender;
        uint8_t spared; // messages that come before it
        Bytes changes;
    };

    explicit TriedRouter(const Setting &wanted);
    void BringUp();
    void CreateLsps(); // those that are not up
    void Renew();
    void DelayPeers(Loop::Time each);
    void Play(const ScriptStep &step);
    void SendPacket(size_t neighbour, uint8_t flags, Bytes packet);
    void Sign(size_t neighbour, bool isForged, Bytes &message) const;
    void SendMessage(uint8_t which, const Bytes &message);
    void AskFor(uint8_t family, ByteView request);
    void ReplaceAnswer(size_t peer, Bytes &message);
    Sender &SenderOf(const uint8_t *message);
    bool IsForInstance(const uint8_t *message) const;
    bool PassesUndamaged(const uint8_t *message);
    void PutInTurn(const Sender &service, Bytes &message) const;
    void Verify();
    bool MayLoseBoards() const;
    void LoseMaster(uint32_t pid);
    void Restart(size_t instance);
    void LoseRefreshes(const char *neighbour);
    void LoseExchange();
    bool IsIntact() const;
    std::string BrokenRules() const;

    const Setting &setting;
    // These are in use until the lab is gone.
    std::vector<Component *> copies;                    // of the instances
    std::vector<Sender> senders;                        // the peers, then the platform's services
    std::map<size_t, std::deque<Bytes>> waitingAnswers; // by peer
    std::vector<Damage> damages;
    size_t messageCount = 0;                    // between all components
    std::string endless;                        // displays, a line each
    std::map<std::string, Bytes> lastIntegrity; // by neighbour
    Lab lab{"A-B-C A-D-C B-D",
            {.hasStandby = setting.standby,
             .instances = setting.shared ? std::vector<std::string>{"B: C"} : std::vector<std::string>{},
             .isAtWork = false,
             .isRecorded = false}};
    LabRouter &a = lab["A"];
    LabRouter &b = lab["B"];
    LabRouter &c = lab["C"];
    const std::vector<StandIn *> peers = {&b.tem, &b.lsc, &b.cspf, &b.rm, &b.gfd, &b.bfd};
    std::optional<RestartingNeighbour> restarting; // in the place of C
    Lsp transit{};
    Lsp ingress{};
    Lsp egress{};
    Lsp tree{};
};

namespace
{
// clang-format off
constexpr void (*kEvents[])(TriedRouter &) = {
    [](TriedRouter &s) { s.lab.RunFor(1s); },
    [](TriedRouter &s) { s.lab.RunFor(6s); },   // requests and packets are repeated
    [](TriedRouter &s) { s.lab.RunFor(46s); },  // refreshes
    [](TriedRouter &s) { s.lab.RunFor(170s); }, // a lifetime
    [](TriedRouter &s) { s.a.tem.Create({.to = "C", .via = "B", .tunnel = 11, .kbits = 100, .recordsRoute = true}); },
    [](TriedRouter &s) { s.a.tem.Create({.to = "C", .via = "B", .tunnel = 12, .route = std::vector<RouteHop>{}}); },
    [](TriedRouter &s) { s.a.tem.Create({.to = "C", .via = "B", .tunnel = 1, .id = 2, .kbits = 200}); },
    [](TriedRouter &s) { s.b.tem.Create({.to = "C", .tunnel = 13, .kbits = 100, .recordsRoute = true}); },
    [](TriedRouter &s) { s.a.tem.Create({.to = "B", .tunnel = 14, .flags = 0}); },
    [](TriedRouter &s) { s.a.tem.Delete(s.transit); },
    [](TriedRouter &s) { s.b.tem.Delete(s.ingress); },
    [](TriedRouter &s) { s.a.tem.Delete(s.egress); },
    [](TriedRouter &s) { s.b.lsc.Preempt(s.transit); },
    [](TriedRouter &s) { s.c.lsc.Preempt(s.transit); },
    [](TriedRouter &s) { s.c.lsc.Preempt(s.ingress); },
    [](TriedRouter &s) { s.a.lsc.RefuseNext(LabelController::kConnect, 10); s.a.tem.Create({.to = "C", .via = "B", .tunnel = 15}); },
    [](TriedRouter &s) { s.DelayPeers(500ms); },
    [](TriedRouter &s) { s.b.rm.Withdraw(s.transit.destination); },
    [](TriedRouter &s) { s.lab.Between("A", "B").Down(); },
    [](TriedRouter &s) { s.lab.Between("B", "C").Down(); },
    [](TriedRouter &s) { s.lab.Between("B", "D").Down(); },
    [](TriedRouter &s) { for (const char *end : kNeighbours) s.lab.Between(end, "B").Loss(0).Up(); },
    [](TriedRouter &s) { s.lab.Between("A", "B").Loss(1); },
    [](TriedRouter &s) { s.lab.Between("B", "C").Loss(1); },
    [](TriedRouter &s) { s.b.tem.Restart(10ms); s.lab.RunFor(1s); },
    [](TriedRouter &s) { s.b.lsc.Restart(10ms); s.lab.RunFor(1s); },
    [](TriedRouter &s) { s.b.cspf.Restart(10ms); s.lab.RunFor(1s); },
    [](TriedRouter &s) { s.b.rm.Restart(10ms); s.lab.RunFor(1s); },
    [](TriedRouter &s) { s.b.gfd.Restart(10ms); s.lab.RunFor(1s); },
    [](TriedRouter &s) { s.b.bfd.Restart(10ms); s.lab.RunFor(1s); },
    [](TriedRouter &s) { s.b.bfd.Fail(ParseAddress("10.0.2.2")); s.lab.RunFor(100ms); },
    [](TriedRouter &s) { s.a.tem.DeleteAll(); },
    [](TriedRouter &s) { s.a.tem.Create(Protected({.to = "C", .via = "B", .tunnel = 16})); },
    [](TriedRouter &s) { if (s.lab.Between("B", "D").IsUp()) s.b.tem.bypasses.Create({.to = "C", .via = "D", .protects = "C", .tunnel = 102, .kbits = 1000}); },
    [](TriedRouter &s) { s.b.tem.Create(Protected({.to = "C", .tunnel = 17}, FastReroute{.methods = FastReroute::kOneToOne})); },
    [](TriedRouter &s) { s.b.tem.CreateTree({.tunnel = 18}, {{"C"}, {"D"}}); },
    [](TriedRouter &s) { if (s.a.tem.LeavesUp(s.tree) != 0) s.a.tem.Graft(s.tree, {{"D", "B"}, {"10.0.4.1", "B-C"}}); },
    [](TriedRouter &s) { if (s.a.tem.LeavesUp(s.tree) != 0) s.a.tem.Prune(s.tree, "C"); },
    [](TriedRouter &s) { if (s.restarting) s.restarting->Crash(); s.lab.RunFor(20s); },
    [](TriedRouter &s) { if (s.restarting) s.restarting->Return({.instance = 2, .recoveryMs = 90000}); s.lab.RunFor(1s); },
    [](TriedRouter &s) { if (s.restarting) s.restarting->Return({.instance = 3, .recoveryMs = 90000, .wantsRecoveryPath = true}); },
    [](TriedRouter &s) { if (s.restarting) s.restarting->Return({}); s.lab.RunFor(100ms); },
    [](TriedRouter &s) { Configure(s.b, InterfaceConfig{.ifIndex = 2}); },
    [](TriedRouter &s) { Unconfigure(s.b, InterfaceConfig{.ifIndex = 3}); },
    [](TriedRouter &s) { Configure(s.b, GlobalConfig{}); },
    [](TriedRouter &s) { s.Verify(); },
    [](TriedRouter &s) { if (s.b.standby && s.MayLoseBoards()) s.b.sim.supervisor.RestartSlave(s.b.first.Pid()); s.lab.RunFor(100ms); },
    [](TriedRouter &s) { if (s.b.sim.supervisor.IsProtected(s.b.first.Pid())) s.b.sim.supervisor.SwitchOver(s.b.first.Pid()); s.lab.RunFor(2s); },
    [](TriedRouter &s) { s.LoseMaster(s.b.instances.back().Pid()); },
    [](TriedRouter &s) { if (s.setting.shared && !s.b.standby) s.Restart(0); },
    [](TriedRouter &s) { if (s.setting.shared && !s.b.standby) s.Restart(1); },
    [](TriedRouter &s) { s.b.lsc.ReportDrop(s.transit); s.c.lsc.ReportDrop(s.transit); s.lab.RunFor(1s); },
    [](TriedRouter &s) { if (s.setting.diagnosis) s.LoseRefreshes("A"); },
    [](TriedRouter &s) { if (s.setting.diagnosis) s.LoseRefreshes("C"); },
    [](TriedRouter &s) { if (s.setting.diagnosis) s.LoseExchange(); },
    [](TriedRouter &s) { s.Renew(); }, // kRenewal: the last one
};
// clang-format on
} // namespace

const ScriptStep kRenewal{ScriptStep::kEvent, std::size(kEvents) - 1};

TriedRouter::TriedRouter(const Setting &wanted) : setting(wanted)
{
    copies = b.Copies();
    ConfigureAll(lab, GlobalConfig{.hello = setting.hello,
                                   .gracefulRestart = setting.hello,
                                   .srefresh = setting.reliable,
                                   .reliable = setting.reliable,
                                   .egressResv = true,
                                   .sendDownReason = true,
                                   .bfd = setting.bfd,
                                   .detour = setting.cspf});
    const KeyConfig keys{.key = setting.key ? kKey : "", .handshake = setting.handshake, .windowSize = 32};
    ConfigureLinks(lab, InterfaceConfig{.hello = setting.hello, .keys = keys});
    ConfigureAll(lab, DiagnosisConfig{setting.diagnosis});
    if (setting.diagnosis && setting.key) // the causes that B and C exchange come with a digest
        for (const auto &[router, other] : {std::pair(&b, &c), std::pair(&c, &b)})
            Configure(*router, PeerConfig{.address = other->sim.node.routerId, .keys = keys});
    if (setting.dste)
        ConfigureAll(lab, DsteModelConfig{});
    if (setting.cspf) {
        ConfigureAll(lab, CspfConfig{});
        ConfigureAll(lab, DetourCapabilityConfig{});
        Configure(b, TeSiteConfig{.autoFrr = 3, .p2mpAutoFrr = true});
    }
    if (setting.restarts)
        restarting.emplace(lab, "C", "B");
    lab.world.network.Tap([this](const PacketEvent &packet) {
        const size_t at = packet.bytes[0] % 16u * 4 + 8;
        if (packet.to.node == &b.sim.node && packet.bytes.size() >= at + kIntegritySize &&
            packet.bytes[at + 2] == RSVP_CLASS_INTEGRITY)
            lastIntegrity[packet.from.node->name] = {&packet.bytes[at], &packet.bytes[at] + kIntegritySize};
    });
    for (const StandIn *peer : peers)
        senders.push_back({.cid = peer->GetComponent().Cid(), .copy = b.first.Cid()});
    lab.world.loop.Tap([this](const uint8_t *message) {
        messageCount++;
        if (IsForInstance(message))
            SenderOf(message) = {DMS_MsgSendCidGet(message), DMS_MsgRecvCidGet(message), DMS_ZIB_MSG_GET_INTF(message),
                                 DMS_ZIB_MSG_GET_SUB_INTF(message)};
        return PassesUndamaged(message);
    });
    lab.Start();
    Configure(b, IdentityConfig{}); // now the operator's side has spoken too
    if (setting.trees)
        EnableTrees(lab);
    if (setting.gmpls)
        AddTeLinks(lab);
    if (setting.debug)
        b.first.Local()->frame.debugSwitch = UINT32_MAX;
}

void TriedRouter::CreateLsps()
{
    constexpr uint8_t kFlags = LspSpec::kSharedExplicit | LspSpec::kLabelRecording;
    if (!a.tem.IsUp(transit))
        transit = a.tem.Create(
            Protected({.to = "C", .via = "B", .tunnel = 1, .kbits = 100, .flags = kFlags | LspSpec::kSoftPreemption}));
    if (!b.tem.IsUp(ingress))
        ingress = b.tem.Create(Protected({.to = "C", .tunnel = 2, .flags = kFlags}));
    if (!a.tem.IsUp(egress))
        egress = a.tem.Create({.to = "B", .tunnel = 3, .flags = 0});
    if (setting.trees && !a.tem.IsUp(tree))
        tree = a.tem.CreateTree(Protected({.tunnel = 5}), {{"B"}, {"C", "B"}});
}

void TriedRouter::DelayPeers(Loop::Time each)
{
    b.lsc.Delay(each);
    b.cspf.Delay(each);
    b.rm.Delay(each);
}

// As far as that can be had without beginning anew.
void TriedRouter::Renew()
{
    for (const char *end : kNeighbours)
        lab.Between(end, "B").Loss(0).Up();
    DelayPeers(0s);
    lab.RunFor(1s);
    CreateLsps();
    lab.RunFor(2s);
}

// Until then a scenario may listen to what is sent.
void TriedRouter::BringUp()
{
    for (size_t peer = 0; peer < peers.size(); peer++)
        peers[peer]->OnSend([this, peer](Bytes &message) { ReplaceAnswer(peer, message); });

    a.tem.bypasses.Create({.to = "B", .via = "D", .protects = "B"});
    if (!setting.cspf)
        b.tem.bypasses.Create({.to = "C", .via = "D", .protects = "C", .tunnel = 101});
    CreateLsps();
    if (setting.cspf)
        a.tem.Create(Protected({.to = "C", .via = "B", .tunnel = 4}, FastReroute{.methods = FastReroute::kOneToOne}));
    if (setting.gmpls) {
        a.tem.Create({.to = "C", .via = "B", .tunnel = 6, .kbits = 8000, .gmpls = GmplsSpec{}});
        b.tem.Create({.to = "C", .tunnel = 7, .kbits = 8000, .gmpls = GmplsSpec{.asksForNotify = true}});
    }
    lab.RunFor(setting.handshake ? 100s : 2s); // what was sent before the handshake is repeated
    if (setting.cut) {
        lab.Between("B", setting.cut).Down();
        lab.RunFor(1s);
    }
}

// With the number after the neighbour's last one (RFC 2747 2.1).
void TriedRouter::Sign(size_t neighbour, bool isForged, Bytes &message) const
{
    const auto last = lastIntegrity.find(kNeighbours[neighbour]);
    if (last == lastIntegrity.end())
        return;
    Bytes integrity = last->second;
    StoreBe32(&integrity[kNumberInIntegrity], LoadBe32(&integrity[kNumberInIntegrity]) + 1);
    std::fill(integrity.begin() + kDigestInIntegrity, integrity.end(), uint8_t{0});
    message.insert(message.begin() + kRsvpHeader, integrity.begin(), integrity.end());
    StoreBe16(&message[2], 0);
    StoreBe16(&message[6], static_cast<uint16_t>(message.size()));

    CRYPT_HMAC_CTX hmac;
    uint32_t length = 0;
    CRYPT_hmacInit(&hmac, CRYPT_HMAC_MD5, kKey, sizeof kKey - 1);
    CRYPT_hmacUpdate(&hmac, message.data(), static_cast<uint32_t>(message.size()));
    CRYPT_hmacFinal(&hmac, &message[kRsvpHeader + kDigestInIntegrity], &length);
    message[kRsvpHeader + kDigestInIntegrity] ^= isForged;
}

// The network carries only what has a sound IP header.
void TriedRouter::SendPacket(size_t neighbour, uint8_t flags, Bytes packet)
{
    const size_t headerSize = packet.empty() ? 0 : packet[0] % 16u * 4;
    if (headerSize < 20 || headerSize + kRsvpHeader > packet.size())
        return;
    Bytes message(packet.begin() + static_cast<ptrdiff_t>(headerSize), packet.end());
    packet.resize(headerSize);
    if ((flags & ScriptStep::kBundled) != 0)
        message = Fields()
                      .U8(0x11)
                      .U8(RSVP_MSG_BUNDLE)
                      .U16(0)
                      .U8(250)
                      .U8(0)
                      .U16(static_cast<uint32_t>(kRsvpHeader + message.size()))
                      .Add(message)
                      .bytes;
    if ((flags & ScriptStep::kSigned) != 0)
        Sign(neighbour, (flags & ScriptStep::kForged) != 0, message);
    packet.insert(packet.end(), message.begin(), message.end());
    StoreBe16(&packet[2], static_cast<uint16_t>(packet.size()));
    StoreBe16(&packet[10], 0);
    StoreBe16(&packet[10], QOD_INET_Cksum(packet.data(), static_cast<uint32_t>(headerSize)));
    const char *from = kNeighbours[neighbour];
    if (restarting && from == std::string_view("C")) // whose link is scripted
        from = "D";
    lab.Inject(lab.Between(from, "B").IsUp() ? from : "D", "B", std::move(packet)); // out of a bypass
}

// What another copy or instance says of its state counts only with the number that the receiver waits for.
void TriedRouter::PutInTurn(const Sender &service, Bytes &message) const
{
    RSVP_LOCAL_DATA_S *receiver = lab.world.loop.LocalData(service.copy);
    const auto sender = std::ranges::find(copies, service.cid, &Component::Cid);
    if (!receiver || sender == copies.end() || message.size() < kLeastHeader || IsAnswer(message))
        return;
    const uint8_t type = message[kTypeAt];
    MmgrInst *channel = receiver->backup.haiInst;
    uint32_t sequence = type == RSVP_HAI_BATCH ? RSVP_HAI_SEQ_BATCH_RECEIVED : RSVP_HAI_SEQ_UPDATE_RECEIVED;
    if (service.subInterface != kBackupPartner) {
        const RSVP_DI_RSVP_CB_S *instance = RSVP_HA_GetRsvpDiCb((*sender)->Pid(), receiver);
        channel = instance ? instance->inst : nullptr;
        sequence = type == RSVP_DI_MSG_BATCH ? RSVP_DI_SEQ_BATCH_RECEIVED : RSVP_DI_SEQ_RECEIVED;
    }
    uint32_t last = 0;
    if (channel && APPMMGR_GetCurrSN(channel, sequence, &last, receiver) == 0)
        StoreBe32(&message[kNumberAt], last + 1);
}

void TriedRouter::Verify()
{
    for (const LabInstance &instance : b.instances) {
        Component &master = instance.Master();
        if (!instance.standby || !master.Local())
            continue;
        const Component::Scope scope(master);
        RSVP_HA_RunNsrFsm(RSVP_NSR_EV_VERIFY, master.Local());
    }
}

// The lab would take the answer that is lost with a board for a leak.
bool TriedRouter::MayLoseBoards() const
{
    return std::ranges::none_of(copies, [](const Component *copy) {
        return copy->Local() && !RSVP_TreeIsEmpty(copy->Local()->cspf.rroReorderTree);
    });
}

void TriedRouter::LoseMaster(uint32_t pid)
{
    if (!b.sim.supervisor.IsProtected(pid) || !MayLoseBoards())
        return;
    b.sim.supervisor.FailMaster(pid, 1s);
    lab.RunFor(5s);
    b.sim.supervisor.RestartSlave(pid);
    lab.RunFor(1s);
}

void TriedRouter::Restart(size_t instance)
{
    Component &copy = b.instances[instance].first;
    copy.Destroy();
    lab.RunFor(1s);
    b.sim.supervisor.Start(copy);
    lab.RunFor(2s);
}

// Until the time-out has been told, with what was captured before it.
void TriedRouter::LoseRefreshes(const char *neighbour)
{
    lab.Between(neighbour, "B").Loss(1);
    lab.RunFor(160s);
    lab.Between(neighbour, "B").Loss(0);
    lab.RunFor(2s);
}

void TriedRouter::LoseExchange()
{
    const uint32_t exchange = b.sim.exchange.Pid();
    b.sim.supervisor.SetPartner(exchange, false);
    lab.RunFor(1s);
    b.sim.supervisor.SetPartner(exchange, true);
    lab.RunFor(1s);
}

// The tunnel manager's requests count only in the order of their numbers.
void TriedRouter::SendMessage(uint8_t which, const Bytes &message)
{
    const size_t sender = which % ScriptStep::kOwnNumber % senders.size();
    if (sender >= peers.size()) {
        const Sender &service = senders[sender];
        Bytes inTurn = message;
        if ((which & ScriptStep::kOwnNumber) == 0)
            PutInTurn(service, inTurn);
        lab.world.loop.Post(service.copy, DMS_IID_ORDINARY, service.interface, service.subInterface, service.cid,
                            inTurn);
        return;
    }
    if (IsAnswer(message))
        return waitingAnswers[sender].push_back(message);
    const auto type = static_cast<TunnelManager::Type>(message.size() < kTemHeader ? 0 : message[kTypeAt]);
    if (peers[sender] == &b.tem && (type == TunnelManager::kRequest || type == TunnelManager::kTunnelInfo))
        b.tem.Request(ByteView(message).subspan(kTemHeader), type);
    else
        peers[sender]->Send(message);
}

// Of the classes that displays and actions have.
static constexpr uint32_t kFamilies[] = {0x09042300, 0x09052300, 0x09062300, 0x09046300, 0x09056300, 0x09066300,
                                         0x09066000, 0x09576100, 0x0D166100, 0x08692100, 0x09732300};

// The next bytes, behind their 16-bit number.
static Bytes TakeText(ByteView &from)
{
    if (from.size() < 2)
        return {};
    const ByteView text = from.subspan(2, std::min<size_t>(LoadBe16(from.data()), from.size() - 2));
    from = from.subspan(2 + text.size());
    return {text.begin(), text.end()};
}

void TriedRouter::AskFor(uint8_t family, ByteView request)
{
    constexpr size_t kHead = 3;
    constexpr uint32_t kMostBatches = 5000;
    if (request.size() < kHead)
        return;
    const uint32_t classId = kFamilies[family % std::size(kFamilies)] | request[0];
    const bool isAction = (classId & 0xF000) == 0x6000;
    ConfigAtom atom{.op = request[1], .classId = classId, .queryNumber = request[2]};
    request = request.subspan(kHead);
    Bytes position = TakeText(request);
    const Bytes conditions = TakeText(request);
    for (ByteView left = conditions; left.size() > 2;) {
        const uint8_t field = left[0];
        left = left.subspan(1);
        atom.conditions.emplace_back(field, TakeText(left));
    }
    atom.record = {request.begin(), request.end()};

    ConfigFramework &framework = b.sim.config;
    for (uint32_t batch = 0; batch < kMostBatches; batch++) {
        const uint32_t number =
            framework.Send(framework.MainCopy(), {isAction ? CMF_REQ_ACTION : CMF_REQ_QUERY, {atom}, position});
        lab.RunFor(1ms);
        ConfigResponse answer;
        const bool isAnswered = framework.Take(number, &answer);
        framework.Forget(number);
        if (!isAnswered || !answer.isMore)
            return;
        position = answer.option;
    }
    endless += "a display without end\n";
}

void TriedRouter::ReplaceAnswer(size_t peer, Bytes &message)
{
    std::deque<Bytes> &waiting = waitingAnswers[peer];
    if (waiting.empty() || !IsAnswer(message) || waiting.front()[kTypeAt] != message[kTypeAt])
        return;
    StoreBe32(&waiting.front()[kNumberAt], LoadBe32(&message[kNumberAt]));
    message = std::move(waiting.front());
    waiting.pop_front();
}

TriedRouter::Sender &TriedRouter::SenderOf(const uint8_t *message)
{
    const auto known = std::ranges::find_if(senders, [=](const Sender &sender) {
        return sender.cid == DMS_MsgSendCidGet(message) && sender.copy == DMS_MsgRecvCidGet(message);
    });
    return known == senders.end() ? senders.emplace_back() : *known;
}

bool TriedRouter::IsForInstance(const uint8_t *message) const
{
    const uint32_t copy = DMS_MsgRecvCidGet(message);
    return std::ranges::find(copies, copy, &Component::Cid) != copies.end() && DMS_MsgSendCidGet(message) != copy &&
           DMS_MsgRecvIidGet(message) == DMS_IID_ORDINARY;
}

// The damaged message takes the place of the sound one, behind those that wait.
bool TriedRouter::PassesUndamaged(const uint8_t *message)
{
    const uint32_t sender = DMS_MsgSendCidGet(message);
    const auto damage = std::ranges::find(damages, sender, &Damage::sender);
    if (damage == damages.end() || !IsForInstance(message) || damage->spared-- != 0)
        return true;
    Bytes damaged(message, message + DMS_MsgLenGet(message));
    for (size_t at = 0; at + 3 <= damage->changes.size(); at += 3)
        damaged[LoadBe16(&damage->changes[at]) % damaged.size()] ^= damage->changes[at + 2];
    damages.erase(damage);
    lab.world.loop.Post(DMS_MsgRecvCidGet(message), DMS_IID_ORDINARY, DMS_ZIB_MSG_GET_INTF(message),
                        DMS_ZIB_MSG_GET_SUB_INTF(message), sender, damaged);
    return false;
}

void TriedRouter::Play(const ScriptStep &step)
{
    switch (step.kind) {
    case ScriptStep::kPacket:
        SendPacket(step.which % ScriptStep::kForged % std::size(kNeighbours), step.which, step.bytes);
        break;
    case ScriptStep::kMessage:
        SendMessage(step.which, step.bytes);
        break;
    case ScriptStep::kDamage:
        if (!step.bytes.empty())
            damages.push_back({senders[step.which % senders.size()].cid,
                               static_cast<uint8_t>(step.bytes[0] % 8),
                               {step.bytes.begin() + 1, step.bytes.end()}});
        break;
    case ScriptStep::kRequest:
        AskFor(step.which, step.bytes);
        break;
    case ScriptStep::kShortage:
        copies[step.which % copies.size()]->FailAllocation(step.bytes.empty() ? 1 : 1u + step.bytes[0]);
        break;
    default:
        kEvents[step.which % std::size(kEvents)](*this);
    }
    lab.RunFor(20ms);
}

bool TriedRouter::IsIntact() const
{
    return a.tem.IsUp(transit) && b.tem.IsUp(ingress) && a.tem.IsUp(egress) && (!setting.trees || a.tem.IsUp(tree));
}

std::string TriedRouter::BrokenRules() const
{
    std::string broken;
    for (Component *copy : copies) {
        if (!copy->Local()) // a supervisor may end it
            continue;
        const Component::Scope scope(*copy);
        broken += CheckModel(copy->Local());
    }
    return broken;
}

// The reports of labs go to 'complaints' while one of these is there.
namespace
{
std::string complaints;

struct Listening {
    Listening() : usual(std::exchange(Lab::onReport, [](const std::string &line) { complaints += line + "\n"; })) {}
    ~Listening() { Lab::onReport = usual; }
    void (*usual)(const std::string &);
};
} // namespace

ScriptStage::ScriptStage(uint8_t setting)
{
    const Listening listening;
    tried = std::make_unique<TriedRouter>(kSettings[setting % kScriptSettings]);
    tried->BringUp();
}

ScriptStage::~ScriptStage() = default;

// Nothing that a neighbour sends is worth an assertion. A component that speaks nonsense is, and may lose step with the
// instance; but the instance's own records stay sound, and all memory comes back at its end.
std::string ScriptStage::Play(const std::vector<ScriptStep> &steps)
{
    const Listening listening;
    for (const ScriptStep &step : steps) {
        areOthersSane = areOthersSane && !step.IsNonsense();
        tried->Play(step);
        complaints += tried->BrokenRules() + std::exchange(tried->endless, {});
    }
    for (const std::string &report : tried->lab.TakeReports())
        complaints += areOthersSane ? report + "\n" : "";
    return std::exchange(complaints, {});
}

std::string ScriptStage::End()
{
    const Listening listening;
    const auto usualInspect = std::exchange(Lab::inspect, areOthersSane ? Lab::inspect : nullptr);
    constexpr size_t kMostAtRest = 20'000; // messages; two that answer each other for ever send more
    tried->DelayPeers(0s);                 // or they would be behind at the end
    tried->messageCount = 0;
    tried->lab.RunFor(2s);
    if (tried->messageCount > kMostAtRest)
        complaints += "never at rest: " + std::to_string(tried->messageCount) + " messages in 2 s\n";
    complaints += tried->BrokenRules() + tried->lab.world.loop.Livelock();
    if (!areOthersSane)
        tried->lab.TakeReports();
    tried->lab.arePeersTrusted = areOthersSane; // in the last moments, too
    tried.reset();
    Lab::inspect = usualInspect;
    return std::exchange(complaints, {});
}

bool ScriptStage::IsIntact() const
{
    return tried->IsIntact();
}

std::string PlayScript(const Script &script)
{
    ScriptStage stage(script.setting);
    const std::string played = stage.Play(script.steps);
    return played + stage.End();
}

static void LeaveSigningToTheStage(ScriptStep &packet)
{
    const auto object = packet.bytes.begin() + packet.bytes[0] % 16 * 4 + kRsvpHeader;
    if (packet.bytes.end() - object < ptrdiff_t{kIntegritySize} || object[2] != RSVP_CLASS_INTEGRITY)
        return;
    packet.bytes.erase(object, object + kIntegritySize);
    packet.which |= ScriptStep::kSigned;
}

// What the router is sent while its LSPs come up and during each event. Of what has the same sender, type and length,
// the first.
namespace
{
class Recorder
{
  public:
    std::vector<Script> Record();

  private:
    void BringUp(uint8_t setting);
    void Note(std::initializer_list<uint8_t> kind, ScriptStep step);
    void Keep(uint8_t setting, std::optional<uint8_t> event);

    std::set<std::pair<Bytes, size_t>> known;
    std::vector<ScriptStep> fresh;
    std::vector<Script> scripts;
    std::unique_ptr<TriedRouter> tried; // goes first: its last messages are heard as well
};
} // namespace

void Recorder::BringUp(uint8_t setting)
{
    tried.reset(); // before the next one begins
    tried = std::make_unique<TriedRouter>(kSettings[setting]);
    TriedRouter &router = *tried;
    router.lab.world.network.Tap([this, &router](const PacketEvent &packet) {
        const auto from = static_cast<uint8_t>(std::ranges::find(kNeighbours, packet.from.node->name) - kNeighbours);
        if (packet.to.node == &router.b.sim.node)
            Note({from, MessageType(packet.bytes)},
                 {ScriptStep::kPacket, from, {packet.bytes.begin(), packet.bytes.end()}});
    });
    router.lab.world.loop.Tap([this, &router](const uint8_t *message) {
        const Bytes bytes(message, message + DMS_MsgLenGet(message));
        if (router.IsForInstance(message) && bytes.size() >= kLeastHeader)
            Note(
                {DMS_ZIB_MSG_GET_INTF(message), DMS_ZIB_MSG_GET_SUB_INTF(message), bytes[kFlagsAt], bytes[kTypeAt]},
                {ScriptStep::kMessage, static_cast<uint8_t>(&router.SenderOf(message) - router.senders.data()), bytes});
        return true;
    });
    router.BringUp();
    Keep(setting, std::nullopt);
}

void Recorder::Note(std::initializer_list<uint8_t> kind, ScriptStep step)
{
    if (known.emplace(kind, step.bytes.size()).second)
        fresh.push_back(std::move(step));
}

void Recorder::Keep(uint8_t setting, std::optional<uint8_t> event)
{
    for (ScriptStep &step : fresh) {
        if (step.kind == ScriptStep::kPacket)
            LeaveSigningToTheStage(step);
        Script &script = scripts.emplace_back(Script{setting, {step}});
        if (event && step.kind == ScriptStep::kMessage && IsAnswer(step.bytes))
            script.steps.push_back({ScriptStep::kEvent, *event});
    }
    fresh.clear();
}

std::vector<Script> Recorder::Record()
{
    for (uint8_t setting = 0; setting < kScriptSettings; setting++) {
        BringUp(setting);
        for (uint8_t event = 0; event < std::size(kEvents); event++) {
            if (!tried->IsIntact())
                tried->Renew();
            if (!tried->IsIntact())
                BringUp(setting);
            tried->Play({ScriptStep::kEvent, event});
            Keep(setting, event);
        }
    }
    for (uint8_t event = 0; event < std::size(kEvents); event++)
        scripts.push_back({event, {{ScriptStep::kEvent, event}}});
    return std::move(scripts);
}

// One for each class in which displays are.
static void AddRequests(std::vector<Script> &scripts)
{
    constexpr uint8_t kMostFeatures = 3;
    for (uint8_t family = 0; family < 3; family++)
        for (uint8_t number = 0x38; number < 0xD8; number++)
            scripts.push_back({kMostFeatures, {{ScriptStep::kRequest, family, {number, CMF_OP_DISPLAY, 3}}}});
}

std::vector<Script> RecordScripts()
{
    const Listening listening;
    std::vector<Script> scripts = Recorder().Record();
    complaints.clear();
    AddRequests(scripts);
    return scripts;
}
