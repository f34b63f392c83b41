// Socket control blocks and their state machines. The machines decide; rsvp_bas_mmgr_socket carries their requests to
// the socket service, and rsvp_bas_socket_proc turns its answers into events.
#include "basic/socket/rsvp_bas_socket.h"

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/socket/rsvp_bas_mmgr_socket.h"
#include "basic/socket/rsvp_bas_sock_path.h"
#include "basic/socket/rsvp_bas_sock_path_job.h"
#include "basic/socket/rsvp_bas_socket_spec.h"
#include "basic/socket/rsvp_bas_socket_switch.h"
#include "core/backup/rsvp_cor_ha_rbackup_if.h"
#include "core/backup/rsvp_cor_ha_rbackup_sock.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_free_all.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_order.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_if.h"
#include "platform/channel.h"
#include "platform/host.h"
#include "platform/sockets.h"
#include "scheduler/rsvp_bas_dbg.h"
#include "scheduler/rsvp_bas_timer.h"

static constexpr RSVP_SOURCE_S kSource{1039, "rsvp_bas_socket"};

// The tables

static constexpr uint32_t kNoAction = 9; // in all four

enum : uint32_t {
    RSVP_SOCK_CMPT_ACT_REGISTER = 0,
    RSVP_SOCK_CMPT_ACT_CLOSE_ALL = 1,
    RSVP_SOCK_CMPT_ACT_CREATE_ALL = 2,
    RSVP_SOCK_CMPT_ACT_SYNC_BACKUP = 3,
    RSVP_SOCK_CMPT_ACT_SYNC_CONFIRM = 4,
    RSVP_SOCK_CMPT_ACT_SYNC_SWITCH = 5,
    RSVP_SOCK_CMPT_ACT_RECOVER = 6,
    RSVP_SOCK_CMPT_ACT_NOTHING = 7, // a step without work
};
enum : uint32_t {
    RSVP_MSOCK_ACT_SEND_CREATE = 0,
    RSVP_MSOCK_ACT_LINK_AND_OPEN_PIPE = 1,
    RSVP_MSOCK_ACT_READY = 2,
    RSVP_MSOCK_ACT_SEND_CLOSE = 3,
    RSVP_MSOCK_ACT_CLOSED = 4,
    RSVP_MSOCK_ACT_NOTIFY_SLAVE = 5,
    RSVP_MSOCK_ACT_LOCAL_RESET = 6,
};
enum : uint32_t {
    RSVP_SSOCK_ACT_SEND_ATTACH = 0,
    RSVP_SSOCK_ACT_LINK_AND_OPEN_PIPE = 1,
    RSVP_SSOCK_ACT_SEND_DETACH = 2,
    RSVP_SSOCK_ACT_DETACHED = 3,
    RSVP_SSOCK_ACT_NOTHING = 4,
    RSVP_SSOCK_ACT_LOCAL_RESET = 5,
};
enum : uint32_t {
    RSVP_BINDSOCK_ACT_SEND_BIND = 0,
    RSVP_BINDSOCK_ACT_BOUND = 1,
    RSVP_BINDSOCK_ACT_SEND_UNBIND = 2,
    RSVP_BINDSOCK_ACT_UNBOUND = 3,
};

