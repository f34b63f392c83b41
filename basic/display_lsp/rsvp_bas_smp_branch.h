// Displays of branches and sub-groups.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_DISPLAY_S;

void RSVP_DisplayP2pTnlRsvpBranch(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayP2mpTnlRsvpBranch(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayP2mpTnlRsvpSubGroup(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayP2mpTnlRsvpLsp(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);

// The session of the tunnel with the lowest destination from that of the key on, or null.
const RSVP_SESSIONENTRY_S *RSVP_FirstSessionOf(const RSVP_SESSION_KEY_S &key, RSVP_LOCAL_DATA_S *local);
