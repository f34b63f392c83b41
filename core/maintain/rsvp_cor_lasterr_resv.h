// The last error of an LSP whose Resv this router refuses, in the core or on the neighbour side.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_RESV_ERROR_S {
    uint32_t ifIndex; // on which the Resv came
    uint8_t code;     // of the ResvErr
    uint16_t value;
    uint32_t conflictAddr; // that closes an RRO loop
};
// Records missing path state, a conflicting style and an RRO loop; nothing else.
void RSVP_RecordResvError(const RSVP_RESV_ERROR_S *error, const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local);
