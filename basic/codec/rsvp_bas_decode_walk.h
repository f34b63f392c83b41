// What every message decoder stands on: the walk over the objects of a message by a table, and the way in which an
// object is refused.
//
// A table says what one message does with each class of object. A class without a row goes to the table's handler of
// unknown classes.
//
//   using PathHandler = uint32_t(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg, ...);
//   static constexpr RSVP_OBJ_ROW_S<PathHandler> kPathRows[] = {
//       // class                rule             marks               handler
//       {RSVP_CLASS_SESSION,    RSVP_EACH,       0,                  RSVP_ProcSessionClass},
//       {RSVP_CLASS_ERO,        RSVP_FIRST_ONLY, 0,                  RSVP_ProcERClass},
//       {RSVP_CLASS_INTEGRITY,  RSVP_EACH,       RSVP_HAS_INTEGRITY, nullptr},
//   };
//   static constexpr auto kPathTable = RSVP_BuildObjTable(kPathRows, "path", RSVP_ProcUnknownClass);
//
//   RSVP_WALK_S walk = RSVP_WalkObjects(objects, kPathTable, ctx, local, [&](auto *handler, RSVP_OBJECT_S object) {
//       return handler(object.body, object.head, msg, ctx, local);
//   });
#pragma once
#include <array>
#include <bitset>

#include "basic/maintain/rsvp_bas_maintain_errpkt.h"
#include "include/rsvp_error_spec.h"
#include "include/rsvp_log.h"
#include "include/rsvp_object.h"
#include "include/rsvp_result.h"
#include "include/rsvp_table.h"
#include "include/rsvp_type_msg.h"

enum RSVP_OBJ_RULE : uint8_t {
    RSVP_EACH,       // every object of the class
    RSVP_FIRST_ONLY, // later ones are skipped without a word
    RSVP_LAST,       // the walk ends after this object
};
template <class Handler> struct RSVP_OBJ_ROW_S {
    uint8_t classNum;
    RSVP_OBJ_RULE rule;
    uint32_t marks;   // RSVP_HAS_ of an object whose presence is all that counts; 0: the handler marks what it stores
    Handler *handler; // null: skipped
};
template <class Handler> struct RSVP_OBJ_TABLE_S {
    const RSVP_OBJ_ROW_S<Handler> *rows;
    const char *msgName;             // for the trace of empty objects
    RSVP_OBJ_ROW_S<Handler> unknown; // of every class without a row
    bool endsAtFailure;              // else the other objects are still decoded
    std::array<uint8_t, 256> places; // by class: its row, or RSVP_NO_ROW
};
inline constexpr uint8_t RSVP_NO_ROW = 0xFF;

template <class Handler, size_t Rows>
consteval RSVP_OBJ_TABLE_S<Handler> RSVP_BuildObjTable(const RSVP_OBJ_ROW_S<Handler> (&rows)[Rows], const char *msgName,
                                                       std::type_identity_t<Handler> *unknown,
                                                       bool endsAtFailure = false)
{
    static_assert(Rows < RSVP_NO_ROW);
    RSVP_OBJ_TABLE_S<Handler> table{rows, msgName, {0, RSVP_EACH, 0, unknown}, endsAtFailure, {}};
    table.places.fill(RSVP_NO_ROW);
    for (uint8_t row = 0; row < Rows; row++) {
        uint8_t &place = table.places[rows[row].classNum];
        if (place != RSVP_NO_ROW)
            RSVP_TwoRowsForOnePlace();
        place = row;
    }
    return table;
}

template <class Handler>
const RSVP_OBJ_ROW_S<Handler> &RSVP_FindObjRow(const RSVP_OBJ_TABLE_S<Handler> &table, uint8_t classNum)
{
    uint8_t place = table.places[classNum];
    return place == RSVP_NO_ROW ? table.unknown : table.rows[place];
}

enum RSVP_WALK_END : uint8_t {
    RSVP_WALK_DONE,       // at most three bytes are left
    RSVP_WALK_BAD_HEAD,   // the length of an object cannot be; nothing is recorded yet
    RSVP_WALK_AT_LAST,    // after an object of the rule RSVP_LAST
    RSVP_WALK_AT_FAILURE, // only when the table or the handler says so
};
inline constexpr uint32_t RSVP_STOP_WALK = 0xFFFFFFFF; // a handler's result that ends the walk whatever the table says
struct RSVP_WALK_S {
    RSVP_WALK_END end;
    uint32_t result;      // of the last handler that failed; RSVP_OK when none did
    RSVP_OBJECT_S object; // the last one read, also a refused header
    RSVP_READER_S rest;   // after it
};

void RSVP_TraceNullObject(RSVP_OBJ_HEAD_S head, const char *msgName, RSVP_LOCAL_DATA_S *local);

