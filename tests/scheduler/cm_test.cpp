// Where the peers are, as the configuration tells it.
#include "scheduler/rsvp_sch_cm.h"

#include "basic/model/rsvp_bas_data_lsp.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_instance.h"
#include "tests/support/peers.h"

using namespace std::chrono_literals;

// Feeds deployment records to a running instance and checks that what it knows of its peers
// follows them. A record is built word by word and handed to the handler within the instance, then
// the simulated world runs on for a second, because part of the outcome comes about later. The
// tests read the peer blocks straight from the instance's local data, so a check made before that
// second has passed could see a half-finished state. Operation 1 brings a peer in and operation 2
// takes it away.
class Deployed : public PeersTest
{
  protected:
    Deployed() { StartWork(); }

    void Pid(uint32_t type, uint32_t pid, uint32_t operation)
    {
        // Seven words with the type in the first and the pid in the fifth; the records for the
        // other two handlers below have nine words and the pid in the second.
        const Bytes record = BeWords({type, 0, 0, 0, pid, 0, 0});
        // The handler has to return 0 even where a caller has armed a failing allocation, so such
        // a loss shows in the peer block and not here.
        As(first, [&](RSVP_LOCAL_DATA_S *local) { EXPECT_EQ(RSVP_ProcPidTable(record.data(), operation, local), 0u); });
        world.RunFor(1s);
    }
    uint32_t PeerOf(MmgrInst *inst)
    {
        // Asks the channel itself where it leads, so that a channel left on the old peer is
        // noticed even when the stored pid is right.
        return As(first, [=](RSVP_LOCAL_DATA_S *local) { return APPMMGR_GetPeerIdFromInstance(inst, local); });
    }
};

TEST_F(Deployed, PeerThatMovesIsFollowedAndRegisteredWithAnew)
{
    Component &newTem = router.Add({.onMessage = [](const uint8_t *) {}});
    const RSVP_PEER_S &peer = first.Local()->peers.tem;
    // Set by hand, so that finding RSVP_CMPT_AVAILABLE after the move proves that the registration
    // was taken back.
    first.Local()->peers.tem.cmptState = RSVP_CMPT_REGISTERED;

    first.Local()->frame.debugSwitch = RSVP_DBG_EVENT;
    Pid(RSVP_COMP_TEM, newTem.Pid(), 1);
    EXPECT_EQ(CountTraces("component's status now.(PartnerId = " + std::to_string(tem.Pid())), 1u) << "unsubscribed";
    EXPECT_EQ(peer.pid, newTem.Pid());
    EXPECT_EQ(PeerOf(peer.inst), newTem.Pid());
    EXPECT_EQ(peer.status, RSVP_PEER_AVAILABLE);
    EXPECT_EQ(peer.cmptState, RSVP_CMPT_AVAILABLE) << "it has not registered with the new one yet";

    // A deletion counts only for the pid in use: this one names the former peer and must leave pid
    // and channel alone, while the later one names the current peer and clears both.
    Pid(RSVP_COMP_TEM, tem.Pid(), 2); // the old record goes last
    EXPECT_EQ(peer.pid, newTem.Pid());
    EXPECT_TRUE(peer.inst);

    router.supervisor.SetPartner(tem.Pid(), false); // nobody listens to the old one
    world.RunFor(1s);
    EXPECT_EQ(peer.status, RSVP_PEER_AVAILABLE);

    Pid(RSVP_COMP_TEM, newTem.Pid(), 2);
    EXPECT_EQ(peer.pid, RSVP_NO_PID);
    EXPECT_EQ(peer.status, RSVP_PEER_UNAVAILABLE);
    EXPECT_EQ(peer.cmptState, RSVP_CMPT_DOWN);
    EXPECT_FALSE(peer.inst);
}

