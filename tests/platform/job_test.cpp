// Background jobs: priorities, slices, load, and lost messages.
#include "platform/job.h"

#include <gtest/gtest.h>

#include "platform/host.h"
#include "platform/memory.h"
#include "platform/sim/host.h"

using namespace std::chrono_literals;

namespace
{
struct JobTest : testing::Test {
    JobTest()
    {
        self = this;
        Component::Scope scope(component);
        memory = QOD_HandleInitializeByCid(component.Cid());
        EXPECT_EQ(ZIB_JOB_Init_Slow(memory, 0, 0, SendNull, nullptr, 0, Dispatch, &lib, Protect, CheckCpu), ZIB_OK);
        for (uint32_t priority = 1; priority <= 8; priority++) // each type has the number of its priority
            EXPECT_EQ(ZIB_JOB_RegisterType(lib, priority, priority), ZIB_OK);
        EXPECT_EQ(ZIB_JOB_RegisterType_Slow(lib, 10, 1, 100, 200, 20, 10, 300), ZIB_OK);
    }
    ~JobTest() override
    {
        EXPECT_EQ(ZIB_JOB_Terminate(lib), ZIB_OK);
        EXPECT_EQ(QOD_MemUserSizeGet(memory), 0u);
    }

    static uint32_t SendNull(RSVP_LOCAL_DATA_S *)
    {
        if (self->isSendRefused)
            return ZIB_ERR;
        return self->component.Send(self->component.Cid(), 3 << 8 | 77, {0, 8, 0, 249, 0, 0, 0, 0});
    }
    static void Protect(RSVP_LOCAL_DATA_S *, uint32_t state) { self->order += "protect" + std::to_string(state) + " "; }
    static uint32_t CheckCpu(RSVP_LOCAL_DATA_S *) { return self->isCpuFree; }
    static uint32_t Dispatch(uint32_t, void *data, RSVP_LOCAL_DATA_S *, uint32_t *)
    {
        return (*static_cast<std::function<uint32_t()> *>(data))();
    }
    uint32_t Create(uint32_t type, std::function<uint32_t()> &slice)
    {
        uint32_t id = 0;
        EXPECT_EQ(ZIB_JOB_Create(lib, "job", type, &slice, &id), ZIB_OK);
        return id;
    }
    // A job that writes its name and answers the same each time.
    std::function<uint32_t()> Writer(const char *name, uint32_t answer)
    {
        return [this, name, answer] {
            order += name;
            return answer;
        };
    }

    static inline JobTest *self;
    Loop loop;
    Router router{loop, "A"};
    Component &component = router.Add({.onMessage = [this](const uint8_t *) { ZIB_JOB_Scheduler(lib); }});
    Handle memory{};
    JobLib *lib = nullptr;
    std::string order;
    bool isSendRefused = false;
    uint32_t isCpuFree = 1;
};
} // namespace

TEST_F(JobTest, EachPriorityHasItsSliceInEachPass)
{
    std::function<uint32_t()> high = Writer("H", ZIB_JOB_MORE);
    std::function<uint32_t()> low = Writer("l", ZIB_JOB_MORE);
    std::function<uint32_t()> other = Writer("o", ZIB_JOB_FINISHED);
    Create(1, low);
    Create(1, other);
    Create(8, high);
    EXPECT_EQ(order, "");
    loop.RunReady();
    EXPECT_EQ(order, "Hl") << "the first pass runs at once, the next one 1 ms later";
    loop.RunFor(3ms);
    EXPECT_EQ(order, "HlHoHlHl");
    order.clear();
    EXPECT_TRUE(loop.RunFor(1s)) << "a job that goes on for ever does not stop the clock";
    EXPECT_EQ(order.size(), 2000u);
    order.clear();
    ZIB_JOB_SetCpuOverloadState(lib, 4);
    loop.RunFor(1s);
    EXPECT_LE(order.size(), 202u);
}

TEST_F(JobTest, NoDispatchHasTwoSlices)
{
    std::function<uint32_t()> high = Writer("H", ZIB_JOB_MORE);
    std::function<uint32_t()> low = Writer("l", ZIB_JOB_MORE);
    Create(8, high);
    Create(1, low);
    size_t most = 0;
    component.aroundDispatch = [&](const std::function<void()> &dispatch) {
        order.clear();
        dispatch();
        most = std::max(most, order.size());
    };
    loop.RunFor(10ms);
    EXPECT_EQ(most, 1u);
    component.aroundDispatch = nullptr;
}