// Hands every object to 'call' together with the handler of its row.
template <class Handler, class Call>
RSVP_WALK_S RSVP_WalkObjects(const RSVP_READER_S &objects, const RSVP_OBJ_TABLE_S<Handler> &table,
                             RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local, Call call)
{
    std::bitset<256> isSeen; // only of the rule RSVP_FIRST_ONLY
    RSVP_READER_S rest = objects;
    RSVP_OBJECT_S object{};
    RSVP_STEP step = RSVP_STEP_END;
    uint32_t failure = RSVP_OK;
    while ((step = RSVP_NextObject(rest, object)) == RSVP_STEP_PART) {
        RSVP_OBJ_HEAD_S head = object.head;
        if (head.length == sizeof(head)) {
            RSVP_TraceNullObject(head, table.msgName, local);
            continue;
        }
        const RSVP_OBJ_ROW_S<Handler> &row = RSVP_FindObjRow(table, head.classNum);
        if (row.rule == RSVP_FIRST_ONLY && isSeen[head.classNum])
            continue;
        if (row.rule == RSVP_FIRST_ONLY)
            isSeen[head.classNum] = true;
        if (row.marks != 0)
            RSVP_MarkPresent(ctx, row.marks);

        uint32_t result = row.handler ? call(row.handler, object) : RSVP_OK;
        if (result != RSVP_OK)
            failure = result;
        if (result == RSVP_STOP_WALK || (result != RSVP_OK && table.endsAtFailure))
            return {RSVP_WALK_AT_FAILURE, failure, object, rest};
        if (row.rule == RSVP_LAST)
            return {RSVP_WALK_AT_LAST, failure, object, rest};
    }
    return {step == RSVP_STEP_BAD ? RSVP_WALK_BAD_HEAD : RSVP_WALK_DONE, failure, object, rest};
}

// INTEGRITY and the message identifiers lead a message and differ in every refresh: what is compared begins after
// them.
size_t RSVP_LeadingLength(RSVP_READER_S objects);
// Whether nothing has been decoded that MESSAGE_ID and its acknowledgements must stand in front of (RFC 2961 5.1).
bool RSVP_IsLeading(const RSVP_DECODE_CTX_S *ctx);

// The objects of a received message: after its IP header and the common header. False, and no objects, when these do
// not fit the packet.
bool RSVP_OpenMessage(const uint8_t *packet, uint32_t length, RSVP_READER_S *objects);

// What follows the common header, as the first passes get it. Nothing when the length cannot be.
inline RSVP_READER_S RSVP_ObjectArea(const uint8_t *objects, int32_t length)
{
    return {objects, objects + (length > 0 ? length : 0), true};
}

inline constexpr uint32_t RSVP_MSG_REFUSED = 2; // given by message decoders: the message is dropped

// The next digest or password among the objects: bytes that no dump may show. Not ok when there is none. Every masking
// stands on this; RSVP_MaskSecrets does it for a copy of the packet.
RSVP_READER_S RSVP_NextSecret(RSVP_READER_S &objects);

// What a refusal leaves behind besides its log line: a record of the packet, and an answer to its sender.
struct RSVP_REFUSAL_S {
    uint8_t errPkt; // RSVP_ERRPKT_
    uint8_t code;   // RSVP error code of the answer; 0: none
    uint16_t value; // RSVP error value; all ones: class and C-Type of the object
};
inline constexpr uint16_t RSVP_VALUE_IS_OBJECT = 0xFFFF;

inline constexpr RSVP_REFUSAL_S RSVP_DROP{RSVP_ERRPKT_NONE, 0, 0};
inline constexpr RSVP_REFUSAL_S RSVP_BAD_LENGTH{RSVP_ERRPKT_LENGTH, 0, 0};
inline constexpr RSVP_REFUSAL_S RSVP_BAD_ADDRESS{RSVP_ERRPKT_ADDRESS, 0, 0};
inline constexpr RSVP_REFUSAL_S RSVP_BAD_CTYPE{RSVP_ERRPKT_CTYPE, 0, 0};
inline constexpr RSVP_REFUSAL_S RSVP_UNKNOWN_CTYPE{RSVP_ERRPKT_CTYPE, RSVP_ERR_UNKNOWN_CTYPE, RSVP_VALUE_IS_OBJECT};
inline constexpr RSVP_REFUSAL_S RSVP_BAD_LABEL{RSVP_ERRPKT_NONE, RSVP_ERR_ROUTING, 6}; // unacceptable label value
inline constexpr RSVP_REFUSAL_S RSVP_UNKNOWN_CLASS{RSVP_ERRPKT_OBJECT, RSVP_ERR_UNKNOWN_CLASS, RSVP_VALUE_IS_OBJECT};

// Refuses an object: logs at its own line, records the packet and the answer that 'refusal' stands for, and returns
// RSVP_ERR. Takes 'head', 'ctx', 'local' and 'kSource' from the scope. RSVP_Refuse does the same without a log line.
#define RSVP_REFUSE(refusal, ...) (static_cast<void>(RSVP_FAIL(__VA_ARGS__)), RSVP_Refuse(refusal, head, ctx, local))
uint32_t RSVP_Refuse(RSVP_REFUSAL_S refusal, RSVP_OBJ_HEAD_S head, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local);

// The two halves of it, for an object that is recorded or answered without being refused.
void RSVP_RecordRcvPacket(uint8_t errPkt, RSVP_LOCAL_DATA_S *local);
void RSVP_AnswerObject(uint8_t code, uint16_t value, RSVP_OBJ_HEAD_S head, RSVP_DECODE_CTX_S *ctx,
                       RSVP_LOCAL_DATA_S *local);
