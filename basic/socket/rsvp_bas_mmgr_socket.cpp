#include "basic/socket/rsvp_bas_mmgr_socket.h"

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/capture/rsvp_bas_pktcap.h"
#include "basic/capture/rsvp_bas_pktcap_sock.h"
#include "basic/model/rsvp_bas_data_wl.h"
#include "basic/peers/rsvp_bas_mmgr.h"
#include "basic/socket/rsvp_bas_sock_path.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "basic/socket/rsvp_bas_socket_request.h"
#include "basic/socket/rsvp_bas_socket_spec.h"
#include "core/backup/rsvp_cor_ha_rbackup_sock.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_order.h"
#include "include/rsvp_type_addr.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_job.h"
#include "include/rsvp_type_orlu.h"

static constexpr RSVP_SOURCE_S kSource{1034, "rsvp_bas_mmgr_socket"};

static constexpr uint32_t kSeqType = 1;
static constexpr uint32_t kEntryFlags = 4; // with 0xFFFF: the channel decides by itself

// What the channel sends, and how

using RSVP_SOCKET_REQUEST = void (*)(const SOCK_FD_S *fd, uint32_t sockHandle, uint32_t sn, RSVP_LOCAL_DATA_S *local);

static const RSVP_SOCK_SEND_ENTRY_S *EntryOf(const void *data)
{
    return static_cast<const RSVP_SOCK_SEND_ENTRY_S *>(data);
}

// The service is called directly: no bytes are written, so that the length stays 0.
static uint32_t PackCreate(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SOCK_SEND_ENTRY_S *entry = EntryOf(msg.data);
    RSVP_CreateSocket(entry->ipAddr, entry->sockHandle, msg.number, local);
    return RSVP_OK;
}

template <RSVP_SOCKET_REQUEST Request>
static uint32_t PackSocket(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SOCK_SEND_ENTRY_S *entry = EntryOf(msg.data);
    const SOCK_FD_S fd{entry->socketId, entry->pipeId};
    Request(&fd, entry->sockHandle, msg.number, local);
    return RSVP_OK;
}

static uint32_t PackOption(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SOCK_SEND_ENTRY_S *entry = EntryOf(msg.data);
    const SOCK_FD_S fd{entry->socketId, entry->pipeId};
    return RSVP_ProcSockSetOptByOptFlag(entry->optFlag, &fd, entry, local);
}

static uint32_t PackBind(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_BindIfToGlobalSocket(EntryOf(msg.data)->ifIndex, msg.number, local);
    return RSVP_OK;
}

static uint32_t PackUnbind(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_UnBindIfToGlobalSocket(EntryOf(msg.data)->ifIndex, msg.number, local);
    return RSVP_OK;
}

static uint32_t PackRegister(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_RegisterToSock(msg.number, local);
    return RSVP_OK;
}

template <uint32_t Event> static uint32_t PackSync(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_SyncEventNotifyToSock(Event, msg.number, local);
    return RSVP_OK;
}

// clang-format off
static constexpr RSVP_CHANNEL_OP_S kOps[] = {
    // operation                seq       rules            whole message
    {RSVP_SOCK_OP_CREATE,       kSeqType, RSVP_OP_RESEND,  PackCreate},
    {RSVP_SOCK_OP_CLOSE,        kSeqType, RSVP_OP_RESEND,  PackSocket<RSVP_CloseSocket>},
    {RSVP_SOCK_OP_ATTACH,       kSeqType, RSVP_OP_RESEND,  PackSocket<RSVP_AttachSocket>},
    {RSVP_SOCK_OP_DETACH,       kSeqType, RSVP_OP_RESEND,  PackSocket<RSVP_DetachSocket>},
    {RSVP_SOCK_OP_OPTION,       kSeqType, RSVP_OP_RESEND,  PackOption},
    {RSVP_SOCK_OP_BIND,         kSeqType, RSVP_OP_RESEND,  PackBind},
    {RSVP_SOCK_OP_UNBIND,       kSeqType, RSVP_OP_RESEND,  PackUnbind},
    {RSVP_SOCK_OP_REGISTER,     kSeqType, RSVP_OP_RESEND,  PackRegister},
    {RSVP_SOCK_OP_SYNC_BACKUP,  kSeqType, RSVP_OP_RESEND,  PackSync<7>},
    {RSVP_SOCK_OP_SYNC_CONFIRM, kSeqType, RSVP_OP_RESEND,  PackSync<0>},
    {RSVP_SOCK_OP_SYNC_SWITCH,  kSeqType, RSVP_OP_RESEND,  PackSync<9>},
};
// clang-format on
static constexpr RSVP_CHANNEL_S kChannel = {.peer = "SOCK", .ops = kOps};

