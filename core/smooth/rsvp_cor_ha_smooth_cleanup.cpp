// The core stamps an LSP with the smoothing version of the instance that its Path, or its Resv, comes through. What has
// an older one when the timer of its neighbour ends is stale: no neighbour vouches for it. LSPs of a neighbour that
// restarts are left to graceful restart.
#include "core/smooth/rsvp_cor_ha_smooth_cleanup.h"

#include <algorithm>

#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_reason.h"
#include "basic/model/rsvp_bas_tool.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "core/detour/rsvp_cor_detour_loss.h"
#include "core/hello/rsvp_cor_gr_job.h"
#include "core/hello/rsvp_cor_gr_walk.h"
#include "core/intake/rsvp_cor_cache.h"
#include "core/lsp/rsvp_cor_act.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth_ver.h"
#include "include/rsvp_count.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_time.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_lsp.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_session.h"
#include "platform/calendar.h"
#include "platform/log.h"
#include "platform/text.h"
#include "platform/timer.h"
#include "scheduler/rsvp_bas_job.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1072, "rsvp_cor_ha_smooth_cleanup"};

static void Count(uint32_t what, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CountUp(local->smooth.cleanUps[what]);
}

// How long to wait

static constexpr uint32_t kUsualRefreshMs = 30000; // where the period is unknown

// Twice the lifetime of RSVP state, and four times on a router that has many LSPs to hear of.
static uint32_t WaitFor(uint32_t refreshMs, uint32_t fewPsbs, const RSVP_LOCAL_DATA_S *local)
{
    const uint64_t psbs = uint64_t{local->model.PsbCount} + local->model.p2mpPsbCount;
    const uint64_t lifetime = RSVP_NmLifetime(local->intake.keepMultiplier, refreshMs);
    return RSVP_PeriodMs((psbs > fewPsbs ? 4 : 2) * (lifetime + RSVP_Random(refreshMs)));
}

// Of the messages by which an LSP lives on this hop. 0: unknown.
static uint32_t RefreshPeriodAt(const RSVP_PSB_NBR_NODE_S *node, const RSVP_PSB_S *psb, bool isUpstream)
{
    if (!RSVP_IsDetourNode(node))
        return !psb ? 0 : isUpstream ? psb->pathRefreshMs : psb->resvRefreshMs;
    if (isUpstream)
        return node->upDetour ? node->upDetour->pathRefreshMs : 0;
    return node->downDetour ? node->downDetour->resvRefreshMs : 0;
}

static uint32_t RefreshPeriodOf(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_NBR_NODE_S *up = RSVP_TreeFirst(nbr->upPsbTree);
    const RSVP_PSB_NBR_NODE_S *first = up ? up : RSVP_TreeFirst(nbr->downPsbTree);
    return first ? RefreshPeriodAt(first, RSVP_GetPsbByLeafKey(&first->psbKey, local), up != nullptr) : 0;
}

uint32_t RSVP_HA_GetTimeOutIntvByNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kFewPsbs = 2000;
    if (RSVP_AnyNull({nbr, local}))
        return 0;
    const uint32_t refreshMs = RefreshPeriodOf(nbr, local);
    return WaitFor(refreshMs != 0 ? refreshMs : kUsualRefreshMs, kFewPsbs, local);
}

uint32_t RSVP_HA_GetTimeOutIntvByPsb(uint32_t refreshMs, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kFewPsbs = 1000;
    return RSVP_AnyNull({local}) ? 0 : WaitFor(refreshMs, kFewPsbs, local);
}

void RSVP_RefreshDiCheanUpTimer(uint32_t refreshMs, TimerId timer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || timer == 0)
        return;
    const uint32_t ms = RSVP_HA_GetTimeOutIntvByPsb(refreshMs, local);
    if (ms < APPTMR_GetRemainTime(local->frame.timerInst, timer))
        APPTMR_RefreshTimer(local->frame.timerInst, timer, ms);
}

