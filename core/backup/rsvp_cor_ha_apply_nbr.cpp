#include "core/backup/rsvp_cor_ha_apply_nbr.h"

#include <algorithm>
#include <cstring>

#include "basic/detour/rsvp_bas_detour.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/backup/rsvp_cor_ha_apply_lsp.h"
#include "core/hello/rsvp_cor_gr_fsm.h"
#include "core/hello/rsvp_cor_gr_nbr.h"
#include "core/hello/rsvp_cor_hello.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "core/reliable/rsvp_cor_auth_state.h"
#include "core/reliable/rsvp_cor_auth_window.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_auth.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_psb_nbr.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1219, "rsvp_cor_ha_apply_nbr"};

// Hello and restart

uint32_t RSVP_HA_UpdateHelloInfo(RSVP_NBR_HELLO_INFO_S *hello, const RSVP_HA_NBR_S &read, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({hello, local}))
        return RSVP_ERR;
    hello->localInstance = read.localInstance;
    hello->peerInstance = read.peerInstance;
    RSVP_SetHelloState(&read.localAddr, &read.nbrAddr, hello, read.helloState, local);
    hello->alarmFlag = read.helloAlarm;
    return RSVP_OK;
}

uint32_t RSVP_HA_UpdateGrInfo(RSVP_NBR_GR_INFO_S *gr, const RSVP_HA_NBR_S &read, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({gr, local}))
        return RSVP_ERR;
    gr->peerRestartTime = read.peerRestartTime;
    gr->peerRecoveryTime = read.peerRecoveryTime;
    gr->version = read.grVersion;
    gr->action = read.grAction;
    gr->actionFlags = read.grActionFlags;
    gr->state = read.grState;
    gr->fsmAction = read.grFsmAction;
    gr->capability = read.grCapability;

    RSVP_StopTimer(&gr->restartTimer, local);
    RSVP_StopTimer(&gr->recoveryTimer, local);
    const RSVP_NBR_KEY_S key{read.localAddr, read.nbrAddr};
    if (gr->state == RSVP_GR_RECONNECTING)
        RSVP_StartGrRestartTimer(key, gr, local);
    else if (gr->state == RSVP_GR_RECOVERING)
        RSVP_StartGrRecoveryTimer(key, gr, local);
    else if (gr->state != RSVP_GR_NORMAL)
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-GR-Helper: Unkown GR-Helper-FSM state: 0x%x]", gr->state);
    return RSVP_OK;
}

// Signed packets

// The master tells only of each new high word, so numbers of the last one may still come.
static void RestartWindows(RSVP_RECV_AUTH_S *auth, uint32_t seqHigh, RSVP_LOCAL_DATA_S *local)
{
    if (seqHigh == 0)
        return;
    for (RSVP_AUTH_WINDOW_S *window : {auth->raWindow, auth->nraWindow})
        RSVP_RestartAuthWindow(window, uint64_t{seqHigh - 1} << 32, local);
}

uint32_t RSVP_HA_UpdateRecvAuthInfo(RSVP_NBR_S *nbr, const RSVP_HA_NBR_S &read, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    if (std::ranges::all_of(read.authKeyId, [](uint8_t byte) { return byte == 0; })) {
        RSVP_DeleteNbrAuth(nbr, local);
        return RSVP_OK;
    }
    RSVP_CreateNbrAuth(nbr, local);
    if (!nbr->recvAuth) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_AUTH: Create recv auth(LocalAddr=0x%x, NbrAddr=0x%x) failed.",
                   nbr->key.localAddr, nbr->key.nbrAddr);
        return RSVP_NO_MEMORY;
    }
    std::memcpy(nbr->recvAuth->keyId, read.authKeyId, sizeof(read.authKeyId));
    const RSVP_CFG_AUTH_S anySize{}; // the first packet brings the configured one
    for (RSVP_AUTH_WINDOW_S **window : {&nbr->recvAuth->raWindow, &nbr->recvAuth->nraWindow})
        if (RSVP_ResizeAuthWindow(window, &anySize, local) != RSVP_OK) {
            RSVP_TRACE(RSVP_DBG_ERROR, "RSVP_AUTH: Create Message Windows(LocalAddr=0x%x, NbrAddr=0x%x) failed.",
                       nbr->key.localAddr, nbr->key.nbrAddr);
            return RSVP_NO_MEMORY;
        }
    RestartWindows(nbr->recvAuth, read.authSeq, local);
    nbr->recvAuth->alarmFlag = read.authAlarm;
    return RSVP_OK;
}

// Updates

uint32_t RSVP_HA_ProcUpdateIfNbr(const RSVP_HA_NBR_S &read, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_NBR_S *nbr = nullptr;
    RSVP_GetOrCreateNbr(&read.localAddr, &read.nbrAddr, read.ifIndex, &nbr, local);
    if (!nbr)
        return RSVP_FAIL("[RSVP-HA: Failed to create nbr(LocalAddr = 0x%x, NbrAddr = 0x%x).]", read.localAddr,
                         read.nbrAddr);
    nbr->NbrNodeId = read.NbrNodeId;
    nbr->nbrState = read.nbrState & ~RSVP_NBR_BFD_UP;
    nbr->uiBfdState = RSVP_BFD_STATE_NONE; // of the time when this copy was the master
    nbr->wasBfdUp = (read.nbrState & RSVP_NBR_BFD_UP) != 0;
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-HA]: hello lost alarm flag= %u,auth fail alarm flag=%u]", read.helloAlarm,
               read.authAlarm);
    RSVP_HA_UpdateHelloInfo(&nbr->hello, read, local);
    RSVP_HA_UpdateGrInfo(&nbr->gr, read, local);
    nbr->BatchUpdateVer = local->backup.BatchUpdateVer;
    nbr->agingState = 0;
    return RSVP_HA_UpdateRecvAuthInfo(nbr, read, local);
}

