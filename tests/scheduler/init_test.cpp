// Construction and teardown of an instance, by the calls that its host makes.
#include "scheduler/rsvp_sch_init.h"

#include <cstring>
#include <memory>

#include <gtest/gtest.h>

#include "include/rsvp_local.h"
#include "include/rsvp_type_if.h"
#include "platform/host.h"
#include "platform/sim/host.h"
#include "platform/sim/secrets.h"
#include "scheduler/rsvp_sch_init_data.h"
#include "scheduler/rsvp_sch_recv.h"

using namespace std::chrono_literals;

class Construction : public testing::Test
{
  protected:
    Loop loop;
    Router router{loop, "A"};
    KeychainStore keychains{router};
    Component &rsvp = router.Add({.entry = {RSVP_Construct, RSVP_RecvProc}});
};

TEST_F(Construction, LeavesNothingBehind)
{
    ASSERT_EQ(rsvp.Construct(), 0u);
    const RSVP_LOCAL_DATA_S &local = *rsvp.Local();
    EXPECT_EQ(local.RsvpPid, rsvp.Pid());
    EXPECT_EQ(local.Rsvp0Pid, rsvp.Pid());
    EXPECT_EQ(local.RsvpWorkMode, RSVP_ROLE_NOT_WORKING);
    EXPECT_EQ(local.IsStartWork, 0u);
    EXPECT_NE(local.codec.enterpriseCode, 0u) << "or its private objects say nothing";
    const RSVP_IFENTRY_S *defaultIf = RSVP_TreeFirst(local.interface.ifTree);
    ASSERT_TRUE(defaultIf);
    EXPECT_EQ(defaultIf->IfIndex, RSVP_DEFAULT_IF);
    EXPECT_EQ(defaultIf->ownerPid, rsvp.Pid());

    EXPECT_TRUE(loop.RunFor(1h));
    rsvp.Destroy();
    EXPECT_EQ(rsvp.MemoryBlocks(), std::vector<std::string>());
    EXPECT_EQ(rsvp.Assertions(), std::vector<std::string>());
}

// Some allocations it can do without.
TEST_F(Construction, EndsCleanlyWhateverAllocationFails)
{
    uint32_t refusals = 0;
    for (uint32_t n = 1; n < 100; n++) {
        SCOPED_TRACE("allocation " + std::to_string(n));
        Component &copy = router.Add({.entry = {RSVP_Construct, RSVP_RecvProc}});
        copy.FailAllocation(n);
        if (copy.Construct() == 0)
            copy.Destroy();
        else
            refusals++;
        EXPECT_EQ(copy.MemoryBlocks(), std::vector<std::string>());
        EXPECT_EQ(copy.Assertions(), std::vector<std::string>());
    }
    EXPECT_GE(refusals, 8u);
}

TEST_F(Construction, MayBeTornDownTwice)
{
    ASSERT_EQ(rsvp.Construct(), 0u);
    Component::Scope scope(rsvp);
    EXPECT_EQ(RSVP_Destruct(rsvp.Local()), 0u);
    EXPECT_EQ(RSVP_Destruct(rsvp.Local()), 0u);
    EXPECT_EQ(RSVP_Destruct(nullptr), 10000u);
}

TEST_F(Construction, MissingRouterNumbersDoNotStopIt)
{
    ASSERT_EQ(rsvp.Construct(), 0u);
    EXPECT_EQ(rsvp.Local()->VrId, 0u);
    EXPECT_EQ(rsvp.Local()->config.lspThresUpper, 80u);
}

TEST_F(Construction, RefusesUnknownPhasesAndEmptiesTheInstance)
{
    ASSERT_EQ(rsvp.Construct(), 0u);
    Component::Scope scope(rsvp);
    EXPECT_EQ(RSVP_Construct(7, rsvp.Pid(), rsvp.Cid(), rsvp.Local()), 10000u);
    EXPECT_FALSE(RSVP_TreeFirst(rsvp.Local()->interface.ifTree));
    EXPECT_FALSE(rsvp.Local()->frame.jobLib);
}

TEST_F(Construction, FailsForAComponentThatTheHostDoesNotKnow)
{
    static constexpr uint32_t kNobody = 4711;
    Component::Scope scope(rsvp);
    EXPECT_EQ(RSVP_Construct(0, rsvp.Pid(), kNobody, nullptr), 0x22801075u);

    // With a record of its own it gets as far as the receiver of the pipe, and gives everything back.
    auto record = std::make_unique<RSVP_LOCAL_DATA_S>();
    std::memset(record.get(), 0xA5, sizeof(*record));
    EXPECT_EQ(RSVP_Construct(0, rsvp.Pid(), kNobody, record.get()), 10000u);
    EXPECT_FALSE(record->frame.jobLib);
    EXPECT_FALSE(record->frame.packetBuffer);
    EXPECT_EQ(rsvp.MemoryBlocks(), std::vector<std::string>());
}

TEST_F(Construction, TeardownOfAnEmptyRecordDoesNothing)
{
    auto record = std::make_unique<RSVP_LOCAL_DATA_S>();
    Component::Scope scope(rsvp);
    EXPECT_EQ(RSVP_Construct(3, rsvp.Pid(), rsvp.Cid(), record.get()), 10000u);
    EXPECT_EQ(rsvp.Assertions(), std::vector<std::string>());
}

TEST_F(Construction, DiagnosisBlockIsMadeOnceAndWhole)
{
    ASSERT_EQ(rsvp.Construct(), 0u);
    Component::Scope scope(rsvp);
    const std::vector<std::string> before = rsvp.MemoryBlocks();
    for (uint32_t n = 1; n <= 3; n++) {
        rsvp.FailAllocation(n);
        EXPECT_EQ(RSVP_InitOrluInfoInLocal(rsvp.Local()), 10000u);
        EXPECT_EQ(rsvp.MemoryBlocks(), before);
    }
    EXPECT_EQ(RSVP_InitOrluInfoInLocal(rsvp.Local()), 0u);
    const RSVP_ORLU_INFO_S *first = rsvp.Local()->distributed.orlu;
    EXPECT_EQ(RSVP_InitOrluInfoInLocal(rsvp.Local()), 0u);
    EXPECT_EQ(rsvp.Local()->distributed.orlu, first);
    EXPECT_EQ(RSVP_DestroyOrluInfoInLocal(rsvp.Local()), 0u);
    EXPECT_EQ(rsvp.MemoryBlocks(), before);
}
