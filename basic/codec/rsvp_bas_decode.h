// Decoders of the objects of a flow descriptor. A message carries as many of them as it has descriptors.
#pragma once
#include "include/rsvp_object.h"

uint32_t RSVP_DecodeFilterSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_SENDER_TEMPLATE_KEY_S *filterSpec,
                                  RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeFlowSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_FLOWSPEC_S *flowSpec,
                                RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
// What a guaranteed service adds to the token bucket. 'in' stands behind that.
uint32_t RSVP_CheckServIdWhenGuaranteeSrv(RSVP_READER_S *in, RSVP_FLOWSPEC_S *flowSpec, RSVP_LOCAL_DATA_S *local);
