#include "basic/codec/rsvp_bas_decode_tear.h"

#include "basic/codec/rsvp_bas_decode.h"
#include "basic/codec/rsvp_bas_decode_basobj.h"
#include "basic/codec/rsvp_bas_decode_flowdesc.h"
#include "basic/codec/rsvp_bas_decode_msg.h"
#include "basic/codec/rsvp_bas_decode_resv.h"
#include "basic/codec/rsvp_bas_decode_resvpart.h"
#include "include/rsvp_assert.h"

static constexpr RSVP_SOURCE_S kSource{1206, "rsvp_bas_decode_tear"};

// clang-format off
#define ROW(object, rule, marks, handler) {RSVP_CLASS_##object, rule, marks, handler}
#define PASS(object) {RSVP_CLASS_##object, RSVP_EACH, 0, nullptr}
// clang-format on

static bool HasPathKeys(const RSVP_DECODE_CTX_S &ctx)
{
    static constexpr uint32_t kKeys = RSVP_HAS_SESSION | RSVP_HAS_HOP | RSVP_HAS_SENDER_TEMPLATE;
    return (ctx.mask.words[0] & kKeys) == kKeys;
}

static uint32_t PassOther(RSVP_OBJECT_S object, RSVP_COMM_MSG_S *, RSVP_DECODE_CTX_S *, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_OBJECT, "This Obj should exist in PathTear message(ClassNum = %d)", object.head.classNum);
    return RSVP_OK;
}

// clang-format off
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_COMM_MSG_S>> kPathTearPartRows[] = {
    ROW(SESSION,         RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeSessionObj, pathTear.session)),
    ROW(HOP,             RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeHopObj, pathTear.hop)),
    ROW(SENDER_TEMPLATE, RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeSenderTemplateObj, pathTear.senderTemplate)),
    ROW(MESSAGE_ID,      RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeLeadingMsgId, pathTear.messageId)),
    ROW(INTEGRITY,       RSVP_EACH, RSVP_HAS_INTEGRITY, nullptr),
    ROW(MESSAGE_ID_ACK,  RSVP_EACH, RSVP_HAS_MESSAGE_ID_ACK, nullptr),
    PASS(NULL), PASS(TIME_VALUES), PASS(ERROR_SPEC), PASS(SCOPE), PASS(STYLE), PASS(FLOWSPEC), PASS(FILTER_SPEC),
    PASS(SENDER_TSPEC), PASS(ADSPEC), PASS(POLICY_DATA), PASS(RESV_CONFIRM), PASS(LABEL), PASS(LABEL_REQUEST),
    PASS(ERO), PASS(HELLO), PASS(MESSAGE_ID_LIST), PASS(UPSTREAM_LABEL), PASS(S2L_SUB_LSP), PASS(DETOUR),
    PASS(DIFFSERV), PASS(FAST_REROUTE), PASS(SESSION_ATTRIBUTE),
};
// clang-format on
static constexpr auto kPathTearPartTable = RSVP_BuildObjTable(kPathTearPartRows, "pathtear", PassOther, true);

uint32_t RSVP_DecodePathTearMsgPart(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({objects, msg, local}))
        return RSVP_ERR;
    RSVP_DECODE_CTX_S ctx{};
    RSVP_WALK_S walk = RSVP_WalkInto(RSVP_ObjectArea(objects, length), kPathTearPartTable, msg, &ctx, local);
    msg->mask = ctx.mask;
    if (walk.end == RSVP_WALK_DONE && HasPathKeys(ctx))
        return RSVP_OK;
    if (walk.end == RSVP_WALK_BAD_HEAD) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
    } else if (walk.end == RSVP_WALK_DONE) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_MANDATORY, local);
        RSVP_TRACE(RSVP_DBG_ERROR, "Mandatory object lost in PathTear message(ObjMask = %d).", ctx.mask.words[0]);
    }
    RSVP_TRACE(RSVP_DBG_ERROR, "process obj in pathtear msg fail(ClassNum = %d).", walk.object.head.classNum);
    return RSVP_MSG_REFUSED;
}

