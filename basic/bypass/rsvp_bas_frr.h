// Records of fast reroute by facility backup.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_DestroyProtIfTree(RSVP_LOCAL_DATA_S *local);

// 1 when a hop of the recorded route uses its local protection. 'rro' may be null.
uint32_t RSVP_IsFrrInuseInRROHop(const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);
// The block leaves the bypass that it is bound to, or releases what a binding under way holds.
void RSVP_RemovePsbFromBypProtIf(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteTempBindInfo(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Other blocks on the out-branch of this one, with fast-reroute data: any, the bound ones, those that run over their
// bypass. 'same' has the binding identifier of the out-branch. Each is written only when there is one.
void RSVP_GetOtherPsbInSameOutBranch(const RSVP_PSB_S *psb, RSVP_PSB_S **other, RSVP_LOCAL_DATA_S *local);
void RSVP_GetBindedPsb(const RSVP_PSB_S *psb, RSVP_PSB_S **same, RSVP_PSB_S **other, RSVP_LOCAL_DATA_S *local);
void RSVP_GetOtherInUsePsb(const RSVP_PSB_S *psb, RSVP_PSB_S **same, RSVP_PSB_S **other, RSVP_LOCAL_DATA_S *local);
