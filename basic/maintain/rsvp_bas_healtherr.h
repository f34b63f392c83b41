// Health errors: faults of the whole instance, by kind.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_DestroyOrluHealthExceptionInfo(RSVP_LOCAL_DATA_S *local);
int32_t RSVP_CompareOrluHealthErrorKey(const uint32_t *a, const uint32_t *b);

enum : uint32_t {                         // kinds
    RSVP_HEALTHERR_SLOW_ROUTE_QUERY = 38, // the answer took more than 14 s
};
// The kind tells what the information is: for a slow query the leaf key of the LSP.
void RSVP_CreateAndStoreOrluHealthErrInfo(const void *info, uint32_t kind, RSVP_LOCAL_DATA_S *local);
