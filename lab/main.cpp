// Plays two networks and tells what happened. The argument names the capture file of the first one.
#include <chrono>
#include <cstdio>

#include "lab/greeting.h"
#include "lab/lab.h"

// Whole routers: their instances begin work, and one hands over to its standby.
static void PlayHandover()
{
    Lab lab("A-B-C", {.hasStandby = true, .isAtWork = false});
    lab.Start();
    LabRouter &b = lab["B"];
    std::printf("\nRouters A, B and C have begun work, each with a standby. In B:\n%s%s",
                b.sim.supervisor.Dump().c_str(), lab.Ladder("B").c_str());
    b.sim.supervisor.SwitchOver(b.first.Pid());
    lab.Settle();
    std::printf("B has handed over:\n%s%s", b.sim.supervisor.Dump().c_str(), lab.Ladder("B").c_str());
}

int main(int count, char **args)
{
    const char *capturePath = count > 1 ? args[1] : nullptr;
    const auto start = std::chrono::steady_clock::now();
    const Greeting greeting = PlayGreeting(1, capturePath);
    const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
    std::printf("%sThis hour took %.2f seconds.\n", greeting.story.c_str(), seconds.count());
    if (capturePath)
        std::printf("What crossed the link is in %s, for any packet analyser.\n", capturePath);
    PlayHandover();
    return 0;
}
