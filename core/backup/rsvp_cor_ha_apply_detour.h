// On the standby: the neighbours of a PSB that the master has, and its part in one-to-one backup.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_HA_DETOUR_XC_S;
struct RSVP_HA_LSP_S;
struct RSVP_HA_MAIN_XC_S;
struct RSVP_HA_PSB_NBR_NODE_S;

// Fails when a hop is missing that the PSB cannot do without.
uint32_t RSVP_HA_UpdateDetourAndPsbNbrNodeInfo(RSVP_HA_LSP_S *lsp, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_IsNeedUpdateBranch(const RSVP_PSB_S *psb); // 1 unless only detours pass here

// Its steps
uint32_t RSVP_HA_UpdateMainXc(const RSVP_HA_MAIN_XC_S &read, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdateDetourXc(const RSVP_HA_DETOUR_XC_S &read, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdatePsbNbrNodeInfo(RSVP_HA_PSB_NBR_NODE_S *read, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_FillUpstreamPsbNbrNodeInfo(RSVP_PSB_NBR_NODE_S *node, RSVP_HA_PSB_NBR_NODE_S *read,
                                        RSVP_LOCAL_DATA_S *local);
void RSVP_HA_FillDownstreamPsbNbrNodeInfo(RSVP_PSB_NBR_NODE_S *node, RSVP_HA_PSB_NBR_NODE_S *read,
                                          RSVP_LOCAL_DATA_S *local);
