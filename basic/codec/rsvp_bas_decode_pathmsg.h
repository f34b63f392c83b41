// Decoding of a Path: whole for the core side, and in part for the neighbour side, which only compares it with what it
// has passed on before.
#pragma once
#include "include/rsvp_type_msg.h"

// 'packet' begins with its IP header. A record prepared for a Path is filled. Look at ctx->isAnswered first: a Path
// that loops is decoded with RSVP_OK and must be answered all the same.
uint32_t RSVP_DecodePathMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                            RSVP_LOCAL_DATA_S *local);

// 'objects' and 'length' are what follows the common header. Advances 'cacheOffset' past INTEGRITY and MESSAGE_ID,
// which a refresh comparison skips: INTEGRITY and the message identifiers, which differ in every refresh.
uint32_t RSVP_DecodePathMsgPart(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg, uint16_t *cacheOffset,
                                RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// Checks of the whole message. RSVP_MSG_REFUSED when it fails.
uint32_t RSVP_CheckMaskForPathMsg(const RSVP_OBJECT_SET_S *mask, uint8_t sessionFlags, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckSenderTspecForPathMsg(const RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckClassType(const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);

// Answers 1 when the object that was seen must be refused.
uint32_t RSVP_IsDsTeDisableWhenDecodePathMsg(uint32_t sessionCType, const RSVP_COMM_MSG_S *msg,
                                             uint32_t isClassTypeSeen, const RSVP_S2L_DESC_NODE_S *firstLeaf,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsDetourDisableWhenDecodePathMsg(const RSVP_COMM_MSG_S *msg, uint32_t isDetourSeen,
                                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckDetourFrrInuseWhenDecodePathMsg(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Handles an RRO loop: this router is in the RRO (RFC 3209 4.4.4). 'rro' may be null.
void RSVP_CheckRROLoop(const RSVP_RRO_INFO_S *rro, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
