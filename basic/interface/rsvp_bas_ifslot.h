// LSPs counted by the slot of their interfaces.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_DestroyIfSlotTree(RSVP_LOCAL_DATA_S *local);
void RSVP_DecPsbCountInIfSlot(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Null without memory.
RSVP_IF_SLOT_S *RSVP_GetOrCreateIfSlot(uint32_t slotId, RSVP_LOCAL_DATA_S *local);
