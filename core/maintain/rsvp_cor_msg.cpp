// The history of the PathErr, ResvErr, PathTear and ResvTear messages that this router sent, by tunnel. Records outlive
// their LSP and go only when newer ones push them out: those of the same tunnel, or of any when the store is full.
// Generated and relayed messages are counted apart, so that one kind cannot push out the other.
#include "core/maintain/rsvp_cor_msg.h"

#include "basic/model/rsvp_bas_data_reason.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_log.h"
#include "include/rsvp_order.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_psb.h"

// Links each record into two lists at once, that of its session and the global one, both for its
// direction and both oldest first. The recording functions get a record from RSVP_CreateMsgRecord,
// which reuses an old one or allocates, links it and hands it back to be filled from the message.
// Sessions sit in a tree in local->maintain and go when their last record does. RSVP_InitMsgRecord
// has to set up the tree and the global lists before the first record, and a record must leave
// both lists before it is freed or reused.
static constexpr RSVP_SOURCE_S kSource{1240, "rsvp_cor_msg"};

// A session can thus hold 50 records, 25 in each direction. In one direction, 200 sessions with
// full lists reach the global limit of 5000.
static constexpr uint32_t kMaxPerSession = 25; // each for one direction
static constexpr uint32_t kMaxInAll = 5000;

#define SESSION_FMT "session[type:%u, ingress:0x%x, egress:0x%x, TunnelId:%u]"
#define KEY_FMT "[sessionType:%u, ingress:0x%x, egress:0x%x, tunnelId:%u]"
// Evaluates its argument four times, so pass a plain expression without side effects. The order
// has to match both formats above.
#define KEY_ARGS(key) (key).cType, (key).ingress, (key).egress, (key).tunnelId

static const char *ListName(uint32_t direction)
{
    return direction == RSVP_MSG_RECORD_ACTIVE ? "active" : "passive";
}

// Sessions

int32_t RSVP_Compare_Message_Sessions(const RSVP_MSG_SESSION_KEY_S *a, const RSVP_MSG_SESSION_KEY_S *b)
{
    using KEY = RSVP_MSG_SESSION_KEY_S;
    // The LSP ID is not part of the key, so successive LSPs of one tunnel share a session. A null
    // key compares as equal.
    return RSVP_AnyNull({a, b}) ? 0 : RSVP_OrderBy(a, b, &KEY::cType, &KEY::ingress, &KEY::egress, &KEY::tunnelId);
}

void RSVP_FillSessionByLspKey(RSVP_MSG_SESSION_KEY_S *key, const RSVP_S2L_LEAF_KEY_S *leafKey)
{
    *key = {.cType = leafKey->cType,
            .egress = leafKey->destination,
            .tunnelId = leafKey->tunnelId,
            .ingress = leafKey->sender};
}

// For a key that is not in the tree yet, so look it up first. Returns null when there is no memory
// or the key is taken; the session already there is not returned.
RSVP_MSG_SESSION_S *RSVP_CreateMsgSession(const RSVP_MSG_SESSION_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    auto *session = RSVP_New<RSVP_MSG_SESSION_S>(RSVP_MEM_SIGNAL, local);
    if (!session) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Alloc msgSession node failed, " KEY_FMT ".", KEY_ARGS(*key));
        return nullptr;
    }
    session->key = *key;
    for (RSVP_LIST_S<RSVP_MSG_RECORD_NODE_S> &list : session->records)
        RSVP_LIST_INIT(list, sessionNode);
    if (RSVP_TreeInsert(local->maintain.msgSessionTree, session)) {
        RSVP_ASSERT("the message session exists");
        RSVP_Free(&session, local);
        return nullptr;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "create new msgSession, " SESSION_FMT ".", KEY_ARGS(*key));
    return session;
}

// The record lists must be empty by now: a record left in them would stay in the global list with
// a pointer to a freed session.
void RSVP_FreeMsgSession(RSVP_MSG_SESSION_S *session, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "free msgSession, " SESSION_FMT ".", KEY_ARGS(session->key));
    RSVP_TreeRemove(local->maintain.msgSessionTree, session);
    RSVP_Free(&session, local);
}

void RSVP_DeleteMsgSession(RSVP_MSG_SESSION_S *session, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "delete msgSession, " SESSION_FMT " activeListCnt:%u, passiveListCnt:%u.",
               KEY_ARGS(session->key), RSVP_ListSize(session->records[RSVP_MSG_RECORD_ACTIVE]),
               RSVP_ListSize(session->records[RSVP_MSG_RECORD_PASSIVE]));
    // The callback takes each record off the global list before it is freed, which would otherwise
    // keep a dangling link. RSVP_DeleteMsgRecordFromSessionList is not used here, since it frees
    // the session itself along with the last record, while this loop still needs the lists.
    for (RSVP_LIST_S<RSVP_MSG_RECORD_NODE_S> &list : session->records)
        RSVP_FreeAll(list, local,
                     [local](RSVP_MSG_RECORD_NODE_S *record) { RSVP_DeleteMsgRecordFromGlobalList(record, local); });
    RSVP_FreeMsgSession(session, local);
}

