/*
 * Decodes PathErr and ResvErr, each in two passes: a partial one over the objects alone and a full
 * one over the whole packet. A pass walks the objects through a constexpr table that leads from a
 * class to its handler; the handlers fill the message record and mark what they took in a context
 * that lives for one call. The marks then tell whether the mandatory objects were there, and are
 * copied to msg->mask. The ResvErr walk stops at STYLE and leaves the rest to the flow descriptor
 * decoder, which reads the session and the style, so both have to be decoded by then.
 */
#include "basic/codec/rsvp_bas_decode_errmsg.h"

#include "basic/codec/rsvp_bas_decode.h"
#include "basic/codec/rsvp_bas_decode_basobj.h"
#include "basic/codec/rsvp_bas_decode_flowdesc.h"
#include "basic/codec/rsvp_bas_decode_msg.h"
#include "basic/codec/rsvp_bas_decode_resv.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"

static constexpr RSVP_SOURCE_S kSource{1205, "rsvp_bas_decode_errmsg"};

// clang-format off
#define ROW(object, rule, marks, handler) {RSVP_CLASS_##object, rule, marks, handler}
// clang-format on

uint32_t RSVP_DecodeErrSpecObj(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_ERROR_SPEC_S *error,
                               RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint8_t kIfId = 3; // its TLVs are not read
    if (RSVP_AnyNull({body, error, ctx, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(ctx, RSVP_HAS_ERROR_SPEC))
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "in one msg ,include two error spec object.");
    if (head.cType != RSVP_CTYPE_IPV4 && head.cType != kIfId)
        return RSVP_REFUSE(RSVP_UNKNOWN_CTYPE, "unknown ctype, ctype=%d.", head.cType);
    RSVP_READER_S io = RSVP_ObjectReader(body, head);
    RSVP_WireErrorSpec(io, *error);
    // The reader keeps a failed read in io.ok, so one test after the last field covers them all.
    // By then *error has been handed out for filling, so after a refusal its content must not be
    // used.
    if (!io.ok)
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "encounter invalid object length.");
    if (!RSVP_IsUnicast(error->node))
        return RSVP_REFUSE(RSVP_BAD_CTYPE, "invalid error spec error node ip addr, addr=%d.", error->node);
    // Marked only once every check has passed: a refused ERROR_SPEC stays absent for
    // HasPathErrKeys and for the ResvErr mask check.
    RSVP_MarkPresent(ctx, RSVP_HAS_ERROR_SPEC);
    return RSVP_OK;
}

// A PathErr can be matched to its LSP only by session and sender, and says nothing without the
// error itself, so all three bits are required.
static bool HasPathErrKeys(const RSVP_DECODE_CTX_S &ctx)
{
    static constexpr uint32_t kKeys = RSVP_HAS_SESSION | RSVP_HAS_SENDER_TEMPLATE | RSVP_HAS_ERROR_SPEC;
    // Compared with kKeys and not with zero, because one bit of the three would already make the
    // result nonzero.
    return (ctx.mask.words[0] & kKeys) == kKeys;
}

// clang-format off
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_COMM_MSG_S>> kPathErrPartRows[] = {
    ROW(SESSION,         RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeSessionObj, pathErr.session)),
    ROW(SENDER_TEMPLATE, RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeSenderTemplateObj, pathErr.senderTemplate)),
    ROW(MESSAGE_ID,      RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeLeadingMsgId, pathErr.messageId)),
    ROW(INTEGRITY,       RSVP_EACH, RSVP_HAS_INTEGRITY, nullptr),
    ROW(ERROR_SPEC,      RSVP_EACH, RSVP_HAS_ERROR_SPEC, nullptr),
    ROW(MESSAGE_ID_ACK,  RSVP_EACH, RSVP_HAS_MESSAGE_ID_ACK, nullptr),
};
// clang-format on
static constexpr auto kPathErrPartTable = RSVP_BuildObjTable(kPathErrPartRows, "patherr", nullptr, true);

