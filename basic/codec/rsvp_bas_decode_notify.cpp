/*
 * Decodes a Notify by two nested walks. WalkNotify goes over the message with one table and halts
 * at each SESSION; at the first one DecodeList goes over the session's own objects with a second
 * table and reports how many bytes they took, so that the outer walk resumes behind them. Both
 * walks mark into the same context, on which the check for mandatory objects relies. The partial
 * and the whole decoding run through the same functions and differ in their tables and in how they
 * treat a bad object head.
 */
#include "basic/codec/rsvp_bas_decode_notify.h"

#include "basic/codec/rsvp_bas_decode_basobj.h"
#include "basic/codec/rsvp_bas_decode_errmsg.h"
#include "basic/codec/rsvp_bas_decode_gmpls.h"
#include "basic/codec/rsvp_bas_decode_msg.h"

static constexpr RSVP_SOURCE_S kSource{1009, "rsvp_bas_decode_notify"};

// clang-format off
#define ROW(object, rule, marks, handler) {RSVP_CLASS_##object, rule, marks, handler}
// clang-format on
#define PASS(object) ROW(object, RSVP_EACH, 0, nullptr)

// The list of one session ends where the next one begins, and at any object that does not describe a session.
static uint32_t DecodeListedSession(RSVP_OBJECT_S object, RSVP_NOTIFY_PART_S *notify, RSVP_DECODE_CTX_S *ctx,
                                    RSVP_LOCAL_DATA_S *local)
{
    // The mark in the context is what separates the first SESSION from the next, so the list must
    // be entered with a context in which no SESSION is marked yet.
    return RSVP_IsPresent(ctx, RSVP_HAS_SESSION)
               ? RSVP_STOP_WALK
               : RSVP_DecodeSessionObj(object.body, object.head, &notify->session, ctx, local);
}
static uint32_t EndList(RSVP_OBJECT_S, RSVP_NOTIFY_PART_S *, RSVP_DECODE_CTX_S *, RSVP_LOCAL_DATA_S *)
{
    return RSVP_STOP_WALK;
}
static uint32_t DecodeListedStatus(RSVP_OBJECT_S object, RSVP_NOTIFY_PART_S *notify, RSVP_DECODE_CTX_S *ctx,
                                   RSVP_LOCAL_DATA_S *local)
{
    // RSVP_INTO does not fit here, because this decoder takes one more argument in front of
    // 'local'.
    return RSVP_DecodeGmplsAdminStatusObj(object.body, object.head, &notify->adminStatus, ctx, 0, local);
}

// clang-format off
#define LIST_ROWS(adminStatus) \
    ROW(SESSION,         RSVP_EACH, 0, DecodeListedSession), \
    ROW(SENDER_TEMPLATE, RSVP_EACH, 0, RSVP_INTO(RSVP_DecodeSenderTemplateObj, senderTemplate)), \
    ROW(ADMIN_STATUS,    RSVP_EACH, 0, adminStatus), \
    PASS(FLOWSPEC), PASS(FILTER_SPEC), PASS(SENDER_TSPEC), PASS(ADSPEC), PASS(POLICY_DATA), PASS(RESV_CONFIRM), \
    PASS(LABEL), PASS(RRO), PASS(RECOVERY_LABEL), PASS(UPSTREAM_LABEL), PASS(SUGGESTED_LABEL)
// A row without a handler still matters: it says that the class belongs to the list and is passed
// over, whereas a class without a row falls to EndList. The two tables differ only in
// ADMIN_STATUS, which the partial decoding passes over.
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_NOTIFY_PART_S>> kListPartRows[] = {LIST_ROWS(nullptr)};
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_NOTIFY_PART_S>> kListRows[] = {LIST_ROWS(DecodeListedStatus)};
#undef LIST_ROWS
// clang-format on
static constexpr auto kListPartTable = RSVP_BuildObjTable(kListPartRows, "notify session list", EndList, true);
static constexpr auto kListTable = RSVP_BuildObjTable(kListRows, "notify session list", EndList, true);

