// Smoothing with the interface manager has no batch: a job subscribes once more to every loopback and every enabled
// interface, and the answers bring their present state. Whatever was subscribed since the registration has the current
// version and is skipped.
#include "core/smooth/rsvp_cor_ha_smooth_ifm.h"

#include <iterator>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/interface/rsvp_bas_ifm.h"
#include "basic/interface/rsvp_bas_mmgr_ifm.h"
#include "core/smooth/rsvp_cor_ha_smooth.h"
#include "include/rsvp_local.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_job.h"
#include "scheduler/rsvp_bas_job.h"

static constexpr RSVP_SOURCE_S kSource{1070, "rsvp_cor_ha_smooth_ifm"};

static const char *StateName(uint32_t state)
{
    static constexpr const char *kNames[] = {
        "HA_SMOOTH_INVALID", "HA_SMOOTH_NONE",           "HA_WATING_SMOOTH_START_ACK",
        "HA_SMOOTHING",      "HA_WATING_SMOOTH_END_ACK", "HA_SMOOTH_DONE",
    };
    return kNames[state < std::size(kNames) ? state : 0];
}

void RSVP_HA_SetIfmSmoothState(uint32_t state, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_SMOOTH_RUN_S &run = local->smooth.ifm;
    RSVP_LogSmoothStateChange(StateName(run.state), StateName(state), "IFM", local->peers.ifm.pid, "NONE", local);
    run.state = state;
    QOD_GetCpuTick(&run.tick);
}

// Subscribing

static void Subscribe(auto *record, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local)
{
    record->infoMask = 0;
    RSVP_SendIfmSubscribeIfInfoTommgr(ifIndex, local);
    record->subscrState = RSVP_IF_SUB_SUBSCRIBING;
    record->ifmVer = local->interface.ifmVersion;
}

// These two return whether they subscribed.
static bool SmoothLoopback(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local)
{
    Subscribe(loopback, loopback->ifIndex, local);
    RSVP_IfmBlackBox(local, "[SMOOTH]<INFO>[IFM]loopback version=%u, ifIndex=%u.\r\n", loopback->ifmVer,
                     loopback->ifIndex);
    return true;
}

static bool SmoothInterface(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (ifEntry->IfIndex == RSVP_DEFAULT_IF || ifEntry->ucIfPhyType == RSVP_IF_TE_LINK ||
        ifEntry->ucIfPhyType == RSVP_IF_LOOPBACK)
        return false;
    if (ifEntry->rsvpEnable == 0 && ifEntry->teLinkEnable == 0) {
        // Its subscription ended with the old registration: the answer that it waits for will never come.
        if (ifEntry->subscrState != RSVP_IF_SUB_NONE) {
            ifEntry->subscrState = RSVP_IF_SUB_NONE;
            ifEntry->infoMask = 0;
            RSVP_DeleteIfEntryByPointer(ifEntry, local);
        }
        return false;
    }

    Subscribe(ifEntry, ifEntry->IfIndex, local);
    RSVP_IfmBlackBox(local, "[SMOOTH]<INFO>[IFM]ifEntry version=%u, ifIndex = %u.\r\n", ifEntry->ifmVer,
                     ifEntry->IfIndex);
    return true;
}

// 'smooth' may delete the record that it is given.
template <class Record>
static uint32_t SmoothFrom(const RSVP_TREE_S<Record, uint32_t> &tree, Record **at, uint32_t *count,
                           bool (*smooth)(Record *, RSVP_LOCAL_DATA_S *), RSVP_LOCAL_DATA_S *local)
{
    while (Record *record = *at) {
        if (*count >= local->peers.haCfg.IfmSmoothSliceNum)
            return RSVP_BKGD_CONTINUE;
        *at = RSVP_TreeNext(tree, record);
        if (smooth(record, local)) // also one that has changed meanwhile: a change tells only a part of it
            (*count)++;
    }
    return RSVP_BKGD_COMPLETE;
}

uint32_t RSVP_HA_ProcSmoothWithLoopback(RSVP_LOOPBACK_S **at, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({at, count, local}))
        return RSVP_ERR;
    return SmoothFrom(local->interface.loopbackTree, at, count, SmoothLoopback, local);
}

uint32_t RSVP_HA_ProcSmoothWithIfm(RSVP_IFENTRY_S **at, uint32_t *count, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({at, count, local}))
        return RSVP_ERR;
    return SmoothFrom(local->interface.ifTree, at, count, SmoothInterface, local);
}

// The job

