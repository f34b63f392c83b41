/*
 * Prepares, searches and releases the record that holds one decoded message. RSVP_InitCommStruct
 * stores the message type in the header, and RSVP_FreeCommStruct reads it back to choose which
 * lists and buffers to release, so the type must stay unchanged in between. Getters translate a
 * type into the place of a list or object inside the record, and the release code finds its lists
 * through two of them. Ownership nests: a flow descriptor owns its filters, a filter owns its
 * attributes and S2L flows, and a node's contents go before the node.
 */
#include "basic/codec/rsvp_bas_decode_record.h"

#include <cstring>

#include "basic/codec/rsvp_bas_decode_walk.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_route.h"

static constexpr RSVP_SOURCE_S kSource{1009, "rsvp_bas_decode_record"};

static bool IsRecordType(uint32_t msgType)
{
    switch (msgType) {
    case RSVP_MSG_PATH:
    case RSVP_MSG_RESV:
    case RSVP_MSG_PATHERR:
    case RSVP_MSG_RESVERR:
    case RSVP_MSG_PATHTEAR:
    case RSVP_MSG_RESVTEAR:
    case RSVP_MSG_RESVCONF:
    case RSVP_MSG_ACK:
    case RSVP_MSG_SREFRESH:
    case RSVP_MSG_HELLO:
    case RSVP_MSG_NOTIFY:
    case RSVP_MSG_CHALLENGE:
    case RSVP_MSG_RESPONSE:
    case RSVP_MSG_RECOVERY_PATH:
        return true;
    default:
        return false;
    }
}

// The type is stored before it is checked, so a record refused for its type is still cleared and
// labelled. Only null arguments leave it untouched.
uint32_t RSVP_InitCommStruct(RSVP_COMM_MSG_S *msg, uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    std::memset(static_cast<void *>(msg), 0, sizeof(*msg)); // a zeroed list is an empty list
    msg->recordType = static_cast<uint8_t>(msgType);
    msg->head.msgType = static_cast<uint8_t>(msgType);
    msg->corePid = local->RsvpPid;
    if (!IsRecordType(msgType))
        return RSVP_FAIL("RSVP_SREFR: Init the UnSupported Message(MsgType=0x%x)!\n", msgType);

    // These two types get a header prepared here: the largest 8-bit TTL, and protocol version 1 in
    // the upper four bits of 0x10 with no flags in the lower four. Other types keep the zeros from
    // the memset.
    if (msgType == RSVP_MSG_CHALLENGE || msgType == RSVP_MSG_RESPONSE) {
        msg->ipTtl = 255;
        msg->head.sendTtl = 255;
        msg->head.versionFlags = 0x10;
    }
    return RSVP_OK;
}

RSVP_MSG_OWNER RSVP_NewMsg(uint32_t msgType, RSVP_LOCAL_DATA_S *local)
{
    auto *msg = RSVP_New<RSVP_COMM_MSG_S>(RSVP_MEM_SIGNAL, local);
    // A record that cannot be initialised is freed here, so an unsupported type gives the caller
    // an empty owner, just as a failed allocation does.
    if (msg && RSVP_InitCommStruct(msg, msgType, local) != RSVP_OK)
        RSVP_Free(&msg, local);
    return {msg, local};
}

// RSVP_FreeCommStruct gets a copy of the pointer and cannot clear the caller's, so the reference
// is cleared here once the record is gone.
void RSVP_ReleaseMsg(RSVP_COMM_MSG_S **msgRef, RSVP_LOCAL_DATA_S *local)
{
    (void)RSVP_FreeCommStruct(*msgRef, 1, local);
    *msgRef = nullptr;
}

void RSVP_DeleteListNode(void *node)
{
    RSVP_FreeBlock(node, __FILE__, __LINE__);
}

