// Decoders of the objects that only reservations and their errors and tears carry, and the checks for what these must
// have. They follow the rules of the basic objects.
#pragma once
#include "include/rsvp_list.h"
#include "include/rsvp_object.h"
#include "include/rsvp_slist.h"

// Leaves the style in the context too, also a refused one.
uint32_t RSVP_DecodeStyleObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_STYLE_S *style, RSVP_DECODE_CTX_S *ctx,
                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeResvConfObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *receiver, RSVP_DECODE_CTX_S *ctx,
                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeLabelObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_LABEL_S *label, RSVP_DECODE_CTX_S *ctx,
                             RSVP_LOCAL_DATA_S *local);

// LSP_ATTRIBUTES (RFC 5420). Marked in 'mask', since a message and each of its senders can have them. What 'attributes'
// held is freed, also when the object is refused.
uint32_t RSVP_DecodeLspAttributesObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_LSP_ATTR_INFO_S *attributes,
                                     const RSVP_SLIST_S<RSVP_UNKNOWN_OBJ_S> *unknownList, RSVP_OBJECT_SET_S *mask,
                                     RSVP_LOCAL_DATA_S *local);
// One that does not count: it is kept as an unknown object, and sent on, unless it would be refused there.
uint32_t RSVP_DecodeFurtherLspAttributes(const uint8_t *body, RSVP_OBJ_HEAD_S head,
                                         RSVP_SLIST_S<RSVP_UNKNOWN_OBJ_S> *unknownList, RSVP_DECODE_CTX_S *ctx,
                                         RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ParseAttributeFlag(RSVP_LSP_ATTR_INFO_S *attributes, uint32_t bodyLength, RSVP_LOCAL_DATA_S *local);
// Gives every sender a copy of the message's own attributes.
uint32_t RSVP_CopyLspAttributeToFilterSpecNode(const RSVP_LSP_ATTR_INFO_S *attributes,
                                               RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList, RSVP_LOCAL_DATA_S *local);

// The private object that tells why an LSP went down.
uint32_t RSVP_DecDownReasonObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_DOWN_REASON_S *reason,
                               RSVP_LOCAL_DATA_S *local);
// Decodes it and marks it present; any other object is treated as an unknown one.
uint32_t RSVP_DecodeDownReasonOrUnknown(RSVP_OBJECT_S object, RSVP_DOWN_REASON_S *reason, RSVP_COMM_MSG_S *msg,
                                        RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// RSVP_MSG_REFUSED when a mandatory object is missing.
uint32_t RSVP_CheckMaskForResvMsg(const RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
// For a tear or an error, which needs 'common' and what its style asks for.
uint32_t RSVP_CheckMaskByStyle(uint32_t common, const RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
