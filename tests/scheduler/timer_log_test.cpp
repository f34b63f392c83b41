// Summaries in the diagnostic log.
#include "scheduler/rsvp_bas_timer_log.h"

#include "include/rsvp_type_vfy.h"
#include "tests/support/instance.h"

using namespace std::chrono_literals;

using PeriodicLogs = InstanceTest;

TEST_F(PeriodicLogs, GlobalLogsFollowEverySecondTickOnTheMaster)
{
    local->RsvpWorkMode = RSVP_ROLE_MASTER;
    EXPECT_EQ(RSVP_StartLogStatisticTimer(local), RSVP_OK);
    EXPECT_EQ(RSVP_StartLogStatisticTimer(local), RSVP_ERR);
    std::string due;
    for (uint32_t tick = 0; tick < 5; tick++) {
        loop.RunFor(30min + 1ms);
        due += RSVP_IsGlobalLogDue(local) ? "x" : "-";
        local->RsvpWorkMode = RSVP_ROLE_SLAVE;
        EXPECT_FALSE(RSVP_IsGlobalLogDue(local));
        local->RsvpWorkMode = RSVP_ROLE_MASTER;
    }
    EXPECT_EQ(due, "-x-x-");
}

TEST_F(PeriodicLogs, AChannelIsReportedOnceForEachChange)
{
    Component &busy = router.Add({});
    busy.SetMessageLimit(0); // refuses every message
    const struct {
        const char *name;
        uint32_t peerId;
        uint32_t log;
        const char *end; // of the line
    } rows[] = {
        {"held back", busy.Cid(), 0x09731002, "LSC ab YES 1"},
        {"lost", 0xDEAD, 0x09731001, "LSC ab 1"}, // nobody has this identifier
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        MmgrInst *inst = OpenChannel(row.peerId);
        ASSERT_TRUE(inst);
        const auto report = [&] {
            logs.Clear();
            RSVP_WriteMmgrInfoLog(inst, 0xAB, "LSC", local);
            return logs.Records().size();
        };
        EXPECT_EQ(report(), 0u);
        SendOn(inst);
        loop.RunFor(100ms);
        ASSERT_EQ(report(), 1u);
        EXPECT_EQ(logs.Records()[0].id, row.log);
        EXPECT_TRUE(logs.Records()[0].text.ends_with(row.end)) << logs.Records()[0].text;
        EXPECT_EQ(report(), 0u);
        APPMMGR_DestroyInstance(&inst, local);
    }
    RSVP_WriteMmgrInfoLog(nullptr, 0xAB, "LSC", local);
}

TEST_F(PeriodicLogs, AVerificationIsReportedWhenItChangedSomething)
{
    ASSERT_TRUE(local->smooth.temVerifyRing);
    for (uint32_t cycle = 0; cycle < RSVP_TEM_VFY_CYCLES; cycle++) {
        EXPECT_EQ(local->smooth.temVerifyIndex, cycle);
        local->smooth.temVerifyRing[cycle].psb.verified = 7;
        local->smooth.temVerifyRing[cycle].bypass.deleted = cycle == 4;
        RSVP_RecordTemCommVfyLog(local);
    }
    EXPECT_EQ(local->smooth.temVerifyIndex, 0u);
    std::vector<std::string> lines = logs.Texts(0x09731007);
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_NE(lines[0].find("Bypass tunnel: verify number 0, add number 0, modify number 0, delete number 1."),
              std::string::npos);
}