// Takes the keys and the message id, and only notes that an ERROR_SPEC is there: its row has a
// mark but no handler, so its content is first checked by RSVP_DecodePathErrMsg. The message
// passes when the walk reached its end and all three keys were found; either one alone is not
// enough.
uint32_t RSVP_DecodePathErrMsgPart(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({objects, msg, local}))
        return RSVP_ERR;
    RSVP_DECODE_CTX_S ctx{};
    msg->head.msgType = RSVP_MSG_PATHERR;
    RSVP_WALK_S walk = RSVP_WalkInto(RSVP_ObjectArea(objects, length), kPathErrPartTable, msg, &ctx, local);
    // Stored before any verdict, so the caller can see which objects were found even when the
    // message is refused.
    msg->mask = ctx.mask;
    if (walk.end == RSVP_WALK_BAD_HEAD)
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
    if (walk.end != RSVP_WALK_DONE)
        RSVP_TRACE(RSVP_DBG_ERROR, "process obj in patherr msg fail(ClassNum = %d).", walk.object.head.classNum);
    // Tested ahead of the walk's own result, so a walk that broke off before the keys is also
    // recorded as lacking mandatory objects.
    if (!HasPathErrKeys(ctx)) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_MANDATORY, local);
        return RSVP_MSG_REFUSED;
    }
    return walk.end == RSVP_WALK_DONE ? RSVP_OK : RSVP_MSG_REFUSED;
}

// The session decoder gets the leaf list too, which is why RSVP_DecodePathErrMsg puts the first
// leaf there before the walk.
static uint32_t DecodeErrSession(RSVP_OBJECT_S object, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                                 RSVP_LOCAL_DATA_S *local)
{
    return RSVP_DecodeSessionOfLeaves(object, &msg->pathErr.session, &msg->pathErr.s2lList, ctx, local);
}
static uint32_t DecodeErrLeaf(RSVP_OBJECT_S object, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                              RSVP_LOCAL_DATA_S *local)
{
    return RSVP_DecodeNextLeaf(object, &msg->pathErr.s2lList, ctx, local);
}
// The error counts, whatever became of the sender's traffic parameters.
static uint32_t TryErrTspec(RSVP_OBJECT_S object, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                            RSVP_LOCAL_DATA_S *local)
{
    (void)RSVP_DecodeSenderTSpecObj(object.body, object.head, &msg->pathErr.senderTspec, ctx, local);
    // A failure returned here would end the walk and lose the whole message, though the traffic
    // parameters are not among the keys.
    return RSVP_OK;
}
static uint32_t DecodeErrLabelSet(RSVP_OBJECT_S object, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                                  RSVP_LOCAL_DATA_S *local)
{
    return RSVP_DecodeLabelSetObj(object.body, object.head, msg->pathErr.labelSets, ctx, local);
}
// Serves the classes that have no row in the table. Known ones are passed over without a record,
// which differs from ResvErr, where they are recorded as unexpected.
static uint32_t DecodeOtherInPathErr(RSVP_OBJECT_S object, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                                     RSVP_LOCAL_DATA_S *local)
{
    return RSVP_IsKnownClass(object.head.classNum)
               ? RSVP_OK
               : RSVP_DecodeDownReasonOrUnknown(object, &msg->pathErr.downReason, msg, ctx, local);
}

// clang-format off
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_COMM_MSG_S>> kPathErrRows[] = {
    ROW(SESSION,         RSVP_EACH, 0, DecodeErrSession),
    ROW(ERROR_SPEC,      RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeErrSpecObj, pathErr.errorSpec)),
    ROW(SENDER_TEMPLATE, RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeSenderTemplateObj, pathErr.senderTemplate)),
    ROW(SENDER_TSPEC,    RSVP_EACH, 0, TryErrTspec),
    ROW(S2L_SUB_LSP,     RSVP_EACH, 0, DecodeErrLeaf),
    ROW(LABEL_SET,       RSVP_EACH, 0, DecodeErrLabelSet),
    ROW(SERO,            RSVP_EACH, 0, nullptr),
};
// clang-format on
static constexpr auto kPathErrTable = RSVP_BuildObjTable(kPathErrRows, "patherr", DecodeOtherInPathErr, true);

