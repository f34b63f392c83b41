// On the standby: the branches, leaf and sub-groups of a PSB that the master has, and the identifiers that the master
// gave them.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_HA_PSB_INFO_S;
struct RSVP_SUBGROUP_KEY_S;

void RSVP_HA_InitHolderTrees(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_HA_UpdateBranch(RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, const RSVP_HA_PSB_INFO_S &info,
                              RSVP_LOCAL_DATA_S *local);
// The state of the PSB's out-branch, by what its PSBs have connected: RSVP_BRANCH_CONNECTED or RSVP_BRANCH_FREE.
uint8_t RSVP_HA_UpdateOutBranchState(const RSVP_PSB_S *psb);
// The PSB's out-branch has its binding identifier already, from another PSB.
uint32_t RSVP_IsBindIdExist(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// 'outSubGroupId' is 0 for a sub-group that is the one received.
uint32_t RSVP_HA_UpdateSubgroup(RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, uint16_t outSubGroupId,
                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdateInSubgroup(RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdateOutSubgroup(RSVP_LSP_NODE_S *lsp, RSVP_PSB_S *psb, uint16_t outSubGroupId,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SetOutSubGroupID(uint16_t outSubGroupId, RSVP_SUBGROUP_KEY_S *key, RSVP_PSB_S *psb,
                                  RSVP_LOCAL_DATA_S *local);
