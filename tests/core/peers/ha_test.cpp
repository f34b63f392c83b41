// An instance under its supervisor: start of work, the change of role, stop, and a new start.
#include "core/peers/rsvp_cor_ha.h"

#include "include/rsvp_type_if.h"
#include "include/rsvp_type_instance.h"
#include "platform/host.h"
#include "tests/support/peers.h"

using namespace std::chrono_literals;

class Work : public PeersTest
{
  protected:
    // Every peer as the copy sees it: a name when it is available and its channel is up.
    static std::string PeersOf(Component &copy)
    {
        Component::Scope scope(copy);
        RSVP_LOCAL_DATA_S *local = copy.Local();
        const RSVP_LOCAL_PEERS_S &peers = local->peers;
        const std::pair<const char *, const RSVP_PEER_S *> all[] = {
            {"tem ", &peers.tem}, {"lsc ", &peers.lsc}, {"cspf ", &peers.cspf},
            {"rm ", &peers.rm},   {"ifm ", &peers.ifm}, {"gfd ", &peers.gfd},
        };
        std::string text;
        for (const auto &[name, peer] : all)
            if (peer->status == RSVP_PEER_AVAILABLE && IsUp(peer->inst, local))
                text += name;
        if (local->socket.sockSvcStatus == RSVP_PEER_AVAILABLE && IsUp(local->socket.sockMmgrInst, local))
            text += "socket";
        return text;
    }
};

static const std::string kAllPeers = "tem lsc cspf rm ifm gfd socket";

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
