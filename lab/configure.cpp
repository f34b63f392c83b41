// The bytes of each record, field by field at its offset.
#include "lab/configure.h"

#include <algorithm>

#include "include/rsvp_config_class.h"
#include "platform/bytes.h"
#include "platform/sim/secrets.h"

ConfigRecord RecordOf(const IdentityConfig &config)
{
    Bytes bytes(18);
    StoreBe32(&bytes[4], config.egressLabel);
    StoreBe32(&bytes[12], config.lsrId);
    bytes[16] = config.isMtuIndependent;
    bytes[17] = config.entropyLabel;
    return {RSVP_CFG_LABEL_ADVERTISE, bytes};
}

static void StoreIntervals(uint8_t *at, const BfdTiming &timing)
{
    StoreBe32(at, timing.interval0);
    StoreBe32(at + 4, timing.interval1);
    StoreBe32(at + 8, timing.multiplier);
}

ConfigRecord RecordOf(const GlobalConfig &config)
{
    Bytes bytes(119);
    StoreBe32(&bytes[4], 1); // the switch of the down reason applies
    StoreBe32(&bytes[8], config.hello);
    StoreBe32(&bytes[12], config.gracefulRestart);
    StoreBe32(&bytes[16], config.srefresh);
    StoreBe32(&bytes[20], config.egressResv);
    StoreBe32(&bytes[28], config.restartSeconds);
    StoreBe32(&bytes[32], config.recoverySeconds);
    StoreBe16(&bytes[36], config.helloLostCount);
    StoreBe16(&bytes[38], config.helloSeconds);
    StoreBe16(&bytes[40], config.maxChallenges);
    StoreBe16(&bytes[42], config.challengeMs);
    StoreBe16(&bytes[44], config.refreshSeconds);
    StoreBe16(&bytes[46], config.keepMultiplier);
    StoreBe32(&bytes[48], config.retransDelta);
    StoreBe32(&bytes[52], config.retransMs);
    StoreBe32(&bytes[56], config.frrBwCompatible);
    for (size_t i = 0; i < config.rroPolicy.size(); i++)
        StoreBe32(&bytes[60 + 4 * i], config.rroPolicy[i]);
    StoreBe32(&bytes[80], config.noAffinities);
    StoreBe32(&bytes[84], config.sendDownReason);
    StoreBe32(&bytes[88], config.bfd);
    StoreIntervals(&bytes[92], config.bfdTiming);
    StoreBe32(&bytes[104], config.softPreemptSeconds);
    bytes[108] = config.bfdTiming.processPst;
    bytes[109] = config.bfdTiming.tosExp;
    StoreBe32(&bytes[110], config.reliable);
    bytes[114] = config.gracefulShutdown;
    StoreBe16(&bytes[115], config.shutdownSeconds);
    bytes[117] = config.detour;
    bytes[118] = config.crcCompatible;
    return {RSVP_CFG_GLOBAL, bytes};
}

// 449 bytes, the same for an interface and a manual peer.
static void StoreKeys(uint8_t *at, const KeyConfig &keys)
{
    if (!keys.key.empty())
        std::ranges::copy(EncryptSecret(keys.key, CRYPT_LABEL_AUTH), at);
    at[433] = static_cast<uint8_t>(keys.lifetimeSeconds / 3600);
    at[434] = static_cast<uint8_t>(keys.lifetimeSeconds / 60 % 60);
    at[435] = static_cast<uint8_t>(keys.lifetimeSeconds % 60);
    at[436] = keys.windowSize;
    StoreBe32(at + 437, keys.handshake);
    StoreBe32(at + 441, !keys.key.empty());
    StoreBe32(at + 445, keys.keychain != 0);
}