// Opens the packet, prepares the leaf list and walks the objects. No row of kPathErrTable is
// RSVP_LAST, so after a failed object and a bad head have been dealt with, the walk has reached
// the end of the message.
uint32_t RSVP_DecodePathErrMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    static constexpr char kBadLength[] = "wrong object len in patherr msg.";
    if (RSVP_AnyNull({packet, msg, local}))
        return RSVP_ERR;
    RSVP_READER_S objects{};
    if (!RSVP_OpenInto(packet, length, RSVP_MSG_PATHERR, msg, &objects)) {
        RSVP_TRACE(RSVP_DBG_ERROR, kBadLength);
        return RSVP_MSG_REFUSED;
    }
    RSVP_ReadIpAddresses(packet, msg);
    auto *firstLeaf = RSVP_New<RSVP_S2L_DESC_NODE_S>(RSVP_MEM_SIGNAL, local);
    if (!firstLeaf) {
        RSVP_TRACE(RSVP_DBG_ERROR, "malloc memory fail.");
        return RSVP_MSG_REFUSED;
    }
    // From here on the list holds the node. The later refusals do not free it, so the leaf stays
    // with msg, and whoever releases the record has to release the list.
    RSVP_ListPushBack(msg->pathErr.s2lList, firstLeaf);

    RSVP_DECODE_CTX_S ctx{};
    RSVP_WALK_S walk = RSVP_WalkInto(objects, kPathErrTable, msg, &ctx, local);
    if (walk.end == RSVP_WALK_AT_FAILURE) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Decode PathErrMsg object failed. type is %d.", walk.object.head.classNum);
        return RSVP_MSG_REFUSED;
    }
    if (walk.end == RSVP_WALK_BAD_HEAD) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
        RSVP_TRACE(RSVP_DBG_ERROR, kBadLength);
        return RSVP_MSG_REFUSED;
    }
    if (!HasPathErrKeys(ctx)) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_MANDATORY, local);
        return RSVP_MSG_REFUSED;
    }
    // Reached only on success. After a refusal msg->mask keeps what it held before, unlike in the
    // first pass.
    msg->mask = ctx.mask;
    return RSVP_OK;
}

uint32_t RSVP_CheckMaskForResvErrMsg(const RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_CheckMaskByStyle(RSVP_HAS_SESSION | RSVP_HAS_HOP | RSVP_HAS_ERROR_SPEC | RSVP_HAS_STYLE, ctx, local);
}

// Records and logs the object but returns RSVP_OK, so the walk goes on and a misplaced object does
// not cost the message.
static uint32_t PassUnexpected(RSVP_OBJECT_S object, RSVP_COMM_MSG_S *, RSVP_DECODE_CTX_S *, RSVP_LOCAL_DATA_S *local)
{
    RSVP_RecordRcvPacket(RSVP_ERRPKT_OBJECT, local);
    RSVP_TRACE(RSVP_DBG_ERROR, "Invalid obj in resverr msg(ClassNum = %d).\r\n", object.head.classNum);
    return RSVP_OK;
}
static uint32_t DecodeOtherInResvErr(RSVP_OBJECT_S object, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                                     RSVP_LOCAL_DATA_S *local)
{
    return RSVP_IsKnownClass(object.head.classNum)
               ? PassUnexpected(object, msg, ctx, local)
               : RSVP_DecodeUnknownObj(object.body, object.head, &msg->unknownList, ctx, local);
}

// clang-format off
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_COMM_MSG_S>> kResvErrPartRows[] = {
    ROW(SESSION,           RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeSessionObj, resv.session)),
    ROW(HOP,               RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeHopObj, resv.hop)),
    ROW(STYLE,             RSVP_LAST, 0, RSVP_INTO(RSVP_DecodeStyleObj, resv.style)),
    ROW(MESSAGE_ID,        RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeLeadingMsgId, resv.messageId)),
    ROW(INTEGRITY,         RSVP_EACH, RSVP_HAS_INTEGRITY, nullptr),
    ROW(ERROR_SPEC,        RSVP_EACH, RSVP_HAS_ERROR_SPEC, nullptr),
    ROW(MESSAGE_ID_ACK,    RSVP_EACH, RSVP_HAS_MESSAGE_ID_ACK, nullptr),
    ROW(TIME_VALUES,       RSVP_EACH, 0, PassUnexpected),
    ROW(SENDER_TEMPLATE,   RSVP_EACH, 0, PassUnexpected),
    ROW(SENDER_TSPEC,      RSVP_EACH, 0, PassUnexpected),
    ROW(ADSPEC,            RSVP_EACH, 0, PassUnexpected),
    ROW(RESV_CONFIRM,      RSVP_EACH, 0, PassUnexpected),
    ROW(LABEL_REQUEST,     RSVP_EACH, 0, PassUnexpected),
    ROW(ERO,               RSVP_EACH, 0, PassUnexpected),
    ROW(HELLO,             RSVP_EACH, 0, PassUnexpected),
    ROW(MESSAGE_ID_LIST,   RSVP_EACH, 0, PassUnexpected),
    ROW(DETOUR,            RSVP_EACH, 0, PassUnexpected),
    ROW(DIFFSERV,          RSVP_EACH, 0, PassUnexpected),
    ROW(CLASSTYPE,         RSVP_EACH, 0, PassUnexpected),
    ROW(FAST_REROUTE,      RSVP_EACH, 0, PassUnexpected),
    ROW(SESSION_ATTRIBUTE, RSVP_EACH, 0, PassUnexpected),
};
// Rows with neither mark nor handler still matter: without them INTEGRITY and the message id
// classes would reach DecodeOtherInResvErr and be recorded as unexpected. STYLE is RSVP_LAST
// because what follows it is read by another table.
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_COMM_MSG_S>> kResvErrRows[] = {
    ROW(SESSION,        RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeSessionObj, resv.session)),
    ROW(HOP,            RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeHopObj, resv.hop)),
    ROW(ERROR_SPEC,     RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeErrSpecObj, resv.errorSpec)),
    ROW(STYLE,          RSVP_LAST, 0, RSVP_INTO(RSVP_DecodeStyleObj, resv.style)),
    ROW(INTEGRITY,      RSVP_EACH, 0, nullptr),
    ROW(MESSAGE_ID,     RSVP_EACH, 0, nullptr),
    ROW(MESSAGE_ID_ACK, RSVP_EACH, 0, nullptr),
};
// clang-format on
static constexpr auto kResvErrPartTable = RSVP_BuildObjTable(kResvErrPartRows, "resverr", nullptr, true);
static constexpr auto kResvErrTable = RSVP_BuildObjTable(kResvErrRows, "resverr", DecodeOtherInResvErr, true);

