#include "basic/codec/rsvp_bas_decode_resvpart.h"

#include "basic/codec/rsvp_bas_decode.h"
#include "basic/codec/rsvp_bas_decode_basobj.h"
#include "basic/codec/rsvp_bas_decode_msg.h"
#include "basic/codec/rsvp_bas_decode_resv.h"
#include "basic/codec/rsvp_bas_decode_walk.h"
#include "basic/codec/rsvp_bas_encdec_p2mp.h"
#include "include/rsvp_type_packet.h"

static constexpr RSVP_SOURCE_S kSource{1167, "rsvp_bas_decode_resvpart"};

uint32_t RSVP_DecodeResvObj(RSVP_OBJ_HEAD_S head, RSVP_RESV_DECODE_INFO_S *info, RSVP_DECODE_CTX_S *ctx,
                            const uint8_t *body, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, ctx, body, local}))
        return RSVP_ERR;
    switch (head.classNum) {
    case RSVP_CLASS_SESSION:
        return RSVP_TakeSession({head, body}, &info->session, ctx, local);
    case RSVP_CLASS_HOP:
        return RSVP_TakeHop({head, body}, &info->hop, ctx, local);
    case RSVP_CLASS_TIME_VALUES:
        return RSVP_DecodeTimeValuesObj(body, head, &info->refreshPeriod, ctx, local);
    case RSVP_CLASS_STYLE:
        return RSVP_DecodeStyleObj(body, head, &info->style, ctx, local);
    case RSVP_CLASS_INTEGRITY:
        RSVP_MarkPresent(ctx, RSVP_HAS_INTEGRITY);
        return RSVP_OK;
    case RSVP_CLASS_MESSAGE_ID_ACK:
        RSVP_MarkPresent(ctx, RSVP_HAS_MESSAGE_ID_ACK);
        return RSVP_OK;
    case RSVP_CLASS_MESSAGE_ID:
        if (!RSVP_IsLeading(ctx))
            return RSVP_MSG_REFUSED;
        return RSVP_DecodeMsgIdObj(body, head, &info->messageId, ctx, local);
    case RSVP_CLASS_ERROR_SPEC:
    case RSVP_CLASS_SENDER_TEMPLATE:
    case RSVP_CLASS_SENDER_TSPEC:
    case RSVP_CLASS_ADSPEC:
    case RSVP_CLASS_LABEL_REQUEST:
    case RSVP_CLASS_ERO:
    case RSVP_CLASS_HELLO:
    case RSVP_CLASS_MESSAGE_ID_LIST:
    case RSVP_CLASS_UPSTREAM_LABEL:
    case RSVP_CLASS_PROTECTION:
    case RSVP_CLASS_DETOUR:
    case RSVP_CLASS_CHALLENGE:
    case RSVP_CLASS_DIFFSERV:
    case RSVP_CLASS_CLASSTYPE:
    case RSVP_CLASS_EXT_CLASSTYPE:
    case RSVP_CLASS_FAST_REROUTE:
    case RSVP_CLASS_SESSION_ATTRIBUTE:
        RSVP_RecordRcvPacket(RSVP_ERRPKT_OBJECT, local);
        RSVP_TRACE(RSVP_DBG_OBJECT, "Invalid obj in resv msg (classNum=0x%x)!\r\n", head.classNum);
        return RSVP_OK;
    default:
        return RSVP_OK;
    }
}

// A walk over flow descriptors. Positions are counted from the IP header, as the entries keep them.
struct FLOW_WALK_S {
    RSVP_RESV_DECODE_INFO_S *info;
    RSVP_DECODE_CTX_S *ctx;
    const char *style;    // for the log
    bool isTear;          // of a ResvTear, which may leave FLOWSPEC out
    const uint8_t *start; // stands at 'startAt'
    uint32_t startAt;
    RSVP_RESV_FLOW_INFO_S *current; // null until the first sender
    uint32_t flowSpecs;
    uint32_t filters;
    uint32_t labels;
    bool awaitsFilter;  // a FLOWSPEC has come, its FILTER_SPEC not yet
    bool isFilterTaken; // fixed filter: the current entry has its sender
};
using FLOW_HANDLER = uint32_t(RSVP_OBJECT_S object, FLOW_WALK_S *flow, RSVP_LOCAL_DATA_S *local);

static uint32_t PositionOf(const uint8_t *at, const FLOW_WALK_S *flow)
{
    return flow->startAt + static_cast<uint32_t>(at - flow->start);
}
static uint32_t PositionOf(RSVP_OBJECT_S object, const FLOW_WALK_S *flow)
{
    return PositionOf(object.body - sizeof(object.head), flow);
}

