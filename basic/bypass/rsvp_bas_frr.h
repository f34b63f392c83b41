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

// Replaces what '*frrRef' holds with a fresh record.
uint32_t RSVP_CreateAndInitFrrInfo(RSVP_FRR_INFO_S **frrRef, RSVP_LOCAL_DATA_S *local);
// Appends to the PSB's ring of events; nothing for a null PSB or one without fast-reroute data.
void RSVP_AddFrrTraceInfo(RSVP_PSB_S *psb, uint8_t event, uint32_t value, RSVP_LOCAL_DATA_S *local);
// Forgets the binding and tells the neighbours that protection is gone; upstream not with 'isResvKept'.
void RSVP_ErasePlrInfo(RSVP_PSB_S *psb, bool isResvKept, RSVP_LOCAL_DATA_S *local);
// The tunnel manager is told to unbind, the identifier returns to its pool and becomes 0. Nothing for 0.
void RSVP_ReleaseFrrBindingId(uint32_t *bindingId, RSVP_LOCAL_DATA_S *local);
// The slot of the binding under way that asked with this identifier, or null.
RSVP_BYPASS_INFO_S *RSVP_GetBypassInfoByBindingId(RSVP_PSB_S *psb, uint32_t bindingId, RSVP_LOCAL_DATA_S *local);
void RSVP_ClearBypassInfo(RSVP_BYPASS_INFO_S *slot, RSVP_LOCAL_DATA_S *local); // releases its identifier too
// As 'desiredType' of RSVP_FRR_INFO_S.
void RSVP_GetDesiredProtType(uint32_t *type, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The PSB that a P2MP message over a bypass means: that of this leaf with the sender's sub-group identifier, or null.
RSVP_PSB_S *RSVP_GetFrrInUsePsb(const RSVP_SENDER_TEMPLATE_KEY_S *sender, const RSVP_LSP_NODE_S *lsp, uint32_t leafDest,
                                RSVP_LOCAL_DATA_S *local);
// 1 when every PSB of the branch runs over its bypass; also for an empty branch.
uint32_t RSVP_IsEveryPsbOnOutBranchFrrInuse(const RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local);
// The first bound PSB of the branch that runs over its bypass, or null.
void RSVP_GetInusePsb(const RSVP_OUT_BRANCH_S *outBranch, RSVP_PSB_S **out, RSVP_LOCAL_DATA_S *local);
