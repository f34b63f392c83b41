// When sessions and neighbours enter the session CAR. The white list is kept by rsvp_bas_data_wl, the rates by
// rsvp_bas_data_car.
#include "core/intake/rsvp_cor_cache_wl.h"

#include "basic/model/rsvp_bas_data_car.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_wl.h"
#include "basic/socket/rsvp_bas_socket_spec.h"
#include "core/backup/rsvp_cor_ha_rbackup_sock.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/intake/rsvp_cor_cache.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_psb.h"

// Enters the source address of a session and the neighbour of a cache in the session CAR. The
// upstream entry point handles both, the downstream one only the neighbour. For a source, the
// first successful call sets the socket option; later calls count the LSP and adjust the rate when
// the count has risen. A mark in the PSB, or in the receive cache when another instance has the
// core, keeps an LSP from being counted twice.
static constexpr RSVP_SOURCE_S kSource{1050, "rsvp_cor_cache_wl"};

// A macro, because adjacent string literals are joined only at compile time.
#define PREFIX "[RSVP-TE session car]Send path sock inet session "

// The core marks in its PSB that the LSP is counted. When that is another instance, the cache has the mark.
static uint32_t CountByCache(const RSVP_S2L_LEAF_KEY_S &key, RSVP_PATH_SRC_WL_CB_S *source, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CACHE_S *cache = RSVP_NmFindCacheOfLsp(RSVP_CACHE_PATH_RECV, key, 0, local);
    // Where the core is handled here the mark belongs in the PSB, so the cache must not count the
    // LSP in its place.
    if (!cache || RSVP_DI_IsHandledHere(cache->corePid, &key, local) ||
        (cache->flags & RSVP_CACHE_FLAG_IN_SESSION_CAR) != 0)
        return 0;
    RSVP_CountUp(source->lspNum);
    cache->flags |= RSVP_CACHE_FLAG_IN_SESSION_CAR;
    return 1;
}

// Returns 1 only when this call raised lspNum, which tells the caller that the rate needs
// adjusting. Two calls for the same LSP take lspNum from 4 to 5, not to 6, and the second returns
// 0.
uint32_t RSVP_isNeedAddWlLspNum(const RSVP_S2L_LEAF_KEY_S *key, RSVP_PATH_SRC_WL_CB_S *source, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, source, local}))
        return 0;
    RSVP_TRACE(RSVP_DBG_EVENT, PREFIX "lspkey: ingress = 0x%x, egress = 0x%x, extId = 0x%x, lspid = %u, tunnelid = %u",
               key->sender, key->destination, key->tunnelExtId, key->lspId, key->tunnelId);
    RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(key, local);
    if (!psb) {
        RSVP_TRACE(RSVP_DBG_EVENT, PREFIX "rsvp PSB is null.");
        return CountByCache(*key, source, local);
    }
    if (psb->addToPathInetSession != 0) {
        RSVP_TRACE(RSVP_DBG_EVENT, PREFIX "had add to path inetSessiion.");
        return 0;
    }
    RSVP_CountUp(source->lspNum);
    psb->addToPathInetSession = 1;
    RSVP_TRACE(RSVP_DBG_EVENT, PREFIX "pstWlCb->lspNum = %u, addToPathInetSession = %u, isNeedDynCalcCir = %u",
               source->lspNum, psb->addToPathInetSession, 1u);
    return 1;
}

uint32_t RSVP_SetPathSockInetSessOpt(const RSVP_SESSION_KEY_S *session, const RSVP_S2L_LEAF_KEY_S *key,
                                     RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kAnyAddr = 0;
    if (RSVP_AnyNull({session, key, local}))
        return RSVP_ERR;
    // The white list comes first: if the session cannot be entered, neither the standby nor the
    // socket hears of it.
    uint32_t ret = RSVP_AddSession2WhiteList(session, local);
    if (ret != RSVP_OK)
        return ret;
    RSVP_HA_SendPathWlToSlave(session, local);
    RSVP_PATH_SRC_WL_CB_S *source = RSVP_GetPathSrcWlCb(&session->tunnelExtId, local);
    if (!source)
        return RSVP_OK;

    RSVP_SOCKET_CB_S *socket = &local->socket.globalSocket;
    if (source->ucInetSessFlag != 1) {
        uint32_t options = RSVP_SOCK_OPT_INET_SESS;
        RSVP_SetSessionCarFlag(&options, local);
        ret = RSVP_SendInetSessOptMsgToSock(socket, kAnyAddr, source->srcAddr, RSVP_INET_SESS_ADD, options, local);
        // The flag is set only on success, so after a failure the next call for this source tries
        // the option again.
        source->ucInetSessFlag = ret == RSVP_OK;
        return ret;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, PREFIX "ucInetSessFlag = %u", source->ucInetSessFlag);
    // Repeated calls for an LSP that is already counted end here without recalculating the rate.
    if (RSVP_isNeedAddWlLspNum(key, source, local) == 1) {
        RSVP_TRACE(RSVP_DBG_EVENT, PREFIX "is need dyn calc cir.");
        RSVP_DynamicAdjustSessionCar(&kAnyAddr, &source->srcAddr, socket, local);
        RSVP_TRACE(RSVP_DBG_EVENT, PREFIX "opt, peerip = 0x%x  sockid = 0x%x.", source->srcAddr, socket->socketId);
    }
    return RSVP_OK;
}

// A missing neighbour is only traced. RSVP_OK therefore does not prove that a neighbour was
// entered.
static uint32_t ListNbr(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_NBR_S *nbr = RSVP_NmNbrOf(cache, local))
        RSVP_SetNbrSockInetSessOpt(nbr, RSVP_INET_SESS_ADD, local);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to find Nbr(LocalAddr = 0x%x, PeerAddr = 0x%x).", cache->localAddr,
                   cache->nbrAddr);
    return RSVP_OK;
}

uint32_t RSVP_NmProcUpStreamSockWhiteList(const RSVP_CACHE_S *cache, const RSVP_S2L_LEAF_KEY_S *key,
                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, key, local}))
        return RSVP_ERR;
    // The result is dropped on purpose of order: a failure for the source does not keep the
    // neighbour from being entered.
    RSVP_SetPathSockInetSessOpt(&cache->sessionKey, key, local);
    return ListNbr(cache, local);
}

uint32_t RSVP_NmProcDownStreamSockWhiteList(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({cache, local}) ? RSVP_ERR : ListNbr(cache, local);
}
