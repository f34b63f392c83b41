// Timers: their order, and callbacks that change them.
#include "platform/timer.h"

#include <gtest/gtest.h>

#include "platform/host.h"
#include "platform/memory.h"
#include "platform/sim/host.h"
#include "platform/visits.h"

using namespace std::chrono_literals;

namespace
{
struct TimerTest : testing::Test {
    TimerTest()
    {
        self = this;
        Component::Scope scope(component);
        memory = QOD_HandleInitializeByCid(component.Cid());
        EXPECT_EQ(APPTMR_CreateLib(memory, Expired, &lib), ZIB_OK);
        const uint32_t param[3] = {0, 0, 200};
        EXPECT_EQ(APPTMR_CreateInstance(lib, param, &inst), ZIB_OK);
    }
    ~TimerTest() override
    {
        EXPECT_EQ(APPTMR_DeleteLib(lib), ZIB_OK);
        EXPECT_EQ(QOD_MemUserSizeGet(memory), 0u);
        EXPECT_EQ(component.Assertions(), std::vector<std::string>{});
    }

    void Receive(const uint8_t *msg)
    {
        messages++;
        EXPECT_EQ(DMS_MsgRecvIidGet(msg), 3u);
        EXPECT_EQ(std::vector<uint8_t>(msg, msg + DMS_MsgLenGet(msg)), std::vector<uint8_t>(16));
        if (beforeHandling)
            beforeHandling();
        APPTMR_LibRcvMsg(lib, msg, 0, nullptr);
    }
    static uint32_t Expired(TimerId id, uint32_t type, void *, RSVP_LOCAL_DATA_S *)
    {
        self->order += std::to_string(type) + "@" + std::to_string((self->loop.Now() - Loop::kFirstUptime) / 1ms) + " ";
        if (self->onExpiry)
            self->onExpiry(id);
        return 0;
    }

    static inline TimerTest *self;
    Loop loop;
    Router router{loop, "A"};
    Component &component = router.Add({.onMessage = [this](const uint8_t *msg) { Receive(msg); }});
    Handle memory{};
    TimerLib *lib = nullptr;
    TimerInstance *inst = nullptr;
    std::string order; // type@milliseconds of every expiry
    uint32_t messages = 0;
    std::function<void()> beforeHandling;
    std::function<void(TimerId)> onExpiry;
};
} // namespace

TEST_F(TimerTest, ExpiresInOrderAndTellsAboutItself)
{
    int param = 0;
    TimerId late = APPTMR_CreateOnceTimer(inst, 300, 3, &param, 0);
    APPTMR_CreateOnceTimer(inst, 100, 1, nullptr, 0);
    APPTMR_CreateOnceTimer(inst, 100, 2, nullptr, 0);
    APPTMR_CreateOnceTimer(inst, 0, 0, nullptr, 0);
    EXPECT_EQ(order, "") << "never inside the call";
    loop.RunFor(250ms + 1us);
    EXPECT_EQ(order, "0@0 1@100 2@100 ");

    uint32_t type = 0;
    EXPECT_EQ(APPTMR_GetTypeByTimer(inst, late, &type), ZIB_OK);
    EXPECT_EQ(type, 3u);
    EXPECT_EQ(APPTMR_GetTimerParam(inst, late), &param);
    EXPECT_EQ(APPTMR_GetRemainTime(inst, late), 50u) << "rounded up";
    loop.RunFor(1s);
    EXPECT_EQ(order, "0@0 1@100 2@100 3@300 ");
    EXPECT_EQ(APPTMR_GetTimerParam(inst, late), nullptr);
    EXPECT_EQ(APPTMR_GetRemainTime(inst, late), 0u);
    EXPECT_EQ(APPTMR_DeleteTimer(inst, late), ZIB_ERR);
    EXPECT_EQ(APPTMR_RefreshTimer(inst, late, 5), ZIB_ERR);
}

TEST_F(TimerTest, RefreshedTimersKeepTheirTrueOrder)
{
    TimerId first = APPTMR_CreateOnceTimer(inst, 10, 1, nullptr, 0);
    TimerId second = APPTMR_CreateOnceTimer(inst, 20, 2, nullptr, 0);
    APPTMR_CreateOnceTimer(inst, 30, 3, nullptr, 0);
    APPTMR_RefreshTimer(inst, first, 40);
    APPTMR_RefreshTimer(inst, second, 30); // as late as the third, but armed after it
    TimerId early = APPTMR_CreateOnceTimer(inst, 100, 4, nullptr, 0);
    APPTMR_RefreshTimer(inst, early, 5);
    loop.RunFor(1s);
    EXPECT_EQ(order, "4@5 3@30 2@30 1@40 ");
    EXPECT_EQ(messages, 3u) << "none for a timer that was put off";
}

TEST_F(TimerTest, AWakeUpDoesNotSortTimersWhoseOldMomentIsStillAhead)
{
    for (int i = 0; i < 1000; i++)
        APPTMR_RefreshTimer(inst, APPTMR_CreateOnceTimer(inst, 100000, 1, nullptr, 0), 200000);
    APPTMR_CreateOnceTimer(inst, 10, 2, nullptr, 0);
    const uint64_t before = visitCount;
    loop.RunFor(1s);
    EXPECT_EQ(visitCount, before) << "none of them looks for a new place";
    EXPECT_EQ(order, "2@10 ");
}

