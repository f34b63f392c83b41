// Answers and notices of the socket service as events of the state machines in rsvp_bas_socket. Those of master and
// standby share the state of a block: what was asked for in the other role is answered too late, and the socket may be
// in use by the copy that has taken over. Such an answer is passed over.
#include "basic/socket/rsvp_bas_socket_proc.h"

#include <cstdio>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/maintain/rsvp_bas_event_log.h"
#include "basic/model/rsvp_bas_data_wl.h"
#include "basic/socket/rsvp_bas_mmgr_socket.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "basic/socket/rsvp_bas_socket_notify.h"
#include "basic/socket/rsvp_bas_socket_request.h"
#include "basic/socket/rsvp_bas_socket_spec.h"
#include "core/backup/rsvp_cor_ha_bbackup_fsm.h"
#include "core/hello/rsvp_cor_hello_timer.h"
#include "core/intake/rsvp_cor_cache.h"
#include "core/maintain/rsvp_cor_lasterr.h"
#include "include/rsvp_lasterr.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_if.h"
#include "platform/host.h"
#include "scheduler/rsvp_bas_timer.h"

static constexpr RSVP_SOURCE_S kSource{1215, "rsvp_bas_socket_proc"};

// Creation

// The block knows its socket already. A socket of its own that the service has made besides is closed again.
static void RefuseSecondSocket(const RSVP_SOCKET_CB_S *socket, const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_SOCKET, "socket 0x%x has id %u already, another one is id %u", socket->sockHandle,
               socket->socketId, parsed->socketId);
    if (parsed->socketId != socket->socketId && parsed->socketId != RSVP_NO_SOCKET)
        RSVP_SendCloseSockMsgUsingSockInfo(parsed, local);
}

static void RecordCreateFailure(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ERROR, "RSVP create socket failed(ErrCode = %d).", parsed->returnCode);
    char text[64];
    snprintf(text, sizeof(text), "ErrCode = %d, SockHandle = 0x%x", static_cast<int32_t>(parsed->returnCode),
             parsed->handle);
    RSVP_RecordLastError(RSVP_LASTERR_SOCKET_CREATE_FAIL, text, RSVP_NO_IF, local);
    local->socket.failCount.create++;
}

void RSVP_ProcSocketCreateMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({parsed, local}) || !RSVP_IsMaster(local))
        return;
    RSVP_SOCKET_CB_S *socket = RSVP_FindSocketByHandle(parsed->handle, local);
    if (!socket) {
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Error: recv create socket success(handle=0x%x), but no related rawip socket cb found",
                   parsed->handle);
        local->socket.failCount.noSocket++;
        RSVP_SendCloseSockMsgUsingSockInfo(parsed, local);
        return;
    }
    RSVP_StopSocketDelayCreateTimer(socket, local);
    if (parsed->returnCode != 0) {
        RecordCreateFailure(parsed, local);
        if (socket->sockState == RSVP_MSOCK_CREATING) {
            RSVP_SendMsgToSock(RSVP_SOCK_OP_CREATE, socket, local);
            return;
        }
    }
    if (AVL3_IsLinked(&socket->sockIdNode)) { // a late or a doubled answer
        RefuseSecondSocket(socket, parsed, local);
        return;
    }
    RSVP_SetSocketId(socket, parsed->socketId, local);
    RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_CREATED, local);
    if (parsed->returnCode == 0)
        RSVP_TRACE(RSVP_DBG_SOCKET, "RSVP create socket successfully!PipeId = %d, SocketId = %d, Handle = 0x%x.",
                   parsed->pipeId, parsed->socketId, parsed->handle);
    if (AVL3_IsLinked(&socket->sockIdNode)) // else nobody wants it, and the peers wait for the next one
        RSVP_ProcSetInetSessionOptForSocketCreate(socket, local);
}

