// Decoding of PathTear and ResvTear: in part for the neighbour side, which finds and acknowledges their LSP, and whole
// for the core side. Nobody is told of a tear that is refused.
//
// Of the first passes, 'objects' and 'length' are what follows the common header; of the others, 'packet' begins with
// its IP header and the record is zeroed. RSVP_MSG_REFUSED when the tear is to be dropped.
#pragma once
#include "include/rsvp_object.h"

uint32_t RSVP_DecodePathTearMsgPart(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg,
                                    RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodePathTearMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
// Objects that no other message lends to a PathTear.
uint32_t RSVP_DecodePathTearMsgForDefault(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                          RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// Fills the record of a Resv's first pass, which is prepared and freed in the same way. The places of its senders mean
// nothing in a tear.
uint32_t RSVP_DecodeResvTearMsgPart(const RSVP_PKT_INFO_S *packet, const uint8_t *objects, int32_t length,
                                    RSVP_RESV_DECODE_INFO_S *info, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeResvTearMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckMaskForResvTearMsg(const RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
