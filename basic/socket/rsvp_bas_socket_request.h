// The calls of the socket service: one for each operation, made when the channel sends it. Their results say nothing;
// the service answers with a message that carries the sequence number.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/sockets.h"

// The options of a new socket, one behind the other.
struct RSVP_SOCK_OPTIONS_S {
    SOCK_OPTION_S options[6];
    uint32_t length; // used bytes
};

void RSVP_CreateSocket(uint32_t ipAddr, uint32_t sockHandle, uint32_t sn, RSVP_LOCAL_DATA_S *local);
void RSVP_SetSockOptProtoId(RSVP_SOCK_OPTIONS_S *options, uint32_t size, RSVP_LOCAL_DATA_S *local);
void RSVP_SetSockOptProtoType(RSVP_SOCK_OPTIONS_S *options, uint32_t size, RSVP_LOCAL_DATA_S *local);
void RSVP_CloseSocket(const SOCK_FD_S *fd, uint32_t sockHandle, uint32_t sn, RSVP_LOCAL_DATA_S *local);
void RSVP_AttachSocket(const SOCK_FD_S *fd, uint32_t sockHandle, uint32_t sn, RSVP_LOCAL_DATA_S *local);
void RSVP_DetachSocket(const SOCK_FD_S *fd, uint32_t sockHandle, uint32_t sn, RSVP_LOCAL_DATA_S *local);
void RSVP_BindIfToGlobalSocket(uint32_t ifIndex, uint32_t sn, RSVP_LOCAL_DATA_S *local);
void RSVP_UnBindIfToGlobalSocket(uint32_t ifIndex, uint32_t sn, RSVP_LOCAL_DATA_S *local);
void RSVP_RegisterToSock(uint32_t sn, RSVP_LOCAL_DATA_S *local);
void RSVP_SyncEventNotifyToSock(uint32_t event, uint32_t sn, RSVP_LOCAL_DATA_S *local);

// Closes a socket that the service has created and nobody wants.
uint32_t RSVP_SendCloseSockMsgUsingSockInfo(const SOCK_PARSED_S *created, RSVP_LOCAL_DATA_S *local);
