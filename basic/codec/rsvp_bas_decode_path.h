// Decoders of the objects that only a Path carries.
#pragma once
#include "include/rsvp_object.h"

// 'isSecondary' 1 reads the SERO of a further leaf in place of the ERO.
uint32_t RSVP_DecodeExplicitRouteObj_Ex(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ERO_INFO_S **ero,
                                        uint32_t isSecondary, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
