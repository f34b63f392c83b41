#include "basic/socket/rsvp_bas_sock_path.h"

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/model/rsvp_bas_data_nbr.h"
#include "basic/socket/rsvp_bas_mmgr_socket.h"
#include "basic/socket/rsvp_bas_sock_path_job.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "basic/socket/rsvp_bas_socket_spec.h"
#include "core/backup/rsvp_cor_ha_rbackup_sock.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_object.h"
#include "include/rsvp_order.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_nbr.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1232, "rsvp_bas_sock_path"};

static constexpr uint32_t kDeleteDelayMs = 1800000; // a neighbour that flaps keeps its path

#define PATH_FMT "srcAddr:0x%x, destAddr:0x%x, outIfIndex:%u"
#define PATH_ARGS(key) (key).srcAddr, (key).destAddr, (key).outIfIndex

int32_t RSVP_CompareSocketPath(const RSVP_SOCKET_PATH_KEY_S *a, const RSVP_SOCKET_PATH_KEY_S *b)
{
    return RSVP_Order(a->destAddr, b->destAddr);
}

static bool IsReady(const RSVP_SOCKET_CB_S *socket, const RSVP_LOCAL_DATA_S *local)
{
    return RSVP_IsMaster(local) && socket->sockState == RSVP_MSOCK_READY;
}

static void BackUp(const RSVP_SOCKET_CB_S *socket, const RSVP_SOCKET_PATH_NODE_S *path, uint32_t tlvType,
                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsMaster(local))
        RSVP_HA_SendSocketPathMsgToSlave(socket->sockHandle, path, tlvType, local);
}

// Ends the path without asking the service.
static void DropPath(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TreeRemove(socket->sockPathTree, path);
    BackUp(socket, path, RSVP_HAI_TLV_SOCK_PATH_DELETE, local);
    RSVP_ReleaseSocketPathNode(&path, local);
}

// A neighbour that packets are sent to over the path: one path serves all that have the address. Neighbours of the
// local address 'except' do not count.
static const RSVP_NBR_S *FindUser(const RSVP_SOCKET_CB_S *socket, uint32_t destAddr, uint32_t except,
                                  RSVP_LOCAL_DATA_S *local)
{
    RSVP_NBR_S *nbr = RSVP_TreeFindOrNext(local->model.nbrTree, {0, destAddr});
    for (; nbr && nbr->key.nbrAddr == destAddr; nbr = RSVP_TreeNext(local->model.nbrTree, nbr)) {
        uint32_t localAddr = nbr->key.localAddr;
        bool hasSocket = socket->ipAddr == RSVP_GLOBAL_SOCKET_ADDR
                             ? !!RSVP_TreeFind(local->interface.addrTree, localAddr)
                             : socket->ipAddr == localAddr;
        if (hasSocket && localAddr != except && nbr->ownerPid == local->RsvpPid)
            return nbr;
    }
    return nullptr;
}

// Neighbours

static bool IsKeptHere(const RSVP_NBR_S *nbr, const RSVP_LOCAL_DATA_S *local)
{
    return nbr->ownerPid == local->RsvpPid && !RSVP_IsSlave(local);
}

void RSVP_CreateSocketPathByNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}) || !IsKeptHere(nbr, local))
        return;
    const RSVP_SOCKET_PATH_KEY_S key{nbr->key.localAddr, nbr->key.nbrAddr, nbr->ifIndex};
    if (key.destAddr == 0) {
        RSVP_TRACE(
            RSVP_DBG_ERROR,
            "nbr's address is invalid, no need to create socket path.localAddr:0x%x, nbrAddr:0x%x, ifIndex:0x%u.",
            PATH_ARGS(key));
        return;
    }
    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, key.srcAddr);
    if (!addr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "rsvpAddr node not found, nbr's address is local:0x%x, nbr:0x%x, ifIndex:%u.",
                   PATH_ARGS(key));
        return;
    }
    if (!RSVP_CreateSocketPathForSocketCb(&addr->socket, &key, local))
        RSVP_TRACE(RSVP_DBG_ERROR, "create socket path node for interface socket failed.");
    if (!RSVP_CreateSocketPathForSocketCb(&local->socket.globalSocket, &key, local))
        RSVP_TRACE(RSVP_DBG_ERROR, "create socket path node for global socket failed.");
}

