// The objects of point-to-multipoint LSPs (RFC 4875), in both directions. A Path describes its leaves in a list of
// sub-LSP descriptors, a Resv in the flow list of each filter spec. The first leaf's route is the message's own ERO or
// RRO; only the others bring a secondary route.
#pragma once
#include "include/rsvp_type_msg.h"

uint32_t RSVP_P2MP_EncSessionObjProc(const RSVP_SESSION_KEY_S *session, uint8_t *place, uint16_t *length,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_P2MP_EncSenderTemplateObjProc(const RSVP_SENDER_TEMPLATE_KEY_S *sender, uint8_t *place, uint16_t *length,
                                            RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_P2MP_EncFilterSpecObjProc(const RSVP_SENDER_TEMPLATE_KEY_S *filterSpec, uint8_t *place, uint16_t *length,
                                        RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_P2MP_EncSubLspObj(const uint32_t *destination, uint8_t *place, uint16_t *length,
                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_P2MP_EncSeroObjProc(const RSVP_ERO_INFO_S *sero, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_P2MP_EncSrroObjProc(const RSVP_RRO_INFO_S *srro, uint8_t *place, uint16_t *length,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_P2MP_EncAdminStatusObjProc(const uint32_t *adminStatus, uint8_t *place, uint16_t *length,
                                         RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_P2MP_EncSubLspDescriptorList(const RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> *descList, uint8_t *place,
                                           uint16_t *length, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_P2MP_EncSubLspFlowDescriptorList(const RSVP_LIST_S<RSVP_S2L_FLOW_NODE_S> *flowList, uint8_t *place,
                                               uint16_t *length, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_P2MP_DecSubLspObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *destination,
                                RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_P2MP_DecSeroObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ERO_INFO_S **sero, RSVP_DECODE_CTX_S *ctx,
                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_P2MP_DecSrroObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_RRO_INFO_S **srro, RSVP_DECODE_CTX_S *ctx,
                              RSVP_LOCAL_DATA_S *local);