TEST_F(JobTest, AJobThatWorksIsNotPacedLikeOneThatWaits)
{
    uint32_t slices = 0;
    std::function<uint32_t()> worker = [&] {
        ZIB_Free_F(ZIB_SimpleAlloc_F(memory, 8, __FILE__, __LINE__), __FILE__, __LINE__);
        return ++slices < 313 ? ZIB_JOB_MORE : ZIB_JOB_FINISHED;
    };
    Create(1, worker);
    loop.RunFor(7ms);
    EXPECT_EQ(slices, 313u);

    worker = [&] { // one whose work leaves no trace in the memory accounts says so
        ZIB_JOB_NoteProgress(lib);
        return --slices > 0 ? ZIB_JOB_MORE : ZIB_JOB_FINISHED;
    };
    Create(1, worker);
    loop.RunFor(7ms);
    EXPECT_EQ(slices, 0u);
}

TEST_F(JobTest, JobsMayDeleteThemselvesAndOthersAndCreateMore)
{
    uint32_t victim = 0;
    uint32_t own = 0;
    std::function<uint32_t()> neverRuns = Writer("x", ZIB_JOB_MORE);
    std::function<uint32_t()> born = Writer("b", ZIB_JOB_FINISHED);
    std::function<uint32_t()> killer = [&] {
        order += "k";
        EXPECT_EQ(ZIB_JOB_Delete(lib, victim), ZIB_OK);
        EXPECT_EQ(ZIB_JOB_Delete(lib, own), ZIB_OK);
        Create(1, born); // of lower priority, yet not in this pass
        return ZIB_JOB_MORE;
    };
    own = Create(8, killer);
    victim = Create(7, neverRuns);
    loop.RunReady();
    EXPECT_EQ(order, "k");
    loop.RunFor(1s);
    EXPECT_EQ(order, "kb");
    EXPECT_EQ(ZIB_JOB_Delete(lib, own), ZIB_ERR);
    EXPECT_EQ(QOD_MemUserSizeGet(memory), 0u);
}

TEST_F(JobTest, AnUnknownAnswerEndsTheJobWithAReport)
{
    std::function<uint32_t()> odd = Writer("o", 5);
    Create(3, odd);
    loop.RunFor(1s);
    EXPECT_EQ(order, "o");
    EXPECT_EQ(component.Assertions().size(), 1u);
    uint32_t id = 0;
    EXPECT_EQ(ZIB_JOB_Create(lib, "job", 99, nullptr, &id), ZIB_ERR) << "an unregistered type";
    EXPECT_EQ(ZIB_JOB_RegisterType(lib, 3, 1), ZIB_ERR);
}

TEST_F(JobTest, SlowJobsPauseLongerUnderLoad)
{
    struct {
        uint32_t isCpuFree, level, atLeast, atMost;
    } rows[] = {{1, 0, 99, 101}, {0, 0, 3, 4}, {1, 2, 3, 4}};
    std::function<uint32_t()> slow = Writer("s", ZIB_JOB_MORE);
    Create(10, slow);
    loop.RunReady();
    EXPECT_EQ(order, "s");
    for (const auto &row : rows) {
        SCOPED_TRACE(row.level);
        isCpuFree = row.isCpuFree;
        ZIB_JOB_SetCpuOverloadState(lib, row.level);
        order.clear();
        loop.RunFor(1s);
        EXPECT_GE(order.size(), row.atLeast);
        EXPECT_LE(order.size(), row.atMost);
    }
}

TEST_F(JobTest, AFailedSelfMessageIsReportedAndTriedAgain)
{
    std::function<uint32_t()> job = Writer("j", ZIB_JOB_FINISHED);
    isSendRefused = true;
    Create(1, job);
    loop.RunFor(120ms);
    EXPECT_EQ(order, "protect1 ");
    EXPECT_EQ(ZIB_JOB_TriggerSchedule(lib), ZIB_OK);
    EXPECT_EQ(order, "protect1 j");
    Create(1, job);
    isSendRefused = false;
    loop.RunFor(60ms);
    EXPECT_EQ(order, "protect1 jprotect0 j");
}

TEST_F(JobTest, ALostSelfMessageIsMadeUpForByTheTrigger)
{
    bool isLost = true;
    loop.Tap([&](const uint8_t *) { return !isLost; });
    std::function<uint32_t()> job = Writer("j", ZIB_JOB_MORE);
    Create(1, job);
    loop.RunFor(30s);
    EXPECT_EQ(order, "");
    isLost = false;
    ZIB_JOB_TriggerSchedule(lib);
    loop.RunFor(2ms);
    EXPECT_EQ(order, "jjj");
}

TEST_F(JobTest, ASliceMayEndTheLibrary)
{
    std::function<uint32_t()> last = [&] {
        order += "l";
        ZIB_JOB_Terminate(lib);
        return ZIB_JOB_MORE;
    };
    std::function<uint32_t()> other = Writer("x", ZIB_JOB_MORE);
    Create(8, last);
    Create(1, other);
    loop.RunFor(1s);
    EXPECT_EQ(order, "l");
    EXPECT_EQ(ZIB_JOB_Scheduler(lib), ZIB_ERR);
}
