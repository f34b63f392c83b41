// Who gets the expiry of a timer, and the release of the peers' flow control.
#include "scheduler/rsvp_sch_timer.h"

#include <optional>

#include <gtest/gtest.h>

#include "include/rsvp_local.h"
#include "include/rsvp_result.h"
#include "platform/sim/host.h"
#include "scheduler/rsvp_bas_timer.h"
#include "scheduler/rsvp_bas_timer_flow.h"
#include "scheduler/rsvp_sch_init.h"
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

TEST_F(Timers, FlowReleaseGoesRoundTheElevenPeers)
{
    EXPECT_EQ(RSVP_StartFlowReleaseTimer(local), RSVP_OK);
    EXPECT_EQ(RSVP_StartFlowReleaseTimer(local), RSVP_ERR);
    slots[RSVP_TIMER_FLOW_RELEASE] = RSVP_ProcJobTrigFlowRelTimer;
    loop.RunFor(65s);
    EXPECT_EQ(local->frame.FlowReleaseProcCnt, 2u);
    loop.RunFor(330s);
    EXPECT_EQ(local->frame.FlowReleaseProcCnt, 2u);
}
