// LSPs on their way to the standby copy.
#pragma once
#include "include/rsvp_fwd.h"

// After every change of a PSB that the standby must see.
void RSVP_HA_RealBkpUpdateLsp(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The same for a change that concerns only an LSP that the standby knows. Others are told whole when they are up.
void RSVP_HA_RealBkpUpdateKnownLsp(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The LSP is no longer up, or its PSB is about to be deleted. Nothing when the standby was never told of it.
void RSVP_HA_RealBkpDelLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// What a loss has left of an LSP. The standby forgets it when nothing is connected any more: a new master would take
// the labels that are given up now.
void RSVP_HA_RealBkpRestOfLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
