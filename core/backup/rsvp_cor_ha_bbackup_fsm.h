// The master's side of the standby copy: from the announcement of a slave to its protection.
#pragma once
#include <array>

#include "include/rsvp_fsm.h"
#include "include/rsvp_fwd.h"

struct RSVP_VERIFY_TIME_S;

enum : uint32_t { // what can happen to the standby copy
    RSVP_NSR_EV_NEW_BACKUP = 1,
    RSVP_NSR_EV_BEGIN_ACK = 2,
    RSVP_NSR_EV_BATCH_DONE = 3,
    RSVP_NSR_EV_END_ACK = 4,
    RSVP_NSR_EV_VERIFY = 5,
    RSVP_NSR_EV_VERIFY_ACK = 6,
    RSVP_NSR_EV_BACKUP_GONE = 7,
};
using RSVP_NSR_FSM = std::array<std::array<RSVP_FSM_CELL_S, 8>, 7>; // states and events count from 1
extern const RSVP_NSR_FSM g_astRsvpHaNsrFsmTable;

uint32_t RSVP_HA_RunNsrFsm(uint32_t event, RSVP_LOCAL_DATA_S *local);
// 1 once the slave has begun to receive its copy.
uint32_t RSVP_HA_IsSlaveAvailable(RSVP_LOCAL_DATA_S *local);
// 1 from the begin of a batch to the standby's answer to its end.
uint32_t RSVP_HA_IsBatchBackupRunning(RSVP_LOCAL_DATA_S *local);

// What its steps do. RSVP_ERR when a message found no memory: the protection then begins anew, two minutes later.
uint32_t RSVP_HA_HandleNewBackup(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendBatchBackupEndMsg(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendBackupReadyToSsp(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_HandleBackupGone(RSVP_LOCAL_DATA_S *local);

// Answers of the standby. The receive dispatch has found their requests, but for that of a verification.
uint32_t RSVP_HA_ProcBatchBackupBeginAck(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcBatchBackupEndAck(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcVerifyRequestAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// The batch got lost: it begins anew, as a verification if the standby had its copy already. 'reason' goes to the log.
uint32_t RSVP_HA_RestartBatchBackup(const char *reason, RSVP_LOCAL_DATA_S *local);

// A change of the copy's state on either side. 'isSlave': the writer is the standby.
void RSVP_HA_LogBackupState(const char *oldState, const char *newState, bool isSlave, const char *reason,
                            RSVP_LOCAL_DATA_S *local);

// Stamp the begin and the end of a verification, of the standby and of the tunnel manager; nothing at any other batch.
void RSVP_SetHaVeriBeginTime(RSVP_LOCAL_DATA_S *local);
void RSVP_SetHaVeriEndTime(RSVP_LOCAL_DATA_S *local);
void RSVP_SetTemVeriBeginTime(RSVP_LOCAL_DATA_S *local);
void RSVP_SetTemVeriEndTime(RSVP_LOCAL_DATA_S *local);
// The four stamps for a display: begin and end of the last finished verification, then of the current one.
void RSVP_FillVeriTimeInfo(uint8_t (*out)[7], const RSVP_VERIFY_TIME_S *times, RSVP_LOCAL_DATA_S *local);
