// Timers of PSBs and of their actions.
#pragma once
#include "include/rsvp_fwd.h"

inline constexpr uint32_t RSVP_SIGNAL_RESEND_MS = 2000;

// Repeats a Path or Resv ('msgType') shortly after it was first sent. A running timer is replaced.
uint32_t RSVP_StartSignalResendTimer(RSVP_PSB_S *psb, uint32_t msgType, uint32_t ms, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSignalResendTimer(void *param, RSVP_LOCAL_DATA_S *local);
// Sends the Resv once more when a new master has worked off its load. RSVP_ERR when the load is too small for that.
uint32_t RSVP_StartDelaySendSigMsgTimer(RSVP_PSB_S *psb, uint32_t msgType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDelaySendSigMsgTimer(void *param, RSVP_LOCAL_DATA_S *local);

// The parameter is the PSB.
uint32_t RSVP_ProcIngressReportTimer(void *param, RSVP_LOCAL_DATA_S *local);
void RSVP_SetOrluDiagnoseTimeoutFlag(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The parameter is the connection that waits.
uint32_t RSVP_ProcPreemptTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSmoothDelayTimer(void *param, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcTokenExceedTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcRROCalcTimer(void *param, RSVP_LOCAL_DATA_S *local);

// At the ingress of an LSP that has come up: confirms the reservation if the Resv asked for that.
void RSVP_ProcSendResvConfMsg(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Spare, for hot patches
uint32_t RSVP_ProcLmtOnceTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcLmtPeriodTimer(void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcLmtResvTimer(void *param, RSVP_LOCAL_DATA_S *local);