void RSVP_DestroyMsgSessionTree(RSVP_LOCAL_DATA_S *local)
{
    for (RSVP_MSG_SESSION_S &session : local->maintain.msgSessionTree)
        RSVP_DeleteMsgSession(&session, local);
}

void RSVP_InitMsgRecord(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_TREE_INIT(local->maintain.msgSessionTree, RSVP_Compare_Message_Sessions, key, treeNode);
    // The global lists chain through globalNode and those of a session through sessionNode, which
    // is what lets one record be in both.
    for (RSVP_LIST_S<RSVP_MSG_RECORD_NODE_S> &list : local->maintain.msgRecordList)
        RSVP_LIST_INIT(list, globalNode);
}

void RSVP_DeinitMsgRecord(RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}) && local->maintain.msgSessionTree.info) // a construction may fail before it is set up
        RSVP_DestroyMsgSessionTree(local);
}

// The two lists of a record

void RSVP_AddMsgRecordToGlobalList(RSVP_MSG_RECORD_NODE_S *record, RSVP_LOCAL_DATA_S *local)
{
    // Picks the list by record->direction, so that has to be set before, and must not change while
    // the record is linked.
    RSVP_LIST_S<RSVP_MSG_RECORD_NODE_S> &list = local->maintain.msgRecordList[record->direction];
    RSVP_TRACE(RSVP_DBG_EVENT, "add msgRecord to global, listType:%s, listCnt:%u.", ListName(record->direction),
               RSVP_ListSize(list));
    // Added at the back, so the first of the list is the oldest; EvictIfFull relies on this.
    RSVP_ListPushBack(list, record);
}

void RSVP_AddMsgRecordToSessionList(RSVP_MSG_RECORD_NODE_S *record, RSVP_LOCAL_DATA_S *local)
{
    RSVP_LIST_S<RSVP_MSG_RECORD_NODE_S> &list = record->session->records[record->direction];
    RSVP_TRACE(RSVP_DBG_EVENT, "add msgrecord to session, " SESSION_FMT " listType:%s, listCnt:%u.",
               KEY_ARGS(record->session->key), ListName(record->direction), RSVP_ListSize(list));
    RSVP_ListPushBack(list, record);
}

void RSVP_DeleteMsgRecordFromGlobalList(RSVP_MSG_RECORD_NODE_S *record, RSVP_LOCAL_DATA_S *local)
{
    RSVP_LIST_S<RSVP_MSG_RECORD_NODE_S> &list = local->maintain.msgRecordList[record->direction];
    if (!RSVP_ListIsLinked(list, record)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "msg record node is not in the global list.");
        return;
    }
    RSVP_ListRemove(list, record);
}

// Unlinks the record without freeing it. When that leaves both directions of the session empty,
// the session is freed and the caller's pointer cleared. That pointer may be the record's own
// field, as in EvictIfFull.
void RSVP_DeleteMsgRecordFromSessionList(RSVP_MSG_RECORD_NODE_S *record, RSVP_MSG_SESSION_S **sessionRef,
                                         RSVP_LOCAL_DATA_S *local)
{
    RSVP_MSG_SESSION_S *session = *sessionRef;
    if (!RSVP_ListIsLinked(session->records[record->direction], record)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "msg record node is not in the session list.");
        return;
    }
    RSVP_ListRemove(session->records[record->direction], record);
    if (!RSVP_ListFirst(session->records[RSVP_MSG_RECORD_ACTIVE]) &&
        !RSVP_ListFirst(session->records[RSVP_MSG_RECORD_PASSIVE])) {
        RSVP_FreeMsgSession(session, local);
        *sessionRef = nullptr;
    }
}

// Making room

static RSVP_MSG_RECORD_NODE_S *EvictIfFull(const RSVP_LIST_S<RSVP_MSG_RECORD_NODE_S> &list, uint32_t limit,
                                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_ListSize(list) < limit)
        return nullptr;
    RSVP_MSG_RECORD_NODE_S *oldest = RSVP_ListFirst(list);
    // The oldest leaves both lists while its direction and session are still intact; only then is
    // it reset. This may free its session, when it held nothing else.
    RSVP_DeleteMsgRecordFromSessionList(oldest, &oldest->session, local);
    RSVP_DeleteMsgRecordFromGlobalList(oldest, local);
    *oldest = {};
    // Now unlinked and blank, so the caller can treat it as a new record. Without the reset, a
    // PathTear reusing the record of a PathErr would show the old error code.
    return oldest;
}