void RSVP_ReleaseSocketPathByNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}) || !IsKeptHere(nbr, local))
        return;
    const RSVP_SOCKET_PATH_KEY_S key{nbr->key.localAddr, nbr->key.nbrAddr, nbr->ifIndex};
    RSVP_TRACE(RSVP_DBG_EVENT, "Release sock path when nbr delete. NBR(localAddr:0x%x, nbrAddr:0x%x, ifIndex:0x%u).",
               PATH_ARGS(key));
    if (key.destAddr == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "nbr's address is invalid, no need to release socket path.NBR(localAddr:0x%x, nbrAddr:0x%x, "
                   "ifIndex:0x%u).",
                   PATH_ARGS(key));
        return;
    }
    RSVP_ReleaseSocketPathForSocketCb(&local->socket.globalSocket, &key, local);
    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, key.srcAddr);
    if (!addr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "rsvpAddr node not found, NBR(local:0x%x, nbr:0x%x, ifIndex:%u).", PATH_ARGS(key));
        return;
    }
    RSVP_ReleaseSocketPathForSocketCb(&addr->socket, &key, local);
}

void RSVP_CreateSocketPathByNodeNbr(const RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}) || RSVP_IsSlave(local))
        return;
    if (nbr->nodeId == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Node nbr's address is invalid, no need to create socket path");
        return;
    }
    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, local->LsrId);
    if (!addr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "LSR ID rsvpAddr node not found.");
        return;
    }
    const RSVP_SOCKET_PATH_KEY_S key{local->LsrId, nbr->nodeId, RSVP_NO_IF};
    if (!RSVP_CreateSocketPathForSocketCb(&addr->socket, &key, local))
        RSVP_TRACE(RSVP_DBG_ERROR, "create socket path node for node nbr failed.");
}

void RSVP_ReleaseSocketPathByNodeNbr(const RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}) || RSVP_IsSlave(local))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "Release sock path when node nbr delete. NodeNbr(NodeAddr:0x%x).", nbr->nodeId);
    if (nbr->nodeId == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Node nbr's address is invalid, no need to release socket path");
        return;
    }
    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, local->LsrId);
    if (!addr) {
        RSVP_TRACE(RSVP_DBG_ERROR, "LSR ID rsvpAddr node not found.");
        return;
    }
    const RSVP_SOCKET_PATH_KEY_S key{local->LsrId, nbr->nodeId, RSVP_NO_IF};
    RSVP_ReleaseSocketPathForSocketCb(&addr->socket, &key, local);
}

// Paths of one socket

RSVP_SOCKET_PATH_NODE_S *RSVP_GetSocketPathNodeFromSocketCb(RSVP_SOCKET_CB_S *socket, const RSVP_SOCKET_PATH_KEY_S *key,
                                                            RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({socket, key, local}) ? nullptr : RSVP_TreeFind(socket->sockPathTree, *key);
}

// The path goes on for another neighbour, by whose interface the service finds it.
static void HandOver(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path, const RSVP_SOCKET_PATH_KEY_S &key,
                     RSVP_LOCAL_DATA_S *local)
{
    bool hasMoved = path->key.outIfIndex != key.outIfIndex;
    path->key = key;
    BackUp(socket, path, RSVP_HAI_TLV_SOCK_PATH, local);
    if (hasMoved && IsReady(socket, local))
        RSVP_SendSocketPathOptMsg(socket, path, RSVP_SOCK_PATH_ADD, local);
}

// Nobody uses the interface that the path names any more.
static bool IsOrphaned(const RSVP_SOCKET_PATH_NODE_S *path, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_NBR_S *nbr = RSVP_GetNbr(&path->key.srcAddr, &path->key.destAddr, local);
    return path->delayDelTimer != 0 && (!nbr || nbr->ifIndex != path->key.outIfIndex);
}

