// Socket options: rates per peer, packet trace, path aging.
#pragma once
#include "basic/socket/rsvp_bas_socket_entry.h"
#include "include/rsvp_fwd.h"
#include "platform/sockets.h"

int32_t RSVP_CompareInetSession(const RSVP_INET_SESSION_KEY_S *a, const RSVP_INET_SESSION_KEY_S *b);
// Options: RSVP_SOCK_OPT_ bits. The first also keeps the instance's record of the peer.
uint32_t RSVP_SendInetSessOptMsgToSock(RSVP_SOCKET_CB_S *socket, uint32_t localAddr, uint32_t peerAddr, uint32_t action,
                                       uint32_t options, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendInetSessOptMsg(RSVP_SOCKET_CB_S *socket, uint32_t localAddr, uint32_t peerAddr, uint32_t action,
                                 uint32_t options, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CreateSockMicroCarOpt(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
// Packet trace; a handle of 0 ends it. The handle is kept with the record.
uint32_t RSVP_SetIfPktTraceAbility(RSVP_IFENTRY_S *ifEntry, uint32_t traceHandle, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SetIpPktTraceAbility(RSVP_ADDR_S *addr, uint32_t traceHandle, RSVP_LOCAL_DATA_S *local);
void RSVP_SetSockPathAgingTimeOpt(const SOCK_FD_S *fd, uint32_t agingMs, uint32_t sn, RSVP_LOCAL_DATA_S *local);

// Calls of the socket service when a queued option is sent
void RSVP_SetSockPktTraceOpt(const SOCK_FD_S *fd, uint32_t traceHandle, uint32_t ifIndex, uint32_t sn,
                             RSVP_LOCAL_DATA_S *local);
void RSVP_SetSockInetSessionOpt(const SOCK_FD_S *fd, uint32_t localAddr, uint32_t peerAddr, uint32_t action,
                                uint32_t sn, uint32_t options, RSVP_LOCAL_DATA_S *local);
void RSVP_SetSockDetectOpt(const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);
void RSVP_SetSockMicroCarOpt(const SOCK_FD_S *fd, const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);
