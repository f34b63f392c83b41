// The channel to the backup partner.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_SendPathWlDelToSlave(const RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local);

// A background task of the master. The standby marks it until it hears of its end.
enum : uint32_t {
    RSVP_HA_TASK_LSR_ID = 7,
};
struct RSVP_HA_BATCH_TASK_S {
    uint32_t kind; // RSVP_HA_TASK_
    uint32_t ifIndex;
    uint32_t localAddr;
    uint32_t nbrAddr;
};
uint32_t RSVP_HA_SendBatchTaskEndMsgTommgr(const RSVP_HA_BATCH_TASK_S *task, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_HA_SendPathWlToSlave(const RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local);
