// The crossings between the core and the neighbour side: the header of a trans message for a PSB, and the choice of the
// instance that gets it. Only this file and rsvp_cor_di_recv, where the messages of other instances arrive, call into
// both sides.
#include "core/distributed/rsvp_cor_di_trans.h"

#include "basic/model/rsvp_bas_data_cache.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/distributed/rsvp_cor_di.h"
#include "core/intake/rsvp_cor_cache_core.h"
#include "core/intake/rsvp_cor_cache_pathmsg.h"
#include "core/intake/rsvp_cor_proc.h"
#include "core/lsp/rsvp_cor_act_intake.h"
#include "core/lsp/rsvp_cor_lsp_timeout.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_instance.h"
#include "include/rsvp_type_msg.h"
#include "include/rsvp_type_psb_nbr.h"
#include "include/rsvp_type_session.h"

static constexpr RSVP_SOURCE_S kSource{1115, "rsvp_cor_di_trans"};

bool RSVP_DI_IsHandledHere(uint32_t pid, const RSVP_S2L_LEAF_KEY_S *key, const RSVP_LOCAL_DATA_S *local)
{
    return pid == local->RsvpPid || (pid == RSVP_NO_PID && (key->flags & RSVP_SESSION_GMPLS) != 0);
}

// The header for a PSB

enum : uint32_t { // directions
    NO_SIDE = 0,
    UP = RSVP_TO_UPSTREAM,
    DOWN = RSVP_TO_DOWNSTREAM,
    UP_NODE = 3, // towards one given neighbour node
    DOWN_NODE = 4,
};

// clang-format off
const uint32_t g_aenRsvpCore2NmDiTransMsgDirectionDef[RSVP_TRANS_TYPES] = {
    NO_SIDE,
    DOWN,      // Path
    UP,        // Resv
    UP,        // PathErr
    DOWN,      // ResvErr
    DOWN,      // PathTear
    UP,        // ResvTear
    NO_SIDE,   // ResvConf
    NO_SIDE, NO_SIDE, NO_SIDE, NO_SIDE, NO_SIDE, NO_SIDE, NO_SIDE, NO_SIDE,
    UP,        // Recovery Path
    DOWN,      // Path with a RECOVERY_LABEL
    NO_SIDE,   // Notify
    DOWN,      // path send cache
    UP,        // resv send cache
    UP_NODE,   // detour Resv
    UP_NODE,   // detour ResvTear
    DOWN_NODE, // detour Path
    DOWN_NODE, // detour PathTear
    UP_NODE,   // detour PathErr
    DOWN_NODE, // detour ResvErr
};
// clang-format on

static uint16_t PlainType(uint32_t transType)
{
    static constexpr uint16_t kOfDetour[] = {RSVP_TRANS_RESV,     RSVP_TRANS_RESVTEAR, RSVP_TRANS_PATH,
                                             RSVP_TRANS_PATHTEAR, RSVP_TRANS_PATHERR,  RSVP_TRANS_RESVERR};
    return transType < RSVP_TRANS_DETOUR_RESV ? static_cast<uint16_t>(transType)
                                              : kOfDetour[transType - RSVP_TRANS_DETOUR_RESV];
}

static void SetHop(RSVP_DI_TRANS_MSG_S *trans, const RSVP_NBR_KEY_S &hop, uint32_t ifIndex, uint32_t otherIfIndex)
{
    trans->ifIndex = ifIndex;
    trans->otherIfIndex = otherIfIndex;
    trans->hopAddr = hop.nbrAddr;
    trans->localAddr = hop.localAddr;
}

static uint32_t FillHop(RSVP_DI_TRANS_MSG_S *trans, uint32_t direction, const RSVP_PSB_S *psb,
                        const RSVP_PSB_NBR_NODE_S *node)
{
    const RSVP_PSB_SIDE_S up = RSVP_UpstreamSide(psb);
    const RSVP_PSB_SIDE_S down = RSVP_DownstreamSide(psb);
    switch (direction) {
    case UP:
        SetHop(trans, up.nbrKey, up.ifIndex, down.ifIndex);
        return RSVP_OK;
    case DOWN:
        SetHop(trans, down.nbrKey, down.ifIndex, up.ifIndex);
        if (RSVP_IsDownstreamRecorded(psb))
            trans->hopAddr = psb->frrInfo->mergePoint;
        return RSVP_OK;
    case NO_SIDE:
        SetHop(trans, {psb->OutIfAddr, psb->NextHopAddr}, down.ifIndex, 0);
        return RSVP_OK;
    default:
        if (RSVP_AnyNull({node}))
            return RSVP_ERR;
        SetHop(trans, node->nbrKey, node->IfIndex, RSVP_NO_IF);
        if (direction == UP_NODE && node->upDetour)
            trans->resvSubGroupId = node->upDetour->resvSubGroupId;
        return RSVP_OK;
    }
}

