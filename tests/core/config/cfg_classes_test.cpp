// Every class of the configuration, stored before the start of work or set later, on the master and on the standby.
#include <algorithm>
#include <gtest/gtest.h>

#include "basic/interface/rsvp_bas_data_if.h"
#include "core/peers/rsvp_cor_ha_job.h"
#include "include/rsvp_local.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_nbr.h"
#include "lab/configure.h"
#include "platform/host.h"

using namespace std::chrono_literals;

namespace
{
using Local = RSVP_LOCAL_DATA_S;
using Values = std::vector<uint32_t>;

struct Setting {
    const char *name;
    ConfigRecord record;
    Values (*read)(Local *local);
    Values expected;
};

const RSVP_IFENTRY_S *LinkOf(Local *local)
{
    return RSVP_FindIfEntry(2, local);
}

// None of the expected values is all there without its record.
std::vector<Setting> Settings()
{
    return {
        {"identity",
         RecordOf(IdentityConfig{.lsrId = 0x01010109, .isMtuIndependent = true}),
         [](Local *l) {
             return Values{l->LsrId, l->interface.MtuIndependent};
         },
         {0x01010109, 1}},
        {"global",
         RecordOf(GlobalConfig{.retransMs = 700, .refreshSeconds = 20, .keepMultiplier = 5, .softPreemptSeconds = 9}),
         [](Local *l) {
             return Values{l->reliable.retransInterval, l->intake.CurrRefrIntv, l->intake.keepMultiplier,
                           l->lsp.softPreemptTime};
         },
         {700, 20000, 5, 9000}},
        {"interface",
         RecordOf(InterfaceConfig{.ifIndex = 2, .keys = {.key = "secret"}, .resvMsgIdReuse = true, .slot = 6}),
         [](Local *l) {
             return Values{LinkOf(l)->isAuthConfigured, LinkOf(l)->resvMsgIdReuse, LinkOf(l)->slotId};
         },
         {1, 1, 6}},
        {"BFD",
         RecordOf(GlobalConfig{.bfd = true, .bfdTiming = {.multiplier = 5}}),
         [](Local *l) {
             return Values{l->bfd.uiGlobalBfdCapCfg, LinkOf(l)->uiBfdCap, LinkOf(l)->stBfdActualParam.uiMultiplier};
         },
         {RSVP_BFD_CFG_ENABLED, RSVP_BFD_ALLOWED, 5}},
        {"BFD on an interface",
         RecordOf(InterfaceConfig{.ifIndex = 2, .bfd = InterfaceConfig::kBlocked, .bfdTiming = {.interval0 = 50}}),
         [](Local *l) {
             return Values{LinkOf(l)->uiBfdCapCfg, LinkOf(l)->stBfdActualParam.uiInterval0};
         },
         {RSVP_BFD_CFG_BLOCKED, 50}},
        {"TE link",
         RecordOf(TeLinkConfig{.ifIndex = 2, .p2mp = true}),
         [](Local *l) { return Values{LinkOf(l)->p2mpState}; },
         {1}},
        {"TE site",
         RecordOf(TeSiteConfig{.srlg = TeSiteConfig::kPrefer, .frrTimerWeight = 7, .pathSelection = 1}),
         [](Local *l) {
             return Values{l->bypass.srlgMode, l->bypass.frrTimerWeight, l->config.pathSelection};
         },
         {2, 7, 1}},
        {"bypass attributes",
         RecordOf(BypassAttrConfig{.ifIndex = 2, .hopLimit = 9, .bandwidth = 10, .includeAll = 11, .excludeAny = 12}),
         [](Local *l) {
             const RSVP_FRR_ATTR_INFO_S *attr = LinkOf(l)->frrAttr;
             return attr ? Values{attr->hopLimit, attr->bandwidth, attr->includeAll, attr->excludeAny} : Values{};
         },
         {9, 10, 11, 12}},
        {"path computation", RecordOf(CspfConfig{}), [](Local *l) { return Values{l->cspf.IsGlobalCspfEnable}; }, {1}},
        {"P2MP", RecordOf(P2mpConfig{}), [](Local *l) { return Values{l->config.P2mpTeState}; }, {1}},
        {"detour capability",
         RecordOf(DetourCapabilityConfig{false}),
         [](Local *l) { return Values{l->detour.FwdDetourCapability}; },
         {0}},
        {"DS-TE model",
         RecordOf(DsteModelConfig{DsteModelConfig::kMam}),
         [](Local *l) {
             return Values{l->config.isDsteEnabled, l->config.bcModel};
         },
         {1, 2}},
        {"TE classes",
         RecordOf(TeClassConfig{{{0, 7}, {2, 1}, {2, 4}}}),
         [](Local *l) { return Values(l->config.teClassMap, l->config.teClassMap + 4); },
         {0x80, 0, 0x12, 0}},
        {"loopback",
         RecordOf(LoopbackConfig{9}),
         [](Local *l) { return Values{RSVP_TreeFind(l->interface.loopbackTree, 9u) != nullptr}; },
         {1}},
        {"trace of an interface",
         RecordOf(IfTraceConfig{2, 77}),
         [](Local *l) { return Values{LinkOf(l)->ifPktTraceHandle}; },
         {77}},
        {"trace of an address",
         RecordOf(AddressTraceConfig{0x01010101, 78}),
         [](Local *l) { return Values{RSVP_TreeFind(l->interface.addrTree, l->LsrId)->socket.pktTraceHandle}; },
         {78}},
        {"thresholds",
         RecordOf(ThresholdConfig{60, 50}),
         [](Local *l) {
             return Values{l->config.lspThresUpper, l->config.lspThresLower};
         },
         {60, 50}},
        {"verification period",
         RecordOf(VerifyPeriodConfig{900}),
         [](Local *l) {
             return Values{l->peers.verifySwitch, l->peers.verifyInterval};
         },
         {1, 900}},
        {"verification switch",
         RecordOf(VerifySwitchConfig{VerifySwitchConfig::kInterfaceManager, false}),
         [](Local *l) { return Values{l->peers.ifmVerifySwitch}; },
         {0}},
        {"session CAR",
         RecordOf(CarRatesConfig{.cir = 1, .cbs = 2, .pir = 3, .pbs = 4, .packetLength = 5}),
         [](Local *l) {
             const RSVP_CAR_DEFAULT_S &car = l->config.sessionCar;
             return Values{car.cir, car.cbs, car.pir, car.pbs, car.packetLen};
         },
         {1, 2, 3, 4, 5}},
        {"micro-isolation CAR",
         RecordOf(MicroCarConfig{true}),
         [](Local *l) { return Values{l->config.microCarCap}; },
         {1}},
        {"diagnosis",
         RecordOf(DiagnosisConfig{true}),
         [](Local *l) { return Values{l->config.orluGlobalSwitch}; },
         {1}},
        {"diagnosis of health",
         RecordOf(DiagnosisAppConfig{DiagnosisAppConfig::kHealth, false}),
         [](Local *l) { return Values{l->config.orluHealthSwitch}; },
         {0}},
    };
}

class Pair
{
  public:
    explicit Pair(const ConfigRecord *stored = nullptr)
    {
        StoreCapacity(a, Capacity::kLoopbacks, 1);
        if (stored)
            Configure(a, *stored);
        lab.Start();
        lab.RunFor(15s);
    }
    std::optional<ConfigResponse> Send(const ConfigRequest &request) // to the master alone
    {
        const uint32_t id = a.sim.config.Send(a.Master().Cid(), request);
        lab.RunFor(1s);
        ConfigResponse response;
        return a.sim.config.Take(id, &response) ? std::optional(response) : std::nullopt;
    }

