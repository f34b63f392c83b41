// For diagnosis: the last caches that were created, with their first message, for the sessions that had one last.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

// Records a cache whose message has just been stored.
uint32_t RSVP_ProcLastRecordCacheList(const RSVP_CACHE_S *tmpl, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
// 'copy->message' is allocated, and the caller's.
uint32_t RSVP_FillCacheLastPktInfo(const RSVP_CACHE_S *cache, RSVP_CACHE_S *copy, uint16_t msgLength,
                                   RSVP_LOCAL_DATA_S *local);
// RSVP_OK when the record is that of the session.
uint32_t RSVP_CompareSession(const RSVP_SESSION_KEY_S *key, const RSVP_LAST_RECORD_CACHE_SESSION_NODE_S *session);

// For records that are in no list any more.
void RSVP_FreeLastRecordCacheListPktNode(RSVP_LAST_RECORD_CACHE_PKT_NODE_S *record, RSVP_LOCAL_DATA_S *local);
void RSVP_FreeLastRecordCacheListSessionNode(RSVP_LAST_RECORD_CACHE_SESSION_NODE_S *session, RSVP_LOCAL_DATA_S *local);
