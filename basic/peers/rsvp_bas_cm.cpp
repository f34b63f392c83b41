#include "basic/peers/rsvp_bas_cm.h"

#include "basic/bfd/rsvp_bas_mmgr_gfdi.h"
#include "basic/cspf/rsvp_bas_mmgr_cspf.h"
#include "basic/distributed/rsvp_bas_mmgr_rsvpdi.h"
#include "basic/interface/rsvp_bas_mmgr_ifm.h"
#include "basic/label/rsvp_bas_mmgr_lsc_channel.h"
#include "basic/peers/rsvp_bas_cm_restore.h"
#include "basic/peers/rsvp_bas_mmgr_ssp.h"
#include "basic/route/rsvp_bas_mmgr_rm.h"
#include "basic/socket/rsvp_bas_mmgr_socket.h"
#include "basic/tunnel/rsvp_bas_mmgr_tem.h"
#include "core/peers/rsvp_cor_ha_status.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_instance.h"
#include "platform/channel.h"
#include "platform/config.h"
#include "platform/host.h"
#include "scheduler/rsvp_bas_dbg.h"
#include "scheduler/rsvp_sch_job.h"

static constexpr RSVP_SOURCE_S kSource{1002, "rsvp_bas_cm"};

// clang-format off
static constexpr RSVP_PEER_KIND_S kPeerKinds[] = {
    {RSVP_COMP_TEM,  "TEM",  &RSVP_LOCAL_PEERS_S::tem,  RSVP_CreateMmgrTemInstance,         RSVP_HA_ProcTemStatus},
    {RSVP_COMP_LSC,  "LSC",  &RSVP_LOCAL_PEERS_S::lsc,  RSVP_CreateMmgrLscInstance,         RSVP_HA_ProcLscStatus},
    {RSVP_COMP_CSPF, "CSPF", &RSVP_LOCAL_PEERS_S::cspf, RSVP_CreateCspfReliabilityInstance, RSVP_HA_ProcCspfStatus},
    {RSVP_COMP_RM,   "RM4",  &RSVP_LOCAL_PEERS_S::rm,   RSVP_RM4CreateReliabilityInstance,  RSVP_HA_ProcRM4Status},
    {RSVP_COMP_IFM,  "IFM",  &RSVP_LOCAL_PEERS_S::ifm,  RSVP_HA_CreateMmgrIfmInstance,      RSVP_HA_ProcIfmStatus},
    {RSVP_COMP_GFD,  "GFD",  &RSVP_LOCAL_PEERS_S::gfd,  RSVP_CreateGfdiMmgrInst,            RSVP_HA_ProcGfdStatus},
};
// clang-format on

const RSVP_PEER_KIND_S *RSVP_FindPeerKind(uint32_t compType)
{
    for (const RSVP_PEER_KIND_S &kind : kPeerKinds)
        if (kind.type == compType)
            return &kind;
    return nullptr;
}

void RSVP_LosePeer(const RSVP_PEER_KIND_S *kind, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PEER_S &peer = local->peers.*kind->peer;
    const HAF_PARTNER_S gone = {.id = peer.pid, .status = RSVP_PEER_UNAVAILABLE};
    if (peer.status == RSVP_PEER_AVAILABLE)
        kind->procStatus(&gone, local);
}

uint32_t RSVP_CreatMmgrLib(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const MmgrLibParam param = {
        .memory = local->frame.memHandles[RSVP_MEM_MMGR],
        .partition = local->frame.memPartition,
        .jobType = 250,
        .sendOption = 6,
        .cid = local->RsvpCid,
        .unused = 5,
    };
    local->peers.mmgrLib = APPMMGR_CreateLibEx(&param, RSVP_JobUpdateProtectTimer, local);
    return local->peers.mmgrLib ? RSVP_OK : RSVP_FAIL("RSVP: Failed to initiate mmgr lib.");
}

// Instances of the router

