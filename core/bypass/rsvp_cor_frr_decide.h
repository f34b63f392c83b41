// The answer to a bypass check, and what follows from it: the binding is kept, asked of the tunnel manager, or undone.
#pragma once
#include "basic/bypass/rsvp_bas_frr_trace.h"
#include "include/rsvp_fwd.h"

// Path computation has judged the candidates. The lists of the answer may be taken over.
void RSVP_ProcCheckBypassResult(RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckIfValidBindRsp(const RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local); // 1 when it has hops
// RSVP_ERR when its hops name no MP yet.
uint32_t RSVP_UpdateBypassCheckResult(RSVP_PSB_S *psb, RSVP_CSPF_HOP_RSP_S *answer, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcCheckBypassResultErr4P2mp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Holds the candidate in the main slot against the binding.
RSVP_BIND_ACTION RSVP_DecideBindAction(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// RSVP_OK while a request is under way, RSVP_ERR when the attempt is over. An unbind may delete the PSB.
uint32_t RSVP_DoBindAction(const RSVP_CSPF_HOP_RSP_S *answer, RSVP_PSB_S **psbRef, uint32_t reason,
                           RSVP_LOCAL_DATA_S *local);
// Asks the tunnel manager for the bypass of the main slot, under a new binding identifier.
uint32_t RSVP_RequestBypassBind(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