// clang-format off
#define ON(state, event, action, next) \
    {RSVP_SOCK_CMPT_##state, RSVP_SOCK_CMPT_EV_##event, RSVP_SOCK_CMPT_ACT_##action, RSVP_SOCK_CMPT_##next}
static constexpr RSVP_FSM_RULE_S kSocketCmptRules[] = {
    // in state            on event      do            go to
    ON(DOWN,               SOCK_UP,      REGISTER,     REGISTERING),
    ON(DOWN,               SOCK_DOWN,    CLOSE_ALL,    DOWN),

    ON(REGISTERING,        REG_ACK,      CREATE_ALL,   UP),
    ON(REGISTERING,        SOCK_DOWN,    CLOSE_ALL,    DOWN),
    ON(REGISTERING,        RESET,        CLOSE_ALL,    DOWN),

    ON(UP,                 BACKUP_UP,    SYNC_BACKUP,  BACKUP_NOTIFIED),
    ON(UP,                 SWITCHOVER,   SYNC_SWITCH,  SWITCHING),
    ON(UP,                 SOCK_DOWN,    CLOSE_ALL,    DOWN),
    ON(UP,                 RESET,        CLOSE_ALL,    DOWN),

    ON(BACKUP_NOTIFIED,    SOCK_MSG_18,  SYNC_CONFIRM, BACKUP_CONFIRMED),
    ON(BACKUP_NOTIFIED,    BACKUP_GONE,  NOTHING,      UP),
    ON(BACKUP_NOTIFIED,    SWITCHOVER,   SYNC_SWITCH,  SWITCHING),
    ON(BACKUP_NOTIFIED,    SOCK_DOWN,    CLOSE_ALL,    DOWN),
    ON(BACKUP_NOTIFIED,    RESET,        CLOSE_ALL,    DOWN),

    ON(BACKUP_CONFIRMED,   SOCK_MSG_17,  NOTHING,      UP),
    ON(BACKUP_CONFIRMED,   BACKUP_UP,    SYNC_BACKUP,  BACKUP_NOTIFIED),
    ON(BACKUP_CONFIRMED,   BACKUP_GONE,  NOTHING,      UP),
    ON(BACKUP_CONFIRMED,   SWITCHOVER,   SYNC_SWITCH,  SWITCHING),
    ON(BACKUP_CONFIRMED,   SOCK_DOWN,    CLOSE_ALL,    DOWN),
    ON(BACKUP_CONFIRMED,   RESET,        CLOSE_ALL,    DOWN),

    ON(SWITCHING,          SWITCH_ACK,   RECOVER,      UP),
    ON(SWITCHING,          SOCK_DOWN,    CLOSE_ALL,    DOWN),
    ON(SWITCHING,          RESET,        CLOSE_ALL,    DOWN),
};
#undef ON

#define ON(state, event, action, next) \
    {RSVP_MSOCK_##state, RSVP_MSOCK_EV_##event, RSVP_MSOCK_ACT_##action, RSVP_MSOCK_##next}
static constexpr RSVP_FSM_RULE_S kMasterSocketRules[] = {
    // in state        on event      do                  go to
    ON(CLOSED,         OPEN,         SEND_CREATE,        CREATING),
    ON(CLOSED,         CREATED,      SEND_CLOSE,         CLOSED), // nobody wants it any more

    ON(CREATING,       CREATED,      LINK_AND_OPEN_PIPE, PIPE_OPENING),
    ON(CREATING,       CLOSE,        SEND_CLOSE,         CLOSING),
    ON(CREATING,       CLOSE_NOTIFY, NOTIFY_SLAVE,       WAIT_SLAVE_ACK),
    ON(CREATING,       RESET,        LOCAL_RESET,        CLOSED),

    ON(PIPE_OPENING,   PIPE_OPENED,  READY,              READY),
    ON(PIPE_OPENING,   CLOSE,        SEND_CLOSE,         CLOSING),
    ON(PIPE_OPENING,   CLOSE_NOTIFY, NOTIFY_SLAVE,       WAIT_SLAVE_ACK),
    ON(PIPE_OPENING,   RESET,        LOCAL_RESET,        CLOSED),

    ON(READY,          CLOSE,        SEND_CLOSE,         CLOSING),
    ON(READY,          CLOSE_NOTIFY, NOTIFY_SLAVE,       WAIT_SLAVE_ACK),
    ON(READY,          RESET,        LOCAL_RESET,        CLOSED),

    ON(WAIT_SLAVE_ACK, SLAVE_ACK,    SEND_CLOSE,         CLOSING),
    ON(WAIT_SLAVE_ACK, CREATED,      SEND_CLOSE,         WAIT_SLAVE_ACK), // the standby never heard of it
    ON(WAIT_SLAVE_ACK, RESET,        LOCAL_RESET,        CLOSED),

    ON(CLOSING,        CLOSED,       CLOSED,             CLOSED),
    ON(CLOSING,        CREATED,      SEND_CLOSE,         CLOSING),
    ON(CLOSING,        RESET,        LOCAL_RESET,        CLOSED),
};
#undef ON

#define ON(state, event, action, next) \
    {RSVP_SSOCK_##state, RSVP_SSOCK_EV_##event, RSVP_SSOCK_ACT_##action, RSVP_SSOCK_##next}
static constexpr RSVP_FSM_RULE_S kSlaverSocketRules[] = {
    // in state      on event      do                  go to
    ON(IDLE,         ATTACH,       SEND_ATTACH,        ATTACHING),

    ON(ATTACHING,    ATTACHED,     LINK_AND_OPEN_PIPE, PIPE_OPENING),
    ON(ATTACHING,    CLOSE_NOTICE, SEND_DETACH,        DETACHING),
    ON(ATTACHING,    RESET,        LOCAL_RESET,        IDLE),

    ON(PIPE_OPENING, PIPE_OPENED,  NOTHING,            READY),
    ON(PIPE_OPENING, CLOSE_NOTICE, SEND_DETACH,        DETACHING),
    ON(PIPE_OPENING, RESET,        LOCAL_RESET,        IDLE),

    ON(READY,        CLOSE_NOTICE, SEND_DETACH,        DETACHING),
    ON(READY,        RESET,        LOCAL_RESET,        IDLE),

    ON(DETACHING,    DETACHED,     DETACHED,           IDLE),
    ON(DETACHING,    CLOSE_NOTICE, SEND_DETACH,        DETACHING),
    ON(DETACHING,    RESET,        LOCAL_RESET,        IDLE),
};
#undef ON

#define ON(state, event, action, next) \
    {RSVP_BINDSOCK_##state, RSVP_BINDSOCK_EV_##event, RSVP_BINDSOCK_ACT_##action, RSVP_BINDSOCK_##next}
static constexpr RSVP_FSM_RULE_S kBindSocketRules[] = {
    // in state   on event  do            go to
    ON(UNBOUND,   BIND,     SEND_BIND,    BINDING),
    ON(BINDING,   BOUND,    BOUND,        BOUND),
    ON(BINDING,   UNBIND,   SEND_UNBIND,  UNBINDING),
    ON(BOUND,     UNBIND,   SEND_UNBIND,  UNBINDING),
    ON(UNBINDING, UNBOUND,  UNBOUND,      UNBOUND), // a bind request in between is lost: the answer raises it again
};
#undef ON
// clang-format on

constinit const RSVP_SOCK_CMPT_FSM g_astRSVPSocketCmptFsmTable =
    RSVP_BuildFsm<RSVP_SOCK_CMPT_FSM>(kSocketCmptRules, kNoAction);
constinit const RSVP_MSOCK_FSM g_astRsvpMasterSocketFsmTable =
    RSVP_BuildFsm<RSVP_MSOCK_FSM>(kMasterSocketRules, kNoAction);
constinit const RSVP_SSOCK_FSM g_astRsvpSlaverSocketFsmTable =
    RSVP_BuildFsm<RSVP_SSOCK_FSM>(kSlaverSocketRules, kNoAction);
constinit const RSVP_BIND_FSM g_astRsvpBindSocketFsmTable = RSVP_BuildFsm<RSVP_BIND_FSM>(kBindSocketRules, kNoAction);

void RSVP_AddSockTraceInfo(RSVP_SOCK_TRACE_RING_S *ring, uint32_t event, uint32_t info, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ring, local}))
        return;
    constexpr uint32_t kWords = std::size(RSVP_SOCK_TRACE_RING_S{}.words);
    ring->index %= kWords;
    ring->words[ring->index] = (event << 16) + info;
    ring->index = (ring->index + 1) % kWords;
}

enum : uint32_t { // first numbers of the machines in the trace
    TRACE_MASTER = 1,
    TRACE_SLAVE = 9,
    TRACE_CMPT = 19,
};

// Control blocks

void RSVP_InitSocketCb(RSVP_SOCKET_CB_S *socket, uint32_t ipAddr, uint32_t sockHandle)
{
    socket->ipAddr = ipAddr;
    socket->sockHandle = sockHandle;
    socket->socketId = RSVP_NO_SOCKET;
    socket->pipeId = RSVP_NO_SOCKET;
    RSVP_LIST_INIT(socket->waitSessList, listNode);
    RSVP_TREE_INIT(socket->sockPathTree, RSVP_CompareSocketPath, key, treeNode);
}

int32_t RSVP_Compare_SocketId(const uint32_t *a, const uint32_t *b)
{
    return RSVP_AnyNull({a, b}) ? 0 : RSVP_Order(static_cast<int32_t>(*a), static_cast<int32_t>(*b));
}

static void LinkSocket(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (AVL3_IsLinked(&socket->sockIdNode))
        return;
    if (const RSVP_SOCKET_CB_S *other = RSVP_TreeInsert(local->socket.sockIdTree, socket))
        RSVP_ASSERT("socket %u of 0x%x is also that of 0x%x", socket->socketId, socket->ipAddr, other->ipAddr);
}

void RSVP_SetSocketId(RSVP_SOCKET_CB_S *socket, uint32_t socketId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return;
    bool isLinked = AVL3_IsLinked(&socket->sockIdNode);
    RSVP_TreeRemove(local->socket.sockIdTree, socket); // found by the old identifier as long as it is in there
    socket->socketId = socketId;
    if (isLinked && socketId != RSVP_NO_SOCKET)
        LinkSocket(socket, local);
}

RSVP_SOCKET_CB_S *RSVP_FindSocketById(uint32_t socketId, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({local}) ? nullptr : RSVP_TreeFind(local->socket.sockIdTree, socketId);
}

RSVP_SOCKET_CB_S *RSVP_FindSocketByHandle(uint32_t sockHandle, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return nullptr;
    if (sockHandle == 0)
        return &local->socket.globalSocket;
    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, sockHandle);
    return addr ? &addr->socket : nullptr;
}

