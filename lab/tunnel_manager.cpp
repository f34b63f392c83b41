/*
 * Stands in for a tunnel manager that asks a peer component for LSPs and follows what becomes of
 * them. Create and its kin note the LSP as wanted and send a request; Serve takes in the peer's
 * messages, and TakeReport settles the LSP as up or failed, which may make room for waiting ones,
 * start a retry or finish a move. After a registration both sides restate in batches what they
 * hold, which makes up for lost messages. That state is kept for each instance under Partner(), so
 * requests for an LSP are sent within With(InstanceOf(lsp)).
 */
#include "lab/tunnel_manager.h"

#include <algorithm>
#include <sstream>

#include "lab/bypass_manager.h"

enum : uint16_t {
    kTlvSessionAttribute = 2,
    kTlvBandwidth = 3,
    kTlvExplicitRoute = 4,
    kTlvFastReroute = 5,
    kTlvRecordRoute = 6,
    kTlvCreate = 7,
    kTlvWithdraw = 8,
    kTlvDelete = 9,
    kTlvRequestResv = 10,
    kTlvRequestPathErr = 11,
    kTlvBindAutomatic = 20,
    kTlvBind = 21,
    kTlvUnbind = 23,
    kTlvBeginAnswer = 29,
    kTlvBatchEnd = 30,
    kTlvEndAnswer = 31,
    kTlvBatchCreate = 32,
    kTlvBatchEgress = 33,
    kTlvBatchIngress = 34,
    kTlvSmoothAnswer = 36,
    kTlvFrrState = 65,
};
static constexpr uint8_t kP2p = 7; // C-Types of SESSION
static constexpr uint8_t kP2mp = 13;
static constexpr size_t kKeySize = 28;
static constexpr size_t kHopSize = 24; // of a recorded hop, and offsets in it
static constexpr size_t kHopAddress = 8;
static constexpr size_t kHopFlags = 20;
static constexpr uint32_t kProtectionInUse = 0x02;
static constexpr uint32_t kProtectionFlags = 0x0F;
static constexpr size_t kBatchBytes = 3000; // a message ends once it has that many

// clang-format off
static constexpr StandInRequest kRequests[] = {
    {TunnelManager::kRequest,    kTlvCreate,             "create"},
    {TunnelManager::kRequest,    kTlvWithdraw,           "withdraw"},
    {TunnelManager::kRequest,    kTlvDelete,             "delete"},
    {TunnelManager::kRequest,    kTlvRequestResv,        "request resv"},
    {TunnelManager::kRequest,    kTlvRequestPathErr,     "request path error"},
    {TunnelManager::kReport,     TunnelReport::Path,     "path report", StandInRequest::Ordered},
    {TunnelManager::kReport,     TunnelReport::PathErr,  "path error",  StandInRequest::Ordered},
    {TunnelManager::kReport,     TunnelReport::PathTear, "path tear",   StandInRequest::Ordered},
    {TunnelManager::kReport,     TunnelReport::Resv,     "resv report", StandInRequest::Ordered},
    {TunnelManager::kReport,     TunnelReport::ResvErr,  "resv error",  StandInRequest::Ordered},
    {TunnelManager::kReport,     TunnelReport::ResvTear, "resv tear",   StandInRequest::Ordered},
    {TunnelManager::kReport,     TunnelReport::Confirm,  "confirm",     StandInRequest::Ordered},
    {TunnelManager::kReport,     TunnelReport::Notify,   "notify",      StandInRequest::Ordered},
    {TunnelManager::kBind,       kTlvBindAutomatic,      "bind"},
    {TunnelManager::kBind,       kTlvBind,               "bind"},
    {TunnelManager::kUnbind,     kTlvUnbind,             "unbind",      StandInRequest::Ordered},
    {TunnelManager::kTunnelInfo, 0,                      "tunnel information"},
    {TunnelManager::kKeepAlive,  0,                      nullptr},
    {TunnelManager::kNotify,     0,                      "notify event"},
    {TunnelManager::kRegister,   0,                      "register",    StandInRequest::Registers},
    {TunnelManager::kSmooth,     0,                      "smooth"},
    {TunnelManager::kBatchBegin, 0,                      "batch begin"},
    {TunnelManager::kBatchEnd,   0,                      "batch end"},
    {TunnelManager::kBatch,      0,                      "batch"},
    {TunnelManager::kVerify,     0,                      "verify"},
    {TunnelManager::kFrrState,   kTlvFrrState,           "frr state",   StandInRequest::Ordered},
    {TunnelManager::kDiagnosis,  0,                      "diagnosis",   StandInRequest::Ordered},
};
// clang-format on
static constexpr StandInKind kKind = {"tem", 23, 0x0312, 12, kRequests};

// These are the kinds for which TakeReport reads an error node, a code and a value.
static bool TellsOfError(TunnelReport::Kind kind)
{
    return kind == TunnelReport::PathErr || kind == TunnelReport::ResvErr || kind == TunnelReport::ResvTear ||
           kind == TunnelReport::Notify;
}

