// The reliable channel to the socket service: queues the operations, packs them when they are sent, and matches the
// answers with them.
#pragma once
#include "basic/socket/rsvp_bas_socket_entry.h"
#include "platform/sockets.h"

struct MmgrInst;

uint32_t RSVP_CreateMmgrSockInstance(RSVP_LOCAL_DATA_S *local);
void RSVP_SetMmgrSockInstData(RSVP_MMGR_INST_PARAM_S *param, RSVP_LOCAL_DATA_S *local);

// Queues an operation but RSVP_SOCK_OP_OPTION: of a socket, of an interface, or of neither. RSVP_ERR without memory.
uint32_t RSVP_SendMsgToSock(uint32_t oper, const RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendMsgToSock(uint32_t oper, const uint32_t *ifIndex, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendMsgToSock(uint32_t oper, RSVP_LOCAL_DATA_S *local);
void RSVP_InitSockSendEntry(RSVP_SOCK_SEND_ENTRY_S *entry, uint32_t oper, const RSVP_SOCKET_CB_S *socket,
                            RSVP_LOCAL_DATA_S *local);

// Options: a new one, to be filled and then queued before anything else is sent. It carries the identifiers of the
// socket and has its sequence number already. Null without memory.
RSVP_SOCK_SEND_ENTRY_S *RSVP_NewSockOption(uint32_t optFlag, const RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_QueueSockOption(RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);
// A newer option makes the one with this sequence number obsolete: it counts as acknowledged and is not sent again.
// RSVP_OK also when it was acknowledged before; RSVP_ERR without memory.
uint32_t RSVP_WithdrawSockOption(uint32_t optSn, RSVP_LOCAL_DATA_S *local);
// 'ifIndex' is RSVP_NO_IF for a trace by local address.
uint32_t RSVP_SendPktTraceOptMsgToSock(const RSVP_SOCKET_CB_S *socket, uint32_t traceHandle, uint32_t ifIndex,
                                       RSVP_LOCAL_DATA_S *local);
// Before an inet-session option is queued: withdraws the one that it follows. RSVP_ERR: the peer has no session.
uint32_t RSVP_ProcInetSeessionMsgUpdateAndMerge(const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);

// Answers
uint32_t RSVP_GetOperBySockInfo(const SOCK_PARSED_S *answer); // 0: answers nothing
// RSVP_ERR: nothing like it was asked for.
uint32_t RSVP_VerifyRecvSockMsg(const SOCK_PARSED_S *answer, RSVP_LOCAL_DATA_S *local);
// The first takes the option that the key names out of the queue and does what waited for its answer, whatever the
// answer says; it consumes the key.
uint32_t RSVP_PrecProcVerifySocketOptMsg(RSVP_SOCK_SEND_ENTRY_S *key, uint32_t returnCode, RSVP_LOCAL_DATA_S *local);
void RSVP_PrecProcVerifySocketPathMsg(const RSVP_SOCK_SEND_ENTRY_S *entry, uint32_t returnCode,
                                      RSVP_LOCAL_DATA_S *local);
void RSVP_PrecProcVerifyInetSessionMsg(const RSVP_SOCK_SEND_ENTRY_S *entry, uint32_t returnCode,
                                       RSVP_LOCAL_DATA_S *local);

// Packing. RSVP_CALLBACK_NO: the option is not sent, its reason has gone.
uint32_t RSVP_ProcSockSetOptByOptFlag(uint32_t optFlag, const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry,
                                      RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockInetSession(const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockCapPktFlag(const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockMicroCar(const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SockRegisterWithTlv(const SOCK_APP_S *app, uint32_t sn, RSVP_LOCAL_DATA_S *local);

// Callbacks of the channel; the others come from the table of its operations
int32_t RSVP_ProcSockMsgCompare(MmgrInst *inst, const void *a, const void *b);
uint32_t RSVP_ProcSockMsgMerge(MmgrInst *inst, uint32_t newOp, const void *newData, uint32_t oldOp, const void *oldData,
                               RSVP_LOCAL_DATA_S *local);
void RSVP_ProcSockMsgFree(MmgrInst *inst, uint32_t op, void *data, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockGetMsgSn(MmgrInst *inst, uint32_t op, const void *data, uint32_t *number,
                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockKeepaliveMsgSend(MmgrInst *inst, uint32_t timerType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockSnErrorMsgSend(MmgrInst *inst, uint32_t type, uint32_t number, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcSockMsgPrint(MmgrInst *inst, uint32_t op, const void *data, RSVP_LOCAL_DATA_S *local);
