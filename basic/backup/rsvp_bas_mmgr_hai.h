// The channel to the backup partner.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // how a record travels to the standby
    RSVP_HA_REAL_TIME = 1,
    RSVP_HA_BATCH = 2,
};
uint32_t RSVP_HA_SendUpdateGlobalRfrshToSlaveTommgr(uint32_t operation, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_HA_SendPathWlToSlave(const RSVP_PATH_WL_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendPathWlDelToSlave(const RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local);

// A background task of the master. The standby marks it until it hears of its end.
enum : uint32_t {
    RSVP_HA_TASK_RESET = 1,
    RSVP_HA_TASK_DSTE_MODEL = 3,
    RSVP_HA_TASK_DSTE_MAPPING = 4,
    RSVP_HA_TASK_IF_DOWN = 5,
    RSVP_HA_TASK_NBR_BFD_DOWN = 6,
    RSVP_HA_TASK_LSR_ID = 7,
    RSVP_HA_TASK_IF_P2MP_OFF = 8,
    RSVP_HA_TASK_GRACEFUL_SHUTDOWN = 9,
    RSVP_HA_TASK_MTU_INDEPENDENT = 10,
    RSVP_HA_TASK_BYPASS_ATTR = 11,
    RSVP_HA_TASK_DETOURS_OFF = 12,
    RSVP_HA_TASK_MICRO_CAR = 13,
};
struct RSVP_HA_BATCH_TASK_S {
    uint32_t kind; // RSVP_HA_TASK_
    uint32_t ifIndex;
    uint32_t localAddr;
    uint32_t nbrAddr;
};
struct RSVP_HA_BATCH_TASK_DATA_S { // of a reset
    uint32_t hasRequest;           // 0: all LSPs are reset
    uint8_t request[276];          // the operator's record as it came
};
// 'data' may be null.
uint32_t RSVP_HA_SendBatchTaskBeginMsgTommgr(const RSVP_HA_BATCH_TASK_S *task, const RSVP_HA_BATCH_TASK_DATA_S *data,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendBatchTaskEndMsgTommgr(const RSVP_HA_BATCH_TASK_S *task, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_HA_SendPathWlToSlave(const RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local);
