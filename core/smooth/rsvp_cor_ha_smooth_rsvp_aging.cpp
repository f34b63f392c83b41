// A send cache goes when two smoothings in a row have left it out. Those of this instance's own LSPs stay as long as
// the LSP is up.
#include "core/smooth/rsvp_cor_ha_smooth_rsvp_aging.h"

#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/model/rsvp_bas_data_cache.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/model/rsvp_bas_data_wl.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/hello/rsvp_cor_gr_nbr.h"
#include "core/lsp/rsvp_cor_act.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "core/smooth/rsvp_cor_ha_smooth_rsvp.h"
#include "core/smooth/rsvp_cor_ha_smooth_ver.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_session.h"
#include "include/rsvp_walk.h"
#include "platform/host.h"
#include "platform/log.h"
#include "platform/text.h"
#include "scheduler/rsvp_bas_job.h"

static constexpr RSVP_SOURCE_S kSource{1072, "rsvp_cor_ha_smooth_rsvp_aging"};

static constexpr RSVP_JOB_DEF_S kAgingJob{.jobType = RSVP_JOBTYPE_SLOW_LOWER,
                                          .area = RSVP_MEM_BACKUP,
                                          .noMemory = "Failed to allocate memory.",
                                          .refused = "Failed to create di aging job.",
                                          .source = &kSource};

static uint32_t StartAgingJob(const RSVP_JOB_CB_S &wanted, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t ret = RSVP_StartJob(kAgingJob, wanted, local);
    return ret == RSVP_ERR ? uint32_t{RSVP_JOB_REFUSED} : ret;
}

static RSVP_JOB_CB_S JobFor(uint32_t pid)
{
    return {.kind = RSVP_JOB_DI_AGING, .globalKey = pid};
}

// The job

uint32_t RSVP_HA_CreateRsvpDiAgingJob(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const uint32_t ret = StartAgingJob(JobFor(pid), local);
    if (ret == RSVP_EXISTS)
        RSVP_TRACE(RSVP_DBG_EVENT, "Job:di aging is already running(RsvpId = %u).", pid);
    RSVP_DI_PARTNER_STAT_S *statistics = RSVP_HA_GetPartnerStatInfo(pid, local);
    if (ret == RSVP_OK && statistics) {
        QOD_GetCpuTick(&statistics->agingStart);
        statistics->agedPathSend = statistics->agedResvSend = 0;
    }
    return ret;
}

bool RSVP_IsRsvpDiAgingJobRunning(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_JOB_CB_S key = JobFor(pid);
    return RSVP_FindJob(&key, RSVP_JOBTREE_GLOBAL, local) != nullptr;
}

uint32_t RSVP_HA_CancelDiAgingJob(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const RSVP_JOB_CB_S key = JobFor(pid);
    if (RSVP_FindJob(&key, RSVP_JOBTREE_GLOBAL, local))
        RSVP_DelJobByKey(&key, RSVP_JOBTREE_GLOBAL, local);
    return RSVP_OK;
}

void RSVP_VerifyMarkedCaches(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    if (instance->markedCaches != 0 && instance->passive.state == RSVP_PAS_NORMAL && instance->pid != local->RsvpPid &&
        instance->cmptState == RSVP_CMPT_REGISTERED)
        RSVP_HA_RunRsvpDiPassiveSmoothFsm(RSVP_PASSMOOTH_EV_VERIFY, instance, local);
}

void RSVP_FinishRsvpDiAging(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_RunRsvpDiPassiveSmoothFsm(RSVP_PASSMOOTH_EV_AGED, instance, local);
    RSVP_VerifyMarkedCaches(instance, local);
    RSVP_CompleteSmoothing(local);
}

