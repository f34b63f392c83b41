// Peer components: the library of reliable channels, process identifiers, the list of RSVP instances.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_CreatMmgrLib(RSVP_LOCAL_DATA_S *local);
// The block of an RSVP instance; RSVP_EXISTS with the present one when it is there already.
uint32_t RSVP_HA_AddDiRsvpCmCb(uint32_t pid, uint32_t cid, RSVP_DI_RSVP_CB_S **out, RSVP_LOCAL_DATA_S *local);
// Frees the block, its channel and its statistics.
void RSVP_HA_DelDiRsvpCmCb(uint32_t pid, RSVP_LOCAL_DATA_S *local);
RSVP_DI_RSVP_CB_S *RSVP_HA_GetRsvpDiCb(uint32_t pid, RSVP_LOCAL_DATA_S *local);
