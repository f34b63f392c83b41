// The component state machines and what the reports of the supervisor do.
#include "core/peers/rsvp_cor_ha_status.h"

#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/peers/rsvp_bas_mmgr_ssp.h"
#include "core/peers/rsvp_cor_ha_timer.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_key.h"
#include "platform/supervisor.h"
#include "tests/support/peers.h"

using namespace std::chrono_literals;

class Peers : public PeersTest
{
};

TEST_F(Peers, FollowOneTransitionMatrix)
{
    std::string matrix;
    for (uint32_t state = 1; state <= 3; state++) {
        for (uint32_t input = 1; input <= 3; input++) {
            const RSVP_FSM_CELL_S &cell = g_astRsvpComponentFsmTable[state][input];
            matrix += std::to_string(cell.next) + "," + std::to_string(cell.action) + " ";
        }
        matrix += "\n";
    }
    EXPECT_EQ(matrix, "2,1 1,4 1,4 \n"
                      "2,4 3,2 1,3 \n"
                      "3,4 3,2 1,3 \n");
}

// All four machines go through every cell by the same table.
TEST_F(Peers, EachMachineTakesEveryStep)
{
    StartWork();
    As(first, [](RSVP_LOCAL_DATA_S *local) {
        RSVP_DI_RSVP_CB_S *other = nullptr;
        EXPECT_EQ(RSVP_HA_AddDiRsvpCmCb(local->RsvpPid + 1000, 0, &other, local), RSVP_OK);
        struct Machine {
            uint32_t *state;
            std::function<uint32_t(uint32_t)> run;
        };
        const Machine machines[] = {
            {&local->peers.tem.cmptState, [=](uint32_t input) { return RSVP_HA_RunTemComponentFsm(input, local); }},
            {&local->peers.lsc.cmptState, [=](uint32_t input) { return RSVP_HA_RunLscComponentFsm(input, local); }},
            {&local->peers.gfd.cmptState, [=](uint32_t input) { return RSVP_HA_RunGfdComponentFsm(input, local); }},
            {&other->cmptState, [=](uint32_t input) { return RSVP_HA_RunRsvpDiComponentFsm(input, other, local); }},
        };
        for (const Machine &machine : machines)
            for (uint32_t state = 1; state <= 3; state++)
                for (uint32_t input = 1; input <= 3; input++) {
                    *machine.state = state;
                    EXPECT_EQ(machine.run(input), RSVP_OK);
                    EXPECT_EQ(*machine.state, g_astRsvpComponentFsmTable[state][input].next);
                }
        EXPECT_EQ(RSVP_HA_RunTemComponentFsm(4, local), RSVP_ERR);
        EXPECT_EQ(RSVP_HA_RunTemComponentFsm(0, local), RSVP_ERR);
        local->peers.tem.cmptState = 9;
        EXPECT_EQ(RSVP_HA_RunTemComponentFsm(1, local), RSVP_ERR);
        local->peers.tem.cmptState = RSVP_CMPT_DOWN;
        RSVP_HA_DelDiRsvpCmCb(local->RsvpPid + 1000, local);
    });
    EXPECT_EQ(TakeReports().size(), 3u);
}

TEST_F(Peers, ChannelsWaitWhileTheirPeerIsAway)
{
    StartWork();
    const RSVP_LOCAL_PEERS_S &peers = first.Local()->peers;
    auto isUp = [&](MmgrInst *inst) { return As(first, [=](RSVP_LOCAL_DATA_S *local) { return IsUp(inst, local); }); };
    struct Row {
        const char *name;
        Component *component;
        const RSVP_PEER_S *peer;
    };
    for (const Row &row : {Row{"tem", &tem, &peers.tem}, Row{"lsc", &lsc, &peers.lsc}, Row{"cspf", &cspf, &peers.cspf},
                           Row{"rm", &rm, &peers.rm}, Row{"gfd", &gfd, &peers.gfd}}) {
        SCOPED_TRACE(row.name);
        router.supervisor.SetPartner(row.component->Pid(), false);
        world.RunFor(1s);
        EXPECT_EQ(row.peer->status, RSVP_PEER_UNAVAILABLE);
        EXPECT_FALSE(isUp(row.peer->inst));
        router.supervisor.SetPartner(row.component->Pid(), true);
        world.RunFor(1s);
        EXPECT_EQ(row.peer->status, RSVP_PEER_AVAILABLE);
        EXPECT_TRUE(isUp(row.peer->inst));
    }
}

// BFD is known and subscribed by the component identifier of its first message.
TEST_F(Peers, BfdIsFollowedByItsComponentIdentifier)
{
    StartWork();
    Component &bfd = router.Add({.onMessage = [](const uint8_t *) {}});
    As(first, [&](RSVP_LOCAL_DATA_S *local) {
        local->bfd.uiBfdCid = bfd.Cid();
        RSVP_ReliableSendCtrlMsgToSsp(RSVP_SSP_SUBSCRIBE, RSVP_SSP_OWN, 0, local->RsvpCid, bfd.Cid(), local);
    });
    world.RunFor(1s);
    EXPECT_EQ(first.Local()->bfd.uiBfdReady, RSVP_BFD_PEER_UP);
    router.supervisor.SetPartner(bfd.Cid(), false);
    world.RunFor(1s);
    EXPECT_EQ(first.Local()->bfd.uiBfdReady, RSVP_BFD_PEER_DOWN);
}