RSVP_CHANNEL_PACK(RSVP_ProcSockMsgPack, kChannel)
RSVP_CHANNEL_PACK_PART(RSVP_ProcSockTlvPack, kChannel)
RSVP_CHANNEL_JOINS(RSVP_IsSockNeedPackTlv, kChannel)
RSVP_CHANNEL_RESEND(RSVP_IsSockNeedResend, kChannel)
RSVP_CHANNEL_SEQUENCE(RSVP_ProcSockGetSeqType, kChannel)
RSVP_CHANNEL_IS_RESPONSE(RSVP_IsSockRspMsg, kChannel)
RSVP_CHANNEL_PRINT_TEST(RSVP_SockMmgrPrintTestInfo, kChannel)

enum OPERATION_GROUP : uint32_t { // operations that undo each other
    MASTER_SOCKET,
    SLAVE_SOCKET,
    BINDING,
    OPTION,
    OTHER,
};
static OPERATION_GROUP GroupOf(uint32_t oper)
{
    switch (oper) {
    case RSVP_SOCK_OP_CREATE:
    case RSVP_SOCK_OP_CLOSE:
        return MASTER_SOCKET;
    case RSVP_SOCK_OP_ATTACH:
    case RSVP_SOCK_OP_DETACH:
        return SLAVE_SOCKET;
    case RSVP_SOCK_OP_BIND:
    case RSVP_SOCK_OP_UNBIND:
        return BINDING;
    case RSVP_SOCK_OP_OPTION:
        return OPTION;
    default:
        return OTHER;
    }
}

int32_t RSVP_ProcSockMsgCompare(MmgrInst *, const void *a, const void *b)
{
    const RSVP_SOCK_SEND_ENTRY_S *x = EntryOf(a);
    const RSVP_SOCK_SEND_ENTRY_S *y = EntryOf(b);
    OPERATION_GROUP group = GroupOf(x->oper);
    if (group != GroupOf(y->oper))
        return RSVP_Order(x->oper, y->oper);
    switch (group) {
    case MASTER_SOCKET:
    case SLAVE_SOCKET:
        return RSVP_Order(x->sockHandle, y->sockHandle);
    case BINDING:
        return RSVP_Order(x->ifIndex, y->ifIndex);
    case OPTION:
        return RSVP_Order(x->optSn, y->optSn);
    default:
        return RSVP_Order(x->oper, y->oper);
    }
}

uint32_t RSVP_ProcSockMsgMerge(MmgrInst *, uint32_t newOp, const void *newData, uint32_t oldOp, const void *oldData,
                               RSVP_LOCAL_DATA_S *)
{
    // Two sockets that the service has made for one address are closed one by one.
    uint32_t newId = EntryOf(newData)->socketId;
    uint32_t oldId = EntryOf(oldData)->socketId;
    bool areTwoSockets = newOp == RSVP_SOCK_OP_CLOSE && oldOp == RSVP_SOCK_OP_CLOSE && newId != oldId &&
                         newId != RSVP_NO_SOCKET && oldId != RSVP_NO_SOCKET;
    return areTwoSockets ? MMGR_KEEP_BOTH : MMGR_MERGE;
}

void RSVP_ProcSockMsgFree(MmgrInst *, uint32_t, void *, RSVP_LOCAL_DATA_S *) {} // an entry owns nothing