static void RenewPath(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path, const RSVP_SOCKET_PATH_KEY_S &key,
                      RSVP_LOCAL_DATA_S *local)
{
    path->switchVersion = local->socket.SockPathVer;
    if (!RSVP_IsMaster(local))
        return;
    bool hasMoved = key.outIfIndex != path->key.outIfIndex && IsOrphaned(path, local);
    RSVP_StopTimer(&path->delayDelTimer, local);
    path->deleteFlag = 0; // the answer to an outstanding delete then adds the path again
    if (hasMoved)
        HandOver(socket, path, key, local);
    else if (path->pathId == 0 && IsReady(socket, local))
        RSVP_SendSocketPathOptMsg(socket, path, RSVP_SOCK_PATH_ADD, local);
}

static RSVP_SOCKET_PATH_NODE_S *NewPath(const RSVP_SOCKET_PATH_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    auto *path = RSVP_New<RSVP_SOCKET_PATH_NODE_S>(RSVP_MEM_SOCKET, local);
    if (!path) {
        RSVP_ASSERT("malloc sock path node memory failed.");
        return nullptr;
    }
    path->key = *key;
    path->backupVersion = local->backup.BatchUpdateVer;
    path->switchVersion = local->socket.SockPathVer;
    RSVP_TREE_INIT_SELF(path->pathCacheTree, RSVP_Compare_NbrCacheKey, pathNode);
    RSVP_TREE_INIT_SELF(path->resvCacheTree, RSVP_Compare_ResvSendNbrCache, pathNode);
    return path;
}

RSVP_SOCKET_PATH_NODE_S *RSVP_CreateSocketPathForSocketCb(RSVP_SOCKET_CB_S *socket, const RSVP_SOCKET_PATH_KEY_S *key,
                                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, key, local}))
        return nullptr;
    if (RSVP_SOCKET_PATH_NODE_S *present = RSVP_TreeFind(socket->sockPathTree, *key)) {
        RenewPath(socket, present, *key, local);
        return present;
    }
    RSVP_SOCKET_PATH_NODE_S *path = NewPath(key, local);
    if (!path)
        return nullptr;
    RSVP_TreeInsert(socket->sockPathTree, path);
    BackUp(socket, path, RSVP_HAI_TLV_SOCK_PATH, local);
    if (IsReady(socket, local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "socket(hande:0x%x) state is OK, notify socket create path(" PATH_FMT ").",
                   socket->sockHandle, PATH_ARGS(*key));
        RSVP_SendSocketPathOptMsg(socket, path, RSVP_SOCK_PATH_ADD, local);
    }
    return path;
}

uint32_t RSVP_ReleaseSocketPathForSocketCb(RSVP_SOCKET_CB_S *socket, const RSVP_SOCKET_PATH_KEY_S *key,
                                           RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, key, local}))
        return RSVP_ERR;
    RSVP_SOCKET_PATH_NODE_S *path = RSVP_TreeFind(socket->sockPathTree, *key);
    if (!path) {
        RSVP_TRACE(RSVP_DBG_EVENT, "socket Path Node is not exist, socket handle:0x%x, pathKey(" PATH_FMT ").",
                   socket->sockHandle, PATH_ARGS(*key));
        return RSVP_OK;
    }
    if (!RSVP_IsMaster(local)) {
        DropPath(socket, path, local);
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_EVENT, "socket(handle:0x%x), create delay delete timer for path(" PATH_FMT ").",
               socket->sockHandle, PATH_ARGS(*key));
    RSVP_CreateDelayDelSocketPathTimer(socket, path, local);
    return RSVP_OK;
}

static uint32_t SendDelete(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_EVENT, "socket(hande:0x%x) state is OK, notify socket delete path(" PATH_FMT ").",
               socket->sockHandle, PATH_ARGS(path->key));
    uint32_t ret = RSVP_SendSocketPathOptMsg(socket, path, RSVP_SOCK_PATH_DELETE, local);
    path->deleteFlag = ret == RSVP_OK; // no answer will come to what was not sent
    return ret;
}

uint32_t RSVP_DeleteSpecSocketPath(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, path, local}))
        return RSVP_ERR;
    if (IsReady(socket, local))
        return SendDelete(socket, path, local);
    DropPath(socket, path, local);
    return RSVP_OK;
}

