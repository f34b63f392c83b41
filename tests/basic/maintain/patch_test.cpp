// The spare functions that wait for a hot patch. A patch finds them by name, and so does this.
#include <dlfcn.h>

#include "basic/maintain/rsvp_bas_patch.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_timer_slot.h"
#include "tests/support/instance.h"

class SparePatchFunctions : public InstanceTest
{
  protected:
    template <class Function> static Function *Find(const std::string &name, size_t n, const char *params)
    {
        const std::string plain = name + std::to_string(n);
        const std::string mangled = "_Z" + std::to_string(plain.size()) + plain + params;
        return reinterpret_cast<Function *>(dlsym(RTLD_DEFAULT, mangled.c_str()));
    }
    using Hook = uint32_t(RSVP_LOCAL_DATA_S *);
    using Starter = void(RSVP_LOCAL_DATA_S *);
    using Handler = uint32_t(void *, RSVP_LOCAL_DATA_S *);
    static constexpr const char *kLocal = "P17RSVP_LOCAL_DATA_S";
    static constexpr const char *kBoth = "PvP17RSVP_LOCAL_DATA_S";

    void ExpectFlags(uint32_t first, uint32_t second)
    {
        EXPECT_EQ(local->lsp.spareWords[0], first);
        EXPECT_EQ(local->lsp.spareWords[1], second);
        local->lsp.spareWords[0] = 7;
        local->lsp.spareWords[1] = 7;
    }
};

TEST_F(SparePatchFunctions, HooksJobsAndCreatorsOnlyCheckTheirArguments)
{
    for (const char *name :
         {"RSVP_PAT_WillBePatchedFuncWhenPatchActive", "RSVP_PAT_WillBePatchedFuncWhenPatchDeactive"}) {
        for (size_t n = 1; n <= 10; n++) {
            auto *hook = Find<Hook>(name, n, kLocal);
            ASSERT_TRUE(hook) << name << n;
            EXPECT_EQ(hook(local), RSVP_OK);
        }
    }
    const struct {
        const char *name;
        size_t count;
    } rows[] = {{"RSVP_ProcLmtPatchJob", 32}, {"RSVP_CreateLmtOnceTimer", 24}};
    for (const auto &row : rows) {
        for (size_t n = 1; n <= row.count; n++) {
            auto *spare = Find<Handler>(row.name, n, kBoth);
            ASSERT_TRUE(spare) << row.name << n;
            EXPECT_EQ(spare(&loop, local), RSVP_OK);
            EXPECT_EQ(rsvp.Assertions().size(), 0u);
            EXPECT_EQ(spare(nullptr, local), RSVP_ERR);
            EXPECT_EQ(rsvp.Assertions().size(), 1u);
            rsvp.ClearAssertions();
        }
    }
}

// What a handler does not free is found when the instance ends.
TEST_F(SparePatchFunctions, EachTimerHandlerClearsItsOwnTimerAlone)
{
    ExpectFlags(0, 0);
    for (size_t n = 1; n <= 24; n++) {
        SCOPED_TRACE(n);
        auto *once = Find<Handler>("RSVP_ProcLmtOnceTimer", n, kBoth);
        auto *period = Find<Handler>("RSVP_ProcLmtPeriodTimer", n, kBoth);
        auto *start = Find<Starter>("RSVP_StartLmtPeriodTimer", n, kLocal);
        ASSERT_TRUE(once && period && start);

        TimerId &onceTimer = local->lsp.spareOnceTimers[n - 1];
        onceTimer = 5;
        EXPECT_EQ(once(nullptr, local), RSVP_OK);
        EXPECT_EQ(onceTimer, 0u);
        ExpectFlags(7, 7);
        onceTimer = 5;
        EXPECT_EQ(once(RSVP_NewArray<uint8_t>(RSVP_MEM_TIMER, 4, local), local), RSVP_OK);
        EXPECT_EQ(onceTimer, 0u);
        ExpectFlags(0, 1);

        TimerId &periodTimer = local->lsp.sparePeriodTimers[n - 1];
        start(local);
        EXPECT_EQ(periodTimer, 0u);
        auto *param = RSVP_NewArray<uint8_t>(RSVP_MEM_TIMER, 4, local);
        periodTimer = APPTMR_CreatePeriodTimer(local->frame.timerInst, 50, RSVP_TIMER_PREEMPT, param, 2);
        ASSERT_NE(periodTimer, 0u);
        start(local);
        EXPECT_NE(periodTimer, 0u);
        EXPECT_EQ(period(param, local), RSVP_OK); // the parameter goes with the timer, once
        EXPECT_EQ(periodTimer, 0u);
        ExpectFlags(0, 1);
    }
}
