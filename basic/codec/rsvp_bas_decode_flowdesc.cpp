/*
 * Decodes the flow descriptors of a reservation message into a tree: the message holds flows, a
 * flow holds senders, a sender holds leaves. RSVP_DecodeFlowDesc walks the objects and calls one
 * handler per object through a table; the handlers share a state with the current sender and the
 * counts. An object belongs to the sender before it, so order carries the meaning: FLOWSPEC opens
 * a flow, FILTER_SPEC a sender, and label, attributes, routes and leaves attach to the latest one.
 * A handler that does not return RSVP_OK ends the walk, and CheckCounts judges the totals at the
 * end.
 */
#include "basic/codec/rsvp_bas_decode_flowdesc.h"

#include "basic/codec/rsvp_bas_decode.h"
#include "basic/codec/rsvp_bas_decode_basobj.h"
#include "basic/codec/rsvp_bas_decode_gmpls.h"
#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/codec/rsvp_bas_decode_resv.h"
#include "basic/codec/rsvp_bas_encdec_p2mp.h"

static constexpr RSVP_SOURCE_S kSource{1167, "rsvp_bas_decode_flowdesc"};

// Finds the flow that a new sender joins. Only a ResvTear may name senders without a FLOWSPEC, so
// there an empty list gets a node of its own; the next FILTER_SPEC finds that node and joins it.
// In other messages a sender ahead of the first FLOWSPEC is an error.
uint32_t RSVP_GetLastFlowDecNode(uint32_t msgType, RSVP_FLOW_DESC_NODE_S **flow,
                                 RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({flow, flowList, local}))
        return RSVP_ERR;
    *flow = RSVP_ListLast(*flowList);
    if (*flow)
        return RSVP_OK;
    if (msgType != RSVP_MSG_RESVTEAR)
        return RSVP_FAIL("Failed to get last FlowDesc Node form list for S2L class!");
    *flow = RSVP_New<RSVP_FLOW_DESC_NODE_S>(RSVP_MEM_SIGNAL, local);
    if (!*flow)
        return RSVP_FAIL("Failed to malloc memory for FlowDesc Node!");
    RSVP_ListPushBack(*flowList, *flow);
    return RSVP_OK;
}

// Makes a sender together with its first leaf, so that a route or status behind a FILTER_SPEC has
// a leaf to go to even when no S2L_SUB_LSP came. The leaf is already in the sender's list; the
// sender is in no list yet, and the caller has to add it.
uint32_t RSVP_GetFilterSpecNode(RSVP_FILTER_SPEC_NODE_S **filter, RSVP_S2L_FLOW_NODE_S **leaf, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({filter, leaf, local}))
        return RSVP_ERR;
    *leaf = nullptr;
    *filter = RSVP_New<RSVP_FILTER_SPEC_NODE_S>(RSVP_MEM_SIGNAL, local);
    if (!*filter)
        return RSVP_FAIL("Failed to malloc memory for FilterSpec Node!");
    *leaf = RSVP_New<RSVP_S2L_FLOW_NODE_S>(RSVP_MEM_SIGNAL, local);
    if (!*leaf) {
        // The sender is not in any list at this point, so it would be lost if it were not freed
        // here.
        RSVP_Free(filter, local);
        return RSVP_FAIL("Failed to malloc memory for S2L FlowNode Node!");
    }
    RSVP_ListPushBack((*filter)->s2lList, *leaf);
    return RSVP_OK;
}

// The sender to which an object belongs; null, with a log line, when there is none.
static RSVP_FILTER_SPEC_NODE_S *LastSender(const RSVP_FLOWDESC_DEC_STATE_S *state, RSVP_LOCAL_DATA_S *local)
{
    if (!state->sender)
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get last FilterSpec Node form list for S2L class!");
    return state->sender;
}

// The leaf to which an object belongs; null when there is no sender. A sender without a leaf is recorded.
static RSVP_S2L_FLOW_NODE_S *LastLeaf(const RSVP_FLOWDESC_DEC_STATE_S *state, RSVP_LOCAL_DATA_S *local)
{
    RSVP_FILTER_SPEC_NODE_S *sender = LastSender(state, local);
    RSVP_S2L_FLOW_NODE_S *leaf = sender ? RSVP_ListLast(sender->s2lList) : nullptr;
    if (sender && !leaf)
        RSVP_RecordRcvPacket(RSVP_ERRPKT_MANDATORY, local);
    return leaf;
}

