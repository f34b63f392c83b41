#include "basic/capture/rsvp_bas_pktcap_event.h"

#include <algorithm>
#include <span>

#include "basic/capture/rsvp_bas_pktcap.h"
#include "basic/capture/rsvp_bas_pktcap_cause.h"
#include "basic/capture/rsvp_bas_pktcap_sock.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/distributed/rsvp_bas_dix_cause.h"
#include "basic/model/rsvp_bas_data_cache.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/config/rsvp_cor_cfg.h"
#include "core/hello/rsvp_cor_hello.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_maintain.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_session.h"
#include "include/rsvp_type_srefresh.h"
#include "include/rsvp_walk.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1149, "rsvp_bas_pktcap_event"};

// Gates

uint32_t RSVP_IsDiagnosingThisLsp(const RSVP_PSB_S *psb, const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return 0;
    const RSVP_ORLU_INFO_S *orlu = local->distributed.orlu;
    if (!orlu || orlu->isDiagnosing != 1 || (!psb && !key))
        return 0;
    const RSVP_S2L_LEAF_KEY_S &lsp = psb ? psb->leafKey : *key;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "Is Diagnosing Lsp: In[%x]Ss[%u]Eg[%x]LspId[%u]", lsp.sender, lsp.tunnelId,
               lsp.destination, lsp.lspId);
    return RSVP_ORLU_CmdIsOpen(local) == 1 && RSVP_CompareS2LLeafKey(&lsp, &orlu->diagLspKey) == 0;
}

uint32_t RSVP_CanStartCapPkt(const RSVP_S2L_LEAF_KEY_S *key, const RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kMostTimeOuts = 10;
    if (RSVP_AnyNull({local}))
        return 0;
    return RSVP_ORLU_CmdIsOpen(local) == 1 &&
           (!key || RSVP_IsSupportOrluDiag(nullptr, nullptr, node, key, local) == 1) &&
           RSVP_ListSize(local->peers.rsvpList) <= 1 && RSVP_GetCapPktTimeOutEntryNum(local) < kMostTimeOuts;
}

uint32_t RSVP_IsNeedStartCapPkt(const RSVP_PSB_S *psb, uint32_t sender, uint32_t isPath, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return 0;
    if (!RSVP_IsFullyConnected(psb)) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "lsp not up.");
        return 0;
    }
    // A repaired LSP has another sender: the state from before the repair is left to time out.
    const bool isOriginal = psb->frrInfo && psb->leafKey.tunnelExtId == sender;
    if (isPath != 0 && isOriginal && (psb->FastRerouteInUseFlag & RSVP_FRR_MP_IN_USE) != 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "mp inuse, old path cache.");
        return 0;
    }
    if (isPath == 0 && isOriginal &&
        (psb->FastRerouteInUseFlag & (RSVP_FRR_PLR_IN_USE | RSVP_FRR_DOWN_RECORDED)) != 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "plr inuse, old resv cache.");
        return 0;
    }
    return 1;
}

// Starting and stopping

uint32_t RSVP_FormCapSockKeyByCapEntry(const RSVP_CAP_PKT_ENTRY_S *capture, RSVP_CAP_SOCK_KEY_S *key,
                                       RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({capture, key, local}))
        return RSVP_ERR;
    const RSVP_CAP_PKT_KEY_S &packet = capture->stKey;
    const bool isOfLsp = packet.ucMsgType == RSVP_CAPMSG_PATH || packet.ucMsgType == RSVP_CAPMSG_RESV;
    if (isOfLsp && RSVP_IsSupportOrluDiag(nullptr, nullptr, nullptr, &packet.unKey.stLspKey, local) == 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "not support socket detec.");
        return RSVP_ERR;
    }
    const RSVP_SOCKET_CB_S *socket = &local->socket.globalSocket;
    if (packet.ucDirection == RSVP_CAPDIR_RECEIVE && packet.ucMsgType != RSVP_CAPMSG_PATH)
        if (const RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, packet.uiCapAddr))
            socket = &addr->socket;
    *key = {packet.ucDirection, socket->socketId, socket->pipeId};
    RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP Form Cap Sock Id By Cap Pkt Entry: SockId[%u]", key->uiSockId);
    return RSVP_OK;
}

