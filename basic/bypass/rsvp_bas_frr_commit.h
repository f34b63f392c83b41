// A binding that the tunnel manager has granted moves in three steps: into its slot, from there into the update record,
// and from that into the PSB. Until the last step succeeds the old binding stands untouched.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_FillSpecifyBypass(RSVP_BYPASS_INFO_S *slot, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The update record takes the slot's binding identifier, also when it fails.
uint32_t RSVP_FillFrrInfomation(RSVP_PSB_S *psb, RSVP_BYPASS_INFO_S *slot, RSVP_LOCAL_DATA_S *local);
// '*xcRequest' is what the label controller has to be asked: RSVP_LSC_FRR_BIND or RSVP_LSC_FRR_UPDATE.
uint32_t RSVP_UpdateFrrInfo(RSVP_PSB_S *psb, uint8_t *xcRequest, RSVP_LOCAL_DATA_S *local);

// Copies a binding, without its route and the kind of its MP.
void RSVP_SetPsbBasicFrrInfo(RSVP_FRR_INFO_S *frr, const RSVP_FRR_INFO_S *from, RSVP_LOCAL_DATA_S *local);