// False when something could not be read. What stands in front of it is kept.
static bool DecodeResvErr(RSVP_READER_S objects, const RSVP_OBJ_TABLE_S<RSVP_OBJ_HANDLER<RSVP_COMM_MSG_S>> &table,
                          RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    // Reaching the end here means that no STYLE was met, since STYLE would have stopped the walk.
    // That counts as read; the callers find the missing style through the mask.
    RSVP_WALK_S walk = RSVP_WalkInto(objects, table, msg, ctx, local);
    if (walk.end == RSVP_WALK_DONE)
        return true;
    size_t left = RSVP_Left(walk.rest);
    // The walk stopped on purpose at STYLE, so it has not looked at the bytes behind. A remainder
    // too short for one object head is therefore recorded here as a length error.
    bool isCutBehindStyle = walk.end == RSVP_WALK_AT_LAST && left != 0 && left < sizeof(RSVP_OBJ_HEAD_S);
    if (walk.end == RSVP_WALK_BAD_HEAD || isCutBehindStyle)
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
    // The order matters: the search gets walk.rest by address and may move it, and only then is
    // the remainder handed on. If nothing remains, RSVP_DecodeFlowDesc refuses the length of 0.
    if (walk.end == RSVP_WALK_AT_LAST &&
        RSVP_FindFlowDescriptors(&walk.rest, &walk.object, RSVP_MSG_RESVERR, RSVP_ERRPKT_LENGTH, local) == RSVP_OK &&
        RSVP_DecodeFlowDesc(walk.rest.next, static_cast<int32_t>(RSVP_Left(walk.rest)), msg, RSVP_MSG_RESVERR, ctx,
                            local) == RSVP_OK)
        return true;
    RSVP_TRACE(RSVP_DBG_ERROR, "process obj in resverr msg fail(ClassNum = %d).", walk.object.head.classNum);
    return false;
}

// Strict where the full pass is lenient: the mandatory objects must be there and the flow
// descriptors must be readable too.
uint32_t RSVP_DecodeResvErrMsgPart(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({objects, msg, local}))
        return RSVP_ERR;
    RSVP_DECODE_CTX_S ctx{};
    msg->head.msgType = RSVP_MSG_RESVERR;
    bool isDecoded = DecodeResvErr(RSVP_ObjectArea(objects, length), kResvErrPartTable, msg, &ctx, local);
    msg->mask = ctx.mask;
    if ((ctx.mask.words[0] & RSVP_RESVERR_MANDATORY) != RSVP_RESVERR_MANDATORY) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_MANDATORY, local);
        return RSVP_MSG_REFUSED;
    }
    return isDecoded ? RSVP_OK : RSVP_MSG_REFUSED;
}

uint32_t RSVP_DecodeResvErrMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({packet, msg, local}))
        return RSVP_ERR;
    RSVP_DECODE_CTX_S ctx{};
    RSVP_READER_S objects{};
    if (RSVP_OpenInto(packet, length, RSVP_MSG_RESVERR, msg, &objects))
        (void)DecodeResvErr(objects, kResvErrTable, msg, &ctx, local);
    uint32_t result = RSVP_CheckMaskForResvErrMsg(&ctx, local);
    msg->mask = ctx.mask;
    return result;
}