void RSVP_ProcSetInetSessionOptForSocketCreate(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return;
    uint32_t options = RSVP_SOCK_OPT_INET_SESS;
    RSVP_SetSessionCarFlag(&options, local);
    for (RSVP_SOCK_WAIT_PEER_S &waiting : socket->waitSessList) {
        bool isThere = socket != &local->socket.globalSocket || RSVP_GetPathSrcWlCb(&waiting.peerAddr, local);
        if (isThere) // a path source does not say goodbye to a socket that is not there
            RSVP_SendInetSessOptMsgToSock(socket, 0, waiting.peerAddr, RSVP_INET_SESS_ADD, options, local);
        if (RSVP_INET_SESSION_S *session =
                RSVP_FindInetSession({socket->socketId, socket->pipeId}, 0, waiting.peerAddr, local))
            session->key.originalLocalAddr =
                socket->ipAddr; // with the peer's it names the neighbour whose LSPs set the rate
        RSVP_ListRemove(socket->waitSessList, &waiting);
        RSVP_SOCK_WAIT_PEER_S *gone = &waiting;
        RSVP_Free(&gone, local);
    }
}

void RSVP_ProcSocketCreateAckMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({parsed, local}) || !RSVP_IsMaster(local))
        return;
    RSVP_SOCKET_CB_S *socket = RSVP_FindSocketByHandle(parsed->handle, local);
    if (!socket) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Error: When processing create ack msg, can not find socketCb(handle=0x%x).",
                   parsed->handle);
        local->socket.failCount.noSocket++;
        return;
    }
    if (parsed->returnCode == 0) {
        RSVP_StopSocketDelayCreateTimer(socket, local);
        return;
    }
    RSVP_TRACE(RSVP_DBG_ERROR,
               "Info: Process create ack msg return error code(handle=0x%x, state=%u, returnCode=0x%x),check is need "
               "send create socket msg to socket again.",
               parsed->handle, socket->sockState, parsed->returnCode);
    local->socket.failCount.createAck++;
    if (socket->sockState != RSVP_MSOCK_CREATING || socket->delayCreateTimer != 0)
        return;
    RSVP_TRACE(RSVP_DBG_SOCKET, "create socket delay create timer(handle = 0x%x).", parsed->handle);
    RSVP_StartSocketDelayCreateTimer(socket, parsed->handle, local);
}

// Binding

static RSVP_IFENTRY_S *FindBoundIf(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(parsed->ifIndex, local);
    if (!ifEntry)
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get IfEntry:%u.\r\n", parsed->ifIndex);
    return ifEntry;
}

void RSVP_ProcSocketBindIfMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({parsed, local}))
        return;
    RSVP_IFENTRY_S *ifEntry = FindBoundIf(parsed, local);
    if (!ifEntry)
        return;
    if (parsed->returnCode != 0) {
        local->socket.failCount.bind++;
        if (ifEntry->sockBindState == RSVP_BINDSOCK_BINDING) // else it would undo the unbind that follows
            RSVP_SendMsgToSock(RSVP_SOCK_OP_BIND, &ifEntry->IfIndex, local);
        return;
    }
    RSVP_RunBindSocketFsm(ifEntry, RSVP_BINDSOCK_EV_BOUND, local);
    bool isWanted = RSVP_IsSocketUsable(&local->socket.globalSocket, local) && ifEntry->rsvpEnable != 0;
    if (!isWanted && ifEntry->IfIndex != RSVP_DEFAULT_IF)
        RSVP_RunBindSocketFsm(ifEntry, RSVP_BINDSOCK_EV_UNBIND, local);
}

void RSVP_ProcSocketUnBindIfMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({parsed, local}))
        return;
    RSVP_IFENTRY_S *ifEntry = FindBoundIf(parsed, local);
    if (!ifEntry)
        return;
    RSVP_RunBindSocketFsm(ifEntry, RSVP_BINDSOCK_EV_UNBOUND, local);
    if (!RSVP_IsSocketUsable(&local->socket.globalSocket, local) || ifEntry->rsvpEnable == 0) {
        RSVP_DeleteIfEntryByPointer(ifEntry, local);
        return;
    }
    RSVP_BindIfToSocket(ifEntry, local); // it was asked for while the old binding was being undone
}