static std::string ErrorText(const TunnelReport &report)
{
    static constexpr const char *kNames[] = {"Path", "PathErr", "PathTear", "Resv", "ResvErr", "ResvTear", "Confirm"};
    // Notify is tested first because the array covers just the run of kinds from Path to Confirm.
    // A PathErr with code 25 and value 3 reads "PathErr 25/3".
    std::string text = report.kind == TunnelReport::Notify ? "Notify" : kNames[report.kind - TunnelReport::Path];
    if (TellsOfError(report.kind))
        text += " " + std::to_string(report.code) + "/" + std::to_string(report.value);
    return text;
}

std::optional<Tlv> TunnelReport::Find(uint16_t tlvType) const
{
    // Sizes of the fixed fields that stand before the inner TLVs. A wrong size would make Tlvs
    // read a head from the middle of a field: in a Resv the search starts at byte 48, in a ResvErr
    // at 36.
    static constexpr size_t kFixed[] = {52, 48, 28, 48, 36, 48, 32}; // by kind, from Path on
    return Tlv{kind, bytes}.Find(tlvType, kind == Notify ? 36 : kFixed[kind - Path]);
}

std::optional<uint32_t> TunnelReport::Word(uint16_t tlvType) const
{
    // An absent TLV gives no value, while one that is shorter than four bytes gives 0.
    const std::optional<Tlv> tlv = Find(tlvType);
    return tlv ? std::optional(tlv->U32(0)) : std::nullopt;
}

std::string TunnelReport::Text() const
{
    return ErrorText(*this) + (TellsOfError(kind) ? " from " + AddressText(errorNode) : "");
}

Tlv TunnelReport::RecordedRoute() const
{
    // Without a recorded route the empty Tlv yields no hops, so callers need no check.
    return Find(kTlvRecordRoute).value_or(Tlv{});
}

static std::vector<Tlv> HopsOf(const Tlv &route)
{
    std::vector<Tlv> hops;
    // The hops start after a head of four bytes, and a partial one at the end is dropped: 60 bytes
    // hold two hops, up to byte 52.
    for (size_t at = 4; at + kHopSize <= route.value.size(); at += kHopSize)
        hops.push_back({0, route.value.subspan(at, kHopSize)});
    return hops;
}

// The PathErr is sent once and may be lost; the RRO tells it as well (RFC 4090 6.5.1).
static bool TellsOfRepair(const TunnelReport &report)
{
    // Code 25 with value 3 is the notice of RFC 3209 that a tunnel was locally repaired.
    if (report.kind != TunnelReport::Resv)
        return report.kind == TunnelReport::PathErr && report.code == 25 && report.value == 3;
    return std::ranges::any_of(HopsOf(report.RecordedRoute()),
                               [](const Tlv &hop) { return (hop.U32(kHopFlags) & kProtectionInUse) != 0; });
}

// The LSP goes on after a notice (RFC 3209 4.5, RFC 5712), but for those that announce maintenance (RFC 5817).
static bool IsFailure(const TunnelReport &report)
{
    // So a PathErr 25/3 leaves the LSP up, while 25/7 or code 24 counts as a failure.
    const bool isNotice = (report.code == 25 && report.value != 7 && report.value != 8) || report.code == 34;
    return report.kind == TunnelReport::ResvTear || (report.kind == TunnelReport::PathErr && !isNotice);
}

Lsp TunnelManager::LspIn(const Tlv &tlv)
{
    // Offsets in the key that KeyOf writes: C-Type at 0, tunnel at 2, destination at 4, sender at
    // 12 and LSP ID at 18. Both must change together.
    return {tlv.U32(12), tlv.U32(4), tlv.U16(2), tlv.U16(18), tlv.U8(0) == kP2mp};
}

TunnelManager::TunnelManager(const StandInHome &place) : StandIn(place, kKind) {}

// Requests

Fields TunnelManager::KeyOf(const Lsp &lsp)
{
    Fields key;
    // Writes exactly kKeySize bytes. The sender stands at 8 and again at 12. The last word, at 24,
    // is where reports carry the leaf; a tree has 0 there, as its key names no single leaf.
    key.U8(lsp.isTree ? kP2mp : kP2p).U8(0).U16(lsp.tunnel).U32(lsp.destination).U32(lsp.sender).U32(lsp.sender);
    return key.U16(0).U16(lsp.id).U32(0).U32(lsp.isTree ? 0 : lsp.destination);
}

uint32_t TunnelManager::AddressOf(const std::string &name) const
{
    // A name that is no router of the network is read as an address.
    const Node *router = home.network.FindNode(name);
    return router ? router->routerId : ParseAddress(name);
}

Lsp TunnelManager::LspOf(const LspSpec &spec) const
{
    return {home.router.node.routerId, AddressOf(spec.to), spec.tunnel, spec.id};
}

