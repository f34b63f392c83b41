// Message identifiers and summary refresh.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_CalcEpoch(RSVP_LOCAL_DATA_S *local);

// Also starts the timer that refreshes all state.
uint32_t RSVP_EnableSrefresh(RSVP_LOCAL_DATA_S *local);

// Sends the refreshes that are due, in the background.
uint32_t RSVP_StartRefreshJob(RSVP_LOCAL_DATA_S *local);

// Received packets
uint32_t RSVP_NmProcReliability(RSVP_PKT_INFO_S *pkt, RSVP_MSG_PART_S *part, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcRefreshReductionCapableFlag(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcSrefreshMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CfgGlobalSrefresh(uint32_t isEnabled, RSVP_LOCAL_DATA_S *local);
