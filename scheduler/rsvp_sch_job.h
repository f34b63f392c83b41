// Runs the slices of background jobs. The job library asks for a message that the component sends to itself; when it
// comes back the next slice runs, so that jobs and messages take turns.
#pragma once
#include <array>

#include "include/rsvp_fwd.h"
#include "include/rsvp_job_kind.h"

extern const std::array<RSVP_JOB_ROW_S, RSVP_JOB_KINDS> g_astRsvpJobTable; // rsvp_sch_job_table.cpp

uint32_t RSVP_InitJob(RSVP_LOCAL_DATA_S *local);
void RSVP_ProcJobiMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// Callbacks of the job library
uint32_t RSVP_SendJobMsgNull(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DispatchBkdgJob(uint32_t jobType, void *data, RSVP_LOCAL_DATA_S *local, uint32_t *slice);
void RSVP_JobUpdateProtectTimer(RSVP_LOCAL_DATA_S *local, uint32_t state); // also of the message-manager library
uint32_t RSVP_CheckCpuRegion(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcHighETypeJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcHighTypeJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcLowwerTypeJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcLowestTypeJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcBkdgJobRet(uint32_t ret, RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local); // frees a finished job
uint32_t RSVP_NoProcJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Ends every job but the one whose handler is calling, the standby's aging first.
void RSVP_DestroyJob(RSVP_LOCAL_DATA_S *local);

// Hands the Path and Resv of every LSP to the neighbour side once more. Master only.
uint32_t RSVP_StartSoftStateRefreshBkgdJob(RSVP_LOCAL_DATA_S *local);
