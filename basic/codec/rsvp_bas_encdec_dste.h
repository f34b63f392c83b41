// The class type of a Diffserv-aware TE LSP (RFC 4124): the standard CLASSTYPE object, or this system's own object with
// a bandwidth for each of several class types. A message carries one of them; the first one met counts.
#pragma once
#include "include/rsvp_object.h"

uint32_t RSVP_EncClassTypeObjProc(RSVP_CLASSTYPE_S *classType, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncExtendedClassTypeObjProc(const RSVP_CLASSTYPE_S *classType, uint8_t *place, uint16_t *length,
                                          RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DecodeClassTypeObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_CLASSTYPE_S *classType,
                                 RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local); // strict or loose, by the instance
uint32_t RSVP_DecodeClassTypeObj_Ex(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_CLASSTYPE_S *classType,
                                    RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local); // refuses class type 0
uint32_t RSVP_DecodeClassType_Loose(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_CLASSTYPE_S *classType,
                                    RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeExtendedClassTypeObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_CLASSTYPE_S *classType,
                                         RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
