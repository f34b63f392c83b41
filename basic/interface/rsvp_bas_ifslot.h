// LSPs counted by the slot of their interfaces.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_DestroyIfSlotTree(RSVP_LOCAL_DATA_S *local);
// A PSB counts once on the slot of InIfIndex and once on that of OutIfIndex, unless they are the same. It remembers the
// slots, so that it is taken off the very ones that count it.
void RSVP_IncPsbCount4InIfSlot(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_IncPsbCount4OutIfSlot(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_DecPsbCount4OutIfSlot(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // before OutIfIndex changes
void RSVP_DecPsbCountInIfSlot(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);   // off both, when it is deleted
// Null without memory.
RSVP_IF_SLOT_S *RSVP_GetOrCreateIfSlot(uint32_t slotId, RSVP_LOCAL_DATA_S *local);
