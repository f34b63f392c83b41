// Background tasks that the former master had under way. The slave keeps a mark of each: a bit, or a job block that
// does not run. The new master turns the marks into jobs.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // HaBatchTaskFlags
    RSVP_TASK_RESET = 0x01,
    RSVP_TASK_DSTE_MODEL = 0x02,
    RSVP_TASK_DSTE_CLASS = 0x04,
    RSVP_TASK_LSR_ID = 0x08,
    RSVP_TASK_GSHUT = 0x10, // of all interfaces
    RSVP_TASK_MTU_INDEPENDENT = 0x20,
    RSVP_TASK_DISABLE_DETOURS = 0x40,
    RSVP_TASK_MICRO_CAR = 0x80,
};

// A recovery that fails does not keep the others from starting.
uint32_t RSVP_HA_RecoverBatchTask(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RecoverIfDelBatchTask(RSVP_LOCAL_DATA_S *local);
// RSVP_EXISTS when there is such a job.
uint32_t RSVP_HA_CreateIfJob(uint32_t kind, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RecoverBypassAttributeJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RecoverNbrBfdDownJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RecoverDisableDetourJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RecoverMicroCarJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RecoverGracefulShutDownJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RecoverMtuIndependentChangeJob(RSVP_LOCAL_DATA_S *local);

// Asks path computation for the LSR-ID of every neighbour.
uint32_t RSVP_CreateQueryNodeIDJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcRecoverQueryNodeID(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
