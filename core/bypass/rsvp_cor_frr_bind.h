// An attempt to bind an LSP to a bypass tunnel: its start, its end, and its retries. Between them lie the selection
// (rsvp_cor_frr_algorithm_*), the decision (rsvp_cor_frr_decide) and the tunnel manager's answer (rsvp_cor_frr_ack).
#pragma once
#include "include/rsvp_fwd.h"

inline constexpr uint32_t RSVP_RECALL_BASE_MS = 10000; // for RSVP_StartRecallBindingTimer

// Starts the protection that a PSB asks for, when it has come up.
uint32_t RSVP_CoreProcUpPsbFrr(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcFrrBindWhenSENotEgress(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// One attempt. RSVP_OK also when none is needed or it has to wait. Deletes no PSB.
uint32_t RSVP_StartFrrBinding(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBypassBindingforBindNeeded(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcResultOfBypassBindingToCspf(RSVP_PSB_S *psb, uint32_t result, RSVP_OUT_BRANCH_S *outBranch,
                                              RSVP_LOCAL_DATA_S *local);

// For the answer to its bypass check or, without path computation, to its bind request.
bool RSVP_IsAttemptWaiting(const RSVP_PSB_S *psb);
// Frees 'tempBind' unless its timer runs or a request is open. An attempt that has begun meanwhile is left alone.
void RSVP_ProcBindComplete(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The same, and the out-branch is free for the next attempt.
void RSVP_EndBindAttempt(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Starts the recall timer; a failure is logged and counted.
void RSVP_RetryBindingLater(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRecallBindingTimer(void *param, RSVP_LOCAL_DATA_S *local);