// The NULL row needs this so that such objects are skipped; without the row they would go to the
// handler for unknown classes.
uint32_t RSVP_DecodeNullClass(RSVP_DECODE_CTX_S *, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *, RSVP_OBJ_HEAD_S,
                              const uint8_t *, RSVP_FLOWDESC_DEC_STATE_S *, RSVP_LOCAL_DATA_S *)
{
    return RSVP_OK;
}

static uint32_t FailWithoutSender(const RSVP_FLOWDESC_DEC_STATE_S &state, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_FAIL("Key object not exsited(FILTER_SPEC nums = %d, FLOWSPEC nums = %d)", state.currentFilterCount,
                     state.flowSpecCount);
}

// Opens a new flow. Under WF and SE one FLOWSPEC serves the whole message, so a second is refused.
// In other styles each further one needs a sender since the last: FLOWSPEC, FILTER_SPEC, FLOWSPEC,
// FILTER_SPEC passes, while FLOWSPEC, FLOWSPEC fails at the second with flowSpecCount 1 and
// currentFilterCount 0.
uint32_t RSVP_DecodeFlowSpecClass(RSVP_DECODE_CTX_S *ctx, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList,
                                  RSVP_OBJ_HEAD_S head, const uint8_t *body, RSVP_FLOWDESC_DEC_STATE_S *state,
                                  RSVP_LOCAL_DATA_S *local)
{
    static constexpr RSVP_REFUSAL_S kSecondFlowSpec{RSVP_ERRPKT_FLOWSPEC_NUMBER, 0, 0};
    if (RSVP_AnyNull({ctx, flowList, body, state, local}))
        return RSVP_ERR;
    bool isShared = ctx->style == RSVP_STYLE_WF || ctx->style == RSVP_STYLE_SE;
    if (isShared && state->flowSpecCount != 0)
        return RSVP_REFUSE(kSecondFlowSpec, "Error flow spec counter(counter = %d) while decode filterspec msg!",
                           state->flowSpecCount);
    if (state->flowSpecCount != 0 && state->currentFilterCount == 0)
        return FailWithoutSender(*state, local);
    auto *flow = RSVP_New<RSVP_FLOW_DESC_NODE_S>(RSVP_MEM_SIGNAL, local);
    if (!flow)
        return RSVP_FAIL("Failed to malloc memory for FlowDesc Node!");
    // Listed before it is decoded, so a refused FLOWSPEC leaves its node in the message's list and
    // not in the air.
    RSVP_ListPushBack(*flowList, flow);
    // Ends the reach of the previous sender. Without this, a LABEL directly behind the new
    // FLOWSPEC would be written to a sender of the flow before.
    state->sender = nullptr;
    uint32_t result = RSVP_DecodeFlowSpecObj(body, head, &flow->flowSpec, ctx, local);
    if (result == RSVP_OK) {
        state->flowSpecCount++;
        // Counts the senders of this flow only, whereas filterCount runs through the whole
        // message.
        state->currentFilterCount = 0;
    }
    return result;
}

uint32_t RSVP_DecodeFilterSpecClass(RSVP_DECODE_CTX_S *ctx, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList,
                                    RSVP_OBJ_HEAD_S head, const uint8_t *body, RSVP_FLOWDESC_DEC_STATE_S *state,
                                    RSVP_LOCAL_DATA_S *local)
{
    // The list is built before anything in it is tested, so state has to be checked before its
    // session is read.
    if (RSVP_AnyNull({ctx, flowList, body, state, state ? state->session : nullptr, local}))
        return RSVP_ERR;
    RSVP_FLOW_DESC_NODE_S *flow = nullptr;
    RSVP_FILTER_SPEC_NODE_S *sender = nullptr;
    RSVP_S2L_FLOW_NODE_S *leaf = nullptr;
    if (RSVP_GetLastFlowDecNode(state->msgType, &flow, flowList, local) != RSVP_OK ||
        RSVP_GetFilterSpecNode(&sender, &leaf, local) != RSVP_OK)
        return RSVP_ERR;
    // The sender joins the flow and becomes current before its object is decoded. It stays in the
    // list when the decoding fails, which is why its filterSpec is cleared below.
    RSVP_ListPushBack(flow->filterList, sender);
    state->sender = sender;
    // A point-to-point session has one destination, and it is in the session. For other sessions
    // the leaf's destination is left unset, which RSVP_DecodeP2mpS2lSubLspClass takes as a leaf
    // still to be filled.
    if (state->session->cType == RSVP_SESSION_P2P)
        leaf->destination = state->session->destination;
    // Two flows with one sender each end with filterCount 2 and currentFilterCount 1: the first is
    // compared with the labels, the second shows whether the latest flow has a sender.
    state->filterCount++;
    state->currentFilterCount++;
    uint32_t result = RSVP_DecodeFilterSpecObj(body, head, &sender->filterSpec, ctx, local);
    if (result != RSVP_OK)
        sender->filterSpec = {}; // names no LSP, should the message be used all the same
    return result;
}

