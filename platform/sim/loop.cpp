#include "platform/sim/loop.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <condition_variable>
#include <cstdio>
#include <deque>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/host.h"
#include "platform/sim/host.h"
#include "platform/sim/registry.h"

using namespace std::chrono_literals;

namespace
{
constexpr uint32_t kMostTurns = 1'000'000;

Loop *active;
Component *current;

struct Ready { // a message or a call
    Component *owner;
    uint8_t *msg;
    std::function<void()> call;
};
struct Armed {
    Component *owner;
    std::function<void()> run;
};
using WakeUps = std::map<std::pair<Loop::Time, uint64_t>, Armed>; // by time, then in the order armed
struct Route {
    uint32_t sender;
    uint32_t receiver;
    uint32_t channel;
};
} // namespace

struct Loop::State {
    Registry registry;
    Loop *outer;
    bool isSimulated;
    Time now; // of the simulated clock
    std::chrono::steady_clock::time_point start;
    uint64_t random;

    std::deque<Ready> ready;
    WakeUps wakeUps;
    std::vector<WakeUps::node_type> spareWakeUps; // of those that have gone: there are millions, but few at a time
    uint64_t lastWakeUp;
    // Messages and wake-ups take turns, so that neither can keep the other waiting for ever. A turn has what was there
    // when it began.
    size_t turnReady;
    uint64_t turnWakeUp;

    uint32_t turns; // since the run began or time moved last
    std::array<Route, 8> lastRoutes;
    std::string livelock;
    std::vector<std::shared_ptr<std::function<bool(const uint8_t *)>>> taps; // one that runs may take them all away

    std::mutex injectedLock; // guards the next one
    std::vector<std::function<void()>> injected;
    std::atomic<bool> isInjected;
    std::condition_variable arrival;

    void Arm(const WakeUp &wakeUp, Armed armed);
    Armed Take(WakeUps::iterator at);
};

void Loop::State::Arm(const WakeUp &wakeUp, Armed armed)
{
    const std::pair key(wakeUp.at, wakeUp.number);
    if (spareWakeUps.empty()) {
        wakeUps.emplace(key, std::move(armed));
        return;
    }
    WakeUps::node_type node = std::move(spareWakeUps.back());
    spareWakeUps.pop_back();
    node.key() = key;
    node.mapped() = std::move(armed);
    wakeUps.insert(std::move(node));
}

Armed Loop::State::Take(WakeUps::iterator at)
{
    WakeUps::node_type node = wakeUps.extract(at);
    Armed armed = std::exchange(node.mapped(), {});
    spareWakeUps.push_back(std::move(node));
    return armed;
}

Loop::Loop(Clock clock, uint64_t seed) : state(std::make_unique<State>())
{
    state->outer = std::exchange(active, this);
    state->isSimulated = clock == Clock::Simulated;
    state->now = kFirstUptime;
    state->start = std::chrono::steady_clock::now();
    state->random = seed;
}

Loop::~Loop()
{
    active = state->outer;
}

Loop *Loop::Active()
{
    return active;
}

Component *Loop::Current()
{
    return current;
}

Component *Loop::SetCurrent(Component *component)
{
    return std::exchange(current, component);
}

bool Loop::IsSimulated() const
{
    return state->isSimulated;
}

Loop::Time Loop::Now() const
{
    if (state->isSimulated)
        return state->now;
    return kFirstUptime + std::chrono::duration_cast<Time>(std::chrono::steady_clock::now() - state->start);
}

Loop::Time Loop::SinceEpoch() const
{
    if (state->isSimulated)
        return kFirstDate + state->now - kFirstUptime;
    return std::chrono::duration_cast<Time>(std::chrono::system_clock::now().time_since_epoch());
}

// SplitMix64: any seed gives a good sequence.
uint64_t Loop::Random()
{
    uint64_t z = state->random += 0x9E3779B97F4A7C15;
    z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9;
    z = (z ^ z >> 27) * 0x94D049BB133111EB;
    return z ^ z >> 31;
}

void Loop::BeginRun()
{
    state->turns = 0;
    state->livelock.clear();
}

bool Loop::RunReady()
{
    BeginRun();
    while (RunNext())
        ;
    return state->livelock.empty();
}

bool Loop::RunFor(Time duration)
{
    RunUntil([] { return false; }, duration);
    return state->livelock.empty();
}

bool Loop::RunUntil(const std::function<bool()> &isReached, Time limit)
{
    BeginRun();
    Time end = Now() + limit;
    while (!isReached()) {
        bool hasRun = RunNext();
        if (hasRun && (state->isSimulated || Now() < end))
            continue;
        if (hasRun || !state->livelock.empty() || !AdvanceTo(end))
            return isReached();
    }
    return true;
}

const std::string &Loop::Livelock() const
{
    return state->livelock;
}

