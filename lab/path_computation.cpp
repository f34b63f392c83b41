#include "lab/path_computation.h"

#include <algorithm>

enum : uint16_t {
    kTlvConstraints = 1, // hop limit at 1, affinities from 8 on, the bandwidth at 20
    kTlvDestination = 2, // the address at 4, hops at 20
    kTlvAddresses = 3,
    kTlvExclusions = 4, // 1 at 2: their SRLGs too
    kTlvExistingPath = 5,
    kTlvPath = 6,
    kTlvVerdict = 7,
    kTlvMainPath = 8,
    kTlvBackupPath = 9,
    kTlvColours = 10,
    kTlvKey = 11,
    kTlvSession = 12,
    kTlvCheck = 13, // its kind at 3, TLVs from 4 on
    kTlvOwners = 14,
    kTlvDescriptor = 15, // result, kind at 4, sub-kind at 7, parameter at 12
    kTlvRouteQuery = 17, // a number, then TLVs
    kTlvHopQuery = 18,
    kTlvBandwidth = 19,
    kTlvHops = 20,
    kTlvVersion = 45,
    kTlvNextHopOwners = 46,
    kTlvReason = 47,
};
enum : uint8_t { kLoose = 1, kStrict = 2 };
enum : uint8_t { kInquiry = 1 };                                    // kind of a route query
enum : uint8_t { kReorder = 2, kDetour = 3, kDetourFinalPath = 4 }; // sub-kind

// clang-format off
static constexpr StandInRequest kRequests[] = {
    {PathComputation::kRoute,  kTlvRouteQuery, "route"},
    {PathComputation::kHop,    kTlvHopQuery,   nullptr},
    {PathComputation::kCancel, 0,              "cancel route"},
};
// clang-format on
static constexpr StandInKind kKind = {"cspf", 30, 0x0316, 12, kRequests};

// Layouts

static Tlv Part(const Tlv &outer, uint16_t type, size_t from)
{
    return outer.Find(type, from).value_or(Tlv{});
}

static Fields AddressBlock(uint32_t address)
{
    return Fields().U8(1).U8(4).U16(0).U32(address).Zeros(12);
}

static Fields StrictHop(uint32_t address, uint8_t incomingType = 0)
{
    return Fields().U8(kStrict).U8(3).U8(incomingType).U8(0).Add(AddressBlock(address));
}

struct ListedHop {
    uint32_t address;
    bool isLoose;
};
static std::vector<ListedHop> HopsOf(const Tlv &list)
{
    std::vector<ListedHop> hops;
    for (size_t i = 0; i < list.U16(0); i++)
        hops.push_back({list.U32(4 + 24 * i + 8), list.U8(4 + 24 * i) == kLoose});
    return hops;
}

static std::vector<uint32_t> AddressesOf(const Tlv &list)
{
    std::vector<uint32_t> addresses;
    for (size_t i = 0; i < list.U16(0); i++)
        addresses.push_back(list.U32(4 + 20 * i + 4));
    return addresses;
}

static Fields PathTo(uint32_t destination, uint8_t protects, const Fields &hops)
{
    const Fields list = Fields().U16(static_cast<uint32_t>(hops.bytes.size() / 24)).U16(0).Add(hops);
    return Fields().Tlv(kTlvPath, AddressBlock(destination).Zeros(3).U8(protects).Zeros(8).Tlv(kTlvHops, list));
}

// The TE database

PathComputation::PathComputation(const StandInHome &place) : StandIn(place, kKind)
{
    home.network.OnChange([this] {
        if (version)
            ++*version;
    });
}

void PathComputation::Describe(const Link &link, const TeAttributes &attributes)
{
    described[&link] = attributes;
    if (version)
        ++*version;
}

TeAttributes PathComputation::AttributesOf(const Link &link) const
{
    const auto found = described.find(&link);
    return found == described.end() ? TeAttributes{} : found->second;
}

const Node *PathComputation::RouterOf(uint32_t address) const
{
    const Interface *owner = home.network.Owner(address);
    return owner ? owner->node : nullptr;
}

const Link *PathComputation::LinkOf(uint32_t address) const
{
    const Interface *owner = home.network.Owner(address);
    return owner ? owner->link : nullptr;
}

// Messages

void PathComputation::Serve(const Bytes &request)
{
    if (TypeOf(request) != kCancel)
        Send(AnswerTo(request));
}

