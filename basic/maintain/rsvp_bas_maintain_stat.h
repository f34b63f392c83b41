// The two lines of statistics that go to the diagnostic log every 30 minutes.
#pragma once
#include "include/rsvp_fwd.h"

// LSPs, messages and retransmissions.
void RSVP_WriteGlobalPktStatInfoLog(RSVP_LOCAL_DATA_S *local);
// The sizes of the main stores, and what has aged out of them.
void RSVP_WriteStatisticInfoLog(RSVP_LOCAL_DATA_S *local);

// Parts of the first line
struct RSVP_STAT_LINE_S {
    char text[3000];
    size_t length;
};
void RSVP_FillPktCntStatInfo(RSVP_STAT_LINE_S *line, RSVP_LOCAL_DATA_S *local);
void RSVP_FillPktTransCntStatInfo(RSVP_STAT_LINE_S *line, RSVP_LOCAL_DATA_S *local);
void RSVP_WriteStatInfoLog(const RSVP_STAT_LINE_S *line, RSVP_LOCAL_DATA_S *local);

// Adds the session's LSPs that are up.
struct RSVP_P2P_COUNTS_S;
void RSVP_CountSessionForStatistics(const RSVP_SESSIONENTRY_S *session, RSVP_P2P_COUNTS_S *count,
                                    RSVP_LOCAL_DATA_S *local);
