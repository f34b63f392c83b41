// TE links of GMPLS and their LMP peers.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_GetLmpPeerAddrByNameId(uint32_t nameId, uint32_t *address, RSVP_LOCAL_DATA_S *local);