uint32_t RSVP_DecodeLabelClass(RSVP_DECODE_CTX_S *ctx, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList,
                               RSVP_OBJ_HEAD_S head, const uint8_t *body, RSVP_FLOWDESC_DEC_STATE_S *state,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ctx, flowList, body, state, local}))
        return RSVP_ERR;
    RSVP_FILTER_SPEC_NODE_S *sender = LastSender(state, local);
    if (!sender)
        return RSVP_ERR;
    // Counted before decoding; for a Resv CheckCounts compares this total with filterCount.
    state->labelCount++;
    return RSVP_DecodeLabelObj(body, head, &sender->label, ctx, local);
}

// Attributes of the whole message go before those of a sender, and the first ones of a sender before its others.
uint32_t RSVP_DecodeLspAttributesClass(RSVP_DECODE_CTX_S *ctx, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList,
                                       RSVP_OBJ_HEAD_S head, const uint8_t *body, RSVP_FLOWDESC_DEC_STATE_S *state,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ctx, flowList, body, state, local}))
        return RSVP_ERR;
    RSVP_FILTER_SPEC_NODE_S *sender = LastSender(state, local);
    if (!sender)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Decode lsp attributes.");
    RSVP_SLIST_S<RSVP_UNKNOWN_OBJ_S> *unknownList = &state->msg->unknownList;
    // Presence is looked up in two masks: the sender's own, and the context's for the whole
    // message. The sender's mask is also the one passed to the decoder, so attributes of one
    // sender do not stand in the way of the next sender's.
    if (head.cType == 1 && !RSVP_IsPresent(sender, RSVP_HAS_LSP_ATTRIBUTES) &&
        !RSVP_IsPresent(ctx, RSVP_HAS_LSP_ATTRIBUTES))
        return RSVP_DecodeLspAttributesObj(body, head, &sender->lspAttributes, unknownList, &sender->mask, local);
    RSVP_TRACE(RSVP_DBG_ERROR, "Tlv type not correct or duplicate tlv.");
    // Reaching this is logged as an error but does not by itself end the walk; the result of the
    // further decoding decides.
    return RSVP_DecodeFurtherLspAttributes(body, head, unknownList, ctx, local);
}

uint32_t RSVP_DecodeRRClass(RSVP_DECODE_CTX_S *ctx, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList, RSVP_OBJ_HEAD_S head,
                            const uint8_t *body, RSVP_FLOWDESC_DEC_STATE_S *state, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ctx, flowList, body, state, local}))
        return RSVP_ERR;
    RSVP_S2L_FLOW_NODE_S *leaf = LastLeaf(state, local);
    if (!leaf)
        return RSVP_FAIL("Failed to get last S2L FlowDesc Node form list for RRO class!");
    // The first RRO of a leaf wins and later ones are ignored. The test has to come first, because
    // the RRO decoder frees what the slot held.
    return leaf->rro ? RSVP_OK : RSVP_DecodeRecordRouteObj(body, head, &leaf->rro, ctx, local);
}

// The leaf that came with the sender takes the first destination; each further one gets a leaf of its own.
uint32_t RSVP_DecodeP2mpS2lSubLspClass(RSVP_DECODE_CTX_S *ctx, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList,
                                       RSVP_OBJ_HEAD_S head, const uint8_t *body, RSVP_FLOWDESC_DEC_STATE_S *state,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ctx, flowList, body, state, state ? state->session : nullptr, local}))
        return RSVP_ERR;
    RSVP_S2L_FLOW_NODE_S *leaf = LastLeaf(state, local);
    if (!leaf)
        return RSVP_ERR;
    // A destination of 0 marks a leaf not yet filled. With destinations A, B and C in a P2MP
    // session, A goes to the leaf made with the sender, and B and C each get a new one. Since new
    // leaves go to the end of the list, an SRRO or ADMIN_STATUS that follows finds the right one
    // through LastLeaf.
    if (state->session->cType == RSVP_SESSION_P2MP && leaf->destination != 0) {
        leaf = RSVP_New<RSVP_S2L_FLOW_NODE_S>(RSVP_MEM_SIGNAL, local);
        if (!leaf)
            return RSVP_FAIL("Failed to malloc memory for S2L FlowNode Node!");
        RSVP_ListPushBack(state->sender->s2lList, leaf);
    }
    return RSVP_P2MP_DecSubLspObj(body, head, &leaf->destination, ctx, local);
}

