// The background job scheduler: runs one slice after another, each time the component's own message has come back.
#pragma once
#include "platform/types.h"

struct JobLib;
using JobSendNull = uint32_t (*)(RSVP_LOCAL_DATA_S *local); // 0: the self-message was sent
using JobDispatch = uint32_t (*)(uint32_t type, void *data, RSVP_LOCAL_DATA_S *local, uint32_t *slice);
using JobProtect = void (*)(RSVP_LOCAL_DATA_S *local, uint32_t state);
using JobCpuCheck = uint32_t (*)(RSVP_LOCAL_DATA_S *local); // 0: over the threshold

inline constexpr uint32_t ZIB_JOB_FINISHED = 0; // what a slice answers
inline constexpr uint32_t ZIB_JOB_MORE = 17;

uint32_t ZIB_JOB_Init_Slow(Handle memory, uint8_t partition, uint32_t a, JobSendNull sendNull, RSVP_LOCAL_DATA_S *local,
                           uint32_t b, JobDispatch dispatch, JobLib **out, JobProtect protect, JobCpuCheck cpuCheck);
uint32_t ZIB_JOB_RegisterType(JobLib *lib, uint32_t type, uint32_t priority); // priorities 1 to 8, 8 first
uint32_t ZIB_JOB_RegisterType_Slow(JobLib *lib, uint32_t type, uint32_t priority, uint32_t a, uint32_t b, uint32_t c,
                                   uint32_t pauseMs, uint32_t overloadPauseMs);
uint32_t ZIB_JOB_Create(JobLib *lib, const char *name, uint32_t type, void *data, uint32_t *id);
uint32_t ZIB_JOB_Delete(JobLib *lib, uint32_t id); // allowed inside any slice
uint32_t ZIB_JOB_Scheduler(JobLib *lib);
uint32_t ZIB_JOB_TriggerSchedule(JobLib *lib);
// Inside a slice: it has got work done, even if it has neither allocated nor freed. The next one follows at once.
void ZIB_JOB_NoteProgress(JobLib *lib);
uint32_t ZIB_JOB_SetCpuOverloadState(JobLib *lib, uint32_t level); // 0 to 5, larger ignored
uint32_t ZIB_JOB_Terminate(JobLib *lib);
uint32_t ZIB_JOB_IsCfgMsg(const uint8_t *msg);
uint32_t ZIB_JOB_ProcCfgMsg(const uint8_t *msg, uint32_t sender, JobLib *lib);