// The part of a sender ends where the next one begins.
static void CloseEntry(FLOW_WALK_S *flow, uint32_t endAt)
{
    if (flow->current)
        flow->current->length = static_cast<uint16_t>(endAt - flow->current->offset);
}

static uint32_t OpenEntry(uint32_t position, RSVP_RESV_DECODE_INFO_S *info, RSVP_RESV_FLOW_INFO_S **current)
{
    if (info->nextFree == info->pool + RSVP_RESV_FLOW_MAX)
        return RSVP_ERR;
    RSVP_RESV_FLOW_INFO_S *entry = info->nextFree++;
    *entry = {};
    entry->offset = static_cast<uint16_t>(position);
    RSVP_ListPushFront(info->flowList, entry);
    *current = entry;
    return RSVP_OK;
}

uint32_t RSVP_DecodeFfFilterSpecWithNoFlowSpec(uint32_t flowSpecCount, uint32_t position, RSVP_RESV_DECODE_INFO_S *info,
                                               RSVP_RESV_FLOW_INFO_S **current, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, current, local}))
        return RSVP_ERR;
    return flowSpecCount != 0 ? RSVP_OK : OpenEntry(position, info, current);
}

static uint32_t DecodeFlowSpec(RSVP_OBJECT_S object, FLOW_WALK_S *flow, RSVP_LOCAL_DATA_S *local)
{
    RSVP_FLOWSPEC_S flowSpec{};
    uint32_t result = RSVP_DecodeFlowSpecObj(object.body, object.head, &flowSpec, flow->ctx, local);
    if (result != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "decode %s style flow spec fail, object is %d.", flow->style, object.head.classNum);
        return result;
    }
    flow->info->flowSpec = flowSpec;
    flow->flowSpecs++;
    flow->awaitsFilter = true;
    flow->isFilterTaken = false;
    return RSVP_OK;
}

static uint32_t DecodeFilterSpec(RSVP_OBJECT_S object, FLOW_WALK_S *flow, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_DecodeFilterSpecObj(object.body, object.head, &flow->current->filterSpec, flow->ctx, local) != RSVP_OK)
        return RSVP_ERR;
    flow->filters++;
    flow->isFilterTaken = true;
    flow->awaitsFilter = false;
    return RSVP_OK;
}

static uint32_t FfFlowSpec(RSVP_OBJECT_S object, FLOW_WALK_S *flow, RSVP_LOCAL_DATA_S *local)
{
    if (flow->awaitsFilter)
        return RSVP_FAIL("no filterspec follow flowspec\r\n");
    uint32_t position = PositionOf(object, flow);
    CloseEntry(flow, position);
    if (OpenEntry(position, flow->info, &flow->current) != RSVP_OK)
        return RSVP_ERR;
    return DecodeFlowSpec(object, flow, local);
}

static uint32_t FfFilterSpec(RSVP_OBJECT_S object, FLOW_WALK_S *flow, RSVP_LOCAL_DATA_S *local)
{
    if (flow->flowSpecs == 0 && !flow->isTear)
        return RSVP_FAIL("filterspec not follow flowspec object\r\n");
    if (flow->isFilterTaken)
        return RSVP_FAIL("Resv style is FF, but more than one filterspec(nums = %d) object follow flowspec object\r\n",
                         flow->filters);
    if (RSVP_DecodeFfFilterSpecWithNoFlowSpec(flow->flowSpecs, PositionOf(object, flow), flow->info, &flow->current,
                                              local) != RSVP_OK)
        return RSVP_ERR;
    return DecodeFilterSpec(object, flow, local);
}

static uint32_t SeFlowSpec(RSVP_OBJECT_S object, FLOW_WALK_S *flow, RSVP_LOCAL_DATA_S *local)
{
    if (flow->awaitsFilter)
        return RSVP_FAIL("no filterspec follow flowspec\r\n");
    if (flow->flowSpecs != 0) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_FLOWSPEC_NUMBER, local);
        return RSVP_FAIL("se style resv msg have more than one flowspec(nums = %d).\r\n", flow->flowSpecs + 1);
    }
    flow->startAt -= object.head.length; // it has been counted among what all senders share
    return DecodeFlowSpec(object, flow, local);
}

static uint32_t SeFilterSpec(RSVP_OBJECT_S object, FLOW_WALK_S *flow, RSVP_LOCAL_DATA_S *local)
{
    if (flow->flowSpecs == 0 && !flow->isTear)
        return RSVP_FAIL("filterspec not follow flowspec object\r\n");
    uint32_t position = PositionOf(object, flow);
    CloseEntry(flow, position);
    if (OpenEntry(position, flow->info, &flow->current) != RSVP_OK)
        return RSVP_ERR;
    return DecodeFilterSpec(object, flow, local);
}

