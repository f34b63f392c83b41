#include "basic/socket/rsvp_bas_socket_spec.h"

#include <cstring>

#include "basic/capture/rsvp_bas_pktcap_sock.h"
#include "basic/model/rsvp_bas_data_car.h"
#include "basic/model/rsvp_bas_data_wl.h"
#include "basic/socket/rsvp_bas_mmgr_socket.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "core/config/rsvp_cor_cfg_trace.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_order.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_orlu.h"
#include "scheduler/rsvp_bas_timer.h"
#include "scheduler/rsvp_bas_timer_start.h"

static constexpr RSVP_SOURCE_S kSource{1226, "rsvp_bas_socket_spec"};

bool RSVP_HasSocket(const RSVP_SOCKET_CB_S *socket)
{
    return socket->socketId != RSVP_NO_SOCKET && socket->pipeId != RSVP_NO_SOCKET;
}

static constexpr uint8_t kProtocol = 46; // RSVP

uint32_t RSVP_CallSetOption(const SOCK_FD_S *fd, const void *option, uint32_t length, uint32_t sn,
                            RSVP_LOCAL_DATA_S *local)
{
    const SOCK_BUF_S buffer{option, length};
    const SOCK_APP_S app{local->RsvpCid, local->socket.sockSvcPid};
    return SOCK_SetOption2(fd, &buffer, &app, sn);
}

// Path aging

struct AGING_OPTION_S {
    RSVP_SOCK_OPT_HEAD_S head;
    uint32_t periods; // of 30 seconds
};
static_assert(sizeof(AGING_OPTION_S) == 16);

void RSVP_SetSockPathAgingTimeOpt(const SOCK_FD_S *fd, uint32_t agingMs, uint32_t sn, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fd, local}))
        return;
    if (fd->socketId == RSVP_NO_SOCKET) {
        RSVP_TRACE(RSVP_DBG_SOCKET, "Invalid Socket ID\r\n");
        return;
    }
    const AGING_OPTION_S option{{RSVP_SOCK_OPT_LEVEL, RSVP_SOCK_OPT_NAME_PATH_AGING, 4}, agingMs / 30000 + 1};
    RSVP_CallSetOption(fd, &option, sizeof(option), sn, local);
    local->socket.sockOptCount++;
    RSVP_TRACE(RSVP_DBG_SOCKET, "RSVP send SOCK_SET_OPT message to SOCKET.(SockId = 0x%x, PathAgingTime = %d).\r\n",
               fd->socketId, option.periods);
}

// Packet trace

uint32_t RSVP_SetIfPktTraceAbility(RSVP_IFENTRY_S *ifEntry, uint32_t traceHandle, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Set if-based packet trace ability (IfIndex = 0x%x, TraceHandle = 0x%x).",
               ifEntry->IfIndex, traceHandle);
    ifEntry->ifPktTraceHandle = traceHandle;
    ifEntry->ifPktTraceSeq = 0;
    if (!RSVP_IsMaster(local) || ifEntry->sockBindState != RSVP_BINDSOCK_BOUND)
        return RSVP_OK;
    return RSVP_SendPktTraceOptMsgToSock(&local->socket.globalSocket, traceHandle, ifEntry->IfIndex, local);
}

uint32_t RSVP_SetIpPktTraceAbility(RSVP_ADDR_S *addr, uint32_t traceHandle, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({addr, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Set ip-based packet trace(IpAddress = 0x%x, TraceHandle = 0x%x).", addr->address,
               traceHandle);
    addr->socket.pktTraceHandle = traceHandle;
    addr->socket.pktTraceSeq = 0;
    if (!RSVP_IsMaster(local) || addr->socket.sockState != RSVP_MSOCK_READY)
        return RSVP_OK;
    return RSVP_SendPktTraceOptMsgToSock(&addr->socket, traceHandle, RSVP_NO_IF, local);
}

void RSVP_RenewIfPktTrace(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_GetPktTraceHandleByIf(ifEntry, local) != 0)
        RSVP_SetIfPktTraceAbility(ifEntry, ifEntry->ifPktTraceHandle, local);
}

void RSVP_RenewIpPktTrace(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ADDR_S *addr = RSVP_AddrOfSocket(socket);
    if (addr && RSVP_GetPktTraceHandleByIp(addr, local) != 0)
        RSVP_SetIpPktTraceAbility(addr, socket->pktTraceHandle, local);
}

