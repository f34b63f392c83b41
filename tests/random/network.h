// Seven routers whose configuration, LSPs and troubles all follow from one seed. Rough spells, in which packets are
// lost, links flap, peers restart, configurations change and LSPs come and go, take turns with quiet ones, after which
// all must be well (verdict.h). Then one thing alone happens, which may cost nobody but those whom it hits.
//
// The routers A to F form a ring with a chord from B to F; G is linked to A, B, D and E, and in some seeds two pairs of
// routers have a second link. In some, one router is of another make (tests/support/other_router.h), and in some every
// link has a key, but for that of a stranger who attacks B.
#pragma once
#include <cstdio>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "lab/configure.h"
#include "lab/lab.h"
#include "tests/random/chance.h"
#include "tests/random/story.h"
#include "tests/random/verdict.h"
#include "tests/random/watch.h"
#include "tests/support/other_router.h"
#include "tests/support/wire_packet.h"

struct RandomSetup {
    uint64_t seed = 1;
    size_t tunnels = 150;       // at the start
    size_t spells = 3;          // rough ones
    size_t events = 60;         // in each
    std::string without;        // names of settings, kinds of tunnels and events that are left out; "copies": standbys
    Loop::Time debugAt{};       // from then on, the story has a second of every instance's debug output
    std::FILE *story = nullptr; // gets every event, packet and report with its time; not owned

    bool Allows(const char *name) const { return without.find(name) == std::string::npos; }
};

class RandomNetwork : Chance
{
  public:
    explicit RandomNetwork(const RandomSetup &wanted);

    std::string Run(); // what was wrong after the first spell that did not end well; empty: none
    uint64_t Fingerprint() const { return fingerprint; } // of all packets and their times
    size_t Switchovers() const { return switchovers; }

  private:
    using Way = std::vector<LabRouter *>; // from the ingress on
    static std::string Names(std::span<LabRouter *const> routers);
    static std::string Via(std::span<LabRouter *const> way) { return Names(way.subspan(1, way.size() - 2)); }
    static std::string NameOf(const Link &link);
    struct Tunnel {
        LabRouter *ingress;
        Lsp first;             // make-before-break counts the LSP ID up
        bool mayMove;          // neither trees nor GMPLS LSPs do
        std::vector<Way> ways; // of a tree: to every other router, without crossing
    };
    struct Choice {
        const char *name;
        uint32_t weight;
        void (RandomNetwork::*make)();
    };
    static const Choice kKinds[];
    static const Choice kEvents[];
    static const Choice kStrikes[]; // the events that happen alone

    // Chance
    LabRouter &AnyRouter(); // of this make
    LabRouter &AnyIngress();
    size_t AnyInstance(const LabRouter &router);
    Link &AnyLink();
    std::vector<Way> WaysFrom(LabRouter &root, const std::function<bool(const Hop &)> &mayUse = {});
    std::optional<Way> AnyWay(LabRouter &from, uint32_t to, const std::function<bool(const Hop &)> &mayUse = {});
    std::vector<const Choice *> Allowed(std::span<const Choice> choices);
    void Pick(const std::vector<const Choice *> &choices);
    bool Has(const char *setting, size_t oneIn); // a seed of so many

    GlobalConfig AnyConfig();
    void Configure();
    void ConfigureLinks(LabRouter &router, bool hasHello);
    void ChooseKeys();
    void Diagnose();
    void ChooseOther();
    void NoteRecords();
    ConfigRecord OtherThan(const ConfigRecord &record);
    void Listen();
    void Tell(const std::string &text) const { story.Tell(text); }
    bool PassesBackup(const uint8_t *message);
    PacketFate Fate(Link &link, const PacketEvent &packet);
    void Resend(const Interface &from, const Interface &to, Bytes bytes);
    void Mend();
    void Calm();
    void Raise(Link &link);
    void EndOutage();
    void NoteRoutes(const Bytes &message);
    bool CrossesCut(const Way &way) const;
    bool IsRoutedOver(const Link &link, const Lsp &lsp) const; // by its ERO, whatever carries it now
    bool IsCutOff(const Lsp &lsp) const { return cut && IsRoutedOver(*cut, lsp); }
    void GiveUpAcrossCut(LabRouter &router);
    std::string FaultsAfterCalm();
    void DeleteEverything();

