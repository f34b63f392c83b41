// Ends one leaf of a tree for the operator; the others are left alone.
#pragma once
#include "include/rsvp_fwd.h"

// 0 also when there is no such leaf.
uint32_t RSVP_ResetP2mpSubLsp(const RSVP_S2L_LEAF_KEY_S *key, const RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessResetP2mpSubLsp(const void *atom, RSVP_LOCAL_DATA_S *local);
