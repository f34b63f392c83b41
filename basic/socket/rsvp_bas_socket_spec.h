// Socket options: rates per peer, packet trace, path aging.
#pragma once
#include "include/rsvp_fwd.h"

int32_t RSVP_CompareInetSession(const RSVP_INET_SESSION_KEY_S *a, const RSVP_INET_SESSION_KEY_S *b);
// Options: RSVP_SOCK_OPT_ bits. The first also keeps the instance's record of the peer.
uint32_t RSVP_SendInetSessOptMsgToSock(RSVP_SOCKET_CB_S *socket, uint32_t localAddr, uint32_t peerAddr, uint32_t action,
                                       uint32_t options, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendInetSessOptMsg(RSVP_SOCKET_CB_S *socket, uint32_t localAddr, uint32_t peerAddr, uint32_t action,
                                 uint32_t options, RSVP_LOCAL_DATA_S *local);
