// The table of tunnels as the management view shows it.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_TEMIB_DestroyTunnelTableTree(RSVP_LOCAL_DATA_S *local);
int32_t RSVP_TEMIB_tunnelTable_AVLCompare(const RSVP_TEMIB_TUNNEL_KEY_S *a, const RSVP_TEMIB_TUNNEL_KEY_S *b);
void RSVP_TEMIB_DeleteTunnelTable(const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local);