static uint32_t PutOnSocket(RSVP_CAP_PKT_ENTRY_S *capture, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CAP_SOCK_KEY_S key{};
    if (RSVP_FormCapSockKeyByCapEntry(capture, &key, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "failed to form cap sock id.");
        return RSVP_ERR;
    }
    if (!RSVP_CreateCapSockEntry(&key, local)) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "failed to create cap sock.");
        return RSVP_ERR;
    }
    const uint32_t ret = RSVP_AddCapPktEntryToCapSock(capture, &key, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_PKTCAP, "failed to add capentry to cap sock:%u.", ret);
    return ret;
}

uint32_t RSVP_StartCapForTimeOut(const RSVP_CAP_PKT_KEY_S *key, RSVP_CAP_TIMEOUT_ENTRY_S *timeOut,
                                 RSVP_LOCAL_DATA_S *local)
{
    static constexpr const char *kNames[] = {"", "path", "resv", "hello", "sref"}; // by message
    if (RSVP_AnyNull({key, timeOut, local}) || key->ucMsgType > RSVP_CAPMSG_SREFRESH)
        return RSVP_ERR;
    RSVP_CAPTURE_SCOPE_S scope(local);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP start %s %s cap pkt : " RSVP_CAP_PKT_FMT,
               key->ucDirection == RSVP_CAPDIR_SEND ? "snd" : "rcv", kNames[key->ucMsgType], RSVP_CAP_PKT_ARGS(*key));
    RSVP_CAP_PKT_ENTRY_S *capture = RSVP_CreateCapPktEntry(key, local);
    if (!capture) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "failed to crate %s cap pkt entry.", kNames[key->ucMsgType]);
        return RSVP_ERR;
    }
    if (key->ucDirection == RSVP_CAPDIR_RECEIVE && key->ucMsgType == RSVP_CAPMSG_PATH)
        capture->uiFilterDst = key->unKey.stLspKey.destination; // a Path goes to the egress
    RSVP_AddCapPktEntryToTimeOutEntry(capture, timeOut, local);
    if (PutOnSocket(capture, local) == RSVP_OK)
        return RSVP_OK;
    const RSVP_CAP_PKT_KEY_S failed = *key;
    RSVP_DeleteCapPktEntry(&failed, local);
    return RSVP_ERR;
}

uint32_t RSVP_StopCapPktForTimeOutEntry(const RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({timeOut, local}))
        return RSVP_ERR;
    RSVP_CAPTURE_SCOPE_S scope(local);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP stop time out entry : " RSVP_CAP_TIMEOUT_FMT,
               RSVP_CAP_TIMEOUT_ARGS(timeOut->stKey));
    for (RSVP_CAP_PKT_ENTRY_S &capture : timeOut->stCapPktList) {
        if (capture.ucCapState != RSVP_CAPPKT_CAPTURING)
            continue;
        capture.ucCapState = RSVP_CAPPKT_STOPPED;
        if (RSVP_CAP_SOCK_ENTRY_S *capSock = RSVP_FindCapSockEntry(&capture.stCapSockKey, local))
            RSVP_RefreshCapSockStatus(capSock, RSVP_CAP_SOCK_ENTRY_STOPPED, local);
    }
    return RSVP_OK;
}

// Whom a lost neighbour concerns: one LSP for each ingress.
struct LSP_KEYS_S {
    static constexpr uint32_t kMost = 10;
    RSVP_S2L_LEAF_KEY_S keys[kMost];
    uint32_t count;
};