struct TRACE_OPTION_S {
    RSVP_SOCK_OPT_HEAD_S head;
    uint32_t flags; // 2: of one interface
    uint32_t zero1[4];
    uint32_t ifIndex;
    uint32_t zero2;
    uint32_t traceHandle;
};
static_assert(sizeof(TRACE_OPTION_S) == 44);

void RSVP_SetSockPktTraceOpt(const SOCK_FD_S *fd, uint32_t traceHandle, uint32_t ifIndex, uint32_t sn,
                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fd, local}))
        return;
    const TRACE_OPTION_S option = {
        .head = {RSVP_SOCK_OPT_LEVEL, RSVP_SOCK_OPT_NAME_PKT_TRACE, 32},
        .flags = ifIndex != RSVP_NO_IF ? 2u : 0u,
        .ifIndex = ifIndex,
        .traceHandle = traceHandle,
    };
    RSVP_CallSetOption(fd, &option, sizeof(option), sn, local);
    local->socket.sockOptCount++;
    RSVP_TRACE(RSVP_DBG_SOCKET,
               "RSVP send SOCK_SET_OPT message to SOCKET.(SockId = 0x%x, TraceHandle = 0x%x, IfIndex = 0x%x)",
               fd->socketId, traceHandle, ifIndex);
}

// Inet sessions and session CAR

int32_t RSVP_CompareInetSession(const RSVP_INET_SESSION_KEY_S *a, const RSVP_INET_SESSION_KEY_S *b)
{
    int32_t order = RSVP_OrderBy(a, b, &RSVP_INET_SESSION_KEY_S::localAddr, &RSVP_INET_SESSION_KEY_S::peerAddr);
    return order != 0 ? order : RSVP_Compare_SocketId(&a->socketId, &b->socketId);
}

RSVP_INET_SESSION_S *RSVP_AddInetSessionNode(const RSVP_INET_SESSION_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return nullptr;
    auto *session = RSVP_New<RSVP_INET_SESSION_S>(RSVP_MEM_SOCKET, local);
    if (!session) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Malloc inet session node fail");
        return nullptr;
    }
    session->key = *key;
    if (RSVP_TreeInsert(local->reliable.inetSessionTree, session)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Node insert fail, inet session Info: 0x%x, 0x%x, %i, %u", key->localAddr,
                   key->peerAddr, static_cast<int32_t>(key->socketId), key->pipeId);
        RSVP_Free(&session, local);
    }
    return session;
}

void RSVP_DeleteInetSession(RSVP_INET_SESSION_S *session, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({session, local}))
        return;
    RSVP_TreeRemove(local->reliable.inetSessionTree, session);
    RSVP_DeleteSessionCarDelayTimer(session, local);
    RSVP_StopTimer(&session->delayDelTimer, local);
    RSVP_Free(&session, local);
}

RSVP_INET_SESSION_S *RSVP_FindInetSession(const SOCK_FD_S &fd, uint32_t localAddr, uint32_t peerAddr,
                                          const RSVP_LOCAL_DATA_S *local)
{
    return RSVP_TreeFind(local->reliable.inetSessionTree, {localAddr, peerAddr, fd.socketId, fd.pipeId, 0});
}

uint32_t RSVP_CheckNeedSendSessionOptMsg(RSVP_SOCKET_CB_S *socket, uint32_t localAddr, uint32_t peerAddr,
                                         uint32_t action, uint8_t *isNeeded, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, isNeeded, local}))
        return RSVP_ERR;
    *isNeeded = 0;
    RSVP_INET_SESSION_S *session = RSVP_FindInetSession({socket->socketId, socket->pipeId}, localAddr, peerAddr, local);
    if (action == RSVP_INET_SESS_DELETE) {
        if (session && session->isDeleted == 0)
            RSVP_CreateDelayDeleteInetSessionTimer(session, local);
        return RSVP_OK;
    }
    if (session && session->isDeleted == 0) {
        RSVP_DeleteDelayDeleteInetSessionTimer(session, local);
        return RSVP_OK;
    }
    const RSVP_INET_SESSION_KEY_S key{localAddr, peerAddr, socket->socketId, socket->pipeId, 0};
    if (!session)
        session = RSVP_AddInetSessionNode(&key, local);
    if (!session)
        return RSVP_NO_MEMORY;
    session->isDeleted = 0;
    *isNeeded = 1;
    return RSVP_OK;
}

