// A receive cache lives as long as its neighbour refreshes it (RFC 2205 3.7). Its one periodic timer runs in two
// stages: a pre-warning 1.5 refresh periods before the end, so that packet capture can look for the cause, then the
// time-out.
#include "core/intake/rsvp_cor_cache_timer.h"

#include "basic/capture/rsvp_bas_pktcap_event.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_cache.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "core/backup/rsvp_cor_ha_rbackup.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/intake/rsvp_cor_cache.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_time.h"
#include "include/rsvp_type_if_stat.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_session.h"
#include "include/rsvp_walk.h"
#include "scheduler/rsvp_bas_timer.h"
#include "scheduler/rsvp_bas_timer_start.h"

// Times received Path and Resv state and turns its expiry into reports to the core. A start or
// refresh picks the stage from the cache's lifetime and refresh period; the pre-warning expiry
// swaps in the final timer, whose expiry leads through RSVP_ProcCacheTimer to
// RSVP_SendTimeOutToCore, which keeps the cache or reports and removes it. All these steps share
// the handle cache->timer, and as both timers are periodic, a cache that is kept expires again
// without a new start. The same reports serve an interface that leaves this instance. Apart from
// that, the instance's own refresh period is raised in steps.
static constexpr RSVP_SOURCE_S kSource{1050, "rsvp_cor_cache_timer"};

static constexpr uint32_t kMsPerSecond = 1000;

// Starting

static constexpr RSVP_TIMER_DEF_S kCacheTimer{.slot = RSVP_TIMER_CACHE,
                                              .isPeriodic = true,
                                              .ifRunning = RSVP_TIMER_REPLACE,
                                              .option = RSVP_TIMER_OPTION_NONE,
                                              .refused = RSVP_CALLER_LOGS};
static constexpr RSVP_TIMER_DEF_S kPreWarnTimer{.slot = RSVP_TIMER_PRE_WARN,
                                                .isPeriodic = true,
                                                .ifRunning = RSVP_TIMER_REPLACE,
                                                .option = RSVP_TIMER_OPTION_NONE,
                                                .refused = RSVP_CALLER_LOGS};

// The reference stays valid because both timer definitions are static constants.
struct STAGE_S {
    const RSVP_TIMER_DEF_S &timer;
    uint32_t ms;
};

// With a refresh period of 30000 ms the warning span is 45000 ms, so a lifetime of 120000 ms
// starts the pre-warning timer with 75000 ms and leaves 45000 ms for the final one. A lifetime of
// 40000 ms has no room for a warning and starts the final timer at once.
static STAGE_S FirstStage(const RSVP_CACHE_S *cache)
{
    const uint64_t warningMs = RSVP_PreWarningMs(cache->refreshMs);
    // The strict comparison keeps the unsigned difference above zero: it cannot wrap, and no stage
    // of zero length is asked for.
    if (cache->lifetime > warningMs)
        return {kPreWarnTimer, RSVP_PeriodMs(cache->lifetime - warningMs)};
    return {kCacheTimer, RSVP_PeriodMs(cache->lifetime)};
}

uint32_t RSVP_StartCacheTimer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}))
        return RSVP_ERR;
    // Zero means that no timer runs. A running one has to go through RSVP_RefreshCacheTimer, which
    // can also change its stage.
    if (cache->timer != 0)
        return RSVP_ASSERT("the cache has a timer");
    const STAGE_S stage = FirstStage(cache);
    if (RSVP_StartRecordTimer(&cache->timer, stage.timer, {stage.ms}, cache, local) != RSVP_OK) {
        RSVP_CountUp(local->intake.cacheTimerFail);
        return RSVP_FAIL("lsp(" RSVP_CACHE_FMT ") fail to create timer:%u.", RSVP_CACHE_ARGS(cache), cache->lifetime);
    }
    RSVP_TRACE(RSVP_DBG_TIMER, "lsp(" RSVP_CACHE_FMT ") sucess to create timer:%u\r\n", RSVP_CACHE_ARGS(cache),
               cache->lifetime);
    return RSVP_OK;
}

