// The Resv of a detour, and the MTU of detours. 'upNode' is the node that the detour came from; 'downNode' the one it
// goes to, null where it merges into the LSP.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_list.h"
#include "include/rsvp_type_object.h"
#include "include/rsvp_type_route.h"

// Nothing while the upstream node is not connected.
uint32_t RSVP_SendS2LDetourResvMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                   RSVP_LOCAL_DATA_S *local);
// To every detour that merges here.
void RSVP_BatchSendS2LDetourResvMsg(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The upstream node is connected from now on, and gets the label of its cross-connect.
uint32_t RSVP_ConnectDetourUpstream(RSVP_PSB_S *psb, const RSVP_DETOUR_XC_S *xc, RSVP_PSB_NBR_NODE_S *upNode,
                                    RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
// After a change of what the stored Resv of a passing detour depends on. 'transType' is RSVP_TRANS_DETOUR_RESV.
uint32_t RSVP_SendDetourResvCacheUpdateMsgToNm(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, uint32_t transType,
                                               RSVP_LOCAL_DATA_S *local);

// Forming. The prepared record owns what it is given, also after a failure.
uint32_t RSVP_FormDetourResvMsg(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode, const RSVP_PSB_NBR_NODE_S *downNode,
                                RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddDetourResvMsgFlowDesc(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                       const RSVP_PSB_NBR_NODE_S *downNode, RSVP_OBJECT_SET_S *objects,
                                       RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList, RSVP_LOCAL_DATA_S *local);
// '*out' is null when the Resv goes without an RRO.
uint32_t RSVP_AddRroInDetourResvMsgByRroPolicy(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                               const RSVP_PSB_NBR_NODE_S *downNode, RSVP_RRO_INFO_S **out,
                                               RSVP_OBJECT_SET_S *objects, RSVP_LOCAL_DATA_S *local);
// This router's subobjects, into an array of RSVP_OWN_RRO_MAX.
void RSVP_ConstructDetourResvRroByRroPolicy(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                            const RSVP_PSB_NBR_NODE_S *downNode, RSVP_RRO_ENTRY_S *entries,
                                            uint32_t *count, RSVP_LOCAL_DATA_S *local);
// The RSVP_HOP of a Resv or ResvTear, which returns the handle that came with the detour's Path.
RSVP_HOP_S RSVP_DetourHopToUpstream(const RSVP_PSB_NBR_NODE_S *upNode);

// The smallest MTU of the detours that merge here, of those that leave by 'downNode' (0 when it is in no
// cross-connect), and of those that are up downstream. All ones when there is none.
uint32_t RSVP_GetMainUpPsbNbrNodeMinMtu(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetDetourUpPsbNbrNodeMinMtu(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *downNode,
                                          RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetDetourDownPsbNbrNodeMinMtu(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
