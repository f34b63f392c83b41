#include "lab/bypass_manager.h"

#include <algorithm>
#include <sstream>

#include "lab/tunnel_manager.h"

enum : uint16_t {
    kTlvBandwidth = 3, // a mask of class types, then kbit/s for each from 4 on
    kTlvFastReroute = 5,
    kTlvRecordRoute = 6,
    kTlvBindAutomatic = 20,
    kTlvBind = 21,
    kTlvBindAnswer = 22,
    kTlvBypass = 24,
    kTlvLimitEnded = 25,
    kTlvProtectedIfs = 26,
    kTlvExcluded = 27,
    kTlvControl = 56,
    kTlvNotToOffer = 57,
    kTlvFreeBandwidth = 64,
    kTlvConfiguredBandwidth = 81,
};
static constexpr uint8_t kP2p = 7;
static constexpr uint8_t kFromInterface = 2; // the source of an automatic bypass's attributes
static constexpr size_t kBindKey = 8;        // offsets in a bind request
static constexpr size_t kBindTlvs = 40;
static constexpr size_t kAutomaticBindTlvs = 72;
static constexpr size_t kKeySize = 28;
static constexpr uint32_t kAutomaticCapacity = 1'000'000;

LspSpec Protected(LspSpec spec, const std::optional<FastReroute> &object)
{
    spec.flags |= LspSpec::kLocalProtection | LspSpec::kLabelRecording | LspSpec::kSharedExplicit;
    Fields more = Fields().Add(spec.more).Tlv(kTlvControl, Fields().U8(1).Zeros(3));
    if (object) {
        const Affinities &colours = object->affinities;
        Fields value = Fields().U8(object->setupPriority).U8(object->holdPriority).U8(object->hopLimit);
        value.U8(object->methods).U32(colours.includeAny).U32(colours.includeAll).U32(colours.excludeAny);
        more.Tlv(kTlvFastReroute, value.U32(object->kbits));
    }
    spec.more = std::move(more.bytes);
    return spec;
}

// Layouts

static Tlv Part(const Tlv &request, uint16_t type)
{
    return request.Find(type, request.type == kTlvBindAutomatic ? kAutomaticBindTlvs : kBindTlvs).value_or(Tlv{});
}

static uint32_t KbitsOf(const Tlv &bandwidth)
{
    uint32_t kbits = 0;
    for (size_t at = 4; at < bandwidth.value.size(); at += 4)
        kbits += bandwidth.U32(at);
    return kbits;
}

// Eight class types of 64 bits each; a bypass has bandwidth in the first.
static Fields PerClassType(uint64_t kbits)
{
    return Fields().U32(0).U32(0).U32(static_cast<uint32_t>(kbits)).Zeros(7 * 8);
}

static Fields SessionOf(const Lsp &lsp)
{
    return Fields().U8(kP2p).U8(0).U16(lsp.tunnel).U32(lsp.destination).U32(lsp.sender);
}

static uint64_t FreeKbits(const BypassTunnel &bypass)
{
    return bypass.attributes.kbits - std::min<uint64_t>(bypass.attributes.kbits, bypass.boundKbits);
}

static uint32_t Room(const BypassTunnel &bypass)
{
    return bypass.capacity - std::min(bypass.capacity, bypass.boundCount);
}

Fields BypassManager::Announcement(const BypassTunnel &bypass, State state)
{
    enum : uint8_t { kAutomatic = 0x01, kHasBandwidth = 0x02 };
    const BypassTunnel::Attributes &has = bypass.attributes;
    Fields value = SessionOf(bypass.lsp).U8(has.setupPriority).U8(has.holdPriority).U8(has.hopLimit);
    value.U8((bypass.isAutomatic ? kAutomatic : 0) | (has.kbits != 0 ? kHasBandwidth : 0)).U32(0);
    value.U32(has.affinities.includeAny).U32(has.affinities.excludeAny).U32(has.affinities.includeAll);
    value.U32(Room(bypass)).U32(bypass.ftid).U32(0).U32(bypass.mtu);
    value.U8(state).U8(bypass.hasInterfaceAttributes ? kFromInterface : 0).U16(0);

    if (!bypass.recordedRoute.empty())
        value.Tlv(kTlvRecordRoute, bypass.recordedRoute);
    Fields interfaces = Fields().U16(static_cast<uint32_t>(bypass.protectedIfs.size())).U16(0);
    for (uint32_t ifIndex : bypass.protectedIfs)
        interfaces.U32(ifIndex);
    if (!bypass.protectedIfs.empty())
        value.Tlv(kTlvProtectedIfs, interfaces);
    value.Tlv(kTlvFreeBandwidth, PerClassType(FreeKbits(bypass)));
    value.Tlv(kTlvConfiguredBandwidth, PerClassType(has.kbits));
    return Fields().Tlv(kTlvBypass, value);
}

