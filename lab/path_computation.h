// The path computation of a lab router: answers every query from the topology as it is at that moment. Routes have the
// fewest hops that meet the constraints. Queries for node identifiers and for the version of the TE database come all
// the time, and are left off the ladder.
#pragma once
#include <deque>
#include <map>
#include <optional>
#include <set>

#include "lab/stand_in.h"

struct TeAttributes {
    uint32_t kbits = UINT32_MAX; // that can be reserved
    uint32_t colours = 0;
    uint32_t srlg = 0; // 0: in none
};

class PathComputation : public StandIn
{
  public:
    enum Type : uint8_t { kRoute = 1, kHop = 2, kCancel = 13 };
    enum Result : int32_t { kFound = 1, kNoPath = -1, kNoBandwidth = -5 };

    explicit PathComputation(const StandInHome &place);

    void Describe(const Link &link, const TeAttributes &attributes); // in this router's TE database alone
    // Route query. The reason says what the route fails at, and is told with an address when it is not 0.
    void RefuseNext(int32_t result, uint16_t reason = 0, uint32_t address = 0)
    {
        refusals.push_back({result, reason, address});
    }
    void AnswerNext(std::vector<uint32_t> hops) { dictated.push_back(std::move(hops)); } // with these strict hops

    Bytes AnswerTo(const Bytes &request); // what it would send

    std::vector<uint32_t> detourVia; // loose hops of the detours that begin here
    bool knowsOwners = true;         // otherwise it tells no LSR-ID for any address
    uint8_t pacingCode = 1;          // 100 upgrades per second

  private:
    using Way = std::vector<Hop>;
    struct Refusal {
        int32_t result;
        uint16_t reason;
        uint32_t address;
    };
    struct Waypoint {
        uint32_t address;
        bool isLoose;
    };
    struct Demand {
        std::vector<Waypoint> waypoints; // the last one is the destination
        std::set<const Link *> avoidedLinks;
        std::set<const Node *> avoidedNodes;
        std::set<uint32_t> avoidedSrlgs;
        uint32_t kbits = 0;
        uint32_t includeAny = 0;
        uint32_t includeAll = 0;
        uint32_t excludeAny = 0;
        size_t hopLimit = SIZE_MAX;
    };

    void Serve(const Bytes &request) override;
    Fields KeyOf(const Tlv &key) const;

    Fields AnswerRoute(const Tlv &query);
    Demand DemandOf(const Tlv &query) const;
    void AvoidListed(Demand &demand, const Tlv &exclusions, bool areRouters) const;
    bool AvoidProtected(Demand &demand, const Tlv &existingPath, bool isAroundNode) const;
    bool Meets(const Demand &demand, const Link &link) const;
    std::optional<Way> Compute(const Demand &demand) const;
    Fields InOrder(const Tlv &hops) const;

    Fields AnswerHops(const Tlv &query);
    Fields Owners(const Tlv &hops) const;
    Fields JudgeBypasses(const Tlv &check) const;
    uint8_t Protection(const std::vector<uint32_t> &lsp, const std::vector<uint32_t> &bypass,
                       const Demand &demand) const;
    Fields JudgeMerge(const Tlv &check) const;

    const Node *RouterOf(uint32_t address) const; // null when nobody has it
    const Link *LinkOf(uint32_t address) const;
    TeAttributes AttributesOf(const Link &link) const;

    std::map<const Link *, TeAttributes> described;
    std::deque<Refusal> refusals;
    std::deque<std::vector<uint32_t>> dictated;
    std::optional<uint32_t> version; // 0 when it is first asked for
};