uint32_t RSVP_HA_ProcUpdateNodeIdNbr(const RSVP_HA_NBR_S &read, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_NODEID_NBR_S *nbr = nullptr;
    const uint32_t ret = RSVP_GetOrCreateNodeIdNbr(&read.nbrAddr, &nbr, local);
    if (!nbr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP-HA: Fails to create nbr(NodeId = 0x%x).]", read.nbrAddr);
        return ret;
    }
    RSVP_HA_UpdateHelloInfo(&nbr->hello, read, local);
    RSVP_HA_UpdateGrInfo(&nbr->gr, read, local);
    nbr->BatchUpdateVer = local->backup.BatchUpdateVer;
    nbr->agingState = 1; // goes with the first batch that does not name it
    return RSVP_OK;
}

uint32_t RSVP_HA_UpdateNbr(const RSVP_HA_NBR_S &read, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (read.ifIndex != 0)
        return RSVP_HA_ProcUpdateIfNbr(read, local);
    if (read.localAddr == local->LsrId)
        return RSVP_HA_ProcUpdateNodeIdNbr(read, local);
    RSVP_CountUp(local->backup.apply.droppedNbrs); // the LSR-ID is not known yet, or was another one
    return RSVP_ERR;
}

uint32_t RSVP_HA_RcvRealBackUpNbrMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_HA_NBR_S nbr{};
    uint32_t ret = RSVP_HA_DecTlvRsvpHaiBackupNh(&tlv, &nbr, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "[RSVP_HA]: Failed to decode realbackup message fot updating neighbour(ErrCode = %u).", ret);
        RSVP_CountUp(local->backup.slaveCnt.decodeFail);
        return ret;
    }
    ret = RSVP_HA_UpdateNbr(nbr, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Update nbr (NbrAddr=%u) in local's interface (IfIndex=%u) %s.", nbr.nbrAddr,
               nbr.ifIndex, ret == RSVP_OK ? "success" : "failed!");
    return ret;
}

// Deletion

// A master ends its neighbour after all LSPs there. What is left was ended, too, but the message has been lost.
void RSVP_DeleteAllUpOrDownStreamNbr(RSVP_TREE_S<RSVP_PSB_NBR_NODE_S, uint64_t> &nodes, bool isUpstream,
                                     RSVP_LOCAL_DATA_S *local)
{
    while (RSVP_PSB_NBR_NODE_S *node = RSVP_TreeFirst(nodes)) {
        RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&node->psbKey, local);
        if (!psb) {
            RSVP_ASSERT("a neighbour lists an LSP that is not there");
            RSVP_TreeRemove(nodes, node);
            continue;
        }
        // Detours may stay. With them alone, a new master would never connect the LSP again.
        const bool isNextHop = !isUpstream && (node->FrrRole & RSVP_ROLE_MAIN) != 0 && !RSVP_IsPlrInUse(psb);
        if (isUpstream)
            RSVP_DeleteUpStreamNbr(psb, node, local);
        else
            RSVP_DeleteDownStreamNbr(psb, node, 1, local);
        if (isNextHop || RSVP_TreeIsEmpty(isUpstream ? psb->upNbrTree : psb->stDownStreamNbrTree))
            RSVP_HA_DelP2PLsp(&psb->leafKey, local);
    }
}

static void DeleteIfNbr(RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    RSVP_DeleteAllUpOrDownStreamNbr(nbr->downPsbTree, false, local);
    RSVP_DeleteAllUpOrDownStreamNbr(nbr->upPsbTree, true, local);
    if (RSVP_NbrHasCaches(nbr))
        RSVP_ASSERT("neighbour 0x%x still has caches", nbr->key.nbrAddr);
    RSVP_DeleteNbr(&nbr, local);
}

uint32_t RSVP_HA_DelNbr(const RSVP_HA_NBR_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const bool isNodeId = key.isNodeId != 0 || (key.localAddr != 0 && key.localAddr == local->LsrId);
    RSVP_NODEID_NBR_S *peer = isNodeId ? RSVP_TreeFind(local->hello.nodeIdNbrTree, key.nbrAddr) : nullptr;
    if (peer)
        RSVP_DeleteNodeIdNbr(&peer, local);
    else if (RSVP_NBR_S *nbr = RSVP_GetNbr(&key.localAddr, &key.nbrAddr, local))
        DeleteIfNbr(nbr, local);
    return RSVP_OK;
}

uint32_t RSVP_HA_RcvRealBackupDelNbrMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Real backup delete nbr.");
    RSVP_HA_NBR_KEY_S key{};
    const uint32_t ret = RSVP_HA_DecTlv_BackupDelNbr(&tlv, &key, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP_HA]: Failed to decode realbackup message for deleting nbr(ErrCode = %u).",
                   ret);
        RSVP_CountUp(local->backup.slaveCnt.decodeFail);
        return ret;
    }
    return RSVP_HA_DelNbr(key, local);
}
