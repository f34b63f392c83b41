// The Path of a detour (RFC 4090 6.3). 'upNode' is the node that the detour came from, null where it begins here.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_object.h"

uint32_t RSVP_SendDetourPathMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                RSVP_LOCAL_DATA_S *local);
// The same for the upstream node that speaks for this downstream node, if there is one.
uint32_t RSVP_ResendDetourPath(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
// After a change of what the stored Path depends on. 'transType' is RSVP_TRANS_DETOUR_PATH.
uint32_t RSVP_SendDetourPathCacheUpdateMsgToNm(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, uint32_t transType,
                                               RSVP_LOCAL_DATA_S *local);

// Forming. 'msg' is a prepared Path record with its one S2L descriptor, and owns everything that it is given.
uint32_t RSVP_PLRFormDetourPathMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *downNode, RSVP_COMM_MSG_S *msg,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FormDetourPathMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, RSVP_PSB_NBR_NODE_S *downNode,
                                RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FillDetourStableInfoInPathMsg(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                            const RSVP_PSB_NBR_NODE_S *downNode, RSVP_COMM_MSG_S *msg,
                                            RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddRroInDetourPathMsg(RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                    RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
// RSVP_HOP and the headers of a Path or PathTear that leaves by 'downNode' with these TTLs.
void RSVP_AddressDetourDownstream(RSVP_COMM_MSG_S *msg, RSVP_HOP_S *hop, const RSVP_PSB_S *psb,
                                  const RSVP_PSB_NBR_NODE_S *downNode, uint8_t sendTtl, uint8_t ipTtl);

// Sets 'isRecorded' when the detour records labels; never clears it.
void RSVP_DetourChkRecLabelInRro(const RSVP_PSB_NBR_NODE_S *upNode, const RSVP_PSB_S *psb, bool *isRecorded,
                                 RSVP_LOCAL_DATA_S *local);
// Gives the detour that begins here the session name of the PSB.
void RSVP_UpdateDetourSessionName(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