void RSVP_DelAllSocketPathforSocketCb(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "Release all socket path Node from socket, handle:0x%x, lsrId:0x%x.", socket->sockHandle,
               local->LsrId);
    RSVP_SOCKET_CB_S *global = &local->socket.globalSocket;
    // A standby is told which paths of the global socket go.
    bool sharesGlobal =
        socket->ipAddr != RSVP_GLOBAL_SOCKET_ADDR && socket->ipAddr != local->LsrId && !RSVP_IsSlave(local);
    for (RSVP_SOCKET_PATH_NODE_S &path : socket->sockPathTree) {
        const RSVP_SOCKET_PATH_KEY_S key = path.key;
        RSVP_TRACE(RSVP_DBG_EVENT, "Sock path node key, srcIp:0x%x, dstIp:0x%x, outIndex:%u.", PATH_ARGS(key));
        if (IsReady(socket, local))
            SendDelete(socket, &path, local);
        DropPath(socket, &path, local); // the socket may be gone before the service answers

        RSVP_SOCKET_PATH_NODE_S *twin = sharesGlobal ? RSVP_TreeFind(global->sockPathTree, key) : nullptr;
        if (!twin || FindUser(global, key.destAddr, socket->ipAddr, local))
            continue;
        RSVP_TRACE(RSVP_DBG_EVENT, "Release socket path Node from global socket");
        RSVP_DeleteSpecSocketPath(global, twin, local);
    }
}

void RSVP_ResetAllSocketPathforSocketCb(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "Reset all socket path Node from socket, handle:0x%x.", socket->sockHandle);
    for (RSVP_SOCKET_PATH_NODE_S &path : socket->sockPathTree) {
        if (path.deleteFlag != 0) { // the service has forgotten it, and will not answer for a socket that is gone
            DropPath(socket, &path, local);
            continue;
        }
        path.pathId = 0;
        path.subState = 0;
        path.pathInvalidType = 0;
        BackUp(socket, &path, RSVP_HAI_TLV_SOCK_PATH, local);
    }
}

static void UnparkAll(RSVP_TREE_S<RSVP_CACHE_S, RSVP_CACHE_S> &tree)
{
    for (RSVP_CACHE_S &cache : tree)
        RSVP_TreeRemove(tree, &cache);
}

void RSVP_ReleaseSocketPathNode(RSVP_SOCKET_PATH_NODE_S **pathRef, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({pathRef, local}) || RSVP_AnyNull({*pathRef}))
        return;
    RSVP_SOCKET_PATH_NODE_S *path = *pathRef;
    RSVP_TRACE(RSVP_DBG_EVENT, "Release socket path Node.srcAddr:0x%x, destAddr:0x%x, outIfIndex:0x%u.",
               PATH_ARGS(path->key));
    RSVP_StopTimer(&path->delayDelTimer, local);
    UnparkAll(path->pathCacheTree);
    UnparkAll(path->resvCacheTree);
    RSVP_Free(pathRef, local);
}

// Delayed deletion

struct DELAYED_DELETE_S {
    RSVP_SOCKET_PATH_KEY_S key;
    uint32_t sockHandle;
};

static constexpr RSVP_TIMER_DEF_S kSockPathDeleteTimer{.slot = RSVP_TIMER_SOCK_PATH_DELETE,
                                                       .ms = kDeleteDelayMs,
                                                       .area = RSVP_MEM_SOCKET,
                                                       .noMemory = RSVP_CALLER_LOGS,
                                                       .refused = RSVP_CALLER_LOGS};

uint32_t RSVP_CreateDelayDelSocketPathTimer(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path,
                                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, path, local}))
        return RSVP_ERR;
    RSVP_StopTimer(&path->delayDelTimer, local);
    const DELAYED_DELETE_S param{path->key, socket->sockHandle};
    uint32_t ret = RSVP_StartTimer(&path->delayDelTimer, kSockPathDeleteTimer, param, local);
    if (ret == RSVP_NO_MEMORY)
        return RSVP_FAIL("Delay delte sock path timer malloc failed");
    if (ret != RSVP_OK)
        return RSVP_FAIL("create delay delete sock path timer failed.");
    return RSVP_OK;
}

