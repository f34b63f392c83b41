// An instance under its supervisor: start of work, the change of role, stop, and a new start.
#include "core/peers/rsvp_cor_ha.h"

#include "include/rsvp_type_if.h"
#include "include/rsvp_type_instance.h"
#include "platform/host.h"
#include "tests/support/peers.h"

using namespace std::chrono_literals;

class Work : public PeersTest
{
};

TEST_F(Work, GoesFromCopyToCopyAndBegins)
{
    StartWork();
    EXPECT_EQ(first.Local()->RsvpWorkMode, RSVP_ROLE_MASTER);
    EXPECT_EQ(first.Local()->RsvpPidRole, RSVP_PIDROLE_FIRST);
    EXPECT_EQ(PeersOf(first), kAllPeers);
    EXPECT_EQ(first.Local()->peers.tem.cmptState, RSVP_CMPT_AVAILABLE);
    EXPECT_EQ(first.Local()->peers.HaPartnerCid, second.Cid());
    EXPECT_EQ(second.Local()->RsvpWorkMode, RSVP_ROLE_SLAVE);
    EXPECT_EQ(PeersOf(second), "socket");

    for (Component *master : {&second, &first}) {
        router.supervisor.SwitchOver(first.Pid());
        Finish();
        Component &slave = master == &first ? second : first;
        EXPECT_EQ(master->Local()->RsvpWorkMode, RSVP_ROLE_MASTER);
        EXPECT_EQ(PeersOf(*master), kAllPeers);
        EXPECT_EQ(slave.Local()->RsvpWorkMode, RSVP_ROLE_SLAVE);
        EXPECT_EQ(PeersOf(slave), "socket");
    }
    for (Component *copy : {&second, &first}) {
        router.supervisor.Stop(*copy);
        Finish();
        EXPECT_FALSE(copy->IsAlive());
        EXPECT_EQ(copy->MemoryBlocks(), std::vector<std::string>());
    }
    StartWork();
    EXPECT_EQ(PeersOf(first), kAllPeers);
    EXPECT_EQ(router.supervisor.Failures(), std::vector<std::string>());
}
