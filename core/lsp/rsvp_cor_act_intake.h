// The front door of the core: a trans message from the neighbour side is decoded and queued on its session.
#pragma once
#include "include/rsvp_fwd.h"

// The trans message stays the caller's.
uint32_t RSVP_CoreProcTransMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
// Frees the bare record if 'isAllocated', and clears the pointer.
void RSVP_FreeCommMsg(RSVP_COMM_MSG_S **msgRef, bool isAllocated);
