// The operator of a router: every record of the configuration as a structure whose defaults are those of a plain
// router.
//
//     Configure(lab["A"], GlobalConfig{.hello = true, .srefresh = true});
//     ConfigureLinks(lab["A"], InterfaceConfig{.hello = true, .keys = {.key = "secret"}}); // on each of its links
//     Configure(lab["A"], TeLinkConfig{.ifIndex = 2, .p2mp = true});
//     Unconfigure(lab["A"], InterfaceConfig{.ifIndex = 2});
//     ConfigureAll(lab, CspfConfig{});                                                     // on every router
//
// A record replaces the one with the same key as a whole. It goes into the router's database, from where an instance
// restores it at start of work (LabSetup::isAtWork = false), and to each copy that works already: that one applies it
// when the lab next runs. The bytes are written by hand, not by the component's field lists.
#pragma once
#include <array>
#include <string>
#include <vector>

#include "lab/lab.h"

struct IdentityConfig {
    enum EgressLabel : uint32_t { kExplicitNull, kImplicitNull, kRealLabel };
    uint32_t lsrId = 0; // 0: the router's own address
    EgressLabel egressLabel = kRealLabel;
    bool isMtuIndependent = false;
    bool entropyLabel = false;
};

struct BfdTiming {
    uint32_t interval0 = 0;
    uint32_t interval1 = 0;
    uint32_t multiplier = 3;
    uint8_t tosExp = 255; // not set
    bool processPst = false;
};

struct GlobalConfig {
    bool hello = false;
    uint16_t helloLostCount = 3;
    uint16_t helloSeconds = 3;
    bool gracefulRestart = false;
    uint32_t restartSeconds = 0;
    uint32_t recoverySeconds = 0;
    bool srefresh = false;
    bool reliable = false;
    uint32_t retransMs = 5000;
    uint32_t retransDelta = 1;
    uint16_t refreshSeconds = 30;
    uint16_t keepMultiplier = 3;
    uint16_t maxChallenges = 3;
    uint16_t challengeMs = 1000;
    bool egressResv = false; // the egress asks for a ResvConf
    bool frrBwCompatible = false;
    std::array<uint32_t, 5> rroPolicy = {2, 6, 3, 2, 6};
    bool noAffinities = false; // SESSION_ATTRIBUTE always goes without them
    bool sendDownReason = false;
    bool bfd = false;
    BfdTiming bfdTiming = {};
    uint32_t softPreemptSeconds = 30;
    bool gracefulShutdown = false;
    uint16_t shutdownSeconds = 30;
    bool detour = false;
    bool crcCompatible = false;
};

struct KeyConfig {
    std::string key = {};  // in the clear; empty: none
    uint16_t keychain = 0; // of an interface; 0: none. A manual peer has PeerKeychainConfig
    bool handshake = false;
    uint8_t windowSize = 1;
    uint32_t lifetimeSeconds = 1800;
};

struct InterfaceConfig {
    enum Bfd : uint32_t { kInherit, kEnabled, kBlocked };
    uint32_t ifIndex = 0;
    bool hello = false;
    KeyConfig keys = {};
    Bfd bfd = kInherit;
    BfdTiming bfdTiming = {};
    bool supportsBfd = true;
    bool resvMsgIdReuse = false;
    bool gracefulShutdown = false;
    uint32_t slot = 0;
};

inline constexpr uint8_t kAutoFrrAsGlobal = 0; // the values between them name the kind of bypass tunnel
inline constexpr uint8_t kAutoFrrOff = 4;

struct TeLinkConfig {
    uint32_t ifIndex = 0;
    uint8_t autoFrr = kAutoFrrAsGlobal;
    bool p2mp = false; // the link can forward P2MP LSPs
    bool isP2mpBlocked = false;
};

struct TeSiteConfig {
    enum Srlg : uint32_t { kNoSrlg, kStrict, kPrefer };
    uint32_t autoFrr = kAutoFrrOff;
    bool p2mpAutoFrr = false;
    Srlg srlg = kNoSrlg;
    uint32_t frrTimerWeight = 300;
    uint8_t pathSelection = 0;
};

struct BypassAttrConfig {
    uint32_t ifIndex = 0;
    uint8_t setupPriority = 7;
    uint8_t holdPriority = 7;
    uint8_t hopLimit = 32;
    uint32_t bandwidth = 0;
    uint32_t includeAll = 0;
    uint32_t includeAny = 0;
    uint32_t excludeAny = 0;
};

struct PeerConfig {
    uint32_t address = 0;
    KeyConfig keys = {};
};
struct PeerKeychainConfig {
    uint32_t address = 0;
    uint16_t keychain = 0;
};
struct NodeIdNeighbourConfig {
    uint32_t address = 0;
};
struct LmpPeerConfig {
    uint32_t ifIndex = 0;
    uint32_t nameId = 0;
};

struct CspfConfig {
};
struct P2mpConfig {
    bool isEnabled = true;
};
struct DetourCapabilityConfig {
    bool canForward = true;
};

