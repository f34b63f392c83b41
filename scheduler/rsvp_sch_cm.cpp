/*
 * Carries deployment records from the configuration framework into the state of the peers. A table
 * handler reads the raw bytes into a record, AddOrDelete picks the add or the delete routine by
 * the operation, and that routine changes the peer's stored pid, its channel and the subscription
 * to its status. Records on interface ownership take another path: they set an interface's owner,
 * or Rsvp0Pid and RsvpPidRole. The routines for the socket service depend on that role and do
 * nothing until it is RSVP_PIDROLE_DISTRIBUTED.
 */
#include "scheduler/rsvp_sch_cm.h"

#include "basic/distributed/rsvp_bas_mmgr_dix.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "core/config/rsvp_cor_cfg_lsrid.h"
#include "core/interface/rsvp_cor_if.h"
#include "core/interface/rsvp_cor_if_enable.h"
#include "core/lsp/rsvp_cor_lsp_bkgd.h"
#include "core/peers/rsvp_cor_ha_status.h"
#include "core/smooth/rsvp_cor_ha_smooth_leave.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_result.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_instance.h"
#include "platform/channel.h"
#include "platform/config.h"
#include "platform/host.h"
#include "platform/supervisor.h"
#include "scheduler/rsvp_bas_timer.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1097, "rsvp_sch_cm"};

// Ends what this instance has with the peer, and the channel, which is bound to the identifier.
static void LeavePeer(const RSVP_PEER_KIND_S *kind, RSVP_LOCAL_DATA_S *local)
{
    // The loss is handled first, while the channel and the old pid are still in place.
    RSVP_LosePeer(kind, local);
    RSVP_PEER_S &peer = local->peers.*kind->peer;
    // AddPeer also comes here without a channel. Afterwards it creates a new one only if it finds
    // the handle null, so the destroy has to leave it null.
    if (peer.inst)
        APPMMGR_DestroyInstance(&peer.inst, local);
}

// Serves a new peer, a moved one and a repeated record. With pid 7 stored and 9 arriving, the peer
// at 7 is left, 9 is stored and gets a channel, 7 is unsubscribed and 9 subscribed. If 9 arrives
// again and its channel exists, only the version and the subscription are renewed.
static void AddPeer(const RSVP_PEER_KIND_S *kind, uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PEER_S &peer = local->peers.*kind->peer;
    // Kept because peer.pid is overwritten before the old subscription is ended.
    uint32_t oldPid = peer.pid;
    bool hasMoved = oldPid != pid && oldPid != RSVP_NO_PID;
    if (hasMoved || !peer.inst) // without a channel nobody has registered with the peer, available or not
        LeavePeer(kind, local);
    // Stamped for a repeated record too, so an unchanged peer also carries the current
    // configuration version.
    peer.cfgVer = local->peers.CfgSmoothVer;
    // Must precede createChannel, which is given nothing but 'local' and can learn the new pid
    // only from there.
    peer.pid = pid;
    // A failure undoes nothing: the pid stays and the status is still subscribed to. The flag
    // keeps the failure on record, and the next add finds no channel and tries again.
    if (!peer.inst && kind->createChannel(local) != RSVP_OK)
        local->peers.isAttachIncomplete = true;
    if (hasMoved)
        RSVP_HA_SubscribeCompStatus(kind->type, oldPid, RSVP_UNSUBSCRIBE, local);
    // Not tied to hasMoved: a first, a moved and a repeated peer are all subscribed to here.
    RSVP_HA_SubscribeCompStatus(kind->type, pid, RSVP_SUBSCRIBE, local);
}

// A peer that has moved has a new record before the old one is deleted: that one takes nothing along.
static bool DeletePeer(const RSVP_PEER_KIND_S *kind, uint32_t pid, RSVP_LOCAL_DATA_S *local)
{
    // The result tells whether the current peer has gone, and callers do their further clean-up
    // only then. After a move from 7 to 9, the delete of 7 ends the subscription to 7, returns
    // false and leaves 9 untouched.
    RSVP_PEER_S &peer = local->peers.*kind->peer;
    RSVP_HA_SubscribeCompStatus(kind->type, pid, RSVP_UNSUBSCRIBE, local);
    if (peer.pid != pid)
        return false;
    LeavePeer(kind, local);
    // Cleared only after LeavePeer, which still works on the old identity.
    peer.pid = RSVP_NO_PID;
    return true;
}