void RSVP_AgeAfterRestart(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DI_RSVP_CB_S *instance = RSVP_HA_GetRsvpDiCb(cache->corePid, local);
    if (!instance || instance->pid == local->RsvpPid || cache->passiveVer == instance->passive.version)
        return;
    if (instance->passive.state != RSVP_PAS_NORMAL)
        instance->markedCaches++; // the aging under way may have passed it already
    else if (instance->cmptState == RSVP_CMPT_REGISTERED)
        RSVP_HA_RunRsvpDiPassiveSmoothFsm(RSVP_PASSMOOTH_EV_VERIFY, instance, local);
}

uint32_t RSVP_HA_BkgdRsvpDiAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    if (RSVP_HasUnblockedWork(local))
        RSVP_RestartUnblockedWork(nullptr, local);
    const uint32_t pid = job->globalKey;
    RSVP_DI_RSVP_CB_S *instance = RSVP_HA_GetRsvpDiCb(pid, local);
    if (!instance) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Fail to get RSVPDI component CB!(PID = %u)", pid);
        return RSVP_BKGD_COMPLETE;
    }
    RSVP_DI_PARTNER_STAT_S *statistics = RSVP_HA_GetPartnerStatInfo(pid, local);
    if (!statistics)
        RSVP_ASSERT("Failed to get stat. information for the partner             (Instance ID = %u)", pid);

    auto age = [&](RSVP_SESSIONENTRY_S *session, RSVP_LOCAL_DATA_S *) -> uint32_t {
        RSVP_REF_S held(session, local);
        const uint16_t version = instance->passive.version;
        return 1 + RSVP_HA_RsvpDiAgingSessionSndPathCache(pid, session, version, instance, statistics, local) +
               RSVP_HA_RsvpDiAgingSessionSndResvCache(pid, session, version, instance, statistics, local);
    };
    if (RSVP_WalkSlice(local->model.sessionTree, job->resumeSession, local->peers.haCfg.DiAgingSliceNum, age, local) ==
        RSVP_BKGD_CONTINUE)
        return RSVP_BKGD_CONTINUE;

    RSVP_FinishRsvpDiAging(instance, local);
    if (statistics) {
        QOD_GetCpuTick(&statistics->agingEnd);
        RSVP_HA_RsvpDiRecordCacheAgingLog(instance, statistics, local);
    }
    return RSVP_BKGD_COMPLETE;
}

// Send caches

uint32_t RSVP_HA_CheckIsDiCacheNeedAging(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}))
        return 0;
    if (cache->corePid != local->RsvpPid)
        return 1;
    RSVP_S2L_LEAF_KEY_S key{};
    RSVP_TransSessionAndSenderTemplateToLspKey(&key, &cache->sessionKey, &cache->key.sender, local);
    const RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&key, local);
    return !psb || !RSVP_IsFullyConnected(psb);
}

struct SENT_KIND_S {
    uint32_t kind;
    const char *marked;
    const char *removed;
    const char *lastError;
    const char *record;
    uint32_t RSVP_LOCAL_INTAKE_S::*total;
    uint32_t RSVP_DI_PARTNER_STAT_S::*aged;
    RSVP_DI_AGED_CACHE_INFO_S *RSVP_DI_PARTNER_STAT_S::*last;
};
static constexpr SENT_KIND_S kPath{
    RSVP_CACHE_PATH_SEND,
    "Set pathSndCache",
    "Aging path send cache",
    "Aging type:SendPathCache",
    "PathSendCacheLsp",
    &RSVP_LOCAL_INTAKE_S::SndPathCacheAgingCount,
    &RSVP_DI_PARTNER_STAT_S::agedPathSend,
    &RSVP_DI_PARTNER_STAT_S::lastPathSend,
};
static constexpr SENT_KIND_S kResv{
    RSVP_CACHE_RESV_SEND,
    "Set resvSndCache",
    "Aging resv send cache",
    "Aging type:SendResvCache",
    "ResvSendCacheLsp",
    &RSVP_LOCAL_INTAKE_S::SndResvCacheAgingCount,
    &RSVP_DI_PARTNER_STAT_S::agedResvSend,
    &RSVP_DI_PARTNER_STAT_S::lastResvSend,
};

