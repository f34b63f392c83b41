// Displays of message caches: by session, by sender and by neighbour, with the messages that they hold.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_cache.h"

struct RSVP_DISPLAY_S;
struct RSVP_SHW_CACHE_S;
struct RSVP_SHW_P2MP_CACHE_S;
struct RSVP_SHW_RSVP_CACHE_S;

void RSVP_DisplayCache(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayRsvpCacheInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayP2mpCache(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_DisplayP2mpSubLspCachInfo(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);
void RSVP_GetSenderTemplateForDisplayP2mpCache(RSVP_DISPLAY_S &display, RSVP_LOCAL_DATA_S *local);

RSVP_SHW_CACHE_S RSVP_FillCacheDisplayInfo(const RSVP_CACHE_S &cache, const RSVP_LOCAL_DATA_S *local);
RSVP_SHW_P2MP_CACHE_S RSVP_FillP2mpRsvpCacheInfo(const RSVP_CACHE_S &cache, const RSVP_LOCAL_DATA_S *local);
RSVP_SHW_RSVP_CACHE_S RSVP_FillRsvpCacheInfo(const RSVP_CACHE_S &cache);

struct RSVP_CACHE_NAME_S { // of one cache in its session
    uint32_t type;
    RSVP_SENDER_TEMPLATE_KEY_S sender; // all but a resv send cache
    uint32_t leaf;                     // a resv receive cache
    RSVP_RESV_SEND_KEY_S resvSendKey;  // a resv send cache
};
// The first one, since the hop is not named. Null: there is none.
const RSVP_CACHE_S *RSVP_FindCacheOfSender(const RSVP_SESSIONENTRY_S &session, const RSVP_CACHE_NAME_S &name);

// The stored message in hex, eight bytes a line. Digests and passwords are masked.
void RSVP_CacheMessageText(char (&text)[3583], const RSVP_CACHE_S &cache);
