// What the routers of a lab still hold when all LSPs should be gone.
#pragma once
#include <map>
#include <string>

class Lab;

// A line for each router that still has a session, a queued message, a counted LSP, a taken identifier, a cross-connect
// or an LSP that its tunnel manager knows to end there. Empty when nothing is left.
std::string Leftovers(Lab &lab);
std::string LeftoversOnStandbys(Lab &lab); // the same of the copies that are standbys now

// The blocks that the instances have allocated, by router and place, but for the records kept for the operator, which
// are freed. Route subscriptions outlive their last LSP by ten minutes and socket paths by thirty.
class MemoryMark
{
  public:
    explicit MemoryMark(Lab &marked);
    std::string Growth() const; // a line for each place that holds more blocks than it did at the mark

  private:
    std::map<std::string, size_t> Blocks() const;

    Lab &lab;
    std::map<std::string, size_t> before;
};