// Close

static void UnbindAll(RSVP_LOCAL_DATA_S *local)
{
    for (RSVP_IFENTRY_S &ifEntry : local->interface.ifTree)
        if (ifEntry.IfIndex != RSVP_DEFAULT_IF)
            RSVP_RunBindSocketFsm(&ifEntry, RSVP_BINDSOCK_EV_UNBIND, local);
}

void RSVP_ProcSocketCloseMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({parsed, local}) || !RSVP_IsMaster(local))
        return;
    RSVP_TRACE(RSVP_DBG_SOCKET, "Proc SOCK_CLOSE Msg!Handle = 0x%x.", parsed->handle);
    RSVP_SOCKET_CB_S *socket = RSVP_FindSocketByHandle(parsed->handle, local);
    if (!socket) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to find socket cb(SocketHandle = %u).", parsed->handle);
        local->socket.failCount.noSocket++;
        return;
    }
    if (AVL3_IsLinked(&socket->sockIdNode) && parsed->socketId != socket->socketId)
        return; // the end of a second socket that was refused
    RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_CLOSED, local);
    if (socket->sockState != RSVP_MSOCK_CLOSED)
        return;
    if (socket == &local->socket.globalSocket)
        UnbindAll(local);
    if (RSVP_IsSocketActive(socket, local) != 1)
        RSVP_DeleteSocketCb(socket, local);
    else if (local->socket.sockCmptState > RSVP_SOCK_CMPT_REGISTERING)
        RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_OPEN, local);
}

// The relation with the service

static void NotifyBackup(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_HA_IsSlaveAvailable(local) != 0)
        RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_BACKUP_UP, local);
}

void RSVP_ProcSocketRegisterAckMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({parsed, local}))
        return;
    if (parsed->returnCode != 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP registered to SOCKET failed(ErrCode = %u).\r\n", parsed->returnCode);
        local->socket.failCount.registration++;
        RSVP_SendMsgToSock(RSVP_SOCK_OP_REGISTER, local);
        return;
    }
    RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_REG_ACK, local);
    NotifyBackup(local);
}

void RSVP_ProcSocketAppSwitchEncAckMsg(uint32_t, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SWITCH_ACK, local);
    NotifyBackup(local);
    if (RSVP_CreateHelloRefreshJob(local) != RSVP_OK)
        RSVP_RecordLastError(RSVP_LASTERR_CREATE_HELLO_JOB_FAIL, "Type:Create refresh hello job", RSVP_NO_IF, local);
}

// The standby's sockets

void RSVP_ProcSocketAttachMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({parsed, local}))
        return;
    if (!RSVP_IsSlave(local))
        return;
    RSVP_SOCKET_CB_S *socket = RSVP_FindSocketByHandle(parsed->handle, local);
    if (!socket) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to find SocketCB(SocketHandle = %u).\r\n", parsed->handle);
        return;
    }
    if (parsed->returnCode == 0) {
        RSVP_RunSlaverSocketFsm(socket, RSVP_SSOCK_EV_ATTACHED, local);
        return;
    }
    local->socket.failCount.attach++;
    if (socket->sockState == RSVP_SSOCK_ATTACHING)
        RSVP_SendMsgToSock(RSVP_SOCK_OP_ATTACH, socket, local);
}

void RSVP_ProcSocketDetachMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({parsed, local}) || RSVP_IsMaster(local))
        return;
    RSVP_TRACE(RSVP_DBG_SOCKET, "Proc RSVP Close Socket Msg.Handle = 0x%x\r\n", parsed->handle);
    RSVP_SOCKET_CB_S *socket = RSVP_FindSocketByHandle(parsed->handle, local);
    if (!socket) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to find socket cb(SocketHandle = %u).\r\n", parsed->handle);
        return;
    }
    RSVP_RunSlaverSocketFsm(socket, RSVP_SSOCK_EV_DETACHED, local);
    if (socket->sockState == RSVP_SSOCK_IDLE && RSVP_IsSocketActive(socket, local) != 1)
        RSVP_DeleteSocketCb(socket, local);
}

