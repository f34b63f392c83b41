// Socket control blocks: how the instance sees its sockets, and the state machines that open, attach, bind and close
// them.
#pragma once
#include <array>

#include "include/rsvp_fsm.h"
#include "include/rsvp_fwd.h"

using RSVP_SOCK_CMPT_FSM = std::array<std::array<RSVP_FSM_CELL_S, 10>, 6>; // by state and event, as all four
using RSVP_MSOCK_FSM = std::array<std::array<RSVP_FSM_CELL_S, 8>, 6>;
using RSVP_SSOCK_FSM = std::array<std::array<RSVP_FSM_CELL_S, 6>, 5>;
using RSVP_BIND_FSM = std::array<std::array<RSVP_FSM_CELL_S, 4>, 4>;
extern const RSVP_SOCK_CMPT_FSM g_astRSVPSocketCmptFsmTable;
extern const RSVP_MSOCK_FSM g_astRsvpMasterSocketFsmTable;
extern const RSVP_SSOCK_FSM g_astRsvpSlaverSocketFsmTable;
extern const RSVP_BIND_FSM g_astRsvpBindSocketFsmTable;

// The relation with the socket service; RSVP_SOCK_CMPT_EV_.
uint32_t RSVP_HA_RunSocketCmptFsm(uint32_t event, RSVP_LOCAL_DATA_S *local);
// One socket on the master, RSVP_MSOCK_EV_, and on the standby, RSVP_SSOCK_EV_.
uint32_t RSVP_RunMasterSocketFsm(RSVP_SOCKET_CB_S *socket, uint32_t event, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_RunSlaverSocketFsm(RSVP_SOCKET_CB_S *socket, uint32_t event, RSVP_LOCAL_DATA_S *local);
// The binding of an interface to the global socket; RSVP_BINDSOCK_EV_.
uint32_t RSVP_RunBindSocketFsm(RSVP_IFENTRY_S *ifEntry, uint32_t event, RSVP_LOCAL_DATA_S *local);
void RSVP_AddSockTraceInfo(RSVP_SOCK_TRACE_RING_S *ring, uint32_t event, uint32_t info, RSVP_LOCAL_DATA_S *local);

// Control blocks
// A zeroed block: its socket is closed and in no tree.
void RSVP_InitSocketCb(RSVP_SOCKET_CB_S *socket, uint32_t ipAddr, uint32_t sockHandle);
int32_t RSVP_Compare_SocketId(const uint32_t *a, const uint32_t *b); // as signed numbers
// Gives the socket another identifier, also while it is in the tree of identifiers.
void RSVP_SetSocketId(RSVP_SOCKET_CB_S *socket, uint32_t socketId, RSVP_LOCAL_DATA_S *local);
RSVP_SOCKET_CB_S *RSVP_FindSocketById(uint32_t socketId, RSVP_LOCAL_DATA_S *local);
// The global socket for 0, else that of the local address; null when there is none.
RSVP_SOCKET_CB_S *RSVP_FindSocketByHandle(uint32_t sockHandle, RSVP_LOCAL_DATA_S *local);
bool RSVP_IsSocketUsable(const RSVP_SOCKET_CB_S *socket, const RSVP_LOCAL_DATA_S *local); // in the role of this copy
uint32_t RSVP_IsSocketActive(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);         // 1: still needed
// Closes the socket on the master, after the standby has detached from it where there is one.
void RSVP_CloseSocketWithNotice(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
// Deletes the control block with its address record, unless the address is still configured. Its socket is closed.
void RSVP_DeleteSocketCb(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
void RSVP_CloseAllSocket(RSVP_LOCAL_DATA_S *local);
// Sockets that wait for the standby to detach wait no longer.
void RSVP_ProcBackupGoneForSocket(RSVP_LOCAL_DATA_S *local);

// Sockets and binding of interfaces
uint32_t RSVP_CreateSocketInIfEntry(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CloseSocketsInIfEntry(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
// Binds the interface to the global socket, if that is open and the interface is this instance's to signal on.
void RSVP_BindIfToSocket(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
void RSVP_BindAllIfToSocket(RSVP_LOCAL_DATA_S *local);

// Pipes that the socket service opened on its own
uint32_t RSVP_AddPassivePipe(const RSVP_PASSIVE_PIPE_S *request, RSVP_LOCAL_DATA_S *local);
void RSVP_DelPassivePipe(uint32_t pipeId, RSVP_LOCAL_DATA_S *local);
void RSVP_CloseAllSocketPipeLocal(RSVP_LOCAL_DATA_S *local);