    // Kinds of tunnels
    LspSpec AnySpec();
    std::vector<Hop> HopsAlong(const Way &way);
    LeafSpec LeafAt(const Way &way);
    void AddAlongAnyWay(LspSpec spec);
    void AddPlain() { AddAlongAnyWay(AnySpec()); }
    void AddLoose();
    void AddFacility();
    void AddOneToOne();
    void AddTree();
    void AddGmpls();

    // Events
    void AddTunnel() { Pick(kinds); }
    void DeleteTunnel();
    void MoveTunnel();
    void ChangeTree();
    void AddBypass();
    void Guard(const Interface &out, const Node &merge);
    void ChangeBypass();
    void Preempt();
    void Refuse();
    void Lose();
    void Delay();
    void Duplicate();
    void Flap();
    void CutForLong();
    void CutOff();
    void FlapTeLink();
    void Silence(Link &link, const Interface *from);
    void SilenceLink() { Silence(AnyLink(), nullptr); }
    void SilenceOneWay();
    void FailBfd();
    void RestartPeer();
    void RestartInterfaceManager();
    void SlowPeer();
    void RestartRouter();
    void MoveInterface() { PassOn(AnyLink()); }
    bool PassOn(const Link &link);
    void Verify();
    void TakeOver();
    void ChangeMaster(LabRouter &router, uint32_t pid);
    void Hurry(LabRouter &router);
    void ReturnBoard(LabRouter &router, uint32_t pid);
    void RestartStandby();
    void ChangeRecord();
    void LoseTe(const Interface &end);
    void ChangeInterface();

    // What happens alone
    std::string Strike();
    bool HasKeys() const;
    Loop::Time ReturnLimit() const;
    std::string StrikeWatched();
    bool HasLostItsControl(const Lsp &lsp) const;
    std::map<Lsp, std::string> Bystanders();
    bool IsOnDetour(const Lsp &lsp) const;
    bool MayLoseHellos(const Lsp &lsp) const;
    std::string LoseMasters();
    std::string LoseMaster(LabRouter &router, const std::map<Lsp, std::string> &bystanders);
    void Overload(const LabRouter &router);
    void ShrinkBypasses(LabRouter &router);
    std::string StrikeCrowd();
    std::string SetUpNew();
    std::string StrikeTrees();
    std::string StrikeBriefly();
    std::string Attack();
    WirePacket AnyAttack();

    struct Weather { // of a link; percent of its packets
        uint32_t lost;
        uint32_t late;
        uint32_t doubled;
    };
    void Until(Loop::Time time, std::function<void()> mend); // or until Mend, which alone ends a strike

    const RandomSetup setup;
    std::mt19937_64 fates; // of packets, so that the events do not depend on their number
    std::vector<const Choice *> kinds;
    std::vector<const Choice *> events;
    std::vector<const Choice *> strikes;
    std::vector<Tunnel> tunnels;
    std::map<Lsp, std::set<uint32_t>> routes; // the addresses in the ERO of each LSP that is no tree
    std::map<const Link *, KeyConfig> keys;
    std::map<const Link *, Weather> weather;
    std::vector<std::pair<LabRouter *, ConfigRecord>> records; // of the configuration, as they should be
    std::vector<Bytes> overheard;                              // one packet of many, for the stranger
    std::map<size_t, std::function<void()>> mends;             // by number
    std::set<const void *> troubled;                           // peers and routers that are away
    const LabRouter *hurried = nullptr;                        // most events strike it or its links
    size_t lastMend = 0;
    uint16_t lastTunnel = 0;
    uint64_t fingerprint = 0;
    size_t switchovers = 0;                   // roles given up and masters lost
    Loop::Time refresh{};                     // the longest of any router
    Loop::Time healing = kLongestHealing;     // may take so long after a rough spell
    bool isCalm = true;                       // nothing new happens
    std::set<const Link *> hit;               // by the last event: each LSP over them may end
    Link *cut = nullptr;                      // down until the quiet spell is over
    const std::vector<std::string> instances; // further ones; see LabSetup
    bool hasCrowd = false;                    // now and then, of some thousand LSPs
    bool hasStranger = false;
    Story story;
    Watch watch;
    Lab lab;                          // its end runs the clock
    std::optional<OtherRouter> other; // in the place of one of its routers
};