uint32_t RSVP_SendInetSessOptMsgToSock(RSVP_SOCKET_CB_S *socket, uint32_t localAddr, uint32_t peerAddr, uint32_t action,
                                       uint32_t options, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return RSVP_ERR;
    if (!RSVP_HasSocket(socket)) { // sent as soon as the socket is there
        RSVP_AddInetSessionInfoToSocketCb(peerAddr, socket, action, local);
        return RSVP_OK;
    }
    if (action != RSVP_INET_SESS_ADD && action != RSVP_INET_SESS_DELETE)
        return RSVP_SendInetSessOptMsg(socket, localAddr, peerAddr, action, options, local);

    uint8_t isNeeded = 0;
    uint32_t ret = RSVP_CheckNeedSendSessionOptMsg(socket, localAddr, peerAddr, action, &isNeeded, local);
    if (isNeeded == 0)
        return ret;
    ret = RSVP_SendInetSessOptMsg(socket, localAddr, peerAddr, action, options, local);
    RSVP_INET_SESSION_S *session = RSVP_FindInetSession({socket->socketId, socket->pipeId}, localAddr, peerAddr, local);
    if (session) {
        session->isAddQueued = ret == RSVP_OK;
        session->isDeleted = ret != RSVP_OK; // the service holds no option: the next add is sent
    }
    return ret;
}

// The white list remembers the add of each source, which a delete makes obsolete.
static void MarkWhiteListed(RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PATH_SRC_WL_CB_S *source = RSVP_GetPathSrcWlCb(&entry->peerAddr, local);
    if (!source)
        return;
    if (entry->action == RSVP_INET_SESS_ADD)
        source->optSn = entry->optSn;
    else if (entry->action == RSVP_INET_SESS_DELETE && source->optSn != 0)
        RSVP_WithdrawSockOption(source->optSn, local);
    entry->isWhiteList = 1;
}

uint32_t RSVP_SendInetSessOptMsg(RSVP_SOCKET_CB_S *socket, uint32_t localAddr, uint32_t peerAddr, uint32_t action,
                                 uint32_t options, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return RSVP_ERR;
    RSVP_SOCK_SEND_ENTRY_S *entry = RSVP_NewSockOption(options, socket, local);
    if (!entry)
        return RSVP_ERR;
    entry->localAddr = localAddr;
    entry->peerAddr = peerAddr;
    entry->action = action;
    if (socket == &local->socket.globalSocket)
        MarkWhiteListed(entry, local);
    RSVP_ProcInetSeessionMsgUpdateAndMerge(entry, local); // without a session there is nothing to merge
    return RSVP_QueueSockOption(entry, local);
}

void RSVP_SessionCarUpdateCurrentCir(RSVP_INET_SESSION_S *session, uint32_t cir, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({session, local}))
        session->curCir = cir;
}

struct INET_SESSION_TLV_S {
    RSVP_SOCK_OPT_HEAD_S head;
    uint16_t tlvType;
    uint16_t tlvLength;
    uint32_t action;
    uint32_t vrId;
    uint32_t zero1;
    uint32_t localAddr;
    uint32_t peerAddr;
    uint32_t zero2;
    uint8_t protocol;
    uint8_t zero3[3];
};
static_assert(sizeof(INET_SESSION_TLV_S) == 44);

// Rates of one session, or of a socket.
struct CAR_TLV_S {
    RSVP_SOCK_OPT_HEAD_S head;
    uint16_t tlvType;
    uint16_t tlvLength;
    uint32_t action;
    uint32_t vrId;
    uint32_t zero1;
    uint32_t localAddr;
    uint32_t peerAddr;
    uint32_t zero2;
    uint16_t appProtocol;
    uint8_t protocol;
    uint8_t kind; // 0 session, 2 socket
    uint32_t zero3;
    uint32_t ifIndex;
    uint32_t zero4[2];
    uint16_t ones; // 0x0101
    uint8_t zero5;
    uint8_t isSession;
    uint8_t zero6[2];
    uint8_t isSocket;
    uint8_t zero7[3];
    uint16_t packetLength;
    uint32_t cir;
    uint32_t cbs;
    uint32_t pir;
    uint32_t pbs;
    uint32_t socketId;
    uint32_t zero8[5];
};
static_assert(sizeof(CAR_TLV_S) == 112);

