// Decoders of the routes that a Path asks for: the hops to take (RFC 3209) and those to avoid (RFC 4874).
#pragma once
#include "include/rsvp_object.h"

// Strict or loose, by the instance: what an ERO without a usable hop means. A refusal leaves no route behind
// in the loose form, and the one before in the strict form.
uint32_t RSVP_DecodeExplicitRouteObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ERO_INFO_S **ero,
                                     RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
// 'isSecondary' 1 reads the SERO of a further leaf in place of the ERO.
uint32_t RSVP_DecodeExplicitRouteObj_Ex(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ERO_INFO_S **ero,
                                        uint32_t isSecondary, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeERO_Loose(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ERO_INFO_S **ero, uint32_t isSecondary,
                              RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeExcludeRouteObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_XRO_INFO_S **xro,
                                    RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// The number of subobjects; 0 when they do not fill the 'length' bytes exactly.
uint32_t RSVP_GetEROSubObjNum(const uint8_t *subObjects, uint32_t length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetXROSubObjNum(const uint8_t *subObjects, uint32_t length, RSVP_LOCAL_DATA_S *local);
