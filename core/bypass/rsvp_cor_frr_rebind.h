// After a change that concerns all LSPs of a protected interface: slices that start new attempts for them. A slice
// goes on at 'resumeLeaf' of the job, and saves its interface in 'ifIndex'. All zeros is the beginning.
#pragma once
#include "include/rsvp_fwd.h"

// A bypass has come or become better. RSVP_FRR_STEP_DONE, which clears 'resumeLeaf', or RSVP_FRR_STEP_MORE.
uint32_t RSVP_FindBypassInProtIf(RSVP_JOB_CB_S *job, RSVP_PROT_IF_INFO_S *protIf, uint32_t *count,
                                 RSVP_LOCAL_DATA_S *local);
void RSVP_ProcBypassBindingUpgrade4ProtIf(RSVP_PSB_S *psb, uint32_t *count, RSVP_LOCAL_DATA_S *local);
// Starts that work on every interface that the bypass protects.
void RSVP_UpdateProtIfToBypassTree(const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);

// The bypass attributes of the interface have changed. RSVP_BKGD_COMPLETE or RSVP_BKGD_CONTINUE.
uint32_t RSVP_FindLspAndUpdateFrr(RSVP_JOB_CB_S *job, RSVP_PROT_IF_INFO_S *protIf, const RSVP_IFENTRY_S *ifEntry,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FindJobProcRetAndSavePtr(RSVP_JOB_CB_S *job, const RSVP_PROT_IF_INFO_S *protIf,
                                       const RSVP_FRR_INFO_S *next, RSVP_LOCAL_DATA_S *local);
// These three return RSVP_OK when the PSB is to be bound anew, RSVP_ERR when not.
uint32_t RSVP_IsLspNeedUpdateFrr(const RSVP_PSB_S *psb, const RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateLspFrrByFrrState(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_UpdateLspFrrByAttribute(const RSVP_PSB_S *psb, const RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StartUpdateLspFrr(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
