/*
 * Plays the neighbours of one router: their timers and answers all run inside the lab's loop, so
 * they make progress only while a method runs the lab. Signalling goes out in paced bursts, and
 * what the router sends back is parsed and noted per LSP in 'known', which the refresh timer, the
 * answers and the final counts share. The constructor links the neighbours and configures the
 * router before it starts the lab, and only then starts the refresh timer, which renews itself
 * until the destructor cancels it. Whether an LSP is up is judged from these notes together with
 * the router's label controller.
 */
#include "bench/scale/transit.h"

#include <algorithm>
#include <cstdio>
#include <numeric>
#include <random>

#include <unistd.h>

#include "bench/scale/modes.h"
#include "include/rsvp_object.h"
#include "lab/configure.h"

using namespace std::chrono_literals;

static constexpr uint32_t kLifetimeSeconds = 157; // (3 + 0.5) * 1.5 refresh periods (RFC 2205 3.7)
static constexpr uint32_t kHelloSeconds = 3;
static constexpr uint32_t kTicksPerPeriod = 150; // the neighbours spread their refreshes

void ShowProgress(const char *what, size_t done, size_t all)
{
    // Asked once for the whole run; if the error output goes to a file or a pipe, no progress line
    // or escape code gets into it.
    static const bool isTerminal = isatty(STDERR_FILENO) != 0;
    if (isTerminal && what)
        std::fprintf(stderr, "\r\033[K%s: %zu of %zu", what, done, all);
    else if (isTerminal)
        std::fprintf(stderr, "\r\033[K");
}

// The network

static std::vector<uint32_t> Shuffled(uint32_t count)
{
    std::vector<uint32_t> numbers(count);
    std::iota(numbers.begin(), numbers.end(), 0);
    // The fixed seed gives the same order in each run with the same count, which runs that are
    // compared dispatch for dispatch need.
    std::shuffle(numbers.begin(), numbers.end(), std::mt19937(1));
    return numbers;
}

// The neighbours take all their memory here, before anything is weighed.
Transit::Transit(uint32_t lspCount, const TransitSetup &wanted)
    : lab("R", {.hasStandby = wanted.hasStandby || hasStandby,
                .isAtWork = false,
                .isConfigured = false,
                .isRecorded = false}),
      router(lab["R"]), shuffled(Shuffled(lspCount)), setup(wanted), known(lspCount), numberById(size_t{4} * lspCount)
{
    lab.world.log.mostRecords = 1; // each is still formatted
    for (uint32_t neighbour = 0; neighbour < kNeighbours; neighbour++)
        AddNeighbour(neighbour);
    StoreConfiguration(router);
    Configure(router, GlobalConfig{.hello = setup.hello,
                                   .helloSeconds = kHelloSeconds,
                                   .srefresh = setup.srefresh,
                                   .refreshSeconds = kRefreshSeconds});
    if (setup.hello)
        ConfigureLinks(router, InterfaceConfig{.hello = true});
    // The lab was created idle and unconfigured, so that the router starts with its sixteen links
    // and its configuration already there.
    lab.Start();
    lab.RunFor(100s); // the full refreshes that the first MTU report forces
    RefreshShare(0);
}

// The lab runs a little longer than the neighbours live.
Transit::~Transit()
{
    // The lab is declared before 'known' and the other notes and so is destroyed after them. A
    // timer or a packet that still came then would reach into freed memory through the captured
    // 'this'.
    lab.world.loop.Cancel(nextShare);
    for (const Link *link : links)
        link->Ends().back()->node->receive = nullptr;
}

void Transit::AddNeighbour(uint32_t neighbour)
{
    Topology &network = lab.world.network;
    Node &node = network.AddNode("N" + std::to_string(neighbour), NeighbourId(neighbour));
    node.receive = [this, neighbour](Interface &, const PacketPtr &packet) { Receive(neighbour, packet->bytes); };
    Interface &near = network.AddInterface(router.sim.node, {RouterAddress(neighbour), 30});
    Interface &far = network.AddInterface(node, {NeighbourAddress(neighbour), 30});
    // The router's end goes first and the neighbour's last; Send, Deliver and the destructor tell
    // them apart by front() and back().
    links[neighbour] = &network.AddLink({&near, &far});
    router.sim.config.Places().AddInterface(near.index, router.first.Pid());
}

// In whole seconds. The constructor runs the lab for 100 s before any LSP is signalled, so a noted
// time does not collide with the 0 that means "none".
uint32_t Transit::Now() const
{
    return static_cast<uint32_t>(lab.world.loop.Now() / 1s);
}

void Transit::RunFor(std::chrono::seconds duration)
{
    const auto seconds = static_cast<size_t>(duration.count());
    for (size_t second = 0; second < seconds; second++) {
        ShowProgress("seconds", second, seconds);
        lab.RunFor(1s);
    }
}