Bytes PathComputation::AnswerTo(const Bytes &request)
{
    Fields containers;
    for (const Tlv &query : TlvsOf(request))
        if (query.type == kTlvRouteQuery || query.type == kTlvHopQuery)
            containers.Tlv(
                query.type,
                Fields().U32(query.U32(0)).Add(query.type == kTlvRouteQuery ? AnswerRoute(query) : AnswerHops(query)));
    return Accept(request, containers);
}

Fields PathComputation::KeyOf(const Tlv &key) const
{
    return Fields().Tlv(kTlvKey, Fields().Add(key.value.first(std::min<size_t>(key.value.size(), 27))).U8(pacingCode));
}

// Routes

PathComputation::Demand PathComputation::DemandOf(const Tlv &query) const
{
    const Tlv destination = Part(query, kTlvDestination, 4);
    const Tlv constraints = Part(query, kTlvConstraints, 4);
    Demand demand{.includeAny = constraints.U32(8),
                  .includeAll = constraints.U32(12),
                  .excludeAny = constraints.U32(16),
                  .hopLimit = constraints.U8(1)};
    const Tlv bandwidth = Part(constraints, kTlvBandwidth, 20);
    for (size_t at = 4; at < bandwidth.value.size(); at += 4)
        demand.kbits += bandwidth.U32(at);
    for (const ListedHop &hop : HopsOf(Part(destination, kTlvHops, 20)))
        demand.waypoints.push_back({hop.address, hop.isLoose});
    demand.waypoints.push_back({destination.U32(4), true});
    return demand;
}

// An interface address stands for its link and an LSR-ID for its router. The destination is never avoided.
void PathComputation::AvoidListed(Demand &demand, const Tlv &exclusions, bool areRouters) const
{
    for (const ListedHop &hop : HopsOf(exclusions)) {
        const Link *link = LinkOf(hop.address);
        if (link) {
            demand.avoidedLinks.insert(link);
            if (exclusions.U8(2) == 1)
                demand.avoidedSrlgs.insert(AttributesOf(*link).srlg);
        }
        if (!link || areRouters)
            demand.avoidedNodes.insert(RouterOf(hop.address));
    }
    demand.avoidedNodes.erase(RouterOf(demand.waypoints.back().address));
}

// What follows this router in the path of the LSP. False when the node to be avoided is the destination.
bool PathComputation::AvoidProtected(Demand &demand, const Tlv &existingPath, bool isAroundNode) const
{
    const Node *own = &home.router.node;
    bool isPassed = false;
    for (const ListedHop &hop : HopsOf(Part(existingPath, kTlvHops, 0))) {
        const Node *router = RouterOf(hop.address);
        if (isPassed && router == own) {
            demand.avoidedLinks.insert(LinkOf(hop.address));
        } else if (isPassed) {
            if (isAroundNode)
                demand.avoidedNodes.insert(router);
            return !isAroundNode || router != RouterOf(demand.waypoints.back().address);
        }
        isPassed = isPassed || hop.address == own->routerId;
    }
    return !isAroundNode;
}

bool PathComputation::Meets(const Demand &demand, const Link &link) const
{
    const TeAttributes has = AttributesOf(link);
    return !demand.avoidedLinks.contains(&link) && (has.srlg == 0 || !demand.avoidedSrlgs.contains(has.srlg)) &&
           has.kbits >= demand.kbits && (has.colours & demand.excludeAny) == 0 &&
           (has.colours & demand.includeAll) == demand.includeAll &&
           (demand.includeAny == 0 || (has.colours & demand.includeAny) != 0);
}

std::optional<PathComputation::Way> PathComputation::Compute(const Demand &demand) const
{
    Way way;
    const Node *at = &home.router.node;
    const Interface *leaveBy = nullptr; // when a hop has named an interface of the router that the way has come to
    std::set<const Node *> avoided = demand.avoidedNodes;
    for (const Waypoint &point : demand.waypoints) {
        const Interface *next = home.network.Owner(point.address);
        if (!next)
            return std::nullopt;
        if (next->node == at) {
            if (next->link && (way.empty() ? !demand.avoidedLinks.contains(next->link) : next != way.back().in))
                leaveBy = next;
            continue;
        }
        const auto stretch = home.network.Route(*at, *next->node, [&](const Hop &hop) {
            if (!point.isLoose && (next->link ? hop.in != next : hop.in->node != next->node))
                return false;
            return (!leaveBy || hop.out->node != at || hop.out == leaveBy) && !avoided.contains(hop.in->node) &&
                   Meets(demand, *hop.out->link);
        });
        if (!stretch)
            return std::nullopt;
        for (const Hop &hop : *stretch)
            avoided.insert(hop.out->node);
        way.insert(way.end(), stretch->begin(), stretch->end());
        at = next->node;
        leaveBy = nullptr;
    }
    return way.empty() || way.size() > demand.hopLimit ? std::nullopt : std::optional(way);
}