std::vector<Hop> TunnelManager::WayTo(uint32_t destination, const std::string &via) const
{
    std::vector<const Node *> stops;
    std::istringstream names(via);
    // "B-D" gives the stops B and D, and an empty text gives none, which leaves the destination
    // alone. An unknown name gives a null stop.
    for (std::string name; std::getline(names, name, '-');)
        stops.push_back(home.network.FindNode(name));
    const Interface *end = home.network.Owner(destination);
    stops.push_back(end ? end->node : nullptr);

    std::vector<Hop> hops;
    const Node *at = &home.router.node;
    for (const Node *stop : stops) {
        // Each leg is routed from the stop before it. If one cannot be reached, the whole way is
        // empty, and RouteTlv then adds no explicit route at all.
        const auto way = stop ? home.network.Route(*at, *stop) : std::nullopt;
        if (!way)
            return {};
        hops.insert(hops.end(), way->begin(), way->end());
        at = stop;
    }
    return hops;
}

// Names each router by its address on the link that leads to it.
std::vector<RouteHop> TunnelManager::RouteOf(const LspSpec &spec, uint32_t destination) const
{
    // A route given in the spec goes before any that is worked out, for GMPLS too.
    if (spec.route)
        return *spec.route;
    if (spec.gmpls)
        return TeLinkRoute(spec, destination);
    std::vector<RouteHop> hops;
    for (const Hop &hop : WayTo(destination, spec.via))
        hops.push_back({hop.in->addresses.front().ip});
    return hops;
}

Fields TunnelManager::RouteTlv(const std::vector<RouteHop> &hops)
{
    Fields route;
    // A head of four bytes with the number of hops, then twelve bytes a hop with the loose flag
    // first. IsLoose depends on these sizes.
    route.U16(0).U16(static_cast<uint32_t>(hops.size()));
    for (const RouteHop &hop : hops)
        route.U8(hop.isLoose).Zeros(3).U32(hop.address).U32(32);
    return hops.empty() ? Fields() : Fields().Tlv(kTlvExplicitRoute, route);
}

Fields TunnelManager::CreateRequest(const LspSpec &spec, const Lsp &lsp) const
{
    Fields attribute;
    attribute.U8(spec.setupPriority).U8(spec.holdPriority).U8(spec.flags).U8(0);
    attribute.U8(static_cast<uint32_t>(spec.name.size())).Zeros(15);
    // Pads the name to a multiple of four. The size is unsigned, so the negation wraps: for 5
    // letters the remainder is 3, for 8 it is 0.
    attribute.Add(Bytes(spec.name.begin(), spec.name.end())).Zeros(-spec.name.size() % 4);

    // The map keeps the classes in ascending order, so the words follow the order of the mask's
    // bits: classes 0 and 3 give the mask 0x09, then the bandwidth of 0, then that of 3.
    std::map<uint8_t, uint32_t> classes = spec.otherClasses;
    if (spec.kbits != 0)
        classes[spec.classType] = spec.kbits;
    Fields bandwidth = Fields().Zeros(4);
    for (const auto &[classType, kbits] : classes)
        bandwidth.U32(kbits).bytes[0] |= static_cast<uint8_t>(1u << classType);

    Fields request = KeyOf(lsp).Tlv(kTlvSessionAttribute, attribute).Tlv(kTlvBandwidth, bandwidth);
    if (!lsp.isTree)
        request.Add(RouteTlv(RouteOf(spec, lsp.destination)));
    if (spec.recordsRoute)
        request.Tlv(kTlvRecordRoute, {});
    if (spec.gmpls)
        request.Add(GmplsTlvs(*spec.gmpls));
    return request.Add(spec.more);
}

// While the instance is not registered it hears nothing; the batch that follows tells it what is wanted.
void TunnelManager::Request(ByteView tlvs, Type type)
{
    // The request number is counted for each instance and rises only when something is sent.
    if (IsRegistered())
        Send(Message(type, ++smoothing[Partner()].lastRequest, tlvs));
}

uint32_t TunnelManager::InstanceOf(const Lsp &lsp) const
{
    // Other tunnels are spread by number: with three instances, tunnels 1 and 4 go to the first
    // and 5 to the second. The answer must not change while an LSP exists, or its deletion would
    // go to an instance that does not know it.
    if (lsp.isTree || lsp.tunnel == 0 || ofFirstInstance.contains(lsp.tunnel))
        return home.instances.front();
    return home.instances[(lsp.tunnel - 1u) % home.instances.size()];
}

void TunnelManager::Want(const Lsp &lsp, Bytes request)
{
    // The request is sent before it is moved into the entry, which would leave it empty. It is
    // kept for retries, moves and batches.
    With(InstanceOf(lsp), [&] { Request(Fields().Tlv(kTlvCreate, request)); });
    const auto [entry, isNew] = wanted.try_emplace(lsp);
    entry->second.request = std::move(request);
    entry->second.isWithdrawn = false;
    // Asking again for an LSP that is wanted already must not take a second place in the window.
    unsettled += isNew;
}