void Transit::LosePackets(double share)
{
    for (Link *link : links)
        link->Loss(share);
}

// Sending

void Transit::Send(uint32_t neighbour, Bytes packet)
{
    // From the neighbour's end to the router's, so the packet is subject to the loss that
    // LosePackets sets.
    Link &link = *links[neighbour];
    link.Send(*link.Ends().back(), *link.Ends().front(), std::make_shared<Packet>(Packet{std::move(packet)}));
}

void Transit::Deliver(const std::vector<Arrival> &arrivals)
{
    // All packets are handed in before RunReady lets the loop work on them, so the router gets
    // them as one batch.
    for (const Arrival &arrival : arrivals)
        router.sim.node.receive(*links[arrival.neighbour]->Ends().front(),
                                std::make_shared<Packet>(Packet{arrival.packet}));
    lab.world.RunReady();
}

// In bursts, 20,000 a second at most: the next one waits until the router has passed on the last LSP of this one.
void Transit::SendPaced(Numbers numbers, const char *what, const std::function<HandMessage(uint32_t)> &form)
{
    constexpr size_t kBurst = 200;
    // 450 numbers make bursts of 200, 200 and 50; an empty list sends nothing.
    for (size_t at = 0; at < numbers.size(); at += kBurst) {
        ShowProgress(what, at, numbers.size());
        const Numbers burst = numbers.subspan(at, std::min(kBurst, numbers.size() - at));
        for (uint32_t number : burst)
            Send(UpstreamOf(number), form(number).Packet());
        lab.RunFor(10ms);
        // Serves both directions: after a set-up it waits for the Path to arrive downstream, after
        // a tear-down for the PathTear to clear it. 'form' must therefore have set isWanted
        // already. The wait ends after a second at the latest and its outcome is ignored, so a
        // lost packet only slows the pace.
        lab.RunUntil([&last = known[burst.back()]] { return last.isWanted == (last.path.heardAt != 0); }, 1s);
    }
    lab.RunFor(100ms);
}

// Only the Path is sent here. When the router passes it on, TakeState answers with the Resv for
// the downstream neighbour, and the router's own Resv then brings the label upstream.
void Transit::SetUp(Numbers numbers)
{
    SendPaced(numbers, "setting up", [this](uint32_t number) {
        // Replaces the whole entry, so a number that was used before starts without its old
        // states, label and isLost.
        known[number] = {.wantedAt = Now(), .isWanted = true};
        return PathOf(number, Acknowledge::kPlease);
    });
}

void Transit::TearDown(Numbers numbers)
{
    SendPaced(numbers, "tearing down", [this](uint32_t number) {
        // Cleared before the PathTear leaves, so that TakeFailure does not count the router's tear
        // as an error. The tear travels downstream only, hence the Resv of the upstream side is
        // forgotten here by hand.
        known[number].isWanted = false;
        known[number].resv = {};
        return PathTearOf(number);
    });
}

std::vector<Transit::Arrival> Transit::Srefreshes(Numbers numbers) const
{
    constexpr size_t kIdsPerMessage = 65; // as many as the router sends in one
    std::vector<Arrival> messages;
    std::array<std::vector<uint32_t>, kNeighbours> lists;
    const auto close = [&](uint32_t neighbour) {
        // A list that was closed just when it became full is empty at the end and yields no second
        // message: 130 LSPs of one neighbour make two messages of 65.
        if (!lists[neighbour].empty())
            messages.push_back({neighbour, SrefreshOf(neighbour, lists[neighbour]).Packet()});
        lists[neighbour].clear();
    };
    const auto list = [&](uint32_t neighbour, uint32_t number) {
        lists[neighbour].push_back(number);
        if (lists[neighbour].size() == kIdsPerMessage)
            close(neighbour);
    };
    for (uint32_t number : numbers) {
        // Until the Resv has come back upstream the LSP is not complete, and neither side
        // refreshes it.
        if (!known[number].isWanted || known[number].resv.heardAt == 0)
            continue;
        // The upstream neighbour refreshes its Path and the downstream one its Resv, both under
        // the LSP's number as message identifier.
        list(UpstreamOf(number), number);
        list(DownstreamOf(number), number);
    }
    for (uint32_t neighbour = 0; neighbour < kNeighbours; neighbour++)
        close(neighbour);
    return messages;
}

std::vector<Transit::Arrival> Transit::Refreshes(Numbers numbers) const
{
    if (setup.srefresh)
        return Srefreshes(numbers);
    std::vector<Arrival> messages;
    for (uint32_t number : numbers) {
        if (!known[number].isWanted || known[number].resv.heardAt == 0)
            continue;
        messages.push_back({UpstreamOf(number), PathOf(number, Acknowledge::kNo).Packet()});
        messages.push_back({DownstreamOf(number), ResvOf(number).Packet()});
    }
    return messages;
}

