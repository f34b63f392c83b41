// The interface manager of one router, as tests and scenarios see it: it answers from the topology and tells every
// change. What components call stands in platform/ifm.h.
#pragma once
#include <cstdint>
#include <map>
#include <span>
#include <utility>
#include <vector>

#include "platform/sim/host.h"
#include "platform/sim/topology.h"

class InterfaceManager
{
  public:
    InterfaceManager(Router &home, Topology &network, Node &place);
    ~InterfaceManager();
    InterfaceManager(const InterfaceManager &) = delete;
    InterfaceManager &operator=(const InterfaceManager &) = delete;

    uint32_t Pid() const { return component->Pid(); }
    Component &GetComponent() const { return *component; }
    size_t Subscriptions() const { return subscriptions.size(); }
    void ForgetSubscriptions() { subscriptions.clear(); } // as a restart does

  private:
    using Bytes = std::vector<uint8_t>;
    using Items = std::vector<Bytes>;                   // one per type asked for, in that order
    using Records = std::map<uint32_t, Items>;          // by interface
    using SubscriptionKey = std::pair<uint32_t, Bytes>; // PID of the subscriber and the key item
    struct Subscription {
        std::vector<uint16_t> types;
        Records told;
    };

    void Receive(const uint8_t *payload);
    void Subscribe(uint32_t pid, std::span<const uint8_t> head, const Bytes &key, const std::vector<uint16_t> &types);
    void AnswerQuery(uint32_t pid, std::span<const uint8_t> msg, const std::vector<Bytes> &keys,
                     const std::vector<uint16_t> &types);
    void TellChanges();
    Records Look(const Bytes &key, const std::vector<uint16_t> &types) const;
    void Post(uint32_t pid, Bytes msg);

    Topology &topology;
    Node &node;
    Component *component;
    std::map<SubscriptionKey, Subscription> subscriptions;
};

// Starts a verification of the library that a component holds, as its periodic timer does. Call it in the name of the
// component. False when one runs already, or when the library may not verify now.
bool StartInterfaceVerification(void *handle);
