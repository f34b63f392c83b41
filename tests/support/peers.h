// A router with both copies of an instance and a stand-in for every peer component. The stand-ins take what comes and
// answer nothing.
#pragma once
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "basic/peers/rsvp_bas_cm.h"
#include "include/rsvp_log.h"
#include "include/rsvp_result.h"
#include "platform/channel.h"
#include "platform/sim/world.h"

class PeersTest : public testing::Test
{
  protected:
    PeersTest();
    ~PeersTest() override;

    void StartWork(); // both copies; returns when the supervisor has all its answers
    void Finish();    // runs until the supervisor's manoeuvre is over
    // Does in the name of a copy what its host would call.
    template <class Call> auto As(Component &copy, Call call)
    {
        Component::Scope scope(copy);
        return call(copy.Local());
    }
    // Sends an order of the supervisor by hand.
    void Order(Component &copy, uint8_t type, std::initializer_list<uint32_t> words = {});

    static bool IsUp(MmgrInst *inst, RSVP_LOCAL_DATA_S *local);
    // Every peer as the copy sees it: a name when it is available and its channel is up.
    static std::string PeersOf(Component &copy);
    static constexpr const char *kAllPeers = "tem lsc cspf rm ifm gfd socket";
    // Reports that the copies made since the last call.
    std::vector<std::string> TakeReports();
    // Debug texts since the last call that contain 'part'.
    size_t CountTraces(const std::string &part);

    World world;
    SimRouter &router = world.Router("A", "1.1.1.1");
    Component &first;  // master after StartWork
    Component &second; // slave
    Component &tem;
    Component &lsc;
    Component &cspf;
    Component &rm;
    Component &gfd;
};
