// Decoders of the objects that many messages carry.
#pragma once
#include "include/rsvp_object.h"

// 'isSecondary' 1 reads the SRRO of a further leaf in place of the RRO.
uint32_t RSVP_DecodeRecordRouteObj_Ex(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_RRO_INFO_S **rro,
                                      uint32_t isSecondary, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