ConfigRecord RecordOf(const InterfaceConfig &config)
{
    Bytes bytes(499);
    StoreBe32(&bytes[0], config.ifIndex);
    StoreBe32(&bytes[8], config.hello);
    StoreKeys(&bytes[12], config.keys);
    StoreBe16(&bytes[465], config.keys.keychain);
    StoreBe32(&bytes[467], config.bfd);
    StoreIntervals(&bytes[471], config.bfdTiming);
    StoreBe32(&bytes[487], config.resvMsgIdReuse);
    bytes[491] = config.bfdTiming.processPst;
    bytes[492] = config.supportsBfd;
    bytes[493] = config.bfdTiming.tosExp;
    bytes[494] = config.gracefulShutdown;
    StoreBe32(&bytes[495], config.slot);
    return {RSVP_CFG_INTERFACE, bytes};
}

ConfigRecord RecordOf(const TeLinkConfig &config)
{
    Bytes bytes =
        BeWords({config.ifIndex, config.autoFrr != kAutoFrrOff, config.autoFrr, config.p2mp, config.isP2mpBlocked});
    bytes.resize(25);
    bytes[20] = 1; // MPLS TE
    return {RSVP_CFG_TE_LINK, bytes};
}

ConfigRecord RecordOf(const TeSiteConfig &config)
{
    Bytes bytes = BeWords({0, config.autoFrr, config.srlg, config.frrTimerWeight, config.pathSelection});
    bytes.push_back(config.p2mpAutoFrr);
    return {RSVP_CFG_TE_SITE, bytes};
}

ConfigRecord RecordOf(const BypassAttrConfig &config)
{
    Bytes bytes = BeWords({0, 0, config.ifIndex});
    bytes.insert(bytes.end(), {config.setupPriority, config.holdPriority, config.hopLimit});
    for (uint32_t word : {config.bandwidth, config.includeAll, config.includeAny, config.excludeAny})
        AppendBe32(bytes, word);
    return {RSVP_CFG_IF_BYPASS_ATTR, bytes};
}

ConfigRecord RecordOf(const PeerConfig &config)
{
    Bytes bytes(461);
    StoreBe32(&bytes[0], config.address);
    StoreKeys(&bytes[4], config.keys);
    return {RSVP_CFG_PEER, bytes};
}

ConfigRecord RecordOf(const PeerKeychainConfig &config)
{
    Bytes bytes(14);
    StoreBe32(&bytes[0], config.address);
    StoreBe16(&bytes[4], config.keychain);
    StoreBe32(&bytes[6], config.keychain != 0);
    return {RSVP_CFG_PEER_KEYCHAIN, bytes};
}

ConfigRecord RecordOf(const NodeIdNeighbourConfig &config)
{
    return {RSVP_CFG_NODE_ID_NBR, BeWords({config.address})};
}

ConfigRecord RecordOf(const LmpPeerConfig &config)
{
    return {RSVP_CFG_LMP_PEER, BeWords({config.ifIndex, config.nameId, 0, 0, 0, 0})};
}

ConfigRecord RecordOf(const CspfConfig &)
{
    return {RSVP_CFG_CSPF, BeWords({0})};
}

ConfigRecord RecordOf(const P2mpConfig &config)
{
    return {RSVP_CFG_P2MP_TE, BeWords({0, config.isEnabled})};
}

ConfigRecord RecordOf(const DetourCapabilityConfig &config)
{
    return {RSVP_CFG_MPLS_DEFAULT, BeWords({23, config.canForward})};
}

ConfigRecord RecordOf(const DsteModelConfig &config)
{
    return {RSVP_CFG_DSTE_MODEL, BeWords({0, config.model})};
}

ConfigRecord RecordOf(const TeClassConfig &config)
{
    Bytes bytes(52);
    for (size_t i = 0; i < std::min<size_t>(config.classes.size(), 8); i++) {
        bytes[4 + 2 * i] = config.classes[i].classType;
        bytes[5 + 2 * i] = config.classes[i].priority;
        StoreBe32(&bytes[20 + 4 * i], 1);
    }
    return {RSVP_CFG_DSTE_CLASS_MAP, bytes};
}

