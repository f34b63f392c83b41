// Session CAR: the socket service polices what each peer sends at a rate that grows with the LSPs of that peer.
// A higher rate is sent at once, a lower one 300 s later, so that a flapping peer is not throttled.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_SessionCarDynCalcCir(const RSVP_INET_SESSION_S *session, uint32_t *cir, uint32_t *cbs,
                               RSVP_LOCAL_DATA_S *local);
RSVP_INET_SESSION_S *RSVP_GetInetSessionEntry(const uint32_t *localAddr, const uint32_t *peerAddr,
                                              const uint32_t *socketId, RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateInetSessionEntryOriginalAddr(const RSVP_NBR_S *nbr, const uint32_t *socketId, RSVP_LOCAL_DATA_S *local);
// The socket on which the peer is policed: the global one for a path source, else that of the neighbour's local
// address.
RSVP_SOCKET_CB_S *RSVP_SessionCarGetSockCb(const uint32_t *origLocalAddr, const uint32_t *peerAddr,
                                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DynamicAdjustSessionCar(const uint32_t *localAddr, const uint32_t *peerAddr, RSVP_SOCKET_CB_S *socket,
                                      RSVP_LOCAL_DATA_S *local);
// An LSP of the source whose core is another instance has gone; its cache counted it.
void RSVP_UncountLspOfSource(uint32_t sender, RSVP_LOCAL_DATA_S *local);
void RSVP_DynamicAdjustCirForDelLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_StartSessionCarDelayTimer(RSVP_INET_SESSION_S *session, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSessionCarDelayTimer(void *param, RSVP_LOCAL_DATA_S *local);

// Action: RSVP_INET_SESS_ADD or RSVP_INET_SESS_DELETE.
uint32_t RSVP_SetNbrSockInetSessOpt(RSVP_NBR_S *nbr, uint32_t action, RSVP_LOCAL_DATA_S *local);
void RSVP_AddInetSessionInfoToSocketCb(uint32_t peerAddr, RSVP_SOCKET_CB_S *socket, uint32_t action,
                                       RSVP_LOCAL_DATA_S *local);