static void CollectKeys(const RSVP_TREE_S<RSVP_PSB_NBR_NODE_S, uint64_t> &nodes, uint32_t limit, LSP_KEYS_S *found,
                        RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_PSB_NBR_NODE_S &node : nodes) {
        if (found->count >= limit)
            return;
        const std::span known(found->keys, found->count);
        const bool isKnown = std::any_of(known.begin(), known.end(), [&](const RSVP_S2L_LEAF_KEY_S &key) {
            return key.tunnelExtId == node.psbKey.tunnelExtId;
        });
        if (!isKnown && RSVP_IsSupportOrluDiag(nullptr, nullptr, &node, &node.psbKey, local) == 1)
            found->keys[found->count++] = node.psbKey;
    }
}

uint32_t RSVP_GetLspKeyForHelloTimeOut(RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kMostUpstream = 4;
    if (RSVP_AnyNull({timeOut, local}))
        return RSVP_ERR;
    const RSVP_NBR_KEY_S &key = timeOut->stKey.unKey.stNbrKey;
    const RSVP_NBR_S *nbr = RSVP_GetNbr(&key.localAddr, &key.nbrAddr, local);
    if (!nbr)
        return RSVP_ERR;
    LSP_KEYS_S found{};
    CollectKeys(nbr->upPsbTree, kMostUpstream, &found, local);
    CollectKeys(nbr->downPsbTree, LSP_KEYS_S::kMost, &found, local);
    if (found.count == 0)
        return RSVP_OK;
    RSVP_Free(&timeOut->pstLspKeys, local);
    timeOut->uiLspKeyNum = 0;
    timeOut->pstLspKeys = RSVP_NewArray<RSVP_S2L_LEAF_KEY_S>(RSVP_MEM_SIGNAL, found.count, local);
    if (RSVP_AnyNull({timeOut->pstLspKeys}))
        return RSVP_ERR;
    std::copy_n(found.keys, found.count, timeOut->pstLspKeys);
    timeOut->uiLspKeyNum = found.count;
    return RSVP_OK;
}

// The time-out comes near

static RSVP_S2L_LEAF_KEY_S LspOf(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    RSVP_S2L_LEAF_KEY_S key{};
    RSVP_TransSessionAndSenderTemplateToLspKey(&key, &cache->sessionKey, &cache->key.sender, local);
    key.sender = key.tunnelExtId; // also while a PLR sends in its own name
    return key;
}

static RSVP_CAP_TIMEOUT_KEY_S TimeOutOf(uint8_t kind, const RSVP_S2L_LEAF_KEY_S &lsp)
{
    RSVP_CAP_TIMEOUT_KEY_S key{};
    key.ucType = kind;
    key.unKey.stLspKey = lsp;
    return key;
}
static RSVP_CAP_TIMEOUT_KEY_S TimeOutOf(const RSVP_NBR_KEY_S &nbr)
{
    RSVP_CAP_TIMEOUT_KEY_S key{};
    key.ucType = RSVP_CAPTIMEOUT_HELLO;
    key.unKey.stNbrKey = nbr;
    return key;
}

static RSVP_CAP_PKT_KEY_S PacketOf(uint8_t direction, uint8_t msgType, uint32_t address, const RSVP_S2L_LEAF_KEY_S &lsp)
{
    RSVP_CAP_PKT_KEY_S key{};
    key.ucDirection = direction;
    key.ucMsgType = msgType;
    key.uiCapAddr = address;
    key.unKey.stLspKey = lsp;
    return key;
}

// Null when it exists, or cannot be.
static RSVP_CAP_TIMEOUT_ENTRY_S *NewTimeOut(const RSVP_CAP_TIMEOUT_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_FindTimeOutEntry(&key, local)) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "timer out entry is already exist.");
        return nullptr;
    }
    return RSVP_CreateTimeOutEntry(&key, local);
}

