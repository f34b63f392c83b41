// Integrity of RSVP messages: keys, keychains, sequence numbers.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_KeyChInit(RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyKeyChainTree(RSVP_LOCAL_DATA_S *local);

void RSVP_DerefrKeychain(uint16_t keychainId, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteNbrAuth(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local); // frees and clears nbr->recvAuth
