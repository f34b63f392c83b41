// Clean-up after a smoothing: when a neighbour has had time enough to refresh everything, its LSPs that were not
// renewed are deleted.
#pragma once
#include "include/rsvp_fwd.h"

// For every neighbour on the interfaces of the instance. A timer that runs is kept. RSVP_NO_MEMORY leaves the rest
// without one.
uint32_t RSVP_HA_StartRsvpDiCleanUpTimer(uint32_t pid, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CancelRsvpDiCleanUpTimer(uint32_t pid, RSVP_LOCAL_DATA_S *local); // and the jobs that follow them
uint32_t RSVP_HA_ProcRsvpDiCleanUpTimer(void *param, RSVP_LOCAL_DATA_S *local);

// How long its LSPs, or state with this refresh period, may take; milliseconds.
uint32_t RSVP_HA_GetTimeOutIntvByNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_GetTimeOutIntvByPsb(uint32_t refreshMs, RSVP_LOCAL_DATA_S *local);
// Shortens a running timer to what the refresh period asks for; never lengthens it.
void RSVP_RefreshDiCheanUpTimer(uint32_t refreshMs, TimerId timer, RSVP_LOCAL_DATA_S *local);
// The same for the previous hop of the PSB or, when 'psb' is null, for the sender of 'msg'.
void RSVP_RefreshUpNbrDiCheanUpTimer(const RSVP_PSB_S *psb, const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
void RSVP_RefreshDownNbrDiCheanUpTimer(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // for its next hop

// The job: LSPs that come from the neighbour, then those that go to it. Of an LSP with one-to-one backup only the hop
// goes that is stale.
uint32_t RSVP_HA_CreateRsvpDiCleanUpJob(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
const RSVP_PSB_NBR_NODE_S *RSVP_HA_SetRsvpDiCleanUpJobType(const RSVP_NBR_S *nbr, RSVP_JOB_CB_S *job,
                                                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_BkgdRsvpDiCleanUp(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// 'count' gets the number of LSPs deleted.
using RSVP_CLEAN_UP_SIDE = uint32_t(RSVP_JOB_CB_S *job, RSVP_NBR_S *nbr, RSVP_DI_RSVP_CB_S *instance,
                                    RSVP_DI_PARTNER_STAT_S *statistics, uint32_t *count, RSVP_LOCAL_DATA_S *local);
RSVP_CLEAN_UP_SIDE RSVP_HA_BkgdRsvpDiCleanUpPsb;
RSVP_CLEAN_UP_SIDE RSVP_HA_BkgdRsvpDiCleanUpRsb;

// The last LSP deleted, for the event log at the end. 'kind' is 1 for path state, otherwise reservation state.
void RSVP_RecordLatestAgingPsbRsbInfo(uint32_t kind, uint32_t count, const RSVP_S2L_LEAF_KEY_S *key,
                                      RSVP_DI_PARTNER_STAT_S *statistics, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_RsvpDiFillAgingLogPsbRsbInfo(char *text, uint32_t size, uint32_t kind, RSVP_DI_PARTNER_STAT_S *statistics,
                                          RSVP_LOCAL_DATA_S *local); // and frees the record
