// The ResvTear of one S2L sub-LSP (RFC 2205 3.1.6): its reservation goes, its path state stays.
#pragma once
#include "include/rsvp_fwd.h"

// The caller holds a reference on the LSP node.
uint32_t RSVP_CoreProcS2LResvTearMsg(RSVP_LSP_NODE_S *lsp, const RSVP_S2L_SUB_LSP_KEY_S *key,
                                     const RSVP_FILTER_SPEC_NODE_S *filter, const RSVP_COMM_MSG_S *msg,
                                     RSVP_LOCAL_DATA_S *local);