void RSVP_RefreshUpNbrDiCheanUpTimer(const RSVP_PSB_S *psb, const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    if (psb) {
        const RSVP_NBR_S *nbr = RSVP_GetPrevHopNbrByPsb(psb, local);
        if (nbr && nbr->diCleanTimer != 0)
            RSVP_RefreshDiCheanUpTimer(psb->pathRefreshMs, nbr->diCleanTimer, local);
        return;
    }
    if (!msg || !RSVP_IsPresent(msg, RSVP_HAS_TIME_VALUES))
        return;
    const RSVP_NBR_S *nbr = RSVP_GetNbr(&msg->localAddr, &msg->path.hop.address, local);
    if (nbr && nbr->diCleanTimer != 0)
        RSVP_RefreshDiCheanUpTimer(msg->path.refreshPeriod, nbr->diCleanTimer, local);
}

void RSVP_RefreshDownNbrDiCheanUpTimer(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return;
    const RSVP_NBR_S *nbr = RSVP_GetNextHopNbrByPsb(psb, local);
    if (nbr && nbr->diCleanTimer != 0)
        RSVP_RefreshDiCheanUpTimer(psb->resvRefreshMs, nbr->diCleanTimer, local);
}

// Timers

static constexpr RSVP_TIMER_DEF_S kCleanUpTimer{.slot = RSVP_TIMER_DI_CLEANUP,
                                                .area = RSVP_MEM_BACKUP,
                                                .noMemory = "Failed to allocate memory.",
                                                .refused = "Failed to create di cleanup timer.",
                                                .source = &kSource};

static bool IsNbrOf(uint32_t pid, const RSVP_NBR_S &nbr, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_IFENTRY_S *ifEntry = RSVP_TreeFind(local->interface.ifTree, nbr.ifIndex);
    if (ifEntry && ifEntry->ownerPid != RSVP_NO_PID)
        return ifEntry->ownerPid == pid;
    RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get ifentry of index:%d", nbr.ifIndex);
    Count(RSVP_CLEANUP_NO_INTERFACE, local);
    return nbr.ownerPid == pid;
}

static uint32_t StartTimer(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (nbr->diCleanTimer != 0) {
        RSVP_TRACE(RSVP_DBG_EVENT, "di clean up timer is already running for nbr(LocalAddr = 0x%x, NbrAddr = 0x%x).",
                   nbr->key.localAddr, nbr->key.nbrAddr);
        return RSVP_OK;
    }
    const uint32_t ms = RSVP_HA_GetTimeOutIntvByNbr(nbr, local);
    if (ms == 0) {
        Count(RSVP_CLEANUP_NO_INTERVAL, local);
        return RSVP_OK;
    }
    const uint32_t ret = RSVP_StartTimer(&nbr->diCleanTimer, kCleanUpTimer, {ms}, nbr->key, local);
    if (ret != RSVP_OK) {
        Count(ret == RSVP_NO_MEMORY ? RSVP_CLEANUP_NO_TIMER_MEMORY : RSVP_CLEANUP_NO_TIMER, local);
        return RSVP_NO_MEMORY;
    }
    RSVP_TRACE(RSVP_DBG_TIMER, "Create DiCleanUp timer success, intv=%u].\r\n#ID-INFO#[Local:0x%x, Nbr:0x%x]", ms,
               nbr->key.localAddr, nbr->key.nbrAddr);
    return RSVP_OK;
}

uint32_t RSVP_HA_StartRsvpDiCleanUpTimer(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    for (RSVP_NBR_S &nbr : local->model.nbrTree) {
        if (nbr.key.nbrAddr == 0) {
            RSVP_TRACE(RSVP_DBG_EVENT, "No need to create DI cleanup timer for pseudo nbr.");
            Count(RSVP_CLEANUP_PSEUDO_NBR, local);
        } else if (!IsNbrOf(pid, nbr, local)) {
            Count(RSVP_CLEANUP_OTHER_INSTANCE, local);
        } else if (StartTimer(&nbr, local) != RSVP_OK) {
            return RSVP_NO_MEMORY;
        }
    }
    return RSVP_OK;
}