uint32_t RSVP_RefreshCacheTimer(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}))
        return RSVP_ERR;
    RSVP_ProcCacheRefreshForCapPkt(cache, local);
    TimerInstance *timers = local->frame.timerInst;
    const STAGE_S stage = FirstStage(cache);
    uint32_t slot = 0;
    // The running stage is not stored in the cache, so it is read back from the timer's slot.
    // After a pre-warning the final timer runs, and a refresh then normally has to go back to the
    // pre-warning stage.
    if (APPTMR_GetTypeByTimer(timers, cache->timer, &slot) == RSVP_OK) {
        if (slot == stage.timer.slot)
            return APPTMR_RefreshTimer(timers, cache->timer, stage.ms);
        if (RSVP_StartRecordTimer(&cache->timer, stage.timer, {stage.ms}, cache, local) == RSVP_OK)
            return RSVP_OK;
    }
    RSVP_ASSERT("the timer of a cache cannot change its stage");
    // The whole lifetime is used here instead of stage.ms: a final timer given only the shorter
    // pre-warning time would end the cache too early.
    return APPTMR_RefreshTimer(timers, cache->timer, RSVP_PeriodMs(cache->lifetime));
}

// The report

static void DeleteByForce(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_TIMER, "timeout cache,force delete[tunnelid=%d, lspid=%d, CacheType=%u, Src=0x%x, Dest=0x%x] .",
               cache->sessionKey.tunnelId, cache->key.sender.lspId, cache->type, cache->sessionKey.tunnelExtId,
               cache->sessionKey.destination);
    RSVP_CountUp(local->intake.forcedDeletes);
    // The pointer was passed by value, so the caller's own copy is not cleared and must not be
    // used after this call.
    RSVP_RemoveLeafAndCache(&cache, local);
}

// The core's teardown removes the cache. Where the core keeps the LSP, as an MP does when the Path from before the
// repair times out, the cache goes here.
static uint32_t ReportPath(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    // Both keys and the name are copied first because the report may remove the cache. Afterwards
    // only the name may be used, until the lookup has shown that the cache still exists.
    const RSVP_S2L_LEAF_KEY_S key = RSVP_NmLspKeyOf(cache, local);
    const RSVP_NBR_KEY_S nbrKey{cache->localAddr, cache->nbrAddr};
    const RSVP_CACHE_NAME_S name = RSVP_NmNameOf(cache);
    RSVP_RecordLspLastError(RSVP_LASTERR_PATH_TIME_OUT, cache->inIfIndex, &key, "path time out", local);
    // Only reports that go to another instance are counted as sent.
    if (!RSVP_DI_IsHandledHere(cache->corePid, &key, local))
        RSVP_CountUp(local->intake.timeoutsSent);
    uint32_t ret = RSVP_DI_SendTimeOut(RSVP_STATE_PATH, &key, &nbrKey, cache->corePid, local);
    if (RSVP_NmIsStillThere(name, local))
        DeleteByForce(cache, local);
    return ret;
}

// A Resv cache can stand for several leaves, and each gets its own report: three leaves give three
// rounds with three values of leafDest. Errors are gathered in the result and do not end the loop,
// so one failed report does not hold back the others.
static uint32_t ReportResv(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    // The loop below takes the first leaf before it tests anything, so an empty list must be dealt
    // with here. There is no leaf to report, and the cache is just removed.
    if (RSVP_ListSize(cache->leafList) == 0) {
        DeleteByForce(cache, local);
        return RSVP_OK;
    }
    RSVP_S2L_LEAF_KEY_S key = RSVP_NmLspKeyOf(cache, local);
    const RSVP_NBR_KEY_S nbrKey{cache->localAddr, cache->nbrAddr};
    const RSVP_CACHE_NAME_S name = RSVP_NmNameOf(cache);
    uint32_t ret = RSVP_OK;
    do { // the cache goes with its last leaf
        RSVP_CACHE_LEAF_S *leaf = RSVP_ListFirst(cache->leafList);
        key.subLsp.leafDest = leaf->key.leafDest;
        RSVP_RecordLspLastError(RSVP_LASTERR_RESV_TIME_OUT, cache->inIfIndex, &key, "resv time out", local);
        RSVP_RemoveLeafInCache(cache->session, leaf, local);
        ret |= RSVP_DI_SendTimeOut(RSVP_STATE_RESV, &key, &nbrKey, leaf->corePid, local);
    } while (RSVP_NmIsStillThere(name, local));
    return ret;
}

