#include "core/backup/rsvp_cor_ha_apply_lsp.h"

#include <utility>

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_lsp.h"
#include "basic/model/rsvp_bas_data_bandwidth.h"
#include "basic/model/rsvp_bas_data_count.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/backup/rsvp_cor_ha_apply_branch.h"
#include "core/backup/rsvp_cor_ha_apply_detour.h"
#include "core/backup/rsvp_cor_ha_apply_psb.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_session.h"

static constexpr RSVP_SOURCE_S kSource{1221, "rsvp_cor_ha_apply_lsp"};

// The session

uint32_t RSVP_HA_UpdateSession(RSVP_SESSIONENTRY_S **out, const RSVP_HA_LSP_S *lsp, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({out, lsp, local}))
        return RSVP_ERR;
    const uint32_t ret = RSVP_GetOrCreateSessionEntry(&lsp->sessionKey, out, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to allocate memory.");
        return ret;
    }
    (*out)->style.style = lsp->style;
    return RSVP_OK;
}

// The LSP node

// As for a received Path: the rate of the TSpec is the bandwidth of an LSP that names none for its class type.
void RSVP_HA_UpdateDsteBandWidth(RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({info, local}))
        return;
    RSVP_CLASSTYPE_S &classType = info->lsp.classType;
    const RSVP_SENDER_TSPEC_S &tspec = info->lsp.senderTspec;
    if (classType.count > 1)
        return;
    float &bandwidth = classType.bandwidth[classType.classType];
    if (RSVP_IsZeroBandwidth(bandwidth) && tspec.cType != RSVP_TSPEC_ETHERNET)
        bandwidth = tspec.bucket.rate;
    if (!RSVP_IsZeroBandwidth(bandwidth))
        classType.count = 1;
}

// '*kept' becomes what was read, also when that is nothing.
template <class Record> static void TakeOver(Record **kept, Record **read, RSVP_LOCAL_DATA_S *local)
{
    RSVP_Free(kept, local);
    *kept = std::exchange(*read, nullptr);
}

// The policy, which holds a password, is not sent. It comes with the next Path.
uint32_t RSVP_HA_UpdateGmplsLspInfo(RSVP_LSP_NODE_S *lsp, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({lsp, info, local}))
        return RSVP_ERR;
    if (!lsp->gmpls)
        lsp->gmpls = RSVP_New<RSVP_GMPLS_INFO_S>(RSVP_MEM_SIGNAL, local);
    if (!lsp->gmpls) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Memory malloc failed!\r\n");
        return RSVP_NO_MEMORY;
    }
    const RSVP_GMPLS_INFO_S none{};
    const RSVP_GMPLS_INFO_S &read = info->lsp.gmpls ? *info->lsp.gmpls : none;
    lsp->gmpls->pathNotifyAddr = read.pathNotifyAddr;
    lsp->gmpls->resvNotifyAddr = read.resvNotifyAddr;
    lsp->gmpls->pathAdminStatus = read.pathAdminStatus;
    lsp->gmpls->resvAdminStatus = read.resvAdminStatus;
    return RSVP_OK;
}

void RSVP_HA_UpdateBandwidthExt(RSVP_LSP_NODE_S *lsp, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    TakeOver(&lsp->bwExt, &info->lsp.bwExt, local);
    if (lsp->bwExt)
        RSVP_TRACE(RSVP_DBG_OBJECT, "Slave decode bw ext, Pir=%u,Cbs=%u,Pbs=%u!\r\n", lsp->bwExt->pir, lsp->bwExt->cbs,
                   lsp->bwExt->pbs);
}

void RSVP_HA_UpdateGmplsProtection(RSVP_LSP_NODE_S *lsp, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    TakeOver(&lsp->protection, &info->lsp.protection, local);
    if (lsp->protection)
        RSVP_TRACE(RSVP_DBG_OBJECT, "Slave decode Protection, ucLspProtectType=%u,ucLinkFlags=%u,ucCType=%u!\r\n",
                   lsp->protection->lspFlags, lsp->protection->linkFlags, lsp->protection->cType);
}