    Lab lab{"A-B", {.hasStandby = true, .isAtWork = false}};
    LabRouter &a = lab["A"];
};
} // namespace

TEST(ConfigClasses, LeaveTheSameStateStoredOrLive)
{
    for (const Setting &setting : Settings()) {
        for (bool isStored : {true, false}) {
            SCOPED_TRACE(std::string(setting.name) + (isStored ? ", stored" : ", live"));
            Pair pair(isStored ? &setting.record : nullptr);
            if (!isStored) {
                EXPECT_NE(setting.read(pair.a.first.Local()), setting.expected);
                Configure(pair.a, setting.record);
                pair.lab.RunFor(15s);
            }
            EXPECT_EQ(setting.read(pair.a.first.Local()), setting.expected);
            EXPECT_EQ(setting.read(pair.a.standby->Local()), setting.expected) << "on the standby";
        }
    }
}

TEST(ConfigClasses, ASettingEndsWithItsRecord)
{
    const struct {
        const char *name;
        Values expected;
    } rows[] = {
        {"bypass attributes", {}},
        {"path computation", {0}},
        {"loopback", {0}},
    };
    const std::vector<Setting> settings = Settings();
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto setting = std::ranges::find(settings, std::string_view(row.name), &Setting::name);
        ASSERT_NE(setting, settings.end());
        Pair pair(&setting->record);
        Unconfigure(pair.a, setting->record);
        pair.lab.RunFor(15s);
        EXPECT_EQ(setting->read(pair.a.first.Local()), row.expected);
        EXPECT_EQ(setting->read(pair.a.standby->Local()), row.expected) << "on the standby";
    }
}

