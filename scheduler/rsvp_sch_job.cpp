// The callbacks of the job library, and the message that keeps it going. Started by construction, driven by the receive
// entry; rsvp_bas_job holds what features call.
#include "scheduler/rsvp_sch_job.h"

#include "core/backup/rsvp_cor_ha_aging.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_job.h"
#include "platform/channel.h"
#include "platform/host.h"
#include "platform/supervisor.h"
#include "scheduler/rsvp_bas_job.h"

static constexpr RSVP_SOURCE_S kSource{1100, "rsvp_sch_job"};

// Self-message: 16-bit length, then the mark of this library in byte 3.
static constexpr uint32_t kJobiLength = 8;
static constexpr uint8_t kJobiMark = 249;
static constexpr uint16_t kJobiChannel = 0x034D;

static constexpr uint32_t kProtectedMs = 50; // of the flow-release timer, which triggers jobs when self-messages fail
static constexpr uint32_t kNormalMs = 30000;

static uint32_t RegisterTypes(RSVP_LOCAL_DATA_S *local)
{
    static constexpr struct {
        uint32_t type;
        uint32_t priority;
        bool isSlow;
    } kTypes[] = {
        {RSVP_JOBTYPE_LOWER, 2, false},       {RSVP_JOBTYPE_LOWEST, 1, false},
        {RSVP_JOBTYPE_HIGH, 6, false},        {RSVP_JOBTYPE_HIGHEST, 7, false},
        {RSVP_JOBTYPE_HIGHEST_8, 8, false},   {RSVP_JOBTYPE_SLOW_LOWER, 2, true},
        {RSVP_JOBTYPE_SLOW_LOWEST, 1, true},  {RSVP_JOBTYPE_SLOW_HIGH, 6, true},
        {RSVP_JOBTYPE_SLOW_HIGHEST, 7, true}, {RSVP_JOBTYPE_SLOW_HIGHEST_8, 8, true},
    };
    JobLib *lib = local->frame.jobLib;
    auto add = [lib](uint32_t type, uint32_t priority, bool isSlow) {
        return isSlow ? ZIB_JOB_RegisterType_Slow(lib, type, priority, 100, 200, 20, 10, 300)
                      : ZIB_JOB_RegisterType(lib, type, priority);
    };
    for (const auto &row : kTypes) {
        if (add(row.type, row.priority, row.isSlow) == ZIB_OK)
            continue;
        RSVP_TRACE(RSVP_DBG_ERROR, "JOB type(type = %u,priority = %u) register failed!(ErrCode = %u)", row.type,
                   row.priority, RSVP_ERR);
        return RSVP_ERR;
    }
    uint32_t failed = 0;
    for (uint32_t type = RSVP_JOBTYPE_SPARE_FIRST; type <= RSVP_JOBTYPE_SPARE_LAST; type++) {
        uint32_t at = type - RSVP_JOBTYPE_SPARE_FIRST;
        failed |= add(type, 1 + at / 4, at % 4 >= 2);
    }
    return failed == 0 ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_InitJob(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_InitJobTree(local);

    RSVP_LOCAL_FRAME_S &frame = local->frame;
    frame.jobTable = g_astRsvpJobTable.data();
    if (ZIB_JOB_Init_Slow(frame.memHandles[RSVP_MEM_BUFFER], frame.memPartition, 0, RSVP_SendJobMsgNull, local,
                          0xFFFFFFFF, RSVP_DispatchBkdgJob, &frame.jobLib, RSVP_JobUpdateProtectTimer,
                          RSVP_CheckCpuRegion) != ZIB_OK) {
        frame.jobLib = nullptr;
        RSVP_TRACE(RSVP_DBG_ERROR, "JOB init failed!");
        return RSVP_ERR;
    }
    if (RegisterTypes(local) == RSVP_OK)
        return RSVP_OK;
    ZIB_JOB_Terminate(frame.jobLib);
    frame.jobLib = nullptr;
    return RSVP_ERR;
}

uint32_t RSVP_SendJobMsgNull(RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kFailed = 15;
    if (RSVP_AnyNull({local}))
        return kFailed;
    uint8_t *msg = DMS_MsgAllocWithCategory(local->RsvpPid, kJobiLength, 1);
    if (!msg) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Message buffer alloc failed!");
        return kFailed;
    }
    msg[1] = kJobiLength;
    msg[3] = kJobiMark;
    uint32_t ret = ZIB_SEND_MSG(local->RsvpCid, 6, kJobiChannel, msg, kJobiLength);
    if (ret == ZIB_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "send job null msg failed(ErrCode = %u)", ret);
    return kFailed;
}

