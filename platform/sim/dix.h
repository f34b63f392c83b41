// The remote peer exchange of one router. What components call stands in platform/dix.h.
#pragma once
#include <cstdint>
#include <map>
#include <set>
#include <span>
#include <utility>

#include "platform/sim/host.h"
#include "platform/sim/topology.h"

class PeerExchange
{
  public:
    PeerExchange(Router &home, Topology &network, Node &place);
    ~PeerExchange();
    PeerExchange(const PeerExchange &) = delete;
    PeerExchange &operator=(const PeerExchange &) = delete;

    uint32_t Pid() const { return component->Pid(); }

    void Begin(Component &copy); // a component starts, or starts anew
    void Advertise(uint32_t pid, uint32_t local, uint32_t peer);
    void Withdraw(uint32_t pid, uint32_t local, uint32_t peer);
    void Send(uint32_t peer, std::span<const uint8_t> data);
    uint32_t SentCount() const { return sentCount; }

  private:
    struct Advertisement {
        uint32_t local;
        bool isReady; // as the component was told
    };

    void Forget(uint32_t pid);
    bool CanReceive() const; // a component has advertised itself under an address of this router
    PeerExchange *Reach(uint32_t peer) const;
    void TellChanges();
    void TellEverybody(); // what changed here may matter to every other router
    void Post(uint32_t pid, uint32_t type, uint32_t local, uint32_t peer, uint32_t value,
              std::span<const uint8_t> data = {});

    Topology &topology;
    Node &node;
    Component *component;
    std::map<std::pair<uint32_t, uint32_t>, Advertisement> advertisements; // by PID and peer
    std::set<uint32_t> users;                                              // copies whose end is awaited
    uint32_t sentCount = 0;
};