void RSVP_FREES2LList(RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> *descList, RSVP_LIST_S<RSVP_S2L_FLOW_NODE_S> *flowList,
                      RSVP_LOCAL_DATA_S *local)
{
    // The first node is fetched anew in each round, so a node must leave the list before it is
    // freed, or the next round would read freed memory. A null list ends the loop before its first
    // round.
    while (RSVP_S2L_DESC_NODE_S *desc = descList ? RSVP_ListFirst(*descList) : nullptr) {
        RSVP_ListRemove(*descList, desc);
        RSVP_Free(&desc->ero, local);
        RSVP_Free(&desc, local);
    }
    while (RSVP_S2L_FLOW_NODE_S *flow = flowList ? RSVP_ListFirst(*flowList) : nullptr) {
        RSVP_ListRemove(*flowList, flow);
        RSVP_FreeRroInfo(&flow->rro);
        RSVP_Free(&flow, local);
    }
}

void RSVP_FREEFilteSpecList(RSVP_LIST_S<RSVP_FILTER_SPEC_NODE_S> *filterList, RSVP_LOCAL_DATA_S *local)
{
    while (RSVP_FILTER_SPEC_NODE_S *filter = filterList ? RSVP_ListFirst(*filterList) : nullptr) {
        RSVP_ListRemove(*filterList, filter);
        // The attribute body was allocated for this filter alone, so it is released with the
        // filter and not with the message.
        RSVP_Free(&filter->lspAttributes.body, local);
        RSVP_FREES2LList(nullptr, &filter->s2lList, local);
        RSVP_Free(&filter, local);
    }
}

static void FreeFlowDescList(RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *flowList, RSVP_LOCAL_DATA_S *local)
{
    while (RSVP_FLOW_DESC_NODE_S *flow = flowList ? RSVP_ListFirst(*flowList) : nullptr) {
        RSVP_ListRemove(*flowList, flow);
        RSVP_FREEFilteSpecList(&flow->filterList, local);
        RSVP_Free(&flow, local);
    }
}

void RSVP_FreeCommPathMsgStru(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return;
    RSVP_PATH_PART_S &path = msg->path;
    RSVP_FreeRroInfo(&path.rro);
    RSVP_FREES2LList(&path.s2lList, nullptr, local);
    RSVP_FreeSecret(&path.policy.passwordText, local);
    RSVP_Free(&path.detour, local);
    RSVP_Free(&path.xro, local);
}

// The type test lets the caller use one branch for PathErr and PathTear: for a PathTear this
// returns without touching pathErr.
void RSVP_FreeLabelSet(RSVP_COMM_MSG_S *msg, uint32_t msgType)
{
    if (RSVP_AnyNull({msg}) || msgType != RSVP_MSG_PATHERR)
        return;
    for (RSVP_LABEL_SET_S &set : msg->pathErr.labelSets) {
        RSVP_FreeBlock(set.elements, __FILE__, __LINE__);
        set.elements = nullptr;
        set.count = 0; // nobody must count on labels that are gone
    }
}