uint32_t RSVP_ProcSockGetMsgSn(MmgrInst *, uint32_t, const void *data, uint32_t *number, RSVP_LOCAL_DATA_S *)
{
    if (RSVP_AnyNull({data, number}))
        return RSVP_ERR;
    *number = EntryOf(data)->optSn;
    return RSVP_OK;
}

uint32_t RSVP_ProcSockKeepaliveMsgSend(MmgrInst *, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return RSVP_OK;
}

uint32_t RSVP_ProcSockSnErrorMsgSend(MmgrInst *, uint32_t, uint32_t, RSVP_LOCAL_DATA_S *)
{
    return RSVP_OK;
}

void RSVP_ProcSockMsgPrint(MmgrInst *, uint32_t, const void *, RSVP_LOCAL_DATA_S *) {}

static constexpr MmgrCallbacks kCallbacks = {
    .compare = RSVP_ProcSockMsgCompare,
    .merge = RSVP_ProcSockMsgMerge,
    .free = RSVP_ProcSockMsgFree,
    .responseNumber = RSVP_ProcSockGetMsgSn,
    .packMessage = RSVP_ProcSockMsgPack,
    .packTlv = RSVP_ProcSockTlvPack,
    .joins = RSVP_IsSockNeedPackTlv,
    .resend = RSVP_IsSockNeedResend,
    .sequenceType = RSVP_ProcSockGetSeqType,
    .keepalive = RSVP_ProcSockKeepaliveMsgSend,
    .sequenceError = RSVP_ProcSockSnErrorMsgSend,
    .isResponse = RSVP_IsSockRspMsg,
    .print = RSVP_ProcSockMsgPrint,
    .printTest = RSVP_SockMmgrPrintTestInfo,
};

void RSVP_SetMmgrSockInstData(RSVP_MMGR_INST_PARAM_S *param, RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({param, local}))
        RSVP_SetChannelParam(RSVP_CHANNEL_SOCKET, local->socket.sockSvcPid, kCallbacks, param, local);
}

uint32_t RSVP_CreateMmgrSockInstance(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    return RSVP_CreateChannel(RSVP_CHANNEL_SOCKET, local->socket.sockSvcPid, kCallbacks, &local->socket.sockMmgrInst,
                              local);
}

// Queuing

static RSVP_SOCK_SEND_ENTRY_S *NewEntry(RSVP_LOCAL_DATA_S *local)
{
    MmgrInst *inst = local->socket.sockMmgrInst;
    void *entry = inst ? RSVP_AllocSendEntry(inst, sizeof(RSVP_SOCK_SEND_ENTRY_S), local) : nullptr;
    if (!entry)
        RSVP_TRACE(RSVP_DBG_ERROR, "Alloc send entry failed.");
    return static_cast<RSVP_SOCK_SEND_ENTRY_S *>(entry);
}

static uint32_t Queue(RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local)
{
    APPMMGR_SetSendEntryFlags(local->socket.sockMmgrInst, entry, kEntryFlags, 0xFFFF, local);
    return APPMMGR_Send(local->socket.sockMmgrInst, entry->oper, entry, 1, local);
}

void RSVP_InitSockSendEntry(RSVP_SOCK_SEND_ENTRY_S *entry, uint32_t oper, const RSVP_SOCKET_CB_S *socket,
                            RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({entry, local}))
        return;
    *entry = {.oper = oper};
    if (!socket)
        return;
    entry->ipAddr = socket->ipAddr;
    entry->sockHandle = socket->sockHandle;
    entry->socketId = oper == RSVP_SOCK_OP_CREATE ? RSVP_NO_SOCKET : socket->socketId;
    entry->pipeId = socket->pipeId;
}

uint32_t RSVP_SendMsgToSock(uint32_t oper, const RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return RSVP_ERR;
    RSVP_SOCK_SEND_ENTRY_S *entry = NewEntry(local);
    if (!entry)
        return RSVP_ERR;
    RSVP_InitSockSendEntry(entry, oper, socket, local);
    return Queue(entry, local);
}