bool RSVP_IsSocketUsable(const RSVP_SOCKET_CB_S *socket, const RSVP_LOCAL_DATA_S *local)
{
    bool isMaster = RSVP_IsMaster(local);
    return socket->sockState == (isMaster ? uint32_t{RSVP_MSOCK_READY} : uint32_t{RSVP_SSOCK_READY});
}

// The service forgets the rates of peers with their socket, and the peers ask for them only once: they wait for the
// next one. Null: those of all sockets.
static void ParkPeers(const RSVP_SOCKET_CB_S *only, RSVP_LOCAL_DATA_S *local)
{
    for (RSVP_INET_SESSION_S &session : local->reliable.inetSessionTree) {
        if (only && session.key.socketId != only->socketId)
            continue;
        bool isWanted = RSVP_IsMaster(local) && session.isDeleted == 0 && session.delayDelTimer == 0;
        RSVP_SOCKET_CB_S *socket = isWanted ? RSVP_FindSocketById(session.key.socketId, local) : nullptr;
        auto *waiting = socket ? RSVP_New<RSVP_SOCK_WAIT_PEER_S>(RSVP_MEM_SIGNAL, local) : nullptr;
        if (waiting) {
            waiting->peerAddr = session.key.peerAddr;
            RSVP_ListPushBack(socket->waitSessList, waiting);
        }
        RSVP_DeleteInetSession(&session, local);
    }
}

