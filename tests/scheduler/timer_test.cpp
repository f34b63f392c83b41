// Who gets the expiry of a timer, and the release of the peers' flow control.
#include "scheduler/rsvp_sch_timer.h"

#include <optional>

#include <gtest/gtest.h>

#include "include/rsvp_local.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_instance.h"
#include "platform/channel.h"
#include "platform/sim/host.h"
#include "platform/sim/secrets.h"
#include "scheduler/rsvp_bas_timer.h"
#include "scheduler/rsvp_bas_timer_flow.h"
#include "scheduler/rsvp_sch_init.h"
#include "scheduler/rsvp_sch_job.h"
#include "scheduler/rsvp_sch_recv.h"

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

class Timers : public testing::Test
{
  protected:
    Timers()
    {
        g_expiries = 0;
        EXPECT_EQ(rsvp.Construct(), 0u);
        scope.emplace(rsvp);
        local = rsvp.Local();
        std::fill(std::begin(slots), std::end(slots), Count);
        slots[5] = nullptr;
        local->frame.timerTable = slots;
    }
    ~Timers() override
    {
        scope.reset();
        rsvp.Destroy();
        EXPECT_EQ(rsvp.MemoryBlocks(), std::vector<std::string>());
    }

    RSVP_TIMER_HANDLER slots[RSVP_TIMER_SLOTS];
    Loop loop;
    Router router{loop, "A"};
    KeychainStore keychains{router};
    Component &rsvp = router.Add({.entry = {RSVP_Construct, RSVP_RecvProc}});
    std::optional<Component::Scope> scope;
    RSVP_LOCAL_DATA_S *local;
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

// Every peer is congested at first. Each step then releases one of them, in the published order.
TEST_F(Timers, FlowReleaseGoesRoundAllPeers)
{
    static std::vector<MmgrInst *> released;
    released.clear();
    if (!local->peers.mmgrLib) {
        MmgrLibParam param = {.memory = local->frame.memHandles[RSVP_MEM_MMGR], .jobType = 250, .cid = rsvp.Cid()};
        local->peers.mmgrLib = APPMMGR_CreateLibEx(&param, RSVP_JobUpdateProtectTimer, local);
    }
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
        RSVP_MMGR_INST_PARAM_S param = {.ownId = rsvp.Pid(), .peerId = fake.Cid(), .sendOption = 6};
        param.timers = local->frame.timerInst;
        param.resendType = RSVP_TIMER_MMGR_RESEND;
        param.channel = 0x0301;
        param.call.packMessage = [](MmgrInst *, uint32_t, void *, uint32_t, uint8_t *, uint32_t, uint16_t *length,
                                    RSVP_LOCAL_DATA_S *) {
            *length = 4;
            return 0u;
        };
        param.call.flowControl = [](MmgrInst *at, uint32_t state, RSVP_LOCAL_DATA_S *) {
            if (state == 0)
                released.push_back(at);
        };
        *inst = APPMMGR_CreateInstance(peers.mmgrLib, &param, local);
        APPMMGR_SetPeerStatus(*inst, MMGR_PEER_UP, local);
        APPMMGR_Send(*inst, 1 << 16, APPMMGR_AllocSendEntry(*inst, 4, local), 0, local);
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
    APPMMGR_Send(peers.lsc.inst, 1 << 16, APPMMGR_AllocSendEntry(peers.lsc.inst, 4, local), 0, local);
    loop.RunReady();
    fakes[1]->SetMessageLimit(Component::kNoLimit);
    loop.RunReady();
    ASSERT_EQ(released.size(), std::size(cycle) + 1);
    EXPECT_EQ(released.back(), peers.lsc.inst);
    RSVP_ListRemove(peers.rsvpList, &other);
}
