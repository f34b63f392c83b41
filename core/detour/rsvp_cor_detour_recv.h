// Messages from a neighbour node of one-to-one backup, and the label controller's answer for it. Where 'psbRef' is
// taken the PSB may go, and the pointer is null then; the others say so.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_object.h"

uint32_t RSVP_ProDetourResvMsg(const RSVP_COMM_MSG_S *msg, const RSVP_FLOW_DESC_NODE_S *flow,
                               const RSVP_FILTER_SPEC_NODE_S *filter, const RSVP_S2L_FLOW_NODE_S *s2l,
                               RSVP_PSB_S **psbRef, RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
// What the node keeps of a Resv. Both set 'isChanged' when the label controller has to hear of it, and never clear it.
uint32_t RSVP_CheckAndFillDownStreamNbrLabel(RSVP_PSB_NBR_NODE_S *downNode, const RSVP_LABEL_S *label, bool *isChanged,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FillResvInfoInNbrNode(const RSVP_COMM_MSG_S *msg, const RSVP_FLOW_DESC_NODE_S *flow,
                                    const RSVP_S2L_FLOW_NODE_S *s2l, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode,
                                    bool *isChanged, RSVP_LOCAL_DATA_S *local);

// A passing detour has its place: its Path goes on. 'upNode' may be null. After a failure of either the PSB may be
// gone.
uint32_t RSVP_CoreProcDetourPsbResvSuceess(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProDetourConnect(RSVP_TC_ACTION_S *action, uint16_t lscResult, RSVP_PSB_NBR_NODE_S *downNode,
                               RSVP_LOCAL_DATA_S *local);

// From a detour, or from a hop of the LSP that it protects. The PSB may be gone afterwards.
uint32_t RSVP_CoreProcDetourPathtear(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreProcDetourResvtear(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_FILTER_SPEC_NODE_S *filter,
                                     RSVP_LOCAL_DATA_S *local);

// After either of these two the node or the PSB may be gone.
uint32_t RSVP_ProDetourPathErrMsg(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PLRProPathErrMsg(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S **psbRef, RSVP_PSB_NBR_NODE_S *downNode,
                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProDetourResvErrMsg(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MPProResvErrMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local);