// The socket is gone, for this copy at least.
static void ForgetSocket(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (AVL3_IsLinked(&socket->sockIdNode)) {
        ParkPeers(socket, local);
        RSVP_TreeRemove(local->socket.sockIdTree, socket);
    }
    socket->socketId = RSVP_NO_SOCKET;
}

static void LinkAndOpenPipe(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    LinkSocket(socket, local);
    if (socket->pipeId != RSVP_NO_SOCKET)
        return;
    socket->pipeId = ZIB_PipeOpen(local->RsvpCid, local->socket.sockSvcPid, socket->socketId);
    if (socket->pipeId == RSVP_NO_SOCKET) { // no socket service: its return starts all over
        local->socket.failCount.pipeOpen++;
        RSVP_TRACE(RSVP_DBG_ERROR, "no pipe for socket %u", socket->socketId);
    }
}

using PIPE_CLOSER = uint32_t (*)(uint32_t pipe);
static void ClosePipe(RSVP_SOCKET_CB_S *socket, PIPE_CLOSER close)
{
    if (socket->pipeId != RSVP_NO_SOCKET)
        close(socket->pipeId);
    socket->pipeId = RSVP_NO_SOCKET;
}

static void EndPktTrace(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_ADDR_S *addr = RSVP_AddrOfSocket(socket))
        RSVP_SetIpPktTraceAbility(addr, 0, local);
}

// The master's sockets

static void MakeReady(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    const SOCK_FD_S fd{socket->socketId, socket->pipeId};
    RSVP_SetSockPathAgingTimeOpt(&fd, local->intake.refreshInterval, 0, local);
    RSVP_HA_SendSocketCreateMsgToSlave(socket, local);
    RSVP_RenewIpPktTrace(socket, local);
    RSVP_CreateSockPathBatchAddJob(socket->sockHandle, local);
    RSVP_CreateSockMicroCarOpt(socket, local);
}

static void RunMasterAction(uint32_t action, RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    switch (action) {
    case RSVP_MSOCK_ACT_SEND_CREATE:
        if (RSVP_SendMsgToSock(RSVP_SOCK_OP_CREATE, socket, local) != RSVP_OK && socket->delayCreateTimer == 0)
            RSVP_StartSocketDelayCreateTimer(socket, socket->sockHandle, local);
        break;
    case RSVP_MSOCK_ACT_LINK_AND_OPEN_PIPE:
        LinkAndOpenPipe(socket, local);
        break;
    case RSVP_MSOCK_ACT_READY:
        MakeReady(socket, local);
        break;
    case RSVP_MSOCK_ACT_SEND_CLOSE:
        RSVP_SendMsgToSock(RSVP_SOCK_OP_CLOSE, socket, local);
        break;
    case RSVP_MSOCK_ACT_CLOSED:
        ForgetSocket(socket, local);
        ClosePipe(socket, ZIB_PipeClose);
        EndPktTrace(socket, local);
        RSVP_ResetAllSocketPathforSocketCb(socket, local);
        break;
    case RSVP_MSOCK_ACT_NOTIFY_SLAVE:
        if (RSVP_HA_SendSocketCloseMsgToSlave(socket->ipAddr, socket->socketId, local) != RSVP_OK)
            RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_SLAVE_ACK, local); // no answer would ever come
        break;
    case RSVP_MSOCK_ACT_LOCAL_RESET:
        ClosePipe(socket, ZIB_PipeCloseLocal);
        ForgetSocket(socket, local);
        EndPktTrace(socket, local);
        break;
    case kNoAction:
        break;
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "rsvp master socket unknown action, (Action = %d)]", action);
        RSVP_ASSERT();
    }
}