uint32_t RSVP_SendMsgToSock(uint32_t oper, const uint32_t *ifIndex, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifIndex, local}))
        return RSVP_ERR;
    RSVP_SOCK_SEND_ENTRY_S *entry = NewEntry(local);
    if (!entry)
        return RSVP_ERR;
    RSVP_InitSockSendEntry(entry, oper, nullptr, local);
    entry->ifIndex = *ifIndex;
    return Queue(entry, local);
}

uint32_t RSVP_SendMsgToSock(uint32_t oper, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kNoIf = 0;
    return RSVP_SendMsgToSock(oper, &kNoIf, local);
}

RSVP_SOCK_SEND_ENTRY_S *RSVP_NewSockOption(uint32_t optFlag, const RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return nullptr;
    RSVP_SOCK_SEND_ENTRY_S *entry = NewEntry(local);
    if (!entry)
        return nullptr;
    entry->oper = RSVP_SOCK_OP_OPTION;
    entry->socketId = socket->socketId;
    entry->pipeId = socket->pipeId;
    entry->optFlag = optFlag;
    uint32_t last = 0;
    APPMMGR_GetSN(local->socket.sockMmgrInst, kSeqType, &last, local);
    entry->optSn = last + 1;
    return entry;
}

uint32_t RSVP_QueueSockOption(RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({entry, local}) ? RSVP_ERR : Queue(entry, local);
}

uint32_t RSVP_WithdrawSockOption(uint32_t optSn, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_SOCK_SEND_ENTRY_S *key = NewEntry(local);
    if (!key)
        return RSVP_ERR;
    key->oper = RSVP_SOCK_OP_OPTION;
    key->optSn = optSn;
    APPMMGR_VerifyMsg(local->socket.sockMmgrInst, RSVP_SOCK_OP_OPTION, key, local);
    return RSVP_OK;
}

uint32_t RSVP_SendPktTraceOptMsgToSock(const RSVP_SOCKET_CB_S *socket, uint32_t traceHandle, uint32_t ifIndex,
                                       RSVP_LOCAL_DATA_S *local)
{
    RSVP_SOCK_SEND_ENTRY_S *entry = RSVP_NewSockOption(RSVP_SOCK_OPT_PKT_TRACE, socket, local);
    if (!entry)
        return RSVP_ERR;
    entry->ipAddr = socket->ipAddr;
    entry->sockHandle = socket->sockHandle;
    entry->traceHandle = traceHandle;
    entry->ifIndex = ifIndex;
    RSVP_TRACE(RSVP_DBG_EVENT, "send pkt trace opt, SN:0x%x, socket handle:0x%x", entry->optSn, entry->sockHandle);
    return RSVP_QueueSockOption(entry, local);
}

static RSVP_INET_SESSION_S *SessionOf(const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_FindInetSession({entry->socketId, entry->pipeId}, entry->localAddr, entry->peerAddr, local);
}

uint32_t RSVP_ProcInetSeessionMsgUpdateAndMerge(const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({entry, local}))
        return RSVP_ERR;
    if (entry->action != RSVP_INET_SESS_ADD && entry->action != RSVP_INET_SESS_DELETE)
        return RSVP_OK;
    RSVP_INET_SESSION_S *session = SessionOf(entry, local);
    if (!session || RSVP_WithdrawSockOption(session->optSn, local) != RSVP_OK)
        return RSVP_ERR;
    session->optSn = entry->optSn;
    return RSVP_OK;
}

// Options when they are sent