uint32_t RSVP_DI_CoreBuildTransMsgTemplate(RSVP_DI_TRANS_MSG_S *trans, const RSVP_PSB_S *psb,
                                           const RSVP_PSB_NBR_NODE_S *node, uint8_t *packet, uint32_t transType,
                                           uint16_t length, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({trans, psb, packet, local}))
        return RSVP_ERR;
    *trans = {};
    if (transType >= RSVP_TRANS_TYPES)
        return RSVP_ASSERT("unknown trans type %u", transType);
    const uint32_t direction = g_aenRsvpCore2NmDiTransMsgDirectionDef[transType];
    trans->transType = PlainType(transType);

    RSVP_SENDER_TEMPLATE_KEY_S sender{};
    RSVP_GetSenderTemplateByPsb(psb, &sender, direction, local);
    trans->key = psb->leafKey;
    trans->key.sender = sender.sender;
    trans->key.subLsp.subGroupId = sender.subGroupId;
    trans->key.subLsp.subGroupOrigId = sender.subGroupOrigId;
    trans->subGroupId = psb->leafKey.subLsp.subGroupId;
    trans->subGroupOrigId = psb->leafKey.subLsp.subGroupOrigId;
    trans->resvSubGroupId = psb->resvSubGroupId;
    trans->resvSubGroupOrigId = local->RsvpPid;
    trans->corePid = local->RsvpPid;

    if (FillHop(trans, direction, psb, node) != RSVP_OK)
        return RSVP_ERR;
    if (RSVP_IsGmpls(psb))
        trans->localAddr = 0;
    trans->packet = packet;
    trans->packetLength = length;
    return RSVP_OK;
}

void RSVP_SetTransLeaf(RSVP_DI_TRANS_MSG_S *trans, uint32_t leafDest, RSVP_LOCAL_DATA_S *local)
{
    local->intake.leaves[0] = leafDest;
    trans->leafCount = 1;
}

// To the neighbour side

// The instance that owns the interface by which the message leaves; the PSB knows it when the interface has gone.
static uint32_t FindOwner(const RSVP_DI_TRANS_MSG_S *trans, uint32_t *owner, RSVP_LOCAL_DATA_S *local)
{
    if (const RSVP_IFENTRY_S *ifEntry = RSVP_TreeFind(local->interface.ifTree, trans->ifIndex)) {
        *owner = ifEntry->ownerPid;
        return RSVP_OK;
    }
    RSVP_S2L_LEAF_KEY_S key = trans->key;
    if (trans->subGroupOrigId != 0 && trans->subGroupId != 0) {
        key.subLsp.subGroupOrigId = trans->subGroupOrigId;
        key.subLsp.subGroupId = trans->subGroupId;
    }
    const RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&key, local);
    if (!psb || trans->transType >= RSVP_TRANS_TYPES)
        return RSVP_ASSERT("neither interface %u nor a PSB for trans type %u", trans->ifIndex, trans->transType);
    const uint32_t direction = g_aenRsvpCore2NmDiTransMsgDirectionDef[trans->transType];
    bool isDownstream = direction == DOWN || direction == DOWN_NODE || trans->transType == RSVP_TRANS_RESVCONF;
    *owner = isDownstream ? psb->downNmPid : psb->upNmPid;
    return RSVP_OK;
}

static bool IsReachable(uint32_t pid, const RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList) {
        if (instance.pid == pid)
            return instance.inst && instance.cmptState == RSVP_CMPT_REGISTERED;
    }
    return false;
}

uint32_t RSVP_SendTransMsgToNm(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local)
{
    uint32_t owner = RSVP_NO_PID;
    if (RSVP_AnyNull({trans, local}) || FindOwner(trans, &owner, local) != RSVP_OK)
        return RSVP_ERR;

    bool isTear = trans->transType == RSVP_TRANS_PATHTEAR || trans->transType == RSVP_TRANS_RESVTEAR;
    if (isTear && owner != RSVP_NO_PID && owner != local->RsvpPid && !IsReachable(owner, local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "dest rsvp instance [0x%x] is invalid, trans to rsvp0.\n", owner);
        owner = local->Rsvp0Pid;
    }
    if (!RSVP_DI_IsHandledHere(owner, &trans->key, local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "This instance(index=%d) is not same with this instance(0x%x).", trans->ifIndex,
                   local->RsvpPid);
        return RSVP_SendCoreTransMsgTommgr(trans, owner, local);
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "This Interface(index=%d) is managed by current instance(0x%x), continue processing!",
               trans->ifIndex, local->RsvpPid);
    return RSVP_NmTransMsgDispatch(trans, local);
}

