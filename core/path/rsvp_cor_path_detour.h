// Paths with a DETOUR object (RFC 4090 6.3, 7.1.2). A detour has no PSB of its own: it is one more upstream node of the
// protected LSP's. What becomes of it downstream is decided in core/detour.
#pragma once
#include "include/rsvp_fwd.h"

// The PSB may be gone afterwards: test the pointer.
uint32_t RSVP_CoreProcUpdatePsbForDetourPath(RSVP_COMM_MSG_S *msg, const RSVP_S2L_DESC_NODE_S *s2l, RSVP_PSB_S **psbRef,
                                             RSVP_LOCAL_DATA_S *local);

// Tears and deletes every detour of the PSB; the LSP itself stays.
uint32_t RSVP_DeleteDetourLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