uint32_t RSVP_ProcSockSetOptByOptFlag(uint32_t optFlag, const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fd, entry, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "rsvp proc set sock opt(optFlag:0x%x sockFD: 0x%x, pipeId:0x%x SN:0x%x).", optFlag,
               fd->socketId, fd->pipeId, entry->optSn);
    if ((optFlag & RSVP_SOCK_OPT_PKT_TRACE) != 0) {
        RSVP_SetSockPktTraceOpt(fd, entry->traceHandle, entry->ifIndex, entry->optSn, local);
        return RSVP_OK;
    }
    if ((optFlag & RSVP_SOCK_OPT_PATH) != 0) {
        RSVP_SetSockPathOpt(fd, entry->pathDestAddr, entry->ifIndex, entry->pathAction, entry->optSn, local);
        return fd->socketId != RSVP_NO_SOCKET ? RSVP_OK : RSVP_CALLBACK_NO; // nothing was sent, and no answer will come
    }
    if ((optFlag & (RSVP_SOCK_OPT_INET_SESS | RSVP_SOCK_OPT_SESSION_CAR)) != 0)
        return RSVP_ProcSockInetSession(fd, entry, local);
    if ((optFlag & RSVP_SOCK_OPT_DETECT) != 0)
        return RSVP_ProcSockCapPktFlag(fd, entry, local);
    if ((optFlag & RSVP_SOCK_OPT_MICRO_CAR) != 0)
        return RSVP_ProcSockMicroCar(fd, entry, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcSockInetSession(const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fd, entry, local}))
        return RSVP_ERR;
    if (RSVP_INET_SESSION_S *session = SessionOf(entry, local))
        session->isAddQueued = false;
    bool isOrphan = entry->isWhiteList != 0 && !RSVP_GetPathSrcWlCb(&entry->peerAddr, local);
    if (isOrphan && entry->action == RSVP_INET_SESS_ADD) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Not found path wl cb when add(SrcAddr: 0x%x).", entry->peerAddr);
        return RSVP_CALLBACK_NO;
    }
    RSVP_SetSockInetSessionOpt(fd, entry->localAddr, entry->peerAddr, entry->action, entry->optSn, entry->optFlag,
                               local);
    if (isOrphan) // sent all the same, so that its acknowledgement must find it
        RSVP_TRACE(RSVP_DBG_EVENT, "Not found path wl cb when delete(SrcAddr: 0x%x).", entry->peerAddr);
    return RSVP_OK;
}

uint32_t RSVP_ProcSockCapPktFlag(const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fd, entry, local}))
        return RSVP_ERR;
    const RSVP_CAP_SOCK_KEY_S key{entry->detectDirection, fd->socketId, fd->pipeId};
    RSVP_CAP_SOCK_ENTRY_S *capSock = RSVP_FindCapSockEntry(&key, local);
    if (!capSock) {
        RSVP_TRACE(RSVP_DBG_EVENT, "check cap sock entry failed (siFD: 0x%x, pipeId:0x%x msgsn:%u).", fd->socketId,
                   fd->pipeId, entry->optSn);
        return RSVP_CALLBACK_NO;
    }
    if (!RSVP_FindSocketById(fd->socketId, local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Not found sock cb (siFD: 0x%x, pipeId:0x%x).", fd->socketId, fd->pipeId);
        RSVP_RefreshCapSockStatus(capSock, RSVP_CAP_SOCK_START_FAILED, local);
        return RSVP_CALLBACK_NO;
    }
    uint32_t wantedSn = entry->detectStart != 0 ? capSock->uiStartSn : capSock->uiStopSn;
    if (entry->optSn != wantedSn) { // a newer request has taken its place
        RSVP_TRACE(RSVP_DBG_EVENT, "check sn failed (siFD: 0x%x, pipeId:0x%x msgsn:%u, socksn:%u).", fd->socketId,
                   fd->pipeId, entry->optSn, wantedSn);
        return RSVP_CALLBACK_NO;
    }
    RSVP_SetSockDetectOpt(fd, entry, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcSockMicroCar(const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fd, entry, local}))
        return RSVP_ERR;
    uint32_t wanted = local->config.microCarCap != 0 ? RSVP_MICRO_CAR_ENABLE : RSVP_MICRO_CAR_DISABLE;
    if (entry->action != wanted)
        return RSVP_CALLBACK_NO; // no answer will come: the channel must not wait for one
    RSVP_SetSockMicroCarOpt(fd, entry, local);
    return RSVP_OK;
}