// The Srefresh that would refresh the state instead of its message.
static uint32_t StartSrefresh(const RSVP_CACHE_S *cache, const RSVP_S2L_LEAF_KEY_S &lsp,
                              RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_NBR_S *nbr = RSVP_GetNbr(&cache->localAddr, &cache->nbrAddr, local);
    if (!nbr || !cache->msgId)
        return RSVP_OK;
    RSVP_CAP_PKT_KEY_S key{};
    key.ucDirection = RSVP_CAPDIR_RECEIVE;
    key.ucMsgType = RSVP_CAPMSG_SREFRESH;
    key.uiCapAddr = nbr->key.localAddr;
    key.unKey.stSrefreshKey = {nbr->key.localAddr, nbr->key.nbrAddr, cache->msgId->epoch, cache->msgId->msgId, lsp};
    const uint32_t ret = RSVP_StartCapForTimeOut(&key, timeOut, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_PKTCAP, "failed to start rcv sref cap.");
    return ret;
}

// Captures the message that 'packet' names, and its Srefresh.
static uint32_t WatchCache(uint8_t kind, const RSVP_CACHE_S *cache, const RSVP_CAP_PKT_KEY_S &packet,
                           RSVP_LOCAL_DATA_S *local)
{
    const RSVP_CAP_TIMEOUT_KEY_S key = TimeOutOf(kind, packet.unKey.stLspKey);
    RSVP_CAPTURE_SCOPE_S scope(local);
    RSVP_CAP_TIMEOUT_ENTRY_S *timeOut = NewTimeOut(key, local);
    if (!timeOut)
        return RSVP_ERR;
    if (RSVP_StartCapForTimeOut(&packet, timeOut, local) == RSVP_OK &&
        StartSrefresh(cache, packet.unKey.stLspKey, timeOut, local) == RSVP_OK)
        return RSVP_OK;
    RSVP_DeleteTimeOutEntry(&key, local);
    return RSVP_ERR;
}

#define CACHE_FMT "In[%x] Ss[%u] Eg[%x] LspId[%u] phop[%x]."
#define CACHE_ARGS(lsp, cache) (lsp).sender, (lsp).tunnelId, (lsp).destination, (lsp).lspId, (cache)->nbrAddr

uint32_t RSVP_ProcPathPreTimeOutForCapPkt(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}))
        return RSVP_ERR;
    if (!local->distributed.orlu)
        return RSVP_OK;
    const RSVP_S2L_LEAF_KEY_S lsp = LspOf(cache, local);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "path cache pre timer out: " CACHE_FMT, CACHE_ARGS(lsp, cache));
    const RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&lsp, local);
    if (!psb) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "failed to find psb.");
        return RSVP_ERR;
    }
    const RSVP_NBR_KEY_S nbr{cache->localAddr, cache->nbrAddr};
    if (RSVP_IsNeedStartCapPkt(psb, cache->key.sender.sender, 1, local) == 0 ||
        RSVP_CanStartCapPkt(&lsp, RSVP_GetPsbUpStreamNbrNode(psb, &nbr, local), local) == 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "cannot start cap pkt.");
        return RSVP_ERR;
    }
    return WatchCache(RSVP_CAPTIMEOUT_PATH, cache,
                      PacketOf(RSVP_CAPDIR_RECEIVE, RSVP_CAPMSG_PATH, lsp.destination, lsp), local);
}

uint32_t RSVP_ProcResvPreTimeOutForCapPkt(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}))
        return RSVP_ERR;
    if (!local->distributed.orlu)
        return RSVP_OK;
    const RSVP_S2L_LEAF_KEY_S lsp = LspOf(cache, local);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "resv cache pre timer out: " CACHE_FMT, CACHE_ARGS(lsp, cache));
    const RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&lsp, local);
    const RSVP_NBR_KEY_S nbr{cache->localAddr, cache->nbrAddr};
    if (!psb || RSVP_IsNeedStartCapPkt(psb, cache->key.sender.sender, 0, local) == 0 ||
        RSVP_CanStartCapPkt(&lsp, RSVP_GetPsbDownStreamNbrNode(psb, &nbr, local), local) == 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "cannot start cap pkt.");
        return RSVP_ERR;
    }
    const RSVP_NBR_S *nextHop = RSVP_GetNextHopNbrByPsb(psb, local);
    if (!nextHop) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "next hop fail.");
        return RSVP_ERR;
    }
    return WatchCache(RSVP_CAPTIMEOUT_RESV, cache,
                      PacketOf(RSVP_CAPDIR_RECEIVE, RSVP_CAPMSG_RESV, nextHop->key.localAddr, lsp), local);
}