TEST(ConfigClasses, ARecordOfAnotherKindOrWithoutSenseChangesNothing)
{
    Pair pair;
    for (const Setting &setting : Settings()) {
        Bytes bytes = setting.record.bytes;
        if (setting.name == std::string_view("thresholds"))
            bytes = RecordOf(ThresholdConfig{50, 60}).bytes;
        else if (setting.name == std::string_view("P2MP") || setting.name == std::string_view("detour capability"))
            bytes[3] ^= 0x40; // its first word tells what it is about
        else
            continue;
        SCOPED_TRACE(setting.name);
        const Values before = setting.read(pair.a.first.Local());
        EXPECT_TRUE(pair.Send({CMF_REQ_CONFIG, {{CMF_OP_SET, setting.record.classId, bytes}}}));
        EXPECT_EQ(setting.read(pair.a.first.Local()), before);
    }
}

TEST(ConfigClasses, CapacitiesCountFromTheStartOfWork)
{
    Lab lab("A-B", {.isAtWork = false});
    StoreCapacity(lab["A"], Capacity::kOverloadControl, 1);
    StoreCapacity(lab["A"], Capacity::kBaseLsps, 600);
    StoreCapacity(lab["A"], Capacity::kTotalLsps, 1000);
    lab.Start();
    const Local *local = lab["A"].Master().Local();
    EXPECT_EQ(local->frame.CPUOverloadCtrlFlag, 1u);
    EXPECT_EQ(local->lsp.baseLspNum, 600u);
    EXPECT_EQ(local->lsp.PafTotalLspNum, 1000u);
}

TEST(ConfigClasses, OtherClassNumbersReachTheNeighbourAtOnce)
{
    Lab lab("A-B-C");
    lab["A"].tem.Create({.to = "C", .tunnel = 5});
    lab.RunFor(10s);
    lab.Packets();
    Configure(lab["A"], GlobalConfig{.crcCompatible = true});
    lab.RunFor(3s);
    EXPECT_NE(lab.Packets().find("A > B  Path  tunnel 5"), std::string::npos);
}

TEST(ConfigClasses, RsvpThatIsSwitchedOffTakesItsLspsAndComesBack)
{
    using Off = void (*)(LabRouter & router);
    const struct {
        const char *name;
        Off off;
    } rows[] = {
        {"the global record", [](LabRouter &b) { Unconfigure(b, GlobalConfig{}); }},
        {"the TE site", [](LabRouter &b) { Unconfigure(b, TeSiteConfig{}); }},
        {"every interface",
         [](LabRouter &b) {
             b.sim.config.Send(b.Master().Cid(),
                               {CMF_REQ_CONFIG, {{CMF_OP_DELETE_ALL, RecordOf(InterfaceConfig{}).classId}}});
         }},
        {"every TE link",
         [](LabRouter &b) {
             b.sim.config.Send(b.Master().Cid(),
                               {CMF_REQ_CONFIG, {{CMF_OP_DELETE_ALL, RecordOf(TeLinkConfig{}).classId}}});
         }},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        Lab lab("A-B-C");
        LabRouter &b = lab["B"];
        const Lsp lsp = lab["A"].tem.Create({.to = "C"});
        lab.RunFor(5s);
        ASSERT_TRUE(lab["A"].tem.IsUp(lsp));
        row.off(b);
        lab.RunFor(200s);
        EXPECT_FALSE(lab["A"].tem.IsUp(lsp));
        const Local *local = b.Master().Local();
        EXPECT_TRUE(RSVP_TreeIsEmpty(local->model.sessionTree));
        const RSVP_ADDR_S *lsrId = RSVP_TreeFind(local->interface.addrTree, local->LsrId);
        EXPECT_EQ(lsrId && lsrId->socket.sockState == RSVP_MSOCK_READY, local->config.isRsvpEnabled != 0);
        Configure(b, TeSiteConfig{});
        Configure(b, GlobalConfig{});
        ConfigureLinks(b, InterfaceConfig{});
        ConfigureLinks(b, TeLinkConfig{});
        lab.RunFor(15s);
        const Lsp next = lab["A"].tem.Create({.to = "C", .tunnel = 2});
        lab.RunFor(5s);
        EXPECT_TRUE(lab.Forwards(next)) << lab.Trace(next);
    }
}

TEST(ConfigClasses, ARecordThatIsTooShortOrOfAnotherClassChangesNothing)
{
    Pair pair;
    for (const Setting &setting : Settings()) {
        SCOPED_TRACE(setting.name);
        const Values before = setting.read(pair.a.first.Local());
        const Bytes &bytes = setting.record.bytes;
        EXPECT_TRUE(pair.Send({CMF_REQ_CONFIG,
                               {{CMF_OP_SET, setting.record.classId, Bytes(bytes.begin(), bytes.end() - 1)},
                                {CMF_OP_SET, 0x7FFFFFF0, bytes}}}));
        EXPECT_EQ(setting.read(pair.a.first.Local()), before);
    }
}

