// Decoders of the objects that only a Path carries, but for its routes. They follow the rules of the basic ones.
#pragma once
#include "include/rsvp_type_msg.h"

uint32_t RSVP_DecodeLabelReqObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_LABEL_REQUEST_S *request,
                                RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeSessionAttrObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_SESSION_ATTR_ROOM_S *attr,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeDetourObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_DETOUR_INFO_S **detour,
                              RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// ADSPEC. The two fragment decoders read one fragment after its service number and leave the reader after it.
uint32_t RSVP_DecodeADSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ADSPEC_S *adspec, RSVP_DECODE_CTX_S *ctx,
                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeADSpecGuaSrv(RSVP_READER_S *in, RSVP_ADSPEC_S *adspec, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeADSpecCtlSrv(RSVP_READER_S *in, RSVP_ADSPEC_S *adspec, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DecodeFastRerouteObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_FAST_REROUTE_S *fastReroute,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckFastRerouteObjIsRight(RSVP_OBJ_HEAD_S head, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DecodeDiffServObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *diffServ, RSVP_DECODE_CTX_S *ctx,
                                RSVP_LOCAL_DATA_S *local); // refuses it when the instance is set to
uint32_t RSVP_DecodeDiffServObj_Ex(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *diffServ,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// Private objects
uint32_t RSVP_DecodeP2mpTrafficOperObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_S2L_DESC_NODE_S *leaf,
                                       RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodePathCheckObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_PATH_CHECK_S *check,
                                 RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckTlvLengthValid(uint32_t length, uint32_t bytesLeft, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecLspTypeObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *lspType, RSVP_DECODE_CTX_S *ctx,
                            RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecLspTypeObjCompat(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *lspType, RSVP_DECODE_CTX_S *ctx,
                                  RSVP_LOCAL_DATA_S *local);
