// How fast reroute paces itself.
#include "core/bypass/rsvp_cor_frr_timer.h"

#include "include/rsvp_mem.h"
#include "include/rsvp_type_frr.h"
#include "platform/timer.h"
#include "scheduler/rsvp_bas_timer_start.h"
#include "tests/support/model.h"

using namespace std::chrono_literals;

class FrrTimers : public ModelTest
{
  protected:
    uint32_t Remaining(TimerId timer) { return APPTMR_GetRemainTime(local->frame.timerInst, timer); }
};

TEST_F(FrrTimers, UpgradeBacksOffAndBeginsAnew)
{
    local->bypass.FrrTimerInterval = 15000; // after construction
    for (uint32_t ms : {30000, 1000, 2000, 4000, 8000, 16000, 1000}) {
        RSVP_StartFrrUpgradeTimer(local);
        EXPECT_EQ(local->bypass.FrrTimerInterval, ms);
        EXPECT_EQ(Remaining(local->bypass.frrTimer), ms);
    }
    local->bypass.isTedbChgPending = 1;
    RSVP_StartFrrUpgradeTimer(local);
    EXPECT_EQ(Remaining(local->bypass.frrTimer), 2000u);
    local->bypass.isTedbChgPending = 0;
    local->bypass.FrrTimerInterval = 0;
    RSVP_StartFrrUpgradeTimer(local);
    EXPECT_EQ(Remaining(local->bypass.frrTimer), 4000u);
    APPTMR_DeleteTimer(local->frame.timerInst, local->bypass.frrTimer); // as if it had expired unnoticed
    RSVP_StartFrrUpgradeTimer(local);
    EXPECT_EQ(Remaining(local->bypass.frrTimer), 8000u);
    RSVP_StopTimer(&local->bypass.frrTimer, local);
}

TEST_F(FrrTimers, RecallWaitsLongerWithEachRetry)
{
    static constexpr struct {
        uint32_t baseMs;
        uint32_t retries;
        uint32_t retriesAfter;
        uint32_t leastMs;
        uint32_t mostMs;
    } kRows[] = {
        {10000, 0, 1, 10000, 10000}, {5000, 0, 1, 5000, 15000},      {20000, 3, 3, 15000, 45000},
        {20000, 1, 1, 20000, 20000}, {5000, 30, 30, 150000, 450000},
    };
    RSVP_PSB_S *psb = AddPsb({});
    RSVP_FRR_INFO_S frrInfo{};
    RSVP_TEMP_BIND_INFO_S tempBind{};
    EXPECT_EQ(RSVP_StartRecallBindingTimer(psb, 5000, local), RSVP_OK); // no binding under way
    psb->frrInfo = &frrInfo;
    psb->tempBind = &tempBind;
    for (const auto &row : kRows) {
        SCOPED_TRACE(row.baseMs);
        frrInfo.recallCount = row.retries;
        EXPECT_EQ(RSVP_StartRecallBindingTimer(psb, row.baseMs, local), RSVP_OK);
        EXPECT_EQ(frrInfo.recallCount, row.retriesAfter);
        EXPECT_GE(Remaining(tempBind.recallTimer), row.leastMs);
        EXPECT_LE(Remaining(tempBind.recallTimer), row.mostMs);
        RSVP_StopRecallBindingTimer(psb, local);
        EXPECT_EQ(tempBind.recallTimer, 0u);
        EXPECT_EQ(frrInfo.recallCount, 0u);
    }
    frrInfo.recallCount = 4;
    RSVP_StopRecallBindingTimer(psb, local); // also without a timer
    EXPECT_EQ(frrInfo.recallCount, 0u);

    psb->FastRerouteInUseFlag = RSVP_FRR_PLR_IN_USE;
    EXPECT_EQ(RSVP_StartRecallBindingTimer(psb, 5000, local), RSVP_OK);
    EXPECT_EQ(tempBind.recallTimer, 0u);
    psb->FastRerouteInUseFlag = 0;
    psb->frrInfo = nullptr;
    psb->tempBind = nullptr;
}

TEST_F(FrrTimers, SlowPathComputationLowersTheRate)
{
    local->bypass.upgradeRate = 100;
    EXPECT_EQ(RSVP_CreateBypassUpgradeRateTimer(local), RSVP_OK);
    loop.RunFor(999ms);
    EXPECT_EQ(local->bypass.upgradeRate, 100);
    loop.RunFor(2ms);
    EXPECT_EQ(local->bypass.upgradeRate, 6);
    EXPECT_EQ(local->bypass.upgradeRateTimer, 0u);

    EXPECT_EQ(RSVP_CreateBypassUpgradeTimer(nullptr, 0, local), RSVP_ERR);
    EXPECT_EQ(RSVP_CreateBypassUpgradeTimer(nullptr, 1000, local), RSVP_OK);
    loop.RunFor(1001ms);
    EXPECT_EQ(local->bypass.upgradeTimer, 0u);
}