uint32_t RSVP_HA_CancelRsvpDiCleanUpTimer(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    for (RSVP_NBR_S &nbr : local->model.nbrTree) {
        const RSVP_IFENTRY_S *ifEntry = RSVP_TreeFind(local->interface.ifTree, nbr.ifIndex);
        if (!ifEntry)
            RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get ifentry of index:%d", nbr.ifIndex);
        if (!ifEntry || ifEntry->ownerPid != pid)
            continue;
        if (nbr.diCleanTimer != 0)
            RSVP_StopTimer(&nbr.diCleanTimer, local);
        else
            RSVP_CancelJobOfNbr(RSVP_JOB_DI_CLEANUP, &nbr, local);
    }
    return RSVP_OK;
}

uint32_t RSVP_HA_ProcRsvpDiCleanUpTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_ERR;
    const auto key = RSVP_TakeTimerParam<RSVP_NBR_KEY_S>(param, local);
    RSVP_NBR_S *nbr = RSVP_GetNbr(&key.localAddr, &key.nbrAddr, local);
    if (!nbr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Nbr(LocalAddr = 0x%x, NbrAddr = 0x%x) does not exist.", key.localAddr, key.nbrAddr);
        Count(RSVP_CLEANUP_NBR_GONE_BY_TIMER, local);
        return RSVP_OK;
    }
    nbr->diCleanTimer = 0;
    if (nbr->gr.state == RSVP_GR_RECONNECTING) // it is away, and cannot renew anything
        return StartTimer(nbr, local);
    RSVP_HA_CreateRsvpDiCleanUpJob(nbr, local);
    return RSVP_OK;
}

// The job

enum : uint32_t { // resumePhase
    kNothing = 0,
    kPathState = 1,
    kResvState = 2,
};
enum : uint32_t { // param
    kPid = 0,     // the instance through which the LSPs come
    kCleaned = 1, // by the phase in hand
    kLeftMs = 2,  // until the next stale LSP has outlived its refresh period; 0: there is none
};

static constexpr RSVP_JOB_DEF_S kCleanUpJob{.jobType = RSVP_JOBTYPE_SLOW_LOWEST,
                                            .tree = RSVP_JOBTREE_NBR,
                                            .area = RSVP_MEM_BACKUP,
                                            .noMemory = "Failed to allocate memory.",
                                            .refused = "Failed to create job.",
                                            .source = &kSource};

const RSVP_PSB_NBR_NODE_S *RSVP_HA_SetRsvpDiCleanUpJobType(const RSVP_NBR_S *nbr, RSVP_JOB_CB_S *job,
                                                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, job, local}))
        return nullptr;
    job->resumePhase = kPathState;
    if (const RSVP_PSB_NBR_NODE_S *first = RSVP_TreeFirst(nbr->upPsbTree))
        return first;
    job->resumePhase = kResvState;
    if (const RSVP_PSB_NBR_NODE_S *first = RSVP_TreeFirst(nbr->downPsbTree)) {
        Count(RSVP_CLEANUP_ONLY_DOWNSTREAM, local);
        return first;
    }
    job->resumePhase = kNothing;
    Count(RSVP_CLEANUP_NO_LSP, local);
    return nullptr;
}

uint32_t RSVP_HA_CreateRsvpDiCleanUpJob(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    RSVP_JOB_CB_S wanted = RSVP_JobOfNbr(RSVP_JOB_DI_CLEANUP, nbr);
    if (RSVP_FindJob(&wanted, RSVP_JOBTREE_NBR, local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "di cleanup is already running(LocalAddr = 0x%x, NbrAddr = 0x%x).",
                   nbr->key.localAddr, nbr->key.nbrAddr);
        Count(RSVP_CLEANUP_RUNS_ALREADY, local);
        return RSVP_OK;
    }
    uint32_t pid = RSVP_HA_GetRsvpDiPidByIfIndex(nbr->ifIndex, local);
    if (pid == RSVP_NO_PID) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP_HA]: Failed to get instance ID for the neighbor         (address = 0x%x)",
                   nbr->key.nbrAddr);
        pid = nbr->ownerPid;
    }
    if (pid == RSVP_NO_PID) {
        Count(RSVP_CLEANUP_NO_INSTANCE, local);
        return RSVP_OK;
    }
    wanted.ifIndex = nbr->ifIndex;
    wanted.param[kPid] = pid;
    RSVP_HA_SetRsvpDiCleanUpJobType(nbr, &wanted, local);
    const uint32_t ret = RSVP_StartJob(kCleanUpJob, wanted, local);
    if (ret == RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Create DiClean Job success.\r\n#ID-INFO#[Local:0x%x, Nbr:0x%x]", nbr->key.localAddr,
                   nbr->key.nbrAddr);
        return RSVP_OK;
    }
    Count(ret == RSVP_NO_MEMORY ? RSVP_CLEANUP_NO_JOB_MEMORY : RSVP_CLEANUP_NO_JOB, local);
    return ret == RSVP_NO_MEMORY ? uint32_t{RSVP_NO_MEMORY} : uint32_t{RSVP_JOB_REFUSED};
}

