// Smoothing between instances: its machines and what follows a batch, without the other instance.
#include <gtest/gtest.h>

#include "basic/model/rsvp_bas_data_wl.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth_rsvp.h"
#include "core/smooth/rsvp_cor_ha_smooth_rsvp_aging.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_job.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_session.h"
#include "lab/configure.h"
#include "lab/lab.h"
#include "scheduler/rsvp_bas_timer_start.h"
#include "tests/support/instance.h"
#include "tests/support/restarting_neighbour.h"
#include "tests/support/takeover.h"

using namespace std::chrono_literals;

using InstanceSmoothing = InstanceTest;

// The machine is driven through one whole batch by hand, from the registration to the end of the
// batch.
TEST_F(InstanceSmoothing, ABatchRaisesTheVersionOnceAndItsAgingAlwaysEnds)
{
    RSVP_DI_RSVP_CB_S *other = nullptr;
    ASSERT_EQ(RSVP_HA_AddDiRsvpCmCb(0x777, 0x777, &other, local), RSVP_OK);
    // Starting from the highest 16-bit value shows that the version wraps: the begin of the batch
    // takes it from 0xFFFF to 0.
    other->passive.version = 0xFFFF;
    auto run = [&](uint32_t event) {
        RSVP_HA_RunRsvpDiPassiveSmoothFsm(event, other, local);
        return other->passive.state;
    };
    EXPECT_EQ(run(RSVP_PASSMOOTH_EV_REGISTERED), RSVP_PAS_REQUESTING);
    EXPECT_EQ(run(RSVP_PASSMOOTH_EV_REQUEST_ACK), RSVP_PAS_BEGINNING);
    EXPECT_EQ(run(RSVP_PASSMOOTH_EV_BATCH_BEGIN), RSVP_PAS_SMOOTHING);
    EXPECT_EQ(other->passive.version, 0);
    // The end of a batch needs a job for the aging. If its allocation fails, the machine must go
    // straight to normal, because no job would be there to end the aging state.
    rsvp.FailAllocation(1);
    EXPECT_EQ(run(RSVP_PASSMOOTH_EV_BATCH_END), RSVP_PAS_NORMAL) << "there was no memory for the job";
}

// Of 130 sessions, 120 are stale. The runs remove 50, 50 and 20 of them, which leaves 80, 30 and
// then 10.
TEST_F(InstanceSmoothing, FiftyStaleSessionsLeaveTheWhiteListInARun)
{
    for (uint16_t tunnel = 1; tunnel <= 130; tunnel++) {
        // The version rises just before tunnel 121 is added, so tunnels 121 to 130 carry the
        // current one and must survive.
        if (tunnel == 121)
            local->path.PathWlVer++;
        const RSVP_SESSION_KEY_S key{.cType = RSVP_SESSION_P2P, .destination = 9, .tunnelId = tunnel, .tunnelExtId = 5};
        ASSERT_EQ(RSVP_AddSession2WhiteList(&key, local), RSVP_OK);
    }
    RSVP_JOB_CB_S job{};
    // The sessions are grouped by source, which is the tunnelExtId of the keys above.
    const uint32_t source = 5;
    for (uint32_t left : {80u, 30u}) {
        EXPECT_EQ(RSVP_HA_BkgdProcPathWlAgingJob(&job, local), RSVP_BKGD_CONTINUE);
        EXPECT_EQ(RSVP_IndexSize(RSVP_GetPathSrcWlCb(&source, local)->sessions), left);
    }
    EXPECT_EQ(RSVP_HA_BkgdProcPathWlAgingJob(&job, local), RSVP_BKGD_COMPLETE);
    EXPECT_EQ(RSVP_IndexSize(RSVP_GetPathSrcWlCb(&source, local)->sessions), 10u);
}

