// What the standby of a lab router holds of its master's LSPs.
#pragma once
#include <set>
#include <string>
#include <vector>

#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"
#include "lab/lab.h"

// The LSPs that a master tells its standby of, in the order of their keys.
std::vector<RSVP_PSB_S *> ConnectedPsbs(RSVP_LOCAL_DATA_S *local);

// One message with these LSPs, as the master of the instance writes them.
Bytes BackupMessage(RSVP_LOCAL_DATA_S *master, const std::vector<RSVP_PSB_S *> &psbs, uint8_t messageType = 1);
uint32_t Apply(Component &standby, const Bytes &message);

// Empty when both copies have the same LSPs and bypasses, write the same of each LSP, and would send the same packets
// for it. Otherwise a line for each difference: "LSP 1/1 20.22 +64: 0005 0007".
std::string CompareCopies(LabRouter &router);
std::string CompareCopies(Lab &lab); // of each router, with its name before its differences

// A standby speaks to its master, its supervisor and the socket service alone, and sends no packet.
class SilenceWatch
{
  public:
    explicit SilenceWatch(Lab &watched); // goes before its lab
    ~SilenceWatch() { lab.world.loop.Tap(nullptr); }
    SilenceWatch(const SilenceWatch &) = delete;
    SilenceWatch &operator=(const SilenceWatch &) = delete;
    std::string Broken() const; // by which routers; empty for none. A copy that has been master is left out

  private:
    bool IsHeard(const uint8_t *msg);

    Lab &lab;
    std::set<std::string> broken;
};