void RSVP_ProcJobiMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return;
    local->frame.JobFlag |= 1;
    JobLib *lib = local->frame.jobLib;
    if (DMS_MsgLenGet(msg) < 4 || msg[3] != kJobiMark) // the message manager has a job library of its own
        lib = local->peers.mmgrLib ? APPMMGR_GetJobHandle(local->peers.mmgrLib) : nullptr;
    if (!RSVP_AnyNull({lib}))
        ZIB_JOB_Scheduler(lib);
}

void RSVP_JobUpdateProtectTimer(RSVP_LOCAL_DATA_S *local, uint32_t state)
{
    if (!local || state == local->frame.JobDelayFlag)
        return;
    local->frame.JobDelayFlag = static_cast<uint8_t>(state);
    if (local->frame.flowReleaseTimer != 0) // it runs from start of work on
        APPTMR_RefreshTimer(local->frame.timerInst, local->frame.flowReleaseTimer, state ? kProtectedMs : kNormalMs);
}

uint32_t RSVP_CheckCpuRegion(RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({local}) ? 0 : SSP_JudgeInThreshold(local->RsvpCid, 1);
}

static uint32_t RunHandler(const char *priorityClass, RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_ERR;
    if (job->kind >= RSVP_JOB_KINDS) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Unknown Job Type %u in %s job.\r\n", job->kind, priorityClass);
        return RSVP_BKGD_COMPLETE;
    }
    const RSVP_JOB_ROW_S &row = local->frame.jobTable[job->kind];
    if (!row.handler)
        return RSVP_BKGD_CONTINUE;
    local->frame.IsSendDelay = row.runFlag == RSVP_JOB_HOLD;
    local->frame.LessSendJob = row.runFlag == RSVP_JOB_LESS;
    uint32_t ret = row.handler(job, local);
    local->frame.IsSendDelay = 0;
    local->frame.LessSendJob = 0;
    return ret;
}

uint32_t RSVP_ProcHighETypeJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    return RunHandler("highest", job, local);
}
uint32_t RSVP_ProcHighTypeJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    return RunHandler("high", job, local);
}
uint32_t RSVP_ProcLowwerTypeJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    return RunHandler("lower", job, local);
}
uint32_t RSVP_ProcLowestTypeJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    return RunHandler("lowest", job, local);
}

uint32_t RSVP_NoProcJob(RSVP_JOB_CB_S *, RSVP_LOCAL_DATA_S *local)
{
    (void)RSVP_AnyNull({local});
    return RSVP_BKGD_COMPLETE;
}

static uint32_t RunByType(uint32_t jobType, RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    switch (jobType) {
    case RSVP_JOBTYPE_HIGHEST_8:
    case RSVP_JOBTYPE_HIGHEST:
    case RSVP_JOBTYPE_SLOW_HIGHEST_8:
    case RSVP_JOBTYPE_SLOW_HIGHEST:
        return RSVP_ProcHighETypeJob(job, local);
    case RSVP_JOBTYPE_HIGH:
    case RSVP_JOBTYPE_SLOW_HIGH:
        return RSVP_ProcHighTypeJob(job, local);
    case RSVP_JOBTYPE_LOWER:
    case RSVP_JOBTYPE_SLOW_LOWER:
        return RSVP_ProcLowwerTypeJob(job, local);
    case RSVP_JOBTYPE_LOWEST:
    case RSVP_JOBTYPE_SLOW_LOWEST:
        return RSVP_ProcLowestTypeJob(job, local);
    default:
        local->frame.jobStatistic.unknownType++;
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP dispatch bkdg job ERR: unknown uiTypeId %u!\r\n", jobType);
        return RSVP_BKGD_CONTINUE;
    }
}

