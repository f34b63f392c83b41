// Facility backup of P2MP out-branches: the blocks of a branch are bound, upgraded and switched together.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // what happened to the block
    RSVP_OUTBRANCH_PSB_ADDED = 1,
    RSVP_OUTBRANCH_PSB_REMOVED = 2,
};
void RSVP_UpdateOutBranchFrrInfo(RSVP_PSB_S *psb, uint32_t event, RSVP_LOCAL_DATA_S *local);

// The unbound PSBs on the branch of this one, which has just been bound, follow it.
void RSVP_StartOutbranchOtherPsbbind(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The PSB takes over the binding of its branch, without a selection of its own. Its tempBind goes with a success.
uint32_t RSVP_ProcFrrBindWhenOutBranchBinded(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The step under it. A failure starts the recall timer, unless 'isLastTry'.
uint32_t RSVP_ProcFrrBind4SubLsp(RSVP_PSB_S *psb, const RSVP_PSB_S *bound, bool isLastTry, RSVP_LOCAL_DATA_S *local);
// A branch has one way: what still waits to follow its last binding does so when the traffic is switched.
void RSVP_FollowBranchBeforeSwitch(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_AddPsbToByProtIf(RSVP_PSB_S *psb, RSVP_BYPASS_PROT_IF_INFO_S *node, RSVP_LOCAL_DATA_S *local);

// Runs the upgrade that had to wait for the last one, if there is one and its turn has come.
void RSVP_StartOutbranchUpgrade(RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local);
// Every bound P2MP PSB of the branch loses its tempBind.
void RSVP_StopAllSubLspFrrUpgrade(RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local);
// Unbinds the P2MP PSBs that do not run over the bypass. No PSB is deleted.
void RSVP_StartOutbranchUnbind(RSVP_OUT_BRANCH_S *outBranch, RSVP_LOCAL_DATA_S *local);
// The route of the bypass has changed: the PSBs that run over it follow, and that of 'frr' is otherwise unbound.
void RSVP_StartOutbranchBindedUpdate(RSVP_OUT_BRANCH_S *outBranch, RSVP_FRR_INFO_S *frr, RSVP_LOCAL_DATA_S *local);

// The recall timer of the PSB has expired. RSVP_ERR: it has no branch to follow, and must be bound on its own.
uint32_t RSVP_RetryPsbUpdateFrrBindByRecallBindTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
inline constexpr uint32_t RSVP_SUB_LSP_NOT_BOUND = 2;
// Its step for a PSB that is bound already; RSVP_SUB_LSP_NOT_BOUND for any other.
uint32_t RSVP_CheckSubLspIfNeedUpdate4FrrBind(RSVP_PSB_S *psb, uint8_t frrState, RSVP_LOCAL_DATA_S *local);
