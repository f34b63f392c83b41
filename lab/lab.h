// Whole routers in one process: the signalling instance, master and standby where wanted, the services of its platform,
// and a stand-in for each peer component. Real packets cross the links; the clock moves only in RunFor and RunUntil.
//
//     Lab lab("A-B-C"); // three routers in a line, "A-B-C A-C" in a ring; all are configured and work when it returns
//     Lsp lsp = lab["A"].tem.Create({.to = "C", .tunnel = 5});
//     lab.RunFor(1s);
//     EXPECT_EQ(lab.Trace(lsp), "A > B 2000 > C 3000");           // by the label controllers' tables
//     EXPECT_EQ(lab.Ladder("B"), "A > B  Path  tunnel 5 lsp 1\n"  // a packet on its link
//                                "B = lsc  reserve\n");           // a request between an instance and its peer
//     lab.Between("A", "B").Down();
//     lab["B"].lsc.RefuseNext(LabelController::kConnect, 10);
//
// Router n, in the order of first mention, has the address n.n.n.n and hands out labels from n * 1000 on. Link m is
// 10.0.m.1/30 at the end that is named first and 10.0.m.2/30 at the other; the interface to it is the next free index
// from 2 on. A router has one signalling instance, or several that share its links: with {.instances = {"B: C"}} a
// second one of B manages its links to C, and the first one all the others. To configure more before the start,
// construct with isAtWork = false and call Start(). When a lab goes, it ends every instance and reports what went
// wrong: leaks, assertions, refused orders, packets that the lab has lost. In a test each report fails the test.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "lab/bfd.h"
#include "lab/label_controller.h"
#include "lab/path_computation.h"
#include "lab/route_manager.h"
#include "lab/tunnel_manager.h"
#include "platform/sim/world.h"

struct LabSetup {
    bool hasStandby = false;            // every instance
    std::vector<std::string> instances; // further ones: "B: C D" is one more in B, for its links to C and D
    bool isAtWork = true;               // otherwise the instances wait for Start
    bool isConfigured = true;           // otherwise their configuration is empty
    bool isRecorded = true;             // otherwise no ladder, request or report is kept: for long or large runs
    Clock clock = Clock::Simulated;
    uint64_t seed = 1;
};

struct LabInstance {
    Component &first;   // begins as master
    Component *standby; // null: none

    uint32_t Pid() const { return first.Pid(); }
    Component &Master() const; // the copy that holds the identifier of the instance
};

struct LabRouter {
    using Tell = std::function<void(const std::string &text)>;
    LabRouter(SimRouter &router, Topology &network, size_t instanceCount, bool hasStandby, const Tell &note,
              const Tell &report);

    Component &Master() const { return instances.front().Master(); }
    const std::string &Name() const { return sim.node.name; }
    std::vector<Component *> Copies() const; // masters and standbys of all instances
    void ReplaceStandby();                   // after Supervisor::LoseSlave: by a copy with another identifier

    SimRouter &sim;
    std::vector<LabInstance> instances;
    Component &first; // these two of the first instance, which is the only one as a rule
    Component *standby;
    const StandInHome home;
    TunnelManager tem;
    LabelController lsc;
    PathComputation cspf;
    RouteManager rm;
    FaultDetection gfd;
    Bfd bfd;
};

class Lab
{
  public:
    explicit Lab(std::string_view map, const LabSetup &wanted = {});
    ~Lab();
    Lab(const Lab &) = delete;
    Lab &operator=(const Lab &) = delete;

    void Start(); // of work, each router at a moment of its own; returns when every supervisor has its answers
    // Until no supervisor has a manoeuvre under way and each standby has its copy: after a switchover, for example.
    void Settle();
    bool RunFor(Loop::Time duration) { return world.RunFor(duration); }
    bool RunUntil(const std::function<bool()> &isReached, Loop::Time limit) { return world.RunUntil(isReached, limit); }

    LabRouter &operator[](std::string_view name); // a name that is not on the map ends the program
    const std::vector<std::unique_ptr<LabRouter>> &Routers() const { return routers; }
    Link &Between(std::string_view a, std::string_view b);
    void Inject(std::string_view from, std::string_view to,
                Bytes ipPacket); // onto their link, as if 'from' had sent it

    std::string Trace(const Lsp &lsp); // see lab/trace.h
    bool Forwards(const Lsp &lsp) { return Trace(lsp).find('|') == std::string::npos; }

    // What the router sent and got since the last call for it. Without a name: what all of them did.
    std::string Ladder(std::string_view name = "");
    std::string Packets(std::string_view name = ""); // the same without the requests between instances and peers
    size_t PacketCount(uint8_t messageType) const;   // on all links

    std::vector<std::string> TakeReports(); // those so far, for a test that expects some
    bool arePeersTrusted = true;            // otherwise no fault that they notice is reported any more

    static Component::Entry product;                    // the signalling component; whoever makes labs sets it first
    static void (*onReport)(const std::string &report); // told at the end of a lab; prints unless a test has set it
    static std::vector<std::string> (*inspect)(LabRouter &router); // of an instance, before it ends; may be null

    World world;

  private:
    struct Rung {
        std::string from;
        std::string to; // empty: a peer of 'from'
        std::string text;
    };
    LabRouter &Add(std::string_view name);
    void Deploy(LabRouter &router);
    void Connect(std::string_view a, std::string_view b);
    void NotePacket(const PacketEvent &event);
    std::string Read(std::string_view name, bool withPeers);

    LabSetup setup;
    std::vector<std::unique_ptr<LabRouter>> routers;
    std::vector<Rung> rungs;
    std::map<std::string, size_t, std::less<>> read; // rungs that Ladder has returned for a name
    std::map<uint8_t, size_t> packetCounts;
    std::map<std::string, uint32_t> overflows; // that have been reported
    std::vector<std::string> faults;           // that the peers have noticed
};
