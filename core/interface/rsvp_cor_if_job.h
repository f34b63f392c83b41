// Background work on the LSPs of one interface.
#pragma once
#include "include/rsvp_fwd.h"

// Kinds RSVP_JOB_GMPLS_IF_49 to 51.
uint32_t RSVP_CreateGmplsIfJob(RSVP_IFENTRY_S *ifEntry, uint32_t kind, RSVP_LOCAL_DATA_S *local);

// The jobs of one interface
uint32_t RSVP_BkdgDisableTeLink(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkdgIfDown(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkdgIfP2mpDisable(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Kinds RSVP_JOB_DISABLE_TE_LINK, RSVP_JOB_IF_DOWN and RSVP_JOB_IF_P2MP_DISABLE.
uint32_t RSVP_CreateIfStateJob(RSVP_IFENTRY_S *ifEntry, uint32_t kind, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateMtuChangeJob(RSVP_IFENTRY_S *ifEntry, uint32_t oldMtu, RSVP_LOCAL_DATA_S *local);
