// Message caches of the neighbour side: creation with their links to session and neighbour, look-up, removal, and their
// leaves.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_cache.h"

// 'tmpl' describes the cache: keys, hop, interfaces, TTLs, flags, message length and the neighbour's addresses.
uint32_t RSVP_CreateCache(const RSVP_CACHE_S *tmpl, uint32_t type, RSVP_CACHE_S **out, RSVP_LOCAL_DATA_S *local);
// Puts a cache made from 'tmpl' in the place of one whose message no longer fits; not for resv receive caches, which
// need no place. On RSVP_NO_MEMORY, or when the new neighbour cannot be had, the old cache stays as it is.
uint32_t RSVP_ReplaceCache(RSVP_CACHE_S **cacheRef, const RSVP_CACHE_S *tmpl, RSVP_LOCAL_DATA_S *local);
// What a cache takes over from the one it replaces: FRR mark, versions, refresh period and statistics.
void RSVP_InheritCacheHistory(RSVP_CACHE_S *cache, const RSVP_CACHE_S *old);
// The cache is zeroed. It takes the type of the template, unless it has been given one.
uint32_t RSVP_CacheInit(const RSVP_CACHE_S *tmpl, RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddCacheInSessionAndNbr(RSVP_CACHE_S *cache, uint32_t type, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetCacheInterface(const RSVP_CACHE_S *cache, uint32_t type, RSVP_LOCAL_DATA_S *local);
// The neighbour of 'key', made on the cache's interface when there is none.
uint32_t RSVP_GetOrCreateCacheNbr(const RSVP_CACHE_S *cache, const RSVP_NBR_KEY_S *key, RSVP_NBR_S **out,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetOrCreateCache(const RSVP_CACHE_S *tmpl, uint32_t type, RSVP_CACHE_S **out,
                               RSVP_LOCAL_DATA_S *local); // RSVP_EXISTS when it is there already

// Without a hop in the key the first cache of the sender counts.
uint32_t RSVP_GetCache(const RSVP_SESSION_KEY_S *sessionKey, const RSVP_CACHE_KEY_S *key,
                       const RSVP_RESV_SEND_KEY_S *resvSendKey, uint32_t type, RSVP_CACHE_S **out,
                       RSVP_LOCAL_DATA_S *local);
RSVP_CACHE_S *RSVP_GetPathSendCache(const RSVP_SESSIONENTRY_S *session, const RSVP_CACHE_KEY_S *key,
                                    const RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local);
RSVP_CACHE_S *RSVP_GetPathRevCache(const RSVP_SESSIONENTRY_S *session, const RSVP_CACHE_KEY_S *key,
                                   const RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetSendPathCacheAgain(const RSVP_CACHE_S *tmpl, uint32_t type, RSVP_CACHE_S **out,
                                    RSVP_LOCAL_DATA_S *local);

// Links. Taking the last thing out of a session or neighbour may delete that.
uint32_t RSVP_RemoveCacheInSession(RSVP_SESSIONENTRY_S *session, RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_InsertNbrCacheTree(RSVP_NBR_S *nbr, RSVP_CACHE_S *cache, uint32_t type, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RemoveCacheInNbr(RSVP_NBR_S **nbrRef, RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
void RSVP_IncNbrCacheSum(RSVP_NBR_S *nbr, uint8_t sessionCType, uint32_t type, RSVP_LOCAL_DATA_S *local);
void RSVP_DecNbrCacheSum(RSVP_NBR_S *nbr, uint8_t sessionCType, uint32_t type, RSVP_LOCAL_DATA_S *local);
void RSVP_IncP2pNbrCacheSum(RSVP_NBR_S *nbr, uint32_t type, RSVP_LOCAL_DATA_S *local);
void RSVP_DecP2pNbrCacheSum(RSVP_NBR_S *nbr, uint32_t type, RSVP_LOCAL_DATA_S *local);
void RSVP_IncP2mpNbrCacheSum(RSVP_NBR_S *nbr, uint32_t type, RSVP_LOCAL_DATA_S *local);
void RSVP_DecP2mpNbrCacheSum(RSVP_NBR_S *nbr, uint32_t type, RSVP_LOCAL_DATA_S *local);

// Removal
uint32_t RSVP_RemoveCache(RSVP_CACHE_S **cacheRef, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RemoveLeafAndCache(RSVP_CACHE_S **cacheRef, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteLeafOfCache(RSVP_CACHE_S **cacheRef, RSVP_LOCAL_DATA_S *local);

// Leaves. The session may go with the last one: hold it to go on using it.
void RSVP_InitLeaf(RSVP_CACHE_LEAF_S *leaf, const RSVP_SENDER_TEMPLATE_KEY_S *sender, uint32_t leafDest, uint32_t hop,
                   uint32_t corePid, RSVP_LOCAL_DATA_S *local);
RSVP_CACHE_LEAF_S *RSVP_FindLeaf(const RSVP_SESSIONENTRY_S *session, const RSVP_SENDER_TEMPLATE_KEY_S *sender,
                                 uint32_t leafDest, uint32_t hop, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteLeaf(RSVP_SESSIONENTRY_S *session, RSVP_CACHE_LEAF_S **leafRef, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RemoveLeafInCache(RSVP_SESSIONENTRY_S *session, RSVP_CACHE_LEAF_S *leaf, RSVP_LOCAL_DATA_S *local);
// Files a leaf under another hop. Where that key is taken the leaf is deleted: RSVP_EXISTS.
uint32_t RSVP_MoveLeaf(RSVP_SESSIONENTRY_S *session, RSVP_CACHE_LEAF_S *leaf, uint32_t hop, RSVP_LOCAL_DATA_S *local);
// The same for all leaves of the path send cache that had 'key'.
void RSVP_MoveAllLeaf(RSVP_SESSIONENTRY_S *session, const RSVP_CACHE_KEY_S *key, uint32_t hop,
                      RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteAllLeaf(RSVP_SESSIONENTRY_S *session, const RSVP_CACHE_KEY_S *key, RSVP_LOCAL_DATA_S *local);

// Frees the S2L lists of the entries in use; the record itself is the caller's.
uint32_t RSVP_FREEResvDecodeInfo(RSVP_RESV_DECODE_INFO_S *info, RSVP_LOCAL_DATA_S *local);