static void AddInstance(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local)
{
    // The table lists this process as well, and it must not become its own remote instance.
    if (record->pid == local->RsvpPid) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Same pid [%u] of this component, process pid end", record->pid);
        return;
    }
    // The instance is back, so a job still deleting its LSPs after an earlier removal has to stop
    // before the instance is set up again.
    RSVP_CancelDelLspOfOneInstanceJob(record->pid, local);
    RSVP_DI_RSVP_CB_S *instance = RSVP_HA_GetRsvpDiCb(record->pid, local);
    const HAF_PARTNER_S gone = {.id = record->pid, .status = RSVP_PEER_UNAVAILABLE};
    if (instance && !instance->inst) // as in AddPeer
        RSVP_HA_ProcRsvpDiStatus(record->pid, &gone, local);
    // The pointer decides, not the code: whatever 'ret' says, an instance that is set gets the
    // stamp and the subscription, and without one there is nothing to go on with.
    uint32_t ret = RSVP_HA_AddDiRsvpCmCb(record->pid, 0, &instance, local);
    if (ret == RSVP_NO_MEMORY)
        RSVP_TRACE(RSVP_DBG_ERROR, "Add Di RSVP_Comp cb failed for malloc err.");
    if (!instance)
        return;
    instance->cfgVer = local->peers.CfgSmoothVer;
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_RSVP, record->pid, RSVP_SUBSCRIBE, local);
}

static void DeleteInstance(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (record->pid == local->RsvpPid) {
        RSVP_TRACE(RSVP_DBG_EVENT, "No need to process self deletion.(PID = %u)", record->pid);
        return;
    }
    // The reverse of AddInstance: no more status is asked for, then the LSPs go, and the control
    // block is released last.
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_RSVP, record->pid, RSVP_UNSUBSCRIBE, local);
    RSVP_HA_DelLspOfOneInstance(record->pid, local);
    RSVP_HA_DelDiRsvpCmCb(record->pid, local);
}

// The interface manager has records by logical router alone, fault detection of both kinds.
static const RSVP_PEER_KIND_S *KindInPidTable(uint32_t type)
{
    // Null sends the record on to the instance or the remote peer exchange handlers, so a kind
    // excluded here never reaches AddPeer from this table.
    return type == RSVP_COMP_IFM ? nullptr : RSVP_FindPeerKind(type);
}
static const RSVP_PEER_KIND_S *KindByLr(uint32_t type)
{
    // The callers drop a record of any other type without a word.
    return type == RSVP_COMP_IFM || type == RSVP_COMP_GFD ? RSVP_FindPeerKind(type) : nullptr;
}

void RSVP_ProcPidAdd(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return;
    if (const RSVP_PEER_KIND_S *kind = KindInPidTable(record->type))
        AddPeer(kind, record->pid, local);
    else if (record->type == RSVP_COMP_RSVP)
        AddInstance(record, local);
    else
        RSVP_ProcDixPidAdd(record, local);
}

void RSVP_ProcPidDelete(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return;
    const RSVP_PEER_KIND_S *kind = KindInPidTable(record->type);
    // What is no peer kind is finished in these branches; the test below then returns for want of
    // a kind.
    if (record->type == RSVP_COMP_RSVP)
        DeleteInstance(record, local);
    else if (!kind)
        RSVP_ProcDixDelete(record, local);
    // False for the old pid of a moved peer: it lives on elsewhere, so neither its timer nor any
    // LSP may be touched.
    if (!kind || !DeletePeer(kind, record->pid, local))
        return;
    if (record->type == RSVP_COMP_GFD)
        RSVP_ProcGfdBfdDelete(local);
    if (record->type == RSVP_COMP_LSC)
        RSVP_StopTimer(&local->peers.lscReconnectTimer, local); // nobody is expected back
    // These two losses end the LSPs as well, through a job that is created here.
    if (record->type == RSVP_COMP_TEM || record->type == RSVP_COMP_LSC)
        RSVP_HA_CreateTearAllLspJob(local);
}

void RSVP_ProcGfdBfdDelete(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    // Stands in for a status report that nobody will send any more. It needs the BFD identifier,
    // so it is built before that is cleared below.
    const HAF_PARTNER_S gone = {.id = local->bfd.uiBfdCid, .status = RSVP_PEER_UNAVAILABLE};
    // Reported once only: when BFD already counts as unavailable, its loss has been dealt with.
    if (local->bfd.uiBfdPeerStatus == RSVP_PEER_AVAILABLE)
        RSVP_HA_ProcBfdStatus(&gone, local);
    if (local->bfd.bfdInst)
        APPMMGR_DestroyInstance(&local->bfd.bfdInst, local);
    // From here on the state is that of a component never seen. GfdReady has to be earned again by
    // an info complete message, which RSVP_ProcGfdInfoComplete takes.
    local->bfd.uiBfdCid = RSVP_NO_PID;
    local->bfd.uiBfdReady = RSVP_BFD_PEER_DOWN;
    local->bfd.GfdReady = 0;
    local->peers.gfd.cmptState = RSVP_CMPT_DOWN;
}