// The first leaf has its route in the RRO.
uint32_t RSVP_DecodeP2mpSrroClass(RSVP_DECODE_CTX_S *ctx, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList,
                                  RSVP_OBJ_HEAD_S head, const uint8_t *body, RSVP_FLOWDESC_DEC_STATE_S *state,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ctx, flowList, body, state, local}))
        return RSVP_ERR;
    RSVP_S2L_FLOW_NODE_S *leaf = LastLeaf(state, local);
    // An SRRO is taken only once a second leaf exists; one that comes earlier ends the decoding.
    // The sender can be used here without a test because LastLeaf returns a leaf only when there
    // is one.
    if (!leaf || RSVP_ListSize(state->sender->s2lList) < 2)
        return RSVP_ERR;
    return leaf->rro ? RSVP_OK : RSVP_P2MP_DecSrroObj(body, head, &leaf->rro, ctx, local);
}

// Stores the status with the latest leaf. Outside a P2MP session the object is an error and ends
// the walk.
uint32_t RSVP_DecodeGmplsAdminStatusClass(RSVP_DECODE_CTX_S *ctx, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList,
                                          RSVP_OBJ_HEAD_S head, const uint8_t *body, RSVP_FLOWDESC_DEC_STATE_S *state,
                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ctx, flowList, body, state, state ? state->session : nullptr, local}) ||
        state->session->cType != RSVP_SESSION_P2MP)
        return RSVP_ERR;
    RSVP_S2L_FLOW_NODE_S *leaf = LastLeaf(state, local);
    if (!leaf)
        return RSVP_ERR;
    // Noted before the decoder runs, since it gets the same context. If the message had a status
    // of its own in front, the bit must survive; otherwise it is cleared again, also after a
    // failure.
    bool isOfMessage = RSVP_IsPresent(ctx, RSVP_HAS_ADMIN_STATUS);
    uint32_t result = RSVP_DecodeGmplsAdminStatusObj(body, head, &leaf->adminStatus, ctx, 1, local);
    if (!isOfMessage)
        RSVP_ClearObject(ctx->mask, RSVP_HAS_ADMIN_STATUS); // the leaf's own does not make the message have one
    return result;
}

uint32_t RSVP_DecodeResvConfirmClass(RSVP_DECODE_CTX_S *ctx, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList,
                                     RSVP_OBJ_HEAD_S head, const uint8_t *body, RSVP_FLOWDESC_DEC_STATE_S *state,
                                     RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ctx, flowList, body, state, local}))
        return RSVP_ERR;
    // Takes the address when the message type has no place for it, so the object is still decoded
    // and checked.
    uint32_t notKept = 0;
    uint32_t *receiver = RSVP_GetResvConfPointer(state->msg, state->msgType);
    return RSVP_DecodeResvConfObj(body, head, receiver ? receiver : &notKept, ctx, local);
}

// Serves every class without a row. A ResvTear may carry a down reason in such an object, so it is
// tried for that; in other messages it goes straight to the general rule for unknown objects.
uint32_t RSVP_DecodeFlowSpecUnkonwnClass(RSVP_DECODE_CTX_S *ctx, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList,
                                         RSVP_OBJ_HEAD_S head, const uint8_t *body, RSVP_FLOWDESC_DEC_STATE_S *state,
                                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ctx, flowList, body, state, local}))
        return RSVP_ERR;
    RSVP_COMM_MSG_S *msg = state->msg;
    return state->msgType == RSVP_MSG_RESVTEAR
               ? RSVP_DecodeDownReasonOrUnknown({head, body}, &msg->resvTear.downReason, msg, ctx, local)
               : RSVP_DecodeUnknownObj(body, head, &msg->unknownList, ctx, local);
}

// It belongs to the message, also behind its senders: sent on in front, it is read there.
static uint32_t DecodeNotifyRequest(RSVP_DECODE_CTX_S *ctx, RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList,
                                    RSVP_OBJ_HEAD_S head, const uint8_t *body, RSVP_FLOWDESC_DEC_STATE_S *state,
                                    RSVP_LOCAL_DATA_S *local)
{
    // Only a Resv keeps the notify node; in other messages the object is treated like one of an
    // unknown class, although it has a row.
    return state->msgType == RSVP_MSG_RESV
               ? RSVP_DecodeGmplsNotifyRequestObj(body, head, &state->msg->resv.notifyNode, ctx, local)
               : RSVP_DecodeFlowSpecUnkonwnClass(ctx, flowList, head, body, state, local);
}