uint32_t RSVP_RunMasterSocketFsm(RSVP_SOCKET_CB_S *socket, uint32_t event, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return RSVP_ERR;
    const RSVP_FSM_CELL_S *step = RSVP_FindStep(g_astRsvpMasterSocketFsmTable, socket->sockState, event);
    if (!step)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_SOCKET,
               "master socket is process,(IpAddr:0x%x)OldState:%d, Input:%d --> NewState:%d, Action:%d].",
               socket->ipAddr, socket->sockState, event, step->next, step->action);
    RSVP_AddSockTraceInfo(&socket->traceRing, event + TRACE_MASTER, socket->sockState, local);
    socket->sockState = step->next;
    socket->closingFlag = step->next == RSVP_MSOCK_CLOSING;
    RunMasterAction(step->action, socket, local);
    return RSVP_OK;
}

// The standby's sockets

static void RunSlaverAction(uint32_t action, RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    switch (action) {
    case RSVP_SSOCK_ACT_SEND_ATTACH:
        RSVP_SendMsgToSock(RSVP_SOCK_OP_ATTACH, socket, local);
        break;
    case RSVP_SSOCK_ACT_LINK_AND_OPEN_PIPE:
        LinkAndOpenPipe(socket, local);
        break;
    case RSVP_SSOCK_ACT_SEND_DETACH:
        RSVP_SendMsgToSock(RSVP_SOCK_OP_DETACH, socket, local);
        break;
    case RSVP_SSOCK_ACT_DETACHED:
        RSVP_HA_SendSocketCloseAckMsgToMaster(socket->ipAddr, socket->socketId, socket->closeTransNo, local);
        socket->closeTransNo = 0;
        ForgetSocket(socket, local);
        ClosePipe(socket, ZIB_PipeClose);
        break;
    case RSVP_SSOCK_ACT_LOCAL_RESET:
        ClosePipe(socket, ZIB_PipeCloseLocal);
        ForgetSocket(socket, local);
        break;
    case RSVP_SSOCK_ACT_NOTHING:
    case kNoAction:
        break;
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "rsvp slave socket process unknown action(Action = %d)]", action);
        RSVP_ASSERT();
    }
}

uint32_t RSVP_RunSlaverSocketFsm(RSVP_SOCKET_CB_S *socket, uint32_t event, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return RSVP_ERR;
    const RSVP_FSM_CELL_S *step = RSVP_FindStep(g_astRsvpSlaverSocketFsmTable, socket->sockState, event);
    if (!step)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_SOCKET,
               "rsvp slave socket is process,(IpAddr:0x%x)OldState:%d, Input:%d --> NewState:%d, Action:%d].",
               socket->ipAddr, socket->sockState, event, step->next, step->action);
    RSVP_AddSockTraceInfo(&socket->traceRing, event + TRACE_SLAVE, socket->sockState, local);
    socket->sockState = step->next;
    RunSlaverAction(step->action, socket, local);
    return RSVP_OK;
}

// Interfaces on the global socket

static void RunBindAction(uint32_t action, RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    switch (action) {
    case RSVP_BINDSOCK_ACT_SEND_BIND:
        RSVP_SendMsgToSock(RSVP_SOCK_OP_BIND, &ifEntry->IfIndex, local);
        break;
    case RSVP_BINDSOCK_ACT_BOUND:
        RSVP_HA_RealBkpUpdateIFEntry(ifEntry, local);
        RSVP_RenewIfPktTrace(ifEntry, local);
        break;
    case RSVP_BINDSOCK_ACT_SEND_UNBIND:
        RSVP_SendMsgToSock(RSVP_SOCK_OP_UNBIND, &ifEntry->IfIndex, local);
        break;
    case RSVP_BINDSOCK_ACT_UNBOUND:
        RSVP_HA_RealBkpUpdateIFEntry(ifEntry, local);
        RSVP_SetIfPktTraceAbility(ifEntry, 0, local);
        break;
    case kNoAction:
        break;
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "Unknown action in bind socket process, (Action = %d)", action);
        RSVP_ASSERT();
    }
}

