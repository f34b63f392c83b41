// A scenario that runs once for each of its messages and is broken there:
//
//     for (EachMessage message; message.Next();) {
//         Lab lab("A-B-C", {.hasStandby = true});
//         message.Break(lab, [&] { lab["B"].sim.supervisor.FailMaster(lab["B"].first.Pid(), 1s); });
//         lab["A"].tem.Create({.to = "C"});
//         lab.RunFor(1s);
//         message.End();       // what follows is the recovery
//         lab.RunFor(5min);
//         EXPECT_EQ(lab["A"].tem.UpCount(), 1u) << message.Text();
//     }
//
// The last run has fewer messages than the one that it waits for, and nothing happens in it.
#pragma once
#include <cstdint>
#include <functional>
#include <string>

#include "platform/sim/link.h"

class Component;
class Lab;

class EachMessage
{
  public:
    using Test = std::function<bool(const uint8_t *msg)>;

    explicit EachMessage(size_t every = 1) : step(every) {} // every third message, for example
    bool Next();                                            // begins a run

    // Among the messages between the components of all routers, or those that 'isMeant' picks, this run's is the one
    // before whose delivery 'act' runs, or which is lost. Timers and packets do not count.
    void Break(Lab &lab, std::function<void()> act, Test isMeant = nullptr);
    void Lose(Lab &lab, Test isMeant = nullptr);
    // The same with the RSVP packets on all links.
    void BreakAtPacket(Lab &lab, std::function<void()> act);
    void LosePacket(Lab &lab);
    // The same with all that a component does: 'act' runs after one message, packet, timer or slice of a job.
    void BreakAfterStep(Component &component, std::function<void()> act);

    void End() { isCounting = false; }
    size_t Count() const { return seen; }            // of the messages in this run
    const std::string &Text() const { return text; } // which message it was: "message 17, A: 0x0313, type 2"

  private:
    bool IsIt();

    const size_t step;
    size_t chosen = 0;
    size_t seen = 0;
    bool isCounting = true;
    std::string text;
};
