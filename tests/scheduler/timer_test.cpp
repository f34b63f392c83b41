// Who gets the expiry of a timer, and the release of the peers' flow control.
#include "scheduler/rsvp_sch_timer.h"

#include "include/rsvp_type_instance.h"
#include "scheduler/rsvp_bas_timer_flow.h"
#include "scheduler/rsvp_bas_timer_start.h"
#include "scheduler/rsvp_sch_job.h"
#include "scheduler/rsvp_sch_recv.h"
#include "tests/support/instance.h"

using namespace std::chrono_literals;

namespace
{
uint32_t g_expiries;
uint32_t Count(void *, RSVP_LOCAL_DATA_S *local)
{
    g_expiries++;
    local->frame.dbgContext.flags = RSVP_DBGCTX_ALL;
    return 42;
}
} // namespace

class Timers : public InstanceTest
{
  protected:
    Timers()
    {
        g_expiries = 0;
        std::fill(std::begin(slots), std::end(slots), Count);
        slots[5] = nullptr;
        local->frame.timerTable = slots;
    }

    static inline RSVP_TIMER_HANDLER slots[RSVP_TIMER_SLOTS]; // the instance outlives the members here
};

TEST_F(Timers, OnlySlotsReachTheFeatures)
{
    static constexpr struct {
        uint32_t type;
        uint32_t result;
        uint32_t expiries;
    } kRows[] = {
        {0, 0, 0},   {1, 42, 1},  {5, 0, 0},   {96, 42, 1},  {97, 0, 0},   {275, 0, 0},
        {276, 0, 0}, {277, 0, 0}, {300, 0, 0}, {4097, 0, 0}, {4351, 0, 0}, {4352, 0, 0},
    };
    for (const auto &row : kRows) {
        SCOPED_TRACE(row.type);
        g_expiries = 0;
        uint32_t ret = RSVP_ProcTimer(1, row.type, nullptr, local);
        EXPECT_EQ(g_expiries, row.expiries);
        if (row.type < 275 || row.type > 277) { // these answer as the channel library does
            EXPECT_EQ(ret, row.result);
        }
        EXPECT_EQ(local->frame.dbgContext.flags, 0u);
    }
}

TEST_F(Timers, ExpireThroughTheReceiveEntry)
{
    TimerId timer = APPTMR_CreateOnceTimer(local->frame.timerInst, 50, RSVP_TIMER_PREEMPT, nullptr, 2);
    TimerId stopped = APPTMR_CreateOnceTimer(local->frame.timerInst, 50, RSVP_TIMER_PREEMPT,
                                             RSVP_NewArray<uint8_t>(RSVP_MEM_TIMER, 4, local), 2);
    EXPECT_NE(timer, 0u);
    RSVP_StopTimer(&stopped, local);
    EXPECT_EQ(stopped, 0u);
    loop.RunFor(1s);
    EXPECT_EQ(g_expiries, 1u);
}

TEST_F(Timers, FlowReleaseTicksEvenWithoutPeers)
{
    EXPECT_EQ(RSVP_StartFlowReleaseTimer(local), RSVP_OK);
    EXPECT_EQ(RSVP_StartFlowReleaseTimer(local), RSVP_ERR);
    slots[RSVP_TIMER_FLOW_RELEASE] = RSVP_ProcJobTrigFlowRelTimer;
    loop.RunFor(65s);
    EXPECT_EQ(local->frame.FlowReleaseProcCnt, 2u);
    loop.RunFor(330s);
    EXPECT_EQ(local->frame.FlowReleaseProcCnt, 2u);

    RSVP_JobUpdateProtectTimer(local, 1); // it triggers the jobs while their self-message fails
    loop.RunFor(30ms);
    RSVP_JobUpdateProtectTimer(local, 1); // no news: the timer goes on
    loop.RunFor(230ms);
    EXPECT_EQ(local->frame.FlowReleaseProcCnt, 7u);
    RSVP_JobUpdateProtectTimer(local, 0);
    loop.RunFor(29s);
    EXPECT_EQ(local->frame.FlowReleaseProcCnt, 7u);
}

// Every peer is congested at first. Each step then releases one of them, in the order of the flow-release cycle.
TEST_F(Timers, FlowReleaseGoesRoundAllPeers)
{
    static std::vector<MmgrInst *> released;
    released.clear();
    RSVP_LOCAL_PEERS_S &peers = local->peers;
    RSVP_DI_RSVP_CB_S other = {.pid = 77};
    RSVP_ListPushBack(peers.rsvpList, &other);
    MmgrInst **const cycle[] = {
        &peers.tem.inst, &peers.lsc.inst, &peers.cspf.inst,       &other.inst,    &local->socket.sockMmgrInst,
        &peers.sspInst,  &peers.ifm.inst, &local->backup.haiInst, &peers.rm.inst, &local->bfd.bfdInst,
        &peers.gfd.inst};
    std::vector<Component *> fakes;
    for (MmgrInst **inst : cycle) {
        Component &fake = router.Add({});
        fake.SetMessageLimit(0);
        fakes.push_back(&fake);
        *inst = OpenChannel(fake.Cid(), [](MmgrInst *at, uint32_t state, RSVP_LOCAL_DATA_S *) {
            if (state == 0)
                released.push_back(at);
        });
        SendOn(*inst);
    }
    loop.RunFor(100ms);
    for (Component *fake : fakes)
        fake->SetMessageLimit(Component::kNoLimit);

    for (uint32_t step = 0; step < std::size(cycle); step++) {
        RSVP_ProcFlowReleaseTimer(local);
        ASSERT_EQ(released.size(), step + 1);
        EXPECT_EQ(released.back(), *cycle[step]);
    }
    EXPECT_EQ(RSVP_GetMmgrInstanceByPid(fakes[1]->Cid(), local), peers.lsc.inst);

    // A peer that takes messages again is released at once by the host's message.
    fakes[1]->SetMessageLimit(0);
    SendOn(peers.lsc.inst);
    loop.RunReady();
    fakes[1]->SetMessageLimit(Component::kNoLimit);
    loop.RunReady();
    ASSERT_EQ(released.size(), std::size(cycle) + 1);
    EXPECT_EQ(released.back(), peers.lsc.inst);
    RSVP_ListRemove(peers.rsvpList, &other);
}
