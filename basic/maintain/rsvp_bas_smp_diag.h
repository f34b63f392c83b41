// Displays of what went wrong and of what is debugged.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_DISPLAY_S;

void RSVP_DisplayLastErr(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcQueryRsvpMsg(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayErrPkt(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayTeHealthInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayRsvpBlackBoxInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);

void RSVP_ProcDebugSwitchQueryReq(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcDebugTnnlCondQueryReq(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcDebugNbrCondQueryReq(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
