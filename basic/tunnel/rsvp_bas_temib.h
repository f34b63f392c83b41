// The tunnel table of the TE MIB (RFC 3812): an index of the transit LSPs that are up.
#pragma once
#include "include/rsvp_fwd.h"

int32_t RSVP_TEMIB_tunnelTable_AVLCompare(const RSVP_TEMIB_TUNNEL_KEY_S *a, const RSVP_TEMIB_TUNNEL_KEY_S *b);
// Only a transit PSB gets a row. RSVP_ERR when the row exists: it points to this PSB then.
uint32_t RSVP_TEMIB_CreateTunnelTable(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The leaves of a P2MP LSP share a row: it stays as long as one of them is up.
void RSVP_TEMIB_DeleteTunnelTable(const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local);
void RSVP_TEMIB_DestroyTunnelTableTree(RSVP_LOCAL_DATA_S *local);
