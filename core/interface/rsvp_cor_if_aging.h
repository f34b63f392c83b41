// After a verification against the interface manager: what it did not confirm is marked, and what was marked already is
// removed. So a record survives one verification that misses it, but not two in a row.
#pragma once
#include "include/rsvp_fwd.h"

enum : uint32_t { // steps of the job, in their order
    RSVP_IFM_AGING_LSR_ID = 0,
    RSVP_IFM_AGING_INTERFACES = 1,
    RSVP_IFM_AGING_LOOPBACKS = 3,
};
uint32_t RSVP_IsNeedProcSubType(uint32_t step, RSVP_LOCAL_DATA_S *local); // 1 for those

uint32_t RSVP_CreateIfmVerifyAgedJob(uint32_t kind, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IFM_BkgdProcVerifyAged(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// The first moves the job on to the next step when it is done. The others return the number of records that they looked
// at.
void RSVP_IFM_ProcessAgingLsrId(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IFM_ProcessAgingIfEntry(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IFM_ProcessAgingLoopback(RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local);
// Reports what the verification found to the data-sync statistics.
void RSVP_IFM_LibIntfAgingOver(RSVP_LOCAL_DATA_S *local);
