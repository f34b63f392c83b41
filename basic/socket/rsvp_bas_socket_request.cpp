#include "basic/socket/rsvp_bas_socket_request.h"

#include <cstring>
#include <iterator>

#include "basic/socket/rsvp_bas_mmgr_socket.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_addr.h"

static constexpr RSVP_SOURCE_S kSource{1039, "rsvp_bas_socket_request"};

static constexpr uint32_t kRawSocket = 3;
static constexpr uint8_t kIpv4 = 2;
static constexpr uint32_t kRsvpProtocol = 46;

enum : uint32_t { // options of a new socket: level, then name
    LEVEL_IP = 0,
    IP_HEADER_INCLUDED = 2,
    IP_TOS = 3,
    LEVEL_SOCKET = 0xFFFF,
    SOCKET_SEND_BUFFER = 0x1001,
    SOCKET_RECV_BUFFER = 0x1002,
    SOCKET_PROTO_ID = 0x9910,
    SOCKET_PROTO_TYPE = 0x991C,
};

static SOCK_APP_S OwnIdentity(const RSVP_LOCAL_DATA_S *local)
{
    return {local->RsvpCid, local->socket.sockSvcPid};
}

static void AddOption(RSVP_SOCK_OPTIONS_S *options, uint32_t size, uint32_t level, uint32_t name, uint32_t value)
{
    size_t used = options->length / sizeof(SOCK_OPTION_S);
    if (used >= std::size(options->options) || options->length + sizeof(SOCK_OPTION_S) > size) {
        RSVP_ASSERT("no room for socket option 0x%x", name);
        return;
    }
    options->options[used] = {level, name, sizeof(value), value};
    options->length += sizeof(SOCK_OPTION_S);
}

void RSVP_SetSockOptProtoId(RSVP_SOCK_OPTIONS_S *options, uint32_t size, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({options, local}))
        AddOption(options, size, LEVEL_SOCKET, SOCKET_PROTO_ID, 0x80000);
}

void RSVP_SetSockOptProtoType(RSVP_SOCK_OPTIONS_S *options, uint32_t size, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({options, local}))
        AddOption(options, size, LEVEL_SOCKET, SOCKET_PROTO_TYPE, 2);
}

void RSVP_CreateSocket(uint32_t ipAddr, uint32_t sockHandle, uint32_t sn, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    const SOCK_CREATE_S create{
        .virtualRouter = local->VrId,
        .zero1 = {0, 0, 0, 0, 16}, // the last one is the length of an IPv4 socket address
        .family = kIpv4,
        .localAddr = ipAddr,
        .protocol = kRsvpProtocol,
    };
    RSVP_SOCK_OPTIONS_S options{};
    constexpr uint32_t kSize = sizeof(options.options);
    AddOption(&options, kSize, LEVEL_SOCKET, SOCKET_SEND_BUFFER, 65536);
    AddOption(&options, kSize, LEVEL_SOCKET, SOCKET_RECV_BUFFER, 65536);
    AddOption(&options, kSize, LEVEL_IP, IP_HEADER_INCLUDED, 1);
    AddOption(&options, kSize, LEVEL_IP, IP_TOS, 0xC0);
    RSVP_SetSockOptProtoId(&options, kSize, local);
    RSVP_SetSockOptProtoType(&options, kSize, local);

    RSVP_TRACE(RSVP_DBG_SOCKET, "RSVP Send create socket request! Handle = 0x%x\r\n", sockHandle);
    const SOCK_BUF_S buffer{options.options, options.length};
    const SOCK_APP_S app = OwnIdentity(local);
    SOCK_CreateSocketEx2(sockHandle, kRawSocket, &create, &buffer, &app, sn);
    local->socket.sockReqCount++;
}

void RSVP_CloseSocket(const SOCK_FD_S *fd, uint32_t sockHandle, uint32_t sn, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fd, local}))
        return;
    RSVP_TRACE(RSVP_DBG_SOCKET, "RSVP send close socket request. SocktId = 0x%x, Handle = 0x%x.", fd->socketId,
               sockHandle);
    const SOCK_APP_S app = OwnIdentity(local);
    SOCK_CloseSocket2_fl(sockHandle, fd, &app, sn, local->frame.memHandles[RSVP_MEM_BUFFER], __func__, __LINE__);
}