// A share is large enough to fill the pipes, however few LSPs there are.
void Transit::RefreshShare(uint32_t tick)
{
    constexpr size_t kLeastShare = 8000;
    // The added 1 rounds up, so that 150 shares cover every LSP. For 300,000 LSPs a share is 2001
    // with full refreshes; with summary refresh it is raised to 8000, ticks 0 to 37 cover all, and
    // the remaining ticks find 'rest' empty.
    const size_t share = std::max(shuffled.size() / kTicksPerPeriod + 1, setup.srefresh ? kLeastShare : 1);
    const Numbers rest = Numbers(shuffled).subspan(std::min(tick * share, shuffled.size()));
    for (Arrival &message : Refreshes(rest.first(std::min(share, rest.size()))))
        Send(message.neighbour, std::move(message.packet));
    nextShare = lab.world.loop.After(Loop::Time(1s) * kRefreshSeconds / kTicksPerPeriod,
                                     [this, tick] { RefreshShare((tick + 1) % kTicksPerPeriod); });
}

// Receiving

struct Transit::Received {
    // The views point into 'packet', which has to outlive this object.
    explicit Received(const Bytes &packet)
    {
        constexpr uint8_t kNack = 2;
        // The low half of the first byte is the IPv4 header length in words of four bytes: 0x45
        // gives 20. The RSVP header follows, with the message type in its second byte.
        size_t at = packet[0] % 16 * size_t{4};
        type = packet[at + 1];
        for (at += RSVP_COMMON_HEAD; at < packet.size(); at += LoadBe16(&packet[at])) {
            const ByteView body = ByteView(packet).subspan(at, LoadBe16(&packet[at])).subspan(4);
            // clang-format off
            switch (packet[at + 2]) {
            case RSVP_CLASS_SESSION:         number = NumberOf(body); break;
            case RSVP_CLASS_LABEL:           label = LoadBe32(body.data()); break;
            case RSVP_CLASS_MESSAGE_ID:      messageId = body; break;
            case RSVP_CLASS_MESSAGE_ID_LIST: idList = body; break;
            case RSVP_CLASS_HELLO:           hello = body; break;
            case RSVP_CLASS_MESSAGE_ID_ACK:  if (packet[at + 3] == kNack) nacks.push_back(IdIn(body)); break;
            default:                         break;
            }
            // clang-format on
        }
    }
    // The first word of a message identifier object holds flags and epoch; the identifier is the
    // second (RFC 2961).
    static uint32_t IdIn(ByteView body) { return Tlv{0, body}.U32(4); }

    uint8_t type;
    uint32_t number = 0;
    uint32_t label = 0;
    ByteView messageId;
    ByteView idList;
    ByteView hello;
    std::vector<uint32_t> nacks;
};

void Transit::Receive(uint32_t neighbour, const Bytes &packet)
{
    const Received message(packet);
    if (!message.messageId.empty())
        Send(neighbour, AckOf(neighbour, message.messageId).Packet());
    // A refused identifier is an LSP number, since the neighbours use these as identifiers. The
    // first master should know every wanted LSP, so its refusal marks a loss; a new master may
    // lack some, and gets the Path or the Resv again in full, depending on the side that was
    // refused.
    for (uint32_t number : message.nacks) {
        if (newMasterAt == 0)
            known.at(number).isLost |= known[number].isWanted;
        else
            Send(neighbour,
                 (neighbour == UpstreamOf(number) ? PathOf(number, Acknowledge::kPlease) : ResvOf(number)).Packet());
    }
    if (message.type == RSVP_MSG_PATH || message.type == RSVP_MSG_RESV)
        TakeState(neighbour, message);
    else if (message.type == RSVP_MSG_SREFRESH)
        TakeSrefresh(neighbour, message.idList);
    else if (message.type == RSVP_MSG_HELLO)
        TakeHello(neighbour, message.hello);
    else if (message.type != RSVP_MSG_ACK)
        TakeFailure(message);
}

bool Transit::IsAlive(const State &state) const
{
    // A state heard at second 100 is alive up to second 257 and no longer at 258.
    return state.heardAt != 0 && Now() - state.heardAt <= kLifetimeSeconds;
}

void Transit::Refresh(Known &lsp, State &state)
{
    // Has to come before the new time is stored: a state that had expired in between marks the LSP
    // as lost for good, even though the router sends it again. The first arrival has no earlier
    // time and is not judged.
    lsp.isLost |= state.heardAt != 0 && !IsAlive(state);
    state.heardAt = Now();
}