void RSVP_FillAgingCacheInfo(RSVP_DI_AGED_CACHE_INFO_S *info, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, cache, local}))
        return;
    const RSVP_SENDER_TEMPLATE_KEY_S &sender = cache->key.sender;
    *info = {.ingress = cache->sessionKey.tunnelExtId,
             .egress = cache->sessionKey.destination,
             .nextHop = cache->key.hop.address,
             .cType = cache->sessionKey.cType,
             .tunnelId = cache->sessionKey.tunnelId,
             .lspId = sender.lspId,
             .subGroupId = sender.subGroupId,
             .subGroupOrigId = sender.subGroupOrigId};
}

static void Remove(const SENT_KIND_S &kind, RSVP_CACHE_S *cache, uint16_t version, RSVP_DI_RSVP_CB_S *instance,
                   RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SESSION_KEY_S &session = cache->sessionKey;
    const RSVP_SENDER_TEMPLATE_KEY_S &sender = cache->key.sender;
    RSVP_S2L_LEAF_KEY_S key{};
    RSVP_TransSessionAndSenderTemplateToLspKey(&key, &session, &sender, local);
    RSVP_RecordLspLastError(RSVP_LASTERR_DIST_SMOOTH_AGING, cache->outIfIndex, &key, kind.lastError, local);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "%s(DestPid = 0x%x, MyVer: %u, GVer: %u) LSP(Sender: 0x%x, Dest: 0x%x, TunnelId: %u, LspId: %u).\r\n",
               kind.removed, instance->pid, cache->passiveVer, version, sender.sender, session.destination,
               session.tunnelId, sender.lspId);
    RSVP_CountUp(instance->agedCaches);
    char text[256];
    snprintf_truncated_s(text, sizeof(text),
                         "%s: Sender:0x%x, Dest:0x%x, TunnelId:%u, LspId:%u, SubGrId:%u, SubGrOrId:0x%x;", kind.record,
                         sender.sender, session.destination, session.tunnelId, sender.lspId, sender.subGroupId,
                         sender.subGroupOrigId);
    RSVP_RecordObjAgingLog(RSVP_AGED_CACHE, version, cache->passiveVer, text,
                           RSVP_SmoothReason(instance->passive.state), local);
    RSVP_CountUp(local->intake.*kind.total);
    RSVP_RemoveLeafAndCache(&cache, local);
}

template <class Key>
static uint32_t AgeSent(const SENT_KIND_S &kind, RSVP_TREE_S<RSVP_CACHE_S, Key> &tree, uint16_t version,
                        RSVP_DI_RSVP_CB_S *instance, RSVP_DI_PARTNER_STAT_S *statistics, RSVP_LOCAL_DATA_S *local)
{
    uint32_t removed = 0;
    RSVP_DI_AGED_CACHE_INFO_S last{};
    RSVP_WalkAll(tree, [&](RSVP_CACHE_S *cache) {
        const bool isDetached = (cache->flags & RSVP_CACHE_FLAG_DETACH_FROM_NBR) != 0;
        if (cache->corePid != instance->pid || cache->passiveVer == version ||
            (!isDetached && RSVP_CheckCacheGrVer(cache, local) == 0) ||
            RSVP_HA_CheckIsDiCacheNeedAging(cache, local) == 0)
            return;
        if (cache->agingMark == 0) {
            cache->agingMark = 1;
            instance->markedCaches++;
            RSVP_TRACE(RSVP_DBG_EVENT,
                       "%s DiAgingState(DestPid = 0x%x, MyVer: %u, GVer: %u)LSP(Sender: 0x%x, Dest: 0x%x, TunnelId: "
                       "%u, LspId: %u).\r\n",
                       kind.marked, instance->pid, cache->passiveVer, version, cache->key.sender.sender,
                       cache->sessionKey.destination, cache->sessionKey.tunnelId, cache->key.sender.lspId);
            return;
        }
        RSVP_FillAgingCacheInfo(&last, cache, local);
        Remove(kind, cache, version, instance, local);
        if (statistics)
            RSVP_CountUp(statistics->*kind.aged);
        removed++;
    });
    if (statistics)
        RSVP_RecordLatestAgingCacheInfo(kind.kind, removed, &last, statistics, local);
    return removed;
}

