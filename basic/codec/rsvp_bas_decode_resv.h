// Decoding of a Resv.
#pragma once
#include "include/rsvp_object.h"

uint32_t RSVP_DecodeStyleObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_STYLE_S *style, RSVP_DECODE_CTX_S *ctx,
                             RSVP_LOCAL_DATA_S *local);

// RSVP_MSG_REFUSED when a mandatory object is missing.
uint32_t RSVP_CheckMaskForResvMsg(const RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