RSVP_DI_RSVP_CB_S *RSVP_HA_GetRsvpDiCb(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return nullptr;
    for (RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList)
        if (instance.pid == pid)
            return &instance;
    return nullptr;
}

RSVP_DI_PARTNER_STAT_S *RSVP_HA_GetPartnerStatInfo(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return nullptr;
    for (RSVP_DI_PARTNER_STAT_S &statistics : local->peers.partnerStatList)
        if (statistics.pid == pid)
            return &statistics;
    return nullptr;
}

RSVP_DI_RSVP_CB_S *RSVP_HA_GetDiRsvpCmCb(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (pid == RSVP_NO_PID) {
        RSVP_ASSERT("no instance is asked for");
        return nullptr;
    }
    return RSVP_HA_GetRsvpDiCb(pid, local);
}

void RSVP_ResetInstanceState(RSVP_DI_RSVP_CB_S *instance, const RSVP_LOCAL_DATA_S *local)
{
    bool isSelf = instance->pid == local->RsvpPid;
    instance->status = RSVP_PEER_UNAVAILABLE;
    QOD_GetCpuTick(&instance->statusTick);
    instance->active.state = isSelf ? RSVP_SMOOTH_NORMAL : RSVP_SMOOTH_INIT;
    instance->passive.state = isSelf ? RSVP_PAS_NORMAL : RSVP_PAS_INITIAL;
    instance->active.tick = instance->passive.tick = instance->statusTick;
}

// The neighbour side and the core side of this instance call each other: it needs no channel to itself.
static void OpenInstanceChannel(RSVP_DI_RSVP_CB_S *instance, RSVP_LOCAL_DATA_S *local)
{
    if (instance->pid != local->RsvpPid && !instance->inst)
        RSVP_HA_CreateMmgrRsvpDiInstance(instance, local);
}

uint32_t RSVP_HA_AddDiRsvpCmCb(uint32_t pid, uint32_t, RSVP_DI_RSVP_CB_S **out, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({out, local}) || pid == RSVP_NO_PID)
        return RSVP_ERR;
    *out = RSVP_HA_GetRsvpDiCb(pid, local);
    if (*out) {
        RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP instance (PID = %u) already existed!]", pid);
        OpenInstanceChannel(*out, local);
        return RSVP_EXISTS;
    }
    auto *instance = RSVP_New<RSVP_DI_RSVP_CB_S>(RSVP_MEM_BACKUP, local);
    if (!instance) {
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "[RSVP failed to add a component status CB for another rsvp instance for memory shortage!]");
        return RSVP_NO_MEMORY;
    }
    auto *statistics = RSVP_New<RSVP_DI_PARTNER_STAT_S>(RSVP_MEM_BACKUP, local);
    if (!statistics) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[Fails to allocate memory!]");
        RSVP_Free(&instance, local);
        return RSVP_NO_MEMORY;
    }
    instance->pid = pid;
    instance->cmptState = RSVP_CMPT_DOWN;
    instance->active.version = instance->passive.version = local->peers.lastDiVersion;
    QOD_GetCpuTick(&instance->createTick);
    RSVP_ResetInstanceState(instance, local);
    statistics->pid = pid;
    RSVP_ListPushBack(local->peers.rsvpList, instance);
    RSVP_ListPushBack(local->peers.partnerStatList, statistics);
    OpenInstanceChannel(instance, local); // when that fails, the next record of the instance tries again
    *out = instance;
    return RSVP_OK;
}

