// Background jobs as features use them: start, find, end. A job is found again by its kind and the keys of its tree,
// and there is one for each.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_job_kind.h"

// The feature has allocated the block from RSVP_MEM_JOB, cleared it and filled kind and keys. On success the frame owns
// it and frees it when the job ends; on failure it stays the caller's. RSVP_EXISTS: such a job is there already.
uint32_t RSVP_CreateJob(RSVP_JOB_CB_S *job, uint32_t jobType, uint32_t jobTree, RSVP_LOCAL_DATA_S *local);

// Lookup by a block of which only kind and keys are filled.
RSVP_JOB_CB_S *RSVP_FindJob(const RSVP_JOB_CB_S *key, uint32_t jobTree, RSVP_LOCAL_DATA_S *local);

// Ends and frees the job with this key. A handler may end its own job: its block stays valid until it returns.
uint32_t RSVP_DelJobByKey(const RSVP_JOB_CB_S *key, uint32_t jobTree, RSVP_LOCAL_DATA_S *local);

// Ends the job; the caller frees the block.
void RSVP_DeleteJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Ends and frees every job but the one whose handler is calling.
void RSVP_DestroyJob(RSVP_LOCAL_DATA_S *local);

// The trees alone. The standby keeps blocks of the master's jobs in them, with nothing scheduled behind.
void RSVP_InitJobTree(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddJobToJobTree(RSVP_JOB_CB_S *job, uint32_t jobTree, RSVP_LOCAL_DATA_S *local);
void RSVP_DelJobFromJobTree(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
int32_t RSVP_Compare_GlobalJobCb(const RSVP_JOB_CB_S *a, const RSVP_JOB_CB_S *b);

void RSVP_FreeResourceForJobData(uint32_t kind, RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
void RSVP_CountJobEnd(uint32_t kind, RSVP_LOCAL_DATA_S *local);

// Hands the Path and Resv of every LSP to the neighbour side once more. Master only.
uint32_t RSVP_StartSoftStateRefreshBkgdJob(RSVP_LOCAL_DATA_S *local);