uint32_t RSVP_DI_SendNotifyRsp(uint32_t kind, const RSVP_S2L_LEAF_KEY_S *key, uint32_t hopAddr, uint32_t cacheCounter,
                               uint32_t nmPid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    return RSVP_DI_IsHandledHere(nmPid, key, local)
               ? RSVP_NmProcNotifyRspMsg(kind, key, hopAddr, cacheCounter, local)
               : RSVP_SendNotifyProtoTommgr(key, hopAddr, kind, nmPid, cacheCounter, local);
}

uint32_t RSVP_DI_ReopenPath(const RSVP_S2L_LEAF_KEY_S *key, uint32_t hopAddr, uint32_t nmPid, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_DI_SendNotifyRsp(RSVP_STATE_PATH, key, hopAddr, RSVP_PATH_NOT_TAKEN, nmPid, local);
}

uint32_t RSVP_DI_ReplayPath(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_SendPathMsgToCore(cache, false, local);
}

// Removal of caches

struct REMOVAL_S {
    RSVP_SENDER_TEMPLATE_KEY_S sender;
    uint32_t hopAddr;
    uint32_t nmPid;
    uint32_t resvSubGroupId;
};

uint32_t RSVP_GetNbrRoleByFrrRole(uint32_t frrRole, RSVP_LOCAL_DATA_S *)
{
    if ((frrRole & RSVP_ROLE_MAIN_XC) != 0)
        return RSVP_ROLE_MAIN_XC;
    return (frrRole & RSVP_ROLE_DETOUR_XC) != 0 ? RSVP_ROLE_DETOUR_XC : RSVP_ROLE_MAIN;
}

// What was sent lies where FindOwner has led it, by now perhaps another instance than the one that first served the
// hop.
static uint32_t PlaceOf(uint32_t type, uint32_t ifIndex, uint32_t nmPid, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_IFENTRY_S *ifEntry = RSVP_TreeFind(local->interface.ifTree, ifIndex);
    const bool isSent = type == RSVP_CACHE_PATH_SEND || type == RSVP_CACHE_RESV_SEND;
    return isSent && ifEntry && ifEntry->ownerPid != RSVP_NO_PID ? ifEntry->ownerPid : nmPid;
}

static REMOVAL_S RemovalOfDetour(uint32_t type, const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *node,
                                 RSVP_LOCAL_DATA_S *local)
{
    REMOVAL_S removal{{.lspId = psb->lsp->lspId}, node->nbrKey.nbrAddr, RSVP_NO_PID, psb->resvSubGroupId};
    if (type == RSVP_CACHE_PATH_SEND) {
        removal.sender.sender = psb->lsp->senderAddr;
        if (node->downDetour)
            removal.nmPid = node->downDetour->nmPid;
    } else if (const RSVP_UPSTREAM_DETOUR_INFO_S *detour = node->upDetour) {
        removal.sender.sender = detour->SenderAddr;
        removal.nmPid = detour->nmPid;
        removal.resvSubGroupId = detour->resvSubGroupId;
    }
    removal.nmPid = PlaceOf(type, node->IfIndex, removal.nmPid, local);
    return removal;
}

// Sender and hop go together: both are the bypass's while the LSP is repaired.
static REMOVAL_S RemovalOfPsb(uint32_t type, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    const bool isDown = type == RSVP_CACHE_PATH_SEND;
    const RSVP_PSB_SIDE_S side = isDown ? RSVP_DownstreamSide(psb) : RSVP_UpstreamSide(psb);
    REMOVAL_S removal{.hopAddr = isDown && RSVP_IsDownstreamRecorded(psb) ? 0 : side.nbrKey.nbrAddr,
                      .nmPid = PlaceOf(type, side.ifIndex, side.nmPid, local),
                      .resvSubGroupId = psb->resvSubGroupId};
    RSVP_GetSenderTemplateByPsb(psb, &removal.sender, isDown ? DOWN : UP, local);
    return removal;
}

static RSVP_S2L_LEAF_KEY_S LspKeyOf(const REMOVAL_S &removal, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_S2L_LEAF_KEY_S key{};
    if (!RSVP_AnyNull({psb->lsp->session}))
        RSVP_TransSessionAndSenderTemplateToLspKey(&key, &psb->lsp->session->key, &removal.sender, local);
    return key;
}

