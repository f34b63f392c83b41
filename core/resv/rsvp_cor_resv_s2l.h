// One S2L sub-LSP of a received Resv: its checks, its downstream neighbour and its label.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_LABEL_S;

// The caller holds a reference on the LSP node; the PSB may be gone afterwards. RSVP_OK also for a Resv that is
// dropped as invalid.
uint32_t RSVP_CoreProcS2LResvMsg(RSVP_COMM_MSG_S *msg, RSVP_FLOW_DESC_NODE_S *flow, RSVP_FILTER_SPEC_NODE_S *filter,
                                 RSVP_LSP_NODE_S *lsp, RSVP_S2L_FLOW_NODE_S *s2l, RSVP_LOCAL_DATA_S *local);
// Finds the PSB and the downstream node that the Resv answers. A refusal has sent its ResvErr, if it has one.
// The node is null when the PSB runs over its detour and has lost the node of its own next hop.
uint32_t RSVP_CoreCheckIsValidS2LResvMsg(const RSVP_COMM_MSG_S *msg, const RSVP_FILTER_SPEC_NODE_S *filter,
                                         RSVP_LSP_NODE_S *lsp, const RSVP_S2L_FLOW_NODE_S *s2l, RSVP_PSB_S **psbOut,
                                         RSVP_PSB_NBR_NODE_S **nodeOut, RSVP_LOCAL_DATA_S *local);

// A changed label deletes every LSP of the out-branch: after a failure the PSB may be gone.
uint32_t RSVP_CheckAndFillOutBranchLabel(RSVP_PSB_S *psb, const RSVP_LABEL_S *label, RSVP_LOCAL_DATA_S *local);
// Moves the PSB to the out-branch of this label. After a failure it is still on its old one.
uint32_t RSVP_UpdateOutBranchWhenRecvValidOutLabel(RSVP_PSB_S *psb, const RSVP_LABEL_S *label,
                                                   RSVP_LOCAL_DATA_S *local);
