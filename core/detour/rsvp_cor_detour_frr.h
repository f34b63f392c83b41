// An LSP that runs over its detour, and its way back.
#pragma once
#include "include/rsvp_fwd.h"

// 'cause' is an RSVP_CAUSE_. Without a detour the LSP is deleted, and the caller's pointer cleared.
uint32_t RSVP_ProDetourFrrSwitch(RSVP_PSB_S **psbRef, uint32_t cause, RSVP_LOCAL_DATA_S *local);
void RSVP_SetFrrFlagAndStopRecoverTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The node of the protected next hop is not connected any more, and goes unless its interface may come back as it was.
void RSVP_CheckIsNeedDelDownStreamPsbNbrNode(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// A Resv over a detour while the LSP is repaired, here or elsewhere. The node has taken it already.
uint32_t RSVP_ProcessPlrNodeForDetourFrrResv(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *downNode,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcessDetourTransitNodeForDetourFrrResv(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode,
                                                       RSVP_LOCAL_DATA_S *local);

// A Resv came on the protected path; its reservation is connected again. Neither deletes the PSB or the node.
uint32_t RSVP_ProResvMsgWhenDetourFrrInUse(const RSVP_FILTER_SPEC_NODE_S *filter, RSVP_PSB_S *psb,
                                           RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreProcPsbUpWhenDetourFrrInUse(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Five to ten seconds later the traffic returns. The parameter is the PSB.
void RSVP_StartDetourFrrSwitchRecoverTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StopDetourFrrSwitchRecoverTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDetourFrrSwitchRecoverTimer(void *param, RSVP_LOCAL_DATA_S *local);
// When the label controller cannot be told, the detour stays in use and the timer starts again.
uint32_t RSVP_DetourFrrSwitchRecover(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The detour is about to go: traffic that only waits for the timer returns now.
void RSVP_HastenDetourRecovery(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