// Each label follows its own sender.
static uint32_t CountLabel(RSVP_OBJECT_S, FLOW_WALK_S *flow, RSVP_LOCAL_DATA_S *)
{
    if (++flow->labels != flow->filters)
        return RSVP_ERR;
    RSVP_MarkPresent(flow->ctx, RSVP_HAS_LABEL);
    return RSVP_OK;
}

static uint32_t AddLeaf(RSVP_OBJECT_S object, FLOW_WALK_S *flow, RSVP_LOCAL_DATA_S *local)
{
    if (!flow->current) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_MANDATORY, local);
        return RSVP_ERR;
    }
    auto *leaf = RSVP_New<RSVP_S2L_FLOW_NODE_S>(RSVP_MEM_SIGNAL, local);
    if (!leaf)
        return RSVP_ERR;
    RSVP_ListPushBack(flow->current->s2lList, leaf);
    uint32_t result = RSVP_P2MP_DecSubLspObj(object.body, object.head, &leaf->destination, flow->ctx, local);
    if (result != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "decode %s style flow spec fail, object is %d.", flow->style, object.head.classNum);
    return result;
}

// clang-format off
#define ROW(object, handler) {RSVP_CLASS_##object, RSVP_EACH, 0, handler}
static constexpr RSVP_OBJ_ROW_S<FLOW_HANDLER> kFfRows[] = {
    ROW(FLOWSPEC,    FfFlowSpec),
    ROW(FILTER_SPEC, FfFilterSpec),
    ROW(LABEL,       CountLabel),
    ROW(S2L_SUB_LSP, AddLeaf),
};
static constexpr RSVP_OBJ_ROW_S<FLOW_HANDLER> kSeRows[] = {
    ROW(FLOWSPEC,    SeFlowSpec),
    ROW(FILTER_SPEC, SeFilterSpec),
    ROW(LABEL,       CountLabel),
    ROW(S2L_SUB_LSP, AddLeaf),
};
#undef ROW
// clang-format on
static constexpr auto kFfTable = RSVP_BuildObjTable(kFfRows, "ff flow desc list", nullptr, true);
static constexpr auto kSeTable = RSVP_BuildObjTable(kSeRows, "se flow desc list", nullptr, true);

static uint32_t DecodeFlows(const RSVP_OBJ_TABLE_S<FLOW_HANDLER> &table, RSVP_READER_S objects, FLOW_WALK_S *flow,
                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({flow->info->nextFree}))
        return RSVP_ERR;
    flow->start = objects.next;
    flow->startAt = flow->info->leadingOffset + flow->info->commonLength;
    RSVP_WALK_S walk =
        RSVP_WalkObjects(objects, table, flow->ctx, local,
                         [&](FLOW_HANDLER *handler, RSVP_OBJECT_S object) { return handler(object, flow, local); });
    if (walk.end == RSVP_WALK_AT_FAILURE)
        return walk.result;
    if (walk.end == RSVP_WALK_BAD_HEAD || RSVP_Left(walk.rest) != 0) { // nothing may be left over here
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
        return RSVP_FAIL("object length is wrong(Length = %d).\r\n", walk.object.head.length);
    }
    CloseEntry(flow, PositionOf(walk.rest.next, flow));
    return RSVP_OK;
}

static bool IsTear(const RSVP_PKT_INFO_S *packet, const RSVP_LOCAL_DATA_S *local)
{
    return (packet ? packet->ucMsgType : local->codec.rcvPacket.msgType) == RSVP_MSG_RESVTEAR;
}

uint32_t RSVP_DecodeFfStyleFlowDescListPart(const RSVP_PKT_INFO_S *packet, const uint8_t *objects, int32_t length,
                                            RSVP_RESV_DECODE_INFO_S *info, RSVP_DECODE_CTX_S *ctx,
                                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({objects, info, ctx, local}))
        return RSVP_ERR;
    FLOW_WALK_S flow{.info = info, .ctx = ctx, .style = "ff", .isTear = IsTear(packet, local)};
    uint32_t result = DecodeFlows(kFfTable, RSVP_ObjectArea(objects, length), &flow, local);
    return result == RSVP_OK && flow.awaitsFilter ? RSVP_FAIL("no filterspec follow flowspec\r\n") : result;
}

uint32_t RSVP_DecodeSeStyleFlowDescListPart(const RSVP_PKT_INFO_S *packet, const uint8_t *objects, int32_t length,
                                            RSVP_RESV_DECODE_INFO_S *info, RSVP_DECODE_CTX_S *ctx,
                                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({objects, info, ctx, local}))
        return RSVP_ERR;
    FLOW_WALK_S flow{.info = info, .ctx = ctx, .style = "se", .isTear = IsTear(packet, local)};
    uint32_t result = DecodeFlows(kSeTable, RSVP_ObjectArea(objects, length), &flow, local);
    return result == RSVP_OK && flow.awaitsFilter ? RSVP_FAIL("no filterspec follow flowspec.") : result;
}