ConfigRecord RecordOf(const LoopbackConfig &config)
{
    return {RSVP_CFG_LOOPBACK, BeWords({config.ifIndex, 0})};
}

ConfigRecord RecordOf(const IfTraceConfig &config)
{
    return {RSVP_CFG_IF_PACKET_TRACE, BeWords({config.ifIndex, config.handle})};
}

ConfigRecord RecordOf(const AddressTraceConfig &config)
{
    return {RSVP_CFG_IP_PACKET_TRACE, BeWords({config.address, config.handle})};
}

ConfigRecord RecordOf(const ThresholdConfig &config)
{
    return {RSVP_CFG_LSP_THRESHOLD, BeWords({8, config.upper, config.lower})};
}

ConfigRecord RecordOf(const VerifyPeriodConfig &config)
{
    return {RSVP_CFG_VERIFY_PERIOD, BeWords({0, 1, config.seconds})};
}

ConfigRecord RecordOf(const VerifySwitchConfig &config)
{
    Bytes bytes = BeWords({config.peer, 26});
    bytes.resize(11);
    bytes[8] = config.isOn;
    return {RSVP_CFG_VERIFY_SWITCH, bytes};
}

ConfigRecord RecordOf(const CarRatesConfig &config)
{
    Bytes bytes(64);
    StoreBe16(&bytes[0], 8);
    bytes[3] = config.isMicroIsolation ? 2 : 0;
    StoreBe16(&bytes[36], config.packetLength);
    std::ranges::copy(BeWords({config.cir, config.cbs, config.pir, config.pbs}), &bytes[40]);
    return {RSVP_CFG_SESSION_CAR, bytes};
}

ConfigRecord RecordOf(const MicroCarConfig &config)
{
    return {RSVP_CFG_MICRO_CAR, BeWords({config.isOn})};
}

ConfigRecord RecordOf(const DiagnosisConfig &config)
{
    return {RSVP_CFG_ORLU_GLOBAL, BeWords({config.isOn})};
}

ConfigRecord RecordOf(const DiagnosisAppConfig &config)
{
    return {RSVP_CFG_ORLU_APP, BeWords({config.application, config.isOn})};
}

// The operator

void Configure(LabRouter &router, const ConfigRecord &record)
{
    ConfigClient(router.sim.config).Set(record.classId, record.bytes);
}

void Configure(LabRouter &router, IdentityConfig config)
{
    if (config.lsrId == 0)
        config.lsrId = router.sim.node.routerId;
    Configure(router, RecordOf(config));
}

void Unconfigure(LabRouter &router, const ConfigRecord &record)
{
    ConfigClient(router.sim.config).Remove(record.classId, record.bytes);
}

void StoreCapacity(LabRouter &router, Capacity item, uint32_t value)
{
    router.sim.config.Db().Put(1283, BeWords({static_cast<uint32_t>(item), value}));
}

void StoreMplsMtu(LabRouter &router, uint32_t ifIndex, uint32_t mtu)
{
    router.sim.config.Db().Put(1059, BeWords({ifIndex, mtu}));
}

void StoreLmpPeer(LabRouter &router, uint32_t nameId, uint32_t address)
{
    Bytes row = BeWords({nameId, address});
    row.resize(13);
    router.sim.config.Db().Put(675, row);
}

void EnableTrees(Lab &lab)
{
    ConfigureAll(lab, P2mpConfig{});
    ConfigureLinks(lab, TeLinkConfig{.p2mp = true});
    lab.RunFor(std::chrono::seconds(1));
}

void StoreConfiguration(LabRouter &router)
{
    Configure(router, IdentityConfig{});
    Configure(router, GlobalConfig{});
    ConfigureLinks(router, InterfaceConfig{});
    ConfigureLinks(router, TeLinkConfig{});
}