static uint32_t EndOnIf(auto &caches, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    uint32_t count = 0;
    RSVP_WalkAll(caches, [&](RSVP_CACHE_S *cache) {
        // Received state belongs to the interface it came in on, sent state to the one it goes out
        // on.
        const bool isReceived = cache->type == RSVP_CACHE_PATH_RECV || cache->type == RSVP_CACHE_RESV_RECV;
        if ((isReceived ? cache->inIfIndex : cache->outIfIndex) != ifIndex)
            return;
        count++;
        // These reports bypass RSVP_SendTimeOutToCore, so neither a restarting neighbour nor heavy
        // load holds them back. The cache may be gone after each branch and is not touched again.
        if (cache->type == RSVP_CACHE_PATH_RECV)
            ReportPath(cache, local);
        else if (cache->type == RSVP_CACHE_RESV_RECV)
            ReportResv(cache, local);
        else
            RSVP_RemoveLeafAndCache(&cache, local);
    });
    return count;
}

uint32_t RSVP_NmEndCachesOnIf(RSVP_SESSIONENTRY_S *session, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, local}))
        return 0;
    // Removing caches can take away what keeps the session alive, so a reference is held until all
    // four trees have been walked. C++ does not fix the order of the walks in the sum, so none may
    // depend on another having run.
    RSVP_REF_S held(session, local);
    return EndOnIf(session->pathSendTree, ifIndex, local) + EndOnIf(session->resvSendTree, ifIndex, local) +
           EndOnIf(session->pathRecvTree, ifIndex, local) + EndOnIf(session->resvRecvTree, ifIndex, local);
}

// Under heavy load the refresh may only be waiting to be read. One millisecond more marks the cache as reprieved.
static bool ReprieveOnce(RSVP_CACHE_S *cache, const RSVP_LOCAL_DATA_S *local)
{
    constexpr uint8_t kHeavyLoad = 4;
    // A lifetime of 90000 ms divides evenly, gets the reprieve and becomes 90001. At the next
    // expiry the remainder is 1, so the time-out goes ahead unless the lifetime has been set anew.
    if (local->frame.CPUOverload != kHeavyLoad || cache->lifetime % kMsPerSecond != 0)
        return false;
    cache->lifetime++;
    return true;
}

// The order of the checks matters: a restarting neighbour keeps its state before a reprieve is
// used up, and only what passes both is reported. RSVP_OK does not tell whether the cache was kept
// or removed, so the caller must not use it afterwards.
uint32_t RSVP_SendTimeOutToCore(uint32_t kind, RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}) || (kind != RSVP_STATE_PATH && kind != RSVP_STATE_RESV))
        return RSVP_ERR;
    const RSVP_NBR_S *nbr = RSVP_NmNbrOf(cache, local);
    if (!nbr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP-GR-Helper: Fails to locate nbr(LocalAddr = 0x%x, NbrAddr = 0x%x)]",
                   cache->localAddr, cache->nbrAddr);
        DeleteByForce(cache, local);
        return RSVP_ASSERT("receive cache without neighbour");
    }
    // A restarting neighbour is expected to be silent, so its state is kept and the periodic timer
    // asks again later.
    if (nbr->gr.action != RSVP_GR_ACTION_NONE) {
        RSVP_CountUp(local->intake.timeoutsDuringGr);
        return RSVP_OK;
    }
    // Verification is only counted and traced; unlike a restart it does not stop the time-out.
    if (nbr->diCleanTimer != 0) {
        RSVP_CountUp(local->intake.timeoutsDuringVerify);
        RSVP_TRACE(RSVP_DBG_TIMER, "RSVP cache time out when RSVP is doing verifycation, continue to delete lsp!");
    }
    if (ReprieveOnce(cache, local))
        return RSVP_OK;
    if (kind == RSVP_STATE_PATH) {
        RSVP_ProcPathTimeOutForCapPkt(cache, local); // while the LSP is still there
        return ReportPath(cache, local);
    }
    RSVP_ProcResvTimeOutForCapPkt(cache, local);
    return ReportResv(cache, local);
}

// Expiries

static uint32_t SecondsLeft(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    return APPTMR_GetRemainTime(local->frame.timerInst, cache->timer) / kMsPerSecond;
}