uint32_t RSVP_ProcHelloPreTimeOutForCapPkt(const RSVP_NBR_KEY_S *nbr, uint32_t missed, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "hello pre timer out: local[%x] remote[%u] ucMissCount[%u].", nbr->localAddr,
               nbr->nbrAddr, missed);
    if (!local->distributed.orlu || RSVP_CanStartCapPkt(nullptr, nullptr, local) == 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "cannot start cap pkt.");
        return RSVP_ERR;
    }
    const uint32_t lostCount = local->hello.helloLostCount;
    if (missed + (lostCount > 3 ? 2 : 1) != lostCount)
        return RSVP_ERR;
    const RSVP_CAP_TIMEOUT_KEY_S key = TimeOutOf(*nbr);
    RSVP_CAPTURE_SCOPE_S scope(local);
    RSVP_CAP_TIMEOUT_ENTRY_S *timeOut = NewTimeOut(key, local);
    if (!timeOut)
        return RSVP_ERR;
    RSVP_CAP_PKT_KEY_S packet{};
    packet.ucDirection = RSVP_CAPDIR_RECEIVE;
    packet.ucMsgType = RSVP_CAPMSG_HELLO;
    packet.uiCapAddr = nbr->localAddr;
    packet.unKey.stNbrKey = *nbr;
    if (RSVP_StartCapForTimeOut(&packet, timeOut, local) == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "failed to start rcv hello cap.");
    RSVP_DeleteTimeOutEntry(&key, local);
    return RSVP_ERR;
}

// By summary refresh alone: the Path itself will not be sent again.
static bool IsPathAcknowledged(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CACHE_KEY_S key{};
    key.hop.address = psb->NextHopAddr;
    RSVP_GetSenderTemplateFromS2LLeafKey(&psb->leafKey, &key.sender);
    const RSVP_CACHE_S *cache = RSVP_GetPathSendCache(psb->lsp->session, &key, &psb->lsp->session->key, local);
    return cache && cache->msgId && cache->msgId->isAcked != 0;
}

uint32_t RSVP_ProcCreatePreTimeOutForCapPkt(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->lsp}) || RSVP_AnyNull({psb->lsp->session}))
        return RSVP_ERR;
    const RSVP_S2L_LEAF_KEY_S &lsp = psb->leafKey;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "create pre timer out: In[%x] Ss[%u] Eg[%x] LspId[%u].", lsp.sender, lsp.tunnelId,
               lsp.destination, lsp.lspId);
    if (RSVP_IsDiagnosingThisLsp(psb, nullptr, local) == 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "not detecting.");
        return RSVP_OK;
    }
    if (RSVP_CanStartCapPkt(&lsp, nullptr, local) == 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "cannot start cap pkt.");
        return RSVP_ERR;
    }
    const RSVP_CAP_TIMEOUT_KEY_S key = TimeOutOf(RSVP_CAPTIMEOUT_CREATE, lsp);
    RSVP_CAPTURE_SCOPE_S scope(local);
    RSVP_CAP_TIMEOUT_ENTRY_S *timeOut = NewTimeOut(key, local);
    if (!timeOut)
        return RSVP_ERR;
    const bool isSent = !IsPathAcknowledged(psb, local);
    const RSVP_CAP_PKT_KEY_S path = PacketOf(RSVP_CAPDIR_SEND, RSVP_CAPMSG_PATH, lsp.destination, lsp);
    if (isSent && RSVP_StartCapForTimeOut(&path, timeOut, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "failed to start snd path cap.");
        RSVP_DeleteTimeOutEntry(&key, local);
        return RSVP_ERR;
    }
    const RSVP_NBR_S *nextHop = RSVP_GetNextHopNbrByPsb(psb, local);
    if (!nextHop) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "next hop fail");
        if (!isSent)
            RSVP_DeleteTimeOutEntry(&key, local);
        return RSVP_OK;
    }
    const RSVP_CAP_PKT_KEY_S resv = PacketOf(RSVP_CAPDIR_RECEIVE, RSVP_CAPMSG_RESV, nextHop->key.localAddr, lsp);
    if (RSVP_StartCapForTimeOut(&resv, timeOut, local) == RSVP_OK)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "failed to start rcv resv cap.");
    RSVP_DeleteTimeOutEntry(&key, local);
    return RSVP_ERR;
}