// The lab reports a crash, an assertion, a leak and a clock that no longer moves.
TEST(ConfigClasses, NoValueDoesHarm)
{
    std::vector<ConfigRecord> records = {RecordOf(PeerConfig{}), RecordOf(PeerKeychainConfig{}),
                                         RecordOf(NodeIdNeighbourConfig{}), RecordOf(LmpPeerConfig{})};
    for (const Setting &setting : Settings())
        records.push_back(setting.record);
    for (const ConfigRecord &record : records) {
        for (uint8_t filler : {uint8_t{0}, uint8_t{0xFF}}) {
            SCOPED_TRACE("class " + std::to_string(record.classId) + " filled with " + std::to_string(filler));
            Pair pair;
            pair.a.tem.Create({.to = "B", .kbits = 10});
            pair.lab.RunFor(1s);
            for (size_t kept : {4u, 0u}) { // most records begin with their key
                Bytes bytes = record.bytes;
                std::fill(bytes.begin() + static_cast<ptrdiff_t>(kept), bytes.end(), filler);
                for (uint16_t operation : {CMF_OP_SET, CMF_OP_DELETE}) {
                    pair.Send({CMF_REQ_CONFIG, {{operation, record.classId, bytes}}});
                    EXPECT_TRUE(pair.lab.RunFor(60s));
                }
            }
            EXPECT_LT(pair.lab.PacketCount(1), 100u);
        }
    }
}

TEST(ConfigClasses, EachAtomIsAnsweredInItsOrder)
{
    Pair pair;
    const ConfigRecord thresholds = RecordOf(ThresholdConfig{60, 50});
    const ConfigRecord cspf = RecordOf(CspfConfig{});
    ConfigRequest request{CMF_REQ_CONFIG,
                          {{CMF_OP_SET, thresholds.classId, thresholds.bytes},
                           {CMF_OP_DELETE, 0x7FFFFFF0, {1, 2, 3, 4}},
                           {CMF_OP_CREATE, cspf.classId, cspf.bytes}}};
    request.transType = 1;
    EXPECT_FALSE(pair.Send(request));
    EXPECT_EQ(pair.a.first.Local()->cspf.IsGlobalCspfEnable, 0u);

    request.transType = 0;
    const std::optional<ConfigResponse> response = pair.Send(request);
    ASSERT_TRUE(response);
    EXPECT_EQ(response->results,
              (std::vector<ConfigResult>{{CMF_OP_SET, 0, 1}, {CMF_OP_DELETE, 0, 2}, {CMF_OP_CREATE, 0, 3}}));
    EXPECT_EQ(pair.a.first.Local()->cspf.IsGlobalCspfEnable, 1u);
}

TEST(ConfigClasses, TheStandbyOwesTheWorkAndDoesItAsMaster)
{
    Pair pair;
    LabRouter &a = pair.a;
    std::vector<std::string> sent; // by the standby
    pair.lab.world.loop.Tap([&](const uint8_t *msg) {
        if (DMS_MsgSendCidGet(msg) == a.standby->Cid() && DMS_ZIB_MSG_GET_INTF(msg) != 255)
            sent.push_back(std::to_string(DMS_ZIB_MSG_GET_INTF(msg)) + "/" +
                           std::to_string(DMS_ZIB_MSG_GET_SUB_INTF(msg)));
        return DMS_MsgRecvCidGet(msg) != a.first.Cid(); // the master is about to be lost
    });
    Configure(a, GlobalConfig{.refreshSeconds = 10});
    Configure(a, IdentityConfig{.isMtuIndependent = true});
    Configure(a, TeLinkConfig{.ifIndex = 2, .p2mp = true});
    Configure(a, TeLinkConfig{.ifIndex = 2, .p2mp = true, .isP2mpBlocked = true});
    Unconfigure(a, InterfaceConfig{.ifIndex = 2});
    Unconfigure(a, TeLinkConfig{.ifIndex = 2});
    pair.lab.RunFor(1s);
    pair.lab.world.loop.Tap(nullptr);
    EXPECT_EQ(sent, std::vector<std::string>{});
    Local *standby = a.standby->Local();
    EXPECT_EQ(LinkOf(standby)->IfFlag, RSVP_IF_TASK_DISABLE | RSVP_IF_TASK_P2MP_DISABLE);
    EXPECT_NE(standby->peers.HaBatchTaskFlags & RSVP_TASK_MTU_INDEPENDENT, 0u);

    a.sim.supervisor.FailMaster(a.first.Pid());
    pair.lab.Settle();
    pair.lab.RunFor(60s);
    EXPECT_FALSE(LinkOf(standby));
    EXPECT_EQ(standby->peers.HaIfBatchTaskCnt, 0u);
    EXPECT_EQ(standby->intake.CurrRefrIntv, 10000u);
}
