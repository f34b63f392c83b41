// Plays a network and tells what happened. The argument names the capture file.
#include <chrono>
#include <cstdio>

#include "lab/greeting.h"

int main(int count, char **args)
{
    const char *capturePath = count > 1 ? args[1] : nullptr;
    const auto start = std::chrono::steady_clock::now();
    const Greeting greeting = PlayGreeting(1, capturePath);
    const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
    std::printf("%sThis hour took %.2f seconds.\n", greeting.story.c_str(), seconds.count());
    if (capturePath)
        std::printf("What crossed the link is in %s, for any packet analyser.\n", capturePath);
    return 0;
}