// Dispatch

uint32_t RSVP_ProcSocketMsgByMsgType(const uint8_t *msg, const SOCK_PARSED_S *parsed, uint32_t verifyRet,
                                     RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kAbnormalMsg = 1;
    if (RSVP_AnyNull({msg, parsed, local}))
        return RSVP_ERR;
    switch (parsed->type) {
    case SOCK_MSG_CREATED:
        RSVP_ProcSocketCreateMsg(parsed, local);
        break;
    case SOCK_MSG_CREATE_FAILED:
        RSVP_ProcSocketCreateAckMsg(parsed, local);
        break;
    case SOCK_MSG_OPTION:
        RSVP_ProcSetSockOptionAckMsg(parsed, local);
        break;
    case SOCK_MSG_BOUND:
        RSVP_ProcSocketBindIfMsg(parsed, local);
        break;
    case SOCK_MSG_UNBOUND:
        RSVP_ProcSocketUnBindIfMsg(parsed, local);
        break;
    case SOCK_MSG_CLOSED:
        RSVP_ProcSocketCloseMsg(parsed, local);
        break;
    case SOCK_MSG_REGISTERED:
        RSVP_ProcSocketRegisterAckMsg(parsed, local);
        break;
    case SOCK_MSG_SYNC_CONFIRMED:
        RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_MSG_17, local);
        break;
    case SOCK_MSG_BACKUP_NOTED:
        RSVP_HA_RunSocketCmptFsm(RSVP_SOCK_CMPT_EV_SOCK_MSG_18, local);
        break;
    case SOCK_MSG_SWITCHED:
        RSVP_ProcSocketAppSwitchEncAckMsg(verifyRet, local);
        break;
    case SOCK_MSG_ATTACHED:
        RSVP_ProcSocketAttachMsg(parsed, local);
        break;
    case SOCK_MSG_DETACHED:
        RSVP_ProcSocketDetachMsg(parsed, local);
        break;
    case SOCK_MSG_REQUEST:
        SOCK_ResponseMsg(msg, parsed);
        break;
    case SOCK_MSG_PATH:
        RSVP_ProcSocketPathNotifyMsg(msg, local);
        break;
    case 9: // accepted, nothing to do
    case 12:
    case 13:
        break;
    default:
        RSVP_EventLogRcvErrMsg(kAbnormalMsg, local->socket.sockSvcCid, local);
        local->socket.failCount.unknownMsg++;
        return RSVP_FAIL("Unknown or Unsupport Sock msg type:%d!\r\n", parsed->type);
    }
    return verifyRet;
}

uint32_t RSVP_ProcSocketMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr size_t kTypeAt = 3;
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (msg[kTypeAt] == SOCK_MSG_CAPTURE) {
        RSVP_ProcSocketNotifyDetectMsg(msg, local);
        return RSVP_OK;
    }
    SOCK_PARSED_S parsed{};
    int32_t parseRet = SOCK_ParseMsg(msg, &parsed);
    if (parseRet < 0) {
        local->socket.failCount.parse++;
        return RSVP_FAIL("Parse Socket Msg is Failed[ErrCode:%d]!\r\n", parseRet);
    }
    uint32_t verifyRet = RSVP_VerifyRecvSockMsg(&parsed, local);
    if (verifyRet != RSVP_OK && parsed.type != SOCK_MSG_CREATED) { // a socket that was created must not get lost
        local->socket.failCount.verify++;
        return verifyRet;
    }
    RSVP_TRACE(RSVP_DBG_SOCKET, "Received socket Msg(Type: %u, SockId: %u, Handle: 0x%x, RetCode: 0x%x, SN: 0x%x).",
               parsed.type, parsed.socketId, parsed.handle, parsed.returnCode, parsed.sequence);
    return RSVP_ProcSocketMsgByMsgType(msg, &parsed, verifyRet, local);
}
