// The timers that features start: intervals, what a second start does, and who frees the parameter.
#include <functional>

#include "core/bypass/rsvp_cor_frr_timer.h"
#include "core/intake/rsvp_cor_cache_timer.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_bfd.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_frr.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_maintain.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_orlu.h"
#include "include/rsvp_type_reorder.h"
#include "platform/timer.h"
#include "scheduler/rsvp_bas_timer.h"
#include "scheduler/rsvp_bas_timer_health.h"
#include "scheduler/rsvp_bas_timer_log.h"
#include "scheduler/rsvp_bas_timer_start.h"
#include "tests/support/model.h"

using namespace std::chrono_literals;

class FeatureTimers : public ModelTest
{
  protected:
    uint32_t Remaining(TimerId timer) { return APPTMR_GetRemainTime(local->frame.timerInst, timer); }
    uint32_t Slot(TimerId timer)
    {
        uint32_t slot = 0;
        APPTMR_GetTypeByTimer(local->frame.timerInst, timer, &slot);
        return slot;
    }
    // Starts the timer, expects slot and interval, and stops it again.
    void ExpectCacheTimer(uint32_t lifetime, uint32_t refreshMs, uint32_t slot, uint32_t ms)
    {
        SCOPED_TRACE(lifetime);
        RSVP_CACHE_S cache{};
        cache.lifetime = lifetime;
        cache.refreshMs = refreshMs;
        EXPECT_EQ(RSVP_StartCacheTimer(&cache, local), RSVP_OK);
        EXPECT_EQ(Slot(cache.timer), slot);
        EXPECT_EQ(Remaining(cache.timer), ms);
        EXPECT_EQ(RSVP_StartCacheTimer(&cache, local), RSVP_ERR); // has one
        EXPECT_EQ(TakeAssertions(), 1u);
        EXPECT_EQ(RSVP_StopCacheTimer(&cache, local), RSVP_OK);
        EXPECT_EQ(cache.timer, 0u);
    }
};

