// The state machines of the sockets and of the relation with the socket service.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_RunMasterSocketFsm(RSVP_SOCKET_CB_S *socket, uint32_t event, RSVP_LOCAL_DATA_S *local);