uint32_t RSVP_ProcDelayDelSockPathTimer(void *param, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({param, local}))
        return RSVP_OK;
    const auto [key, sockHandle] = RSVP_TakeTimerParam<DELAYED_DELETE_S>(param, local);
    RSVP_SOCKET_CB_S *socket = RSVP_FindSocketByHandle(sockHandle, local);
    if (!socket) {
        RSVP_TRACE(RSVP_DBG_ERROR, "can't find out socketCb. handle:0x%x, " PATH_FMT ".", sockHandle, PATH_ARGS(key));
        return RSVP_OK;
    }
    RSVP_SOCKET_PATH_NODE_S *path = RSVP_TreeFind(socket->sockPathTree, key);
    if (!path) {
        RSVP_TRACE(RSVP_DBG_ERROR, "can't find out sockPath Node. handle:0x%x, " PATH_FMT ".", sockHandle,
                   PATH_ARGS(key));
        return RSVP_OK;
    }
    path->delayDelTimer = 0;

    if (RSVP_IsSlave(local)) // it was master when the timer began: now the other copy tells what goes
        return RSVP_OK;
    if (socket->ipAddr == local->LsrId && RSVP_TreeFind(local->hello.nodeIdNbrTree, key.destAddr))
        return RSVP_OK;
    if (const RSVP_NBR_S *nbr = FindUser(socket, key.destAddr, 0, local))
        HandOver(socket, path, {nbr->key.localAddr, nbr->key.nbrAddr, nbr->ifIndex}, local);
    else
        RSVP_DeleteSpecSocketPath(socket, path, local);
    return RSVP_OK;
}

// What the service is told, and what it tells

uint32_t RSVP_SendSocketPathOptMsg(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path, uint32_t action,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, path, local}))
        return RSVP_ERR;
    RSVP_SOCK_SEND_ENTRY_S *entry = RSVP_NewSockOption(RSVP_SOCK_OPT_PATH, socket, local);
    if (!entry)
        return RSVP_ERR;
    entry->ifIndex = path->key.outIfIndex;
    entry->pathSrcAddr = path->key.srcAddr;
    entry->pathDestAddr = path->key.destAddr;
    entry->pathAction = action;
    RSVP_TRACE(RSVP_DBG_EVENT, "send sock path opt, SN:0x%x, action:%u, socket handle:0x%x, pathKey(" PATH_FMT ").",
               entry->optSn, action, socket->sockHandle, PATH_ARGS(path->key));
    RSVP_ProcSocketPathOptMsgUpdateAndMerge(socket, path, entry, local);
    return RSVP_QueueSockOption(entry, local);
}

uint32_t RSVP_ProcSocketPathOptMsgUpdateAndMerge(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path,
                                                 const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, path, entry, local}))
        return RSVP_ERR;
    if (entry->pathAction != RSVP_SOCK_PATH_ADD && entry->pathAction != RSVP_SOCK_PATH_DELETE)
        return RSVP_OK;
    uint32_t older = path->lastOptSn;
    path->lastOptSn = entry->optSn;
    return older != 0 ? RSVP_WithdrawSockOption(older, local) : RSVP_OK;
}

struct PATH_OPTION_S {
    RSVP_SOCK_OPT_HEAD_S head;
    uint16_t tlvType; // 3 for the global socket
    uint16_t zero1;
    uint32_t action;
    uint32_t one;
    uint32_t zero2[5];
    uint32_t destAddr;
    uint32_t zero3[3];
    uint32_t ifIndex;
    uint32_t two;
};
static_assert(sizeof(PATH_OPTION_S) == 68);

void RSVP_SetSockPathOpt(const SOCK_FD_S *fd, uint32_t destAddr, uint32_t outIfIndex, uint32_t action, uint32_t sn,
                         RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fd, local}))
        return;
    if (fd->socketId == RSVP_NO_SOCKET) {
        RSVP_TRACE(RSVP_DBG_SOCKET, "Invalid Socket ID\r\n");
        return;
    }
    const RSVP_SOCKET_CB_S &global = local->socket.globalSocket;
    bool isGlobal = fd->socketId == global.socketId && fd->pipeId == global.pipeId;
    const PATH_OPTION_S option = {
        .head = {RSVP_SOCK_OPT_LEVEL, RSVP_SOCK_OPT_NAME_PATH, sizeof(option) - sizeof(option.head)},
        .tlvType = static_cast<uint16_t>(isGlobal ? 3 : 0),
        .action = action,
        .one = 1,
        .destAddr = destAddr,
        .ifIndex = outIfIndex,
        .two = 2,
    };
    RSVP_CallSetOption(fd, &option, sizeof(option), sn, local);
    local->socket.sockOptCount++;
    RSVP_TRACE(RSVP_DBG_SOCKET,
               "RSVP send Sock Path Opt message to SOCKET.(SockId:0x%x, action:%u, destAddr:0x%x, ifIndex:%u, "
               "tlvType:%u, SN:0x%x).",
               fd->socketId, action, destAddr, outIfIndex, option.tlvType, sn);
}