// Its status was reported while there was no channel to register on.
TEST_F(Deployed, PeerIsRegisteredWithOnceItsChannelCanBeHad)
{
    Component &other = router.Add({.onMessage = [](const uint8_t *) {}});
    auto add = [&](uint32_t type, uint32_t pid, uint32_t failedAllocation) {
        // Armed just before the record, so 1 fails the first allocation that the record causes and
        // 3 the third; 0 fails none and is set again afterwards to keep later steps unharmed.
        first.FailAllocation(failedAllocation);
        Pid(type, pid, 1);
        first.FailAllocation(0);
    };
    const RSVP_PEER_S &peer = first.Local()->peers.cspf;
    // The peer has to be gone first, otherwise the next record would find a channel already there
    // and allocate none.
    Pid(RSVP_COMP_CSPF, cspf.Pid(), 2);
    add(RSVP_COMP_CSPF, cspf.Pid(), 1);
    EXPECT_FALSE(peer.inst);
    EXPECT_EQ(peer.status, RSVP_PEER_AVAILABLE);
    // The same record again, now with memory: it opens the missing channel although pid and status
    // have not changed.
    add(RSVP_COMP_CSPF, cspf.Pid(), 0);
    EXPECT_EQ(PeersOf(first), kAllPeers);

    add(RSVP_COMP_RSVP, other.Pid(), 3); // after the two blocks
    const RSVP_DI_RSVP_CB_S *block =
        As(first, [&](RSVP_LOCAL_DATA_S *local) { return RSVP_HA_GetRsvpDiCb(other.Pid(), local); });
    ASSERT_TRUE(block);
    EXPECT_FALSE(block->inst);
    // Copied before the record is repeated, since the block is updated in place and the pointer
    // would show just the new version.
    const uint16_t version = block->active.version;
    add(RSVP_COMP_RSVP, other.Pid(), 0);
    EXPECT_TRUE(block->inst);
    EXPECT_EQ(block->active.version, version + 1) << "it has been taken for new";
    EXPECT_EQ(block->cmptState, RSVP_CMPT_AVAILABLE);
}

TEST_F(Deployed, DeletingTheLabelControllerTearsEveryLsp)
{
    As(first, [](RSVP_LOCAL_DATA_S *local) {
        const RSVP_SESSION_KEY_S key{.cType = 7, .destination = 1};
        RSVP_SESSIONENTRY_S *session = nullptr;
        RSVP_GetOrCreateSessionEntry(&key, &session, local);
    });
    // The controller is lost before it is deleted, so the deletion must also leave no reconnect
    // timer behind.
    router.supervisor.SetPartner(lsc.Pid(), false);
    world.RunFor(1s);
    Pid(RSVP_COMP_LSC, lsc.Pid(), CMF_OP_DELETE);
    // Counts creations, so it does not matter whether the job has already ended within the second
    // that Pid lets pass.
    EXPECT_EQ(first.Local()->frame.jobCounts[RSVP_JOB_TEAR_ALL_LSP].created, 1u);
    EXPECT_EQ(first.Local()->peers.lscReconnectTimer, 0u) << "it would tear those of the next one";
}

TEST_F(Deployed, OtherInstancesComeAndGoButNotThisOne)
{
    Component &other = router.Add({.onMessage = [](const uint8_t *) {}});
    RSVP_LOCAL_DATA_S *local = first.Local();
    auto instances = [&] { return RSVP_ListSize(local->peers.rsvpList); };
    ASSERT_EQ(instances(), 1u);
    // The instance's own pid neither adds a second block nor removes the one it has.
    Pid(RSVP_COMP_RSVP, first.Pid(), 1);
    Pid(RSVP_COMP_RSVP, first.Pid(), 2);
    EXPECT_EQ(instances(), 1u);

    // Two records for one pid, with operations 0 and 1, make one block: the size goes from 1 to 2,
    // not to 3.
    Pid(RSVP_COMP_RSVP, other.Pid(), 0);
    Pid(RSVP_COMP_RSVP, other.Pid(), 1);
    ASSERT_EQ(instances(), 2u);
    const RSVP_DI_RSVP_CB_S *block =
        As(first, [&](RSVP_LOCAL_DATA_S *) { return RSVP_HA_GetRsvpDiCb(other.Pid(), local); });
    EXPECT_EQ(block->status, RSVP_PEER_AVAILABLE);
    EXPECT_EQ(block->cmptState, RSVP_CMPT_AVAILABLE);
    EXPECT_EQ(PeerOf(block->inst), other.Pid());

    Pid(RSVP_COMP_RSVP, other.Pid(), 2);
    EXPECT_EQ(instances(), 1u);
    EXPECT_EQ(RSVP_ListSize(local->peers.partnerStatList), 1u);
}

