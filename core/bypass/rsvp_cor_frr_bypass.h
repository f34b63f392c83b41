// Bypass tunnels.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_DestroyBypassTunnlTree(RSVP_LOCAL_DATA_S *local);

// The tunnel leaves its tree and is freed.
void RSVP_DeleteBypassTunnl(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
// Unbinding that the former master had begun goes on.
void RSVP_CheckBypassStateWhenSlave2Master(RSVP_LOCAL_DATA_S *local);