static constexpr RSVP_JOB_DEF_S kSmoothJob{.jobType = RSVP_JOBTYPE_SLOW_LOWER,
                                           .area = RSVP_MEM_BACKUP,
                                           .ifExists = RSVP_JOB_KEEP,
                                           .exists = "smooth to ifm is already running.",
                                           .noMemory = "Failed to allocate memory.",
                                           .source = &kSource};
static constexpr RSVP_JOB_CB_S kSmoothJobKey{.kind = RSVP_JOB_IFM_SMOOTH};

uint32_t RSVP_HA_ProcIfmSmooth(RSVP_JOB_CB_S *job, uint32_t *resumeIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, resumeIndex, local}))
        return RSVP_ERR;
    uint32_t count = 0;
    if (job->step == RSVP_IFM_SMOOTH_LOOPBACKS) {
        RSVP_LOOPBACK_S *loopback = RSVP_TreeFindOrNext(local->interface.loopbackTree, job->resumeIndex);
        if (!loopback)
            RSVP_TRACE(RSVP_DBG_EVENT, "RSVP HA find no loopback when smooth to ifm!!");
        if (RSVP_HA_ProcSmoothWithLoopback(&loopback, &count, local) == RSVP_BKGD_CONTINUE) {
            *resumeIndex = loopback->ifIndex;
            return RSVP_BKGD_CONTINUE;
        }
        job->step = RSVP_IFM_SMOOTH_INTERFACES;
        job->resumeIndex = 0;
    }

    RSVP_IFENTRY_S *ifEntry = RSVP_TreeFindOrNext(local->interface.ifTree, job->resumeIndex);
    if (!ifEntry)
        RSVP_TRACE(RSVP_DBG_EVENT, "RSVP HA find no ifentry when smooth to ifm!!");
    uint32_t ret = RSVP_HA_ProcSmoothWithIfm(&ifEntry, &count, local);
    if (ret == RSVP_BKGD_CONTINUE)
        *resumeIndex = ifEntry->IfIndex;
    return ret;
}

uint32_t RSVP_HA_ProcSmoothWithIfmBkgdJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_ERR;
    if (local->smooth.ifm.state != RSVP_HA_SMOOTHING)
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "RSVP HA Smooth with ifm failed because enRsvpToIfmSmoothState[%u] not equal smoothing",
                   local->smooth.ifm.state);
    else if (RSVP_HA_ProcIfmSmooth(job, &job->resumeIndex, local) == RSVP_BKGD_CONTINUE)
        return RSVP_BKGD_CONTINUE;
    job->resumeIndex = RSVP_NONE;
    RSVP_HA_SetIfmSmoothState(RSVP_HA_SMOOTH_DONE, local);
    return RSVP_BKGD_COMPLETE;
}

uint32_t RSVP_HA_GetSmoothIfmCond(uint32_t *startIndex, uint32_t *phase, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({startIndex, phase, local}))
        return RSVP_ERR;
    if (const RSVP_LOOPBACK_S *loopback = RSVP_TreeFirst(local->interface.loopbackTree)) {
        *startIndex = loopback->ifIndex;
        *phase = RSVP_IFM_SMOOTH_LOOPBACKS;
        return RSVP_OK;
    }
    if (const RSVP_IFENTRY_S *ifEntry = RSVP_TreeFirst(local->interface.ifTree)) {
        *startIndex = ifEntry->IfIndex;
        *phase = RSVP_IFM_SMOOTH_INTERFACES;
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "No need to smooth with ifm because no if found in IfTree");
    return RSVP_BKGD_COMPLETE;
}

uint32_t RSVP_HA_StartSmoothToIfmBkgdJob(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP start smooth to ifm!");
    RSVP_JOB_CB_S wanted = kSmoothJobKey;
    uint32_t ret = RSVP_OK;
    if (!RSVP_FindJob(&wanted, RSVP_JOBTREE_GLOBAL, local))
        ret = RSVP_HA_GetSmoothIfmCond(&wanted.resumeIndex, &wanted.step, local);
    if (ret == RSVP_OK)
        ret = RSVP_StartJob(kSmoothJob, wanted, local);
    if (ret == RSVP_ERR)
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Failed create background task for smooth to ifm(ErrCode = %u).", ret);
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Start smooth to ifm background task %s",
               ret == RSVP_OK ? "success." : "failed!");
    return ret;
}

uint32_t RSVP_HA_CancelSmoothToIfm(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Cancel smooth to ifm background task.");
    uint32_t ret = RSVP_DelJobByKey(&kSmoothJobKey, RSVP_JOBTREE_GLOBAL, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Del job of smooth to ifm failed, (Err=%u).", ret);
    RSVP_HA_SetIfmSmoothState(RSVP_HA_SMOOTH_NONE, local);
    QOD_GetCpuTick(&local->smooth.ifmEndTick);
    return ret;
}