static uint32_t DecodeList(RSVP_READER_S objects, const RSVP_OBJ_TABLE_S<RSVP_OBJ_HANDLER<RSVP_NOTIFY_PART_S>> &table,
                           RSVP_NOTIFY_PART_S *notify, RSVP_DECODE_CTX_S *ctx, uint16_t *taken,
                           RSVP_LOCAL_DATA_S *local)
{
    RSVP_WALK_S walk = RSVP_WalkInto(objects, table, notify, ctx, local);
    const uint8_t *end = walk.rest.next;
    // RSVP_STOP_WALK is the regular end of a list that has something behind it; any other result
    // comes from a decoder that failed.
    if (walk.end == RSVP_WALK_AT_FAILURE) {
        if (walk.result != RSVP_STOP_WALK)
            return RSVP_ERR;
        // The body pointer is already past the head, so the head is subtracted to leave the whole
        // object to the outer walk. With a SESSION of 16 bytes, a SENDER_TEMPLATE of 12 and then
        // another SESSION, 'end' is 28 bytes behind the start and 'taken' grows by 28.
        end = walk.object.body - sizeof(walk.object.head); // the list ends in front of this object
    } else if (RSVP_Left(walk.rest) != 0) {                // a head that cannot be, or less than a head
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
        return RSVP_ERR;
    }
    *taken = static_cast<uint16_t>(*taken + (end - objects.next));
    return RSVP_OK;
}

uint32_t RSVP_DecodeNotifySessionListPart(const uint8_t *objects, int32_t length, RSVP_NOTIFY_PART_S *notify,
                                          RSVP_DECODE_CTX_S *ctx, uint16_t *taken, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({objects, notify, ctx, taken, local}))
        return RSVP_ERR;
    return DecodeList(RSVP_ObjectArea(objects, length), kListPartTable, notify, ctx, taken, local);
}

uint32_t RSVP_DecodeNotifySessionList(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg,
                                      RSVP_DECODE_CTX_S *ctx, uint16_t *taken, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({objects, msg, ctx, taken, local}))
        return RSVP_ERR;
    return DecodeList(RSVP_ObjectArea(objects, length), kListTable, &msg->notify, ctx, taken, local);
}

// clang-format off
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_COMM_MSG_S>> kPartRows[] = {
    ROW(SESSION,        RSVP_LAST, 0,                       nullptr),
    ROW(MESSAGE_ID,     RSVP_EACH, 0,                       RSVP_INTO(RSVP_DecodeLeadingMsgId, notify.messageId)),
    ROW(INTEGRITY,      RSVP_EACH, RSVP_HAS_INTEGRITY,      nullptr),
    ROW(ERROR_SPEC,     RSVP_EACH, RSVP_HAS_ERROR_SPEC,     nullptr),
    ROW(MESSAGE_ID_ACK, RSVP_EACH, RSVP_HAS_MESSAGE_ID_ACK, nullptr),
};
// ERROR_SPEC is decoded here, while the partial table above only marks it. Either way its mark is
// set, as CheckMandatory needs it.
static constexpr RSVP_OBJ_ROW_S<RSVP_OBJ_HANDLER<RSVP_COMM_MSG_S>> kRows[] = {
    ROW(SESSION,        RSVP_LAST, 0,                       nullptr),
    ROW(ERROR_SPEC,     RSVP_EACH, 0,                       RSVP_INTO(RSVP_DecodeErrSpecObj, notify.errorSpec)),
};
// clang-format on
static constexpr auto kPartTable = RSVP_BuildObjTable(kPartRows, "notify", nullptr, true);
static constexpr auto kTable = RSVP_BuildObjTable(kRows, "notify", nullptr, true);