static uint32_t DecodeTearSession(RSVP_OBJECT_S object, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                                  RSVP_LOCAL_DATA_S *local)
{
    return RSVP_DecodeSessionOfLeaves(object, &msg->pathTear.session, &msg->pathTear.s2lList, ctx, local);
}
static uint32_t DecodeTearLeaf(RSVP_OBJECT_S object, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                               RSVP_LOCAL_DATA_S *local)
{
    return RSVP_DecodeNextLeaf(object, &msg->pathTear.s2lList, ctx, local);
}
uint32_t RSVP_DecodePathTearMsgForDefault(const uint8_t *body, RSVP_OBJ_HEAD_S head, RSVP_COMM_MSG_S *msg,
                                          RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, msg, ctx, local}))
        return RSVP_ERR;
    uint8_t &flag = msg->pathTear.diagnoseFlag;
    RSVP_TRACE(RSVP_DBG_EVENT, "Decode Path Tear Msg For Default: ClassNum[%u] DiangnoseFlag[%u]", head.classNum, flag);
    return head.classNum == RSVP_CLASS_PRIVATE && head.cType == RSVP_PRIVATE_ORLU
               ? RSVP_DecDiagnoseInfoObj(body, head, &flag, ctx, local)
               : RSVP_DecodeUnknownObj(body, head, &msg->unknownList, ctx, local);
}

static uint32_t DecodeOtherInPathTear(RSVP_OBJECT_S object, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                                      RSVP_LOCAL_DATA_S *local)
{
    return RSVP_IsKnownClass(object.head.classNum)
               ? RSVP_OK
               : RSVP_DecodePathTearMsgForDefault(object.body, object.head, msg, ctx, local);
}

// clang-format off
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_COMM_MSG_S>> kPathTearRows[] = {
    ROW(SESSION,         RSVP_EACH, 0, DecodeTearSession),
    ROW(HOP,             RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeHopObj, pathTear.hop)),
    ROW(SENDER_TEMPLATE, RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeSenderTemplateObj, pathTear.senderTemplate)),
    ROW(MESSAGE_ID,      RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeMsgIdObj, pathTear.messageId)),
    ROW(S2L_SUB_LSP,     RSVP_EACH, 0, DecodeTearLeaf),
    ROW(SERO,            RSVP_EACH, 0, nullptr),
};
// clang-format on
static constexpr auto kPathTearTable = RSVP_BuildObjTable(kPathTearRows, "pathtear", DecodeOtherInPathTear, true);

uint32_t RSVP_DecodePathTearMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    static constexpr char kRefused[] = "decode path tear msg fail, object is %d.";
    if (RSVP_AnyNull({packet, msg, local}))
        return RSVP_ERR;
    RSVP_READER_S objects{};
    if (!RSVP_OpenInto(packet, length, RSVP_MSG_PATHTEAR, msg, &objects)) {
        RSVP_TRACE(RSVP_DBG_ERROR, kRefused, 0);
        return RSVP_MSG_REFUSED;
    }
    auto *firstLeaf = RSVP_New<RSVP_S2L_DESC_NODE_S>(RSVP_MEM_SIGNAL, local);
    if (!firstLeaf) {
        RSVP_TRACE(RSVP_DBG_ERROR, "malloc memory failed.");
        return RSVP_MSG_REFUSED;
    }
    RSVP_ListPushBack(msg->pathTear.s2lList, firstLeaf);

    RSVP_DECODE_CTX_S ctx{};
    RSVP_WALK_S walk = RSVP_WalkInto(objects, kPathTearTable, msg, &ctx, local);
    if (walk.end == RSVP_WALK_DONE && HasPathKeys(ctx)) {
        msg->mask = ctx.mask;
        return RSVP_OK;
    }
    if (walk.end != RSVP_WALK_AT_FAILURE)
        RSVP_RecordRcvPacket(walk.end == RSVP_WALK_BAD_HEAD ? RSVP_ERRPKT_LENGTH : RSVP_ERRPKT_MANDATORY, local);
    RSVP_TRACE(RSVP_DBG_ERROR, kRefused, walk.object.head.classNum);
    return RSVP_MSG_REFUSED;
}

uint32_t RSVP_CheckMaskForResvTearMsg(const RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_CheckMaskByStyle(RSVP_HAS_SESSION | RSVP_HAS_HOP | RSVP_HAS_STYLE, ctx, local);
}

// clang-format off
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_RESV_DECODE_INFO_S>> kResvTearPartRows[] = {
    ROW(SESSION,        RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeSessionObj, session)),
    ROW(HOP,            RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeHopObj, hop)),
    ROW(STYLE,          RSVP_LAST, 0, RSVP_INTO(RSVP_DecodeStyleObj, style)),
    ROW(MESSAGE_ID,     RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeLeadingMsgId, messageId)),
    ROW(INTEGRITY,      RSVP_EACH, RSVP_HAS_INTEGRITY, nullptr),
    ROW(MESSAGE_ID_ACK, RSVP_EACH, RSVP_HAS_MESSAGE_ID_ACK, nullptr),
};
// clang-format on
static constexpr auto kResvTearPartTable = RSVP_BuildObjTable(kResvTearPartRows, "resvtear", nullptr, true);