void BypassManager::Announce(const BypassTunnel &bypass, State state)
{
    tem.WithEach([&] { tem.Request(Announcement(bypass, state), TunnelManager::kTunnelInfo); });
}

std::vector<Fields> BypassManager::Restate() const
{
    std::vector<Fields> announcements;
    for (const auto &[tunnel, bypass] : tunnels)
        if (bypass.carrying || bypass.isAutomatic)
            announcements.push_back(Announcement(bypass, kUp));
    return announcements;
}

// The life of a bypass

Lsp BypassManager::Signal(BypassTunnel &bypass, uint16_t id)
{
    if (bypass.way.empty())
        home.report("no way for bypass " + std::to_string(bypass.lsp.tunnel));
    std::vector<RouteHop> route;
    for (const Hop &hop : bypass.way)
        route.push_back({hop.in->addresses.front().ip});
    bypass.lsp.id = id;
    return tem.Create({.to = AddressText(bypass.lsp.destination),
                       .tunnel = bypass.lsp.tunnel,
                       .id = id,
                       .kbits = bypass.attributes.kbits,
                       .recordsRoute = true,
                       .name = "bypass",
                       .route = route});
}

// 0 when there is no link to that router.
static uint32_t InterfaceTo(const Node &own, const std::string &neighbour)
{
    const auto isFarEnd = [&](const Interface *end) { return end->node->name == neighbour; };
    for (const auto &interface : own.interfaces)
        if (interface->link && std::ranges::any_of(interface->link->Ends(), isFarEnd))
            return interface->index;
    return 0;
}

Lsp BypassManager::Create(const BypassSpec &spec)
{
    const Node &own = home.router.node;
    BypassTunnel bypass{.lsp = {own.routerId, home.network.FindNode(spec.to)->routerId, spec.tunnel},
                        .ftid = ++lastFtid,
                        .attributes = {.affinities = spec.affinities, .kbits = spec.kbits},
                        .capacity = spec.capacity};
    std::istringstream names(spec.protects);
    for (std::string name; std::getline(names, name, '-');)
        bypass.protectedIfs.push_back(InterfaceTo(own, name));
    bypass.way = tem.WayTo(bypass.lsp.destination, spec.via);
    return Signal(tunnels.insert_or_assign(spec.tunnel, std::move(bypass)).first->second, 1);
}

void BypassManager::Resignal(uint16_t tunnel, const std::string &via)
{
    BypassTunnel &bypass = tunnels.at(tunnel);
    if (bypass.carrying != bypass.lsp) // it is down: nothing moves away from it when the new one is up
        tem.Delete(bypass.lsp);
    bypass.way = tem.WayTo(bypass.lsp.destination, via);
    Signal(bypass, static_cast<uint16_t>(bypass.lsp.id + 1));
}

void BypassManager::Change(uint16_t tunnel, const std::function<void(BypassTunnel &)> &edit)
{
    BypassTunnel &bypass = tunnels.at(tunnel);
    home.router.sockets.RemoveTunnel(bypass.ftid);
    edit(bypass);
    if (!bypass.carrying)
        return;
    home.router.sockets.SetTunnel(bypass.ftid, bypass.way);
    Announce(bypass, kUp);
}

void BypassManager::CameUp(BypassTunnel &bypass, const TunnelReport &report)
{
    const ByteView recorded = report.RecordedRoute().value;
    const std::optional<Lsp> old = std::exchange(bypass.carrying, report.lsp);
    if (old == report.lsp && std::ranges::equal(recorded, bypass.recordedRoute))
        return;
    bypass.recordedRoute.assign(recorded.begin(), recorded.end());
    home.router.sockets.SetTunnel(bypass.ftid, bypass.way);
    Announce(bypass, kUp);
    if (old && old != report.lsp)
        tem.Delete(*old);
}

// The instance knows of an automatic bypass from the moment that it is asked for.
void BypassManager::WentDown(BypassTunnel &bypass)
{
    home.router.sockets.RemoveTunnel(bypass.ftid);
    const std::optional<Lsp> carrying = std::exchange(bypass.carrying, std::nullopt);
    if (carrying || bypass.isAutomatic)
        Announce(bypass, kDown);
    if (carrying && carrying != bypass.lsp) // the next one is on its way
        tem.Delete(*carrying);
}

