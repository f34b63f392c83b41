// The decoders of whole messages, chosen by message type.
#pragma once
#include "include/rsvp_type_msg.h"

// The core side's decoding of a packet that begins with its IP header, and that of the messages which the neighbour
// side decodes whole. The record is prepared for the type, which is one that has such a decoder.
uint32_t DecodeWhole(uint8_t msgType, const uint8_t *packet, uint32_t size, RSVP_COMM_MSG_S *msg,
                     RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
bool HasWholeDecoder(uint8_t msgType);

// The neighbour side's pass over the objects of a message. That of a Resv or ResvTear fills 'info' instead of 'msg',
// which is prepared here; both are the caller's to free. RSVP_OK for a type that has none.
uint32_t DecodePart(uint8_t msgType, const uint8_t *objects, int32_t size, RSVP_COMM_MSG_S *msg,
                    RSVP_RESV_DECODE_INFO_S *info, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
