// The tears and errors of a detour. 'upNode' is null where it begins here, 'downNode' where it merges here.
#pragma once
#include "include/rsvp_fwd.h"

// 'received' is the tear of the same type that is passed on, or null.
uint32_t RSVP_SendDetourPathTearMsg(const RSVP_COMM_MSG_S *received, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                    RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendDetourResvTearMsg(const RSVP_COMM_MSG_S *received, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                    RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local);
// Both fill a prepared record.
uint32_t RSVP_FormDetourPathTearMsg(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                    const RSVP_PSB_NBR_NODE_S *downNode, RSVP_COMM_MSG_S *msg,
                                    RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FormDetourResvTearMsg(RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, const RSVP_PSB_NBR_NODE_S *upNode,
                                    const RSVP_PSB_NBR_NODE_S *downNode, const RSVP_COMM_MSG_S *received,
                                    RSVP_LOCAL_DATA_S *local);

// The local address of 'errorNode' goes into the ERROR_SPEC; with null that of 'upNode'.
uint32_t RSVP_SendDetourPathErrMsg(RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode, const RSVP_PSB_NBR_NODE_S *errorNode,
                                   uint8_t code, uint16_t value, RSVP_LOCAL_DATA_S *local);
// These pass a received error on.
uint32_t RSVP_SendDetourPathErrMsgToNm(const RSVP_COMM_MSG_S *received, RSVP_PSB_S *psb, RSVP_PSB_NBR_NODE_S *upNode,
                                       RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendDetourResvErrMsgByRerrMsg(RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *downNode,
                                            const RSVP_COMM_MSG_S *received, RSVP_LOCAL_DATA_S *local);
