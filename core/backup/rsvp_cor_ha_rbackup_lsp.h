// LSPs on their way to the standby copy.
#pragma once
#include "include/rsvp_fwd.h"

// After every change of a PSB that the standby must see.
void RSVP_HA_RealBkpUpdateLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Just before the PSB is deleted.
void RSVP_HA_RealBkpDelLsp(const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local);
