// Displays of BFD.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_DISPLAY_S;
struct RSVP_SHW_BFD_SESSION_S;

void RSVP_DisplayRsvpBfdMonitor(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayRsvpBfdSessionStatistic(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayRsvpBfdSession(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
RSVP_SHW_BFD_SESSION_S RSVP_FillRsvpBfdSessionRecord(const RSVP_NBR_S &nbr, RSVP_LOCAL_DATA_S *local);