static bool AsksForDetours(const Tlv &tlv)
{
    return tlv.type == kTlvFastReroute && tlv.U8(3) == FastReroute::kOneToOne;
}

Lsp TunnelManager::Create(const LspSpec &spec)
{
    const Lsp lsp = LspOf(spec);
    // LastError shall not tell of an earlier attempt.
    errors.erase(lsp);
    const std::vector<Tlv> more = Tlvs(spec.more);
    // This has to come before Want, which asks InstanceOf where to send. The tunnel number is
    // kept, so later LSPs of the tunnel and their deletions go to the same instance.
    if (spec.gmpls || std::ranges::any_of(more, AsksForDetours))
        ofFirstInstance.insert(lsp.tunnel);
    Want(lsp, CreateRequest(spec, lsp).bytes);
    return lsp;
}

std::vector<Lsp> TunnelManager::CreateMany(const LspSpec &spec, size_t count, size_t window)
{
    std::vector<Lsp> lsps;
    // The LSPs differ in their tunnel number, counted up from that of the spec. They are all
    // returned at once, though those beyond the window are still waiting and not yet sent.
    for (Lsp lsp = LspOf(spec); lsps.size() < count; lsp.tunnel++) {
        lsps.push_back(lsp);
        waiting.emplace_back(lsp, CreateRequest(spec, lsp).bytes);
    }
    windowSize = window;
    FillWindow();
    return lsps;
}

void TunnelManager::FillWindow()
{
    // Each new LSP raises the count of unsettled ones, which ends the loop: with a window of 100
    // and 98 unsettled, two are sent. SettleLsp calls this again when a report makes room.
    for (; !waiting.empty() && unsettled < windowSize; waiting.pop_front())
        Want(waiting.front().first, std::move(waiting.front().second));
}

void TunnelManager::Settle(Wanted &lsp, bool isUp)
{
    // Both counters work on the change, so repeated reports do no harm. The first result, good or
    // bad, frees a place in the window; up after up adds 1 and takes 1 away, and down after up
    // takes 1 away.
    unsettled -= !std::exchange(lsp.isSettled, true);
    upCount += isUp;
    upCount -= std::exchange(lsp.isUp, isUp);
}

void TunnelManager::Drop(const Lsp &lsp)
{
    if (const auto entry = wanted.find(lsp); entry != wanted.end()) {
        // Settling comes before erasing, or the counters would go on including the LSP.
        Settle(entry->second, false);
        wanted.erase(entry);
    }
}

void TunnelManager::SendDelete(const Lsp &lsp)
{
    With(InstanceOf(lsp), [&] { Request(Fields().Tlv(kTlvDelete, KeyOf(lsp))); });
}

void TunnelManager::Delete(const Lsp &lsp)
{
    if (lsp.isTree)
        return DeleteTree(lsp);
    Drop(lsp);
    SendDelete(lsp);
}

static Lsp WithId(Lsp lsp, int id)
{
    // The cast wraps: after 65535 comes 0.
    lsp.id = static_cast<uint16_t>(id);
    return lsp;
}

Lsp TunnelManager::Move(const Lsp &lsp, const std::string &via)
{
    // The new LSP has the same tunnel and the next ID, and the old one stays until FollowRepair
    // sees the new one up. The old one must be wanted, or at() throws.
    const Lsp next = WithId(lsp, lsp.id + 1);
    Fields request = KeyOf(next).Add(RouteTlv(RouteOf({.via = via}, lsp.destination)));
    // Everything but the key and the explicit route is taken over from the old request, so
    // bandwidth and protection stay as they were.
    for (const Tlv &tlv : Tlvs(wanted.at(lsp).request, kKeySize))
        if (tlv.type != kTlvExplicitRoute)
            request.Tlv(tlv);
    replacing.insert(next);
    Want(next, std::move(request.bytes));
    return next;
}

void TunnelManager::Forget(const Lsp &lsp)
{
    // The peer is not told. DeleteUnwanted looks here, so that a later report of this LSP does not
    // make it send a deletion.
    forgotten.insert(lsp);
    Drop(lsp);
}

void TunnelManager::DeleteAll()
{
    // Otherwise a later report could fill the window with LSPs that were still waiting.
    waiting.clear();
    // The key is copied because deleting erases the entry that it lives in.
    while (!wanted.empty())
        Delete(Lsp(wanted.begin()->first));
    while (!trees.empty())
        Delete(Lsp(trees.begin()->first));
}

// Reports

static bool IsLoose(const Bytes &request)
{
    constexpr size_t kHead = 4, kHop = 12;
    // A request without an explicit route leaves the way open, so it counts as loose. Otherwise
    // one loose hop is enough; its flag is the first of the hop's twelve bytes.
    const std::optional<Tlv> route = Tlv{0, request}.Find(kTlvExplicitRoute, kKeySize);
    if (!route)
        return true;
    for (size_t at = kHead; at < route->value.size(); at += kHop)
        if (route->U8(at) != 0)
            return true;
    return false;
}