// Whether the LSP is stale on one side of the neighbour.

static bool IsLeftToRestart(const RSVP_PSB_S *psb, const RSVP_NBR_S *nbr, uint32_t side, RSVP_LOCAL_DATA_S *local)
{
    const bool isRestarting = nbr->gr.state == RSVP_GR_RECONNECTING || nbr->gr.state == RSVP_GR_RECOVERING;
    return isRestarting && RSVP_CheckLspGrVer(psb, side, local) == 0;
}

static bool IsPathStale(const RSVP_PSB_S *psb, const RSVP_NBR_S *nbr, uint16_t version, RSVP_LOCAL_DATA_S *local)
{
    if (IsLeftToRestart(psb, nbr, RSVP_GR_VER_UPSTREAM, local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "No need proc as state is %u\r\n" RSVP_PSB_FMT, nbr->gr.state, RSVP_PSB_ARGS(psb));
        Count(RSVP_CLEANUP_PSB_RESTARTING, local);
        return false;
    }
    if (psb->pathPassiveVer != version)
        return true;
    RSVP_TRACE(RSVP_DBG_EVENT, "No need aging psb as (%u, %u)\r\n" RSVP_PSB_FMT, psb->pathPassiveVer, version,
               RSVP_PSB_ARGS(psb));
    return false;
}

static bool IsResvStale(const RSVP_PSB_S *psb, const RSVP_NBR_S *nbr, uint16_t version, RSVP_LOCAL_DATA_S *local)
{
    if (IsLeftToRestart(psb, nbr, RSVP_GR_VER_DOWNSTREAM, local)) {
        Count(RSVP_CLEANUP_RSB_RESTARTING, local);
        return false;
    }
    if (!RSVP_IsEgress(psb) && psb->resvPassiveVer != version)
        return true;
    RSVP_TRACE(RSVP_DBG_EVENT, "No need aging as (%u, %u)\r\n" RSVP_PSB_FMT, psb->resvPassiveVer, version,
               RSVP_PSB_ARGS(psb));
    return false;
}

// The versions of a PSB are those of the whole LSP. With one-to-one backup it has several hops on a side, which may
// even keep each other alive; each lives by the messages from there.
static bool HasReceiveCache(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *node, bool isUpstream)
{
    const auto isFrom = [&](const RSVP_CACHE_S &cache) {
        return cache.key.sender.lspId == psb->leafKey.lspId && cache.nbrAddr == node->nbrKey.nbrAddr &&
               cache.localAddr == node->nbrKey.localAddr;
    };
    const auto isAnyFrom = [&](auto &caches) {
        for (const RSVP_CACHE_S &cache : caches)
            if (isFrom(cache))
                return true;
        return false;
    };
    const RSVP_SESSIONENTRY_S *session = psb->lsp->session;
    return isUpstream ? isAnyFrom(session->pathRecvTree) : isAnyFrom(session->resvRecvTree);
}

static bool IsHopStale(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *node, bool isUpstream,
                       const RSVP_DI_RSVP_CB_S *instance, const RSVP_LOCAL_DATA_S *local)
{
    const bool areCachesHere = instance->pid == local->RsvpPid;
    return areCachesHere ? !HasReceiveCache(psb, node, isUpstream) : node->passiveVer != instance->passive.version;
}