uint32_t RSVP_FreeCommStruct(RSVP_COMM_MSG_S *msg, uint32_t alsoRecord, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    // The header type decides, not recordType. Types that reach the default branch, such as Hello
    // or Challenge, have no lists here beyond their unknown objects.
    uint8_t msgType = msg->head.msgType;
    switch (msgType) {
    case RSVP_MSG_PATH:
    case RSVP_MSG_BATCH_PATH:
    case RSVP_MSG_RECOVERY_PATH:
        RSVP_FreeCommPathMsgStru(msg, local);
        break;
    case RSVP_MSG_RESV:
    case RSVP_MSG_RESVERR:
    case RSVP_MSG_RESVTEAR:
    case RSVP_MSG_RESVCONF:
        // ResvErr has no part of its own: the getter sends it to the same list as Resv.
        FreeFlowDescList(RSVP_GetFlowDescListPointer(msg, msgType), local);
        break;
    case RSVP_MSG_PATHERR:
    case RSVP_MSG_PATHTEAR:
        RSVP_FREES2LList(RSVP_GetS2LDescListPointer(msg, msgType), nullptr, local);
        RSVP_FreeLabelSet(msg, msgType);
        break;
    case RSVP_MSG_ACK:
        // The acknowledgement and identifier lists are released only when their presence bit is
        // set, so code that fills one of them must also mark it.
        if (RSVP_IsPresent(msg, RSVP_HAS_MESSAGE_ID_ACK))
            SLL_FreeAll(&msg->ack.ackList.head, RSVP_DeleteListNode);
        if (RSVP_IsPresent(msg, RSVP_HAS_MESSAGE_ID_NACK))
            SLL_FreeAll(&msg->ack.nackList.head, RSVP_DeleteListNode);
        break;
    case RSVP_MSG_SREFRESH:
        if (RSVP_IsPresent(msg, RSVP_HAS_MESSAGE_ID_LIST))
            SLL_FreeAll(&msg->srefresh.idList.head, RSVP_DeleteListNode);
        break;
    default:
        break;
    }
    RSVP_FreeUnknownObjs(&msg->unknownList, local);
    // Only the exact value 1 frees the record. The local pointer is then gone, but the caller's
    // copy still holds the old address and must not be used.
    if (alsoRecord == 1)
        RSVP_Free(&msg, local);
    return RSVP_OK;
}

RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> *RSVP_GetS2LDescListPointer(RSVP_COMM_MSG_S *msg, uint32_t msgType)
{
    if (RSVP_AnyNull({msg}))
        return nullptr;
    switch (msgType) {
    case RSVP_MSG_PATH:
        return &msg->path.s2lList;
    case RSVP_MSG_PATHERR:
        return &msg->pathErr.s2lList;
    case RSVP_MSG_PATHTEAR:
        return &msg->pathTear.s2lList;
    default:
        return nullptr;
    }
}

RSVP_LIST_S<RSVP_FLOW_DESC_NODE_S> *RSVP_GetFlowDescListPointer(RSVP_COMM_MSG_S *msg, uint32_t msgType)
{
    if (RSVP_AnyNull({msg}))
        return nullptr;
    switch (msgType) {
    case RSVP_MSG_RESV:
    case RSVP_MSG_RESVERR:
        return &msg->resv.flowList;
    case RSVP_MSG_RESVTEAR:
        return &msg->resvTear.flowList;
    case RSVP_MSG_RESVCONF:
        return &msg->resvConf.flowList;
    default:
        return nullptr;
    }
}

// ResvErr gets null here although its flow descriptors and session lie in the resv part.
uint32_t *RSVP_GetResvConfPointer(RSVP_COMM_MSG_S *msg, uint32_t msgType)
{
    if (RSVP_AnyNull({msg}))
        return nullptr;
    switch (msgType) {
    case RSVP_MSG_RESV:
        return &msg->resv.confirmReceiver;
    case RSVP_MSG_RESVTEAR:
        return &msg->resvTear.confirmReceiver;
    case RSVP_MSG_RESVCONF:
        return &msg->resvConf.confirmReceiver;
    default:
        return nullptr;
    }
}

const RSVP_SESSION_KEY_S *RSVP_GetSessionFromCommonMsg(const RSVP_COMM_MSG_S *msg, uint32_t msgType,
                                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return nullptr;
    switch (msgType) {
    case RSVP_MSG_RESV:
    case RSVP_MSG_RESVERR:
        return &msg->resv.session;
    case RSVP_MSG_RESVTEAR:
        return &msg->resvTear.session;
    case RSVP_MSG_RESVCONF:
        return &msg->resvConf.session;
    default:
        // Unlike the other getters, this one treats an unsuitable type as an error: it is counted
        // and asserted before null is returned, which is why 'local' is needed.
        RSVP_RecordRcvPacket(RSVP_ERRPKT_MSG_TYPE, local);
        (void)RSVP_ASSERT("message type %u has no flow descriptors", msgType);
        return nullptr;
    }
}
