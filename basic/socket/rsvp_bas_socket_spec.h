// Options of sockets: rates per peer and per socket, packet trace, packet capture, path aging. Most are queued on the
// channel to the socket service and become a call of it when the channel sends them; a newer option takes the place of
// an older one for the same thing.
#pragma once
#include "basic/socket/rsvp_bas_socket_entry.h"
#include "include/rsvp_fwd.h"
#include "platform/sockets.h"

bool RSVP_HasSocket(const RSVP_SOCKET_CB_S *socket); // with its pipe: options can be set

// What every option begins with; native, as all that the socket service is called with.
inline constexpr uint32_t RSVP_SOCK_OPT_LEVEL = 0xFFFF;
struct RSVP_SOCK_OPT_HEAD_S {
    uint32_t level;
    uint32_t name;   // RSVP_SOCK_OPT_NAME_
    uint32_t length; // of what follows
};
enum : uint32_t {
    RSVP_SOCK_OPT_NAME_PKT_TRACE = 0x990D,
    RSVP_SOCK_OPT_NAME_PATH = 0x990E,
    RSVP_SOCK_OPT_NAME_CAR = 0x9918,
    RSVP_SOCK_OPT_NAME_PATH_AGING = 0x991E,
    RSVP_SOCK_OPT_NAME_INET_SESSION = 0x9921,
    RSVP_SOCK_OPT_NAME_CAPTURE_SENT = 0x9938,
    RSVP_SOCK_OPT_NAME_CAPTURE_RECEIVED = 0x9939,
};
uint32_t RSVP_CallSetOption(const SOCK_FD_S *fd, const void *option, uint32_t length, uint32_t sn,
                            RSVP_LOCAL_DATA_S *local);

// Inet sessions: the rate at which the service takes packets from one peer. 'options' are RSVP_SOCK_OPT_ bits, the
// action RSVP_INET_SESS_. The first operation also keeps the instance's record of the peer, and a delete waits two
// seconds for an add that cancels it.
uint32_t RSVP_SendInetSessOptMsgToSock(RSVP_SOCKET_CB_S *socket, uint32_t localAddr, uint32_t peerAddr, uint32_t action,
                                       uint32_t options, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendInetSessOptMsg(RSVP_SOCKET_CB_S *socket, uint32_t localAddr, uint32_t peerAddr, uint32_t action,
                                 uint32_t options, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CheckNeedSendSessionOptMsg(RSVP_SOCKET_CB_S *socket, uint32_t localAddr, uint32_t peerAddr,
                                         uint32_t action, uint8_t *isNeeded, RSVP_LOCAL_DATA_S *local);
RSVP_INET_SESSION_S *RSVP_FindInetSession(const SOCK_FD_S &fd, uint32_t localAddr, uint32_t peerAddr,
                                          const RSVP_LOCAL_DATA_S *local);
// Null when the session is there already, or without memory.
RSVP_INET_SESSION_S *RSVP_AddInetSessionNode(const RSVP_INET_SESSION_KEY_S *key, RSVP_LOCAL_DATA_S *local);
void RSVP_DeleteInetSession(RSVP_INET_SESSION_S *session, RSVP_LOCAL_DATA_S *local); // the service holds no option
int32_t RSVP_CompareInetSession(const RSVP_INET_SESSION_KEY_S *a, const RSVP_INET_SESSION_KEY_S *b);
void RSVP_SessionCarUpdateCurrentCir(RSVP_INET_SESSION_S *session, uint32_t cir, RSVP_LOCAL_DATA_S *local);

// Micro-isolation CAR: a rate for each socket of a local address. The action is RSVP_MICRO_CAR_.
uint32_t RSVP_CreateSockMicroCarOpt(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendSocketMicroCarOptMsg(RSVP_SOCKET_CB_S *socket, uint32_t action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockMicroCarOptMsgUpdateAndMerge(RSVP_SOCKET_CB_S *socket, const RSVP_SOCK_SEND_ENTRY_S *entry,
                                                   RSVP_LOCAL_DATA_S *local);

// Starts or stops the capture at a socket, as its state asks. The outcome goes to the capture socket.
uint32_t RSVP_SendSockDetectOptMsgToSock(RSVP_CAP_SOCK_ENTRY_S *capSock, RSVP_LOCAL_DATA_S *local);

// Packet trace; a handle of 0 ends it. The handle is kept with the record.
uint32_t RSVP_SetIfPktTraceAbility(RSVP_IFENTRY_S *ifEntry, uint32_t traceHandle, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SetIpPktTraceAbility(RSVP_ADDR_S *addr, uint32_t traceHandle, RSVP_LOCAL_DATA_S *local);
// The service has forgotten the trace with the binding or the socket: it is set again, if one is configured.
void RSVP_RenewIfPktTrace(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
void RSVP_RenewIpPktTrace(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);

// Calls of the socket service: the first one at once, the others when a queued option is sent.
void RSVP_SetSockPathAgingTimeOpt(const SOCK_FD_S *fd, uint32_t agingMs, uint32_t sn, RSVP_LOCAL_DATA_S *local);
void RSVP_SetSockPktTraceOpt(const SOCK_FD_S *fd, uint32_t traceHandle, uint32_t ifIndex, uint32_t sn,
                             RSVP_LOCAL_DATA_S *local);
void RSVP_SetSockInetSessionOpt(const SOCK_FD_S *fd, uint32_t localAddr, uint32_t peerAddr, uint32_t action,
                                uint32_t sn, uint32_t options, RSVP_LOCAL_DATA_S *local);
void RSVP_SetSockDetectOpt(const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);
void RSVP_SetSockMicroCarOpt(const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);

// Their parts. The first two append to the buffer and raise its length; the session of the second is that of the
// socket.
void RSVP_PackInetSessionTlv(uint8_t *buffer, uint32_t *length, uint32_t action, uint32_t localAddr, uint32_t peerAddr,
                             RSVP_LOCAL_DATA_S *local);
void RSVP_PackSessionCarTlv(uint8_t *buffer, uint32_t *length, uint32_t action, RSVP_INET_SESSION_S *session,
                            RSVP_LOCAL_DATA_S *local);
void RSVP_FillSockMicroCarOpt(uint8_t *buffer, uint32_t socketId, uint32_t ifIndex, uint32_t action,
                              RSVP_LOCAL_DATA_S *local);
