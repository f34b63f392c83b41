// The route manager of a lab router: answers subscriptions from the topology, and tells of every route that changes.
#pragma once
#include <map>
#include <optional>
#include <set>

#include "lab/stand_in.h"

class RouteManager : public StandIn
{
  public:
    enum Type : uint8_t { kRegister = 12, kSubscribe = 14, kUnsubscribe = 15, kUpdate = 19 };

    explicit RouteManager(const StandInHome &place);

    void Withdraw(uint32_t destination); // it has no route there, whatever the topology says
    void Restore(uint32_t destination);
    std::vector<uint32_t> Subscriptions() const; // their destinations

  private:
    struct NextHop {
        uint32_t ifIndex;
        uint32_t address;
        bool operator==(const NextHop &) const = default;
    };
    using Route = std::optional<NextHop>;

    void Serve(const Bytes &request) override;
    void Registered() override { told.erase(Partner()); }
    Route Find(uint32_t destination) const;
    static Fields Result(uint32_t destination, const Route &route);
    void TellChanges();

    std::map<uint32_t, std::map<uint32_t, Route>> told; // by instance and subscribed destination
    std::set<uint32_t> withdrawn;
    uint32_t lastUpdate = 0;
};