struct RSVP_SOCK_REGISTER_S {
    uint32_t words[12];
    uint16_t word12;
    uint16_t zero;
};
static_assert(sizeof(RSVP_SOCK_REGISTER_S) == 52);

uint32_t RSVP_SockRegisterWithTlv(const SOCK_APP_S *app, uint32_t sn, RSVP_LOCAL_DATA_S *local)
{
    // Words 7 to 10: how many sockets, paths, paths at a time and sessions there may be.
    static constexpr RSVP_SOCK_REGISTER_S kBlock = {
        {20, 0, 4, 5000, 0, 3, 0x00010010, 32768, 32768, 1024, 32768, 0x00050004},
        1000,
        0,
    };
    if (RSVP_AnyNull({app, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_SOCKET, "Proc Sock RegisterWithTlv verifyCode:%u, sock:%u, path:%u, pathrate:%u, session:%u",
               sn, kBlock.words[7], kBlock.words[8], kBlock.words[9], kBlock.words[10]);
    uint32_t ret = SOCK_AppRegisterWithTlv(app, sn, &kBlock, sizeof(kBlock));
    if (ret != 0)
        RSVP_ASSERT("SockAppRegisterWithTlv fail:ret:%u, AppCid:%u, SockCid:%u", ret, app->appCid, app->sockPid);
    return ret;
}

// Answers

uint32_t RSVP_GetOperBySockInfo(const SOCK_PARSED_S *answer)
{
    static constexpr struct {
        uint32_t type;
        uint32_t oper;
    } kAnswers[] = {
        {SOCK_MSG_CREATE_FAILED, RSVP_SOCK_OP_CREATE},
        {SOCK_MSG_CREATED, RSVP_SOCK_OP_CREATE},
        {SOCK_MSG_OPTION, RSVP_SOCK_OP_OPTION},
        {SOCK_MSG_CLOSED, RSVP_SOCK_OP_CLOSE},
        {SOCK_MSG_ATTACHED, RSVP_SOCK_OP_ATTACH},
        {SOCK_MSG_DETACHED, RSVP_SOCK_OP_DETACH},
        {SOCK_MSG_BOUND, RSVP_SOCK_OP_BIND},
        {SOCK_MSG_UNBOUND, RSVP_SOCK_OP_UNBIND},
        {SOCK_MSG_REGISTERED, RSVP_SOCK_OP_REGISTER},
        {SOCK_MSG_BACKUP_NOTED, RSVP_SOCK_OP_SYNC_BACKUP},
        {SOCK_MSG_SYNC_CONFIRMED, RSVP_SOCK_OP_SYNC_CONFIRM},
        {SOCK_MSG_SWITCHED, RSVP_SOCK_OP_SYNC_SWITCH},
    };
    if (RSVP_AnyNull({answer}))
        return 0;
    for (const auto &row : kAnswers)
        if (row.type == answer->type)
            return row.oper;
    return 0;
}

uint32_t RSVP_VerifyRecvSockMsg(const SOCK_PARSED_S *answer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({answer, local}))
        return RSVP_ERR;
    uint32_t oper = RSVP_GetOperBySockInfo(answer);
    if (oper == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Get oper error.");
        return RSVP_OK;
    }
    RSVP_SOCK_SEND_ENTRY_S *key = NewEntry(local);
    if (!key)
        return RSVP_OK;
    key->oper = oper;
    key->sockHandle = answer->handle;
    key->socketId = oper == RSVP_SOCK_OP_CREATE ? RSVP_NO_SOCKET : answer->socketId;
    key->pipeId = answer->pipeId;
    key->optSn = answer->sequence;
    key->ifIndex = answer->ifIndex;

    uint32_t ret = oper == RSVP_SOCK_OP_OPTION
                       ? RSVP_PrecProcVerifySocketOptMsg(key, answer->returnCode, local)
                       : APPMMGR_VerifyTransMsg(local->socket.sockMmgrInst, oper, answer->sequence, key, local);
    if (ret == RSVP_OK)
        return RSVP_OK;
    return RSVP_FAIL("Verify failed. Oper = %u, SN = 0x%x, SockHandle = 0x%x.", oper, answer->sequence, answer->handle);
}

uint32_t RSVP_PrecProcVerifySocketOptMsg(RSVP_SOCK_SEND_ENTRY_S *key, uint32_t returnCode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return RSVP_ERR;
    MmgrInst *inst = local->socket.sockMmgrInst;
    const void *queued = APPMMGR_GetUserData(inst, RSVP_SOCK_OP_OPTION, key, local);
    const RSVP_SOCK_SEND_ENTRY_S option = queued ? *EntryOf(queued) : RSVP_SOCK_SEND_ENTRY_S{};
    uint32_t ret = APPMMGR_VerifyMsg(inst, RSVP_SOCK_OP_OPTION, key, local);
    if (!queued)
        return ret;
    // What follows may queue a newer option in the place of this one.
    RSVP_PrecProcVerifyInetSessionMsg(&option, returnCode, local);
    RSVP_PrecProcVerifySocketPathMsg(&option, returnCode, local);
    return ret;
}

void RSVP_PrecProcVerifyInetSessionMsg(const RSVP_SOCK_SEND_ENTRY_S *entry, uint32_t, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({entry, local}))
        return;
    if ((entry->optFlag & RSVP_SOCK_OPT_INET_SESS) == 0 || entry->action != RSVP_INET_SESS_DELETE)
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc inet session delete ack message.");
    RSVP_INET_SESSION_S *session = SessionOf(entry, local);
    if (session && session->isDeleted != 0)
        RSVP_DeleteInetSession(session, local);
}

