#include "core/intake/rsvp_cor_proc_send.h"

#include "basic/capture/rsvp_bas_pktcap.h"
#include "basic/capture/rsvp_bas_pktcap_event.h"
#include "basic/codec/rsvp_bas_encdec_head.h"
#include "basic/codec/rsvp_bas_encode_send.h"
#include "basic/maintain/rsvp_bas_maintain.h"
#include "basic/model/rsvp_bas_data_cache.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/socket/rsvp_bas_sock_path.h"
#include "basic/socket/rsvp_bas_socket_send.h"
#include "core/intake/rsvp_cor_proc.h"
#include "core/reliable/rsvp_cor_auth.h"
#include "core/reliable/rsvp_cor_reliable.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_orlu.h"
#include "include/rsvp_type_packet.h"
#include "scheduler/rsvp_bas_dbg_count.h"

static constexpr RSVP_SOURCE_S kSource{1086, "rsvp_cor_proc_send"};

// Integrity

struct SEND_AUTH_S {
    const RSVP_CFG_AUTH_S *config; // null: none
    RSVP_ADDR_S *address;          // whose sequence numbers are used
};

// Errors and tears are sent without their cache, but belong to an LSP that may run over a bypass.
static RSVP_CACHE_S *FindCacheOfLsp(const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local)
{
    RSVP_CACHE_KEY_S key{};
    key.sender = pkt->stSenderKey;
    key.hop.address = pkt->uiHopAddr;
    RSVP_CACHE_S *cache = nullptr;
    RSVP_GetCache(&pkt->stSessionKey, &key, nullptr, RSVP_CACHE_PATH_RECV, &cache, local);
    return cache;
}

static uint32_t SelectAuth(const RSVP_PKT_INFO_S *pkt, const RSVP_CACHE_S *cache, const RSVP_NBR_S *nbr,
                           SEND_AUTH_S *auth, RSVP_LOCAL_DATA_S *local)
{
    const uint8_t type = pkt->ucMsgType;
    if (type == RSVP_MSG_CHALLENGE)
        return RSVP_OK;
    if ((type == RSVP_MSG_HELLO || type == RSVP_MSG_RESPONSE) && pkt->uiLocalAddr == local->LsrId) {
        constexpr uint32_t kByNodeId = 0;
        nbr = RSVP_GetNbr(&kByNodeId, &pkt->uiHopAddr, local);
    }
    const bool isOverBypass =
        cache ? cache->isFrrInUse == 1 : (pkt->ucIsRepeated == 1 || type == RSVP_MSG_RESVCONF) && pkt->ucFrrInUse == 1;
    RSVP_NBR_S stranger; // a Response needs no neighbour, and a repeated tear may have outlived its own
    const RSVP_NBR_S *peer =
        nbr ? nbr : RSVP_NbrOrStranger({pkt->uiLocalAddr, pkt->uiHopAddr}, pkt->uiOutIfIndex, &stranger, local);
    uint32_t isPeer = 0;
    if (RSVP_GetMatchingAuthInfo(peer, &auth->config, &isPeer, isOverBypass, local) != RSVP_OK)
        return nbr ? RSVP_ERR : RSVP_OK; // nobody would ask for the node identifier of a stranger
    if (!auth->config)
        return RSVP_OK;
    bool useLsrId = isPeer != 0 || (pkt->stSessionKey.flags & RSVP_SESSION_GMPLS) != 0;
    auth->address = RSVP_TreeFind(local->interface.addrTree, useLsrId ? local->LsrId : pkt->uiLocalAddr);
    return auth->address ? RSVP_OK : RSVP_ERR;
}

// Counting