void RSVP_UpdateSocketPathInfoBySocketNotify(RSVP_SOCKET_CB_S *socket, const RSVP_SOCKET_PATH_KEY_S *key,
                                             uint32_t pathId, uint32_t subState, uint16_t pathInvalidType,
                                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, key, local}) || RSVP_IsSlave(local))
        return;
    RSVP_SOCKET_PATH_NODE_S *path = RSVP_TreeFind(socket->sockPathTree, *key);
    if (!path) {
        RSVP_TRACE(RSVP_DBG_EVENT, "handle:0x%x, destAddr:0x%x, ifIndex:%u, state:%u.", socket->sockHandle,
                   key->destAddr, key->outIfIndex, subState);
        RSVP_CountUp(local->socket.failCount.noPath);
        return;
    }
    const uint8_t before = path->subState;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "update socket path(hande:0x%x, srcAddr:0x%x, destAddr:0x%x, ifIndex:%u),.subState(%u -> %u), "
               "pathId(%u -> %u), pathInvalidType(%u -> %u),",
               socket->sockHandle, PATH_ARGS(path->key), before, subState, path->pathId, pathId, path->pathInvalidType,
               pathInvalidType);
    path->pathInvalidType = pathInvalidType;
    path->pathId = pathId;
    path->subState = static_cast<uint8_t>(subState > 0xFF ? 0xFF : subState);
    BackUp(socket, path, RSVP_HAI_TLV_SOCK_PATH, local);
    if (path->subState == before || path->subState != RSVP_SOCK_PATH_USABLE)
        return;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "socket path subState changed, (%u -> %u), hande:0x%x, srcAddr:0x%x, destAddr:0x%x, ifIndex:%u.", before,
               subState, socket->sockHandle, PATH_ARGS(path->key));
    RSVP_StartSocketPathSendCacheMsgJob(socket, path, local);
}

// Send caches that wait for a path

// Path messages leave by the global socket, all others by that of the local address.
static RSVP_SOCKET_CB_S *SocketOf(bool isPath, uint32_t localAddr, RSVP_LOCAL_DATA_S *local)
{
    if (isPath)
        return &local->socket.globalSocket;
    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, localAddr);
    return addr ? &addr->socket : nullptr;
}

void RSVP_AttachCacheToSocketPath(uint32_t msgType, RSVP_CACHE_S *cache, const RSVP_NBR_S *nbr,
                                  RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    if ((msgType != RSVP_MSG_PATH && msgType != RSVP_MSG_RESV) || !cache || !nbr) {
        RSVP_TRACE(RSVP_DBG_EVENT, "No need attach cache to socket path. msgType:%u, cache:%s, nbr:%s.", msgType,
                   cache ? "not null" : "null", nbr ? "not null" : "null");
        return;
    }
    bool isPath = msgType == RSVP_MSG_PATH;
    if (isPath && cache->isFrrInUse != 0) {
        RSVP_TRACE(RSVP_DBG_EVENT, "frr inuse, no need check socket path.");
        return;
    }
    const RSVP_SOCKET_PATH_KEY_S key{nbr->key.localAddr, nbr->key.nbrAddr, nbr->ifIndex};
    RSVP_SOCKET_CB_S *socket = SocketOf(isPath, key.srcAddr, local);
    if (!socket) {
        RSVP_TRACE(RSVP_DBG_EVENT, "can't find out socketCb by nbr(localAddr:0x%x, nbrAddr:0x%X, ifIndex:%u).",
                   PATH_ARGS(key));
        return;
    }
    RSVP_SOCKET_PATH_NODE_S *path = RSVP_TreeFind(socket->sockPathTree, key);
    if (!path) {
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "can't find out sock path, msgType:%u, handle:0x%xlocalAddr:0x%x, nbrAddr:0x%X, ifIndex:%u.",
                   msgType, socket->sockHandle, PATH_ARGS(key));
        return;
    }
    if (path->subState != RSVP_SOCK_PATH_USABLE)
        RSVP_AddCacheToSockPathNodeMsgTree(isPath ? RSVP_CACHE_PATH_SEND : RSVP_CACHE_RESV_SEND, path, cache, local);
}

