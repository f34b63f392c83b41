// Displays and resets of statistics: LSPs by role and protection, messages and retransmissions by type.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_DISPLAY_S;
struct RSVP_SHW_LSP_STAT_S;
struct RSVP_SHW_P2MP_STATISTICS_S;
struct RSVP_SHW_RETRANS_S;
struct RSVP_TRAFFIC_COUNT_S;
struct RSVP_SHW_STATISTICS_S;

void RSVP_DisplayStatistics(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local); // of the instance, or of one interface
void RSVP_DisplayIfStatistics(RSVP_DISPLAY_S &display, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayP2mpStatistics(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayLspStat(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local); // LSPs alone

// Parts of the records. The LSPs are counted by the displays, which walk over them in batches.
void RSVP_FillGlobalStatisticsInfo(RSVP_SHW_STATISTICS_S &record, const RSVP_LOCAL_DATA_S *local);
void RSVP_FillPktStatistics(RSVP_SHW_STATISTICS_S &record, const RSVP_LOCAL_DATA_S *local);
void RSVP_FillIfStatisticsInfo(RSVP_SHW_STATISTICS_S &record, const RSVP_IFENTRY_S &ifEntry, RSVP_LOCAL_DATA_S *local);
void RSVP_FillIfPktStatistics(RSVP_SHW_STATISTICS_S &record, const RSVP_IFENTRY_STAT_INFO_S &stat);
void RSVP_FillP2mpGlobalStatistics(RSVP_SHW_P2MP_STATISTICS_S &record, const RSVP_LOCAL_DATA_S *local);
RSVP_SHW_RETRANS_S RSVP_FillReliablePktStat(const RSVP_TRAFFIC_COUNT_S &count);
RSVP_SHW_RETRANS_S RSVP_FillIfReliablePktStat(const RSVP_IFENTRY_STAT_INFO_S &stat);
void RSVP_GetPsbStatistics(RSVP_SHW_LSP_STAT_S &total, const RSVP_PSB_S &psb); // counts it when it is up
void RSVP_SetLspStatisticsNum(RSVP_SHW_STATISTICS_S &record, const RSVP_PSB_S &psb, RSVP_LOCAL_DATA_S *local);

// Counters back to 0; what says how much there is now stays as it is.
void RSVP_ReinitStatNumber(RSVP_LOCAL_DATA_S *local); // of the instance
void RSVP_ResetP2mpStatistics(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ResetRsvpStatistics(const void *atom, RSVP_LOCAL_DATA_S *local); // actions
uint32_t RSVP_ResetMplsStatistics(const void *atom, RSVP_LOCAL_DATA_S *local);

// Raises one of the counters; every role but ingress and transit counts as egress.
void RSVP_IncCounterByLsrRole(uint32_t *ingress, uint32_t *transit, uint32_t *egress, uint32_t role,
                              RSVP_LOCAL_DATA_S *local);
