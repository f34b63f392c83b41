// A repaired LSP may reach its merge point by another instance than before. Where that link has a key, the Path of the
// PLR, which cannot sign it, is taken only for an LSP that the router has. So the instance there asks the others.
#pragma once
#include "include/rsvp_fwd.h"

// False when there is no other instance. Otherwise the Path is to be dropped: one that has its LSP sends it back, and
// this time it is marked as known.
bool RSVP_DI_AskForRepairedLsp(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
// Another instance asks.
uint32_t RSVP_DI_ProcAskedPath(const RSVP_DI_TRANS_MSG_S *trans, const RSVP_DI_RSVP_CB_S *sender,
                               RSVP_LOCAL_DATA_S *local);