RSVP_MSG_RECORD_NODE_S *RSVP_GetFirstNodeIfSessionListFull(RSVP_MSG_SESSION_S *session, uint32_t direction,
                                                           RSVP_LOCAL_DATA_S *local)
{
    return EvictIfFull(session->records[direction], kMaxPerSession, local);
}

RSVP_MSG_RECORD_NODE_S *RSVP_GetFirstNodeIfGlobalListFull(uint32_t direction, RSVP_LOCAL_DATA_S *local)
{
    return EvictIfFull(local->maintain.msgRecordList[direction], kMaxInAll, local);
}

RSVP_MSG_RECORD_NODE_S *RSVP_CreateMsgRecordNode(const RSVP_MSG_SESSION_KEY_S *key, uint32_t direction,
                                                 RSVP_LOCAL_DATA_S *local)
{
    // The tunnel's own list is tried first, so a busy tunnel loses its own history and not that of
    // others. If it has 25 records while the global list is at 5000, its oldest goes from both,
    // leaving 24 and 4999, and the global list needs no eviction of its own.
    RSVP_MSG_SESSION_S *session = RSVP_TreeFind(local->maintain.msgSessionTree, *key);
    RSVP_MSG_RECORD_NODE_S *record = session ? RSVP_GetFirstNodeIfSessionListFull(session, direction, local) : nullptr;
    if (!record)
        record = RSVP_GetFirstNodeIfGlobalListFull(direction, local);
    // Reached only while both lists are below their limits, which bounds the number of records
    // allocated.
    if (!record)
        record = RSVP_New<RSVP_MSG_RECORD_NODE_S>(RSVP_MEM_SIGNAL, local);
    if (!record) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Alloc record node failed, " KEY_FMT ".", KEY_ARGS(*key));
        return nullptr;
    }

    // Looked up again: the eviction may have taken the last record of this very session.
    record->session = RSVP_TreeFind(local->maintain.msgSessionTree, *key);
    if (!record->session)
        record->session = RSVP_CreateMsgSession(key, local);
    if (!record->session) {
        RSVP_TRACE(RSVP_DBG_ERROR, "create msgSession failed, " KEY_FMT ".", KEY_ARGS(*key));
        // The record is in no list at this point, so freeing it is enough. The return below relies
        // on RSVP_Free clearing the pointer.
        RSVP_Free(&record, local);
    }
    return record;
}

RSVP_MSG_RECORD_NODE_S *RSVP_CreateMsgRecord(uint32_t msgType, uint32_t direction, const RSVP_S2L_LEAF_KEY_S *leafKey,
                                             RSVP_LOCAL_DATA_S *local)
{
    // The range test needs the four message types to be numbered in a row, as RFC 2205 does with 3
    // to 6.
    if (msgType < RSVP_MSG_PATHERR || msgType > RSVP_MSG_RESVTEAR)
        return nullptr;
    // Every value other than active becomes passive, since the direction is used as an index into
    // the lists.
    if (direction != RSVP_MSG_RECORD_ACTIVE)
        direction = RSVP_MSG_RECORD_PASSIVE;
    RSVP_MSG_SESSION_KEY_S key;
    RSVP_FillSessionByLspKey(&key, leafKey);
    RSVP_MSG_RECORD_NODE_S *record = RSVP_CreateMsgRecordNode(&key, direction, local);
    if (!record)
        return nullptr;

    record->msgType = static_cast<uint8_t>(msgType);
    record->direction = static_cast<uint8_t>(direction);
    record->lspId = leafKey->lspId;
    record->subGroupId = leafKey->subLsp.subGroupId;
    record->leafDest = leafKey->subLsp.leafDest;
    ZIB_GMT_SystimeGet(&record->time);
    // Both calls read the direction and the second also the session, so they come after these are
    // set. From here on the lists hold the record: the caller may fill it in but must not free it.
    RSVP_AddMsgRecordToGlobalList(record, local);
    RSVP_AddMsgRecordToSessionList(record, local);
    return record;
}

// What a record takes from its message

static void TakeError(RSVP_MSG_RECORD_NODE_S *record, const RSVP_ERROR_SPEC_S &errorSpec)
{
    record->errorCode = errorSpec.code;
    record->errorValue = errorSpec.value;
    record->errorNode = errorSpec.node;
}

void RSVP_FillMsgRecordNodeByPathErrMsg(RSVP_MSG_RECORD_NODE_S *record, const RSVP_COMM_MSG_S *msg)
{
    TakeError(record, msg->pathErr.errorSpec);
    record->downReason = msg->pathErr.downReason.code;
}