// They are in order already; the address by which a router is entered is marked.
Fields PathComputation::InOrder(const Tlv &hops) const
{
    static constexpr uint8_t kIncoming = 5;
    Fields ordered;
    const Node *last = nullptr;
    for (const ListedHop &hop : HopsOf(hops)) {
        const Node *router = RouterOf(hop.address);
        ordered.Add(StrictHop(hop.address, last && router != last && LinkOf(hop.address) ? kIncoming : 0));
        last = router;
    }
    return ordered;
}

template <class T> static std::optional<T> TakeFirst(std::deque<T> &script)
{
    if (script.empty())
        return std::nullopt;
    T first = std::move(script.front());
    script.pop_front();
    return first;
}

Fields PathComputation::AnswerRoute(const Tlv &query)
{
    const Tlv descriptor = Part(query, kTlvDescriptor, 4);
    const uint8_t subKind = descriptor.U8(7);
    const bool isAroundNode = subKind != kDetour || (descriptor.U32(12) & 0x02) != 0;
    Demand demand = DemandOf(query);
    const uint32_t destination = demand.waypoints.back().address;
    const auto answer = [&](int32_t result, const Fields &hops = {}) {
        Fields echo = Fields().U32(static_cast<uint32_t>(result));
        echo.U32(descriptor.U32(4)).U32(descriptor.U32(8)).U32(descriptor.U32(12));
        Fields tlvs = Fields().Tlv(kTlvDescriptor, echo).Add(KeyOf(Part(query, kTlvKey, 4)));
        return hops.bytes.empty() ? tlvs : tlvs.Add(PathTo(destination, isAroundNode ? 1 : 2, hops));
    };

    Fields hops;
    if (const auto refusal = TakeFirst(refusals)) {
        Fields refused = answer(refusal->result);
        if (refusal->reason != 0)
            refused.Tlv(kTlvReason, Fields().U32(refusal->address).Zeros(4).U16(refusal->reason).Zeros(10));
        return refused;
    }
    if (const auto addresses = TakeFirst(dictated)) {
        for (uint32_t address : *addresses)
            hops.Add(StrictHop(address));
        return answer(kFound, hops);
    }
    if (subKind == kReorder)
        return answer(kFound, InOrder(Part(Part(query, kTlvDestination, 4), kTlvHops, 20)));

    AvoidListed(demand, Part(query, kTlvExclusions, 4), /*areRouters=*/subKind == kDetourFinalPath);
    if (subKind == kDetour) {
        if (!AvoidProtected(demand, Part(query, kTlvExistingPath, 4), isAroundNode))
            return answer(kNoPath);
        for (uint32_t address : detourVia)
            demand.waypoints.insert(demand.waypoints.end() - 1, {address, true});
    }
    const std::optional<Way> way = Compute(demand);
    if (!way) {
        demand.kbits = 0;
        return answer(Compute(demand) ? kNoBandwidth : kNoPath);
    }
    if (descriptor.U8(4) == kInquiry)
        return answer(kFound);
    for (const Hop &hop : *way) {
        if (hops.bytes.empty() || subKind != 0) // a detour names both ends of each link
            hops.Add(StrictHop(hop.out->addresses.front().ip));
        hops.Add(StrictHop(hop.in->addresses.front().ip));
    }
    return answer(kFound, hops);
}

// Hops

Fields PathComputation::Owners(const Tlv &hops) const
{
    Fields list = Fields().U16(hops.U16(0)).U16(0);
    for (const ListedHop &hop : HopsOf(hops)) {
        const Node *owner = RouterOf(hop.address);
        list.U32(owner && knowsOwners ? owner->routerId : 0).Add(AddressBlock(hop.address));
    }
    return Fields().Tlv(hops.type, list);
}

