/*
 * Decodes complete Resv and ResvConf messages into a record. For each type a compile-time table
 * maps object classes to handlers, and the walk runs the objects through it until STYLE, behind
 * which the flow descriptors are located and decoded separately. A Resv then passes its
 * message-wide LSP attributes on to the senders and is checked for mandatory objects, while a
 * ResvConf must only show a session and a filter. Handlers share the decode context, whose
 * presence mask is copied into the record once decoding is over.
 */
#include "basic/codec/rsvp_bas_decode_resvmsg.h"

#include "basic/codec/rsvp_bas_decode_basobj.h"
#include "basic/codec/rsvp_bas_decode_flowdesc.h"
#include "basic/codec/rsvp_bas_decode_gmpls.h"
#include "basic/codec/rsvp_bas_decode_msg.h"
#include "basic/codec/rsvp_bas_decode_resv.h"
#include "include/rsvp_type_packet.h"

static constexpr RSVP_SOURCE_S kSource{1167, "rsvp_bas_decode_resvmsg"};

// Handlers receive a single target, so this pairs the record with the attributes that have to
// wait: they can be handed to the senders only after the flow descriptors have been built.
struct RESV_DECODE_S {
    RSVP_COMM_MSG_S *msg;
    RSVP_LSP_ATTR_INFO_S attributes; // of the message, for all its senders; freed when it is decoded
};

// Supplies the fixed 0 argument, which gives the decoder the parameter list that RSVP_INTO is used
// with in the table.
static uint32_t DecodeAdminStatus(const uint8_t *body, RSVP_OBJ_HEAD_S head, uint32_t *adminStatus,
                                  RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_DecodeGmplsAdminStatusObj(body, head, adminStatus, ctx, 0, local);
}

static uint32_t DecodeAttributes(RSVP_OBJECT_S object, RESV_DECODE_S *resv, RSVP_DECODE_CTX_S *ctx,
                                 RSVP_LOCAL_DATA_S *local)
{
    RSVP_SLIST_S<RSVP_UNKNOWN_OBJ_S> *unknownList = &resv->msg->unknownList;
    // The first object of C-type 1 that decodes well becomes the message's own. The bit is set
    // only on success, so a refused one does not make the next count as a repeat.
    if (object.head.cType == 1 && !RSVP_IsPresent(ctx, RSVP_HAS_LSP_ATTRIBUTES))
        return RSVP_DecodeLspAttributesObj(object.body, object.head, &resv->attributes, unknownList, &ctx->mask, local);
    return RSVP_DecodeFurtherLspAttributes(object.body, object.head, unknownList, ctx, local);
}

// Counts an object that has no place in a Resv, then returns RSVP_OK so that its presence alone
// does not fail the message.
static uint32_t PassUnexpected(RSVP_OBJECT_S, RESV_DECODE_S *, RSVP_DECODE_CTX_S *, RSVP_LOCAL_DATA_S *local)
{
    RSVP_RecordRcvPacket(RSVP_ERRPKT_OBJECT, local);
    return RSVP_OK;
}

