// RSVP and the TE link of an interface, on and off. What is cleared at once is cleared here; a background job removes
// LSPs and sockets, and in the end the entry. On the standby only the flags change.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_EnableRsvpProtocol(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local); // RSVP_EXISTS: the entry was there
// The instance that manages the interface. When it passes from one to another, its LSPs end first: the caches that time
// them are at the old owner. The second one is called when they have.
void RSVP_SetIfOwner(RSVP_IFENTRY_S *ifEntry, uint32_t ownerPid, RSVP_LOCAL_DATA_S *local);
void RSVP_FinishIfMove(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DisableRsvp(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);

// Also applies another MTU or 'mplsTeEnable' to a link that is on. 'mplsMtu' is 0 when none is known.
uint32_t RSVP_EnableTeLink(uint32_t ifIndex, uint32_t mplsMtu, uint8_t mplsTeEnable, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DisableTeLink(uint32_t ifIndex, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_SetIfBfdSupport(uint32_t ifIndex, uint32_t support, RSVP_LOCAL_DATA_S *local);

// The MTU that counts for LSPs: of the link, and of the TE link where one is set.
uint32_t RSVP_EffectiveMtu(const RSVP_IFENTRY_S *ifEntry, const RSVP_LOCAL_DATA_S *local);
