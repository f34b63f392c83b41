// Two routers greet each other for a simulated hour: shows that clock, links, sockets and messages of the platform work
// together, without any signalling.
#pragma once
#include <cstdint>
#include <string>

struct Greeting {
    std::string story; // what happened, in plain words
    std::string trace; // every packet and message with its time: the same seed gives the same trace
};
// With a path, what crosses the link goes into a capture file.
Greeting PlayGreeting(uint64_t seed, const char *capturePath = nullptr);