static CAR_TLV_S NewCar(uint32_t action, const RSVP_CAR_DEFAULT_S &rates, const RSVP_LOCAL_DATA_S *local)
{
    return {
        .head = {RSVP_SOCK_OPT_LEVEL, RSVP_SOCK_OPT_NAME_CAR, 100},
        .tlvType = 14,
        .tlvLength = 96,
        .action = action,
        .vrId = local->VrId,
        .appProtocol = 8,
        .protocol = kProtocol,
        .ones = 0x0101,
        .packetLength = rates.packetLen,
        .cir = rates.cir,
        .cbs = rates.cbs,
        .pir = rates.pir,
        .pbs = rates.pbs,
    };
}

template <class Tlv> static void Append(uint8_t *buffer, uint32_t *length, const Tlv &tlv)
{
    memcpy(buffer + *length, &tlv, sizeof(tlv));
    *length += sizeof(tlv);
}

void RSVP_PackInetSessionTlv(uint8_t *buffer, uint32_t *length, uint32_t action, uint32_t localAddr, uint32_t peerAddr,
                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({buffer, length, local}))
        return;
    const INET_SESSION_TLV_S tlv = {
        .head = {RSVP_SOCK_OPT_LEVEL, RSVP_SOCK_OPT_NAME_CAR, 32},
        .tlvType = 0,
        .tlvLength = 28,
        .action = action,
        .vrId = local->VrId,
        .localAddr = localAddr,
        .peerAddr = peerAddr,
        .protocol = kProtocol,
    };
    Append(buffer, length, tlv);
    RSVP_TRACE(RSVP_DBG_ERROR,
               "[RSVP-TE session car]Set inet sess Tlv: (uiLevel = %u, uiOptName = %u, uiOptLen = %u, usTLVType = %u, "
               "usTLVLen = %u, uiAction = %u, uiVrId = %u, ucProtocol = %u, uiLocalIp = 0x%x, uiPeerIp= 0x%x)",
               tlv.head.level, tlv.head.name, tlv.head.length, tlv.tlvType, tlv.tlvLength, action, tlv.vrId,
               tlv.protocol, localAddr, peerAddr);
}

void RSVP_PackSessionCarTlv(uint8_t *buffer, uint32_t *length, uint32_t action, RSVP_INET_SESSION_S *session,
                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({buffer, length, session, local}))
        return;
    CAR_TLV_S tlv = NewCar(action, local->config.sessionCar, local);
    tlv.localAddr = session->key.localAddr;
    tlv.peerAddr = session->key.peerAddr;
    tlv.isSession = 1;
    RSVP_SessionCarDynCalcCir(session, &tlv.cir, &tlv.cbs, local);
    Append(buffer, length, tlv);
    RSVP_SessionCarUpdateCurrentCir(session, tlv.cir, local);
}

void RSVP_SetSockInetSessionOpt(const SOCK_FD_S *fd, uint32_t localAddr, uint32_t peerAddr, uint32_t action,
                                uint32_t sn, uint32_t options, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fd, local}))
        return;
    constexpr RSVP_SOCK_OPT_HEAD_S kHead{RSVP_SOCK_OPT_LEVEL, RSVP_SOCK_OPT_NAME_INET_SESSION, 0};
    uint8_t buffer[sizeof(kHead) + sizeof(INET_SESSION_TLV_S) + sizeof(CAR_TLV_S)];
    uint32_t length = 0;
    Append(buffer, &length, kHead);
    if ((options & RSVP_SOCK_OPT_INET_SESS) != 0)
        RSVP_PackInetSessionTlv(buffer, &length, action, localAddr, peerAddr, local);
    RSVP_INET_SESSION_S *session = RSVP_FindInetSession(*fd, localAddr, peerAddr, local);
    if ((options & RSVP_SOCK_OPT_SESSION_CAR) != 0 && session)
        RSVP_PackSessionCarTlv(buffer, &length, action, session, local);

    uint32_t ret = RSVP_CallSetOption(fd, buffer, length, sn, local);
    if (ret != 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to set inet sess opt(SockId = 0x%x, PeerIpAddr = 0x%x), ErrCode: 0x%x.",
                   fd->socketId, peerAddr, ret);
        return;
    }
    local->socket.sockOptCount++;
    RSVP_TRACE(RSVP_DBG_SOCKET,
               "Set(Action: %u, VerifyCode: %u) sock inet session option.(SockId = 0x%x, PeerIpAddr = 0x%x).", action,
               sn, fd->socketId, peerAddr);
}