uint32_t RSVP_HA_RsvpDiAgingSessionSndPathCache(uint32_t, RSVP_SESSIONENTRY_S *session, uint16_t version,
                                                RSVP_DI_RSVP_CB_S *instance, RSVP_DI_PARTNER_STAT_S *statistics,
                                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, instance, local}))
        return 0;
    return AgeSent(kPath, session->pathSendTree, version, instance, statistics, local);
}

uint32_t RSVP_HA_RsvpDiAgingSessionSndResvCache(uint32_t, RSVP_SESSIONENTRY_S *session, uint16_t version,
                                                RSVP_DI_RSVP_CB_S *instance, RSVP_DI_PARTNER_STAT_S *statistics,
                                                RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, instance, local}))
        return 0;
    return AgeSent(kResv, session->resvSendTree, version, instance, statistics, local);
}

// The event log

static const SENT_KIND_S &KindOf(uint32_t kind)
{
    return kind == RSVP_CACHE_PATH_SEND ? kPath : kResv;
}

void RSVP_RecordLatestAgingCacheInfo(uint32_t kind, uint32_t removed, const RSVP_DI_AGED_CACHE_INFO_S *info,
                                     RSVP_DI_PARTNER_STAT_S *statistics, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, statistics, local}) || removed == 0)
        return;
    RSVP_DI_AGED_CACHE_INFO_S *&last = statistics->*KindOf(kind).last;
    if (!last)
        last = RSVP_New<RSVP_DI_AGED_CACHE_INFO_S>(RSVP_MEM_BACKUP, local);
    if (last)
        *last = *info;
}

void RSVP_HA_RsvpDiFillAgingLogCacheInfo(char *text, uint32_t size, uint32_t kind, RSVP_DI_PARTNER_STAT_S *statistics,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({text, statistics, local}))
        return;
    RSVP_DI_AGED_CACHE_INFO_S *&last = statistics->*KindOf(kind).last;
    if (!last)
        snprintf_truncated_s(text, size, "NULL");
    else if (last->cType == RSVP_SESSION_P2MP)
        snprintf_truncated_s(text, size,
                             "(SessionType:%s, Ingress:0x%x, TunnelID:%u, LspID:%u, NextHop:0x%x, SubGroupID:%u, "
                             "SubGroupOrignatorID:0x%x)",
                             "P2MP", last->ingress, last->tunnelId, last->lspId, last->nextHop, last->subGroupId,
                             last->subGroupOrigId);
    else
        snprintf_truncated_s(text, size,
                             "(SessionType:%s, Ingress:0x%x, Egress:0x%x, TunnelID:%u, LspID:%u, NextHop:0x%x)", "P2P",
                             last->ingress, last->egress, last->tunnelId, last->lspId, last->nextHop);
    RSVP_Free(&last, local);
}

void RSVP_HA_RsvpDiRecordCacheAgingLog(const RSVP_DI_RSVP_CB_S *instance, RSVP_DI_PARTNER_STAT_S *statistics,
                                       RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kObjectsAged = 0x0906002E;
    if (RSVP_AnyNull({instance, statistics, local}))
        return;
    auto write = [&](const char *name, uint32_t count, uint32_t kind) {
        if (count == 0)
            return;
        char text[511];
        RSVP_HA_RsvpDiFillAgingLogCacheInfo(text, sizeof(text), kind, statistics, local);
        SSP_EventLog(local->RsvpCid, kObjectsAged, "%s%s%x%s%x%s%u%s", "RSVP", "RSVP", local->RsvpCid, "RSVPDI",
                     instance->pid, name, count, text);
    };
    write("SndResvCache", statistics->agedResvSend, RSVP_CACHE_RESV_SEND);
    write("SndPathCache", statistics->agedPathSend, RSVP_CACHE_PATH_SEND);
}

