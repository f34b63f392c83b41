// What the decoders of whole messages have in common: tables whose rows say into which field an object goes, the front
// of a packet, leaves, and the way from STYLE to the flow descriptors.
#pragma once
#include "basic/codec/rsvp_bas_decode_walk.h"

// Handles one object of a message that is decoded into a Record.
template <class Record>
using RSVP_OBJ_HANDLER = uint32_t(RSVP_OBJECT_S object, Record *record, RSVP_DECODE_CTX_S *ctx,
                                  RSVP_LOCAL_DATA_S *local);

// The handler that decodes an object into a field of the record:
//   {RSVP_CLASS_HOP, RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeHopObj, resv.hop)},
#define RSVP_INTO(decoder, field)                                                                                      \
    [](RSVP_OBJECT_S object, auto *record, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local) {                         \
        return decoder(object.body, object.head, &record->field, ctx, local);                                          \
    }

template <class Record>
RSVP_WALK_S RSVP_WalkInto(const RSVP_READER_S &objects, const RSVP_OBJ_TABLE_S<RSVP_OBJ_HANDLER<Record>> &table,
                          Record *record, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_WalkObjects(objects, table, ctx, local, [&](RSVP_OBJ_HANDLER<Record> *handler, RSVP_OBJECT_S object) {
        return handler(object, record, ctx, local);
    });
}

// Gives the record what the headers of its packet tell, and the objects after them. False when the headers do not fit
// the packet.
bool RSVP_OpenInto(const uint8_t *packet, uint32_t length, uint8_t msgType, RSVP_COMM_MSG_S *msg,
                   RSVP_READER_S *objects);
void RSVP_ReadIpAddresses(const uint8_t *packet, RSVP_COMM_MSG_S *msg); // of an opened packet

// Whether this router knows the class from some message. A tear or an error skips such an object where it has no
// use for it, instead of treating it as unknown.
bool RSVP_IsKnownClass(uint8_t classNum);

// Decodes a MESSAGE_ID, which must stand in front of the message's own objects; RSVP_STOP_WALK when it does not.
uint32_t RSVP_DecodeLeadingMsgId(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_MESSAGE_ID_S *messageId,
                                 RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// The leaves of a tear or an error. The list begins with one leaf: the destination of the session, which the first
// S2L_SUB_LSP replaces. Each further S2L_SUB_LSP adds one.
uint32_t RSVP_DecodeSessionOfLeaves(RSVP_OBJECT_S object, RSVP_SESSION_KEY_S *session,
                                    RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> *leaves, RSVP_DECODE_CTX_S *ctx,
                                    RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecodeNextLeaf(RSVP_OBJECT_S object, RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> *leaves, RSVP_DECODE_CTX_S *ctx,
                             RSVP_LOCAL_DATA_S *local);

// Skips what stands between STYLE and the first FLOWSPEC, or in a ResvTear the first FILTER_SPEC. Returns RSVP_ERR
// when nothing follows STYLE, and RSVP_MSG_REFUSED when none is found; a bad header is recorded as 'badHeadKind'.
// 'last' is the last object that was read: with RSVP_OK the one that was looked for.
uint32_t RSVP_FindFlowDescriptors(RSVP_READER_S *behindStyle, RSVP_OBJECT_S *last, uint32_t msgType,
                                  uint8_t badHeadKind, RSVP_LOCAL_DATA_S *local);
