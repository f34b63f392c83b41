// What operators do to the configuration of a router. It is always set back in the end.
#include "include/rsvp_config_class.h"
#include "include/rsvp_local_bypass.h"
#include "platform/bytes.h"
#include "tests/random/network.h"

using namespace std::chrono_literals;

// Each of these records is deleted, or replaced by another with the same key, at any moment.
static constexpr struct {
    uint32_t classId;
    const char *name;
} kRecords[] = {
    {RSVP_CFG_GLOBAL, "RSVP"},
    {RSVP_CFG_LABEL_ADVERTISE, "LSR-ID"},
    {RSVP_CFG_INTERFACE, "RSVP of an interface"},
    {RSVP_CFG_TE_LINK, "TE of an interface"},
    {RSVP_CFG_TE_SITE, "TE"},
    {RSVP_CFG_CSPF, "path computation"},
    {RSVP_CFG_P2MP_TE, "trees"},
    {RSVP_CFG_PEER, "manual peer"},
};

// Copies the records as they stand at the call. ChangeRecord and LoseTe leave references into this
// vector with their pending mends, so nothing may be added to it while one of them is waiting.
void RandomNetwork::NoteRecords()
{
    for (const auto &router : lab.Routers())
        for (const auto &[classId, name] : kRecords)
            for (const Bytes &bytes : router->sim.config.Db().Records(classId))
                records.push_back({router.get(), {classId, bytes}});
}

ConfigRecord RandomNetwork::OtherThan(const ConfigRecord &record)
{
    // Records of interfaces, TE links and peers begin with the number that tells them apart. The
    // new record keeps it, so that it replaces the old one and does not stand beside it.
    const uint32_t key = LoadBe32(record.bytes.data());
    switch (record.classId) {
    case RSVP_CFG_GLOBAL: {
        GlobalConfig config = AnyConfig();
        config.gracefulShutdown = OneIn(4);
        return RecordOf(config);
    }
    case RSVP_CFG_LABEL_ADVERTISE:
        return RecordOf(IdentityConfig{.lsrId = ParseAddress("9.9.9.9")});
    case RSVP_CFG_INTERFACE:
        return RecordOf(InterfaceConfig{.ifIndex = key, .hello = OneIn(2), .gracefulShutdown = OneIn(2)});
    case RSVP_CFG_TE_LINK:
        return RecordOf(TeLinkConfig{.ifIndex = key, .autoFrr = kAutoFrrOff});
    case RSVP_CFG_TE_SITE:
        return RecordOf(TeSiteConfig{.autoFrr = OneIn(2) ? kAutoFrrOff : uint32_t{RSVP_AUTO_FRR_EITHER}});
    case RSVP_CFG_P2MP_TE:
        return RecordOf(P2mpConfig{.isEnabled = false});
    case RSVP_CFG_PEER:
        return RecordOf(PeerConfig{key, {.key = "another"}});
    // Of the classes in kRecords only RSVP_CFG_CSPF comes here: its change is the same record once
    // more.
    default:
        return record;
    }
}

void RandomNetwork::ChangeRecord()
{
    // The class is drawn before the record, so that a router's many interfaces do not crowd out
    // the classes with a single record.
    const auto &[classId, name] = AnyOf(kRecords);
    const LabRouter &chosen = AnyRouter();
    std::vector<size_t> known;
    for (size_t i = 0; i < records.size(); i++)
        if (records[i].first == &chosen && records[i].second.classId == classId)
            known.push_back(i);
    // The chosen router may have no record of this class, for instance no manual peer; then
    // nothing happens.
    if (known.empty())
        return;
    const auto &[router, record] = records[AnyOf(known)];
    const bool isDeleted = OneIn(2);
    Tell(router->Name() + (isDeleted ? " loses" : " changes") + " its configuration of " + name);
    if (isDeleted)
        Unconfigure(*router, record);
    else
        ::Configure(*router, OtherThan(record));
    // Changes of one record may overlap. Each mend puts back the noted original, not what it
    // found, so the order in which they end does not matter.
    Until(AnyTime(300s), [this, &at = *router, &record, name = name] {
        Tell(at.Name() + " has its configuration of " + name + " back");
        ::Configure(at, record);
    });
}

// New LSPs may still come in there, but leave no longer.
void RandomNetwork::LoseTe(const Interface &end)
{
    for (const auto &[router, record] : records) {
        // The index alone is not enough, as the vector holds the records of all these routers.
        if (record.classId != RSVP_CFG_TE_LINK || LoadBe32(record.bytes.data()) != end.index ||
            &router->sim.node != end.node)
            continue;
        Tell(router->Name() + "'s interface " + std::to_string(end.index) + " has no TE");
        Unconfigure(*router, record);
        Until(0s, [&at = *router, &known = record] { ::Configure(at, known); });
    }
}

void RandomNetwork::ChangeInterface()
{
    Interface &end = *AnyOf(AnyLink().Ends());
    const std::string who = end.node->name + "'s interface " + std::to_string(end.index);
    switch (Below(3)) {
    case 0:
        end.isEnabled = false;
        break;
    case 1:
        end.vrf = 7;
        break;
    default:
        end.mtu = 600;
    }
    Tell(who + (!end.isEnabled ? " is switched off" : end.vrf != 0 ? " is in a VPN" : " has another MTU"));
    // The fields are plain variables, so the network has to be told after they are set, here and
    // in the mend.
    lab.world.network.Changed();
    Until(AnyTime(300s), [this, &end, who] {
        Tell(who + " is as it was");
        // All three are set back, whichever was changed, so this also ends another change of the
        // same interface that is still under way.
        end.isEnabled = true;
        end.vrf = 0;
        end.mtu = 1500;
        lab.world.network.Changed();
    });
}
