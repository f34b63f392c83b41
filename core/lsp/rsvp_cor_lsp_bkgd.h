// Background work on many LSPs at once.
#pragma once
#include <span>

#include "include/rsvp_fwd.h"

enum : uint32_t { // why a neighbour is lost; also the reason of a switch to the bypass
    RSVP_CAUSE_TE_LINK_DISABLED = 0,
    RSVP_CAUSE_IF_DOWN = 1,
    RSVP_CAUSE_GR_AGING = 2,
    RSVP_CAUSE_BFD_DOWN = 3,
    RSVP_CAUSE_HELLO_LOST = 4,
    RSVP_CAUSES = 5,
};
struct RSVP_NBR_WALK_CTX_S {
    RSVP_NBR_S *nbr;
    uint32_t cause;    // RSVP_CAUSE_
    bool isDownstream; // the neighbour is downstream of the PSB
};
inline constexpr uint32_t RSVP_PSB_SKIPPED = 2; // result of a handler that did nothing
// May delete the PSB. The handlers are in rsvp_cor_lsp_frr.h.
using RSVP_NBR_PSB_HANDLER = uint32_t (*)(RSVP_PSB_S *psb, const RSVP_NBR_WALK_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// One slice over the PSBs that go to the neighbour, then over those that come from it. 'count' is the caller's, so that
// several neighbours share the limit of a slice. The position is kept in the job's resumePsb, or resumeLeaf, and
// resumePhase, which are zero before the first slice and after the last. The neighbour may be gone afterwards unless
// the caller holds it.
uint32_t RSVP_BkgdProcessLspByNbr(RSVP_NBR_S *nbr, uint32_t *count, uint32_t cause, RSVP_NBR_PSB_HANDLER handler,
                                  RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
// The same over the ingress PSBs that go to the neighbour, by service priority.
uint32_t RSVP_BkgdProcLspByNbrSrvPri(RSVP_NBR_S *nbr, uint32_t *count, uint32_t cause, RSVP_NBR_PSB_HANDLER handler,
                                     RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Asks the processor for the records of LSPs that are about to be worked on. They lie all over the memory: fetched
// together, those of a slice take little longer than those of one LSP.
void RSVP_FetchLsps(std::span<const RSVP_PSB_S *const> psbs);

// A neighbour's BFD session went down.
uint32_t RSVP_ProcNbrBfdDown(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateNbrBfdDownJob(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcNbrBfdDown(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Deletes the session's LSPs, queued messages and caches, and adds their number to 'count'.
uint32_t RSVP_BkgdDelLspBySession(RSVP_SESSIONENTRY_S *session, uint32_t *count, uint32_t downReason,
                                  RSVP_LOCAL_DATA_S *local);
// Every LSP goes, since the tunnel manager or the label controller has.
uint32_t RSVP_HA_CreateTearAllLspJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_BkgdTearAllLsp(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdDelAllLspBySession(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdTearAllP2mpLsp(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// The GMPLS LSPs of an interface that has changed.
uint32_t RSVP_BkgdProcGmplsIfJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// A new master restarts the re-evaluation timers. RSVP_BKGD_COMPLETE when there is no session.
uint32_t RSVP_CreateResetReEvalFlagJob(RSVP_LOCAL_DATA_S *local);
RSVP_JOB_CB_S *RSVP_FindResetReEvalFlagJob(RSVP_LOCAL_DATA_S *local); // null when none runs
uint32_t RSVP_BkdgResetReEvalFlagForPsb(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Hands Path and Resv of every LSP to the neighbour side anew, since the refresh interval has changed.
// RSVP_StartSoftStateRefreshBkgdJob starts the job.
uint32_t RSVP_BkgdProcSoftStateRefresh(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
RSVP_JOB_CB_S *RSVP_FindSoftStateRefreshBkgdJob(RSVP_LOCAL_DATA_S *local); // null when none runs
// Once a day summary refresh gives way to full messages.
uint32_t RSVP_ProcSoftStateRefreshTimer(void *param, RSVP_LOCAL_DATA_S *local);

// Spare, for hot patches
uint32_t RSVP_BkgdProcLmtPatchJob1(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcLmtPatchJob2(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