uint32_t RSVP_RunBindSocketFsm(RSVP_IFENTRY_S *ifEntry, uint32_t event, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return RSVP_ERR;
    const RSVP_FSM_CELL_S *step = RSVP_FindStep(g_astRsvpBindSocketFsmTable, ifEntry->sockBindState, event);
    if (!step)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_SOCKET,
               "process rsvp bind socket msg (IfIndex:%d)OldState:%d, Input:%d --> NewState:%d, Action:%d].",
               ifEntry->IfIndex, ifEntry->sockBindState, event, step->next, step->action);
    ifEntry->sockBindState = step->next;
    RunBindAction(step->action, ifEntry, local);
    return RSVP_OK;
}

void RSVP_BindIfToSocket(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return;
    bool isToBind = ifEntry->ownerPid == local->RsvpPid && ifEntry->IfIndex != RSVP_DEFAULT_IF &&
                    ifEntry->rsvpEnable != 0 && ifEntry->ucIfPhyType != RSVP_IF_TE_LINK;
    if (isToBind && RSVP_IsSocketUsable(&local->socket.globalSocket, local))
        RSVP_RunBindSocketFsm(ifEntry, RSVP_BINDSOCK_EV_BIND, local);
}

void RSVP_BindAllIfToSocket(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_TRACE(RSVP_DBG_SOCKET, "Bind all if to global socket.");
    for (RSVP_IFENTRY_S &ifEntry : local->interface.ifTree)
        RSVP_BindIfToSocket(&ifEntry, local);
}

// Addresses of interfaces

static bool IsLsrIdRecord(const RSVP_ADDR_S *addr, const RSVP_LOCAL_DATA_S *local)
{
    return addr->address == local->LsrId && addr->ifIndex == RSVP_NO_IF;
}

// The LSR-ID has its own socket; the interface that is configured with the same address gets none.
static void NoteLsrIdConflict(RSVP_ADDR_S *addr, const RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    addr->conflictIfIndex = ifEntry->IfIndex;
    RSVP_HA_RealBkpUpdateAddr(addr, local);
    RSVP_RecordLastError(RSVP_LASTERR_LSRIDADDR_CONFILICT, "Type:conflict with LSRID", ifEntry->IfIndex, local);
}

uint32_t RSVP_CreateSocketInIfEntry(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return RSVP_ERR;
    if (ifEntry->ownerPid != local->RsvpPid || ifEntry->IfIndex == RSVP_DEFAULT_IF ||
        ifEntry->ucIfPhyType == RSVP_IF_LOOPBACK) {
        RSVP_TRACE(RSVP_DBG_SOCKET, "No need to create socket for IfEntry(IfIndex = %d).\r\n", ifEntry->IfIndex);
        return RSVP_OK;
    }
    for (RSVP_ADDR_S &addr : ifEntry->addrList) {
        if (IsLsrIdRecord(&addr, local))
            NoteLsrIdConflict(&addr, ifEntry, local);
        else if (local->socket.sockCmptState > RSVP_SOCK_CMPT_REGISTERING)
            RSVP_RunMasterSocketFsm(&addr.socket, RSVP_MSOCK_EV_OPEN, local);
    }
    return RSVP_OK;
}

void RSVP_CloseSocketWithNotice(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return;
    bool isProtected = local->backup.nsrState != RSVP_NSR_NOT_PROTECT;
    RSVP_RunMasterSocketFsm(socket, isProtected ? RSVP_MSOCK_EV_CLOSE_NOTIFY : RSVP_MSOCK_EV_CLOSE, local);
}

uint32_t RSVP_CloseSocketsInIfEntry(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return RSVP_ERR;
    for (RSVP_ADDR_S &addr : ifEntry->addrList)
        RSVP_CloseSocketWithNotice(&addr.socket, local);
    return RSVP_OK;
}

void RSVP_ProcBackupGoneForSocket(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    auto goOn = [local](RSVP_SOCKET_CB_S *socket) {
        if (socket->sockState == RSVP_MSOCK_WAIT_SLAVE_ACK)
            RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_SLAVE_ACK, local);
    };
    goOn(&local->socket.globalSocket);
    for (RSVP_ADDR_S &addr : local->interface.addrTree)
        goOn(&addr.socket);
}

// End of control blocks

static uint32_t IsInterfaceAddrActive(const RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(addr->ifIndex, local);
    if (!ifEntry) {
        RSVP_TRACE(RSVP_DBG_SOCKET, "if entry is null!");
        return 0;
    }
    RSVP_TRACE(RSVP_DBG_SOCKET, "ip add is 0x%x!", addr->address);
    if (local->LsrId == 0 && addr->ifIndex == RSVP_NO_IF)
        return 0;
    return ifEntry->ownerPid == local->RsvpPid && addr->listNode.next;
}