// A loose LSP may go another way now, while routers on the old one still know it by its LSP ID. So it takes the next.
void TunnelManager::Retry(const Lsp &lsp)
{
    const Lsp next = WithId(lsp, lsp.id + 1);
    // A copy, since Drop erases the entry that holds it.
    const Bytes request = wanted.at(lsp).request;
    // The ID stays if the route is strict, if the LSP is the new one of a move, whose ID
    // FollowRepair counts back from, or if the next ID is taken.
    if (!IsLoose(request) || replacing.contains(lsp) || wanted.contains(next))
        return Want(lsp, request);
    Drop(lsp);
    // The new key takes the place of the first 28 bytes, and the TLVs after it stay as they were.
    Want(next, KeyOf(next).Add({request.begin() + kKeySize, request.end()}).bytes);
}

void TunnelManager::Fail(const Lsp &lsp)
{
    // Deleting gives the LSP up, keeping leaves it as it is, and what follows withdraws it and
    // asks again after a pause.
    if (onFailure == OnFailure::Delete)
        return Delete(lsp);
    if (onFailure == OnFailure::Keep)
        return;
    SendDelete(lsp);
    // While this is set, SettleLsp ignores late reports of the withdrawn LSP. Want and SendBatch
    // clear it, so the timer does nothing if the LSP was requested again in the meantime, and
    // nothing if it was dropped.
    wanted.at(lsp).isWithdrawn = true;
    const auto retry = [this, lsp] {
        if (const auto entry = wanted.find(lsp); entry != wanted.end() && entry->second.isWithdrawn)
            Retry(lsp);
    };
    With(InstanceOf(lsp), [&] { After(retryAfter, retry); });
}

void TunnelManager::SettleLsp(const TunnelReport &report, bool isUp)
{
    const auto entry = wanted.find(report.lsp);
    if (entry == wanted.end() || entry->second.isWithdrawn)
        return;
    // The entry is settled before Fail, which may erase it. The window is filled after that, when
    // the place is free.
    Settle(entry->second, isUp);
    if (!isUp)
        Fail(report.lsp);
    FillWindow();
    bypasses.TakeReport(report);
}

void TunnelManager::FailUnreported(const Lsp &lsp, uint32_t leaf)
{
    // A made-up ResvTear takes the same way as a reported failure. It does not pass through
    // TakeReport, so neither failureCount nor LastError changes.
    const TunnelReport lost{.kind = TunnelReport::ResvTear, .lsp = lsp, .leaf = leaf};
    if (lsp.isTree)
        SettleLeaf(lost, false);
    else
        SettleLsp(lost, false);
}

static bool AsksForProtection(ByteView request)
{
    const std::optional<Tlv> attribute = Tlv{0, request}.Find(kTlvSessionAttribute, kKeySize);
    return attribute && (attribute->U8(2) & LspSpec::kLocalProtection) != 0;
}

void TunnelManager::TimeOutProtected()
{
    // Collected first, because failing an LSP can erase it from the maps that these loops walk
    // through.
    std::vector<std::pair<Lsp, uint32_t>> late;
    for (const auto &[lsp, entry] : wanted)
        if (!entry.isUp && AsksForProtection(entry.request))
            late.emplace_back(lsp, lsp.destination);
    for (const auto &[lsp, tree] : trees)
        for (const auto &[address, leaf] : tree.leaves)
            if (!leaf.isUp && AsksForProtection(tree.attributes))
                late.emplace_back(lsp, address);
    for (const auto &[lsp, leaf] : late)
        FailUnreported(lsp, leaf);
}

// Another sub-group may still have the leaf, if its deletion was lost.
static bool IsWantedLeaf(const auto &trees, const TunnelReport &report)
{
    const auto tree = trees.find(report.lsp);
    if (tree == trees.end())
        return false;
    const auto leaf = tree->second.leaves.find(report.leaf);
    return leaf != tree->second.leaves.end() && leaf->second.subGroup == report.SubGroup();
}

void TunnelManager::DeleteUnwanted(const TunnelReport &report)
{
    const Lsp &lsp = report.lsp;
    // The peer reports an LSP that nobody here wants, perhaps because its deletion was lost.
    // Forgotten ones are left alone on purpose.
    if (!lsp.isTree && !wanted.contains(lsp) && !forgotten.contains(lsp))
        SendDelete(lsp);
    if (lsp.isTree && !IsWantedLeaf(trees, report))
        SendPrune(lsp, report.SubGroup(), report.leaf);
}