struct SIDE_S {
    uint32_t phase;
    bool (*isStale)(const RSVP_PSB_S *psb, const RSVP_NBR_S *nbr, uint16_t version, RSVP_LOCAL_DATA_S *local);
    RSVP_NBR_PSB_TREE RSVP_NBR_S::*psbTree;
    uint16_t RSVP_PSB_S::*version;
    uint32_t deleted; // RSVP_CLEANUP_
    const char *name;
    const char *logName;
    const char *lastError;
    uint32_t RSVP_DI_PARTNER_STAT_S::*cleaned;
    RSVP_S2L_LEAF_KEY_S *RSVP_DI_PARTNER_STAT_S::*last;
};
static constexpr SIDE_S kPathSide{kPathState,
                                  IsPathStale,
                                  &RSVP_NBR_S::upPsbTree,
                                  &RSVP_PSB_S::pathPassiveVer,
                                  RSVP_CLEANUP_PSB_DELETED,
                                  "PSB",
                                  "Psb",
                                  "Aging type:PSB",
                                  &RSVP_DI_PARTNER_STAT_S::cleanedPsbs,
                                  &RSVP_DI_PARTNER_STAT_S::lastCleanedPsb};
static constexpr SIDE_S kResvSide{kResvState,
                                  IsResvStale,
                                  &RSVP_NBR_S::downPsbTree,
                                  &RSVP_PSB_S::resvPassiveVer,
                                  RSVP_CLEANUP_RSB_DELETED,
                                  "RSB",
                                  "Rsb",
                                  "Aging type:RSB",
                                  &RSVP_DI_PARTNER_STAT_S::cleanedRsbs,
                                  &RSVP_DI_PARTNER_STAT_S::lastCleanedRsb};

// The timer goes by the shortest refresh period of the neighbour, which may refresh this LSP more slowly.
static uint32_t LeftMs(uint32_t refreshMs, const RSVP_DI_PARTNER_STAT_S *statistics, const RSVP_LOCAL_DATA_S *local)
{
    CpuTick now{};
    QOD_GetCpuTick(&now);
    const uint64_t passed = QOD_CpuTick2Ms(now) - QOD_CpuTick2Ms(statistics->smoothStart);
    const uint32_t lifetime =
        RSVP_NmLifetime(local->intake.keepMultiplier, refreshMs != 0 ? refreshMs : kUsualRefreshMs);
    return passed < lifetime ? lifetime - static_cast<uint32_t>(passed) : 0;
}

static void DeleteStale(const SIDE_S &side, RSVP_PSB_S *psb, const RSVP_DI_RSVP_CB_S *instance,
                        RSVP_LOCAL_DATA_S *local)
{
    const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
    RSVP_RecordLspLastError(RSVP_LASTERR_DIST_SMOOTH_AGING, psb->InIfIndex, &key, side.lastError, local);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "Aging %s(MyPid: 0x%x, DestDiPid: 0x%x, MyVer: %u, GVer: %u)LSP(Src: 0x%x, Dest: 0x%x, TunnelId: %u, "
               "LspId: %u).\r\n",
               side.logName, local->RsvpPid, instance->pid, psb->*side.version, instance->passive.version, key.sender,
               key.destination, key.tunnelId, key.lspId);
    Count(side.deleted, local);
    RSVP_DeleteLspFor(psb, RSVP_LASTERR_DIST_SMOOTH_AGING, psb->InIfAddr, local);
}

