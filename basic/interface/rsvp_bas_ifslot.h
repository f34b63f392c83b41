// LSPs counted by the slot of their interfaces.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_DestroyIfSlotTree(RSVP_LOCAL_DATA_S *local);