// Micro-isolation CAR

uint32_t RSVP_CreateSockMicroCarOpt(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return RSVP_ERR;
    if (socket->ipAddr == RSVP_GLOBAL_SOCKET_ADDR || socket->ipAddr == local->LsrId)
        return RSVP_OK;
    socket->microCarAbility = local->config.microCarCap;
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE micro-isolation car]Create socket micro car option! socketId = 0x%x.",
               socket->socketId);
    return RSVP_SendSocketMicroCarOptMsg(socket, RSVP_MICRO_CAR_ENABLE, local);
}

uint32_t RSVP_SendSocketMicroCarOptMsg(RSVP_SOCKET_CB_S *socket, uint32_t action, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return RSVP_ERR;
    RSVP_SOCK_SEND_ENTRY_S *entry = RSVP_NewSockOption(RSVP_SOCK_OPT_MICRO_CAR, socket, local);
    if (!entry)
        return RSVP_FAIL("[RSVP-TE micro-isolation car]Alloc send entry failed!");
    const RSVP_ADDR_S *addr = RSVP_AddrOfSocket(socket);
    entry->ifIndex = addr ? addr->ifIndex : RSVP_NO_IF;
    entry->action = action;
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE micro-isolation car]send sock capability opt,SN:0x%x, action:%u, sockId:0x%x,",
               entry->optSn, action, socket->socketId);
    RSVP_ProcSockMicroCarOptMsgUpdateAndMerge(socket, entry, local);
    return RSVP_QueueSockOption(entry, local);
}

uint32_t RSVP_ProcSockMicroCarOptMsgUpdateAndMerge(RSVP_SOCKET_CB_S *socket, const RSVP_SOCK_SEND_ENTRY_S *entry,
                                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, entry, local}))
        return RSVP_ERR;
    uint32_t older = socket->microCarSn;
    socket->microCarSn = entry->optSn;
    return older != 0 ? RSVP_WithdrawSockOption(older, local) : RSVP_OK;
}

void RSVP_FillSockMicroCarOpt(uint8_t *buffer, uint32_t socketId, uint32_t ifIndex, uint32_t action,
                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({buffer, local}))
        return;
    CAR_TLV_S tlv = NewCar(action, local->config.microCar, local);
    tlv.kind = 2;
    tlv.ifIndex = ifIndex;
    tlv.isSocket = 1;
    tlv.socketId = socketId;
    memcpy(buffer, &tlv, sizeof(tlv));
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP-TE micro-isolation car]Fill socket option completed! action = %u, socketId = 0x%x", action,
               socketId);
}

void RSVP_SetSockMicroCarOpt(const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fd, entry, local}))
        return;
    uint8_t buffer[sizeof(CAR_TLV_S)];
    RSVP_FillSockMicroCarOpt(buffer, fd->socketId, entry->ifIndex, entry->action, local);
    uint32_t ret = RSVP_CallSetOption(fd, buffer, sizeof(buffer), entry->optSn, local);
    if (ret != 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "[RSVP-TE micro-isolation car]Failed to set optsocketId = 0x%x, ErrCode: 0x%x.",
                   fd->socketId, ret);
        return;
    }
    local->socket.sockOptCount++;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP-TE micro-isolation car]Set socket micro car option. (Action = %u, VerifyCode = %u, SockId = "
               "0x%x).",
               entry->action, entry->optSn, fd->socketId);
}

// Packet capture

static uint32_t ReportNotSent(RSVP_CAP_SOCK_ENTRY_S *capSock, bool isStart, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_RefreshCapSockStatus(capSock, isStart ? RSVP_CAP_SOCK_START_FAILED : RSVP_CAP_SOCK_STOP_NOT_SENT,
                                     local);
}

