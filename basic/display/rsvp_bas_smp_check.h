// Displays of inner counters as they stand: what the instance holds, its background jobs, the flow of its messages.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_DISPLAY_S;
struct RSVP_SHW_TE_CHK_S;

void RSVP_ProcQueryStatisticInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcQueryTeStateChk(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);  // jobs
void RSVP_ProcQueryTeHealthChk(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local); // flow

// The items from 'first' on, as many as one record takes.
RSVP_SHW_TE_CHK_S RSVP_FillTeStateChkInfo(uint32_t first, const RSVP_LOCAL_DATA_S *local);
RSVP_SHW_TE_CHK_S RSVP_FillTeHealthChkInfo(uint32_t first, const RSVP_LOCAL_DATA_S *local);
