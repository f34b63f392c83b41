// The last errors of each kind, and why LSPs went down.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_InitLastError(RSVP_LOCAL_DATA_S *local);
void RSVP_FREELastError(RSVP_LOCAL_DATA_S *local);

// 'lastError' is an RSVP_LASTERR_; 'text' may be null.
void RSVP_RecordLspLastError(uint32_t lastError, uint32_t ifIndex, const RSVP_S2L_LEAF_KEY_S *key, const char *text,
                             RSVP_LOCAL_DATA_S *local);

// For an error that concerns no LSP.
void RSVP_RecordLastError(uint32_t lastError, const char *text, uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);
