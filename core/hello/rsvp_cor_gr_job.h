// The jobs that remove what a neighbour has not recovered, or everything of one that is lost.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_PSB_BUDGET_S;

// The block of a job that works on one neighbour, with its key filled; and the end of that job, if it exists.
RSVP_JOB_CB_S RSVP_JobOfNbr(uint32_t kind, const RSVP_NBR_S *nbr);
void RSVP_CancelJobOfNbr(uint32_t kind, const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);

// Aging. The job of a node-identifier neighbour touches only LSPs that are being repaired. Both creations give
// RSVP_BKGD_COMPLETE when the neighbour has no PSB.
uint32_t RSVP_CreateGrAgingJob(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateNodeIdGrAgingJob(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CancelGrAgingJob(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CancelNodeIdGrAgingJob(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdGrAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdNodeIdGrAging(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// The two phases of each: the PSBs that come from the neighbour, then those that go to it. The caller holds it.
using RSVP_GR_AGING_PHASE = uint32_t(RSVP_JOB_CB_S *job, RSVP_NBR_S *nbr, RSVP_PSB_BUDGET_S &budget,
                                     RSVP_LOCAL_DATA_S *local);
RSVP_GR_AGING_PHASE RSVP_BkgdGrAgingPsb;
RSVP_GR_AGING_PHASE RSVP_BkgdGrAgingRsb;
RSVP_GR_AGING_PHASE RSVP_BkgdNodeIdGrAgingPsb;
RSVP_GR_AGING_PHASE RSVP_BkgdNodeIdGrAgingRsb;

// For a minute after an aging has begun no other one does.
uint32_t RSVP_StartAntiShakeTimer(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcAntiShakeTimer(void *param, RSVP_LOCAL_DATA_S *local);

// Treats every LSP of the neighbour as if its interface had failed.
uint32_t RSVP_CreateHelloDeleteLspJob(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdHelloLostDelete(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Tells the helper of every interface neighbour that graceful restart is switched off.
uint32_t RSVP_CreateGrDisableJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdRsvpGrDisable(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
