// The event loop: one clock, one queue of messages and calls, and the wake-ups of everything that runs in the process.
// With the simulated clock, time stands still while something is ready and then jumps to the next wake-up.
#pragma once
#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

#include "platform/types.h"

class Component;

enum class Clock { Simulated, Real };

class Loop
{
  public:
    using Time = std::chrono::microseconds;
    static constexpr Time kFirstUptime = std::chrono::seconds(1000);     // never 0, which means "none" in many records
    static constexpr Time kFirstDate = std::chrono::seconds(1704067200); // 2024-01-01 00:00 UTC

    // Also installs an empty registry of identifiers, so that each test starts anew. The newest loop is the active one.
    explicit Loop(Clock clock = Clock::Simulated, uint64_t seed = 1);
    ~Loop();
    Loop(const Loop &) = delete;
    Loop &operator=(const Loop &) = delete;

    static Loop *Active();       // null while there is none
    static Component *Current(); // the component that is running now, or null

    // All three are false when the run was stopped after 1,000,000 turns without time moving; a turn
    // delivers all that is ready when it begins.
    bool RunReady();                                                   // until nothing is ready now
    bool RunFor(Time duration);                                        // through all wake-ups until then
    bool RunUntil(const std::function<bool()> &isReached, Time limit); // true as soon as it is reached
    const std::string &Livelock() const;                               // who sent last when a run was stopped, or empty

    Time Now() const;        // uptime
    Time SinceEpoch() const; // since 1970, UTC
    bool IsSimulated() const;
    uint64_t Random(); // the same numbers for the same seed

    struct WakeUp {
        Time at;
        uint64_t number; // 0: none
    };
    // Runs once, later, with its owner current, and goes when the owner goes. Wake-ups of one instant run in the order
    // in which they were armed.
    WakeUp After(Time delay, std::function<void()> run, Component *owner = nullptr);
    void Cancel(WakeUp &wakeUp); // one that has run or never was is left alone

    // A dispatch of its own, behind the messages that wait already.
    void Call(std::function<void()> run, Component *owner = nullptr);

    // Queues a message from a service of the platform; false when no component has this CID. Messages without an
    // interface (timer, pipe, flow-control release) take 255 for both.
    bool Post(uint32_t cid, uint32_t receiveId, uint8_t interface, uint8_t subInterface, uint32_t senderCid,
              std::span<const uint8_t> bytes);
    RSVP_LOCAL_DATA_S *LocalData(uint32_t cid) const;

    // Sees every message before its delivery (the accessors of platform/host.h tell the rest) and drops it by answering
    // false. Several taps see it in turn. Null takes them all away.
    void Tap(std::function<bool(const uint8_t *msg)> keeps);

    void Inject(std::function<void()> run); // the only call that another thread may make

  private:
    friend class Component;
    struct State;

    static Component *SetCurrent(Component *component); // gives the one before
    void Enqueue(Component &to, uint8_t *msg);
    void Forget(const Component &component); // its messages, calls and wake-ups
    static void RunAs(Component *owner, const std::function<void()> &run);
    void BeginRun();
    bool RunNext();
    bool PassesTaps(const uint8_t *msg) const;
    bool AdvanceTo(Time end);
    void ReportLivelock();

    std::unique_ptr<State> state;
};
