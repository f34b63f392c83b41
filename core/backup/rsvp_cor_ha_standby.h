// The standby's side of a batch and of the master's background tasks.
#pragma once
#include "include/rsvp_fwd.h"

// Begin: what comes from now on carries a new version. End: what still has an older one is aged.
uint32_t RSVP_HA_ProcBatchBackupBegin(const uint8_t *msg, uint32_t senderCid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcBatchBackupEnd(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcVerifyRequest(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// What the master has begun and not ended, a switchover finishes: RSVP_HA_RecoverBatchTask.
uint32_t RSVP_HA_ProcBatchTaskBegin(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcBatchTaskEnd(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// The master has deleted everything at the interface.
uint32_t RSVP_CleanUpIf(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);

// The state of the copy (HaCommState) was 'oldState': writes the change to the log.
void RSVP_HA_LogCommState(uint32_t oldState, const char *reason, RSVP_LOCAL_DATA_S *local);
