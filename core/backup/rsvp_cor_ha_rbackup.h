// Global settings and bypass tunnels on their way to the standby copy.
#pragma once
#include "include/rsvp_fwd.h"

// The last P2MP LSP is gone after P2MP was switched off.
void RSVP_HA_RealBkpUpdateP2mpTe(RSVP_LOCAL_DATA_S *local);

// A bypass tunnel was made or changed, or is about to be deleted.
void RSVP_HA_RealBkpUpdateBypassTunnl(const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_RealBkpDelBypassTunnl(const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
