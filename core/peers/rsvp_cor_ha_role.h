// The change between master and slave. The new master takes over the peers, the open tasks and the timers of the old
// one. The new slave gives everything up: it gets its copy from the new master.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_Slave2Master(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CleanInstancSetMasterInfo(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_HA_Master2Slave(RSVP_LOCAL_DATA_S *local);
// Deletes the LSPs of the former master. RSVP_BKGD_COMPLETE when there is none.
uint32_t RSVP_HA_CreateStopPrimaryJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcStopPrimaryBkgdJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_FinishStopPrimaryJob(RSVP_LOCAL_DATA_S *local);

// Up to 'limit' sessions with all that belongs to them. Tells how many: fewer mean that none is left.
uint32_t RSVP_TearSessions(uint32_t limit, RSVP_LOCAL_DATA_S *local);
void RSVP_EndBackupChannel(RSVP_LOCAL_DATA_S *local);