TEST_F(FeatureTimers, ASecondStartKeepsRefreshesOrReplaces)
{
    enum AGAIN_E { KEEP, REFRESH, REPLACE };
    RSVP_PSB_S *psb = AddPsb({});
    RSVP_TEMP_BIND_INFO_S tempBind{};
    psb->tempBind = &tempBind;
    RSVP_NBR_S nbr{};
    RSVP_BFD_TEMP_NBR_S temp{};
    RSVP_SOCKET_CB_S socket{};
    RSVP_RRO_REORDER_CB_S request{};
    RSVP_INET_SESSION_S session{};
    RSVP_IFENTRY_S ifEntry{};
    RSVP_ORLU_INFO_S orlu{};
    local->distributed.orlu = &orlu;
    RSVP_ORLU_HEALTH_ERROR_NODE_S error{.kind = 38};
    RSVP_TreeInsert(local->maintain.healthErrorTree, &error);
    local->intake.CurrRefrIntv = 30000;
    local->reliable.pulseInterval = 200000;
    local->lsp.softPreemptTime = 30000;
    local->lsp.tokenExceed = 1;

    const struct {
        const char *name;
        std::function<void()> start;
        TimerId *timer;
        uint32_t slot;
        uint32_t ms;
        AGAIN_E again;
    } rows[] = {
        {"soft-state refresh", [&] { RSVP_StartSoftStateRefreshTimer(local); }, &local->lsp.softStateRefreshTimer, 7,
         86400000, KEEP},
        {"node identifier", [&] { RSVP_CreateQueryNodeIdTimer(&nbr, local); }, &nbr.nodeIdQueryTimer, 21, 60000,
         REFRESH},
        {"recall", [&] { RSVP_StartRecallBindingTimer(psb, 8000, local); }, &tempBind.recallTimer, 22, 8000, KEEP},
        {"global refresh", [&] { RSVP_StartGlobalRefreshTimer(local); }, &local->intake.globalRefreshTimer, 35, 30000,
         REFRESH},
        {"pulse", [&] { RSVP_StartGlobalPulseTimer(local); }, &local->reliable.pulseTimer, 39, 200000, KEEP},
        {"socket", [&] { RSVP_StartSocketDelayCreateTimer(&socket, 7, local); }, &socket.delayCreateTimer, 41, 10000,
         KEEP},
        {"route manager", [&] { RSVP_CreateRmApplyServiceTimer(local); }, &local->route.applyTimer, 49, 1000, KEEP},
        {"soft preemption", [&] { RSVP_StartSoftPreemptTimer(psb, local); }, &psb->softPreemptTimer, 52, 30000, KEEP},
        {"BFD neighbour", [&] { RSVP_CreateBfdForRsvpCleanTimer(&temp, local); }, &temp.cleanTimer, 56, 60000, KEEP},
        {"statistics", [&] { RSVP_StartLogStatisticTimer(local); }, &local->frame.logStatisticTimer, 57, 1800000, KEEP},
        {"token", [&] { RSVP_StartTokenExceedTimer(local); }, &local->lsp.tokenExceedTimer, 67, 600000, KEEP},
        {"route order", [&] { RSVP_CreateRROReorderTimer(&request, local); }, &request.timer, 69, 60000, REPLACE},
        {"ability", [&] { RSVP_StartOrluAbilityRefreshTimer(1, psb, local); }, &orlu.abilityTimer, 72, 1000, REPLACE},
        {"fixed peer", [&] { RSVP_StartDelFixDixPeerTimer(local); }, &orlu.delFixPeerTimer, 73, 180000, REPLACE},
        {"health log", [&] { RSVP_StartOrluHealthLogTimer(&error.kind, local); }, &error.logTimer, 78, 600000, KEEP},
        {"inet session", [&] { RSVP_CreateDelayDeleteInetSessionTimer(&session, local); }, &session.delayDelTimer, 79,
         2000, KEEP},
        {"peer scan", [&] { RSVP_StartScanDixPeerTimer(local); }, &orlu.scanTimer, 81, 60000, KEEP},
        {"upgrade", [&] { RSVP_CreateBypassUpgradeTimer(nullptr, 5000, local); }, &local->bypass.upgradeTimer, 83, 5000,
         KEEP},
        {"upgrade rate", [&] { RSVP_CreateBypassUpgradeRateTimer(local); }, &local->bypass.upgradeRateTimer, 84, 1000,
         KEEP},
        {"bypass attributes", [&] { RSVP_BypassAttrOnInterfaceChgTimer(1, &ifEntry, local); }, &ifEntry.frrAttrTimer,
         86, 3000, KEEP},
        {"black gap", [&] { RSVP_CreateBlackGapTimer(local); }, &local->hello.blackGapTimer, 89, 30000, KEEP},
        {"flow control", [&] { RSVP_StartOrluHealthFlowCtrlLogTimer(0, 5, local); }, &local->label.flowCtrlLogTimer, 91,
         20000, KEEP},
        {"flow sampling", [&] { RSVP_StartOrluHealthFCSTimer(1, 5, local); }, &local->label.flowCtrlSampleTimer, 92,
         600000, KEEP},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        ForEachFailedAllocation([&] {
            row.start();
            return *row.timer != 0 ? 0u : 1u;
        });
        TakeAssertions(); // some report a failure so, others by a log line
        const TimerId first = *row.timer;
        EXPECT_EQ(Slot(first), row.slot);
        EXPECT_EQ(Remaining(first), row.ms);

        loop.RunFor(400ms);
        if (row.again == REPLACE) {
            component.FailAllocation(1);
            row.start();
            component.FailAllocation(0);
            TakeAssertions();
            EXPECT_EQ(*row.timer, first); // better than none
            EXPECT_EQ(Remaining(first), row.ms - 400);
        }
        row.start();
        EXPECT_EQ(*row.timer == first, row.again != REPLACE);
        EXPECT_EQ(Remaining(*row.timer), row.again == KEEP ? row.ms - 400 : row.ms);
        RSVP_StopTimer(row.timer, local);
        EXPECT_EQ(*row.timer, 0u);
    }
    RSVP_TreeRemove(local->maintain.healthErrorTree, &error);
    local->distributed.orlu = nullptr;
    psb->tempBind = nullptr;
}

TEST_F(FeatureTimers, ACacheIsWarnedOneAndAHalfPeriodsBeforeItsEnd)
{
    ExpectCacheTimer(45000, 30000, RSVP_TIMER_CACHE, 45000);
    ExpectCacheTimer(45001, 30000, RSVP_TIMER_PRE_WARN, 1);
    ExpectCacheTimer(157500, 30000, RSVP_TIMER_PRE_WARN, 112500);
    ExpectCacheTimer(4, 3, RSVP_TIMER_CACHE, 4);
    ExpectCacheTimer(1000, 0xFFFFFFFF, RSVP_TIMER_CACHE, 1000); // one and a half periods pass 32 bits
    ExpectCacheTimer(0, 0, RSVP_TIMER_CACHE, 1);                // never busy
}

