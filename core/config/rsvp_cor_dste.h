// DS-TE: class types, TE classes, bandwidth constraints.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_InitTEClassMapping(RSVP_LOCAL_DATA_S *local);