uint32_t RSVP_SendSockDetectOptMsgToSock(RSVP_CAP_SOCK_ENTRY_S *capSock, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({capSock, local}))
        return RSVP_ERR;
    const RSVP_CAP_SOCK_KEY_S &key = capSock->stKey;
    RSVP_TRACE(RSVP_DBG_PKTCAP,
               "rsvp send sock detect option msg to sock (sockid:%u capstate:%u dire[%u] SrcIp[%x] DestIp[%x]",
               key.uiSockId, capSock->ucCapState, key.ucDirection, capSock->uiFilterSrc, capSock->uiFilterDst);
    bool isStart = capSock->ucCapState == RSVP_CAPSTATE_START_REQUESTED;
    if (key.uiSockId == RSVP_NO_SOCKET || key.uiPipeId == RSVP_NO_SOCKET) {
        ReportNotSent(capSock, isStart, local);
        return RSVP_OK;
    }
    RSVP_SOCK_SEND_ENTRY_S *entry = RSVP_NewSockOption(RSVP_SOCK_OPT_DETECT, &local->socket.globalSocket, local);
    if (!entry) {
        ReportNotSent(capSock, isStart, local);
        return isStart ? RSVP_OK : RSVP_ERR;
    }
    entry->socketId = key.uiSockId;
    entry->pipeId = key.uiPipeId;
    entry->detectDirection = key.ucDirection;
    entry->detectStart = isStart;
    entry->detectSrcAddr = capSock->uiFilterSrc;
    entry->detectDestAddr = capSock->uiFilterDst;
    (isStart ? capSock->uiStartSn : capSock->uiStopSn) = entry->optSn; // by which its answer is known
    RSVP_TRACE(RSVP_DBG_PKTCAP, "send detect opt, SN:0x%x, socketFd:%d.", entry->optSn, key.uiSockId);
    return RSVP_QueueSockOption(entry, local);
}

struct DETECT_TLV_S {
    uint16_t type;
    uint16_t length;
    union {
        uint16_t number;
        uint32_t address;
    };
};
static_assert(sizeof(DETECT_TLV_S) == 8);
struct DETECT_OPTION_S {
    RSVP_SOCK_OPT_HEAD_S head;
    uint32_t isStart;
    DETECT_TLV_S tlvs[4]; // a start alone
};

static uint32_t BuildDetect(const RSVP_SOCK_SEND_ENTRY_S *entry, DETECT_OPTION_S *option)
{
    uint32_t count = 0;
    auto add = [&](uint16_t type, uint32_t address) { option->tlvs[count++] = {type, 8, {.address = address}}; };
    option->isStart = entry->detectStart != 0;
    if (entry->detectStart != 0) {
        add(1, 0);
        add(0, 0);
        option->tlvs[1].number = 200;
        if (entry->detectSrcAddr != 0)
            add(5, entry->detectSrcAddr);
        if (entry->detectDestAddr != 0)
            add(4, entry->detectDestAddr);
    }
    uint32_t length = static_cast<uint32_t>(offsetof(DETECT_OPTION_S, tlvs) + count * sizeof(DETECT_TLV_S));
    option->head = {RSVP_SOCK_OPT_LEVEL,
                    entry->detectDirection == RSVP_CAPDIR_RECEIVE ? RSVP_SOCK_OPT_NAME_CAPTURE_RECEIVED
                                                                  : RSVP_SOCK_OPT_NAME_CAPTURE_SENT,
                    length - uint32_t{sizeof(option->head)}};
    return length;
}

#define DETECT_FMT "(SockId[%u] Dire[%u] Start[%u] Src[%x] Dst[%x]"
#define DETECT_ARGS                                                                                                    \
    fd->socketId, entry->detectDirection, entry->detectStart, entry->detectSrcAddr, entry->detectDestAddr

void RSVP_SetSockDetectOpt(const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fd, entry, local}))
        return;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "rsvp set sock detec option " DETECT_FMT ")", DETECT_ARGS);
    DETECT_OPTION_S option{};
    uint32_t length = BuildDetect(entry, &option);
    uint32_t ret = RSVP_CallSetOption(fd, &option, length, entry->optSn, local);
    if (ret != 0) {
        RSVP_TRACE(RSVP_DBG_PKTCAP, "Fail to Set sock detec option " DETECT_FMT " uiRet[%u])", DETECT_ARGS, ret);
        return;
    }
    local->socket.sockOptCount++;
    RSVP_TRACE(RSVP_DBG_PKTCAP, "Set sock detec option " DETECT_FMT ")", DETECT_ARGS);
}