static uint8_t KindOf(const RSVP_SESSION_KEY_S &session)
{
    if (session.cType == RSVP_SESSION_P2MP)
        return RSVP_LSP_P2MP;
    return (session.flags & RSVP_SESSION_GMPLS) != 0 ? RSVP_LSP_GMPLS : RSVP_LSP_P2P;
}

static uint32_t TakeObjects(RSVP_LSP_NODE_S *lsp, RSVP_HA_PSB_INFO_S *info, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_LSP_NODE_S &read = info->lsp;
    lsp->senderTspec = read.senderTspec;
    lsp->labelRequest = read.labelRequest;
    lsp->flowSpec = read.flowSpec;
    lsp->fastReroute = read.fastReroute;
    lsp->classType = read.classType;
    lsp->pathObjects = read.pathObjects;
    lsp->resvObjects = read.resvObjects;
    RSVP_SetObject(lsp->pathObjects, RSVP_HAS_SENDER_TEMPLATE);
    RSVP_SetObject(lsp->resvObjects, RSVP_HAS_SESSION | RSVP_HAS_STYLE | RSVP_HAS_FILTER_SPEC | RSVP_HAS_FLOWSPEC);
    if (lsp->senderTspec.cType == RSVP_TSPEC_ETHERNET)
        lsp->switchingKind = lsp->senderTspec.ethernet.switchingGranularity;
    lsp->cspfRouteQuery = 1; // until the next Path of a tunnel manager tells
    TakeOver(&lsp->adspec, &info->lsp.adspec, local);
    RSVP_HA_UpdateBandwidthExt(lsp, info, local);
    RSVP_HA_UpdateGmplsProtection(lsp, info, local);
    return lsp->lspKind == RSVP_LSP_GMPLS ? RSVP_HA_UpdateGmplsLspInfo(lsp, info, local) : RSVP_OK;
}

uint32_t RSVP_HA_UpdateLspNode(RSVP_LSP_NODE_S **out, RSVP_SESSIONENTRY_S *session, RSVP_HA_PSB_INFO_S *info,
                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({out, session, info, local}))
        return RSVP_ERR;
    *out = RSVP_GetLspNode(session, info->lsp.lspId, local);
    if (!*out) {
        if (const uint32_t ret = RSVP_CreateLspNode(out, local); ret != RSVP_OK) {
            RSVP_TRACE(RSVP_DBG_ERROR, "Failed to allocate memory.");
            return ret;
        }
        (*out)->lspId = info->lsp.lspId;
        RSVP_AddLspNodeToSession(session, *out, local);
    }
    (*out)->senderAddr = info->lsp.senderAddr;
    (*out)->lspKind = KindOf(session->key);
    return TakeObjects(*out, info, local);
}

// The LSP

static uint32_t BuildPsb(RSVP_HA_LSP_S *lsp, RSVP_LSP_NODE_S *node, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PSB_S *psb = nullptr;
    uint32_t ret = RSVP_HA_UpdatePsb(&psb, node, &lsp->info, local);
    if (ret != RSVP_OK)
        return ret;
    ret = RSVP_HA_UpdateDetourAndPsbNbrNodeInfo(lsp, psb, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA: Failed to Update detour and psbnbrnode info failed!");
        return ret;
    }
    if (RSVP_IsP2mp(psb))
        return RSVP_OK;
    if (RSVP_HA_IsNeedUpdateBranch(psb) == 0) {
        RSVP_UncountUpPsb(psb, local); // detours alone are no LSP that is up
        return RSVP_OK;
    }
    ret = RSVP_HA_UpdateBranch(node, psb, lsp->info, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_HA:update branch fail.");
    return ret;
}

// Session and node are held, so that whatever stays empty goes at the end.
static uint32_t BuildLsp(RSVP_HA_LSP_S *lsp, RSVP_LOCAL_DATA_S *local)
{
    RSVP_SESSIONENTRY_S *session = nullptr;
    uint32_t ret = RSVP_HA_UpdateSession(&session, lsp, local);
    if (ret != RSVP_OK)
        return ret;
    RSVP_REF_S heldSession(session, local);
    RSVP_HA_UpdateDsteBandWidth(&lsp->info, local);
    RSVP_LSP_NODE_S *node = nullptr;
    ret = RSVP_HA_UpdateLspNode(&node, session, &lsp->info, local);
    if (!node)
        return ret;
    RSVP_REF_S heldNode(node, local);
    return ret == RSVP_OK ? BuildPsb(lsp, node, local) : ret;
}

void RSVP_HA_UpdateLsp(RSVP_HA_LSP_S *lsp, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({lsp, local}))
        return;
    RSVP_S2L_LEAF_KEY_S key;
    RSVP_HA_GetS2LLspKey4UpdatePsb(lsp->sessionKey, lsp->info, &key); // the PSB may be gone afterwards
    if (BuildLsp(lsp, local) == RSVP_OK)
        return;
    RSVP_CountUp(local->backup.apply.failedLsps);
    RSVP_HA_DelP2PLsp(&key, local);
}

