// Every pair of failures: in a small network with one protected LSP, one event follows another after 0 ms to 200 s.
// A packet is followed through the label tables at every change. While the way exists that protection promised at the
// last event, it gets through; it never enters another LSP and never loops. After quiet time all is up, protected as
// before, and the RRO tells the truth; after the teardown nothing is left.
#pragma once
#include <cstdio>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "lab/lab.h"
#include "tests/random/story.h"

class PairOfFailures
{
  public:
    static constexpr size_t kDelays = 8; // between two events: the pairs with the same events follow each other
    static size_t NetworkCount();
    static std::string NetworkName(size_t network);
    // How many pairs a network has.
    static size_t Count(size_t network) { return PairOfFailures(network, 0, {}).PairCount(); }

    // The longest times, such as that between the events, follow the refresh period.
    PairOfFailures(size_t network, size_t pair, std::chrono::seconds refresh, std::FILE *story = nullptr,
                   Loop::Time debugAt = {});

    std::string Run(); // what was wrong, after the pair's name; empty: nothing

  private:
    enum Target { Once, EachLink, EachTransit, EachHop }; // a hop of the LSP, but the last one
    struct Event {
        const char *name;
        Target target;
        void (PairOfFailures::*make)(size_t target);
    };
    static const Event kEvents[];
    struct Choice {
        const Event *event;
        size_t target;
    };
    struct Map;
    struct Protection;
    static const Map kMaps[];
    static const Protection kProtections[];
    enum class Packet { Delivered, Lost, Astray };

    size_t PairCount() const;
    std::string NameOf(const Choice &choice);
    LabRouter &Hop(size_t hop) { return *lab.Routers()[hop]; } // of the LSP, from its ingress on
    Link &LinkAt(size_t link) { return *lab.world.network.Links()[link]; }

    void Configure();
    std::vector<RouteHop> RouteOver(const char *via); // empty: there is none
    void Signal();
    void OfferBypass(size_t hop);
    void Make(const Choice &choice);
    void Mend();
    void MoveToOwnWay();
    void MoveRepaired();
    void SetLinks();
    // Of the first LSP of the tunnel that delivers; see TraceRepaired.
    std::string TracePacket(const std::set<const Link *> *lost = nullptr);
    bool IsPromised();
    bool IsPlrSilent();
    void Promise();
    void Follow();
    void Judge();
    void Fault(const std::string &text);
    std::map<std::string, uint32_t> RecordedFlags();
    void CheckRecord(); // against what each PLR has

    // Events. What has an opposite does that when it comes again.
    void Toggle(std::set<const void *> &which, const void *what);
    void FailLink(size_t link) { Toggle(down, &LinkAt(link)); }
    void FailRouter(size_t hop) { Toggle(down, &Hop(hop).sim.node); }
    void SilenceLink(size_t link) { Toggle(silent, &LinkAt(link)); }
    void SilenceRouter(size_t hop) { Toggle(silent, &Hop(hop).sim.node); }
    void FailBfd(size_t hop) { Toggle(withoutBfd, &lab.Between(Hop(hop).Name(), Hop(hop + 1).Name())); }
    void WithdrawBypass(size_t hop);
    void WithdrawProtection(size_t);
    void Move(size_t);
    void Tear(size_t);
    void Preempt(size_t hop);
    void AddOther(size_t);
    void RestartTem(size_t hop) { Hop(hop).tem.Restart(); }
    void RestartLsc(size_t hop);

    const Map &map;
    const Protection &protection;
    const size_t number;
    const std::chrono::seconds refresh;
    std::vector<Choice> choices;
    std::set<const void *> down; // links and routers
    std::set<const void *> silent;
    std::set<const void *> unnoticed; // silent links over which no Hello had been answered
    std::set<const void *> withoutBfd;
    std::vector<RouteHop> route;
    Lsp lsp{.id = 1};
    bool isMoved = false;
    bool isProtected = true; // by the wish of its ingress

    bool isPromised = false;
    bool isEnded = false; // by an event, so that nothing is promised until all is mended
    Loop::Time graceUntil{};
    Loop::Time promisedUntil{};
    Loop::Time lastEvent{};
    Packet packet = Packet::Lost;
    std::string trace; // of the packet
    Loop::Time since{};
    std::string faults;
    Story story;
    Lab lab; // last: its end runs the clock
};