uint32_t RSVP_IsSocketActive(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return 0;
    if (local->config.isRsvpEnabled == 0) {
        RSVP_TRACE(RSVP_DBG_SOCKET, "Global rsvp is disabled!");
        return 0;
    }
    const RSVP_ADDR_S *addr = RSVP_AddrOfSocket(socket);
    if (!addr) {
        RSVP_TRACE(RSVP_DBG_SOCKET, "Global socket!");
        return 1;
    }
    if (RSVP_IsFirstInstance(local) && IsLsrIdRecord(addr, local)) {
        RSVP_TRACE(RSVP_DBG_SOCKET, "Lsr-id socket!");
        return 1;
    }
    return IsInterfaceAddrActive(addr, local);
}

// An interface of another instance that was configured with the same address gets the record.
static bool HandToConflictIf(RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local)
{
    if (addr->conflictIfIndex == RSVP_NO_IF)
        return false;
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(addr->conflictIfIndex, local);
    if (!ifEntry || ifEntry->ownerPid == local->RsvpPid || RSVP_ListSize(ifEntry->addrList) != 0 ||
        ifEntry->MainIpAddr != addr->address)
        return false;
    RSVP_TRACE(RSVP_DBG_SOCKET, "Don't delete this addr(0x%x) distributed-instance using[0x%x].", addr->address,
               ifEntry->ownerPid);
    addr->ifIndex = addr->conflictIfIndex;
    addr->conflictIfIndex = RSVP_NO_IF;
    RSVP_ListPushFront(ifEntry->addrList, addr);
    return true;
}

void RSVP_DeleteSocketCb(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return;
    RSVP_StopSocketDelayCreateTimer(socket, local);
    RSVP_FreeAll(socket->waitSessList, local);
    RSVP_ADDR_S *addr = RSVP_AddrOfSocket(socket);
    if (!addr) {
        RSVP_TRACE(RSVP_DBG_SOCKET, "Global socket, do not need delete!");
        return;
    }
    if (addr->listNode.next) {
        RSVP_TRACE(RSVP_DBG_SOCKET, "Ipaddr is still in iflist!");
        return;
    }
    RSVP_DelAllSocketPathforSocketCb(socket, local);
    if (!HandToConflictIf(addr, local))
        RSVP_DeleteAddr(addr, local);
}

void RSVP_CloseAllSocket(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    // A copy that has been told to stop has no role any more. It may have been the master, and the master's machine
    // knows every state that a socket can be left in.
    auto reset = [local](RSVP_SOCKET_CB_S *socket) {
        if (RSVP_IsSlave(local))
            RSVP_RunSlaverSocketFsm(socket, RSVP_SSOCK_EV_RESET, local);
        else
            RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_RESET, local);
    };
    // Sockets first: the end of an interface would ask the service to close those that it finds open, by identifiers
    // that mean nothing when the service comes back.
    ParkPeers(nullptr, local); // in one walk
    reset(&local->socket.globalSocket);
    for (RSVP_ADDR_S &addr : local->interface.addrTree)
        reset(&addr.socket);

    for (RSVP_IFENTRY_S &ifEntry : local->interface.ifTree) {
        ifEntry.sockBindState = RSVP_BINDSOCK_UNBOUND;
        if (ifEntry.IfIndex != RSVP_DEFAULT_IF)
            RSVP_DeleteIfEntryByPointer(&ifEntry, local);
    }
    for (RSVP_ADDR_S &addr : local->interface.addrTree)
        if (RSVP_IsSocketActive(&addr.socket, local) != 1)
            RSVP_DeleteSocketCb(&addr.socket, local);
}

// Pipes that the socket service opened on its own

static RSVP_PASSIVE_PIPE_S *FindPassivePipe(uint32_t pipeId, RSVP_LOCAL_DATA_S *local)
{
    for (RSVP_PASSIVE_PIPE_S &pipe : local->socket.passivePipeList)
        if (pipe.pipeId == pipeId)
            return &pipe;
    return nullptr;
}

static void FreePassivePipe(RSVP_PASSIVE_PIPE_S *pipe, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ListRemove(local->socket.passivePipeList, pipe);
    RSVP_Free(&pipe, local);
}

uint32_t RSVP_AddPassivePipe(const RSVP_PASSIVE_PIPE_S *request, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({request, local}))
        return RSVP_ERR;
    if (FindPassivePipe(request->pipeId, local))
        return RSVP_OK;
    auto *pipe = RSVP_New<RSVP_PASSIVE_PIPE_S>(RSVP_MEM_SOCKET, local);
    if (!pipe) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to allocate memory while create passive pipe control block.");
        return RSVP_NO_MEMORY;
    }
    pipe->word = request->word;
    pipe->serviceId = request->serviceId;
    pipe->pipeId = request->pipeId;
    RSVP_ListPushFront(local->socket.passivePipeList, pipe);
    return RSVP_OK;
}

