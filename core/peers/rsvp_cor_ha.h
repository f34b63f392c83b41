// Start and stop of work, what an instance knows of its peers before and after, and CPU overload. The change between
// master and slave is in rsvp_cor_ha_role.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_HA_Init(RSVP_LOCAL_DATA_S *local);
void RSVP_HA_InitCfgInfo(RSVP_LOCAL_DATA_S *local);
// Resets every relation with a peer: stop of work, change to slave, teardown.
void RSVP_HA_Deinit(RSVP_LOCAL_DATA_S *local);
void RSVP_HA_DeinitStatInfo(RSVP_LOCAL_DATA_S *local);

// RSVP_OK: the configuration is being restored, and the supervisor gets its answer when that has ended.
uint32_t RSVP_StartWorkProcess(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartWorkForNbrComp(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_StopWorkProcess(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateStopWorkJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcStopWorkBkgdJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcStopWorkStep1(RSVP_LOCAL_DATA_S *local);
bool RSVP_IsStoppingWork(RSVP_LOCAL_DATA_S *local); // until its job has ended no order to start or change is taken

uint32_t RSVP_ProcCpuOverload(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
