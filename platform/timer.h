// The timer service: once and periodic timers, delivered as timer messages.
#pragma once
#include "platform/types.h"

struct TimerLib;
struct TimerInstance;
using TimerCallback = uint32_t (*)(TimerId id, uint32_t type, void *param, RSVP_LOCAL_DATA_S *local);

uint32_t APPTMR_CreateLib(Handle memory, TimerCallback expired, TimerLib **out);
uint32_t APPTMR_DeleteLib(TimerLib *lib); // stops every timer; parameters stay the caller's
// The third value of 'param' is the number of expiries per timer message.
uint32_t APPTMR_CreateInstance(TimerLib *lib, const uint32_t param[3], TimerInstance **out);

// A running timer, or 0. 0 ms fires at the next turn, never inside the call; a period is at least 1 ms.
TimerId APPTMR_CreateOnceTimer(TimerInstance *inst, uint32_t ms, uint32_t type, void *param, uint32_t option);
TimerId APPTMR_CreatePeriodTimer(TimerInstance *inst, uint32_t ms, uint32_t type, void *param, uint32_t option);
uint32_t APPTMR_RefreshTimer(TimerInstance *inst, TimerId id, uint32_t ms); // for a periodic timer the new period
uint32_t APPTMR_DeleteTimer(TimerInstance *inst, TimerId id);
void *APPTMR_GetTimerParam(TimerInstance *inst, TimerId id);
uint32_t APPTMR_GetRemainTime(TimerInstance *inst, TimerId id); // milliseconds, rounded up; 0 when it does not run
uint32_t APPTMR_GetTypeByTimer(TimerInstance *inst, TimerId id, uint32_t *type);
// A hint that these timers are about to be used: their cache misses overlap. Any identifier will do.
void APPTMR_Prefetch(TimerInstance *inst, const TimerId *ids, size_t count);
uint32_t APPTMR_LibRcvMsg(TimerLib *lib, const uint8_t *msg, uint32_t zero, RSVP_LOCAL_DATA_S *local);
