// Records of bypass tunnels and of the interfaces that they protect.
#pragma once
#include "include/rsvp_fwd.h"

// '*out' is null when there is none.
void RSVP_GetProtIfInfo(uint32_t ifIndex, RSVP_PROT_IF_INFO_S **out, RSVP_LOCAL_DATA_S *local);
// Finds or creates the record; '*out' is null when memory is short.
uint32_t RSVP_CreateProtIfInfo(uint32_t ifIndex, RSVP_PROT_IF_INFO_S **out, RSVP_LOCAL_DATA_S *local);
// No interface offers the bypass for new bindings any more.
void RSVP_RemoveBypassFromProtIfList(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
// The first hop of the bypass's own LSP.
uint32_t RSVP_GetBypassHopInfo(const RSVP_BYPASS_TUNNEL_S *bypass, uint32_t *outIfAddr, uint32_t *nextHop,
                               uint32_t *outIfIndex, RSVP_LOCAL_DATA_S *local);
