// Graceful shutdown of the router or of single interfaces.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_PSB_BUDGET_S;

// Switching off ends the pass that is under way; delete timers that run go on.
uint32_t RSVP_CfgGlobalGshut(uint32_t isEnabled, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EnableGshut(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DisableGshut(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgGshutOnInterface(RSVP_IFENTRY_S *ifEntry, uint32_t isEnabled, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EnableGshutOnInterface(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DisableGshutOnInterface(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);

// One pass over the LSPs that leave by the interface; by any interface when the index is RSVP_NO_IF.
uint32_t RSVP_CreateIfGshutJob(uint32_t ifIndex, uint32_t kind, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcGracefulShutJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// What the pass does with one PSB; RSVP_PSB_SKIPPED when it did nothing.
using RSVP_GSHUT_STEP = uint32_t(RSVP_PSB_S *psb, RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
RSVP_GSHUT_STEP RSVP_ProcLspForIfGshut;
uint32_t RSVP_ProcessGracefulShutByIf(RSVP_JOB_CB_S *job, RSVP_GSHUT_STEP *step, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessGracefulShutByNbr(RSVP_NBR_S *nbr, RSVP_PSB_BUDGET_S &budget, RSVP_GSHUT_STEP *step,
                                       RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// A timer that runs already keeps its time.
uint32_t RSVP_StartGshutDelTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcGshutDelTimer(void *param, RSVP_LOCAL_DATA_S *local);
