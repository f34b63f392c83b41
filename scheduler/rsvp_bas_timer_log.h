// Summaries for the diagnostic log: state of the channels every 30 minutes, the whole instance every hour, and each
// verification with the tunnel manager.
#pragma once
#include "include/rsvp_fwd.h"

struct MmgrInst;

uint32_t RSVP_StartLogStatisticTimer(RSVP_LOCAL_DATA_S *local); // refused while it runs
uint32_t RSVP_ProcLogStatisticTimer(void *param, RSVP_LOCAL_DATA_S *local);
bool RSVP_IsGlobalLogDue(const RSVP_LOCAL_DATA_S *local); // after every second tick, on the master
// What was refused or held back on the channel since the last line about it. Nothing without a channel.
void RSVP_WriteMmgrInfoLog(MmgrInst *inst, uint32_t peerPid, const char *peerName, RSVP_LOCAL_DATA_S *local);

// Writes what the verification at hand has found, and goes on to the next place of the ring.
void RSVP_RecordTemCommVfyLog(RSVP_LOCAL_DATA_S *local);
// Starts nothing.
uint32_t RSVP_StartDelayVerifyTimer(uint32_t delayMs, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcVerifyDelayTimer(void *param, RSVP_LOCAL_DATA_S *local);
