#include "tests/random/watch.h"

#include <algorithm>
#include <utility>

#include "lab/trace.h"
#include "tests/random/peers.h"

using namespace std::chrono_literals;

static constexpr Loop::Time kBlink = 300ms; // in which thousands of LSPs are switched
static constexpr Loop::Time kBfd = 1s;      // until it has noticed a loss
static constexpr Loop::Time kSettling = 1s; // after which it shows what an event has ended

void Watch::Listen()
{
    for (const auto &router : lab.Routers()) {
        router->lsc.onServed = [this, told = std::move(router->lsc.onServed)] {
            if (told)
                told();
            Change();
        };
        router->tem.onReport = [this, told = std::move(router->tem.onReport)](const TunnelReport &report) {
            if (told)
                told(report);
            Change();
        };
    }
    lab.world.network.OnChange([this] { Change(); });
}

// What changes within a millisecond is looked at once.
void Watch::Change()
{
    if (flows.empty() || std::exchange(isDue, true))
        return;
    lab.world.loop.After(1ms, [this] {
        isDue = false;
        Look();
    });
}

void Watch::Begin(const std::set<Lsp> &lsps, Loop::Time mayTake, bool hasKeys)
{
    returnLimit = mayTake;
    mayLoseHellos = hasKeys;
    for (const Lsp &lsp : lsps) {
        const TunnelManager &ingress = IngressOf(lab, lsp).tem;
        if (!lsp.isTree)
            flows.push_back({&ingress, lsp});
        else
            for (const uint32_t leaf : ingress.LeavesOf(lsp))
                flows.push_back({&ingress, lsp, lab.world.network.Owner(leaf)->node->name});
    }
    Look();
    std::erase_if(flows, [](const Flow &flow) { return flow.isLost; }); // leaves that an event before has taken
}

void Watch::Look()
{
    for (Flow &flow : flows)
        Follow(flow);
}

// How many copies of the packet get through to the egress, or to this leaf of a tree, where a branch ends or as a bud.
static size_t Copies(const std::string &way, const std::string &leaf)
{
    if (leaf.empty())
        return way.find('|') == std::string::npos;
    const std::string hop = "> " + leaf + " ";
    size_t copies = 0;
    for (size_t at = way.find(hop); at != std::string::npos; at = way.find(hop, at + 1)) {
        const size_t end = way.find_first_not_of("0123456789/", at + hop.size());
        copies += end == std::string::npos || way[end] == ')' || way[end] == '*';
    }
    return copies;
}

static std::string To(const std::string &leaf)
{
    return leaf.empty() ? "" : " to " + leaf;
}

void Watch::Follow(Flow &flow)
{
    Lsp next = flow.lsp;
    next.id++;
    if (flow.ingress->IsUp(next)) // make before break
        flow.lsp = next;
    const bool isUp = flow.leaf.empty() ? flow.ingress->IsUp(flow.lsp) : flow.ingress->IsUp(flow.lsp, flow.leaf);
    std::string way = isUp ? lab.Trace(flow.lsp) : "| no LSP";
    if (way == flow.way)
        return;
    const bool isLost = Copies(way, flow.leaf) == 0;
    story.Tell("traffic of tunnel " + std::to_string(flow.lsp.tunnel) + To(flow.leaf) + ": " + way);
    if (!isLost && flow.isLost)
        Judge(flow);
    flow.isRepaired = IsRepaired(lab, flow.lsp) || (isLost && flow.isRepaired);
    flow.way = std::move(way);
    if (std::exchange(flow.isLost, isLost) != isLost)
        flow.since = lab.world.loop.Now();
}

void Watch::Judge(Flow &flow)
{
    const Loop::Time now = lab.world.loop.Now();
    const auto isLate = [&](Loop::Time from, Loop::Time limit, const char *why) {
        const Loop::Time lost = now - std::max(flow.since, from);
        if (lost > limit)
            faults += flow.lsp.Text() + To(flow.leaf) + " has carried nothing for " + std::to_string(lost / 1ms) +
                      " ms " + why + ": " + flow.way + "\n";
    };
    if (flow.isSpared)
        isLate(noticed, kBlink, "although the event had spared it");
    else if (flow.hasReturned)
        isLate(flow.since, kBlink, "after it had returned");
    else if (isOver && !wasSilent && !flow.isRepaired) // a merge point waits for its PLR for a lifetime
        isLate(lastTime, returnLimit, "after the event was over");
    // After a silence, one end may take the other for lost only now. Where one never notices a silent link, its
    // refreshes bring LSPs back there until it has timed them out.
    flow.hasReturned = !wasSilent && now - std::max(lastTime, noticed) > kSettling &&
                       TraceWithout(lab, flow.lsp, unnoticed) == TraceLsp(lab, flow.lsp);
}