// clang-format off
#define ROW(object, rule, handler) {RSVP_CLASS_##object, rule, 0, handler}
// The macro sets the marks column to 0 throughout, leaving it to the handlers to set presence
// bits. STYLE has the rule RSVP_LAST because the objects behind it belong to flow descriptors and
// repeat for each sender. Classes without a row go to the unknown list of the record.
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RESV_DECODE_S>> kResvRows[] = {
    ROW(SESSION,           RSVP_EACH, RSVP_INTO(RSVP_DecodeSessionObj, msg->resv.session)),
    ROW(HOP,               RSVP_EACH, RSVP_INTO(RSVP_DecodeHopObj, msg->resv.hop)),
    ROW(TIME_VALUES,       RSVP_EACH, RSVP_INTO(RSVP_DecodeTimeValuesObj, msg->resv.refreshPeriod)),
    ROW(STYLE,             RSVP_LAST, RSVP_INTO(RSVP_DecodeStyleObj, msg->resv.style)),
    ROW(RESV_CONFIRM,      RSVP_EACH, RSVP_INTO(RSVP_DecodeResvConfObj, msg->resv.confirmReceiver)),
    ROW(NOTIFY_REQUEST,    RSVP_EACH, RSVP_INTO(RSVP_DecodeGmplsNotifyRequestObj, msg->resv.notifyNode)),
    ROW(ADMIN_STATUS,      RSVP_EACH, RSVP_INTO(DecodeAdminStatus, msg->resv.adminStatus)),
    ROW(LSP_ATTRIBUTES,    RSVP_EACH, DecodeAttributes),
    ROW(NULL,              RSVP_EACH, nullptr),
    ROW(INTEGRITY,         RSVP_EACH, nullptr), // this and the identifiers are the neighbour side's
    ROW(MESSAGE_ID,        RSVP_EACH, nullptr),
    ROW(MESSAGE_ID_ACK,    RSVP_EACH, nullptr),
    ROW(SCOPE,             RSVP_EACH, nullptr),
    ROW(POLICY_DATA,       RSVP_EACH, nullptr),
    ROW(ERROR_SPEC,        RSVP_EACH, PassUnexpected),
    ROW(SENDER_TEMPLATE,   RSVP_EACH, PassUnexpected),
    ROW(SENDER_TSPEC,      RSVP_EACH, PassUnexpected),
    ROW(ADSPEC,            RSVP_EACH, PassUnexpected),
    ROW(LABEL_REQUEST,     RSVP_EACH, PassUnexpected),
    ROW(ERO,               RSVP_EACH, PassUnexpected),
    ROW(HELLO,             RSVP_EACH, PassUnexpected),
    ROW(MESSAGE_ID_LIST,   RSVP_EACH, PassUnexpected),
    ROW(UPSTREAM_LABEL,    RSVP_EACH, PassUnexpected),
    ROW(PROTECTION,        RSVP_EACH, PassUnexpected),
    ROW(DETOUR,            RSVP_EACH, PassUnexpected),
    ROW(CHALLENGE,         RSVP_EACH, PassUnexpected),
    ROW(DIFFSERV,          RSVP_EACH, PassUnexpected),
    ROW(CLASSTYPE,         RSVP_EACH, PassUnexpected),
    ROW(EXT_CLASSTYPE,     RSVP_EACH, PassUnexpected),
    ROW(FAST_REROUTE,      RSVP_EACH, PassUnexpected),
    ROW(SESSION_ATTRIBUTE, RSVP_EACH, PassUnexpected),
};
#undef ROW
// clang-format on
static constexpr auto kResvTable =
    RSVP_BuildObjTable(kResvRows, "resv", RSVP_INTO(RSVP_DecodeUnknownObj, msg->unknownList));

static uint32_t DecodeResv(const RSVP_READER_S &objects, RESV_DECODE_S *resv, RSVP_DECODE_CTX_S *ctx,
                           RSVP_LOCAL_DATA_S *local)
{
    RSVP_COMM_MSG_S *msg = resv->msg;
    RSVP_WALK_S walk = RSVP_WalkInto(objects, kResvTable, resv, ctx, local);
    // With a bad object head the position of the next object is unknown, so decoding stops here,
    // before the senders' attributes, the mandatory check and the copy of the mask.
    if (walk.end == RSVP_WALK_BAD_HEAD) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_OBJECT, local);
        RSVP_TRACE(RSVP_DBG_ERROR, "Error object length(Length = %d) while decode resv msg.", walk.object.head.length);
        return RSVP_MSG_REFUSED;
    }
    if (walk.end == RSVP_WALK_AT_LAST) {
        if (RSVP_FindFlowDescriptors(&walk.rest, &walk.object, RSVP_MSG_RESV, RSVP_ERRPKT_OBJECT, local) != RSVP_OK)
            return RSVP_MSG_REFUSED;
        uint32_t result = RSVP_DecodeFlowDesc(walk.rest.next, static_cast<int32_t>(RSVP_Left(walk.rest)), msg,
                                              RSVP_MSG_RESV, ctx, local);
        // Flow descriptors depend on the style, so without an accepted STYLE the result is an
        // error whatever RSVP_DecodeFlowDesc returned.
        if (!RSVP_IsPresent(ctx, RSVP_HAS_STYLE))
            result = RSVP_ERR;
        // The failure is kept in walk.result instead of being returned, so the steps below still
        // run and the record still gets its mask.
        if (result != RSVP_OK)
            walk.result = RSVP_FAIL("Decode flowDiscriptor failed(ErrCode = %d).", result);
    }
    // Has to follow the flow descriptors: before them the list has no senders to copy to. The
    // result is ignored, so a sender left without attributes does not refuse the message.
    if (RSVP_IsPresent(ctx, RSVP_HAS_LSP_ATTRIBUTES))
        (void)RSVP_CopyLspAttributeToFilterSpecNode(&resv->attributes, &msg->resv.flowList, local);

    uint32_t result = RSVP_CheckMaskForResvMsg(ctx, local);
    msg->mask = ctx->mask;
    if (result != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Decode Resv message failed in core[ReturnVal = %u]!\r\n", result);
    // A failed walk outranks the mandatory check: if walk.result is an error, the message is
    // refused even when the objects it needs are all present.
    return walk.result == RSVP_OK ? result : RSVP_MSG_REFUSED;
}

