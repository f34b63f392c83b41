// A ResvTear removes the reservation of the leaves that it names (RFC 2205 3.1.6, RFC 4875 7.2.2). The core is told
// once per sender. The leaves stay in their cache and its lifetime runs on, since the core may refuse the tear.
#include "core/intake/rsvp_cor_cache_resvtear.h"

#include "basic/codec/rsvp_bas_decode_tear.h"
#include "basic/model/rsvp_bas_data_cache.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "core/distributed/rsvp_cor_di_trans.h"
#include "core/intake/rsvp_cor_cache.h"
#include "core/intake/rsvp_cor_cache_core.h"
#include "core/intake/rsvp_cor_cache_resvmsg.h"
#include "core/intake/rsvp_cor_cache_send.h"
#include "core/intake/rsvp_cor_proc_send.h"
#include "core/reliable/rsvp_cor_auth_recv.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_packet.h"
#include "include/rsvp_type_session.h"

static constexpr RSVP_SOURCE_S kSource{1189, "rsvp_cor_cache_resvtear"};

// The leaves that are meant

static uint32_t NameLeaf(RSVP_RESV_FLOW_INFO_S *flow, uint32_t leafDest, RSVP_LOCAL_DATA_S *local)
{
    auto *s2l = RSVP_New<RSVP_S2L_FLOW_NODE_S>(RSVP_MEM_CORE_MSG, local);
    if (!s2l)
        return RSVP_ERR;
    s2l->destination = leafDest;
    RSVP_ListPushBack(flow->s2lList, s2l);
    return RSVP_OK;
}

uint32_t RSVP_AddleafWhenP2pFilterSpecHasNoleaf(const RSVP_SESSIONENTRY_S *session, RSVP_RESV_FLOW_INFO_S *flow,
                                                RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({session, flow, local}) ? RSVP_ERR : NameLeaf(flow, session->key.destination, local);
}

uint32_t RSVP_AddLeafWhenP2mpFilterSpecHasNoLeaf(const RSVP_SESSIONENTRY_S *session,
                                                 const RSVP_RESV_DECODE_INFO_S *info, RSVP_RESV_FLOW_INFO_S *flow,
                                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, info, flow, local}))
        return RSVP_ERR;
    for (RSVP_CACHE_LEAF_S *leaf = RSVP_TreeFindOrNext(session->leafTree, {flow->filterSpec, 0, 0});
         leaf && RSVP_CompareSenderTemplate(&leaf->key.sender, &flow->filterSpec) == 0;
         leaf = RSVP_TreeNext(session->leafTree, leaf)) {
        if (leaf->key.hop == info->hop.address && NameLeaf(flow, leaf->key.leafDest, local) != RSVP_OK)
            return RSVP_ERR;
    }
    return RSVP_OK;
}

uint32_t RSVP_AddLeafWhenFilterSpecNoLeaf(const RSVP_SESSIONENTRY_S *session, const RSVP_RESV_DECODE_INFO_S *info,
                                          RSVP_RESV_FLOW_INFO_S *flow, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session}))
        return RSVP_ERR;
    switch (session->key.cType) {
    case RSVP_SESSION_P2P:
        return RSVP_AddleafWhenP2pFilterSpecHasNoleaf(session, flow, local);
    case RSVP_SESSION_P2MP:
        return RSVP_AddLeafWhenP2mpFilterSpecHasNoLeaf(session, info, flow, local);
    default:
        return RSVP_OK;
    }
}

// To the core

uint32_t RSVP_SendResvTearMsgToCore(RSVP_CACHE_S *cache, const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, pkt, local}))
        return RSVP_ERR;
    RSVP_DI_TRANS_MSG_S trans =
        RSVP_NmTransOfPacket(RSVP_TRANS_RESVTEAR, pkt, RSVP_NmLspKeyOf(cache, local), cache->corePid);
    return RSVP_SendMsgToCoreByPid(&trans, cache, local);
}

uint32_t RSVP_SendResvTearMsgToCoreByLeaf(const RSVP_PKT_INFO_S *pkt, const RSVP_RESV_DECODE_INFO_S *info,
                                          const RSVP_CACHE_LEAF_S *leaf, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, info, leaf, local}))
        return RSVP_ERR;
    RSVP_S2L_LEAF_KEY_S key{};
    RSVP_TransSessionAndSenderTemplateToLspKey(&key, &info->session, &leaf->key.sender, local);
    const RSVP_DI_TRANS_MSG_S trans = RSVP_NmTransOfPacket(RSVP_TRANS_RESVTEAR, pkt, key, leaf->corePid);
    return RSVP_SendTransMsgToCore(&trans, local);
}

