// Decoders of the objects that many messages carry, and the rule for objects of unknown classes (RFC 2205 3.10).
//
// Every object decoder takes the object's body, its header, the place to fill and the context of the message. It marks
// in the context what it has stored and returns RSVP_OK; a refusal is logged, recorded and answered as the object
// deserves. Each object is taken once per message. The head's length is known to lie within the message.
#pragma once
#include "include/rsvp_object.h"
#include "include/rsvp_slist.h"
#include "include/rsvp_type_route.h"

uint32_t RSVP_DecodeSessionObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_SESSION_KEY_S *session,
                               RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local); // leaves session->flags alone
uint32_t RSVP_DecodeSenderTemplateObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_SENDER_TEMPLATE_KEY_S *sender,
                                      RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeSenderTSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_SENDER_TSPEC_S *tspec,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeHopObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_HOP_S *hop, RSVP_DECODE_CTX_S *ctx,
                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeMsgIdObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_MESSAGE_ID_S *messageId,
                             RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeTimeValuesObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *refreshPeriod,
                                  RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local); // ms, at least 1000
uint32_t RSVP_DecOrluAbilityObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint8_t *ability, RSVP_DECODE_CTX_S *ctx,
                                RSVP_LOCAL_DATA_S *local);

// Keeps an object that is to be sent on, skips one that may be ignored, and refuses the message for any other.
uint32_t RSVP_DecodeUnknownObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_SLIST_S<RSVP_UNKNOWN_OBJ_S> *unknownList,
                               RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// RROs. What the slot held is freed, also when the object is refused.
uint32_t RSVP_DecodeRecordRouteObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_RRO_INFO_S **rro,
                                   RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
// 'isSecondary' 1 reads the SRRO of a further leaf in place of the RRO.
uint32_t RSVP_DecodeRecordRouteObj_Ex(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_RRO_INFO_S **rro,
                                      uint32_t isSecondary, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_GetRROSubObjNum(const uint8_t *subObjects, uint32_t length, RSVP_LOCAL_DATA_S *local);
// An address may be followed by two labels, of which the first is kept. 'allowance' tells which one this is: 2 after
// the call for the one that was stored.
uint32_t RSVP_DecodeRROLabel(const RSVP_PART_S *subObject, uint32_t *allowance, RSVP_RRO_ENTRY_S *entry,
                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeRroSrlgSubObj(const RSVP_PART_S *subObject, RSVP_RRO_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);

// The number of subobjects of a route; 0, with a log line, when they do not fill its 'length' bytes exactly.
uint32_t RSVP_CountSubObjects(const char *routeName, const uint8_t *subObjects, uint32_t length,
                              RSVP_LOCAL_DATA_S *local);

// For the neighbour side's first pass of one message type: takes what the generic first pass has decoded already, and
// decodes the object when it has not.
uint32_t RSVP_TakeSession(RSVP_OBJECT_S object, RSVP_SESSION_KEY_S *session, RSVP_DECODE_CTX_S *ctx,
                          RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TakeHop(RSVP_OBJECT_S object, RSVP_HOP_S *hop, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
