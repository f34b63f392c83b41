// One-to-one backup: all detours of the router.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_CreateDisableDetourJob(RSVP_LOCAL_DATA_S *local);

// 1 when a route recorded on a detour of the block shows local protection in use.
uint32_t RSVP_CheckIsFrrInuseInNbrNode(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Gives up the block's own part in one-to-one backup; nothing when it has none.
uint32_t RSVP_DeleteMainXc(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

void RSVP_CfgGlobalDetourEnable(uint32_t isEnabled, RSVP_LOCAL_DATA_S *local);
// Every LSP that may have a detour gets one. RSVP_EXISTS when the job is under way.
uint32_t RSVP_CreateAllDeoutrLspJob(RSVP_LOCAL_DATA_S *local);
void RSVP_ProcessDetourLspSoftStateRefresh(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

inline constexpr uint32_t RSVP_DETOUR_XC_MAIN = 0; // as cross-connect index: the detour begins here, at the PLR
uint32_t RSVP_ProDetourLspUp(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, uint32_t xcIndex,
                             RSVP_LOCAL_DATA_S *local);

// The next hop of a detour is known; a detour arrives at its MP.
uint32_t RSVP_ProDetourDownStream(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProDetourPathMP(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local);
// The Path of the protected LSP reaches a PSB that only a detour held so far.
uint32_t RSVP_DetourProcMainLspPathMsg(const RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp,
                                       const RSVP_S2L_DESC_NODE_S *s2l, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Messages and answers for a neighbour node that is in a cross-connect. Where 'psbRef' is taken, the PSB may go.
uint32_t RSVP_ProDetourResvMsg(const RSVP_COMM_MSG_S *msg, const RSVP_FLOW_DESC_NODE_S *flow,
                               const RSVP_FILTER_SPEC_NODE_S *filter, const RSVP_S2L_FLOW_NODE_S *s2l,
                               RSVP_PSB_S **psbRef, RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProDetourConnect(RSVP_TC_ACTION_S *action, uint32_t lscResult, RSVP_PSB_NBR_NODE_S *downNode,
                               RSVP_LOCAL_DATA_S *local);
// 'upNode' may be null.
uint32_t RSVP_CoreProcDetourPsbResvSuceess(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreProcDetourPathtear(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreProcDetourResvtear(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_FILTER_SPEC_NODE_S *filter,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProDetourPathErrMsg(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PLRProPathErrMsg(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S **psbRef, RSVP_PSB_NBR_NODE_S *downNode,
                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProDetourResvErrMsg(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_MPProResvErrMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local);

// A neighbour node of a PSB with one-to-one backup is lost. 'msg' reported the loss and may be null.
uint32_t RSVP_ProDownStreamNbrDelete(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S **psbRef, RSVP_PSB_NBR_NODE_S *downNode,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProUpStreamNbrDelete(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S **psbRef, RSVP_PSB_NBR_NODE_S *upNode,
                                   RSVP_LOCAL_DATA_S *local);
// Removes the protected LSP's half of a PSB that a detour still needs.
uint32_t RSVP_DetourDeleteMainLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Starts the detour of a PSB that has come up.
void RSVP_ProFrrDetour(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
