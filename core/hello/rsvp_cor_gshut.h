// Graceful shutdown of interfaces.
#pragma once
#include "include/rsvp_fwd.h"

// Of all interfaces when the index is RSVP_NO_IF.
uint32_t RSVP_CreateIfGshutJob(uint32_t ifIndex, uint32_t kind, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CfgGlobalGshut(uint32_t isEnabled, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CfgGshutOnInterface(RSVP_IFENTRY_S *ifEntry, uint32_t isEnabled, RSVP_LOCAL_DATA_S *local);

// The step of the graceful-shutdown job for one PSB.
uint32_t RSVP_ProcLspForIfGshut(RSVP_PSB_S *psb, RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