void BypassManager::Delete(uint16_t tunnel)
{
    BypassTunnel bypass = std::move(tunnels.extract(tunnel).mapped());
    WentDown(bypass);
    tem.Delete(bypass.lsp);
    LimitAutomatic(automaticLimit);
}

void BypassManager::TakeReport(const TunnelReport &report)
{
    const auto found = tunnels.find(report.lsp.tunnel);
    if (found == tunnels.end())
        return;
    BypassTunnel &bypass = found->second;
    if (report.kind == TunnelReport::Resv && report.lsp == bypass.lsp)
        return CameUp(bypass, report);
    if (report.kind == TunnelReport::Resv || report.lsp != bypass.carrying.value_or(bypass.lsp))
        return;
    if (!bypass.isAutomatic)
        WentDown(bypass);
    else if (bypass.carrying || tem.onFailure != TunnelManager::OnFailure::Retry)
        Delete(report.lsp.tunnel);
    // One that has yet to come up is signalled again after a while: the instance would ask for the next at once.
}

// Automatic bypasses

size_t BypassManager::AutomaticCount() const
{
    return static_cast<size_t>(
        std::ranges::count_if(tunnels, [](const auto &each) { return each.second.isAutomatic; }));
}

void BypassManager::LimitAutomatic(size_t count)
{
    automaticLimit = count;
    if (AutomaticCount() < automaticLimit && std::exchange(hasToldOfLimit, false))
        tem.WithEach([&] { tem.Request(Fields().Tlv(kTlvLimitEnded, Fields().U32(0)), TunnelManager::kTunnelInfo); });
}

static BypassTunnel AutomaticFor(const Tlv &request, uint32_t sender, uint32_t kbits)
{
    BypassTunnel bypass{.lsp = {sender, request.U32(64)},
                        .protectedIfs = {Part(request, kTlvProtectedIfs).U32(4)},
                        .attributes = {.setupPriority = request.U8(36),
                                       .holdPriority = request.U8(37),
                                       .hopLimit = request.U8(38),
                                       .affinities = {request.U32(44), request.U32(52), request.U32(48)},
                                       .kbits = std::max(kbits, KbitsOf(Part(request, kTlvConfiguredBandwidth)))},
                        .capacity = kAutomaticCapacity,
                        .isAutomatic = true,
                        .hasInterfaceAttributes = request.U8(41) == kFromInterface};
    const Tlv excluded = Part(request, kTlvExcluded);
    for (size_t i = 0; i < excluded.U32(0); i++)
        bypass.excluded.push_back(excluded.U32(4 + 4 * i));
    return bypass;
}

static bool IsListed(const Tlv &sessions, uint16_t tunnel)
{
    for (size_t i = 0; i < sessions.U16(0); i++)
        if (sessions.U16(4 + 12 * i + 2) == tunnel)
            return true;
    return false;
}

static bool HasRoom(const BypassTunnel &bypass, uint32_t kbits)
{
    return Room(bypass) > 0 && FreeKbits(bypass) >= kbits;
}

// An interface address excludes its link, and an LSR-ID its router.
static std::vector<Hop> WayAround(Topology &network, const Node &from, const BypassTunnel &bypass)
{
    const Interface *end = network.Owner(bypass.lsp.destination);
    const auto mayUse = [&](const Hop &hop) {
        return std::ranges::none_of(bypass.excluded, [&](uint32_t address) {
            const Interface *owner = network.Owner(address);
            return owner && (owner->link ? owner->link == hop.out->link
                                         : owner->node == hop.in->node && owner->node != end->node);
        });
    };
    return end ? network.Route(from, *end->node, mayUse).value_or(std::vector<Hop>{}) : std::vector<Hop>{};
}

BypassManager::Code BypassManager::ChooseAutomatic(const Tlv &request, uint32_t kbits, BypassTunnel **out)
{
    BypassTunnel wanted = AutomaticFor(request, home.router.node.routerId, kbits);
    for (auto &[tunnel, bypass] : tunnels) {
        if (bypass.isAutomatic && bypass.lsp.destination == wanted.lsp.destination &&
            bypass.protectedIfs == wanted.protectedIfs && bypass.excluded == wanted.excluded &&
            bypass.attributes == wanted.attributes && HasRoom(bypass, kbits) &&
            !IsListed(Part(request, kTlvNotToOffer), tunnel)) {
            *out = &bypass;
            return kBound;
        }
    }
    if (AutomaticCount() >= automaticLimit)
        return kLimitReached;
    wanted.way = WayAround(home.network, home.router.node, wanted);
    if (wanted.way.empty())
        return kRefused;
    wanted.lsp.tunnel = nextAutomatic++;
    wanted.ftid = ++lastFtid;
    *out = &tunnels.insert_or_assign(wanted.lsp.tunnel, wanted).first->second;
    Signal(**out, 1);
    return kBound;
}