void TunnelManager::FollowRepair(const TunnelReport &report)
{
    const Lsp &lsp = report.lsp;
    // The new LSP of a move is up, so the old one, with the ID before it, can go. Erasing succeeds
    // once, so later Resv reports delete nothing.
    if (report.kind == TunnelReport::Resv && IsUp(lsp) && replacing.erase(lsp) != 0)
        Delete(WithId(lsp, lsp.id - 1));
    // A Resv may tell of the repair again and again. Once the next ID is wanted, the move is under
    // way and is not started a second time.
    if (movesRepaired && TellsOfRepair(report) && wanted.contains(lsp) && !wanted.contains(WithId(lsp, lsp.id + 1)))
        Move(lsp);
}

void TunnelManager::TakeReport(const Tlv &tlv)
{
    TunnelReport report{static_cast<TunnelReport::Kind>(tlv.type), LspIn(tlv)};
    // The TLV is a view into the message, while a report may be kept for longer, so its bytes are
    // copied.
    report.bytes.assign(tlv.value.begin(), tlv.value.end());
    report.leaf = tlv.U32(24);
    // After the key of 28 bytes come the error node at 28, the code at 33 and the value at 34.
    if (TellsOfError(report.kind)) {
        report.errorNode = tlv.U32(28);
        report.code = tlv.U8(33);
        report.value = tlv.U16(34);
        errors[report.lsp] = ErrorText(report);
    }
    if (report.kind == TunnelReport::PathErr || report.kind == TunnelReport::ResvTear) {
        report.downAt = tlv.U32(36);
        report.downReason = tlv.U32(44);
    }
    failureCount += IsFailure(report);
    // Remembers which instance confirmed the LSP and leaf. The entry goes with a PathTear, or in
    // EndBatch if that instance does not restate it.
    if (report.kind == TunnelReport::Confirm)
        ending[{report.lsp, report.leaf}] = Partner();
    if (report.kind == TunnelReport::PathTear)
        ending.erase({report.lsp, report.leaf});
    if (report.kind == TunnelReport::Path && answersGmplsPaths)
        AnswerGmplsPath(report);
    if (report.lsp.isTree)
        CheckLeaf(report);
    if (const bool isUp = report.kind == TunnelReport::Resv; isUp || IsFailure(report)) {
        // Either result is an answer, so EndBatch need not fail the LSP as unreported.
        smoothing[Partner()].unconfirmed.erase({report.lsp, report.leaf});
        if (onFailure == OnFailure::Retry)
            DeleteUnwanted(report);
        if (!report.lsp.isTree)
            SettleLsp(report, isUp);
        else if (IsWantedLeaf(trees, report))
            SettleLeaf(report, isUp);
    }
    FollowRepair(report);
    if (onReport)
        onReport(report);
    // Moving empties the report, so this comes after the last use.
    if (home.note)
        reports.push_back(std::move(report));
}

bool TunnelManager::IsUp(const Lsp &lsp) const
{
    // A tree is up when all its leaves are, and one without leaves is not.
    if (const auto tree = trees.find(lsp); tree != trees.end())
        return tree->second.upCount != 0 && tree->second.upCount == tree->second.leaves.size();
    const auto entry = wanted.find(lsp);
    return entry != wanted.end() && entry->second.isUp;
}

std::vector<Lsp> TunnelManager::WantedLsps() const
{
    std::vector<Lsp> lsps;
    for (const auto &[lsp, entry] : wanted)
        lsps.push_back(lsp);
    for (const auto &[lsp, tree] : trees)
        lsps.push_back(lsp);
    return lsps;
}

std::string TunnelManager::LastError(const Lsp &lsp) const
{
    const auto error = errors.find(lsp);
    return error == errors.end() ? "" : error->second;
}

std::vector<Tlv> TunnelManager::LastRecordedHops(const Lsp &lsp) const
{
    // Searches from the newest report back. Reports are kept only while home.note holds, so
    // without it there are no hops to find.
    const auto last = std::find_if(reports.rbegin(), reports.rend(), [&](const TunnelReport &report) {
        return report.kind == TunnelReport::Resv && report.lsp == lsp;
    });
    return last == reports.rend() ? std::vector<Tlv>{} : HopsOf(last->RecordedRoute());
}

std::vector<uint32_t> TunnelManager::RecordedRoute(const Lsp &lsp) const
{
    std::vector<uint32_t> addresses;
    for (const Tlv &hop : LastRecordedHops(lsp))
        addresses.push_back(hop.U32(kHopAddress));
    return addresses;
}

std::string TunnelManager::RecordedProtection(const Lsp &lsp) const
{
    std::string text;
    // The mask leaves four bits, so the flags are a valid index into the sixteen digits: 3 is
    // written as "0x03". Hops without protection are left out.
    for (const Tlv &hop : LastRecordedHops(lsp))
        if (const uint32_t flags = hop.U32(kHopFlags) & kProtectionFlags; flags != 0)
            text += (text.empty() ? "" : ", ") + AddressText(hop.U32(kHopAddress)) + " 0x0" + "0123456789ABCDEF"[flags];
    return text;
}

// Smoothing: each side tells the other all that it holds