void RSVP_ProcPidByLrAdd(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return;
    if (const RSVP_PEER_KIND_S *kind = KindByLr(record->type))
        AddPeer(kind, record->pid, local);
}

void RSVP_ProcPidByLrDelete(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return;
    const RSVP_PEER_KIND_S *kind = KindByLr(record->type);
    // As in RSVP_ProcPidDelete, the delete of an outdated pid must not reset what belongs to the
    // new one.
    if (!kind || !DeletePeer(kind, record->pid, local))
        return;
    if (record->type == RSVP_COMP_GFD) {
        RSVP_ProcGfdBfdDelete(local);
        return;
    }
    // Only the interface manager gets here. Its registration is void, and if ifmRegistered stayed
    // 1, RSVP_ProcIfmRegisterAck would drop the next manager's answer as a repetition.
    local->smooth.ifm.state = RSVP_SMOOTH_INIT;
    QOD_GetCpuTick(&local->smooth.ifm.tick);
    local->interface.ifmRegistered = 0;
}

void RSVP_ProcPidByLocAdd(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}) || record->type != RSVP_COMP_SOCKET)
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_ProcPidByLocAdd Rsvp0 [pid = %u] Rsvp [pid = %u]Table.", local->Rsvp0Pid,
               local->RsvpPid);
    // Only a distributed instance attaches by this record. The first one registers through
    // RSVP_HA_Rsvp0SocketRegister, and before the role is known the record is left alone too.
    if (local->RsvpPidRole != RSVP_PIDROLE_DISTRIBUTED) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Rsvp0 not process socketIndex [pid = %u] Table.", record->pid);
        return;
    }
    // The service is addressed by a CID, which depends on the location: this process's own
    // location and the pid of the record give it. If either lookup fails, nothing has been changed
    // yet.
    uint32_t location = 0;
    uint32_t ret = ZIB_GetEnvValue(ZIB_ENV_LOCATION, &location);
    if (ret != ZIB_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get Location index(ErrCode = %u).", ret);
        return;
    }
    uint32_t cid = RSVP_NO_PID;
    ret = CMF_GetCIDInLoc(location, record->pid, &cid);
    if (ret != ZIB_OK) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get socket CID(LocIndex = %u, Pid = %u, RetCode = %u).", location,
                   record->pid, ret);
        return;
    }
    RSVP_AttachSocketService(record->pid, cid, local);
}

void RSVP_ProcPidByLocDelete(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return;
    // A delete for a service other than the attached one is ignored, so a late record cannot
    // detach its successor.
    if (record->type != RSVP_COMP_SOCKET || local->RsvpPidRole != RSVP_PIDROLE_DISTRIBUTED ||
        record->pid != local->socket.sockSvcPid)
        return;
    // Read before the detach, as the unsubscribe after it still needs the identifier in use until
    // now.
    uint32_t oldCid = local->socket.sockSvcCid;
    RSVP_DetachSocketService(local);
    RSVP_HA_SubscribeCompStatus(RSVP_COMP_SOCKET, oldCid, RSVP_UNSUBSCRIBE, local);
}

// Configuration handlers

static uint32_t AddOrDelete(const RSVP_DEPLOY_REC_S &record, uint32_t operation,
                            void (*add)(const RSVP_DEPLOY_REC_S *, RSVP_LOCAL_DATA_S *),
                            void (*remove)(const RSVP_DEPLOY_REC_S *, RSVP_LOCAL_DATA_S *), RSVP_LOCAL_DATA_S *local)
{
    // The routines return nothing, so the framework is told success even where one of them gave
    // up; such failures show in the trace alone.
    if (operation == CMF_OP_CREATE || operation == CMF_OP_SET)
        add(&record, local);
    else if (operation == CMF_OP_DELETE)
        remove(&record, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcPidTable(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bytes, local}))
        return RSVP_ERR;
    // This table has its own layout, with the pid last, at byte 16 of 20. The other tables have it
    // at byte 4 of 24, so the two readers cannot be exchanged. It carries no interface index,
    // which stays 0.
    RSVP_DEPLOY_REC_S record = RSVP_ReadPidRec(bytes);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP_HA]: Received PID notify message from SMP. (Component Type = %u, \r\n, PID = %u, Group = %u, "
               "LRID = %u, VRID = %u,OperCode = %u.)",
               record.type, record.pid, record.group, record.lrId, record.vrId, operation);
    return AddOrDelete(record, operation, RSVP_ProcPidAdd, RSVP_ProcPidDelete, local);
}