void RSVP_AttachSocket(const SOCK_FD_S *fd, uint32_t sockHandle, uint32_t sn, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fd, local}))
        return;
    if (local->socket.sockSvcStatus != RSVP_PEER_AVAILABLE) {
        RSVP_TRACE(RSVP_DBG_SOCKET, "SOCKET unavailabe, no need to attach socket.");
        return;
    }
    if (fd->socketId == RSVP_NO_SOCKET)
        return;
    RSVP_TRACE(RSVP_DBG_SOCKET, "RSVP attach socket: SocktFD = %d, PipeId = %d.", fd->socketId, fd->pipeId);
    const SOCK_APP_S app = OwnIdentity(local);
    SOCK_AttachSocket2(fd, sockHandle, 1, &app, sn);
}

void RSVP_DetachSocket(const SOCK_FD_S *fd, uint32_t sockHandle, uint32_t sn, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kTraceDetach = 15;
    if (RSVP_AnyNull({fd, local}))
        return;
    RSVP_TRACE(RSVP_DBG_SOCKET, "RSVP send dettach socket request.Handle = 0x%x, SocketId = 0x%x.", sockHandle,
               fd->socketId);
    if (RSVP_SOCKET_CB_S *socket = RSVP_FindSocketByHandle(sockHandle, local))
        RSVP_AddSockTraceInfo(&socket->traceRing, kTraceDetach, sockHandle, local);
    const SOCK_APP_S app = OwnIdentity(local);
    SOCK_AttachSocket2(fd, sockHandle, 0, &app, sn);
}

static SOCK_BIND_S BindBlock(uint32_t ifIndex)
{
    constexpr uint32_t kWord1 = 2;
    constexpr uint32_t kWord4 = 0xE00000FF;
    SOCK_BIND_S bind{.ifIndex = ifIndex};
    std::memcpy(&bind.rest[0], &kWord1, sizeof(kWord1));
    std::memcpy(&bind.rest[12], &kWord4, sizeof(kWord4));
    return bind;
}

void RSVP_BindIfToGlobalSocket(uint32_t ifIndex, uint32_t sn, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_TRACE(RSVP_DBG_SOCKET, "Bind If(IfIndex = 0x%x) to Global socket!My pid = 0x%x\r\n", ifIndex, local->RsvpPid);
    const SOCK_FD_S fd{local->socket.globalSocket.socketId, local->socket.globalSocket.pipeId};
    const SOCK_BIND_S bind = BindBlock(ifIndex);
    const SOCK_APP_S app = OwnIdentity(local);
    SOCK_BindIf2(&fd, &bind, 1, &app, sn);
    local->socket.sockReqCount++;
}

void RSVP_UnBindIfToGlobalSocket(uint32_t ifIndex, uint32_t sn, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_TRACE(RSVP_DBG_SOCKET, "UnBind If(IfIndex = 0x%x) to Global socket!My pid = 0x%x\r\n", ifIndex,
               local->RsvpPid);
    const SOCK_FD_S fd{local->socket.globalSocket.socketId, local->socket.globalSocket.pipeId};
    const SOCK_BIND_S bind = BindBlock(ifIndex);
    const SOCK_APP_S app = OwnIdentity(local);
    SOCK_UnbindIf2(&fd, &bind, 1, &app, sn);
}

void RSVP_RegisterToSock(uint32_t sn, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    const SOCK_APP_S app = OwnIdentity(local);
    RSVP_SockRegisterWithTlv(&app, sn, local);
    local->socket.sockReqCount++;
    RSVP_TRACE(RSVP_DBG_SOCKET, "Send Register Msg To SCK OK.");
}

void RSVP_SyncEventNotifyToSock(uint32_t event, uint32_t sn, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return;
    RSVP_TRACE(RSVP_DBG_SOCKET, "Send synchronization event notify to sock(Event = %u).", event);
    const SOCK_FD_S fd{};
    const SOCK_APP_S app = OwnIdentity(local);
    SOCK_SyncEventNotify2(&fd, event, &app, sn);
}

uint32_t RSVP_SendCloseSockMsgUsingSockInfo(const SOCK_PARSED_S *created, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({created, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Send socket close msg while sockCb is null, handle=0x%x, sockId=%u, pipeId=%u",
               created->handle, created->socketId, created->pipeId);
    const RSVP_SOCKET_CB_S socket{
        .sockHandle = created->handle, .socketId = created->socketId, .pipeId = created->pipeId};
    return RSVP_SendMsgToSock(RSVP_SOCK_OP_CLOSE, &socket, local);
}