// Link or node protection, never both: the MP is the next hop, or the one after it.
uint8_t PathComputation::Protection(const std::vector<uint32_t> &lsp, const std::vector<uint32_t> &bypass,
                                    const Demand &demand) const
{
    enum : uint8_t { kLink = 0x01, kNode = 0x02, kSrlgDisjoint = 0x04, kAffinitiesMet = 0x08 };
    if (lsp.size() < 2 || bypass.empty() || !LinkOf(lsp[0]))
        return 0;
    const auto passes = [this](const std::vector<uint32_t> &route, const Node *router) {
        return std::any_of(route.begin(), route.end(), [&](uint32_t address) { return RouterOf(address) == router; });
    };
    const Node *nextHop = RouterOf(lsp[1]);
    const Node *mergePoint = RouterOf(bypass.back());
    const auto beyond =
        std::find_if(lsp.begin() + 1, lsp.end(), [&](uint32_t address) { return RouterOf(address) != nextHop; });
    if (mergePoint != nextHop && (beyond == lsp.end() || RouterOf(*beyond) != mergePoint || passes(bypass, nextHop)))
        return 0;

    const uint32_t srlg = AttributesOf(*LinkOf(lsp[0])).srlg;
    bool isDisjoint = true;
    bool isMet = true;
    for (uint32_t address : bypass) {
        const Link *link = LinkOf(address);
        if (link == LinkOf(lsp[0]))
            return 0;
        isDisjoint = isDisjoint && (!link || srlg == 0 || AttributesOf(*link).srlg != srlg);
        isMet = isMet && (!link || Meets(demand, *link));
    }
    return static_cast<uint8_t>((mergePoint == nextHop ? kLink : kNode) | (isDisjoint ? kSrlgDisjoint : 0) |
                                (isMet ? kAffinitiesMet : 0));
}

Fields PathComputation::JudgeBypasses(const Tlv &check) const
{
    const Tlv colours = Part(check, kTlvColours, 4);
    const Demand demand{.includeAny = colours.U32(0), .includeAll = colours.U32(4), .excludeAny = colours.U32(8)};
    const std::vector<uint32_t> lsp = AddressesOf(Part(check, kTlvMainPath, 4));
    Fields verdicts = Fields().U16(check.U16(0)).U8(0).U8(1);
    for (const Tlv &bypass : check.Inner(4)) {
        if (bypass.type != kTlvBackupPath)
            continue;
        const uint8_t protection = Protection(lsp, AddressesOf(Part(bypass, kTlvAddresses, 0)), demand);
        verdicts.Tlv(kTlvVerdict, Fields().U8(0).U8(protection).U16(0).Tlv(Part(bypass, kTlvSession, 0)));
    }
    return Fields().Tlv(kTlvCheck, verdicts);
}

// A detour merges where it goes on by the links of the LSP.
Fields PathComputation::JudgeMerge(const Tlv &check) const
{
    enum : uint16_t { kMerges = 5, kGoesOn = 6 };
    const auto linksAhead = [this](const Tlv &list) {
        std::set<const Link *> links;
        for (uint32_t address : AddressesOf(list))
            if (RouterOf(address) != &home.router.node && LinkOf(address))
                links.insert(LinkOf(address));
        return links;
    };
    const bool isSame =
        linksAhead(Part(check, kTlvMainPath, 4)) == linksAhead(Part(Part(check, kTlvBackupPath, 4), kTlvAddresses, 0));
    const Fields verdict = Fields().U16(isSame ? kMerges : kGoesOn).U16(0);
    return Fields().Tlv(kTlvCheck, Fields().U16(1).U8(0).U8(2).Tlv(kTlvVerdict, verdict));
}

Fields PathComputation::AnswerHops(const Tlv &query)
{
    Fields answer;
    for (const Tlv &tlv : query.Inner(4)) {
        switch (tlv.type) {
        case kTlvKey:
            if (home.note)
                home.note("cspf  hop");
            answer.Add(KeyOf(tlv));
            break;
        case kTlvCheck:
            answer.Add(tlv.U8(3) == 2 ? JudgeMerge(tlv) : JudgeBypasses(tlv));
            break;
        case kTlvOwners:
        case kTlvNextHopOwners:
            answer.Add(Owners(tlv));
            break;
        case kTlvVersion:
            version = version.value_or(0);
            answer.Tlv(kTlvVersion, Fields().U32(*version).U32(0));
            break;
        default:
            break;
        }
    }
    return answer;
}
