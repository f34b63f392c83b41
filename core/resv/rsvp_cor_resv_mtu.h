// The MTU of an LSP, which travels upstream as the maximum packet size of the FLOWSPEC. 0 means that none is known.
#pragma once
#include "include/rsvp_fwd.h"

// The smaller of two MTUs, where 0 means unknown.
constexpr uint32_t RSVP_SmallerMtu(uint32_t a, uint32_t b)
{
    return a == 0 || (b != 0 && b < a) ? b : a;
}

// Sets 'isChanged' for a new value, which the label controller gets too when the LSP is up.
uint32_t RSVP_UpdateResvMtu(const RSVP_FLOW_DESC_NODE_S *flow, RSVP_PSB_S *psb, bool *isChanged,
                            RSVP_LOCAL_DATA_S *local);
// The smallest MTU that the PSB knows of, in either direction.
uint32_t RSVP_GetResvFinalMtu(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The smallest of this PSB and the connected ones on its out-branch.
uint32_t RSVP_GetOutBranchMtu(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The same for a leaf that has just come up on it.
uint32_t RSVP_GetOutBranchMtuAfterAddPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The same without the PSB itself, which is about to leave.
uint32_t RSVP_GetOutBranchMtuAfterDelPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The smallest of the LSP's connected PSBs.
uint32_t RSVP_GetLspFinalMtu(const RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local);