Loop::WakeUp Loop::After(Time delay, std::function<void()> run, Component *owner)
{
    WakeUp wakeUp{Now() + std::max(delay, Time{0}), ++state->lastWakeUp};
    state->Arm(wakeUp, {owner, std::move(run)});
    return wakeUp;
}

void Loop::Cancel(WakeUp &wakeUp)
{
    if (const auto armed = state->wakeUps.find({wakeUp.at, wakeUp.number}); armed != state->wakeUps.end())
        state->Take(armed);
    wakeUp = {};
}

void Loop::Call(std::function<void()> run, Component *owner)
{
    state->ready.push_back({owner, nullptr, std::move(run)});
}

void Loop::Enqueue(Component &to, uint8_t *msg)
{
    state->ready.push_back({&to, msg, nullptr});
}

void Loop::Forget(const Component &component)
{
    std::erase_if(state->ready, [&](const Ready &ready) {
        if (ready.owner == &component && ready.msg)
            Component::Drop(ready.msg);
        return ready.owner == &component;
    });
    std::erase_if(state->wakeUps, [&](const auto &armed) { return armed.second.owner == &component; });
    state->turnReady = std::min(state->turnReady, state->ready.size());
}

void Loop::Tap(std::function<bool(const uint8_t *msg)> keeps)
{
    if (keeps)
        state->taps.push_back(std::make_shared<std::function<bool(const uint8_t *)>>(std::move(keeps)));
    else
        state->taps.clear();
}

void Loop::Inject(std::function<void()> run)
{
    std::lock_guard lock(state->injectedLock);
    state->injected.push_back(std::move(run));
    state->isInjected = true;
    state->arrival.notify_one();
}

void Loop::RunAs(Component *owner, const std::function<void()> &run)
{
    if (owner)
        return owner->Run(run);
    Component *outer = SetCurrent(nullptr);
    run();
    SetCurrent(outer);
}

// Runs one message, call or wake-up. False when nothing is ready now, or when too much was without time moving.
bool Loop::RunNext()
{
    State &s = *state;
    if (s.isInjected) {
        std::lock_guard lock(s.injectedLock);
        for (std::function<void()> &run : s.injected)
            Call(std::move(run));
        s.injected.clear();
        s.isInjected = false;
    }

    auto due = s.wakeUps.begin();
    auto isDue = [&] { return due != s.wakeUps.end() && due->first.first <= Now(); };
    if (s.turnReady == 0 && !(isDue() && due->first.second <= s.turnWakeUp)) {
        s.turnReady = s.ready.size();
        s.turnWakeUp = s.lastWakeUp;
        s.turns++;
    }
    if (s.turnReady == 0 && !isDue())
        return false;
    if (s.isSimulated && s.turns > kMostTurns) {
        ReportLivelock();
        return false;
    }

    if (s.turnReady == 0) {
        const Armed armed = s.Take(due);
        RunAs(armed.owner, armed.run);
        return true;
    }
    s.turnReady--;
    Ready next = std::move(s.ready.front());
    s.ready.pop_front();
    if (!next.msg) {
        RunAs(next.owner, next.call);
        return true;
    }
    s.lastRoutes[s.turns % s.lastRoutes.size()] = {
        DMS_MsgSendCidGet(next.msg), DMS_MsgRecvCidGet(next.msg),
        static_cast<uint32_t>(DMS_ZIB_MSG_GET_INTF(next.msg) << 8 | DMS_ZIB_MSG_GET_SUB_INTF(next.msg))};
    next.owner->Deliver(next.msg);
    return true;
}

bool Loop::PassesTaps(const uint8_t *msg) const
{
    for (size_t i = 0; i < state->taps.size(); i++) { // NOLINT(modernize-loop-convert): a tap may add some
        const auto tap = state->taps[i];
        if (!(*tap)(msg))
            return false;
    }
    return true;
}

// Nothing is ready: moves time to the next wake-up, or waits for it. False when there is none until the end.
bool Loop::AdvanceTo(Time end)
{
    State &s = *state;
    bool isLast = s.wakeUps.empty() || s.wakeUps.begin()->first.first > end;
    Time next = isLast ? end : s.wakeUps.begin()->first.first;
    if (s.isSimulated) {
        s.turns = 0;
        s.now = next;
        return !isLast;
    }
    std::unique_lock lock(s.injectedLock);
    bool isInjected = s.arrival.wait_until(lock, s.start + (next - kFirstUptime), [&] { return s.isInjected.load(); });
    return isInjected || !isLast;
}

void Loop::ReportLivelock()
{
    State &s = *state;
    s.turns = 0;
    s.livelock = "1000000 turns without time moving; the last messages:";
    for (const Route &route : s.lastRoutes) {
        char text[80];
        std::snprintf(text, sizeof text, " %#x > %#x (interface %u, %u)", route.sender, route.receiver,
                      route.channel >> 8, route.channel & 0xFF);
        s.livelock += text;
    }
    ZIB_Assert(__FILE__, __LINE__, "%s", s.livelock.c_str());
}
