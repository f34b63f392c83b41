// Decoders of the objects of GMPLS LSPs.
#pragma once
#include "include/rsvp_object.h"

uint32_t RSVP_DecodeGmplsEthSenderTSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ETHERNET_TSPEC_S *tspec,
                                           RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeGmplsEthFlowSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ETHERNET_TSPEC_S *tspec,
                                        RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeGmplsUpStreamLabelObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_LABEL_S *label,
                                          RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeGmplsProtectionObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_PROTECTION_S *protection,
                                       RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeGmplsNotifyRequestObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *notifyNode,
                                          RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
// 'isPerLeaf' 1: the value belongs to one S2L sub-LSP, so the object may come again.
uint32_t RSVP_DecodeGmplsAdminStatusObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *adminStatus,
                                        RSVP_DECODE_CTX_S *ctx, uint32_t isPerLeaf, RSVP_LOCAL_DATA_S *local);
// The record owns the password. An attribute that cannot be read leaves what stands in front of it, unmarked.
uint32_t RSVP_DecodeGmplsPolicyObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_POLICY_DATA_S *policy,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodePolicyPassword(const uint8_t *value, RSVP_POLICY_DATA_S *policy, RSVP_LOCAL_DATA_S *local);
