// Integrity of RSVP messages: keys, keychains, sequence numbers.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_KeyChInit(RSVP_LOCAL_DATA_S *local);
void RSVP_DestroyKeyChainTree(RSVP_LOCAL_DATA_S *local);
