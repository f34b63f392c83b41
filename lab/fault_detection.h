// The fault detection of a lab router: knows the state of each BFD session from the BFD component, and tells every
// change to the instance that has subscribed to it. It keeps the subscriptions while it is away.
#pragma once
#include <compare>
#include <functional>
#include <map>
#include <set>
#include <string>

#include "lab/stand_in.h"

struct BfdKey {
    uint32_t neighbour;
    uint32_t local;
    uint32_t ifIndex;
    auto operator<=>(const BfdKey &) const = default;

    static BfdKey In(const Tlv &tlv, size_t at) { return {tlv.U32(at), tlv.U32(at + 4), tlv.U32(at + 8)}; }
    Fields WithResult(uint32_t result) const; // as a session TLV of either peer begins, up to the virtual router
};

class FaultDetection : public StandIn
{
  public:
    enum Type : uint8_t { kRegister = 1, kSubscribe = 2, kUnsubscribe = 3, kState = 4, kInformationComplete = 6 };
    enum State : uint32_t { kDown = 1, kUp = 2 };

    explicit FaultDetection(const StandInHome &place);

    void Set(const BfdKey &session, State state); // a session that nobody has set is down
    void KeepOnly(const std::function<bool(const BfdKey &)> &exists);
    void Report(const BfdKey &session, State state); // whatever it knows
    static Fields SessionTlv(const BfdKey &session, uint32_t state, uint32_t result = 0);

    size_t SubscriptionCount() const { return told.size(); }
    bool IsSubscribed(const BfdKey &session) const;

    std::function<void(uint32_t instance)> onNewInstance; // one has registered that did not wait for its return

  private:
    void Serve(const Bytes &request) override;
    void Registered() override;
    void Gone() override { known = {home.instances.begin(), home.instances.end()}; }
    State StateOf(const BfdKey &session) const { return up.contains(session) ? kUp : kDown; }
    void TellChange(const BfdKey &session);

    std::set<BfdKey> up;
    std::map<std::pair<uint32_t, BfdKey>, State> told; // by subscription: instance and session
    std::set<uint32_t> known;                          // instances that wait for its return
};
