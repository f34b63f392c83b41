// One-to-one backup: all detours of the router.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_CreateDisableDetourJob(RSVP_LOCAL_DATA_S *local);

// 1 when a route recorded on a detour of the block shows local protection in use.
uint32_t RSVP_CheckIsFrrInuseInNbrNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