TEST_F(FeatureTimers, IngressWaitsLongerTheMoreLspsThereAre)
{
    const struct {
        uint32_t psbs;
        uint8_t flags;
        uint32_t ms;
    } rows[] = {{4999, 0, 60000}, {5000, 0, 120000}, {0, RSVP_SESSION_GMPLS, 960000}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.psbs);
        RSVP_PSB_S psb{};
        psb.leafKey.flags = row.flags;
        uint32_t psbs = std::exchange(local->model.PsbCount, row.psbs);
        EXPECT_EQ(RSVP_StartIngressReportTimer(&psb, local), RSVP_OK);
        local->model.PsbCount = psbs;
        EXPECT_EQ(Slot(psb.ingressReportTimer), 17u);
        EXPECT_GE(Remaining(psb.ingressReportTimer), row.ms);
        EXPECT_LE(Remaining(psb.ingressReportTimer), row.ms + 30000);
        TimerId first = psb.ingressReportTimer;
        EXPECT_EQ(RSVP_StartIngressReportTimer(&psb, local), RSVP_OK);
        EXPECT_EQ(psb.ingressReportTimer, first);
        RSVP_StopIngressReportTimer(&psb, local);
        EXPECT_EQ(psb.ingressReportTimer, 0u);
    }
}

TEST_F(FeatureTimers, AnnouncedReportBecomesTheRealOne)
{
    local->intake.CurrRefrIntv = 30000;
    RSVP_PSB_S psb{};
    psb.ingressReportTimer = 99; // has expired
    component.FailAllocation(0);
    RSVP_ProcPreCapPktIngressReportTimer(&psb, local);
    EXPECT_EQ(TakeAssertions(), 1u); // a PSB of no LSP
    EXPECT_EQ(Slot(psb.ingressReportTimer), 17u);
    EXPECT_EQ(Remaining(psb.ingressReportTimer), 45000u);
    RSVP_StopIngressReportTimer(&psb, local);
}

TEST_F(FeatureTimers, NewMasterHoldsBackByTheNumberOfLsps)
{
    for (auto [psbs, ms] : {std::pair(0u, 0u), {100u, 2000u}, {15000u, 300000u}, {0xFFFFFFFFu, 300000u}}) {
        uint32_t before = std::exchange(local->model.PsbCount, psbs);
        RSVP_StartPromtPrimaryGlobalDelayTimer(local); // the one that runs already is moved
        local->model.PsbCount = before;
        EXPECT_EQ(Remaining(local->peers.promptPrimaryTimer), ms);
    }
    loop.RunFor(301s);
    EXPECT_EQ(local->peers.promptPrimaryTimer, 0u);
}

TEST_F(FeatureTimers, SlaveStartsNothing)
{
    RSVP_ORLU_INFO_S orlu{};
    RSVP_IFENTRY_S ifEntry{};
    RSVP_PSB_S psb{};
    local->distributed.orlu = &orlu;
    local->RsvpWorkMode = RSVP_ROLE_SLAVE;
    EXPECT_EQ(RSVP_StartSoftStateRefreshTimer(local), RSVP_OK);
    EXPECT_EQ(RSVP_StartOrluAbilityRefreshTimer(1, &psb, local), RSVP_OK);
    EXPECT_EQ(RSVP_BypassAttrOnInterfaceChgTimer(1, &ifEntry, local), RSVP_OK);
    EXPECT_EQ(local->lsp.softStateRefreshTimer | orlu.abilityTimer | ifEntry.frrAttrTimer, 0u);
    local->distributed.orlu = nullptr;
    local->RsvpWorkMode = RSVP_ROLE_MASTER;
    EXPECT_EQ(RSVP_StartScanDixPeerTimer(local), RSVP_ERR); // without a diagnosis block
}

TEST_F(FeatureTimers, RecordsThatWaitedAreCleanedUp)
{
    auto *temp = RSVP_New<RSVP_BFD_TEMP_NBR_S>(RSVP_MEM_SIGNAL, local);
    temp->key = {1, 2};
    RSVP_TreeInsert(local->bfd.tempNbrTree, temp);
    RSVP_CreateBfdForRsvpCleanTimer(temp, local);
    loop.RunFor(61s);
    EXPECT_FALSE(RSVP_TreeFirst(local->bfd.tempNbrTree));

    auto *ofNoSocket = RSVP_New<RSVP_INET_SESSION_S>(RSVP_MEM_SOCKET, local);
    ofNoSocket->key = {.localAddr = 0, .peerAddr = 5, .socketId = 9};
    RSVP_TreeInsert(local->reliable.inetSessionTree, ofNoSocket);
    RSVP_CreateDelayDeleteInetSessionTimer(ofNoSocket, local);
    loop.RunFor(3s);
    EXPECT_FALSE(RSVP_TreeFirst(local->reliable.inetSessionTree));

    RSVP_INET_SESSION_S session{};
    RSVP_TreeInsert(local->reliable.inetSessionTree, &session);
    RSVP_CreateDelayDeleteInetSessionTimer(&session, local);
    RSVP_TreeRemove(local->reliable.inetSessionTree, &session); // gone before the expiry: the parameter is freed alone
    loop.RunFor(3s);
}