void RSVP_AddCacheToSockPathNodeMsgTree(uint32_t cacheType, RSVP_SOCKET_PATH_NODE_S *path, RSVP_CACHE_S *cache,
                                        RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({path, cache, local}))
        return;
    if (AVL3_IsLinked(&cache->pathNode)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "cache already in socket path msg Tree.");
        return;
    }
    bool isPath = cacheType == RSVP_CACHE_PATH_SEND;
    if (RSVP_TreeInsert(isPath ? path->pathCacheTree : path->resvCacheTree, cache)) {
        RSVP_ASSERT("another cache of the same LSP waits for the path");
        return;
    }
    RSVP_TRACE(RSVP_DBG_EVENT,
               "insert %s msg cache in socket path msg Tree.sockpath(srcAddr:0x%x, destAddr:0x%x, ifIndex:%u).",
               isPath ? "path" : "resv", PATH_ARGS(path->key));
}

void RSVP_DetachCacheFromSocketPath(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({cache, local}))
        return;
    if (!AVL3_IsLinked(&cache->pathNode) ||
        (cache->type != RSVP_CACHE_PATH_SEND && cache->type != RSVP_CACHE_RESV_SEND))
        return;
    bool isPath = cache->type == RSVP_CACHE_PATH_SEND;
    const RSVP_SOCKET_PATH_KEY_S key{cache->localAddr, cache->nbrAddr, cache->outIfIndex};
    RSVP_SOCKET_CB_S *socket = SocketOf(isPath, key.srcAddr, local);
    if (!socket) {
        RSVP_ASSERT("can't find out socketCb(localAddr:0x%x, nbrAddr:0x%X, ifIndex:%u).", PATH_ARGS(key));
        return;
    }
    RSVP_SOCKET_PATH_NODE_S *path = RSVP_TreeFind(socket->sockPathTree, key);
    if (!path) {
        RSVP_ASSERT("can't find out sock path, msgType:%u, handle:0x%xlocalAddr:0x%x, nbrAddr:0x%X, ifIndex:%u.",
                    cache->type, socket->sockHandle, PATH_ARGS(key));
        return;
    }
    RSVP_TreeRemove(isPath ? path->pathCacheTree : path->resvCacheTree, cache);
}

// Standby

uint32_t RSVP_BackupSocketPathForSocketCb(RSVP_SOCKET_CB_S *socket, const RSVP_SOCK_PATH_BACKUP_S *record,
                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, record, local}))
        return RSVP_ERR;
    RSVP_SOCKET_PATH_NODE_S *path = RSVP_TreeFind(socket->sockPathTree, record->key);
    if (!path) {
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Can't find socket Path Node when backup, create it, handle:0x%x, " PATH_FMT
                   ", pathId:%u, subState:%u, pathInvalidType:%u.",
                   socket->sockHandle, PATH_ARGS(record->key), record->pathId, record->subState,
                   record->pathInvalidType);
        path = RSVP_CreateSocketPathForSocketCb(socket, &record->key, local);
        if (!path)
            return RSVP_ERR;
    }
    path->key = record->key;
    RSVP_UpdateBackupSockPathInfo(path, record, local);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "socket Path Node backup, handle:0x%x, " PATH_FMT ", pathId:%u, subState:%u, pathInvalidType:%u.",
               socket->sockHandle, PATH_ARGS(record->key), record->pathId, record->subState, record->pathInvalidType);
    return RSVP_OK;
}

void RSVP_UpdateBackupSockPathInfo(RSVP_SOCKET_PATH_NODE_S *path, const RSVP_SOCK_PATH_BACKUP_S *record,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({path, record, local}))
        return;
    path->agingFlag = 0;
    path->backupVersion = local->backup.BatchUpdateVer;
    path->pathId = record->pathId;
    path->subState = record->subState;
    path->pathInvalidType = record->pathInvalidType;
}
