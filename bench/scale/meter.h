// What a component costs: the processor time of its dispatches, and memory.
#pragma once
#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <string>

#include "platform/sim/host.h"

using Nanoseconds = std::chrono::duration<double, std::nano>;

Nanoseconds ProcessorTime(); // of this thread; a system call
int64_t ResidentBytes();     // of the process

// Times every dispatch of a component, with all that the platform does inside it.
class DispatchMeter
{
  public:
    explicit DispatchMeter(Component &timed);
    ~DispatchMeter() { component.aroundDispatch = nullptr; }
    DispatchMeter(const DispatchMeter &) = delete;

    Nanoseconds Of(const std::function<void()> &work); // what the component spends meanwhile

    struct Dispatch {
        Nanoseconds took;
        const void *handler; // that took longest
        uint16_t channel;    // of the message: interface << 8 | sub-interface
        std::string Text() const;
    };
    using Dispatches = std::map<uint64_t, Dispatch>; // by their place in the run
    Dispatches TakeLong();                           // those of more than 0.1 ms since the last call
    void NameHandlers();                             // from now on

  private:
    using WallClock = std::chrono::steady_clock;
    void Run(const std::function<void()> &dispatch);
    Nanoseconds TakeTimeAway();

    Component &component;
    Nanoseconds total{};
    uint64_t count = 0;
    Dispatches longOnes;
    WallClock::time_point comparedAt; // when both clocks were read last
    Nanoseconds processorThen{};
};

// Of two runs that are the same dispatch for dispatch: what the machine does to one of them goes.
DispatchMeter::Dispatches ShorterOfBoth(const DispatchMeter::Dispatches &first,
                                        const DispatchMeter::Dispatches &second);
Nanoseconds Longest(const DispatchMeter::Dispatches &dispatches);
void PrintHistogram(const DispatchMeter::Dispatches &dispatches); // a line for each handler

// The heap that a stand-in holds: what its dispatches have taken with 'new' and not given back.
class HeapMeter
{
  public:
    explicit HeapMeter(Component &weighed);
    ~HeapMeter() { component.aroundDispatch = nullptr; }
    HeapMeter(const HeapMeter &) = delete;

    int64_t Bytes() const { return bytes; }

  private:
    Component &component;
    int64_t bytes = 0;
};
