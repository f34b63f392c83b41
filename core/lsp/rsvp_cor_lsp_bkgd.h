// Background work on many LSPs at once.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcNbrBfdDown(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_HA_CreateTearAllLspJob(RSVP_LOCAL_DATA_S *local);
// LSPs that the request names; null: all.
uint32_t RSVP_CreateResetRsvpJob(const uint8_t *request, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateNbrBfdDownJob(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
// Every block is evaluated anew. RSVP_BKGD_COMPLETE when there is no session.
uint32_t RSVP_CreateResetReEvalFlagJob(RSVP_LOCAL_DATA_S *local);

// Hands Path and Resv of every LSP to the neighbour side anew, since the refresh interval has changed.
// RSVP_StartSoftStateRefreshBkgdJob starts the job.
uint32_t RSVP_BkgdProcSoftStateRefresh(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

RSVP_JOB_CB_S *RSVP_FindResetRsvpJob(RSVP_LOCAL_DATA_S *local); // null when none runs