// It has come

static uint32_t TimeOut(const RSVP_CAP_TIMEOUT_KEY_S &key, uint32_t cause, const RSVP_NBR_KEY_S &hop,
                        RSVP_LOCAL_DATA_S *local)
{
    RSVP_CAP_TIMEOUT_ENTRY_S *timeOut = RSVP_FindTimeOutEntry(&key, local);
    if (!timeOut) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "failed to find timeout entry.");
        return RSVP_ERR;
    }
    timeOut->uiTimeOutTime = QOD_SecondNow();
    ZIB_GMT_SystimeGet(&timeOut->stTimeOutSysTime);
    timeOut->uiCause = cause;
    timeOut->uiLocalAddr = hop.localAddr;
    timeOut->uiRemoteAddr = hop.nbrAddr;
    if (key.ucType == RSVP_CAPTIMEOUT_HELLO)
        RSVP_GetLspKeyForHelloTimeOut(timeOut, local);
    return RSVP_StopCapPktForTimeOutEntry(timeOut, local);
}

static uint32_t TimeOutCache(uint8_t kind, uint32_t cause, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}))
        return RSVP_ERR;
    if (!local->distributed.orlu)
        return RSVP_OK;
    const RSVP_S2L_LEAF_KEY_S lsp = LspOf(cache, local);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "%s cache formal timer out: " CACHE_FMT, kind == RSVP_CAPTIMEOUT_PATH ? "path" : "resv",
               CACHE_ARGS(lsp, cache));
    const RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&lsp, local);
    if (!psb) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "failed to find psb.");
        return RSVP_ERR;
    }
    const RSVP_NBR_KEY_S hop{cache->localAddr, cache->nbrAddr};
    if (kind == RSVP_CAPTIMEOUT_PATH && !RSVP_GetPsbUpStreamNbrNode(psb, &hop, local)) // the LSP does not live by it
        return RSVP_OK;
    return TimeOut(TimeOutOf(kind, lsp), cause, hop, local);
}

uint32_t RSVP_ProcPathTimeOutForCapPkt(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    return TimeOutCache(RSVP_CAPTIMEOUT_PATH, RSVP_CAUSE_PATH_TIMEOUT, cache, local);
}

uint32_t RSVP_ProcResvTimeOutForCapPkt(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    return TimeOutCache(RSVP_CAPTIMEOUT_RESV, RSVP_CAUSE_RESV_TIMEOUT, cache, local);
}

uint32_t RSVP_ProcHelloTimeOutForCapPkt(const RSVP_NBR_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "hello formal timer out: local[%x] remote[%u].", key->localAddr, key->nbrAddr);
    const RSVP_HELLO_PEER_S peer = RSVP_FindHelloPeer(*key, local);
    if (!peer || peer.gr->state != RSVP_GR_NORMAL) // it restarts, and keeps its LSPs
        return RSVP_OK;
    return TimeOut(TimeOutOf(*key), RSVP_CAUSE_HELLO_TIMEOUT, *key, local);
}

uint32_t RSVP_ProcCreateTimeOutForCapPkt(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    if (!local->distributed.orlu)
        return RSVP_OK;
    return TimeOut(TimeOutOf(RSVP_CAPTIMEOUT_CREATE, psb->leafKey), RSVP_CAUSE_CREATE_TIMEOUT,
                   {psb->OutIfAddr, psb->NextHopAddr}, local);
}

