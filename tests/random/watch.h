// What traffic notices while something happens alone: a packet follows every watched tunnel, and each leaf of a tree,
// whenever a label table, a link or what a tunnel manager knows has changed.
//
// An event may cost a tunnel one outage, from which it returns soon after the event is over. It may cost none when the
// tunnel's own way or a backup leads around what the event takes: then the packet gets through as soon as the loss is
// noticed.
#pragma once
#include <set>
#include <string>
#include <vector>

#include "lab/lab.h"
#include "tests/random/story.h"

class Watch
{
  public:
    Watch(Lab &where, const Story &told) : lab(where), story(told) {}

    void Listen(); // after the story, which takes what the peers tell
    // With LSPs that carry traffic, and may take so long to return. 'hasKeys': any link of the network.
    void Begin(const std::set<Lsp> &lsps, Loop::Time mayTake, bool hasKeys);
    // An event has just happened, or is over. Beside what went over links that are down or silent, it may end what goes
    // over these.
    void Note(const std::set<const Link *> &hit, bool isOver);
    std::string End(); // a line for each fault since the beginning

  private:
    struct Flow {
        const TunnelManager *ingress;
        Lsp lsp;                  // the newest one of the tunnel that is up
        std::string leaf;         // of a tree; otherwise empty
        std::string way;          // of the last packet
        bool isLost = false;      // with it
        Loop::Time since{};       // when it was lost first
        size_t copies = 0;        // of a packet, just before the last event
        bool isSpared = true;     // by the last event
        bool hasReturned = false; // since every router knows of it
        bool isRepaired = false;  // at some PLR, or has been since it was lost
    };
    void Change();
    void Look();
    void Follow(Flow &flow);
    void Judge(Flow &flow); // at the end of an outage

    Lab &lab;
    const Story &story;
    std::vector<Flow> flows;
    bool isDue = false;
    Loop::Time returnLimit{};
    bool mayLoseHellos = false;       // between the ends of a bypass
    bool isOver = false;              // the last event
    Loop::Time lastTime{};            // when it happened
    Loop::Time noticed{};             // when every router knows of the links that it has taken
    bool isSilent = false;            // is any link
    std::set<const Link *> unnoticed; // silent ones: an LSP there may yet end
    bool wasSilent = false;           // before the event was over
    std::string faults;
};
