// Timers, jobs and reliable channels, until their services stand: weak answers, so that everybody can link.
#include "platform/channel.h"
#include "platform/host.h"
#include "platform/job.h"
#include "platform/timer.h"

[[gnu::weak]] uint32_t APPTMR_CreateLib(Handle, TimerCallback, TimerLib **)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPTMR_DeleteLib(TimerLib *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPTMR_CreateInstance(TimerLib *, const uint32_t[], TimerInstance **)
{
    return ZIB_ERR;
}
[[gnu::weak]] TimerId APPTMR_CreateOnceTimer(TimerInstance *, uint32_t, uint32_t, void *, uint32_t)
{
    return 0;
}
[[gnu::weak]] TimerId APPTMR_CreatePeriodTimer(TimerInstance *, uint32_t, uint32_t, void *, uint32_t)
{
    return 0;
}
[[gnu::weak]] uint32_t APPTMR_RefreshTimer(TimerInstance *, TimerId, uint32_t)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPTMR_DeleteTimer(TimerInstance *, TimerId)
{
    return ZIB_ERR;
}
[[gnu::weak]] void *APPTMR_GetTimerParam(TimerInstance *, TimerId)
{
    return nullptr;
}
[[gnu::weak]] uint32_t APPTMR_GetRemainTime(TimerInstance *, TimerId)
{
    return 0;
}
[[gnu::weak]] uint32_t APPTMR_GetTypeByTimer(TimerInstance *, TimerId, uint32_t *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPTMR_LibRcvMsg(TimerLib *, const uint8_t *, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t ZIB_JOB_Init_Slow(Handle, uint8_t, uint32_t, JobSendNull, RSVP_LOCAL_DATA_S *, uint32_t,
                                         JobDispatch, JobLib **, JobProtect, JobCpuCheck)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t ZIB_JOB_RegisterType(JobLib *, uint32_t, uint32_t)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t ZIB_JOB_RegisterType_Slow(JobLib *, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t,
                                                 uint32_t)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t ZIB_JOB_Create(JobLib *, const char *, uint32_t, void *, uint32_t *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t ZIB_JOB_Delete(JobLib *, uint32_t)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t ZIB_JOB_Scheduler(JobLib *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t ZIB_JOB_TriggerSchedule(JobLib *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t ZIB_JOB_SetCpuOverloadState(JobLib *, uint32_t)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t ZIB_JOB_Terminate(JobLib *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t ZIB_JOB_IsCfgMsg(const uint8_t *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t ZIB_JOB_ProcCfgMsg(const uint8_t *, uint32_t, JobLib *)
{
    return ZIB_ERR;
}
[[gnu::weak]] MmgrLib *APPMMGR_CreateLibEx(const MmgrLibParam *, JobProtect, RSVP_LOCAL_DATA_S *)
{
    return nullptr;
}
[[gnu::weak]] void APPMMGR_DestroyLib(MmgrLib *) {}
[[gnu::weak]] JobLib *APPMMGR_GetJobHandle(MmgrLib *)
{
    return nullptr;
}
[[gnu::weak]] MmgrInst *APPMMGR_CreateInstance(MmgrLib *, const RSVP_MMGR_INST_PARAM_S *, RSVP_LOCAL_DATA_S *)
{
    return nullptr;
}
[[gnu::weak]] void APPMMGR_DestroyInstance(MmgrInst **, RSVP_LOCAL_DATA_S *) {}
[[gnu::weak]] uint32_t APPMMGR_ResetInstance(MmgrInst *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_SetPeerStatus(MmgrInst *, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_SetPeerBuffFlag(MmgrInst *, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] void *APPMMGR_AllocSendEntry(MmgrInst *, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return nullptr;
}
[[gnu::weak]] uint32_t APPMMGR_Send(MmgrInst *, uint32_t, void *, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_SetSendEntryFlags(MmgrInst *, void *, uint32_t, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_CancelMsg(MmgrInst *, uint32_t, void *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_VerifyTransMsg(MmgrInst *, uint32_t, uint32_t, void *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_VerifyMsg(MmgrInst *, uint32_t, void *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] void *APPMMGR_GetUserData(MmgrInst *, uint32_t, void *, RSVP_LOCAL_DATA_S *)
{
    return nullptr;
}
[[gnu::weak]] uint32_t APPMMGR_VerifySeqMsg(MmgrInst *, uint32_t, const uint32_t *, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_GetCurrSN(MmgrInst *, uint32_t, uint32_t *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_GetSN(MmgrInst *, uint32_t, uint32_t *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_ResetSeqType(MmgrInst *, uint32_t, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_ProcessFlowctrlRelease(MmgrInst *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_ProcessResendTimer(TimerId, uint32_t, void *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_ProcessNullMsgTimer(TimerId, uint32_t, void *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_RefreshOneResendTimer(MmgrInst *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_GetResendTimesByUserData(MmgrInst *, const void *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_GetPeerIdFromInstance(MmgrInst *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_GetInstanceInfo(MmgrInfo *, MmgrInst *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_ResetStatisticInfo(MmgrInst *, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
[[gnu::weak]] uint32_t APPMMGR_SetLastSndmsgFailAndFlowCtrlInfo(MmgrInst *, uint32_t, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return ZIB_ERR;
}
