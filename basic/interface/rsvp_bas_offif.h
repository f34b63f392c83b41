// Interfaces whose board is away.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_DestroyOffIfTree(RSVP_LOCAL_DATA_S *local);
