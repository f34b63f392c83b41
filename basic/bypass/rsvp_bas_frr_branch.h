// Questions about the PSBs that share one out-branch, which facility backup protects as a whole (RFC 4875 15).
// "Other" PSBs are those with fast-reroute data. A result is written only when there is one: clear it first.
#pragma once
#include "include/rsvp_fwd.h"

// The PSB's share in 'ucFrrState': in use and bound, bound, or else being bound (0 on the standby).
uint8_t RSVP_PsbFrrState(const RSVP_PSB_S *psb, const RSVP_LOCAL_DATA_S *local);

void RSVP_GetOtherPsbInSameOutBranch(const RSVP_PSB_S *psb, RSVP_PSB_S **other, RSVP_LOCAL_DATA_S *local);
// Among those that are bound, or that run over their bypass: 'same' has the binding identifier of the out-branch.
void RSVP_GetBindedPsb(const RSVP_PSB_S *psb, RSVP_PSB_S **same, RSVP_PSB_S **other, RSVP_LOCAL_DATA_S *local);
void RSVP_GetOtherInUsePsb(const RSVP_PSB_S *psb, RSVP_PSB_S **same, RSVP_PSB_S **other, RSVP_LOCAL_DATA_S *local);
// One with the binding identifier of this PSB.
void RSVP_GetOtherNeedFrrUpgradePsb(const RSVP_PSB_S *psb, RSVP_PSB_S **other, RSVP_LOCAL_DATA_S *local);
// 'same' is in the state of the out-branch, 'lower' one step below it.
void RSVP_GetPsbToAdjustFrrState(const RSVP_PSB_S *psb, RSVP_PSB_S **same, RSVP_PSB_S **lower,
                                 RSVP_LOCAL_DATA_S *local);
// The first bound PSB of the branch that runs over its bypass, or null.
void RSVP_GetInusePsb(const RSVP_OUT_BRANCH_S *outBranch, RSVP_PSB_S **out, RSVP_LOCAL_DATA_S *local);

// These return 1 for yes, also for an empty branch. A branch in use has never finished "last time".
uint32_t RSVP_IsEveryPsbOnOutBranchFrrInuse(const RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsBindOrUpgradeFinish(const RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsLastTimeBindOrUpgradeFinish(const RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local);

// The PSB that a P2MP message over a bypass means: that of this leaf with the sender's sub-group identifier, or null.
RSVP_PSB_S *RSVP_GetFrrInUsePsb(const RSVP_SENDER_TEMPLATE_KEY_S *sender, const RSVP_LSP_NODE_S *lsp, uint32_t leafDest,
                                RSVP_LOCAL_DATA_S *local);
