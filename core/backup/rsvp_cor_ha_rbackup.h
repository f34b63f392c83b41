// Global settings on their way to the standby copy.
#pragma once
#include "include/rsvp_fwd.h"

// The last P2MP LSP is gone after P2MP was switched off.
void RSVP_HA_RealBkpUpdateP2mpTe(RSVP_LOCAL_DATA_S *local);
