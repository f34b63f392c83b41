// One-to-one backup: all detours of the router.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_CreateDisableDetourJob(RSVP_LOCAL_DATA_S *local);

// 1 when a route recorded on a detour of the block shows local protection in use.
uint32_t RSVP_CheckIsFrrInuseInNbrNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// One-to-one backup: where detours begin, pass and merge.
#pragma once
#include "include/rsvp_fwd.h"

// Gives up the block's own part in one-to-one backup; nothing when it has none.
uint32_t RSVP_DeleteMainXc(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

void RSVP_CfgGlobalDetourEnable(uint32_t isEnabled, RSVP_LOCAL_DATA_S *local);
// Every LSP that may have a detour gets one. RSVP_EXISTS when the job is under way.
uint32_t RSVP_CreateAllDeoutrLspJob(RSVP_LOCAL_DATA_S *local);
