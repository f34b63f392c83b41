// A received Resv at the level of its session and LSP nodes. Each S2L sub-LSP goes on to rsvp_cor_resv_s2l.
#pragma once
#include "include/rsvp_fwd.h"

// A refused filter spec does not stop the others; the result is the OR of theirs.
uint32_t RSVP_CoreProcResvMsg(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
// The first Resv of a session sets its style. A refusal has been answered with a ResvErr.
uint32_t RSVP_CoreCheckIsValidResvMsg(RSVP_SESSIONENTRY_S **out, const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreProcFilterSpecNode(RSVP_COMM_MSG_S *msg, RSVP_SESSIONENTRY_S *session, RSVP_FLOW_DESC_NODE_S *flow,
                                     RSVP_FILTER_SPEC_NODE_S *filter, RSVP_LOCAL_DATA_S *local);
// Refuses a Resv whose receive cache went away while it was queued.
uint32_t RSVP_CoreCheckResvRecvCache(const RSVP_COMM_MSG_S *msg, const RSVP_SESSIONENTRY_S *session,
                                     const RSVP_FILTER_SPEC_NODE_S *filter, const RSVP_LSP_NODE_S *lsp,
                                     RSVP_LOCAL_DATA_S *local);

// Both set the node's isResvChanged when upstream has to hear of a change.
uint32_t RSVP_FillResvInfoInLspNode(const RSVP_COMM_MSG_S *msg, const RSVP_FLOW_DESC_NODE_S *flow, RSVP_LSP_NODE_S *lsp,
                                    RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateResvGmplsAdminStatus(const RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local);