// The service has forgotten the path.
static void EndDeletedPath(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path, RSVP_LOCAL_DATA_S *local)
{
    if (path->deleteFlag == 1) {
        RSVP_TreeRemove(socket->sockPathTree, path);
        RSVP_HA_SendSocketPathMsgToSlave(socket->sockHandle, path, RSVP_HAI_TLV_SOCK_PATH_DELETE, local);
        RSVP_ReleaseSocketPathNode(&path, local);
        return;
    }
    path->pathId = 0; // it is wanted again
    path->subState = 0;
    path->pathInvalidType = 0;
    RSVP_HA_SendSocketPathMsgToSlave(socket->sockHandle, path, RSVP_HAI_TLV_SOCK_PATH, local);
    if (socket->sockState == RSVP_MSOCK_READY)
        RSVP_SendSocketPathOptMsg(socket, path, RSVP_SOCK_PATH_ADD, local);
}

void RSVP_PrecProcVerifySocketPathMsg(const RSVP_SOCK_SEND_ENTRY_S *entry, uint32_t, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({entry, local}))
        return;
    if ((entry->optFlag & RSVP_SOCK_OPT_PATH) == 0 ||
        (entry->pathAction != RSVP_SOCK_PATH_ADD && entry->pathAction != RSVP_SOCK_PATH_DELETE))
        return;
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc socket path %u ack message, SN:0x%x.", entry->pathAction, entry->optSn);
    RSVP_SOCKET_CB_S *socket = RSVP_FindSocketById(entry->socketId, local);
    const RSVP_SOCKET_PATH_KEY_S key{entry->pathSrcAddr, entry->pathDestAddr, entry->ifIndex};
    RSVP_SOCKET_PATH_NODE_S *path = socket ? RSVP_GetSocketPathNodeFromSocketCb(socket, &key, local) : nullptr;
    if (!path)
        return;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "socket(handle:0x%x), receive socket ack mag(OperCode %u deleteFlag %u srcAddr:0x%x, destAddr:0x%x, "
               "outIfIndex:%u).",
               socket->sockHandle, entry->pathAction, path->deleteFlag, key.srcAddr, key.destAddr, key.outIfIndex);
    if (entry->pathAction == RSVP_SOCK_PATH_DELETE)
        EndDeletedPath(socket, path, local);
    else
        RSVP_SendSocketPathOptMsg(socket, path, RSVP_SOCK_PATH_ADD_ACKED, local);
}