uint32_t RSVP_UnlinkLeafInResvCache(const RSVP_PKT_INFO_S *pkt, RSVP_SESSIONENTRY_S *session,
                                    const RSVP_RECEIVED_RESV_S *tear, const RSVP_RESV_FLOW_INFO_S *flow,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, session, tear, flow, local}))
        return RSVP_ERR;
    const RSVP_MESSAGE_ID_S *messageId = RSVP_NmMsgIdOf(tear->ctx.mask, tear->info.messageId);
    bool isCoreTold = false;
    uint32_t ret = RSVP_OK;
    for (const RSVP_S2L_FLOW_NODE_S &s2l : flow->s2lList) {
        auto find = [&] {
            return RSVP_FindLeaf(session, &flow->filterSpec, s2l.destination, tear->info.hop.address, local);
        };
        RSVP_CACHE_LEAF_S *leaf = find();
        if (leaf && !leaf->cache) {
            RSVP_SendResvTearMsgToCoreByLeaf(pkt, &tear->info, leaf, local);
            continue;
        }
        if (leaf && !isCoreTold) {
            ret = RSVP_IsAckDesired(messageId) ? RSVP_NmJudgeMsgId(pkt, leaf->cache, messageId, local) : RSVP_OK;
            if (ret != RSVP_OK) {
                RSVP_TRACE(RSVP_DBG_SREFRESH, "RSVP_SREF : Discard disorder Rtear message[ErrCode:%u]!", ret);
                return ret;
            }
            ret = RSVP_SendResvTearMsgToCore(leaf->cache, pkt, local);
            isCoreTold = true;
            leaf = find();
        }
        if (leaf && leaf->cache) { // when the reservation comes back, the same Resv must not pass for a refresh
            leaf->coreState = RSVP_CORE_NOT_TAKEN;
            leaf->cache->coreState = RSVP_CORE_NOT_TAKEN;
        }
    }
    return ret;
}

uint32_t RSVP_ProcAllLeafInFilterSpec(const RSVP_PKT_INFO_S *pkt, RSVP_SESSIONENTRY_S *session,
                                      RSVP_RECEIVED_RESV_S *tear, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, session, tear, local}))
        return RSVP_ERR;
    for (RSVP_RESV_FLOW_INFO_S &flow : RSVP_NmFlowsOf(&tear->info)) {
        const RSVP_CACHE_S *path = RSVP_NmFindSentPath(session->key, flow.filterSpec, pkt->uiHopAddr, local);
        if (path && !RSVP_IsAuthorisedFor(pkt, path, local))
            return RSVP_ERR;
        if (RSVP_ListSize(flow.s2lList) == 0 &&
            RSVP_AddLeafWhenFilterSpecNoLeaf(session, &tear->info, &flow, local) != RSVP_OK)
            return RSVP_ERR;
        if (uint32_t ret = RSVP_UnlinkLeafInResvCache(pkt, session, tear, &flow, local); ret != RSVP_OK)
            return ret;
    }
    return RSVP_OK;
}

uint32_t RSVP_NmProcResvTearMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pkt, local}) || RSVP_AnyNull({pkt->pucPkt}))
        return RSVP_ERR;
    RSVP_RECEIVED_RESV_S tear(pkt, local);
    uint32_t ret =
        RSVP_DecodeResvTearMsgPart(pkt, RSVP_NmObjectsOf(pkt), RSVP_NmObjectsLength(pkt), &tear.info, &tear.ctx, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "\r\nDecode ResvTear Fail[ErrCode:%u]\r\n", ret);
        return RSVP_NmRefuseMalformed(pkt, ret, local);
    }
    RSVP_NmAcknowledge(pkt, RSVP_NmMsgIdOf(tear.ctx.mask, tear.info.messageId), local);
    RSVP_SESSIONENTRY_S *session = RSVP_GetSessionEntry(&tear.info.session, local);
    if (!session)
        return RSVP_OK;
    RSVP_REF_S held(session, local);
    tear.info.session.flags = session->key.flags;
    return RSVP_ProcAllLeafInFilterSpec(pkt, session, &tear, local);
}

// From the core

uint32_t RSVP_NmProcTransResvTearMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({trans, local}))
        return RSVP_ERR;
    RSVP_PKT_INFO_S pkt = RSVP_NmPacketOfTrans(RSVP_MSG_RESVTEAR, trans);
    pkt.stSenderKey.subGroupId = trans->subGroupId;
    pkt.stSenderKey.subGroupOrigId = trans->subGroupOrigId;
    RSVP_TRACE(RSVP_DBG_PATHTEAR, "mpls RSVP_NmProcTransResvTearMsg usSubGroupID=%d stSubGroupOrignatorID.uiIP4Addr=%x",
               trans->subGroupId, trans->subGroupOrigId);

    if (RSVP_CACHE_S *path =
            RSVP_NmFindCache(RSVP_CACHE_PATH_RECV, pkt.stSessionKey, pkt.stSenderKey, trans->hopAddr, local)) {
        const RSVP_S2L_LEAF_KEY_S &key = trans->key;
        RSVP_TRACE(
            RSVP_DBG_PATHTEAR,
            "mpls find path recv cache,session id = %d,ingress=%x,egress=%x,lspid=%d,sessiontype=%d,stCacheKeyhop=%x",
            key.tunnelId, key.tunnelExtId, key.destination, key.lspId, key.cType, trans->hopAddr);
        RSVP_NmAllowRetry(path);
    }
    uint32_t ret = RSVP_NmSendSockPkt(&pkt, nullptr, local);
    RSVP_TRACE(RSVP_DBG_RESVTEAR, "RSVP: Nm send resv tear pkt %s.", ret == RSVP_OK ? "success" : "failed");
    return ret;
}