// The first call that finds the cache left out only marks it, and the second removes it. The
// return value is the number of caches removed.
TEST(InstanceAging, ASendCacheGoesWhenTwoBatchesInARowLeaveItOut)
{
    constexpr uint32_t kOther = 0x777;
    constexpr uint16_t kVersion = 5;
    Lab lab("A-B-C");
    lab["A"].tem.Create({.to = "C"});
    lab.RunFor(1s);
    const Component::Scope scope(lab["B"].Master());
    RSVP_LOCAL_DATA_S *local = lab["B"].Master().Local();
    RSVP_SESSIONENTRY_S *session = RSVP_TreeFirst(local->model.sessionTree);
    RSVP_DI_RSVP_CB_S *other = nullptr;
    RSVP_HA_AddDiRsvpCmCb(kOther, kOther, &other, local);
    RSVP_DI_PARTNER_STAT_S *statistics = RSVP_HA_GetPartnerStatInfo(kOther, local);
    auto age = [&] {
        return RSVP_HA_RsvpDiAgingSessionSndPathCache(kOther, session, kVersion, other, statistics, local);
    };
    RSVP_CACHE_S *cache = RSVP_TreeFirst(session->pathSendTree);
    EXPECT_EQ(age(), 0u);
    EXPECT_EQ(cache->agingMark, 0) << "of this instance";
    // The cache now belongs to the other instance, and only from here on does aging apply to it.
    cache->corePid = kOther;
    EXPECT_EQ(age(), 0u);
    EXPECT_EQ(cache->agingMark, 1);
    // This call frees the cache, so the pointer must not be used afterwards; the next check asks
    // the tree.
    EXPECT_EQ(age(), 1u);
    EXPECT_EQ(RSVP_TreeFirst(session->pathSendTree), nullptr);

    // The statistics hand out each aged cache once, so the second call finds nothing left and
    // writes NULL.
    char text[511];
    for (const char *expected :
         {"(SessionType:P2P, Ingress:0x1010101, Egress:0x3030303, TunnelID:1, LspID:1, NextHop:0xa000202)", "NULL"}) {
        RSVP_HA_RsvpDiFillAgingLogCacheInfo(text, sizeof(text), RSVP_CACHE_PATH_SEND, statistics, local);
        EXPECT_STREQ(text, expected);
    }
    RSVP_HA_DelDiRsvpCmCb(kOther, local);
}

// On the standby nothing follows when the time is up for which a restarting neighbour is waited for.
TEST(OwnSmoothing, ANewMasterGoesOnWithARestartWhoseTimeIsUp)
{
    Lab lab("A-B-C");
    RestartingNeighbour next(lab, "C", "B");
    Configure(lab["B"], GlobalConfig{.gracefulRestart = true});
    Configure(lab["B"], InterfaceConfig{.ifIndex = 3, .hello = true});
    lab["A"].tem.Create({.to = "C"});
    lab.RunFor(40s);
    next.Crash();
    lab.RunFor(20s);
    Component &master = lab["B"].Master();
    RSVP_NBR_S *nbr = RSVP_TreeFind(master.Local()->model.nbrTree, {0x0A000201, 0x0A000202});
    ASSERT_TRUE(nbr);
    // The test only means something if the neighbour is still being waited for at this point.
    ASSERT_EQ(nbr->gr.state, RSVP_GR_RECONNECTING);
    {
        const Component::Scope scope(master);
        // With the timer stopped, no expiry can clean up any more, so the new master has to notice
        // by itself that the time is up. The scope is closed again before the lab goes on.
        RSVP_StopTimer(&nbr->gr.restartTimer, master.Local());
    }
    LoseCaches(lab["B"]);
    lab.RunFor(1s);
    EXPECT_EQ(master.Local()->model.PsbCount, 0u) << "the neighbour is given up, and its LSP";
    // The neighbour is looked up by its key again, since the earlier pointer is no longer valid
    // once it has been given up.
    EXPECT_FALSE(RSVP_TreeFind(master.Local()->model.nbrTree, {0x0A000201, 0x0A000202}));
}