struct DsteModelConfig {
    enum Model : uint32_t { kRdm = 1, kMam, kExtendedMam };
    Model model = kRdm;
};
struct TeClassConfig {
    struct TeClass {
        uint8_t classType;
        uint8_t priority;
    };
    std::vector<TeClass> classes = {}; // eight at most
};

struct LoopbackConfig { // needs the capacity Capacity::kLoopbacks
    uint32_t ifIndex = 0;
};
struct IfTraceConfig {
    uint32_t ifIndex = 0;
    uint32_t handle = 0;
};
struct AddressTraceConfig {
    uint32_t address = 0;
    uint32_t handle = 0;
};
struct ThresholdConfig { // percent
    uint32_t upper = 80;
    uint32_t lower = 75;
};

struct VerifyPeriodConfig {
    uint32_t seconds = 3600;
};
struct VerifySwitchConfig {
    enum Peer : uint32_t { kTunnelManager = 23, kOtherInstances = 26, kInterfaceManager = 122 };
    Peer peer = kTunnelManager;
    bool isOn = true;
};

struct CarRatesConfig {
    bool isMicroIsolation = false; // otherwise the session CAR
    uint32_t cir = 0;
    uint32_t cbs = 0;
    uint32_t pir = 0;
    uint32_t pbs = 0;
    uint16_t packetLength = 0;
};
struct MicroCarConfig {
    bool isOn = true;
};

struct DiagnosisConfig { // of all applications
    bool isOn = true;
};
struct DiagnosisAppConfig {
    enum Application : uint32_t { kSignalling = 11, kHealth = 21 };
    Application application = kSignalling;
    bool isOn = true;
};

ConfigRecord RecordOf(const IdentityConfig &config);
ConfigRecord RecordOf(const GlobalConfig &config);
ConfigRecord RecordOf(const InterfaceConfig &config);
ConfigRecord RecordOf(const TeLinkConfig &config);
ConfigRecord RecordOf(const TeSiteConfig &config);
ConfigRecord RecordOf(const BypassAttrConfig &config);
ConfigRecord RecordOf(const PeerConfig &config);
ConfigRecord RecordOf(const PeerKeychainConfig &config);
ConfigRecord RecordOf(const NodeIdNeighbourConfig &config);
ConfigRecord RecordOf(const LmpPeerConfig &config);
ConfigRecord RecordOf(const CspfConfig &config);
ConfigRecord RecordOf(const P2mpConfig &config);
ConfigRecord RecordOf(const DetourCapabilityConfig &config);
ConfigRecord RecordOf(const DsteModelConfig &config);
ConfigRecord RecordOf(const TeClassConfig &config);
ConfigRecord RecordOf(const LoopbackConfig &config);
ConfigRecord RecordOf(const IfTraceConfig &config);
ConfigRecord RecordOf(const AddressTraceConfig &config);
ConfigRecord RecordOf(const ThresholdConfig &config);
ConfigRecord RecordOf(const VerifyPeriodConfig &config);
ConfigRecord RecordOf(const VerifySwitchConfig &config);
ConfigRecord RecordOf(const CarRatesConfig &config);
ConfigRecord RecordOf(const MicroCarConfig &config);
ConfigRecord RecordOf(const DiagnosisConfig &config);
ConfigRecord RecordOf(const DiagnosisAppConfig &config);

void Configure(LabRouter &router, const ConfigRecord &record);
void Configure(LabRouter &router, IdentityConfig config);
void Configure(LabRouter &router, const auto &config)
{
    Configure(router, RecordOf(config));
}
void ConfigureAll(Lab &lab, const auto &config)
{
    for (const auto &router : lab.Routers())
        Configure(*router, config);
}
// For the records that have an 'ifIndex'.
void ConfigureLinks(LabRouter &router, auto config)
{
    for (const auto &interface : router.sim.node.interfaces) {
        config.ifIndex = interface->index;
        if (interface->link)
            Configure(router, config);
    }
}
void ConfigureLinks(Lab &lab, const auto &config)
{
    for (const auto &router : lab.Routers())
        ConfigureLinks(*router, config);
}

void Unconfigure(LabRouter &router, const ConfigRecord &record);
void Unconfigure(LabRouter &router, const auto &config)
{
    Unconfigure(router, RecordOf(config));
}

// What an instance reads from the database alone. Capacities count from the next start of work, the MPLS MTU from the
// next TeLinkConfig, the address of an LMP peer from the next LmpPeerConfig.
enum class Capacity : uint32_t {
    kOverloadControl = 0x08968001,
    kBaseLsps = 0x09040001,
    kTotalLsps = 0x09040009,
    kLoopbacks = 0x09E48004,
};
void StoreCapacity(LabRouter &router, Capacity item, uint32_t value);
void StoreMplsMtu(LabRouter &router, uint32_t ifIndex, uint32_t mtu);
void StoreLmpPeer(LabRouter &router, uint32_t nameId, uint32_t address);

// P2MP on every router and link, at work when it returns.
void EnableTrees(Lab &lab);

// What a lab begins with: the router's identity, RSVP, and RSVP and TE on each link.
void StoreConfiguration(LabRouter &router);