void Transit::TakeState(uint32_t neighbour, const Received &message)
{
    Known &lsp = known.at(message.number);
    const bool isPath = message.type == RSVP_MSG_PATH;
    // A Resv that crosses the PathTear would bring back the state that TearDown has just cleared.
    if (!isPath && !lsp.isWanted)
        return;
    State &state = isPath ? lsp.path : lsp.resv;
    if (!isPath)
        lsp.label = message.label;
    else if (state.heardAt == 0)
        Send(neighbour, ResvOf(message.number).Packet());
    constexpr uint32_t kNewSeconds = 20; // a router may repeat what is new
    repeats += state.heardAt != 0 && Now() - lsp.wantedAt > kNewSeconds;
    Refresh(lsp, state);
    state.id = Received::IdIn(message.messageId);
    // Doubling keeps resizes rare as the identifiers count up. TakeSrefresh finds the LSP through
    // this table alone.
    if (state.id >= numberById.size())
        numberById.resize(size_t{2} * state.id);
    numberById[state.id] = message.number;
}

// An error or a tear.
void Transit::TakeFailure(const Received &message)
{
    Known &lsp = known.at(message.number);
    errors += lsp.isWanted;
    lsp.isLost |= lsp.isWanted;
    if (message.type == RSVP_MSG_PATHTEAR)
        lsp.path = {};
}

void Transit::TakeSrefresh(uint32_t neighbour, ByteView list)
{
    // The first word holds flags and epoch, the identifiers follow.
    for (size_t at = 4; at < list.size(); at += 4) {
        const uint32_t id = LoadBe32(&list[at]);
        Known &lsp = known[numberById.at(id)];
        // The lower neighbour numbers are the upstream side, which hears Resvs; the others hear
        // Paths.
        State &state = neighbour < kNeighboursPerSide ? lsp.resv : lsp.path;
        // An identifier that a newer message has replaced does not keep the state alive. A cleared
        // state has identifier 0, which the router does not use, so a late summary cannot revive
        // it.
        if (state.id == id)
            Refresh(lsp, state);
    }
}

// A router that has missed its answers asks as if it had never heard of the neighbour.
void Transit::TakeHello(uint32_t neighbour, ByteView request)
{
    uint32_t &last = helloAt[neighbour];
    // The second word is the instance of the neighbour that the router last heard; 0 says that it
    // has heard none (RFC 3209).
    const bool isKnown = Tlv{RSVP_CLASS_HELLO, request}.U32(4) != 0;
    if (last != 0)
        lostHellos += Now() - last > kHelloSeconds + 1 || !isKnown;
    last = Now();
    Send(neighbour, HelloAckOf(neighbour, request).Packet());
}

// The outcome

uint32_t Transit::CountLostHellos() const
{
    // TakeHello notices a gap only when the next Hello arrives, so a neighbour that hears nothing
    // more is added here. The result means something only if the setup has Hellos on; otherwise
    // each neighbour with an LSP counts as silent.
    std::array<bool, kNeighbours> hasLsp{}; // there is no Hello with the others
    for (const uint32_t number : shuffled)
        hasLsp[UpstreamOf(number)] = hasLsp[DownstreamOf(number)] = true;
    uint32_t silent = 0;
    for (uint32_t neighbour = 0; neighbour < kNeighbours; neighbour++)
        silent += hasLsp[neighbour] && (helloAt[neighbour] == 0 || Now() - helloAt[neighbour] > kHelloSeconds + 1);
    return lostHellos + silent;
}

bool Transit::IsUp(uint32_t number) const
{
    const Known &lsp = known[number];
    // Looked up by the label that the upstream neighbour was given; comparing the LSP catches a
    // label that now belongs to another one.
    const auto *entry = router.lsc.Lookup(lsp.label);
    if (lsp.isLost || !IsAlive(lsp.path) || !IsAlive(lsp.resv) || !entry || entry->first.lsp != LspOf(number))
        return false;
    const std::vector<OutSegment> &outs = entry->second.outs;
    return outs.size() == 1 && outs[0].label == DownstreamLabel(number) &&
           outs[0].nextHop == NeighbourAddress(DownstreamOf(number));
}

uint32_t Transit::CountUp() const
{
    return static_cast<uint32_t>(std::ranges::count_if(shuffled, [this](uint32_t number) { return IsUp(number); }));
}

uint32_t Transit::CountUnrefreshed() const
{
    uint32_t count = 0;
    // A state that was never heard has time 0 and counts too. One heard in the very second of the
    // takeover counts as refreshed, and before ExpectNewMaster the result is 0.
    for (const Known &lsp : known)
        for (const State *state : {&lsp.path, &lsp.resv})
            count += lsp.isWanted && state->heardAt < newMasterAt;
    return count;
}

uint32_t Transit::CountRemains() const
{
    return static_cast<uint32_t>(std::ranges::count_if(shuffled, [this](uint32_t number) {
        // The Resv is not looked at, because TearDown clears it itself and it would prove nothing
        // about the router.
        return known[number].path.heardAt != 0 || router.lsc.Find(LspOf(number));
    }));
}