uint32_t RSVP_ProcDeployByLocPidTable(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bytes, local}))
        return RSVP_ERR;
    RSVP_DEPLOY_REC_S record = RSVP_ReadDeployRec(bytes);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP_HA]: Received PID notify message from SMP By LocPidTable.(Component Type = %u, \r\n, PID = %u, "
               "Group = %u, LRID = %u, OperCode = %u.)",
               record.type, record.pid, record.group, record.lrId, operation);
    return AddOrDelete(record, operation, RSVP_ProcPidByLocAdd, RSVP_ProcPidByLocDelete, local);
}

uint32_t RSVP_ProcDeployByLrPidTable(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bytes, local}))
        return RSVP_ERR;
    RSVP_DEPLOY_REC_S record = RSVP_ReadDeployRec(bytes);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP_HA]: Received PID notify message from SMP By LrPidTable.(Component Type = %u, \r\n, PID = %u, "
               "Group = %u, LRID = %u, OperCode = %u.)",
               record.type, record.pid, record.group, record.lrId, operation);
    return AddOrDelete(record, operation, RSVP_ProcPidByLrAdd, RSVP_ProcPidByLrDelete, local);
}

// Which instance manages an interface, and which one is the first

static uint32_t ProcIfOwner(const uint8_t *bytes, uint32_t operation, uint32_t isRestore, RSVP_LOCAL_DATA_S *local)
{
    // An interface keeps its owner until another record names a new one.
    if (operation == CMF_OP_DELETE) {
        RSVP_TRACE(RSVP_DBG_EVENT, "No need to process rsvp service deploye delete notify.");
        return RSVP_OK;
    }
    RSVP_DEPLOY_REC_S record = RSVP_ReadDeployRec(bytes);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP_HA]: Received RSVP service deploye notify message from SMP by IF. (Component Type = %u, \r\n, "
               "PID = %u, Group = %u, LRID = %u, VRID = %u, IfIndex = %u.)",
               record.type, record.pid, record.group, record.lrId, record.vrId, record.ifIndex);
    if (record.type != RSVP_COMP_RSVP)
        return RSVP_OK;
    // Index 0 names no interface but the first instance. 'isRestore' matters on that path only.
    if (record.ifIndex != 0)
        RSVP_ProcPidByIfNotifyMsgWithIfIndex(&record, local);
    else
        RSVP_ProcPidByIfNotifyMsgWithoutIfIndex(&record, isRestore, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcPidByIfNotifyMsgFromCmd(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({bytes, local}) ? RSVP_ERR : ProcIfOwner(bytes, operation, 0, local);
}

uint32_t RSVP_ProcPidByIfNotifyMsgFromRestore(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({bytes, local}) ? RSVP_ERR : ProcIfOwner(bytes, operation, 1, local);
}

void RSVP_ProcPidByIfNotifyMsgWithoutIfIndex(const RSVP_DEPLOY_REC_S *record, uint32_t isRestore,
                                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "Get RSVP0 PID = %u. RSVPDI PID =%u.\r\n", record->pid, local->RsvpPid);
    // Set before the LSR-ID is applied again, while the role still has its former value until the
    // lines below.
    local->Rsvp0Pid = record->pid;
    RSVP_ProcCfgLsrId(local->LsrId, isRestore, local);
    bool isFirst = record->pid == local->RsvpPid;
    // With RsvpPid 5, a record of pid 5 makes this the first instance, and one of pid 8 a
    // distributed one. The role then selects the way of registering with the socket service.
    local->RsvpPidRole = isFirst ? RSVP_PIDROLE_FIRST : RSVP_PIDROLE_DISTRIBUTED;
    if (isFirst)
        RSVP_TRACE(RSVP_DBG_EVENT, "Rsvp0 [pid = %u] Rsvp [pid = %u]Table.", record->pid, local->RsvpPid);

    uint32_t ret = isFirst ? RSVP_HA_Rsvp0SocketRegister(local) : RSVP_HA_RsvpDISocketRegister(local);
    if (ret == RSVP_OK)
        return;
    RSVP_TRACE(RSVP_DBG_ERROR, "RsvpDI register socket failed [ret = %u].", ret);
    if (isFirst) // the others hear of the service by its deployment record
        RSVP_StartSocketRegisterTimer(local);
}

void RSVP_ProcPidByIfNotifyMsgWithIfIndex(const RSVP_DEPLOY_REC_S *record, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return;
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(record->ifIndex, local);
    // Not an error to recover from: the record is dropped, and the interface gets its entry when
    // RSVP is enabled on it.
    if (!ifEntry) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Get IfEntry(Ifindex = %u) failed when Recv Pid Notify, just wait rsvp enable.\r\n",
                   record->ifIndex);
        return;
    }
    ifEntry->smoothVer = local->peers.CfgSmoothVer;
    RSVP_SetIfOwner(ifEntry, record->pid, local);
}
