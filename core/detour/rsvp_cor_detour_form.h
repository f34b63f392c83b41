// The messages of detours (RFC 4090 6.3). 'upNode' is null where the detour begins here, 'downNode' where it merges or
// ends here.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_route.h"

uint32_t RSVP_SendDetourPathMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                RSVP_LOCAL_DATA_S *local);
// Gives the detour that begins here the session name of the PSB.
void RSVP_UpdateDetourSessionName(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_SendS2LDetourResvMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                   RSVP_LOCAL_DATA_S *local);
// To every detour that merges here.
void RSVP_BatchSendS2LDetourResvMsg(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Sets 'isRecorded' when the detour records labels; never clears it.
void RSVP_DetourChkRecLabelInRro(const RSVP_PSB_NBR_NODE_S *upNode, const RSVP_PSB_S *psb, bool *isRecorded,
                                 RSVP_LOCAL_DATA_S *local);
// Writes what one element of the RRO policy adds: at most an address and a label.
void RSVP_FillDetourResvRroByRroPolicy(uint32_t policy, bool isLabelRecorded, RSVP_RRO_ENTRY_S *entries,
                                       uint32_t *added, const RSVP_PSB_NBR_NODE_S *upNode,
                                       const RSVP_PSB_NBR_NODE_S *downNode, const RSVP_PSB_S *psb,
                                       RSVP_LOCAL_DATA_S *local);

// The smallest MTU of the detours that merge here, of those that leave by 'downNode', and of those that are up
// downstream. All ones when there is none.
uint32_t RSVP_GetMainUpPsbNbrNodeMinMtu(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetDetourUpPsbNbrNodeMinMtu(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *downNode,
                                          RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetDetourDownPsbNbrNodeMinMtu(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The local address of 'errorNode' goes into the ERROR_SPEC; it may be null.
uint32_t RSVP_SendDetourPathErrMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, const RSVP_PSB_NBR_NODE_S *errorNode,
                                   uint32_t code, uint32_t value, RSVP_LOCAL_DATA_S *local);
// 'received' is the tear that is passed on, or null.
uint32_t RSVP_SendDetourPathTearMsg(const RSVP_COMM_MSG_S *received, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                    RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendDetourResvTearMsg(const RSVP_COMM_MSG_S *received, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                    RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);

// 'transType' is RSVP_TRANS_DETOUR_PATH and RSVP_TRANS_DETOUR_RESV.
uint32_t RSVP_SendDetourPathCacheUpdateMsgToNm(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, uint32_t transType,
                                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendDetourResvCacheUpdateMsgToNm(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, uint32_t transType,
                                               RSVP_LOCAL_DATA_S *local);
