// The supervisor's manoeuvres against scripted copies of a component.
#include <gtest/gtest.h>

#include "platform/bytes.h"
#include "platform/host.h"
#include "platform/sim/registry.h"
#include "platform/sim/supervisor.h"

using namespace std::chrono_literals;

namespace
{
// Two copies that answer every order, but for one that they refuse and one that they ignore.
class Manoeuvre : public testing::Test
{
  protected:
    Component &AddCopy(const char *name)
    {
        return router.Add({.pid = 100, .onMessage = [this, name](const uint8_t *msg) { Take(name, msg); }});
    }

    void Take(const char *name, const uint8_t *msg)
    {
        const uint8_t type = msg[3];
        const uint32_t cid = Loop::Current()->Cid();
        const uint32_t ret = type == refused ? 0xFFFFFFFF : 0;
        ladder += std::string(name) + ":";
        for (size_t at = 3; at < LoadBe16(msg); at = at == 3 ? 11 : at + 4)
            ladder += " " + std::to_string(msg[at]); // the last byte of each word tells enough
        ladder += "\n";
        if (type == ignored)
            return;
        uint16_t role = 9;
        uint32_t word = 0;
        switch (type) {
        case HAF_START_WORK:
            EXPECT_EQ(HAF_GetHaRole(msg, &role), 0u);
            EXPECT_EQ(HAF_GetBackupCompCid(msg, &word), 1u) << "of another order";
            agents[cid] = DMS_MsgSendCidGet(msg);
            HAF_SendStartWorkRsp(cid, ret);
            break;
        case HAF_PROMPT_PRIMARY:
            HAF_SendPromptPrimaryRsp(cid, ret);
            break;
        case HAF_STOP_PRIMARY:
            HAF_SendStopPrimaryRsp(cid, ret);
            break;
        case HAF_STOP_WORK:
            HAF_SendStopWorkRsp(agents[cid], ret);
            break;
        case HAF_NEW_BACKUP:
            EXPECT_EQ(HAF_GetBackupCompCid(msg, &word), 0u);
            EXPECT_EQ(HAF_SendNewBackupAck(msg), 0u);
            EXPECT_EQ(HAF_SendNewBackupAck(msg), 1u) << "once is enough";
            HAF_SendBackupReady(cid, 0);
            break;
        case HAF_BACKUP_GONE:
            HAF_SendBackupGoneAck(msg);
            break;
        default:
            break;
        }
    }
    std::string Run()
    {
        ladder.clear();
        loop.RunFor(10s);
        EXPECT_FALSE(supervisor.IsBusy());
        return ladder;
    }

    Loop loop;
    Router router{loop, "A"};
    Supervisor supervisor{router};
    Component &a = AddCopy("a");
    Component &b = AddCopy("b");
    uint8_t refused = 0;
    uint8_t ignored = 0;
    std::map<uint32_t, uint32_t> agents;
    std::string ladder;
};

std::string Last(const Component &copy)
{
    return std::to_string(copy.Cid() & 0xFF);
}

uint32_t MasterOf(uint32_t pid)
{
    return Registry::Find<Component>(IdKind::Pid, pid)->Cid();
}
} // namespace

TEST_F(Manoeuvre, EachStepWaitsForTheAnswerToTheOneBefore)
{
    supervisor.Start(a, &b);
    EXPECT_EQ(Run(), "a: 8 0\nb: 8 1\na: 11 " + Last(b) + " 0\n");
    EXPECT_TRUE(supervisor.IsProtected(100));

    supervisor.SwitchOver(100);
    EXPECT_EQ(Run(), "a: 10\nb: 9\nb: 11 " + Last(a) + " 1\n");
    EXPECT_EQ(MasterOf(100), b.Cid());

    supervisor.FailMaster(100);
    EXPECT_FALSE(b.IsAlive());
    EXPECT_EQ(Run(), "a: 9\n");
    EXPECT_EQ(MasterOf(100), a.Cid());
    EXPECT_FALSE(supervisor.IsProtected(100));

    ignored = HAF_BACKUP_GONE; // it was not protected: no answer is due
    supervisor.RestartSlave(100);
    EXPECT_EQ(Run(), "a: 13\nb: 8 1\na: 11 " + Last(b) + " 2\n");
    EXPECT_TRUE(supervisor.IsWorking(b.Cid()));

    supervisor.Stop(b);
    EXPECT_EQ(Run(), "b: 22\n");
    EXPECT_FALSE(b.IsAlive());
    supervisor.SwitchOver(100);
    EXPECT_EQ(Run(), "") << "the master goes on when nobody can take over";
    EXPECT_TRUE(supervisor.Failures().empty());
}