static void CountFailed(const RSVP_PKT_INFO_S &pkt, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    RSVP_RecodeInterfaceSendPacketFailed(pkt.uiOutIfIndex, pkt.ucMsgType, local);
    const uint8_t cType = pkt.stSessionKey.cType;
    if (cType != RSVP_SESSION_P2P && cType != RSVP_SESSION_P2MP)
        return;
    RSVP_TRAFFIC_COUNT_S &count = cType == RSVP_SESSION_P2P ? local->intake.p2pCount : local->intake.p2mpCount;
    RSVP_CountUp(count.sent.total);
    if (pkt.ucMsgType == RSVP_MSG_PATH && !(cache && cache->isMarked != 0))
        RSVP_CountUp(count.pathSendFail);
    else if (pkt.ucMsgType == RSVP_MSG_RESV)
        RSVP_CountUp(count.resvSendFail);
}

static void CountSent(const RSVP_PKT_INFO_S &pkt, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    bool isP2mp = pkt.stSessionKey.cType == RSVP_SESSION_P2MP;
    isP2mp ? RSVP_IncrP2mpPktSndNo(pkt.ucMsgType, cache, local) : RSVP_IncrP2pPktSndNo(pkt.ucMsgType, cache, local);
    RSVP_RecodeInterfaceSendPacket(pkt.uiOutIfIndex, pkt.ucMsgType, local);

    bool isReliable = pkt.uiMsgIdEpoch != 0 && (pkt.ucMsgIdFlags & 1) != 0 && pkt.ucIsRepeated == 0;
    if (!isReliable)
        return;
    isP2mp ? RSVP_IncrP2mpRetransSndNo(pkt.ucMsgType, local) : RSVP_IncrP2pRetransSndNo(pkt.ucMsgType, local);
    RSVP_RecodeInterfaceRetransPacket(pkt.uiOutIfIndex, pkt.ucMsgType, local);
}

// Sending

// Nothing that a former master has left running may speak to its neighbours: it would outdate the master's numbers.
uint32_t RSVP_NmSendSockPkt(RSVP_PKT_INFO_S *pkt, RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, local}) || RSVP_AnyNull({pkt->pucPkt}) || !RSVP_IsMaster(local))
        return RSVP_ERR;
    const uint8_t type = pkt->ucMsgType;
    RSVP_IFENTRY_S *ifEntry = RSVP_TreeFind(local->interface.ifTree, pkt->uiOutIfIndex);
    if (!ifEntry && type != RSVP_MSG_PATHERR)
        return RSVP_FAIL("No out-if for pkt: msg-type = %c, out-if = %u, next-hop = 0x%x", type, pkt->uiOutIfIndex,
                         pkt->uiHopAddr);

    RSVP_NBR_S *nbr = RSVP_GetNbr(&pkt->uiLocalAddr, &pkt->uiHopAddr, local);
    if (!cache && (type == RSVP_MSG_PATHERR || type == RSVP_MSG_RESVTEAR))
        cache = FindCacheOfLsp(pkt, local);
    SEND_AUTH_S auth{};
    if (SelectAuth(pkt, cache, nbr, &auth, local) != RSVP_OK)
        return RSVP_ERR;
    if (cache)
        nbr = RSVP_GetNbr(&cache->localAddr, &cache->nbrAddr, local);

    RSVP_AttachCacheToSocketPath(type, cache, nbr, local);
    RSVP_SetPacketSndCapFlag(pkt, cache, local);
    RSVP_CheckIsNeedCreateMsgId(pkt, nbr, cache, local);

    RSVP_PKT_INFO_S sent = *pkt; // the stored packet stays as it is for the next refresh
    uint32_t ret = RSVP_ReEncodePacket(&sent, auth.config, ifEntry, auth.address, local);
    if (ret == RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_PKT_HEX, "RSVP_NmSendSockPkt.");
        RSVP_NmSendSockPktDbg(&sent, local);
        ret = RSVP_SendSockMsg(&sent, local);
    }
    if (sent.uiBlackhole == 1)
        return ret;
    sent.uiOutIfIndex = pkt->uiOutIfIndex; // counted where it was meant to leave
    if (ret == RSVP_OK)
        CountSent(sent, cache, local);
    else
        CountFailed(sent, cache, local);
    if (cache) {
        RSVP_RecodeLspPacketInfo(cache, local);
        RSVP_RecordCacheUpdateTime(cache);
    }
    return ret;
}

