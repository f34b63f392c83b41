// A seeded random life of both copies of an instance: orders come in any sequence, peers go, come back and move, memory
// runs short. After all that an ordinary stop and start brings back an instance that works.
#include <random>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "core/peers/rsvp_cor_ha.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_session.h"
#include "platform/bytes.h"
#include "platform/supervisor.h"
#include "scheduler/rsvp_sch_cm.h"
#include "tests/support/peers.h"

using namespace std::chrono_literals;

class RoleLife : public PeersTest
{
  protected:
    uint32_t Any(uint32_t count) { return static_cast<uint32_t>(random() % count); }

    void AnyOrder(Component &copy)
    {
        static constexpr uint8_t kOrders[] = {HAF_START_WORK, HAF_PROMPT_PRIMARY, HAF_STOP_PRIMARY,
                                              HAF_NEW_BACKUP, HAF_BACKUP_GONE,    HAF_STOP_WORK};
        uint8_t order = kOrders[Any(std::size(kOrders))];
        if (order == HAF_START_WORK)
            Order(copy, order, {Any(2)});
        else if (order == HAF_NEW_BACKUP)
            Order(copy, order, {second.Cid(), Any(4)});
        else
            Order(copy, order);
    }
    void AnyPeerRecord(Component &copy)
    {
        static constexpr uint32_t kTypes[] = {RSVP_COMP_TEM, RSVP_COMP_LSC, RSVP_COMP_CSPF, RSVP_COMP_RM,
                                              RSVP_COMP_GFD, RSVP_COMP_IFM, RSVP_COMP_RSVP, RSVP_COMP_SOCKET};
        const uint32_t pids[] = {tem.Pid(), lsc.Pid(), first.Pid(), 4711};
        const uint32_t type = kTypes[Any(std::size(kTypes))];
        const uint32_t pid = pids[Any(std::size(pids))];
        const Bytes byPid = BeWords({type, 0, 0, 0, pid, 0, 0});
        const Bytes byPlace = BeWords({type, pid, 0, 0, 0, Any(3), 0, 0, 0});
        const uint32_t operation = Any(3);
        As(copy, [&](RSVP_LOCAL_DATA_S *local) {
            switch (Any(4)) {
            case 0:
                return RSVP_ProcPidTable(byPid.data(), operation, local);
            case 1:
                return RSVP_ProcDeployByLrPidTable(byPlace.data(), operation, local);
            case 2:
                return RSVP_ProcDeployByLocPidTable(byPlace.data(), operation, local);
            default:
                return RSVP_ProcPidByIfNotifyMsgFromCmd(byPlace.data(), operation, local);
            }
        });
    }
    void AnyState(Component &copy)
    {
        As(copy, [this](RSVP_LOCAL_DATA_S *local) {
            if (local->RsvpWorkMode == RSVP_ROLE_NOT_WORKING && !RSVP_IsStoppingWork(local))
                return;
            for (uint32_t i = Any(400); i != 0; i--) {
                const RSVP_SESSION_KEY_S key = {.cType = 7, .destination = 0x0A000000 + Any(1000), .tunnelId = 1};
                RSVP_SESSIONENTRY_S *session = nullptr;
                RSVP_GetOrCreateSessionEntry(&key, &session, local);
            }
            RSVP_IFENTRY_S *ifEntry = nullptr;
            if (RSVP_CreateIfEntry(1 + Any(2), &ifEntry, local) == RSVP_OK)
                ifEntry->rsvpEnable = 1;
        });
    }
    void AnyStep()
    {
        Component &copy = Any(2) == 0 ? first : second;
        copy.FailAllocation(Any(4) == 0 ? 1 + Any(10) : 0);
        switch (Any(5)) {
        case 0:
            AnyPeerRecord(copy);
            break;
        case 1:
            AnyState(copy);
            break;
        case 2:
            router.supervisor.SetPartner(partners[Any(6)], Any(2) == 0);
            break;
        default:
            AnyOrder(copy);
        }
        world.RunFor(std::chrono::milliseconds(Any(8) == 0 ? Any(700000) : Any(20)));
        copy.FailAllocation(0);
    }

    std::mt19937 random{4711};
    const uint32_t partners[6] = {tem.Pid(), lsc.Pid(), cspf.Pid(), rm.Pid(), gfd.Pid(), router.sockets.Cid()};
};

TEST_F(RoleLife, EndsWithAnInstanceThatWorks)
{
    StartWork();
    for (uint32_t life = 0; life < 5; life++) {
        SCOPED_TRACE(life);
        for (uint32_t step = 0; step < 100; step++)
            AnyStep();
        for (uint32_t partner : partners)
            router.supervisor.SetPartner(partner, true);
        for (Component *copy : {&first, &second})
            Order(*copy, HAF_STOP_WORK);
        world.RunFor(20s);
        TakeReports(); // memory ran short
        for (Component *copy : {&first, &second}) {
            EXPECT_EQ(copy->Local()->RsvpWorkMode, RSVP_ROLE_NOT_WORKING);
            EXPECT_EQ(copy->Local()->model.SessionCount, 0u);
            EXPECT_TRUE(RSVP_TreeIsEmpty(copy->Local()->interface.ifTree));
        }
        StartWork();
        EXPECT_EQ(first.Local()->RsvpWorkMode, RSVP_ROLE_MASTER);
        EXPECT_EQ(PeersOf(first), kAllPeers);
        EXPECT_EQ(first.Local()->peers.tem.cmptState, RSVP_CMPT_AVAILABLE);
        EXPECT_EQ(PeersOf(second), "socket");
    }
}
