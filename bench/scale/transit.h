// One real transit router between sixteen neighbours that have no instance. They signal, answer, acknowledge and
// refresh with a few words of state for each LSP, and notice when the router does not refresh them in time.
#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "bench/scale/messages.h"
#include "lab/lab.h"

using Numbers = std::span<const uint32_t>; // of LSPs

struct TransitSetup {
    bool hasStandby = false;
    bool srefresh = true; // otherwise every state is refreshed in full
    bool hello = false;   // the router asks each neighbour, every three seconds
};

class Transit
{
  public:
    explicit Transit(uint32_t lspCount, const TransitSetup &wanted = {}); // works when it returns, without an LSP
    ~Transit();

    void SetUp(Numbers numbers); // both return when the router has fallen quiet
    void TearDown(Numbers numbers);
    void RunFor(std::chrono::seconds duration);
    void LosePackets(double share); // on each link, from now on
    Link &LinkTo(uint32_t neighbour) { return *links[neighbour]; }

    // Signalled, refreshed in time ever since, and switched from the label that went upstream to the one that came
    // from downstream.
    uint32_t CountUp() const;
    uint32_t CountRemains() const; // LSPs of which a neighbour or the label controller still knows

    // A master that has taken over: from now on the neighbours repeat in full what it does not know.
    void ExpectNewMaster() { newMasterAt = Now(); }
    uint32_t CountUnrefreshed() const; // Paths and Resvs that no neighbour has heard of since
    uint32_t errors = 0;               // errors and tears that the neighbours got for LSPs that they want
    uint32_t repeats = 0;              // states in full that they had known for a while
    // Hellos that were due at a neighbour and did not come, and answers that did not reach the router.
    uint32_t CountLostHellos() const;

    // Into the router's pipes without the delay of a link, so that no timer runs while they are handled.
    struct Arrival {
        uint32_t neighbour;
        Bytes packet;
    };
    void Deliver(const std::vector<Arrival> &arrivals);
    // For the LSPs that a neighbour has signalled among these.
    std::vector<Arrival> Srefreshes(Numbers numbers) const;

    Lab lab;
    LabRouter &router;
    const std::vector<uint32_t> shuffled; // every number once, in the order in which the neighbours refresh

  private:
    struct State {        // what the router has sent a neighbour about an LSP
        uint32_t heardAt; // seconds of uptime; 0: there is none
        uint32_t id;
    };
    struct Known {
        State path; // downstream
        State resv; // upstream
        uint32_t label;
        uint32_t wantedAt; // seconds of uptime
        bool isWanted;
        bool isLost; // it was refused, torn down or not refreshed while it was wanted
    };
    struct Received; // the objects of a packet

    void AddNeighbour(uint32_t neighbour);
    void Send(uint32_t neighbour, Bytes packet);
    void SendPaced(Numbers numbers, const char *what, const std::function<HandMessage(uint32_t number)> &form);
    void RefreshShare(uint32_t tick);
    std::vector<Arrival> Refreshes(Numbers numbers) const;

    void Receive(uint32_t neighbour, const Bytes &packet);
    void TakeState(uint32_t neighbour, const Received &message);
    void TakeFailure(const Received &message);
    void TakeSrefresh(uint32_t neighbour, ByteView list);
    void TakeHello(uint32_t neighbour, ByteView request);
    void Refresh(Known &lsp, State &state);
    bool IsAlive(const State &state) const;
    bool IsUp(uint32_t number) const;
    uint32_t Now() const;

    const TransitSetup setup;
    uint32_t newMasterAt = 0; // seconds of uptime; 0: it is still the first
    std::array<Link *, kNeighbours> links{};
    std::array<uint32_t, kNeighbours> helloAt{}; // seconds of uptime, of the last one
    uint32_t lostHellos = 0;
    std::vector<Known> known;         // by number
    std::vector<uint32_t> numberById; // of the router's message identifiers, which count up from 1
    Loop::WakeUp nextShare{};
};

// A line on the terminal that the next one replaces; none for a null 'what'.
void ShowProgress(const char *what, size_t done = 0, size_t all = 0);