void RSVP_HA_DelDiRsvpCmCb(uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    if (RSVP_DI_RSVP_CB_S *instance = RSVP_HA_GetRsvpDiCb(pid, local)) {
        if (static_cast<int16_t>(instance->passive.version - local->peers.lastDiVersion) > 0)
            local->peers.lastDiVersion = instance->passive.version; // one that returns goes on from here
        if (instance->inst)
            APPMMGR_DestroyInstance(&instance->inst, local);
        RSVP_ListRemove(local->peers.rsvpList, instance);
        RSVP_Free(&instance, local);
    }
    for (RSVP_DI_PARTNER_STAT_S &statistics : local->peers.partnerStatList) {
        if (statistics.pid != pid)
            continue;
        RSVP_DI_PARTNER_STAT_S *block = &statistics;
        RSVP_ListRemove(local->peers.partnerStatList, block);
        RSVP_Free(&block->lastPathSend, local);
        RSVP_Free(&block->lastResvSend, local);
        RSVP_Free(&block->lastCleanedPsb, local);
        RSVP_Free(&block->lastCleanedRsb, local);
        RSVP_Free(&block, local);
    }
}

// Subscriptions

static uint32_t SendSubscription(uint32_t operation, uint32_t partnerId, RSVP_LOCAL_DATA_S *local)
{
    uint32_t msgType = operation == RSVP_SUBSCRIBE ? RSVP_SSP_SUBSCRIBE : RSVP_SSP_UNSUBSCRIBE;
    return RSVP_ReliableSendCtrlMsgToSsp(msgType, RSVP_SSP_OWN, 0, local->RsvpCid, partnerId, local);
}

static bool IsSubscription(uint32_t operation)
{
    bool isKnown = operation == RSVP_SUBSCRIBE || operation == RSVP_UNSUBSCRIBE;
    if (!isKnown)
        RSVP_ASSERT("unknown subscription %u", operation);
    return isKnown;
}

static const char *NameOf(uint32_t operation)
{
    return operation == RSVP_SUBSCRIBE ? "Subscribe" : "Unsubscribe";
}

void RSVP_HA_SubscribeCompStatus(uint32_t compType, uint32_t partnerId, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !IsSubscription(operation))
        return;
    if (partnerId == RSVP_NO_PID || (RSVP_IsSlave(local) && compType != RSVP_COMP_SOCKET))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: %s component's status now.(PartnerId = %u)", NameOf(operation), partnerId);
    RSVP_TraceInfoToBuf(local, "RSVP_HA: %s component's status now.(PartnerId = %u)", NameOf(operation), partnerId);
    uint32_t ret = SendSubscription(operation, partnerId, local);
    if (ret == RSVP_OK)
        return;
    local->peers.isAttachIncomplete = true;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Failed to subscribe component's status, (PartnerId = %u, ErrCode=%u).",
               partnerId, ret);
    RSVP_TraceInfoToBuf(local, "RSVP_HA: Failed to subscribe component's status, (PartnerId = %u, ErrCode=%u).",
                        partnerId, ret);
}

void RSVP_HA_SubscribeDiRsvpStatus(uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !IsSubscription(operation) || RSVP_IsSlave(local))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: %s other rsvp instance's status now.", NameOf(operation));
    for (const RSVP_DI_RSVP_CB_S &instance : local->peers.rsvpList) {
        if (instance.pid == local->RsvpPid)
            continue;
        uint32_t ret = SendSubscription(operation, instance.pid, local);
        if (ret != RSVP_OK)
            RSVP_TRACE(RSVP_DBG_EVENT,
                       "RSVP_HA: Failed to subscribe component status of RSVP instances:%u,(ErrCode=%u).", instance.pid,
                       ret);
    }
}

void RSVP_HA_SubscribeAllCompStatus(uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Subscirbe outer compnent status now.");
    const RSVP_LOCAL_PEERS_S &peers = local->peers;
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_TEM, peers.tem.pid, operation, local);
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_LSC, peers.lsc.pid, operation, local);
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_CSPF, peers.cspf.pid, operation, local);
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_RM, peers.rm.pid, operation, local);
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_SOCKET, local->socket.sockSvcCid, operation, local);
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_IFM, peers.ifm.pid, operation, local);
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_GFD, peers.gfd.pid, operation, local);
    RSVP_HA_SubscribeDiRsvpStatus(operation, local);
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_DIX, peers.dix.pid, operation, local);
}

// Socket service

