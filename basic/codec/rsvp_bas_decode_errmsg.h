// Decoding of PathErr and ResvErr: in part for the neighbour side, which finds their LSP, and whole for the core side.
// An error is never answered with an error.
//
// Of the first passes, 'objects' and 'length' are what follows the common header; of the others, 'packet' begins with
// its IP header and the record is zeroed. RSVP_MSG_REFUSED when the message is to be dropped.
#pragma once
#include "include/rsvp_object.h"

uint32_t RSVP_DecodePathErrMsgPart(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodePathErrMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DecodeResvErrMsgPart(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg,
                                   RSVP_LOCAL_DATA_S *local);
// Keeps what stands in front of an object that is refused, when that is enough to tell what failed.
uint32_t RSVP_DecodeResvErrMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckMaskForResvErrMsg(const RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DecodeErrSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ERROR_SPEC_S *error,
                               RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
