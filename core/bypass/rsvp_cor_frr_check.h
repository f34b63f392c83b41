// May a PSB be bound now, and is there anything to bind it to? The predicates return 1 for yes.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

uint32_t RSVP_CheckIfPsbNeedProcFRRBind(const RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// For a PSB with a binding under way. With a yes its out-branch is free for the new attempt.
uint32_t RSVP_CheckIfPsbNeedReBind(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsBypassAvailableForBindCheck(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The protected interface that the PSB leaves by. Logs when there is none.
RSVP_PROT_IF_INFO_S *RSVP_ProtIfOfPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The PSB that an answer names, or null; a leaf destination of 0 stands for that of the session.
RSVP_PSB_S *RSVP_FindAnsweredPsb(const RSVP_S2L_LEAF_KEY_S &key, const char *noSessionText, RSVP_LOCAL_DATA_S *local);
// RSVP_OK when that PSB still waits for the answer. '*out' is set then, and also for a PSB that has been switched to
// its bypass meanwhile.
uint32_t RSVP_GetValidPrimaryLspforBindRsp(const RSVP_S2L_LEAF_KEY_S *key, RSVP_PSB_S **out, RSVP_LOCAL_DATA_S *local);