uint32_t RSVP_DecodeResvMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({packet, msg, ctx, local}))
        return RSVP_ERR;
    RSVP_READER_S objects{};
    if (!RSVP_OpenInto(packet, length, RSVP_MSG_RESV, msg, &objects)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "wrong buffer len, len=%d", length);
        return RSVP_MSG_REFUSED;
    }
    RSVP_ReadIpAddresses(packet, msg);
    // Starts with a null body, so the release below also fits a message without attributes.
    RESV_DECODE_S resv{msg, {}};
    uint32_t result = DecodeResv(objects, &resv, ctx, local);
    // Runs whether or not decoding succeeded. The senders keep their attributes, because each was
    // given a copy of its own.
    RSVP_Free(&resv.attributes.body, local);
    return result;
}

// Of a ResvConf only the keys count. STYLE tells where its flow descriptors begin.
// clang-format off
#define ROW(object, rule, marks, handler) {RSVP_CLASS_##object, rule, marks, handler}
// INTEGRITY and MESSAGE_ID_ACK have no handler and are only noted in the mask through the marks
// column. STYLE is not decoded either, so unlike in a Resv the style in the context is not set by
// this walk.
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_COMM_MSG_S>> kResvConfRows[] = {
    ROW(SESSION,        RSVP_EACH, 0,                       RSVP_INTO(RSVP_DecodeSessionObj, resvConf.session)),
    ROW(MESSAGE_ID,     RSVP_EACH, 0,                       RSVP_INTO(RSVP_DecodeLeadingMsgId, resvConf.messageId)),
    ROW(INTEGRITY,      RSVP_EACH, RSVP_HAS_INTEGRITY,      nullptr),
    ROW(MESSAGE_ID_ACK, RSVP_EACH, RSVP_HAS_MESSAGE_ID_ACK, nullptr),
    ROW(STYLE,          RSVP_LAST, 0,                       nullptr),
};
#undef ROW
// clang-format on
static constexpr auto kResvConfTable = RSVP_BuildObjTable(kResvConfRows, "resvconf", nullptr, true);

static uint32_t DecodeResvConf(RSVP_READER_S objects, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                               RSVP_LOCAL_DATA_S *local)
{
    RSVP_WALK_S walk = RSVP_WalkInto(objects, kResvConfTable, msg, ctx, local);
    if (walk.end == RSVP_WALK_BAD_HEAD) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
        return RSVP_FAIL("wrong objcet len, len=%d", walk.object.head.length);
    }
    // A message that ends without STYLE is not refused here. It then has no flow descriptors, and
    // the caller's test for the filter catches that.
    if (walk.end != RSVP_WALK_AT_LAST)
        return walk.result == RSVP_OK ? RSVP_OK : RSVP_ERR;
    uint32_t result = RSVP_FindFlowDescriptors(&walk.rest, &walk.object, RSVP_MSG_RESVCONF, RSVP_ERRPKT_LENGTH, local);
    if (result != RSVP_OK)
        return result;
    result = RSVP_DecodeFlowDesc(walk.rest.next, static_cast<int32_t>(RSVP_Left(walk.rest)), msg, RSVP_MSG_RESVCONF,
                                 ctx, local);
    return result == RSVP_OK ? RSVP_OK : RSVP_FAIL("Decode flowDiscriptor failed(ErrCode = %d).", result);
}

uint32_t RSVP_DecodeResvConfMsg(const RSVP_PKT_INFO_S *packet, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({packet, packet ? packet->pucPkt : nullptr, msg, local}))
        return RSVP_ERR;
    // The context lives only for this call, so what later code needs from it must be in the
    // record: the mask is copied below, after failures too.
    RSVP_DECODE_CTX_S ctx{};
    RSVP_READER_S objects{};
    if (!RSVP_OpenInto(packet->pucPkt, packet->usPktLen, RSVP_MSG_RESVCONF, msg, &objects))
        return RSVP_FAIL("wrong buffer len, len=%d", packet->usPktLen);
    uint32_t result = DecodeResvConf(objects, msg, &ctx, local);
    msg->mask = ctx.mask;
    bool hasKeys = RSVP_IsPresent(&ctx, RSVP_HAS_SESSION) && RSVP_IsPresent(&ctx, RSVP_HAS_FILTER_SPEC);
    // Reads as (hasKeys || result != RSVP_OK) ? result : RSVP_ERR. An earlier error keeps its own
    // code, and missing keys turn only a success into RSVP_ERR.
    return hasKeys || result != RSVP_OK ? result : RSVP_ERR;
}