// clang-format off
#define ROW(object, handler) {RSVP_CLASS_##object, RSVP_EACH, 0, handler}
// Every row is RSVP_EACH, so no class stops this walk: it ends at a failed handler, at a bad head
// or where the objects end.
static constexpr RSVP_OBJ_ROW_S<RSVP_FLOWDESC_HANDLER> kFlowRows[] = {
    ROW(NULL,           RSVP_DecodeNullClass),
    ROW(FLOWSPEC,       RSVP_DecodeFlowSpecClass),
    ROW(FILTER_SPEC,    RSVP_DecodeFilterSpecClass),
    ROW(LABEL,          RSVP_DecodeLabelClass),
    ROW(LSP_ATTRIBUTES, RSVP_DecodeLspAttributesClass),
    ROW(RRO,            RSVP_DecodeRRClass),
    ROW(S2L_SUB_LSP,    RSVP_DecodeP2mpS2lSubLspClass),
    ROW(SRRO,           RSVP_DecodeP2mpSrroClass),
    ROW(ADMIN_STATUS,   RSVP_DecodeGmplsAdminStatusClass),
    ROW(RESV_CONFIRM,   RSVP_DecodeResvConfirmClass),
    ROW(NOTIFY_REQUEST, DecodeNotifyRequest),
};
#undef ROW
// clang-format on
constinit const RSVP_OBJ_TABLE_S<RSVP_FLOWDESC_HANDLER> g_RsvpDecodeFlowSpecTable =
    RSVP_BuildObjTable(kFlowRows, "flow desc", RSVP_DecodeFlowSpecUnkonwnClass, true);

// Checks what only the end of the message can show. A Resv needs as many labels as senders, so 2
// FILTER_SPEC with 1 LABEL fail as 1 != 2; other types need no label. The latest flow must have a
// sender, which catches a FLOWSPEC at the very end, and only a ResvTear may do without a FLOWSPEC.
static uint32_t CheckCounts(const RSVP_FLOWDESC_DEC_STATE_S &state, RSVP_LOCAL_DATA_S *local)
{
    if (state.msgType == RSVP_MSG_RESV && state.labelCount != state.filterCount)
        return RSVP_FAIL("Label not equal filter spec number(%d != %d).", state.labelCount, state.filterCount);
    if (state.currentFilterCount == 0 || (state.flowSpecCount == 0 && state.msgType != RSVP_MSG_RESVTEAR))
        return FailWithoutSender(state, local);
    return RSVP_OK;
}

// Session and style must have been decoded before this call. On failure nothing is freed: the
// nodes made so far hang in the message's flow list and go with the message.
uint32_t RSVP_DecodeFlowDesc(const uint8_t *objects, int32_t length, RSVP_COMM_MSG_S *msg, uint32_t msgType,
                             RSVP_DECODE_CTX_S *ctx, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({objects, msg, ctx, local}))
        return RSVP_ERR;
    RSVP_FLOWDESC_DEC_STATE_S state{};
    state.msgType = msgType;
    state.session = RSVP_GetSessionFromCommonMsg(msg, msgType, local);
    state.msg = msg;
    RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList = RSVP_GetFlowDescListPointer(msg, msgType);
    // The length is signed, so zero and negative values are turned away before the area is formed;
    // a message without flow descriptors is an error here.
    if (length <= 0 || !state.session || !flowList)
        return RSVP_FAIL("RSVP dec flow descripter failed when msgType=0x%x", msgType);

    // The state lives on this stack frame and is passed by address, which suffices because the
    // handlers run only during the walk.
    RSVP_WALK_S walk = RSVP_WalkObjects(RSVP_ObjectArea(objects, length), g_RsvpDecodeFlowSpecTable, ctx, local,
                                        [&](RSVP_FLOWDESC_HANDLER *handler, RSVP_OBJECT_S object) {
                                            return handler(ctx, flowList, object.head, object.body, &state, local);
                                        });
    if (walk.end == RSVP_WALK_AT_FAILURE)
        return RSVP_FAIL("Decode flowdescriptor failed(ErrCode = %d).", walk.result);
    if (RSVP_Left(walk.rest) != 0) { // a head that cannot be, or less than a head
        RSVP_RecordRcvPacket(RSVP_ERRPKT_LENGTH, local);
        return RSVP_FAIL("Error object length (length = %d) while decode Flowdescriptor obj", walk.object.head.length);
    }
    return CheckCounts(state, local);
}