// Walks the message and, at the first SESSION, its list. Further sessions are passed over.
template <class DecodeFirstList>
static RSVP_WALK_END WalkNotify(RSVP_READER_S objects, const RSVP_OBJ_TABLE_S<RSVP_OBJ_HANDLER<RSVP_COMM_MSG_S>> &table,
                                RSVP_COMM_MSG_S *msg, RSVP_DECODE_CTX_S *ctx, DecodeFirstList decodeFirstList,
                                RSVP_LOCAL_DATA_S *local)
{
    bool isFirst = true;
    RSVP_WALK_S walk{};
    // RSVP_LAST in the SESSION row makes the walk return at each SESSION with 'rest' behind it.
    // For a later one the loop just goes on from there.
    while ((walk = RSVP_WalkInto(objects, table, msg, ctx, local)).end == RSVP_WALK_AT_LAST) {
        objects = walk.rest;
        if (!isFirst)
            continue;
        isFirst = false;
        // The list starts at the head of the SESSION, which the inner walk decodes itself. With an
        // ERROR_SPEC of 12 bytes in front and a list of 28, the list begins at offset 12 and the
        // outer walk resumes at 40.
        const uint8_t *list = walk.object.body - sizeof(walk.object.head);
        uint16_t taken = 0;
        if (decodeFirstList(list, static_cast<int32_t>(objects.end - list), &taken) != RSVP_OK)
            return RSVP_WALK_AT_FAILURE;
        objects.next = list + taken;
    }
    if (walk.end == RSVP_WALK_BAD_HEAD)
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
    return walk.end;
}

static uint32_t CheckMandatory(const RSVP_DECODE_CTX_S &ctx, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kMandatory = RSVP_HAS_SESSION | RSVP_HAS_SENDER_TEMPLATE | RSVP_HAS_ERROR_SPEC;
    // All three bits must be there, so a Notify with SESSION and ERROR_SPEC but no SENDER_TEMPLATE
    // is recorded as lacking a mandatory object.
    if ((ctx.mask.words[0] & kMandatory) == kMandatory)
        return RSVP_OK;
    RSVP_RecordRcvPacket(RSVP_ERRPKT_MANDATORY, local);
    return RSVP_ERR;
}

uint32_t RSVP_DecodeNotifyMsgPart(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({objects, msg, local}) || length < 0)
        return RSVP_ERR;
    msg->head.msgType = RSVP_MSG_NOTIFY;
    RSVP_DECODE_CTX_S ctx{};
    auto decodeList = [&](const uint8_t *list, int32_t size, uint16_t *taken) {
        return RSVP_DecodeNotifySessionListPart(list, size, &msg->notify, &ctx, taken, local);
    };
    RSVP_WALK_END end = WalkNotify(RSVP_ObjectArea(objects, length), kPartTable, msg, &ctx, decodeList, local);
    // A bad head met by the outer walk returns RSVP_OK before msg->mask is written and without the
    // mandatory check. One inside the first list makes DecodeList fail and gives RSVP_ERR.
    if (end != RSVP_WALK_DONE)
        return end == RSVP_WALK_BAD_HEAD ? RSVP_OK : RSVP_ERR;
    msg->mask = ctx.mask;
    return CheckMandatory(ctx, local);
}

uint32_t RSVP_DecodeNotifyMsg(const uint8_t *packet, uint32_t length, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({packet, msg, local}))
        return RSVP_ERR;
    RSVP_READER_S objects{};
    if (!RSVP_OpenInto(packet, length, RSVP_MSG_NOTIFY, msg, &objects))
        return RSVP_FAIL("wrong msg len, len=%d", length);
    RSVP_DECODE_CTX_S ctx{};
    auto decodeList = [&](const uint8_t *list, int32_t size, uint16_t *taken) {
        return RSVP_DecodeNotifySessionList(list, size, msg, &ctx, taken, local);
    };
    // Only a failure ends the decoding here. After a bad head in the outer walk the mask is still
    // stored and the mandatory objects decide.
    if (WalkNotify(objects, kTable, msg, &ctx, decodeList, local) == RSVP_WALK_AT_FAILURE)
        return RSVP_ERR;
    msg->mask = ctx.mask;
    return CheckMandatory(ctx, local);
}
#undef PASS
#undef ROW