// Node-identifier neighbours

uint32_t RSVP_HA_RsvpDiAgingNodeIdNbr(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || pid == RSVP_NO_PID)
        return RSVP_ERR;
    const bool isLast = RSVP_CheckIsDiSmoothFinishedOrAging(local) == 1;
    for (RSVP_NODEID_NBR_S &nbr : local->hello.nodeIdNbrTree) {
        RSVP_DropStaleNbrRef(&nbr, pid, local);
        if (isLast)
            RSVP_DeleteNodeIdNbrIfUnused(&nbr, local);
    }
    RSVP_TRACE(RSVP_DBG_GR, "[RSVP_GR:Now has aged Node_id Nbr]");
    return RSVP_OK;
}

// The white list

uint32_t RSVP_HA_IsOtherRsvpDiSmoothEnd(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return 0;
    for (const RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList)
        if (instance.pid != pid && instance.passive.state != RSVP_PAS_AGING &&
            instance.passive.state != RSVP_PAS_NORMAL)
            return 0;
    return 1;
}

uint32_t RSVP_HA_TryStartPathWlAgingJob(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (RSVP_FindGlobalJob(RSVP_JOB_PATH_WL_AGING, local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Job:path white list aging is already running.");
        return RSVP_EXISTS;
    }
    if (RSVP_HA_IsOtherRsvpDiSmoothEnd(pid, local) == 0) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Some di is not smooth end.");
        return RSVP_OK;
    }
    if (RSVP_TreeIsEmpty(local->model.pathWlTree))
        return RSVP_OK;
    return StartAgingJob({.kind = RSVP_JOB_PATH_WL_AGING}, local);
}

struct WL_SLICE_S {
    uint32_t deleted;
    uint32_t visited;

    bool IsOver() const { return deleted == 50 || visited >= 1000; }
};

// The sessions of a source are in no order. When the one to go on with has gone meanwhile, the walk begins anew with
// the first.
static bool AgeSource(RSVP_PATH_SRC_WL_CB_S *source, RSVP_SESSION_KEY_S *resume, WL_SLICE_S *slice,
                      RSVP_LOCAL_DATA_S *local)
{
    const uint32_t address = source->srcAddr;
    auto at = RSVP_IndexIter(&source->sessions, RSVP_IndexFind(source->sessions, *resume));
    if (!at.at)
        at = begin(source->sessions);
    while (at.at) {
        if (slice->IsOver()) {
            *resume = at.at->sessionKey;
            return false;
        }
        const RSVP_PATH_WL_SESSION_S *session = at.at;
        ++at;
        slice->visited++;
        if (session->wlVer == local->path.PathWlVer)
            continue;
        const RSVP_SESSION_KEY_S key = session->sessionKey;
        RSVP_TryToDeletePathWl(&key, local);
        slice->deleted++;
        if (!RSVP_GetPathSrcWlCb(&address, local)) // it was the last
            break;
    }
    *resume = {};
    return true;
}

uint32_t RSVP_HA_BkgdProcPathWlAgingJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_BKGD_COMPLETE;
    uint32_t &address = job->resumeIndex;
    auto &sources = local->model.pathWlTree;
    WL_SLICE_S slice{};
    while (RSVP_PATH_SRC_WL_CB_S *source = RSVP_TreeFindOrNext(sources, address)) {
        if (source->srcAddr != address)
            job->resumeSession = {};
        address = source->srcAddr;
        if (!AgeSource(source, &job->resumeSession, &slice, local))
            return RSVP_BKGD_CONTINUE;
        if (address == RSVP_NONE)
            break;
        address++;
    }
    return RSVP_BKGD_COMPLETE;
}