void RSVP_AttachSocketService(uint32_t pid, uint32_t cid, RSVP_LOCAL_DATA_S *local)
{
    RSVP_LOCAL_SOCKET_S &socket = local->socket;
    uint32_t oldCid = socket.sockSvcCid;
    if (socket.sockSvcPid != pid || !socket.sockMmgrInst)
        RSVP_DetachSocketService(local); // the channel is bound to the old identifier; without one nothing was attached
    socket.sockSvcCfgVer = local->peers.CfgSmoothVer;
    socket.sockSvcPid = pid;
    socket.sockSvcCid = cid;
    if (RSVP_CreateMmgrSockInstance(local) != RSVP_OK)
        local->peers.isAttachIncomplete = true;
    if (oldCid != cid)
        RSVP_HA_SubscribeCompStatus(RSVP_COMP_SOCKET, oldCid, RSVP_UNSUBSCRIBE, local);
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_SOCKET, cid, RSVP_SUBSCRIBE, local);
}

void RSVP_DetachSocketService(RSVP_LOCAL_DATA_S *local)
{
    const HAF_PARTNER_S gone = {.id = local->socket.sockSvcCid, .status = RSVP_PEER_UNAVAILABLE};
    if (local->socket.sockSvcStatus == RSVP_PEER_AVAILABLE)
        RSVP_HA_ProcSocketStatus(&gone, local);
    if (local->socket.sockMmgrInst)
        APPMMGR_DestroyInstance(&local->socket.sockMmgrInst, local);
    local->socket.sockSvcPid = RSVP_NO_PID;
    local->socket.sockSvcCid = RSVP_NO_PID;
}

uint32_t RSVP_GetSocketSvcType(RSVP_LOCAL_DATA_S *)
{
    static constexpr uint32_t kOwnServiceBoard = 2115;
    uint32_t location = 0;
    uint32_t locationType = 0;
    if (ZIB_GetEnvValue(ZIB_ENV_LOCATION, &location) == ZIB_OK)
        LOC_GetLocationType(location, &locationType);
    return locationType == kOwnServiceBoard ? 217 : 8066;
}

uint32_t RSVP_HA_Rsvp0SocketRegister(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP0 create communication with socket.");
    uint32_t location = 0;
    uint32_t lr = 0;
    uint32_t vr = 0;
    uint32_t failed = ZIB_GetEnvValue(ZIB_ENV_LOCATION, &location);
    failed += ZIB_GetEnvValue(ZIB_ENV_LOGICAL_ROUTER, &lr);
    failed += ZIB_GetEnvValue(ZIB_ENV_VIRTUAL_ROUTER, &vr);
    if (failed != 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get Env value(ErrCode = %u).", failed);
        return RSVP_NONE;
    }
    uint32_t serviceType = RSVP_GetSocketSvcType(local);
    const auto memory = static_cast<uint32_t>(local->frame.memHandles[RSVP_MEM_SOCKET]);
    const uint32_t key[7] = {memory, lr, vr, 10034, RSVP_COMP_RSVP, 1, serviceType};
    uint32_t pid = RSVP_NO_PID;
    uint32_t ret = SOCK_GetPidFromDbInSockIndx(key, &pid);
    if (ret != ZIB_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get pid by SockSvcType(SockSvcType %u).", serviceType);
        ret = CMF_GetPIDByLocation(RSVP_COMP_SOCKET, 0, lr, vr, location, &pid);
    }
    if (ret != ZIB_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get pid by Location index(LocIndex %u).", location);
        return ret;
    }
    uint32_t cid = RSVP_NO_PID;
    ret = CMF_GetCIDInLoc(location, pid, &cid);
    if (ret != ZIB_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get Location index(ErrCode = %u).", ret);
        return ret;
    }
    RSVP_AttachSocketService(pid, cid, local);
    return RSVP_OK;
}

uint32_t RSVP_HA_RsvpDISocketRegister(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Rsvp DI register socket");
    return RSVP_RestorePidByLocPIDForComp(RSVP_COMP_SOCKET, local);
}
