// What the socket service tells of options: acknowledgements, the state of socket paths, captured packets.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/sockets.h"

void RSVP_ProcSetSockOptionAckMsg(const SOCK_PARSED_S *parsed, RSVP_LOCAL_DATA_S *local);
// RSVP_ERR: it is not this capture's.
uint32_t RSVP_ProcSockDetectOptAck(const SOCK_PARSED_S *parsed, RSVP_CAP_SOCK_ENTRY_S *capSock,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSocketNotifyDetectMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

void RSVP_ProcSocketPathNotifyMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
// RSVP_ERR when one of the items is bad, or when the path or its state is missing.
uint32_t RSVP_ParseSocketPathNotifyMsg(const uint8_t *items, uint32_t length, RSVP_SOCKET_PATH_KEY_S *key,
                                       uint32_t *activeState, uint16_t *invalidType, RSVP_LOCAL_DATA_S *local);
// One item each, with what is left of the message from its head on.
uint32_t RSVP_ParseSockPathTlv(const uint8_t *tlv, uint32_t left, RSVP_SOCKET_PATH_KEY_S *key,
                               RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ParseSockSubPathInfoTlv(const uint8_t *tlv, uint32_t left, uint32_t *activeState, uint16_t *invalidType,
                                      RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ParseSockDefaultTlv(const uint8_t *tlv, uint32_t left, RSVP_LOCAL_DATA_S *local);