static uint32_t CleanUp(const SIDE_S &side, RSVP_JOB_CB_S *job, RSVP_NBR_S *nbr, const RSVP_DI_RSVP_CB_S *instance,
                        RSVP_DI_PARTNER_STAT_S *statistics, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    RSVP_S2L_LEAF_KEY_S last{};
    RSVP_PSB_BUDGET_S budget{.limit = local->peers.haCfg.DiCleanUpSliceNum};
    const uint32_t ret = RSVP_WalkNbrPsbs(
        nbr->*side.psbTree, job->resumePsb, budget, local, [&](RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *node) {
            const bool isUpstream = side.phase == kPathState, isDetour = RSVP_IsDetourMatter(psb, node);
            if (isDetour ? !IsHopStale(psb, node, isUpstream, instance, local)
                         : !side.isStale(psb, nbr, instance->passive.version, local))
                return false;
            const uint32_t refreshMs = RefreshPeriodAt(node, psb, isUpstream);
            if (!isUpstream && refreshMs == 0) // no Resv has come yet: the LSP lives by its Path alone
                return false;
            if (const uint32_t left = LeftMs(refreshMs, statistics, local); left != 0) {
                uint32_t &next = job->param[kLeftMs];
                next = next == 0 ? left : std::min(next, left);
                return false;
            }
            if (isDetour) {
                (isUpstream ? RSVP_ProUpStreamNbrDelete : RSVP_ProDownStreamNbrDelete)(nullptr, &psb, node, local);
                return true;
            }
            last = psb->leafKey;
            DeleteStale(side, psb, instance, local);
            return true;
        });
    RSVP_RecordLatestAgingPsbRsbInfo(side.phase, budget.acted, &last, statistics, local);
    *count += budget.acted;
    return ret;
}

uint32_t RSVP_HA_BkgdRsvpDiCleanUpPsb(RSVP_JOB_CB_S *job, RSVP_NBR_S *nbr, RSVP_DI_RSVP_CB_S *instance,
                                      RSVP_DI_PARTNER_STAT_S *statistics, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, nbr, instance, statistics, count, local}))
        return RSVP_BKGD_COMPLETE;
    return CleanUp(kPathSide, job, nbr, instance, statistics, count, local);
}

uint32_t RSVP_HA_BkgdRsvpDiCleanUpRsb(RSVP_JOB_CB_S *job, RSVP_NBR_S *nbr, RSVP_DI_RSVP_CB_S *instance,
                                      RSVP_DI_PARTNER_STAT_S *statistics, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, nbr, instance, statistics, count, local}))
        return RSVP_BKGD_COMPLETE;
    return CleanUp(kResvSide, job, nbr, instance, statistics, count, local);
}

static const SIDE_S &SideOf(uint32_t phase)
{
    return phase == kPathState ? kPathSide : kResvSide;
}

void RSVP_RecordLatestAgingPsbRsbInfo(uint32_t kind, uint32_t count, const RSVP_S2L_LEAF_KEY_S *key,
                                      RSVP_DI_PARTNER_STAT_S *statistics, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, statistics, local}) || count == 0)
        return;
    RSVP_S2L_LEAF_KEY_S *&last = statistics->*SideOf(kind).last;
    if (!last)
        last = RSVP_New<RSVP_S2L_LEAF_KEY_S>(RSVP_MEM_BACKUP, local);
    if (last)
        *last = *key;
}

void RSVP_HA_RsvpDiFillAgingLogPsbRsbInfo(char *text, uint32_t size, uint32_t kind, RSVP_DI_PARTNER_STAT_S *statistics,
                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({text, statistics, local}))
        return;
    RSVP_S2L_LEAF_KEY_S *&last = statistics->*SideOf(kind).last;
    if (!last)
        snprintf_truncated_s(text, size, "NULL");
    else if (last->cType == RSVP_SESSION_P2MP)
        snprintf_truncated_s(
            text, size,
            "(sessionType:%s, Ingress:0x%x, TunnelID:%u, LspID:%u, SubGroupID:%u, SubGroupOrignatorID:0x%x)", "P2MP",
            last->sender, last->tunnelId, last->lspId, last->subLsp.subGroupId, last->subLsp.subGroupOrigId);
    else
        snprintf_truncated_s(text, size, "(sessionType:%s, Ingress:0x%x, Egress:0x%x, TunnelId:%u, LspId:%u)", "P2P",
                             last->sender, last->destination, last->tunnelId, last->lspId);
    RSVP_Free(&last, local);
}