uint32_t RSVP_ProcCacheTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    auto *cache = static_cast<RSVP_CACHE_S *>(param);
    RSVP_TRACE(RSVP_DBG_RESV, "Cache timeout, type[%u], remain time[%u]", cache->type, SecondsLeft(cache, local));
    const bool isPath = cache->type == RSVP_CACHE_PATH_RECV;
    if (!isPath && cache->type != RSVP_CACHE_RESV_RECV)
        return RSVP_OK;

    RSVP_TRAFFIC_COUNT_S &count =
        cache->sessionKey.cType == RSVP_SESSION_P2MP ? local->intake.p2mpCount : local->intake.p2pCount;
    // Counting comes before the report because the report may free the cache. Expiries that are
    // then held back count too, so one cache can raise these counters several times.
    RSVP_CountUp(isPath ? count.pathTimeout : count.resvTimeout);
    if (RSVP_IFENTRY_STAT_INFO_S *stat = RSVP_GetIfentryStatInfoByIfIndex(cache->inIfIndex, local))
        RSVP_CountUp(isPath ? stat->pathTimeout : stat->resvTimeout);
    RSVP_SendTimeOutToCore(isPath ? RSVP_STATE_PATH : RSVP_STATE_RESV, cache, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcPreWarnTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    auto *cache = static_cast<RSVP_CACHE_S *>(param);
    RSVP_TRACE(RSVP_DBG_TIMER, "Pre Warn Cache timeout, type[%u], remain time[%u]", cache->type,
               SecondsLeft(cache, local));
    // The final timer starts in a local handle while the old one still runs, so a failed start
    // leaves the cache with a timer. The time-out is then handled at once, and if that keeps the
    // cache, the periodic pre-warning timer brings it back here.
    TimerId last = 0;
    const uint32_t ms = RSVP_PeriodMs(RSVP_PreWarningMs(cache->refreshMs));
    if (RSVP_StartRecordTimer(&last, kCacheTimer, {ms}, cache, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "lsp(" RSVP_CACHE_FMT ") fail to create cache timer:%u.", RSVP_CACHE_ARGS(cache),
                   cache->lifetime);
        RSVP_CountUp(local->intake.cacheTimerFail);
        return RSVP_ProcCacheTimer(cache, local);
    }
    // The old timer must be stopped before the new handle is stored, or this call would stop the
    // new timer.
    RSVP_StopCacheTimer(cache, local);
    cache->timer = last;
    if (cache->type == RSVP_CACHE_PATH_RECV)
        RSVP_ProcPathPreTimeOutForCapPkt(cache, local);
    else if (cache->type == RSVP_CACHE_RESV_RECV)
        RSVP_ProcResvPreTimeOutForCapPkt(cache, local);
    return RSVP_OK;
}

// The refresh period rises by at most 30 % at a time, so that neighbours which miss an announcement keep their state
// (RFC 2205 3.7, Slew.Max).
static void RaiseRefreshInterval(RSVP_LOCAL_DATA_S *local)
{
    constexpr uint64_t kSlewMaxPercent = 30;
    RSVP_LOCAL_INTAKE_S &intake = local->intake;
    // From 30000 towards 60000 the period goes to 39000, then 50700; the next step would reach
    // 65910, so the target itself is taken and the timer stops. The 64-bit arithmetic keeps the
    // product from overflowing. Below 4 the step rounds down to zero, and the target is taken at
    // once instead of never being reached.
    const uint64_t step = intake.CurrRefrIntv * kSlewMaxPercent / 100;
    if (step != 0 && intake.CurrRefrIntv + step < intake.refreshInterval) {
        intake.CurrRefrIntv += static_cast<uint32_t>(step);
        RSVP_StartGlobalRefreshTimer(local);
        return;
    }
    intake.CurrRefrIntv = intake.refreshInterval;
    RSVP_StopTimer(&intake.globalRefreshTimer, local);
}

uint32_t RSVP_ProcGlobalRefreshTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (local->intake.refreshInterval > local->intake.CurrRefrIntv)
        RaiseRefreshInterval(local);
    // This follows the raise so that the standby gets the new value. It is sent at each expiry in
    // the other states, even when the period did not change.
    const uint32_t nsrState = local->backup.nsrState;
    if (nsrState != RSVP_NSR_NOT_PROTECT && nsrState != RSVP_NSR_WAIT_BEGIN_ACK)
        RSVP_HA_SendUpdateGlobalRfrshToSlaveTommgr(local);
    return RSVP_OK;
}
