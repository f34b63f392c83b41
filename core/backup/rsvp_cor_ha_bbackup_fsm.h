// The master's side of the standby copy: from the announcement of a slave to its protection.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // what can happen to the standby copy
    RSVP_NSR_EV_NEW_BACKUP = 1,
    RSVP_NSR_EV_BEGIN_ACK = 2,
    RSVP_NSR_EV_BATCH_DONE = 3,
    RSVP_NSR_EV_END_ACK = 4,
    RSVP_NSR_EV_VERIFY = 5,
    RSVP_NSR_EV_VERIFY_ACK = 6,
    RSVP_NSR_EV_BACKUP_GONE = 7,
};
uint32_t RSVP_HA_RunNsrFsm(uint32_t event, RSVP_LOCAL_DATA_S *local);
// 1 once the slave has begun to receive its copy.
uint32_t RSVP_HA_IsSlaveAvailable(RSVP_LOCAL_DATA_S *local);

// Stamp the begin and the end of a verification with the tunnel manager; nothing during a smoothing.
void RSVP_SetTemVeriBeginTime(RSVP_LOCAL_DATA_S *local);
void RSVP_SetTemVeriEndTime(RSVP_LOCAL_DATA_S *local);