// It will not come after all

// The captures end without a cause, so that nothing is reported.
static uint32_t Refresh(const RSVP_CAP_TIMEOUT_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_CAP_TIMEOUT_ENTRY_S *timeOut = RSVP_FindTimeOutEntry(&key, local);
    if (!timeOut)
        return RSVP_ERR;
    return timeOut->uiTimeOutTime == 0 ? RSVP_StopCapPktForTimeOutEntry(timeOut, local) : RSVP_OK;
}

// Nearly always: this is asked for every refresh.
static bool IsNothingWatched(const RSVP_LOCAL_DATA_S *local)
{
    return !local->distributed.orlu || RSVP_TreeIsEmpty(local->distributed.orlu->timeoutTree);
}

uint32_t RSVP_ProcCacheRefreshForCapPkt(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}))
        return RSVP_ERR;
    if (IsNothingWatched(local) || (cache->type != RSVP_CACHE_PATH_RECV && cache->type != RSVP_CACHE_RESV_RECV))
        return RSVP_OK;
    const RSVP_S2L_LEAF_KEY_S lsp = LspOf(cache, local);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "cache timer refresh: " CACHE_FMT, CACHE_ARGS(lsp, cache));
    return Refresh(TimeOutOf(cache->type == RSVP_CACHE_PATH_RECV ? RSVP_CAPTIMEOUT_PATH : RSVP_CAPTIMEOUT_RESV, lsp),
                   local);
}

uint32_t RSVP_ProcHelloRefreshForCapPkt(const RSVP_NBR_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    if (IsNothingWatched(local))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "hello refresh: local[%x] remote[%u].", key->localAddr, key->nbrAddr);
    return Refresh(TimeOutOf(*key), local);
}

uint32_t RSVP_ProcStopCreateTimerForCapPkt(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return RSVP_ERR;
    return IsNothingWatched(local) ? RSVP_OK : Refresh(TimeOutOf(RSVP_CAPTIMEOUT_CREATE, psb->leafKey), local);
}

// The end

uint32_t RSVP_GetRecentRcvErrPktFlag(RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kRecentSec = 600;
    if (RSVP_AnyNull({timeOut, local}))
        return RSVP_ERR;
    const RSVP_ERR_PKT_NODE_S *last = RSVP_ListLast(local->maintain.errPktList);
    Systime now;
    QOD_SystimeGet(&now);
    if (last && QOD_SystimeRelSecCal(&last->time, &now) <= kRecentSec)
        timeOut->ucRecentErrPkt = 1;
    return RSVP_OK;
}

uint32_t RSVP_ProcTimeOutEntryEnd(RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({timeOut, local}))
        return RSVP_ERR;
    RSVP_CAPTURE_SCOPE_S scope(local);
    RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP timeout entry end: TimeOutKey: " RSVP_CAP_TIMEOUT_FMT,
               RSVP_CAP_TIMEOUT_ARGS(timeOut->stKey));
    for (RSVP_CAP_PKT_ENTRY_S &capture : timeOut->stCapPktList) {
        RSVP_DecideTimeOutCapPktResult(timeOut, &capture, local);
        timeOut->uiMaxStayTime = std::max(timeOut->uiMaxStayTime, capture.uiStayTime);
        capture.ucCapState = RSVP_CAPPKT_ENDED;
    }
    timeOut->uiResult += timeOut->uiResultBase;
    RSVP_GetRecentRcvErrPktFlag(timeOut, local);
    RSVP_SendCapPktResultForTimeOutEntry(timeOut, local);
    return RSVP_DeleteTimeOutEntry(&timeOut->stKey, local);
}

uint32_t RSVP_ProcCapPktEntryEnd(const RSVP_CAP_PKT_ENTRY_S *capture, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({capture, local}) || RSVP_AnyNull({capture->pstTimeOutEntry}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "RSVP cappkt entry end : " RSVP_CAP_PKT_FMT, RSVP_CAP_PKT_ARGS(capture->stKey));
    RSVP_CAP_TIMEOUT_ENTRY_S *timeOut = capture->pstTimeOutEntry;
    return RSVP_IsAllCapPktEntryEnd(timeOut, local) != 0 ? RSVP_ProcTimeOutEntryEnd(timeOut, local) : RSVP_OK;
}

