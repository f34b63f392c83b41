// Decoding of a summary refresh (RFC 2961 section 5).
#pragma once
#include "include/rsvp_object.h"
#include "include/rsvp_slist.h"

// 'objects' and 'length' are what follows the common header; the record is prepared for an Srefresh. A result other
// than RSVP_MSG_REFUSED leaves a complete list of identifiers: then it is that of the last MESSAGE_ID or unknown
// object.
uint32_t RSVP_DecodeSRefreshMsg(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                                RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DecodeMsgIdListObj(const uint8_t *body, RSVP_OBJ_HEAD_S head,
                                 RSVP_SLIST_S<RSVP_MSGID_LIST_NODE_S> *idList, RSVP_DECODE_CTX_S *ctx,
                                 RSVP_LOCAL_DATA_S *local);