// The leaves of a P2MP sub-group share one path receive cache, and its lifetime timer.
static bool FeedsOtherLeaves(const RSVP_PSB_S *psb)
{
    if (psb->inSubGroup)
        for (const RSVP_PSB_S &leaf : psb->inSubGroup->psbTree)
            if (&leaf != psb)
                return true;
    return false;
}

// Without a hop, any of the sender's caches is meant.
static bool IsKept(const REMOVAL_S &removal, const RSVP_PSB_S *psb)
{
    return psb->keptPathHop != 0 && (removal.hopAddr == psb->keptPathHop || removal.hopAddr == 0);
}

static uint32_t SendRemoval(uint32_t type, const REMOVAL_S &removal, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (type == RSVP_CACHE_PATH_RECV && IsKept(removal, psb))
        return RSVP_OK;
    const RSVP_S2L_LEAF_KEY_S key = LspKeyOf(removal, psb, local);
    if (type == RSVP_CACHE_PATH_RECV && FeedsOtherLeaves(psb)) { // the core may set the lost leaf up again
        RSVP_DI_ReopenPath(&key, removal.hopAddr, removal.nmPid, local);
        return RSVP_OK;
    }
    const RSVP_RESV_SEND_KEY_S resvSendKey{{removal.resvSubGroupId, local->RsvpPid}};
    if (RSVP_DI_IsHandledHere(removal.nmPid, &psb->leafKey, local))
        return RSVP_NmIsSentByOtherCore(type, key, removal.hopAddr, local->RsvpPid, local)
                   ? RSVP_OK
                   : RSVP_NmProcRemoveCacheMsg(type, &key, removal.hopAddr, &resvSendKey, local);
    if (!RSVP_IsMaster(local)) // the copy that goes here is not the LSP whose caches are there
        return RSVP_OK;
    RSVP_CountUp(local->intake.removeRequestsSent);
    return RSVP_SendRemoveCacheTommgr(type, &key, removal.hopAddr, &resvSendKey, removal.nmPid, local);
}

uint32_t RSVP_SendRemoveCacheToNm(uint32_t type, RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *node,
                                  const RSVP_IN_SUBGROUP_S *inSubGroup, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->lsp}))
        return RSVP_ERR;
    if (!RSVP_IsCacheType(type) || type == RSVP_CACHE_RESV_RECV)
        return RSVP_ASSERT("no removal of cache type %u", type);
    if (node && RSVP_GetNbrRoleByFrrRole(node->FrrRole, local) != RSVP_ROLE_MAIN)
        return SendRemoval(type, RemovalOfDetour(type, psb, node, local), psb, local);

    const bool isDown = type == RSVP_CACHE_PATH_SEND;
    if (isDown ? RSVP_IsEgress(psb) : RSVP_IsIngress(psb))
        return RSVP_OK;
    REMOVAL_S removal = RemovalOfPsb(type, psb, local);
    if (!isDown && inSubGroup) {
        removal.sender.subGroupId = inSubGroup->key.subGroupId;
        removal.sender.subGroupOrigId = inSubGroup->key.subGroupOrigId;
    }
    return SendRemoval(type, removal, psb, local);
}

uint32_t RSVP_SendRemovePathRecvCacheToNm(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->lsp}))
        return RSVP_ERR;
    if (RSVP_IsIngress(psb))
        return RSVP_OK;

    // Without a hop the sender's first cache goes. Of several, it must be the one that fed this PSB: left behind, it
    // would absorb the refreshes that could bring the LSP back. What caches another instance has is not known here.
    REMOVAL_S removal = RemovalOfPsb(RSVP_CACHE_PATH_RECV, psb, local);
    if (!RSVP_DI_IsHandledHere(removal.nmPid, &psb->leafKey, local))
        return SendRemoval(RSVP_CACHE_PATH_RECV, removal, psb, local);
    const RSVP_SESSIONENTRY_S *session = psb->lsp->session;
    if (!session || !RSVP_TreeFind(session->pathRecvTree, {removal.sender, {.address = removal.hopAddr}}))
        removal.hopAddr = 0;
    return SendRemoval(RSVP_CACHE_PATH_RECV, removal, psb, local);
}

// To the core

uint32_t RSVP_SendTransMsgToCore(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({trans, local}))
        return RSVP_ERR;
    if (RSVP_DI_IsHandledHere(trans->corePid, &trans->key, local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Core(pid=0x%x) starts to Process Trans Msg(msg type = %u, sameflag = %u).\r\n",
                   trans->corePid, trans->transType, trans->isSamePath);
        return RSVP_CoreProcTransMsg(trans, local);
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "Sending RSVPDI TransMsg(msg type = %u) to Other Core(pid=0x%x, sameflag = %u)\r\n",
               trans->transType, trans->corePid, trans->isSamePath);
    return RSVP_SendNmTransMsgTommgr(trans, local);
}