void TunnelManager::Registered()
{
    // Starts afresh, with request numbers from 1. Both directions count as open from now on, so
    // IsSmoothing stays true until both batches have ended, even before the peer begins its own.
    smoothing[Partner()] = {.isTelling = true, .isBeingTold = true};
    bypasses.BeginBatch(); // a bind request may come before it
    Ask(kSmooth);
}

void TunnelManager::SendBatch()
{
    uint32_t number = 0;
    Fields creates;
    const auto add = [&](ByteView tlv) {
        // The size is checked after adding, so a TLV is not split and a message may exceed the
        // limit by its last one. The exchange leaves the buffer empty for the next message.
        if (creates.Add(tlv).bytes.size() >= kBatchBytes)
            Send(Message(kBatch, ++number, std::exchange(creates, {})));
    };
    const auto tell = [&](ByteView request) { add(Fields().Tlv(kTlvBatchCreate, request)); };
    for (const Fields &announcement : bypasses.Restate())
        add(announcement);
    for (auto &[lsp, entry] : wanted) {
        if (InstanceOf(lsp) != Partner())
            continue;
        tell(entry.request);
        // The batch asks for the LSP anew, so its reports count again and a pending retry finds
        // nothing to do.
        entry.isWithdrawn = false;
    }
    for (auto &[lsp, tree] : trees) {
        // All trees belong to the first instance, so if one is not this partner's, none is.
        if (InstanceOf(lsp) != Partner())
            break;
        for (const auto &[subGroup, leaves] : tree.subGroups)
            tell(SubGroupRequest(tree, subGroup));
        for (auto &[address, leaf] : tree.leaves)
            leaf.isWithdrawn = false;
    }
    if (!creates.bytes.empty())
        Send(Message(kBatch, ++number, creates));
    // Tells how many batch messages were sent, 0 if there was nothing to restate. This side is
    // done once the answer comes.
    Ask(kBatchEnd, Fields().Tlv(kTlvBatchEnd, Fields().U32(number)),
        [this](const Bytes &) { smoothing[Partner()].isTelling = false; });
}

void TunnelManager::BeginBatch()
{
    Smoothing &now = smoothing[Partner()];
    now.isBeingTold = true;
    now.restated = 0;
    now.restatedEnds.clear();
    bypasses.BeginBatch();
    // What is up here must be confirmed by the batch, or EndBatch fails it. This is done for Retry
    // alone, as only then does TakeRestated pass the entries to TakeReport, which strikes them
    // off.
    now.unconfirmed.clear();
    if (onFailure != OnFailure::Retry)
        return;
    for (const auto &[lsp, entry] : wanted)
        if (entry.isUp && InstanceOf(lsp) == Partner())
            now.unconfirmed.insert({lsp, lsp.destination});
    for (const auto &[lsp, tree] : trees)
        for (const auto &[address, leaf] : tree.leaves)
            if (leaf.isUp && InstanceOf(lsp) == Partner())
                now.unconfirmed.insert({lsp, address});
}

void TunnelManager::TakeRestated(const Tlv &tlv)
{
    smoothing[Partner()].restated += tlv.type == kTlvBatchEgress || tlv.type == kTlvBatchIngress;
    if (tlv.type == kTlvBatchEgress)
        smoothing[Partner()].restatedEnds.insert(LspIn(tlv));
    // An LSP that the peer restates at its ingress counts as a Resv, and so it settles the LSP
    // like a fresh report. In the other modes it serves just to find those that are not wanted.
    if (tlv.type == kTlvBatchIngress && onFailure == OnFailure::Retry)
        TakeReport({TunnelReport::Resv, tlv.value});
    else if (tlv.type == kTlvBatchIngress && !LspIn(tlv).isTree)
        DeleteUnwanted({.lsp = LspIn(tlv)}); // the first request was lost
    if (tlv.type == kTlvFrrState)
        bypasses.MarkInUse(tlv.U32(0));
    bypasses.TakeRestated(tlv);
}

void TunnelManager::EndBatch()
{
    Smoothing &now = smoothing[Partner()];
    now.isBeingTold = false;
    // What this instance confirmed earlier but has not restated now is gone. Entries of other
    // instances stay, as this batch says nothing about them.
    std::erase_if(ending, [&](const auto &each) {
        return each.second == Partner() && !now.restatedEnds.contains(each.first.first);
    });
    bypasses.EndBatch();
    // The set is taken out before the loop, so it is already empty while the failures are handled.
    for (const auto &[lsp, leaf] : std::exchange(now.unconfirmed, {}))
        FailUnreported(lsp, leaf);
}

size_t TunnelManager::Restated() const
{
    size_t sum = 0;
    for (const auto &[instance, last] : smoothing)
        sum += last.restated;
    return sum;
}

bool TunnelManager::IsSmoothing() const
{
    return std::ranges::any_of(smoothing,
                               [](const auto &each) { return each.second.isTelling || each.second.isBeingTold; });
}

// Root causes

