// The state machines of the sockets and of the relation with the socket service.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_RunMasterSocketFsm(RSVP_SOCKET_CB_S *socket, uint32_t event, RSVP_LOCAL_DATA_S *local);

// The relation with the socket service; RSVP_SOCK_CMPT_EV_.
uint32_t RSVP_HA_RunSocketCmptFsm(uint32_t event, RSVP_LOCAL_DATA_S *local);
// RSVP_BINDSOCK_EV_.
uint32_t RSVP_RunBindSocketFsm(RSVP_IFENTRY_S *ifEntry, uint32_t event, RSVP_LOCAL_DATA_S *local);
// Only of an interface that this instance manages.
uint32_t RSVP_CreateSocketInIfEntry(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
// Sockets that wait for the slave to detach wait no longer.
void RSVP_ProcBackupGoneForSocket(RSVP_LOCAL_DATA_S *local);
