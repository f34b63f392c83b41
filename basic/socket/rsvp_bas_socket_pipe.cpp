#include "basic/socket/rsvp_bas_socket_pipe.h"

#include "basic/socket/rsvp_bas_socket.h"
#include "core/reliable/rsvp_cor_srefresh_job.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_wire.h"
#include "platform/host.h"
#include "platform/sockets.h"

static constexpr RSVP_SOURCE_S kSource{1102, "rsvp_bas_socket_pipe"};

struct RSVP_PIPE_MSG_S {
    uint8_t type;      // ZIB_PIPE_MSG_
    uint32_t word;     // of an open request; kept, not used
    uint32_t words[4]; // what they mean depends on the type
};
static void RSVP_WirePipeMsg(auto &io, auto &msg)
{
    uint8_t zero[7]{};
    WIRE_U8(msg.type);
    WIRE_BYTES(zero);
    WIRE_U32(msg.word);
    for (auto &word : msg.words)
        WIRE_U32(word);
}

static void AcceptPipe(const RSVP_PIPE_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kTokens[3] = {5000, 0, 3};
    const RSVP_PASSIVE_PIPE_S pipe{.word = msg.word, .serviceId = msg.words[0], .pipeId = msg.words[1]};
    RSVP_TRACE(RSVP_DBG_SOCKET, "Receive pipe open request(PipeId = 0x%x, ServiceId = 0x%x).", pipe.pipeId,
               pipe.serviceId);
    ZIB_PipeTokenSet(pipe.pipeId, kTokens);
    ZIB_PipeOpenRsp(pipe.pipeId, 1);
    RSVP_AddPassivePipe(&pipe, local);
}

static void LeavePipe(const RSVP_PIPE_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_SOCKET, "Receive pipe close request(PipeId = 0x%x, ServiceId = 0x%x).", msg.words[1],
               msg.words[0]);
    ZIB_PipeCloseRsp(msg.words[1]);
    RSVP_DelPassivePipe(msg.words[1], local);
}

static void HandleOpenFailure(RSVP_SOCKET_CB_S *socket, uint32_t errorCode, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ERROR, "Open pipe failed, ErrCode = %u.", errorCode);
    if (!RSVP_IsMaster(local)) {
        local->socket.failCount.pipeReopen++;
        ZIB_PipeCloseLocal(socket->pipeId);
        socket->pipeId = ZIB_PipeOpen(local->RsvpCid, local->socket.sockSvcPid, socket->socketId);
        return;
    }
    local->socket.failCount.pipeOpen++;
    socket->sockState = RSVP_MSOCK_READY; // from which it can be closed
    RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_CLOSE, local);
}

static void HandlePipeOpened(const RSVP_PIPE_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    uint32_t socketId = msg.words[1];
    uint32_t pipeId = msg.words[2];
    uint32_t errorCode = msg.words[3];
    RSVP_TRACE(RSVP_DBG_SOCKET, "Receive pipe open response(PipeId = 0x%x, ServiceId = 0x%x).", pipeId, socketId);
    RSVP_SOCKET_CB_S *socket = RSVP_FindSocketById(socketId, local);
    if (!socket) {
        if (pipeId != RSVP_NO_SOCKET)
            ZIB_PipeClose(pipeId);
        return;
    }
    if (pipeId != RSVP_NO_SOCKET && pipeId != socket->pipeId) // of a pipe that was given up meanwhile
        return;
    if (errorCode != 0) {
        HandleOpenFailure(socket, errorCode, local);
        return;
    }
    if (!RSVP_IsMaster(local)) {
        RSVP_RunSlaverSocketFsm(socket, RSVP_SSOCK_EV_PIPE_OPENED, local);
        return;
    }
    RSVP_RunMasterSocketFsm(socket, RSVP_MSOCK_EV_PIPE_OPENED, local);
    if (RSVP_IsSocketActive(socket, local) != 1)
        RSVP_CloseSocketWithNotice(socket, local);
    else if (socket == &local->socket.globalSocket)
        RSVP_BindAllIfToSocket(local);
}

static void HandlePipeClosed(const RSVP_PIPE_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_SOCKET, "Recieve pipe close response(PipeId = 0x%x, ServiceId = 0x%x).", msg.words[2],
               msg.words[1]);
    if (msg.words[3] == 0)
        return;
    local->socket.failCount.pipeClose++;
    RSVP_TRACE(RSVP_DBG_ERROR, "Close pipe failed, ErrCode = %u.", msg.words[3]);
}

static void EndCongestion(const RSVP_PIPE_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_SOCKET_CB_S *socket = RSVP_FindSocketById(msg.words[0], local))
        socket->congestFlag = 0;
    RSVP_StartRefreshJob(local); // refreshes were held back
    RSVP_TRACE(RSVP_DBG_SOCKET, "Receive Pipe DECONGESTION Msg(SocketHanlde = 0x%x).", msg.words[0]);
}

uint32_t RSVP_ProcPipeMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PIPE_MSG_S parsed{};
    RSVP_READER_S in{msg, msg + DMS_MsgLenGet(msg), true}; // what a short message lacks reads as 0
    RSVP_WirePipeMsg(in, parsed);
    switch (parsed.type) {
    case ZIB_PIPE_MSG_OPEN:
        AcceptPipe(parsed, local);
        break;
    case ZIB_PIPE_MSG_CLOSE:
        LeavePipe(parsed, local);
        break;
    case ZIB_PIPE_MSG_OPEN_RSP:
        HandlePipeOpened(parsed, local);
        break;
    case ZIB_PIPE_MSG_CLOSE_RSP:
        HandlePipeClosed(parsed, local);
        break;
    case ZIB_PIPE_MSG_CONGESTION_OVER:
        EndCongestion(parsed, local);
        break;
    case ZIB_PIPE_MSG_ACCEPT:
        RSVP_TRACE(RSVP_DBG_SOCKET, "Receive pipe open request accept response(PipeId = 0x%x, ServiceId = 0x%x).",
                   parsed.words[1], parsed.words[0]);
        RSVP_DelPassivePipe(parsed.words[1], local);
        break;
    default:
        local->socket.failCount.unknownPipeMsg++;
        RSVP_TRACE(RSVP_DBG_ERROR, "Unknown pipe message type: %u.", parsed.type);
    }
    return RSVP_OK;
}