// The label switching controller has ten minutes from its first loss on.
TEST_F(Peers, LabelControllerThatIsBackCostsNoLsp)
{
    StartWork();
    As(first, [](RSVP_LOCAL_DATA_S *local) {
        const RSVP_SESSION_KEY_S key = {.cType = 7, .destination = 0x0A000001, .tunnelId = 1};
        RSVP_SESSIONENTRY_S *session = nullptr;
        EXPECT_EQ(RSVP_GetOrCreateSessionEntry(&key, &session, local), RSVP_OK);
        RSVP_LSP_NODE_S *lsp = nullptr; // the refresh walk deletes an empty session
        EXPECT_EQ(RSVP_CreateLspNode(&lsp, local), RSVP_OK);
        RSVP_AddLspNodeToSession(session, lsp, local);
    });
    auto timesTorn = [&] { // a job, or the report that nobody can do it yet
        size_t count = first.Local()->frame.jobCounts[RSVP_JOB_TEAR_ALL_LSP].created;
        for (const std::string &report : first.Assertions())
            count += report.find("RSVP_HA_CreateTearAllLspJob") != std::string::npos;
        return count;
    };
    TimerId &timer = first.Local()->peers.lscReconnectTimer;
    router.supervisor.SetPartner(lsc.Pid(), false);
    world.RunFor(300s);
    TimerId begun = timer;
    ASSERT_NE(begun, 0u);
    As(first, [](RSVP_LOCAL_DATA_S *local) {
        EXPECT_EQ(RSVP_HA_StartCompReconnectTimer(&local->peers.lscReconnectTimer, RSVP_COMP_LSC, local), RSVP_OK);
        EXPECT_EQ(RSVP_HA_StartCompReconnectTimer(&local->peers.lscReconnectTimer, RSVP_COMP_TEM, local), RSVP_ERR);
    });
    EXPECT_EQ(timer, begun);
    EXPECT_EQ(timesTorn(), 0u);
    world.RunFor(301s);
    EXPECT_EQ(timer, 0u);
    EXPECT_EQ(timesTorn(), 1u);

    router.supervisor.SetPartner(lsc.Pid(), true);
    world.RunFor(1s);
    As(first, [](RSVP_LOCAL_DATA_S *local) { // an expiry that was on its way when the controller came back
        auto *param = RSVP_New<uint32_t>(RSVP_MEM_BACKUP, local);
        *param = RSVP_COMP_LSC;
        EXPECT_EQ(RSVP_HA_ProcCompReconnectTimer(param, local), RSVP_OK);
    });
    EXPECT_EQ(timesTorn(), 1u);
}

TEST_F(Peers, PeerExchangeGetsAFreshLibraryEachTime)
{
    StartWork();
    As(first, [&](RSVP_LOCAL_DATA_S *local) {
        local->peers.dix.pid = router.exchange.Pid();
        HAF_PARTNER_S partner = {.id = local->peers.dix.pid, .status = RSVP_PEER_AVAILABLE};
        EXPECT_EQ(RSVP_HA_ProcDixStatus(&partner, local), RSVP_OK);
        EXPECT_TRUE(local->distributed.dixLib);
        const size_t blocks = first.MemoryBlocks().size();
        for (uint32_t status : {RSVP_PEER_AVAILABLE, RSVP_PEER_UNAVAILABLE, RSVP_PEER_AVAILABLE}) {
            partner.status = status;
            EXPECT_EQ(RSVP_HA_ProcDixStatus(&partner, local), RSVP_OK);
        }
        EXPECT_EQ(first.MemoryBlocks().size(), blocks);
    });
}

TEST_F(Peers, AreVerifiedPeriodically)
{
    StartWork();
    const uint8_t everyTen[12] = {0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 10};
    const uint8_t neverButOn[12] = {0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0};
    auto configure = [&](const uint8_t *record, uint32_t operation) {
        As(first,
           [=](RSVP_LOCAL_DATA_S *local) { EXPECT_EQ(RSVP_ProcPeriodVerifyCfg(record, operation, local), RSVP_OK); });
    };
    first.Local()->frame.debugSwitch = RSVP_DBG_EVENT;
    configure(everyTen, 1);
    world.log.Clear();
    world.RunFor(10500ms); // the first comes after 1 to 10 s, at random
    EXPECT_EQ(CountTraces("Start Verification."), 1u);
    world.RunFor(100s);
    EXPECT_EQ(CountTraces("Start Verification."), 10u);

    first.Local()->frame.CPUOverload = 2; // the timer goes on
    world.RunFor(20s);
    EXPECT_EQ(CountTraces("Start Verification."), 0u);
    first.Local()->frame.CPUOverload = 1;
    world.RunFor(10s);
    EXPECT_EQ(CountTraces("Start Verification."), 1u);

    configure(neverButOn, 1);
    EXPECT_EQ(first.Local()->peers.verifyTimer, 0u);
    EXPECT_EQ(first.Local()->peers.verifySwitch, 0u);
    configure(everyTen, 0);
    EXPECT_EQ(first.Local()->peers.verifySwitch, 1u);
    configure(everyTen, 2);
    EXPECT_EQ(first.Local()->peers.verifyTimer, 0u);
}