TEST_F(Manoeuvre, ARefusedStepEndsIt)
{
    static const struct {
        uint8_t refused;
        const char *start;
        const char *switchOver;
    } kCases[] = {
        {HAF_START_WORK, "a: 8 0\n", ""},
        {HAF_STOP_PRIMARY, nullptr, "a: 10\n"},
    };
    for (const auto &row : kCases) {
        SCOPED_TRACE(row.refused);
        refused = row.refused;
        supervisor.Start(a, &b);
        const std::string started = Run();
        if (row.start) {
            EXPECT_EQ(started, row.start);
            continue;
        }
        supervisor.SwitchOver(100);
        EXPECT_EQ(Run(), row.switchOver);
    }
    EXPECT_EQ(supervisor.Failures().size(), 2u);
}

TEST_F(Manoeuvre, ALostBoardIsNoticedLaterAndTheOtherIsToldUntilItTakesOver)
{
    supervisor.Start(a, &b);
    Run();
    ladder.clear();
    refused = HAF_PROMPT_PRIMARY;
    supervisor.FailMaster(100, 9s);
    EXPECT_FALSE(a.IsAlive());
    loop.RunFor(8s);
    EXPECT_EQ(ladder, "");
    EXPECT_TRUE(supervisor.IsBusy());
    loop.RunFor(2s + 500ms);
    EXPECT_EQ(ladder, "b: 9\nb: 9\n");
    refused = 0;
    EXPECT_EQ(Run(), "b: 9\n");
    EXPECT_EQ(MasterOf(100), b.Cid());
    EXPECT_TRUE(supervisor.Failures().empty());
}

TEST_F(Manoeuvre, AMasterThatRefusesToStopStaysTheMaster)
{
    supervisor.Start(a, &b);
    Run();
    refused = HAF_STOP_PRIMARY;
    supervisor.SwitchOver(100);
    Run();
    EXPECT_TRUE(supervisor.IsProtected(100));
    refused = 0;
    supervisor.SwitchOver(100);
    EXPECT_EQ(Run(), "a: 10\nb: 9\nb: 11 " + Last(a) + " 1\n");
}

TEST_F(Manoeuvre, ALaterAnswerToTheSameOrderIsOnlyLogged)
{
    supervisor.Start(a);
    Run();
    const Component::Scope scope(a);
    EXPECT_EQ(HAF_SendStartWorkRsp(a.Cid(), 0xFFFFFFFF), 0u);
    loop.RunReady();
    EXPECT_TRUE(supervisor.Failures().empty());
}

TEST_F(Manoeuvre, ASubscriptionTellsTheStatusAtOnceAndEveryChange)
{
    const HAF_SUBS_S how = {2, 0};
    Component &peer = router.Add({.pid = 23, .cid = 24});
    const uint32_t ids[] = {23, 0xFFFFFFFF, 77};
    EXPECT_EQ(HAF_Subscribe(a.Cid(), &how, 3, ids), 0u);
    EXPECT_EQ(Run(), "a: 16 23 0 0 0 0\n");
    EXPECT_EQ(HAF_Subscribe(a.Cid(), &how, 1, ids), 0u);
    EXPECT_EQ(Run(), "a: 16 23 0 0 0 0\n") << "also when it is repeated";
    peer.Kill();
    EXPECT_EQ(Run(), "a: 16 23 1 0 0 0\n");
    peer.Construct();
    EXPECT_EQ(Run(), "a: 16 23 0 0 0 0\n");
    router.Add({.pid = 77});
    EXPECT_EQ(Run(), "a: 16 77 0 0 0 0\n") << "one that was unknown";
    supervisor.SetPartner(23, false);
    EXPECT_EQ(Run(), "a: 16 23 1 0 0 0\n");
    EXPECT_EQ(HAF_UnSubscribe(a.Cid(), &how, 3, ids), 0u);
    supervisor.SetPartner(23, true);
    EXPECT_EQ(Run(), "");
}

TEST_F(Manoeuvre, ALoadedCopyIsToldItsLevel)
{
    uint32_t level = 9;
    EXPECT_EQ(SSP_JudgeInThreshold(a.Cid(), 1), 1u);
    SSP_SubscribeCpuReliOvLoad(a.Cid(), 1);
    supervisor.SetLoad(a.Cid(), 4);
    EXPECT_EQ(SSP_JudgeInThreshold(a.Cid(), 1), 0u);
    EXPECT_EQ(SSP_CpuReliOverLoadLevel(a.Cid(), &level), 0u);
    EXPECT_EQ(level, 4u);
    EXPECT_EQ(Run(), "a: 23 1 1\na: 150 8 4 " + Last(a) + "\n");
    supervisor.SetLoad(a.Cid(), 2);
    EXPECT_EQ(Run(), "a: 150 8 2 " + Last(a) + "\n");
    supervisor.SetLoad(a.Cid(), 0);
    EXPECT_EQ(Run(), "a: 23 1 2\na: 150 8 0 " + Last(a) + "\n");
    supervisor.SetLoad(b.Cid(), 1); // which has not asked for it
    EXPECT_EQ(Run(), "");
}
