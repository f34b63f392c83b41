// Health errors: faults of the whole instance, by kind.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_DestroyOrluHealthExceptionInfo(RSVP_LOCAL_DATA_S *local);
int32_t RSVP_CompareOrluHealthErrorKey(const uint32_t *a, const uint32_t *b);