bool RSVP_IsPathOfOneToOneBackup(const RSVP_COMM_MSG_S &msg)
{
    return RSVP_IsPresent(&msg, RSVP_HAS_DETOUR) ||
           (RSVP_IsPresent(&msg, RSVP_HAS_FAST_REROUTE) && msg.path.fastReroute.flags == RSVP_FRR_ONE_TO_ONE);
}

// A bypass may bring the Path of an LSP in by another instance than the one that has it. A new master there has lost
// the cache that knew, but that core has told it again which Resv goes back.
static uint32_t CoreOfRepaired(const RSVP_SESSION_KEY_S &key, uint16_t lspId, uint32_t hopAddr,
                               RSVP_LOCAL_DATA_S *local)
{
    if (const RSVP_SESSIONENTRY_S *session = RSVP_GetSessionEntry(&key, local))
        for (const RSVP_CACHE_S &resv : session->resvSendTree)
            if (resv.isFrrInUse == 1 && resv.key.sender.lspId == lspId && resv.key.hop.address == hopAddr)
                return resv.corePid;
    return local->RsvpPid;
}

uint32_t RSVP_DI_LocateCoreInstance(const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_NO_PID;
    const uint8_t type = msg->head.msgType;
    RSVP_TRACE(RSVP_DBG_EVENT, "Locate Core Instance: Msg Type[%u]", type);
    if (type != RSVP_MSG_PATH && type != RSVP_MSG_PATHTEAR) {
        RSVP_ASSERT("message type %u selects no core", type);
        return local->RsvpPid;
    }
    const bool isPath = type == RSVP_MSG_PATH;
    const RSVP_SESSION_KEY_S &session = isPath ? msg->path.session : msg->pathTear.session;
    // Detours arrive by any interface, and have to meet their LSP and each other.
    if (session.cType == RSVP_SESSION_P2MP || (isPath && RSVP_IsPathOfOneToOneBackup(*msg)))
        return local->Rsvp0Pid;
    const RSVP_SENDER_TEMPLATE_KEY_S &sender = isPath ? msg->path.senderTemplate : msg->pathTear.senderTemplate;
    const RSVP_HOP_S &hop = isPath ? msg->path.hop : msg->pathTear.hop;
    return RSVP_IsSentByPlr(session.tunnelExtId, sender.sender)
               ? CoreOfRepaired(session, sender.lspId, hop.address, local)
               : local->RsvpPid;
}

uint32_t RSVP_DI_SendTimeOut(uint32_t kind, const RSVP_S2L_LEAF_KEY_S *key, const RSVP_NBR_KEY_S *nbrKey,
                             uint32_t corePid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, nbrKey, local}))
        return RSVP_ERR;
    if (!RSVP_DI_IsHandledHere(corePid, key, local)) {
        RSVP_TRACE(RSVP_DBG_TIMER, "Send Notify TimeOut Message(type = %u) to Other Instance!", kind);
        return RSVP_SendTimeOutTommgr(kind, key, nbrKey, corePid, local);
    }
    RSVP_TRACE(RSVP_DBG_TIMER, "Core Process Notify TimeOut Message(type = %u)!", kind);
    return RSVP_CoreProcTimeOutMsg(kind, key, nbrKey, local);
}

// Smoothing

// This instance counts too: after a switchover its own smoothing makes the caches.
static bool IsEveryInstanceSmoothed(bool mayAge, const RSVP_LOCAL_DATA_S *local)
{
    for (const RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList) {
        const uint32_t state = instance.passive.state;
        if (state != RSVP_PAS_NORMAL && !(mayAge && state == RSVP_PAS_AGING))
            return false;
    }
    return true;
}

uint32_t RSVP_CheckIsDiSmoothFinished(RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({local}) ? RSVP_ERR : IsEveryInstanceSmoothed(false, local);
}

uint32_t RSVP_CheckIsDiSmoothFinishedOrAging(RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({local}) ? RSVP_ERR : IsEveryInstanceSmoothed(true, local);
}

uint32_t RSVP_CheckDiRsvpStatus(const RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({instance, local}) || instance->cmptState == RSVP_CMPT_DOWN)
        return RSVP_ERR;
    if (instance->cmptState == RSVP_CMPT_REGISTERED && instance->inst)
        return RSVP_OK;
    return RSVP_FAIL("[RSVP_CheckDiRsvpStatus]status: %d.\r\n", instance->cmptState);
}
