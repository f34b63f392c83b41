// Whole routers in one process: the signalling instance, master and standby where wanted, the services of its platform,
// and a stand-in for each peer component. Real packets cross the links; the clock moves only in RunFor and RunUntil.
//
//     Lab lab("A-B-C");      // three routers in a line, "A-B-C A-C" in a ring; all instances work when it returns
//     lab.RunFor(1s);
//     EXPECT_EQ(lab.Ladder("B"), "A > B  Path  tunnel 5 lsp 1\n"  // a packet on its link
//                                "B = lsc  reserve\n");           // a request between an instance and its peer
//     lab.Between("A", "B").Down();
//     lab["B"].lsc.OnRequest(3, [](const Bytes &request) { … });  // what the peer answers; registrations it accepts
//
// Router n, in the order of first mention, has the address n.n.n.n. Link m is 10.0.m.1/30 at the end that is named
// first and 10.0.m.2/30 at the other; the interface to it is the next free index from 2 on. What is configured before
// the start goes into lab[…].sim.config.Db() with isAtWork = false and Start(). When a lab goes, it ends every instance
// and reports what went wrong: leaks, assertions, refused orders. In a test each report fails the test.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "lab/stand_in.h"
#include "platform/sim/world.h"

struct LabSetup {
    bool hasStandby = false;
    bool isAtWork = true; // otherwise the instances wait for Start
    Clock clock = Clock::Simulated;
    uint64_t seed = 1;
};

struct LabRouter {
    LabRouter(SimRouter &router, bool hasStandby, const StandIn::Note &note);

    Component &Master() const; // the copy that holds the identifier of the instance

    SimRouter &sim;
    Component &first;   // begins as master
    Component *standby; // null: none
    StandIn tem;
    StandIn lsc;
    StandIn cspf;
    StandIn rm;
    StandIn gfd;
};

class Lab
{
  public:
    explicit Lab(std::string_view map, const LabSetup &setup = {});
    ~Lab();
    Lab(const Lab &) = delete;
    Lab &operator=(const Lab &) = delete;

    void Start();  // of work, on all routers; returns when every supervisor has its answers
    void Settle(); // until no supervisor has a manoeuvre under way: after a switchover, for example
    bool RunFor(Loop::Time duration) { return world.RunFor(duration); }
    bool RunUntil(const std::function<bool()> &isReached, Loop::Time limit) { return world.RunUntil(isReached, limit); }

    LabRouter &operator[](std::string_view name); // a name that is not on the map ends the program
    Link &Between(std::string_view a, std::string_view b);

    // What the router sent and got since the last call for it. Without a name: what all of them did.
    std::string Ladder(std::string_view name = "");

    // Takes the reports so far that a test expects. A feature that is not there yet is none.
    std::vector<std::string> TakeReports();
    using Reporter = void (*)(const std::string &report);
    static Reporter onReport; // told at the end of a lab; prints unless a test has set it

    World world;

  private:
    struct Rung {
        std::string from;
        std::string to; // empty: a peer of 'from'
        std::string text;
    };
    LabRouter &Add(std::string_view name);
    void Connect(std::string_view a, std::string_view b);

    bool hasStandby;
    std::vector<std::unique_ptr<LabRouter>> routers;
    std::vector<Rung> rungs;
    std::map<std::string, size_t, std::less<>> read; // rungs that Ladder has given for a name
};