void RSVP_FillMsgRecordNodeByResvErrMsg(RSVP_MSG_RECORD_NODE_S *record, const RSVP_COMM_MSG_S *msg)
{
    TakeError(record, msg->resv.errorSpec);
}

// A teardown carries no error spec here, so the error fields stay as RSVP_CreateMsgRecord returned
// them.
void RSVP_FillMsgRecordNodeByPathTearMsg(RSVP_MSG_RECORD_NODE_S *record, const RSVP_COMM_MSG_S *msg)
{
    record->downReason = msg->pathTear.downReason.code;
}

void RSVP_FillMsgRecordNodeByResvTearMsg(RSVP_MSG_RECORD_NODE_S *record, const RSVP_COMM_MSG_S *msg)
{
    record->downReason = msg->resvTear.downReason.code;
}

void RSVP_FillMsgRecordNode(RSVP_MSG_RECORD_NODE_S *record, const RSVP_COMM_MSG_S *msg, uint32_t hopAddr)
{
    record->hopAddr = hopAddr;
    switch (record->msgType) {
    case RSVP_MSG_PATHERR:
        return RSVP_FillMsgRecordNodeByPathErrMsg(record, msg);
    case RSVP_MSG_RESVERR:
        return RSVP_FillMsgRecordNodeByResvErrMsg(record, msg);
    case RSVP_MSG_PATHTEAR:
        return RSVP_FillMsgRecordNodeByPathTearMsg(record, msg);
    // Stands for ResvTear alone, because RSVP_CreateMsgRecord refuses other types.
    default:
        return RSVP_FillMsgRecordNodeByResvTearMsg(record, msg);
    }
}

// For a caller that has an error spec but no RSVP_COMM_MSG_S. The hop and the error node are not
// set.
void RSVP_FillMsgRecordNodeByPkt(RSVP_MSG_RECORD_NODE_S *record, const RSVP_ERROR_SPEC_S *errorSpec,
                                 uint32_t downReason)
{
    record->errorCode = errorSpec->code;
    record->errorValue = errorSpec->value;
    record->downReason = downReason;
}

// Recording

static void TraceRecord(const RSVP_MSG_RECORD_NODE_S *record, RSVP_LOCAL_DATA_S *local)
{
    // Marks an active record in the traced type: a stored 3 appears as 131, while a passive one
    // stays 3.
    constexpr uint32_t kActiveBit = 0x80;
    RSVP_TRACE(RSVP_DBG_ERROR,
               "new recordNode Info, " KEY_FMT " msgType:%u, lspId:%u, hopAddr:0x%x, errCode:0x%u, errValue:0x%u, "
               "errNode:0x%x, downReason:%u, subGroupId:%u, leafAddr:0x%x.",
               KEY_ARGS(record->session->key),
               record->msgType | (record->direction == RSVP_MSG_RECORD_ACTIVE ? kActiveBit : 0), record->lspId,
               record->hopAddr, record->errorCode, record->errorValue, record->errorNode, record->downReason,
               record->subGroupId, record->leafDest);
}

void RSVP_RecordMsg(uint32_t msgType, uint32_t direction, const RSVP_S2L_LEAF_KEY_S *key, const RSVP_COMM_MSG_S *msg,
                    uint32_t hopAddr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local, msg}))
        return;
    if (RSVP_MSG_RECORD_NODE_S *record = RSVP_CreateMsgRecord(msgType, direction, key, local)) {
        RSVP_FillMsgRecordNode(record, msg, hopAddr);
        TraceRecord(record, local);
    }
}

void RSVP_RecordOwnMsg(uint32_t msgType, const RSVP_PSB_S *psb, const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local, msg}))
        return;
    if (RSVP_MSG_RECORD_NODE_S *record = RSVP_CreateMsgRecord(msgType, RSVP_MSG_RECORD_ACTIVE, &psb->leafKey, local)) {
        RSVP_FillMsgRecordNode(record, msg, 0);
        // Has to follow the fill, which stores the down reason of the message for three of the
        // four types; the one derived from the PSB replaces it.
        record->downReason = RSVP_OwnDownReasonCode(psb, local);
        TraceRecord(record, local);
    }
}

// The error spec is required for teardowns as well: with a null one, nothing is recorded.
void RSVP_RecordMsgByPkt(uint32_t msgType, uint32_t direction, const RSVP_S2L_LEAF_KEY_S *key,
                         const RSVP_ERROR_SPEC_S *errorSpec, uint32_t downReason, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local, errorSpec}))
        return;
    if (RSVP_MSG_RECORD_NODE_S *record = RSVP_CreateMsgRecord(msgType, direction, key, local)) {
        RSVP_FillMsgRecordNodeByPkt(record, errorSpec, downReason);
        TraceRecord(record, local);
    }
}