static void LogDeleted(const SIDE_S &side, const RSVP_JOB_CB_S *job, RSVP_DI_PARTNER_STAT_S *statistics,
                       RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kObjectsAged = 0x0906002E;
    if (job->param[kCleaned] == 0)
        return;
    char text[511];
    RSVP_HA_RsvpDiFillAgingLogPsbRsbInfo(text, sizeof(text), side.phase, statistics, local);
    SSP_EventLog(local->RsvpCid, kObjectsAged, "%s%s%x%s%x%s%u%s", "RSVP", "RSVP", local->RsvpCid, "RSVPDI",
                 job->param[kPid], side.name, job->param[kCleaned], text);
}

static uint32_t RunPhase(RSVP_CLEAN_UP_SIDE *cleanUp, RSVP_JOB_CB_S *job, RSVP_NBR_S *nbr, RSVP_DI_RSVP_CB_S *instance,
                         RSVP_DI_PARTNER_STAT_S *statistics, RSVP_LOCAL_DATA_S *local)
{
    const SIDE_S &side = SideOf(job->resumePhase);
    uint32_t count = 0;
    const uint32_t ret = cleanUp(job, nbr, instance, statistics, &count, local);
    statistics->*side.cleaned += count;
    instance->cleanedLsps += count;
    job->param[kCleaned] += count;
    if (ret == RSVP_BKGD_CONTINUE)
        return ret;
    LogDeleted(side, job, statistics, local);
    job->param[kCleaned] = 0;
    return RSVP_BKGD_COMPLETE;
}

// A smoothing that has begun again has raised the version, and has not renewed everything yet.
static bool IsSmoothing(const RSVP_DI_RSVP_CB_S *instance)
{
    return instance->passive.state == RSVP_PAS_SMOOTHING || instance->passive.state == RSVP_PAS_VERIFYING;
}

uint32_t RSVP_HA_BkgdRsvpDiCleanUp(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    if (RSVP_HasUnblockedWork(local)) { // it may renew what looks stale
        RSVP_RestartUnblockedWork(nullptr, local);
        return RSVP_BKGD_CONTINUE;
    }
    const uint32_t pid = job->param[kPid];
    RSVP_TRACE(RSVP_DBG_EVENT, "Processing rsvp-di cleanup job(MyPid: 0x%x, DestDiPid: 0x%x).\r\n", local->RsvpPid,
               pid);
    RSVP_DI_PARTNER_STAT_S *statistics = RSVP_HA_GetPartnerStatInfo(pid, local);
    if (!statistics) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[Fail to get static info! RsvpPid:%d!]", pid);
        return RSVP_BKGD_COMPLETE;
    }
    RSVP_DI_RSVP_CB_S *instance = RSVP_HA_GetRsvpDiCb(pid, local);
    if (!instance) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get RSVPDI component CB!(PID = %u)", pid);
        return RSVP_BKGD_COMPLETE;
    }
    if (IsSmoothing(instance))
        return RSVP_BKGD_CONTINUE;
    RSVP_NBR_S *nbr = RSVP_GetNbr(&job->localAddr, &job->nbrAddr, local);
    if (!nbr) {
        Count(RSVP_CLEANUP_NBR_GONE_BY_JOB, local);
        RSVP_TRACE(RSVP_DBG_ERROR, "Fail to find nbr[local=0x%x, nbr=0x%x])", job->localAddr, job->nbrAddr);
        return RSVP_BKGD_COMPLETE;
    }
    RSVP_REF_S held(nbr, local);
    if (job->resumePhase == kPathState) {
        if (RunPhase(RSVP_HA_BkgdRsvpDiCleanUpPsb, job, nbr, instance, statistics, local) == RSVP_BKGD_CONTINUE)
            return RSVP_BKGD_CONTINUE;
        job->resumePhase = kResvState;
    }
    if (job->resumePhase == kResvState &&
        RunPhase(RSVP_HA_BkgdRsvpDiCleanUpRsb, job, nbr, instance, statistics, local) == RSVP_BKGD_CONTINUE)
        return RSVP_BKGD_CONTINUE;
    if (job->param[kLeftMs] != 0 && nbr->diCleanTimer == 0)
        RSVP_StartTimer(&nbr->diCleanTimer, kCleanUpTimer, {job->param[kLeftMs]}, nbr->key, local);
    return RSVP_BKGD_COMPLETE;
}
