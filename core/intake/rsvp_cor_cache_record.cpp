// The list of last records: ten sessions with eight caches each, the least recently used giving way. The displays of
// LSPs read it.
#include "core/intake/rsvp_cor_cache_record.h"

#include <cstring>

#include "basic/model/rsvp_bas_data_key.h"
#include "include/rsvp_log.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_maintain.h"

static constexpr RSVP_SOURCE_S kSource{1050, "rsvp_cor_cache_record"};

static constexpr uint32_t kMaxSessions = 10;
static constexpr uint32_t kMaxCachesPerSession = 8;

using SESSION_RECORD = RSVP_LAST_RECORD_CACHE_SESSION_NODE_S;
using CACHE_RECORD = RSVP_LAST_RECORD_CACHE_PKT_NODE_S;

static uint32_t NoMemory(RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ERROR, "Malloc memory fail.");
    return RSVP_NO_MEMORY;
}

void RSVP_FreeLastRecordCacheListPktNode(CACHE_RECORD *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record}))
        return;
    RSVP_Free(&record->packet, local);
    RSVP_Free(&record->cache, local);
    RSVP_Free(&record, local);
}

static void DropRecord(SESSION_RECORD *session, CACHE_RECORD *record, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ListRemove(session->pktList, record);
    RSVP_FreeLastRecordCacheListPktNode(record, local);
}

void RSVP_FreeLastRecordCacheListSessionNode(SESSION_RECORD *session, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session}))
        return;
    for (CACHE_RECORD &record : session->pktList)
        DropRecord(session, &record, local);
    RSVP_Free(&session, local);
}

uint32_t RSVP_CompareSession(const RSVP_SESSION_KEY_S *key, const SESSION_RECORD *session)
{
    return !RSVP_AnyNull({key, session}) && RSVP_Compare_Sessions(key, &session->session) == 0 ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_FillCacheLastPktInfo(const RSVP_CACHE_S *cache, RSVP_CACHE_S *copy, uint16_t msgLength,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, copy, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Start to fill cache info\n");
    const RSVP_SESSION_KEY_S &session = cache->sessionKey;
    *copy = {.sessionKey = {.destination = session.destination,
                            .tunnelId = session.tunnelId,
                            .tunnelExtId = session.tunnelExtId},
             .key = {.sender = {.sender = cache->key.sender.sender, .lspId = cache->key.sender.lspId}},
             .type = cache->type,
             .ipTtl = cache->ipTtl,
             .sendTtl = cache->sendTtl,
             .inIfIndex = cache->inIfIndex,
             .outIfIndex = cache->outIfIndex,
             .corePid = cache->corePid,
             .msgLength = msgLength};
    const size_t size = RSVP_COMMON_HEAD + msgLength;
    copy->message = RSVP_NewArray<uint8_t>(RSVP_MEM_LOG, size, local);
    if (!copy->message)
        return NoMemory(local);
    if (cache->message && cache->msgLength >= msgLength)
        memcpy(copy->message, cache->message, size);
    RSVP_MaskSecrets(copy->message, size);
    return RSVP_OK;
}

static CACHE_RECORD *NewRecord(const RSVP_CACHE_S *cache, uint16_t msgLength, RSVP_LOCAL_DATA_S *local)
{
    auto *record = RSVP_New<CACHE_RECORD>(RSVP_MEM_LOG, local);
    if (!record)
        return nullptr;
    record->cache = RSVP_New<RSVP_CACHE_S>(RSVP_MEM_LOG, local);
    if (!record->cache) {
        RSVP_Free(&record, local);
        return nullptr;
    }
    ZIB_GMT_SystimeGet(&record->time);
    RSVP_FillCacheLastPktInfo(cache, record->cache, msgLength, local); // worth keeping without its message too
    record->packet = record->cache->message;
    return record;
}

// The session's record, or a new one in place of the oldest; in either case out of the list.
static SESSION_RECORD *TakeSession(const RSVP_SESSION_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    RSVP_LIST_S<SESSION_RECORD> &sessions = local->intake.lastRecordList;
    for (SESSION_RECORD &session : sessions) {
        if (RSVP_CompareSession(&key, &session) == RSVP_OK) {
            RSVP_ListRemove(sessions, &session);
            return &session;
        }
    }
    auto *session = RSVP_New<SESSION_RECORD>(RSVP_MEM_LOG, local);
    if (!session)
        return nullptr;
    session->session = key;
    RSVP_LIST_INIT(session->pktList, listNode);
    if (RSVP_ListSize(sessions) >= kMaxSessions) {
        SESSION_RECORD *oldest = RSVP_ListLast(sessions);
        RSVP_ListRemove(sessions, oldest);
        RSVP_FreeLastRecordCacheListSessionNode(oldest, local);
    }
    return session;
}

uint32_t RSVP_ProcLastRecordCacheList(const RSVP_CACHE_S *tmpl, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tmpl, cache, local}))
        return RSVP_ERR;
    CACHE_RECORD *record = NewRecord(cache, tmpl->msgLength, local);
    if (!record)
        return NoMemory(local);
    SESSION_RECORD *session = TakeSession(cache->sessionKey, local);
    if (!session) {
        RSVP_FreeLastRecordCacheListPktNode(record, local);
        return NoMemory(local);
    }
    if (RSVP_ListSize(session->pktList) >= kMaxCachesPerSession)
        DropRecord(session, RSVP_ListLast(session->pktList), local);
    RSVP_ListPushFront(session->pktList, record);
    RSVP_ListPushFront(local->intake.lastRecordList, session);
    return RSVP_OK;
}