uint32_t RSVP_HA_RcvRealBackupUpdateLspMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Real backup lsp.");
    RSVP_OWNER_S<RSVP_HA_LSP_S, RSVP_HA_FreeHaLsp> lsp(RSVP_HA_NewHaLsp(local), local);
    if (!lsp) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to allocate memory!]");
        return RSVP_NO_MEMORY;
    }
    const uint32_t ret = RSVP_HA_DecTlv_BackupLsp(tlv, lsp.get(), local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Fail to decode backup lsp(ErrCode = %u).]", ret);
        RSVP_CountUp(local->backup.slaveCnt.decodeFail);
        return ret;
    }
    RSVP_HA_UpdateLsp(lsp.get(), local);
    return RSVP_OK;
}

// Deletion

#define KEY_FMT "Ingress=0x%x; Egress=0x%x; TunnelId=%u; LspId=%u, LeafAddr=0x%x, SubGroupId=0x%x, SubGroupOrigId=0x%x"
#define KEY_ARGS(key)                                                                                                  \
    (key)->sender, (key)->destination, (key)->tunnelId, (key)->lspId, (key)->subLsp.leafDest,                          \
        (key)->subLsp.subGroupId, (key)->subLsp.subGroupOrigId

void RSVP_HA_DelP2PLsp(const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return;
    const RSVP_SESSION_KEY_S sessionKey = RSVP_SessionOfLeafKey(*key);
    RSVP_SESSIONENTRY_S *session = RSVP_GetSessionEntry(&sessionKey, local);
    if (!session) {
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "No need to delete LSP(Ingress = 0x%x; Egress = 0x%x; TunnelId =%u; LSPID = %u) in slave RSVP for "
                   "it doesn't exist.",
                   key->sender, key->destination, key->tunnelId, key->lspId);
        return;
    }
    const RSVP_LSP_NODE_S *lsp = RSVP_GetLspNode(session, key->lspId, local);
    if (!lsp)
        return;
    RSVP_PSB_S *psb = RSVP_GetPsb(lsp, &key->subLsp, local);
    if (!psb) {
        RSVP_TRACE(RSVP_DBG_EVENT, "No need to delete LSP(" KEY_FMT ") in slave RSVP for it doesn't exist.",
                   KEY_ARGS(key));
        return;
    }
    const RSVP_S2L_LEAF_KEY_S deleted = psb->leafKey; // 'key' may be its own
    RSVP_SlaveDeleteSrvPriPsbNode(psb, local);
    RSVP_DeletePsb(&psb, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "[LSP((" KEY_FMT ") was removed from slave RSVP.)]", KEY_ARGS(&deleted));
}

uint32_t RSVP_HA_RcvRealBackupDelLspMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Real backup delete P2P lsp.");
    RSVP_S2L_LEAF_KEY_S key;
    const uint32_t ret = RSVP_HA_DecTlv_BackupDelLsp(tlv, &key, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP_HA]: Failed to decode realbackup message for deleting LSP(ErrCode = %u).",
                   ret);
        RSVP_CountUp(local->backup.slaveCnt.decodeFail);
        return ret;
    }
    RSVP_HA_DelP2PLsp(&key, local);
    return RSVP_OK;
}