TEST_F(TimerTest, AHandlerMayStopOrRefreshItsOwnTimer)
{
    APPTMR_CreateOnceTimer(inst, 10, 1, nullptr, 0);
    onExpiry = [&](TimerId id) { EXPECT_EQ(APPTMR_DeleteTimer(inst, id), ZIB_ERR) << "gone before its callback"; };
    loop.RunFor(10ms);

    TimerId periodic = APPTMR_CreatePeriodTimer(inst, 10, 2, nullptr, 0);
    onExpiry = [&](TimerId id) {
        EXPECT_EQ(APPTMR_GetRemainTime(inst, id), 10u) << "armed anew before its callback";
        APPTMR_RefreshTimer(inst, id, 50);
        onExpiry = nullptr;
    };
    loop.RunFor(150ms);
    EXPECT_EQ(order, "1@10 2@20 2@70 2@120 ");
    onExpiry = [&](TimerId id) { EXPECT_EQ(APPTMR_DeleteTimer(inst, id), ZIB_OK); };
    loop.RunFor(1s);
    EXPECT_EQ(order, "1@10 2@20 2@70 2@120 2@170 ");
    EXPECT_EQ(APPTMR_DeleteTimer(inst, periodic), ZIB_ERR);
}

TEST_F(TimerTest, ATimerDeletedAfterItsMessageWasSentNeverFires)
{
    TimerId timer = APPTMR_CreateOnceTimer(inst, 10, 1, nullptr, 0);
    beforeHandling = [&] { EXPECT_EQ(APPTMR_DeleteTimer(inst, timer), ZIB_OK); };
    loop.RunFor(1s);
    EXPECT_EQ(messages, 1u);
    EXPECT_EQ(order, "");
}

TEST_F(TimerTest, SplitsManyExpiriesOverSeveralMessages)
{
    for (uint32_t i = 0; i < 201; i++)
        APPTMR_CreateOnceTimer(inst, 10, 1, nullptr, 0);
    uint32_t expired = 0;
    onExpiry = [&](TimerId) {
        if (++expired == 1)
            APPTMR_CreateOnceTimer(inst, 0, 2, nullptr, 0); // waits for a later message
    };
    loop.RunFor(10ms);
    EXPECT_EQ(expired, 202u);
    EXPECT_EQ(messages, 2u);
}

TEST_F(TimerTest, ALostMessageIsSentAgain)
{
    uint32_t lost = 0;
    loop.Tap([&](const uint8_t *) { return ++lost > 1; });
    APPTMR_CreateOnceTimer(inst, 10, 1, nullptr, 0);
    loop.RunFor(5s);
    EXPECT_EQ(order, "1@1010 ");
}

TEST_F(TimerTest, AnOldIdentifierNamesNoNewTimer)
{
    TimerId old = APPTMR_CreateOnceTimer(inst, 10, 1, nullptr, 0);
    APPTMR_DeleteTimer(inst, old);
    for (uint32_t i = 0; i < 100'000; i++) {
        TimerId timer = APPTMR_CreateOnceTimer(inst, 10, 1, nullptr, 0);
        ASSERT_NE(timer, 0u);
        ASSERT_EQ(APPTMR_DeleteTimer(inst, old), ZIB_ERR);
        APPTMR_DeleteTimer(inst, timer);
    }
    component.FailAllocation(1);
    EXPECT_EQ(APPTMR_CreateOnceTimer(inst, 10, 1, nullptr, 0), 0u);
}

TEST_F(TimerTest, AnEndedLibraryAnswersFailure)
{
    TimerLib *ended = nullptr;
    TimerInstance *endedInst = nullptr;
    const uint32_t param[3] = {0, 0, 200};
    {
        Component::Scope scope(component);
        APPTMR_CreateLib(memory, Expired, &ended);
    }
    APPTMR_CreateInstance(ended, param, &endedInst);
    TimerId timer = APPTMR_CreateOnceTimer(endedInst, 10, 9, nullptr, 0);
    EXPECT_EQ(APPTMR_DeleteLib(ended), ZIB_OK);
    EXPECT_EQ(APPTMR_DeleteTimer(endedInst, timer), ZIB_ERR);
    EXPECT_EQ(APPTMR_CreateOnceTimer(endedInst, 10, 9, nullptr, 0), 0u);
    EXPECT_EQ(APPTMR_DeleteLib(ended), ZIB_ERR);
    loop.RunFor(1s);
    EXPECT_EQ(order, "");
}

TEST_F(TimerTest, ManyThatWerePutOffMoveInSeveralDispatchesAndDelayNobody)
{
    for (int i = 0; i < 5000; i++)
        APPTMR_RefreshTimer(inst, APPTMR_CreateOnceTimer(inst, 10, 1, nullptr, 0), 500);
    APPTMR_CreateOnceTimer(inst, 10, 2, nullptr, 0);
    uint32_t dispatches = 0;
    component.aroundDispatch = [&](const std::function<void()> &dispatch) {
        dispatches++;
        dispatch();
    };
    loop.RunFor(100ms);
    component.aroundDispatch = nullptr;
    EXPECT_EQ(order, "2@10 ");
    EXPECT_GE(dispatches, 5u);
}