void RSVP_NmAddressToNbr(RSVP_COMM_MSG_S *msg, const RSVP_NBR_KEY_S &nbrKey, uint32_t outIfIndex)
{
    msg->srcAddr = nbrKey.localAddr;
    msg->dstAddr = nbrKey.nbrAddr;
    msg->outIfIndex = outIfIndex;
    msg->ipTtl = 255;
    msg->head.sendTtl = 1;
    msg->head.versionFlags = RSVP_VERSION_1;
}

RSVP_PKT_INFO_S RSVP_NmPacketOfMsg(const RSVP_COMM_MSG_S *msg, uint16_t length, RSVP_LOCAL_DATA_S *local)
{
    return {.uiInIfIndex = RSVP_NO_IF,
            .uiOutIfIndex = msg->outIfIndex,
            .uiDstAddr = msg->dstAddr,
            .uiSrcAddr = msg->srcAddr,
            .uiHopAddr = msg->dstAddr,
            .uiLocalAddr = msg->srcAddr,
            .usPktLen = length,
            .usIpHdrLen = RSVP_IP_HEAD,
            .ucMsgType = msg->head.msgType,
            .ucTtl = msg->ipTtl,
            .pucPkt = local->frame.packetBuffer};
}

// Capture

uint32_t RSVP_SetPacketSndCapFlag(RSVP_PKT_INFO_S *pkt, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, local}))
        return RSVP_ERR;
    if (pkt->ucMsgType != RSVP_MSG_PATH)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "SetPacketSndCapFlag path Cache");
    if (!cache)
        return RSVP_OK;
    RSVP_S2L_LEAF_KEY_S lsp{};
    RSVP_TransSessionAndSenderTemplateToLspKey(&lsp, &cache->sessionKey, &cache->key.sender, local);
    lsp.sender = lsp.tunnelExtId;
    if (RSVP_IsDiagnosingThisLsp(nullptr, &lsp, local) == 0)
        return RSVP_OK;

    RSVP_CAP_PKT_KEY_S key{};
    key.ucDirection = RSVP_CAPDIR_SEND;
    key.ucMsgType = RSVP_CAPMSG_PATH;
    key.uiCapAddr = lsp.destination;
    key.unKey.stLspKey = lsp;
    RSVP_TRACE(RSVP_DBG_PKTCAP,
               "SetPacketSndCapFlag cappkt entry key : type[%u]Dire[%u]CapAddr[%x]In[%x]Ss[%u]LspId[%u]Egress[%x]"
               "ExtId[%x]Gmpls[%u]SessCtype[%u]Dest[%x]SubOrID[%x]SubID[%u].",
               key.ucMsgType, key.ucDirection, key.uiCapAddr, lsp.sender, lsp.tunnelId, lsp.lspId, lsp.destination,
               lsp.tunnelExtId, lsp.flags, lsp.cType, lsp.subLsp.leafDest, lsp.subLsp.subGroupOrigId,
               lsp.subLsp.subGroupId);
    RSVP_SetPacketSndCapFlagByEntryAndSock(pkt, &key, local);
    return RSVP_OK;
}

void RSVP_SetPacketSndCapFlagByEntryAndSock(RSVP_PKT_INFO_S *pkt, const RSVP_CAP_PKT_KEY_S *key,
                                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, key, local}))
        return;
    const RSVP_CAP_PKT_ENTRY_S *entry = RSVP_FindCapPktEntry(key, local);
    if (!entry)
        return;
    RSVP_TRACE(RSVP_DBG_PKTCAP, " cappkt entry State : [%u]", entry->ucCapState);
    const RSVP_CAP_SOCK_ENTRY_S *capSock = RSVP_FindCapSockEntry(&entry->stCapSockKey, local);
    if (capSock && entry->ucCapState == RSVP_CAPPKT_CAPTURING && capSock->ucCapState == RSVP_CAPSTATE_CAPTURING)
        pkt->ucCapture = 1;
}
