// Timers that guard the relations with peers: the label switching controller has ten minutes to come back, state is
// compared with the peers periodically, and a batch for the slave waits until smoothing is over.
#pragma once
#include "include/rsvp_fwd.h"

// Ten minutes from the first loss on: nothing while the timer runs. 'compType' is that of the controller.
uint32_t RSVP_HA_StartCompReconnectTimer(TimerId *timer, uint32_t compType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcCompReconnectTimer(void *param, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcPeriodVerifyCfg(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local);
// The first period is random, so that routers that start together do not verify together.
uint32_t RSVP_SetVerifyTimeOverValue(uint32_t seconds, TimerId *timer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcVerifyTimerCallBack(void *param, RSVP_LOCAL_DATA_S *local);
void RSVP_StartVerification(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_HA_StartBatchBackupTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSendBBStartTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendBatchBackupBegin(RSVP_LOCAL_DATA_S *local);
