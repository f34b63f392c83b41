// Releases the flow control of one peer after the other, so that a lost release message never blocks a peer for good.
#pragma once
#include "include/rsvp_fwd.h"

struct MmgrInst;

uint32_t RSVP_StartFlowReleaseTimer(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcJobTrigFlowRelTimer(void *param, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcFlowReleaseTimer(RSVP_LOCAL_DATA_S *local); // one step of the cycle
uint32_t RSVP_APPMMGR_ProcessFlowctrlRelease(MmgrInst *inst, RSVP_LOCAL_DATA_S *local);
