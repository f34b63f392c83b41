// The first pass over every received message: what the neighbour side needs to authenticate, acknowledge and place it.
// The order of the integrity and refresh-reduction objects is checked here (RFC 2747, RFC 2961).
#pragma once
#include "include/rsvp_type_msg.h"

// 'objects' and 'length' are what follows the common header. 'part' is zeroed; its two lists are the caller's to free,
// also when the message is refused.
uint32_t RSVP_DecodeMsgPart(uint32_t msgType, const uint8_t *objects, int32_t length, RSVP_MSG_PART_S *part,
                            RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DecodeMsgIdAckObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_SLIST_S<RSVP_MSGID_ACK_NODE_S> *ackList,
                                RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeMsgIdNAckObj(const uint8_t *body, RSVP_OBJ_HEAD_S head,
                                 RSVP_SLIST_S<RSVP_MSGID_ACK_NODE_S> *nackList, RSVP_DECODE_CTX_S *ctx,
                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeIntegrityObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_INTEGRITY_S *integrity,
                                 RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TryGetOrluAbilityFromMsg(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_MSG_PART_S *part,
                                       RSVP_LOCAL_DATA_S *local);

// Whether the message belongs to an LSP whose fast reroute is in use. They set the mark and never clear it.
void RSVP_UpdateMPFrrInuseFlagForPathMsg(RSVP_MSG_PART_S *part, uint32_t msgType, uint32_t sender,
                                         RSVP_LOCAL_DATA_S *local);
void RSVP_CheckMpFlagFromPathMsg(const uint8_t *rroBody, uint8_t *isFrrInUse, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckPlrFlagFromMsg(uint32_t msgType, const RSVP_SESSION_KEY_S *session,
                                  const RSVP_SENDER_TEMPLATE_KEY_S *sender, uint8_t *isFrrInUse,
                                  RSVP_LOCAL_DATA_S *local);