void RSVP_DelPassivePipe(uint32_t pipeId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    if (RSVP_PASSIVE_PIPE_S *pipe = FindPassivePipe(pipeId, local))
        FreePassivePipe(pipe, local);
}

void RSVP_CloseAllSocketPipeLocal(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    for (RSVP_PASSIVE_PIPE_S &pipe : local->socket.passivePipeList) {
        ZIB_PipeCloseLocal(pipe.pipeId);
        FreePassivePipe(&pipe, local);
    }
}

// The relation with the socket service

static void Register(RSVP_LOCAL_DATA_S *local)
{
    if (!local->socket.sockMmgrInst)
        return;
    APPMMGR_SetPeerStatus(local->socket.sockMmgrInst, MMGR_PEER_UP, local);
    RSVP_SendMsgToSock(RSVP_SOCK_OP_REGISTER, local);
    RSVP_TraceInfoToBuf(local, "RSVP SOCK REGISTER");
}

static void CloseAll(RSVP_LOCAL_DATA_S *local)
{
    if (local->socket.sockMmgrInst)
        APPMMGR_ResetInstance(local->socket.sockMmgrInst, local);
    RSVP_CloseAllSocket(local);
    RSVP_CloseAllSocketPipeLocal(local);
    RSVP_TraceInfoToBuf(local, "RSVP SOCK Close All");
}

static void CreateAll(RSVP_LOCAL_DATA_S *local)
{
    QOD_GetCpuTick(&local->socket.sockCmptTick);
    if (!RSVP_IsMaster(local)) // the standby attaches to the sockets that the master announces
        return;
    RSVP_RunMasterSocketFsm(&local->socket.globalSocket, RSVP_MSOCK_EV_OPEN, local);
    RSVP_ADDR_S *lsrId = local->LsrId != 0 ? RSVP_TreeFind(local->interface.addrTree, local->LsrId) : nullptr;
    if (lsrId && RSVP_IsFirstInstance(local))
        RSVP_RunMasterSocketFsm(&lsrId->socket, RSVP_MSOCK_EV_OPEN, local);
    for (RSVP_IFENTRY_S &ifEntry : local->interface.ifTree)
        RSVP_CreateSocketInIfEntry(&ifEntry, local);
    RSVP_TraceInfoToBuf(local, "RSVP SOCK Create All");
}

static void RunSocketCmptAction(uint32_t action, RSVP_LOCAL_DATA_S *local)
{
    switch (action) {
    case RSVP_SOCK_CMPT_ACT_REGISTER:
        Register(local);
        break;
    case RSVP_SOCK_CMPT_ACT_CLOSE_ALL:
        CloseAll(local);
        break;
    case RSVP_SOCK_CMPT_ACT_CREATE_ALL:
        CreateAll(local);
        break;
    case RSVP_SOCK_CMPT_ACT_SYNC_BACKUP:
        RSVP_SendMsgToSock(RSVP_SOCK_OP_SYNC_BACKUP, local);
        break;
    case RSVP_SOCK_CMPT_ACT_SYNC_CONFIRM:
        RSVP_SendMsgToSock(RSVP_SOCK_OP_SYNC_CONFIRM, local);
        break;
    case RSVP_SOCK_CMPT_ACT_SYNC_SWITCH:
        RSVP_SendMsgToSock(RSVP_SOCK_OP_SYNC_SWITCH, local);
        break;
    case RSVP_SOCK_CMPT_ACT_RECOVER:
        RSVP_RecoverSocket(local);
        RSVP_TraceInfoToBuf(local, "RSVP SOCK Recover");
        break;
    case RSVP_SOCK_CMPT_ACT_NOTHING:
    case kNoAction:
        break;
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "Unknown action in socket component process, (Action = %d)", action);
        RSVP_ASSERT();
    }
}

uint32_t RSVP_HA_RunSocketCmptFsm(uint32_t event, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    uint32_t &state = local->socket.sockCmptState;
    const RSVP_FSM_CELL_S *step = RSVP_FindStep(g_astRSVPSocketCmptFsmTable, state, event);
    if (!step)
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_SOCKET, "RSVP socket componet is process! OldState:%d, Input:%d --> NewState:%d, Action:%d.",
               state, event, step->next, step->action);
    RSVP_AddSockTraceInfo(&local->socket.sockCmptTrace, event + TRACE_CMPT, state, local);
    state = step->next;
    RunSocketCmptAction(step->action, local);
    return RSVP_OK;
}