// Behind STYLE. 'shared' bytes lie between the leading objects and 'rest'.
static uint32_t DecodeDescriptors(RSVP_READER_S rest, RSVP_OBJECT_S flowSpec, size_t shared,
                                  RSVP_RESV_DECODE_INFO_S *info, RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    uint32_t result = RSVP_MSG_REFUSED;
    auto left = static_cast<int32_t>(RSVP_Left(rest));
    if (ctx->style == RSVP_STYLE_FF) {
        info->commonLength = static_cast<uint16_t>(shared);
        result = RSVP_DecodeFfStyleFlowDescListPart(nullptr, rest.next, left, info, ctx, local);
    } else if (ctx->style == RSVP_STYLE_SE) {
        info->commonLength = static_cast<uint16_t>(shared + flowSpec.head.length);
        result = RSVP_DecodeSeStyleFlowDescListPart(nullptr, rest.next, left, info, ctx, local);
    }
    if (result == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "decode resv msg fail(ErrCode = %d).\r\n", result);
    (void)RSVP_CheckMaskForResvMsg(ctx, local); // tells what else is missing
    return RSVP_FAIL("Error was happen when Decode obj of RESV msg part!\r\n");
}

static constexpr RSVP_OBJ_ROW_S<decltype(RSVP_DecodeResvObj)> kHeadRows[] = {
    {RSVP_CLASS_STYLE, RSVP_LAST, 0, RSVP_DecodeResvObj}, // flow descriptors follow
};
static constexpr auto kHeadTable = RSVP_BuildObjTable(kHeadRows, "resv", RSVP_DecodeResvObj);

// 'last' is the object at which a refused message was given up.
static uint32_t DecodePart(RSVP_READER_S area, size_t leading, RSVP_RESV_DECODE_INFO_S *info, RSVP_DECODE_CTX_S *ctx,
                           RSVP_OBJECT_S *last, RSVP_LOCAL_DATA_S *local)
{
    RSVP_WALK_S walk =
        RSVP_WalkObjects(area, kHeadTable, ctx, local, [&](auto *handler, RSVP_OBJECT_S object) -> uint32_t {
            uint32_t result = handler(object.head, info, ctx, object.body, local);
            return result == RSVP_MSG_REFUSED ? RSVP_STOP_WALK : result;
        });
    *last = walk.object;
    if (walk.end == RSVP_WALK_AT_FAILURE)
        return RSVP_MSG_REFUSED;
    if (walk.end == RSVP_WALK_BAD_HEAD) {
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
        RSVP_TRACE(RSVP_DBG_ERROR, "wrong object length:%d.\r\n", walk.object.head.length);
        return RSVP_MSG_REFUSED;
    }
    if (walk.end == RSVP_WALK_AT_LAST) {
        RSVP_READER_S rest = walk.rest;
        if (RSVP_FindFlowDescriptors(&rest, last, RSVP_MSG_RESV, RSVP_ERRPKT_LENGTH, local) != RSVP_OK)
            return RSVP_MSG_REFUSED;
        size_t shared = static_cast<size_t>(rest.next - area.next) - leading;
        if (DecodeDescriptors(rest, *last, shared, info, ctx, local) != RSVP_OK)
            return RSVP_MSG_REFUSED;
    }

    uint32_t result = RSVP_CheckMaskForResvMsg(ctx, local);
    if (walk.result == RSVP_OK)
        return result;
    RSVP_TRACE(RSVP_DBG_ERROR, "Error was happen when Decode obj of RESV msg part!\r\n");
    return RSVP_MSG_REFUSED;
}

uint32_t RSVP_DecodeResvMsgPart(const uint8_t *objects, int32_t length, RSVP_RESV_DECODE_INFO_S *info,
                                RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kForResvErr = RSVP_RESVERR_MANDATORY & ~RSVP_HAS_ERROR_SPEC;
    if (RSVP_AnyNull({objects, info, ctx, local}))
        return RSVP_ERR;
    RSVP_READER_S area = RSVP_ObjectArea(objects, length);
    size_t leading = RSVP_LeadingLength(area);
    info->leadingOffset = static_cast<uint16_t>(info->leadingOffset + leading);

    RSVP_OBJECT_S last{};
    uint32_t result = DecodePart(area, leading, info, ctx, &last, local);
    if (result != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "process obj in resv msg fail(ClassNum = %d).", last.head.classNum);
    if ((ctx->mask.words[0] & kForResvErr) != kForResvErr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Object lost in msg(Mask = %d).", ctx->mask.words[0]);
        ctx->isAnswered = 0; // a ResvErr could not be formed
    }
    return result;
}
