// The core's requests to remove a cache, and its answers to the Path and Resv messages that it was handed.
#include "core/intake/rsvp_cor_cache_core.h"

#include "basic/model/rsvp_bas_data_cache.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "core/intake/rsvp_cor_cache.h"
#include "core/intake/rsvp_cor_cache_wl.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_trans.h"

static constexpr RSVP_SOURCE_S kSource{1050, "rsvp_cor_cache_core"};

static RSVP_CACHE_S *FindSentResv(const RSVP_S2L_LEAF_KEY_S &key, const RSVP_RESV_SEND_KEY_S *resvSendKey,
                                  RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SESSION_KEY_S session = RSVP_NmSessionOf(key);
    const RSVP_CACHE_KEY_S unused{};
    RSVP_CACHE_S *cache = nullptr;
    RSVP_GetCache(&session, &unused, resvSendKey, RSVP_CACHE_RESV_SEND, &cache, local);
    return cache;
}

bool RSVP_NmIsSentByOtherCore(uint32_t type, const RSVP_S2L_LEAF_KEY_S &key, uint32_t hopAddr, uint32_t corePid,
                              RSVP_LOCAL_DATA_S *local)
{
    if (type != RSVP_CACHE_PATH_SEND)
        return false;
    const RSVP_CACHE_S *cache = RSVP_NmFindCacheOfLsp(type, key, hopAddr, local);
    return cache && cache->corePid != corePid;
}

uint32_t RSVP_NmProcRemoveCacheMsg(uint32_t type, const RSVP_S2L_LEAF_KEY_S *key, uint32_t hopAddr,
                                   const RSVP_RESV_SEND_KEY_S *resvSendKey, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, resvSendKey, local}))
        return RSVP_ERR;
    RSVP_CACHE_S *cache = type == RSVP_CACHE_RESV_SEND ? FindSentResv(*key, resvSendKey, local)
                                                       : RSVP_NmFindCacheOfLsp(type, *key, hopAddr, local);
    if (!cache) {
        RSVP_TRACE(
            RSVP_DBG_ERROR,
            "No Cache When Processing Remove Cache Msg(CacheType = %u), Session(dest addr: 0x%x, src addr: 0x%x, "
            "tunnel id: %d), Lsp(sender: 0x%x, lsp id: %d), (leaf addr:0x%x, subgroupid:0x%x, "
            "subgrouporigid:0x%x).\r\n",
            type, key->destination, key->tunnelExtId, key->tunnelId, key->sender, key->lspId, key->subLsp.leafDest,
            key->subLsp.subGroupId, key->subLsp.subGroupOrigId);
        return RSVP_OK;
    }
    if (cache->type != type)
        RSVP_ASSERT("assert-info:iip=%u,eip=%u,id=%u,type=%u,lid=%u,sgid=%u.", key->tunnelExtId, key->destination,
                    key->tunnelId, type, key->lspId, key->subLsp.subGroupId);
    return RSVP_RemoveLeafAndCache(&cache, local);
}

// An answer to an earlier version of the Path says nothing about the stored one.
static uint32_t PathAnswered(const RSVP_S2L_LEAF_KEY_S &key, uint32_t hopAddr, uint32_t cacheCounter,
                             RSVP_LOCAL_DATA_S *local)
{
    RSVP_CACHE_S *cache = RSVP_NmFindCacheOfLsp(RSVP_CACHE_PATH_RECV, key, hopAddr, local);
    if (!cache)
        return RSVP_ERR;
    if (cacheCounter == RSVP_PATH_NOT_TAKEN)
        cache->coreState = RSVP_CORE_REOPENED;
    else if (cache->coreCount == cacheCounter)
        cache->coreState = RSVP_CORE_TAKEN;
    return RSVP_OK;
}

static bool IsEveryLeafAnswered(const RSVP_CACHE_S *cache)
{
    for (const RSVP_CACHE_LEAF_S &leaf : cache->leafList) {
        if (leaf.coreState != RSVP_CORE_TAKEN)
            return false;
    }
    return true;
}

static uint32_t ResvAnswered(const RSVP_S2L_LEAF_KEY_S &key, uint32_t hopAddr, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SESSION_KEY_S sessionKey = RSVP_NmSessionOf(key);
    const RSVP_SENDER_TEMPLATE_KEY_S sender = RSVP_NmCacheKeyOf(key, hopAddr).sender;
    const RSVP_SESSIONENTRY_S *session = RSVP_GetSessionEntry(&sessionKey, local);
    RSVP_CACHE_LEAF_S *leaf = session ? RSVP_FindLeaf(session, &sender, key.subLsp.leafDest, hopAddr, local) : nullptr;
    if (!leaf)
        return RSVP_ERR;
    RSVP_CACHE_S *cache = leaf->cache;
    if (!cache)
        return RSVP_OK;
    leaf->coreState = RSVP_CORE_TAKEN;
    if (!IsEveryLeafAnswered(cache))
        return RSVP_OK;
    cache->coreState = RSVP_CORE_TAKEN;
    if ((sessionKey.flags & RSVP_SESSION_GMPLS) == 0)
        RSVP_NmProcDownStreamSockWhiteList(cache, local);
    return RSVP_OK;
}

uint32_t RSVP_NmProcNotifyRspMsg(uint32_t kind, const RSVP_S2L_LEAF_KEY_S *key, uint32_t hopAddr, uint32_t cacheCounter,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    switch (kind) {
    case RSVP_STATE_PATH:
        return PathAnswered(*key, hopAddr, cacheCounter, local);
    case RSVP_STATE_RESV:
        return ResvAnswered(*key, hopAddr, local);
    default:
        RSVP_TRACE(RSVP_DBG_PATH, "notify response message for unknown type: %u", kind);
        return RSVP_OK;
    }
}
