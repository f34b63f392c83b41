// Neutral answers in place of session queues and the life of LSPs.
#include "core/lsp/rsvp_cor_act.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/lsp/rsvp_cor_lsp_bkgd.h"
#include "include/rsvp_pending.h"

RSVP_PENDING void RSVP_StartRestartUnblockedWorkJob(RSVP_LOCAL_DATA_S *) {}

RSVP_PENDING uint32_t RSVP_ProcNbrBfdDown(RSVP_NBR_S *, RSVP_LOCAL_DATA_S *)
{
    return RSVP_PENDING_GAP();
}

RSVP_PENDING void RSVP_DeleteLogLspDownPathListNode(void *) {}