uint32_t RSVP_DispatchBkdgJob(uint32_t jobType, void *data, RSVP_LOCAL_DATA_S *local, uint32_t *slice)
{
    if (RSVP_AnyNull({data, local, slice}))
        return RSVP_ERR;
    auto *job = static_cast<RSVP_JOB_CB_S *>(data);
    RSVP_LOCAL_FRAME_S &frame = local->frame;
    if (job->kind < RSVP_JOB_KINDS && frame.jobCounts[job->kind].active > 0)
        frame.jobCounts[job->kind].runs++;
    RSVP_TRACE(RSVP_DBG_TIMER, "job process(Typeid=%u, bkgType=%u)", jobType, job->kind);

    frame.runningJob = job;
    frame.runningJobEnded = 0;
    uint32_t ret = RunByType(jobType, job, local);
    bool isOurs = frame.runningJob == job; // otherwise the handler has ended the job and its block may be gone
    bool isEnded = frame.runningJobEnded != 0;
    frame.runningJob = nullptr;
    frame.runningJobEnded = 0;

    *slice = 100;
    if (isOurs && !isEnded)
        return RSVP_ProcBkdgJobRet(ret, job, local);
    if (isOurs) {
        RSVP_FreeResourceForJobData(job->kind, job, local);
        RSVP_Free(&job, local);
    }
    frame.JobSendCnt = 0;
    return ZIB_JOB_FINISHED;
}

uint32_t RSVP_ProcBkdgJobRet(uint32_t ret, RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({job, local}))
        return RSVP_ERR;
    if (ret != RSVP_BKGD_COMPLETE) {
        if (ret != RSVP_BKGD_CONTINUE)
            RSVP_ASSERT("job kind %u answers %u", job->kind, ret);
        return ZIB_JOB_MORE;
    }
    RSVP_CountJobEnd(job->kind, local);
    RSVP_FreeResourceForJobData(job->kind, job, local);
    RSVP_DelJobFromJobTree(job, local);
    RSVP_Free(&job, local);
    local->frame.JobSendCnt = 0;
    return ZIB_JOB_FINISHED;
}

void RSVP_DestroyJob(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP HA DestroyJob");
    RSVP_HA_CancelSlaveAgingJob(local);
    RSVP_EndOtherJobs(local);
}

static constexpr RSVP_JOB_DEF_S kSoftStateRefreshJob{
    .jobType = RSVP_JOBTYPE_LOWEST,
    .area = RSVP_MEM_SREFRESH,
    .noMemory = "RSVP_SREFR: Malloc for global soft state refresh bkgd job cb failed when process the timer.",
    .source = &kSource};

uint32_t RSVP_StartSoftStateRefreshBkgdJob(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (RSVP_IsSlave(local)) {
        RSVP_TRACE(RSVP_DBG_SREFRESH, "slave not start refresh job.");
        return RSVP_OK;
    }
    const RSVP_SESSIONENTRY_S *first = RSVP_TreeFirst(local->model.sessionTree);
    if (!first) {
        RSVP_TRACE(RSVP_DBG_SREFRESH,
                   "RSVP_SREFR: session tree is null when prepare to start global soft state refresh job.");
        return RSVP_OK;
    }
    uint32_t ret = RSVP_StartJob(
        kSoftStateRefreshJob,
        {.kind = RSVP_JOB_SOFT_STATE_REFRESH, .resumeSession = RSVP_TreeKey(local->model.sessionTree, first)}, local);
    if (ret == RSVP_OK || ret == RSVP_NO_MEMORY)
        return ret;
    return RSVP_FAIL("RSVP_SREFR: RSVP create global soft state refresh job failed(ErrCode = %u)", ret);
}