TEST_F(Deployed, FirstAndFurtherInstancesFindTheSocketServiceInTheirOwnWay)
{
    auto owner = [&](uint32_t pid) {
        const Bytes record = BeWords({RSVP_COMP_RSVP, pid, 0, 0, 0, 0, 0, 0, 0});
        As(first, [&](RSVP_LOCAL_DATA_S *local) { RSVP_ProcPidByIfNotifyMsgFromCmd(record.data(), 1, local); });
        world.RunFor(1s);
    };
    const RSVP_LOCAL_DATA_S &local = *first.Local();
    EXPECT_EQ(local.RsvpPidRole, RSVP_PIDROLE_FIRST);
    // Another pid than its own makes this instance a distributed one, and the socket service it
    // had found stays known.
    owner(first.Pid() + 1000);
    EXPECT_EQ(local.RsvpPidRole, RSVP_PIDROLE_DISTRIBUTED);
    EXPECT_EQ(local.Rsvp0Pid, first.Pid() + 1000);
    EXPECT_EQ(local.socket.sockSvcPid, router.sockets.Pid());

    const Bytes service = BeWords({RSVP_COMP_SOCKET, router.sockets.Pid(), 0, 0, 0, 0, 0, 0, 0});
    auto location = [&](uint32_t operation) {
        As(first, [&](RSVP_LOCAL_DATA_S *data) { RSVP_ProcDeployByLocPidTable(service.data(), operation, data); });
        world.RunFor(1s);
    };
    location(2);
    EXPECT_EQ(local.socket.sockSvcPid, RSVP_NO_PID);
    EXPECT_EQ(local.socket.sockSvcStatus, RSVP_PEER_UNAVAILABLE);
    EXPECT_FALSE(local.socket.sockMmgrInst);
    location(1);
    EXPECT_EQ(local.socket.sockSvcCid, router.sockets.Cid());
    EXPECT_EQ(local.socket.sockSvcStatus, RSVP_PEER_AVAILABLE);
    // Its own pid again, after which the deletion that cleared the channel above has no effect.
    owner(first.Pid());
    location(2); // the first instance does not go by these records
    EXPECT_TRUE(local.socket.sockMmgrInst);
}

TEST_F(Deployed, EveryCreationBearsFailedAllocations)
{
    As(first, [&](RSVP_LOCAL_DATA_S *local) {
        // Each round fails a later allocation, until n is larger than the number a creation needs
        // and block and channel both come about; 100 merely bounds the search.
        for (uint32_t n = 1; n < 100; n++) {
            RSVP_DI_RSVP_CB_S *instance = nullptr;
            first.FailAllocation(n);
            uint32_t ret = RSVP_HA_AddDiRsvpCmCb(4711, 0, &instance, local);
            first.FailAllocation(0);
            if (ret == RSVP_OK && instance->inst)
                break;
            if (ret == RSVP_OK) { // the block stands, its channel is opened by the next record
                EXPECT_EQ(RSVP_HA_AddDiRsvpCmCb(4711, 0, &instance, local), RSVP_EXISTS);
            }
            EXPECT_TRUE(!instance || instance->inst);
            // Every round must start without the block, so this also runs after a failed creation
            // and has to bear a pid that is not there.
            RSVP_HA_DelDiRsvpCmCb(4711, local);
        }
        // The successful round leaves the loop before its deletion, so its block is removed here.
        RSVP_HA_DelDiRsvpCmCb(4711, local);
    });
}