static uint32_t DecodeSenders(const RSVP_PKT_INFO_S *packet, RSVP_WALK_S *walk, RSVP_RESV_DECODE_INFO_S *info,
                              RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_FindFlowDescriptors(&walk->rest, &walk->object, RSVP_MSG_RESVTEAR, RSVP_ERRPKT_LENGTH, local) != RSVP_OK)
        return RSVP_ERR;
    auto *decodeList =
        ctx->style == RSVP_STYLE_FF ? RSVP_DecodeFfStyleFlowDescListPart : RSVP_DecodeSeStyleFlowDescListPart;
    auto left = static_cast<int32_t>(RSVP_Left(walk->rest));
    uint32_t result = decodeList(packet, walk->rest.next, left, info, ctx, local);
    if (result != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_OBJECT, "decode flowspec fail(ErrCode = %d).\r\n", result);
    return result;
}

uint32_t RSVP_DecodeResvTearMsgPart(const RSVP_PKT_INFO_S *packet, const uint8_t *objects, int32_t length,
                                    RSVP_RESV_DECODE_INFO_S *info, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({packet, objects, info, ctx, local}))
        return RSVP_ERR;
    info->flowList = {};
    RSVP_WALK_S walk = RSVP_WalkInto(RSVP_ObjectArea(objects, length), kResvTearPartTable, info, ctx, local);
    if (walk.end == RSVP_WALK_AT_FAILURE)
        return RSVP_MSG_REFUSED;
    if (walk.end == RSVP_WALK_BAD_HEAD) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
        RSVP_TRACE(RSVP_DBG_ERROR, "wrong object length(Length = %d).\r\n", walk.object.head.length);
        return RSVP_MSG_REFUSED;
    }
    if (walk.end == RSVP_WALK_AT_LAST && DecodeSenders(packet, &walk, info, ctx, local) != RSVP_OK)
        return RSVP_MSG_REFUSED;
    return RSVP_CheckMaskForResvTearMsg(ctx, local);
}

static uint32_t DecodeOtherInResvTear(RSVP_OBJECT_S object, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                                      RSVP_LOCAL_DATA_S *local)
{
    return RSVP_IsKnownClass(object.head.classNum)
               ? RSVP_OK
               : RSVP_DecodeDownReasonOrUnknown(object, &msg->resvTear.downReason, msg, ctx, local);
}

// clang-format off
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_COMM_MSG_S>> kResvTearRows[] = {
    ROW(SESSION, RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeSessionObj, resvTear.session)),
    ROW(HOP,     RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeHopObj, resvTear.hop)),
    ROW(STYLE,   RSVP_LAST, 0, RSVP_INTO(RSVP_DecodeStyleObj, resvTear.style)),
};
// clang-format on
static constexpr auto kResvTearTable = RSVP_BuildObjTable(kResvTearRows, "resvtear", DecodeOtherInResvTear, true);

// Everything up to the check of the mandatory objects.
static uint32_t DecodeResvTear(RSVP_WALK_S *walk, RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx,
                               RSVP_LOCAL_DATA_S *local)
{
    *walk = RSVP_WalkInto(walk->rest, kResvTearTable, msg, ctx, local);
    if (walk->end == RSVP_WALK_BAD_HEAD)
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
    if (walk->end != RSVP_WALK_AT_LAST)
        return walk->end == RSVP_WALK_DONE ? RSVP_OK : RSVP_ERR;
    if (RSVP_FindFlowDescriptors(&walk->rest, &walk->object, RSVP_MSG_RESVTEAR, RSVP_ERRPKT_LENGTH, local) != RSVP_OK)
        return RSVP_ERR;
    uint32_t result = RSVP_DecodeFlowDesc(walk->rest.next, static_cast<int32_t>(RSVP_Left(walk->rest)), msg,
                                          RSVP_MSG_RESVTEAR, ctx, local);
    return result == RSVP_OK ? RSVP_OK : RSVP_FAIL("Decode flowDiscriptor failed(ErrCode = %d).", result);
}

uint32_t RSVP_DecodeResvTearMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({packet, msg, local}))
        return RSVP_ERR;
    RSVP_DECODE_CTX_S ctx{};
    RSVP_WALK_S walk{};
    if (!RSVP_OpenInto(packet, length, RSVP_MSG_RESVTEAR, msg, &walk.rest))
        (void)RSVP_ASSERT("Check length failed: %u.", length);
    else if (DecodeResvTear(&walk, msg, &ctx, local) == RSVP_OK &&
             RSVP_CheckMaskForResvTearMsg(&ctx, local) == RSVP_OK) {
        msg->mask = ctx.mask;
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_ERROR, "decode resv tear msg fail, object is %d.", walk.object.head.classNum);
    return RSVP_MSG_REFUSED;
}