// Returns after how long the loss of a silent link is noticed at both ends, if it ever is. A router that has just
// answered a Hello counts from the next period on, and takes the fourth miss for a loss. Where the link fails in one
// direction, the other end then counts the Hellos that it answers in vain. The periods of a new master are long.
static std::optional<Loop::Time> NoticeTime(Lab &lab, const Link &link)
{
    constexpr int kPeriods = 5;
    bool hasBfd = true, hasHello = true;
    Loop::Time longest{};
    for (const Interface *end : link.Ends()) {
        const LabRouter &router = lab[end->node->name];
        const std::optional<Loop::Time> period = HelloPeriod(router, *end);
        hasBfd = hasBfd && HasBfd(router, *end);
        hasHello = hasHello && period;
        longest = std::max(longest, period.value_or(0s));
    }
    if (hasBfd)
        return kBfd;
    const bool isOneWay = !std::ranges::all_of(link.Ends(), [&](const auto *end) { return link.IsSilentFrom(*end); });
    return hasHello ? std::optional((isOneWay ? 2 : 1) * kPeriods * longest) : std::nullopt;
}

// One end may take the other for lost, which has not noticed anything.
static bool HasFailedForBfd(Lab &lab, const Link &link)
{
    return std::ranges::any_of(link.Ends(), [&](const Interface *end) {
        return lab[end->node->name].bfd.HasFailed(link.Receiver(*end, 0)->addresses.front().ip);
    });
}

void Watch::Note(const std::set<const Link *> &hit, bool isEnd)
{
    for (Flow &flow : flows) // by the event before
        if (flow.isLost)
            Judge(flow);
    const Loop::Time now = lab.world.loop.Now();
    std::set<const Link *> ended = hit, lost;
    noticed = now;
    ended.merge(std::exchange(unnoticed, {})); // an LSP may yet time out by the refreshes that were lost there
    if (!hit.empty()) // one end knows nothing of it, and what it has to send again comes with its next refresh
        returnLimit = std::max<Loop::Time>(returnLimit, 45s);
    wasSilent = isEnd && isSilent; // so that messages were lost, which come again with the next refresh
    isSilent = false;
    bool isOneSided = !hit.empty();
    for (const auto &link : lab.world.network.Links()) {
        const bool hasFailed = !link->IsSilent() && HasFailedForBfd(lab, *link);
        isOneSided = isOneSided || hasFailed;
        const std::optional<Loop::Time> notice = link->IsSilent() ? NoticeTime(lab, *link) : hasFailed ? kBfd : 0s;
        isSilent = isSilent || link->IsSilent();
        if (!notice)
            unnoticed.insert(link.get());
        else if (!link->IsUp() || link->IsSilent() || hasFailed)
            lost.insert(link.get());
        noticed = std::max(noticed, now + notice.value_or(0s));
    }
    ended.insert(unnoticed.begin(), unnoticed.end());
    for (Flow &flow : flows) {
        // With the links return their routes, and Hellos of a PLR and its merge point may meet a link with a key. Nor
        // does a repair last when one end alone gives up a link of it.
        const bool mayEnd = flow.isRepaired && (isOneSided || (isEnd && mayLoseHellos));
        // Where the routes of a tree's leaves meet again, a packet comes twice. Only one of the two is the leaf's own.
        // If one was lost a moment ago, the ingress may have yet to hear that the leaf has ended.
        const size_t copies = Copies(flow.way, flow.leaf);
        const bool isEnding = copies < std::exchange(flow.copies, copies) && now - lastTime < kSettling;
        const auto isWhole = [&](const std::string &way) { return Copies(way, flow.leaf) == copies; };
        flow.isSpared = !flow.isLost && !mayEnd && !isEnding && isWhole(TraceRepaired(lab, flow.lsp, lost)) &&
                        (ended.empty() || isWhole(TraceWithout(lab, flow.lsp, ended)));
        flow.hasReturned = false;
    }
    for (const auto &link : lab.world.network.Links()) // one end may notice it just when the event is over
        if (link->IsSilent())
            unnoticed.insert(link.get());
    isOver = isEnd;
    lastTime = now;
    Look();
}

std::string Watch::End()
{
    Look();
    for (Flow &flow : flows)
        if (flow.isLost)
            Judge(flow);
    flows.clear();
    return std::exchange(faults, "");
}
