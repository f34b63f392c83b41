// What the label controller's answer to a reservation or a connection does to the PSBs of the branch.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_CoreReserveSuccess(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreReserveFailed(RSVP_TC_ACTION_S *action, uint32_t lscResult, RSVP_LOCAL_DATA_S *local);
// The PSB is reserved and its Path goes downstream. A PSB that cannot go on may be deleted.
uint32_t RSVP_CoreProcPsbResvSuceess(RSVP_PSB_S **psbRef, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CoreConnectSuccess(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreConnectBandwidthSuccess(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreConnectLabelSuccess(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
void RSVP_CoreConnectLabelSuccessSetPsb(RSVP_IN_BRANCH_S *inBranch, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreConnectFailed(RSVP_TC_ACTION_S *action, uint32_t lscResult, RSVP_LOCAL_DATA_S *local);
void RSVP_CoreConnectBandwidthFailed(RSVP_TC_ACTION_S *action, uint32_t lscResult, RSVP_LOCAL_DATA_S *local);
void RSVP_CoreConnectLabelFailed(RSVP_TC_ACTION_S *action, uint32_t lscResult, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreConnectDelete(RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);

// The PSB is connected: its LSP is counted as up and its Resv goes upstream. After a failure the caller deletes the
// LSP.
uint32_t RSVP_CoreProcPsbUp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// How many LSPs may be up; 0 for no limit.
uint64_t RSVP_LspLimit(const RSVP_LOCAL_DATA_S *local);

// Delete the LSP of every PSB on the branch, and the branch unless somebody holds it. Do not use the pointer
// afterwards.
void RSVP_DeleteOutBranchLsp(RSVP_OUT_BRANCH_S **outBranchRef, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteInBranchLsp(RSVP_IN_BRANCH_S **inBranchRef, RSVP_LOCAL_DATA_S *local);