// Bindings

BypassManager::BindingKey BypassManager::KeyOf(uint32_t bindingId) const
{
    return {tem.Partner(), bindingId};
}

BypassManager::Code BypassManager::Choose(const Tlv &request, uint32_t kbits, BypassTunnel **out)
{
    if (!refusals.empty()) {
        const Code code = refusals.front();
        refusals.pop_front();
        return code;
    }
    if (request.type == kTlvBindAutomatic)
        return ChooseAutomatic(request, kbits, out);
    const auto named = tunnels.find(request.U16(50));
    if (named == tunnels.end() || !named->second.carrying || !HasRoom(named->second, kbits))
        return kRefused;
    *out = &named->second;
    return kBound;
}

// A request that comes again gets the same answer.
Fields BypassManager::BindOne(const Tlv &request, uint32_t number)
{
    const uint32_t bindingId = request.U32(4);
    const Tlv key{0, request.value.subspan(kBindKey, kKeySize)};
    const uint32_t kbits = KbitsOf(Part(request, kTlvBandwidth));
    BypassTunnel *bypass = nullptr;
    Code code = kRefused;
    auto known = bindings.find(KeyOf(bindingId));
    if (known != bindings.end() && known->second.isStale) { // its unbind may have been lost
        Unbind(bindingId);
        known = bindings.end();
    }
    if (known == bindings.end()) {
        code = Choose(request, kbits, &bypass);
    } else if (known->second.lsp != TunnelManager::LspIn(key)) {
        home.report("tem got binding id " + std::to_string(bindingId) + " for a second LSP");
    } else if (const auto held = tunnels.find(known->second.tunnel); held != tunnels.end()) {
        bypass = &held->second;
        code = kBound;
    }

    if (bypass &&
        bindings.try_emplace(KeyOf(bindingId), Binding{TunnelManager::LspIn(key), bypass->lsp.tunnel, kbits}).second) {
        bypass->boundCount++;
        bypass->boundKbits += kbits;
        if (bypass->carrying && (kbits != 0 || Room(*bypass) == 0))
            Announce(*bypass, kResources);
    }
    hasToldOfLimit = hasToldOfLimit || code == kLimitReached;
    Fields answer = Fields().U32(number).Add(key.value).Add(SessionOf(bypass ? bypass->lsp : Lsp{}));
    return Fields().Tlv(kTlvBindAnswer, answer.U16(0).U16(request.type).U32(code).U32(bindingId));
}

Fields BypassManager::Bind(const std::vector<Tlv> &requests, uint32_t number)
{
    Fields answers;
    for (const Tlv &request : requests)
        answers.Add(BindOne(request, number));
    return answers;
}

// The instance also unbinds identifiers that were never bound.
void BypassManager::Unbind(uint32_t bindingId)
{
    const auto binding = bindings.extract(KeyOf(bindingId));
    const auto found = binding ? tunnels.find(binding.mapped().tunnel) : tunnels.end();
    if (found == tunnels.end() || found->second.boundCount == 0)
        return;
    BypassTunnel &bypass = found->second;
    const bool wasFull = Room(bypass) == 0;
    bypass.boundCount--;
    bypass.boundKbits -= binding.mapped().kbits;
    if (bypass.isAutomatic && bypass.boundCount == 0)
        Delete(found->first);
    else if (bypass.carrying && (wasFull || binding.mapped().kbits != 0))
        Announce(bypass, kResources);
}

void BypassManager::MarkInUse(uint32_t bindingId)
{
    if (const auto binding = bindings.find(KeyOf(bindingId)); binding != bindings.end())
        binding->second.isInUse = true;
}

void BypassManager::BeginBatch()
{
    for (auto &[key, binding] : bindings)
        binding.isStale = binding.isStale || key.first == tem.Partner();
}

void BypassManager::TakeRestated(const Tlv &tlv)
{
    if (const auto binding = bindings.find(KeyOf(tlv.U32(4))); tlv.type == kTlvBind && binding != bindings.end())
        binding->second.isStale = false;
}

void BypassManager::EndBatch()
{
    for (auto next = bindings.begin(); next != bindings.end();)
        if (const auto &[key, binding] = *next++; binding.isStale && key.first == tem.Partner())
            Unbind(key.second);
}

std::vector<uint16_t> BypassManager::BoundTo(const Lsp &lsp) const
{
    std::vector<uint16_t> found;
    for (const auto &[id, binding] : bindings)
        if (binding.lsp == lsp)
            found.push_back(binding.tunnel);
    return found;
}