// Runs 'body' for each capture entry. It may delete any of them, and returns nothing that matters.
static void ForEachCapture(RSVP_LOCAL_DATA_S *local, auto body)
{
    RSVP_WalkAll(local->distributed.orlu->capPktTree, body);
}

uint32_t RSVP_ProcAllCapPktEntryForCapSockEnd(const RSVP_CAP_SOCK_ENTRY_S *capSock, uint32_t stayTime, uint32_t size,
                                              RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kOverflow = 60000;
    if (RSVP_AnyNull({capSock, local}) || !local->distributed.orlu)
        return RSVP_ERR;
    RSVP_CAPTURE_SCOPE_S scope(local); // then the socket starts again, or goes
    const RSVP_CAP_SOCK_KEY_S key = capSock->stKey;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "cap sock end pro all cappkt entry: Dire[%u] SockId[%u]", key.ucDirection,
               key.uiSockId);
    ForEachCapture(local, [&](RSVP_CAP_PKT_ENTRY_S *capture) {
        if (capture->ucCapState != RSVP_CAPPKT_STOPPED || RSVP_Compare_CapPktSockKey(&capture->stCapSockKey, &key) != 0)
            return;
        if (capture->uiResult == RSVP_CAPRESULT_NONE)
            capture->uiResult = size >= kOverflow ? RSVP_CAPRESULT_OVERFLOW : RSVP_CAPRESULT_NOTHING;
        capture->ucCapState = RSVP_CAPPKT_ENDED;
        capture->stCapSockKey = {};
        capture->uiStayTime = stayTime;
        RSVP_ProcCapPktEntryEnd(capture, local);
    });
    return RSVP_OK;
}

// The timer

static constexpr RSVP_TIMER_DEF_S kCaptureTimer{
    .slot = RSVP_TIMER_CAPTURE, .ms = 10000, .option = RSVP_TIMER_OPTION_NONE};

uint32_t RSVP_StartOrluCapPktTimer(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !local->distributed.orlu)
        return RSVP_ERR;
    return RSVP_StartTimer(&local->distributed.orlu->captureTimer, kCaptureTimer, local);
}

static void Age(RSVP_CAP_PKT_ENTRY_S *capture, uint32_t now, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLongestCaptureSec = 600;
    constexpr uint32_t kLongestLifeSec = 1200;
    const uint32_t age = now - capture->uiStartTime;
    if (capture->ucCapState == RSVP_CAPPKT_CAPTURING && age > kLongestCaptureSec) {
        capture->ucCapState = RSVP_CAPPKT_STOPPED;
        if (RSVP_CAP_SOCK_ENTRY_S *capSock = RSVP_FindCapSockEntry(&capture->stCapSockKey, local))
            RSVP_RefreshCapSockStatus(capSock, RSVP_CAP_SOCK_ENTRY_STOPPED, local);
    } else if (capture->ucCapState == RSVP_CAPPKT_STOPPED && age > kLongestLifeSec) {
        capture->ucCapState = RSVP_CAPPKT_ENDED;
        RSVP_ProcCapPktEntryEnd(capture, local);
    }
}

uint32_t RSVP_ProcOrluCapPktTimer(void *, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !local->distributed.orlu)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "orlu cap pkt timer expired");
    local->distributed.orlu->captureTimer = 0;
    if (RSVP_TreeIsEmpty(local->distributed.orlu->capPktTree))
        return RSVP_OK;
    RSVP_CAPTURE_SCOPE_S scope(local);
    const uint32_t now = QOD_SecondNow();
    ForEachCapture(local, [&](RSVP_CAP_PKT_ENTRY_S *capture) { Age(capture, now, local); });
    return RSVP_StartOrluCapPktTimer(local);
}