std::string RootCause::Text() const
{
    char head[32];
    // The longest text written into the buffer, " capture " with eight digits, takes 18 bytes with
    // its end.
    snprintf(head, sizeof(head), "%08x %s", kind, isFlap ? "flap" : "set-up");
    std::string text = std::string(head) + " tunnel " + std::to_string(lsp.tunnel) + " at " + AddressText(router) +
                       ": " + AddressText(address);
    if (extra != 0)
        text += " extra " + AddressText(extra);
    for (const uint32_t hop : hops)
        text += (hop == hops.front() ? " hops " : ",") + AddressText(hop);
    if (capture) {
        snprintf(head, sizeof(head), " capture %08x", capture->result);
        text += head;
    }
    return text;
}

std::string TunnelManager::TakeCauses()
{
    std::string text;
    // The list is emptied as it is read, so a cause is told once.
    for (const RootCause &cause : std::exchange(causes, {}))
        text += cause.Text() + "\n";
    return text;
}

void TunnelManager::TakeCause(const Tlv &tlv)
{
    constexpr size_t kKey = 12;
    constexpr size_t kFixed = 64;
    constexpr uint16_t kTlvHops = 6;
    constexpr uint16_t kTlvCapture = 75;
    constexpr uint16_t kTlvState = 76;
    // The kind stands at 4 and again at 48. If the two differ, or the 64 fixed bytes are not all
    // there, the fields cannot be relied on, so the cause is reported and dropped.
    if (tlv.value.size() < kFixed || tlv.U32(48) != tlv.U32(4)) {
        home.report("a root cause of " + std::to_string(tlv.value.size()) + " bytes");
        return;
    }
    const auto time = tlv.value.subspan(52, 12);
    // The LSP key takes bytes 12 to 39, the router follows at 40, the address at 44 and the time
    // at 52, up to the end of the fixed part. Inner TLVs start at 64.
    RootCause cause{.kind = tlv.U32(4),
                    .router = tlv.U32(40),
                    .address = tlv.U32(44),
                    .extra = tlv.U32(8),
                    .isFlap = tlv.U8(2) != 0,
                    .adapterType = tlv.U8(0),
                    .modifyType = tlv.U8(1),
                    .lsp = LspIn({0, tlv.value.subspan(kKey, 28)}),
                    .time = {time.begin(), time.end()}};
    if (const std::optional<Tlv> capture = tlv.Find(kTlvCapture, kFixed)) {
        const auto times = capture->value.subspan(24);
        cause.capture = {capture->U32(0),
                         capture->U32(4),
                         capture->U32(8),
                         capture->U32(12),
                         capture->U32(16),
                         capture->U32(20),
                         {times.begin(), times.end()}};
    }
    if (const std::optional<Tlv> state = tlv.Find(kTlvState, kFixed))
        cause.state = {state->U32(0), state->U8(4), state->U8(5)};
    if (const std::optional<Tlv> hops = tlv.Find(kTlvHops, kFixed))
        for (const Tlv &hop : HopsOf(*hops))
            cause.hops.push_back(hop.U32(8));
    causes.push_back(cause);
    if (onCause)
        onCause(cause);
}

void TunnelManager::Serve(const Bytes &request)
{
    switch (TypeOf(request)) {
    case kReport:
        for (const Tlv &tlv : TlvsOf(request))
            TakeReport(tlv);
        break;
    case kDiagnosis:
        for (const Tlv &tlv : TlvsOf(request))
            TakeCause(tlv);
        break;
    case kBind:
        // The answer carries what Bind returns, under the number of the request.
        Send(Accept(request, bypasses.Bind(TlvsOf(request), NumberOf(request))));
        break;
    case kUnbind:
        for (const Tlv &tlv : TlvsOf(request))
            bypasses.Unbind(tlv.U32(0));
        break;
    case kFrrState:
        for (const Tlv &tlv : TlvsOf(request))
            bypasses.MarkInUse(tlv.U32(0));
        break;
    case kSmooth:
    case kVerify:
        // Set before anything is sent, so IsSmoothing holds until the peer has answered the end of
        // the batch. The request is accepted first, and the batch itself waits for the answer to
        // its beginning.
        smoothing[Partner()].isTelling = true;
        Send(Accept(request, Fields().Tlv(kTlvSmoothAnswer, Fields().U32(0))));
        Ask(kBatchBegin, {}, [this](const Bytes &) { SendBatch(); });
        break;
    case kBatchBegin:
        // The old state is cleared before the answer invites the peer to send its batch.
        BeginBatch();
        Send(Accept(request, Fields().Tlv(kTlvBeginAnswer, Fields().U32(0))));
        break;
    case kBatch:
        for (const Tlv &tlv : TlvsOf(request))
            TakeRestated(tlv);
        break;
    case kBatchEnd:
        // LSPs that were not restated fail here, so their deletions or retries are set going
        // before the answer is sent.
        EndBatch();
        Send(Accept(request, Fields().Tlv(kTlvEndAnswer, Fields().Zeros(8))));
        break;
    default:
        break;
    }
}
