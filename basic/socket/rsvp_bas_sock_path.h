// Socket paths: how packets leave for one peer.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/sockets.h"

int32_t RSVP_CompareSocketPath(const RSVP_SOCKET_PATH_KEY_S *a,
                               const RSVP_SOCKET_PATH_KEY_S *b); // by destination alone
void RSVP_DelAllSocketPathforSocketCb(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
void RSVP_ReleaseSocketPathByNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_DetachCacheFromSocketPath(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
void RSVP_ResetAllSocketPathforSocketCb(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local); // its socket has closed
RSVP_SOCKET_PATH_NODE_S *RSVP_GetSocketPathNodeFromSocketCb(RSVP_SOCKET_CB_S *socket, const RSVP_SOCKET_PATH_KEY_S *key,
                                                            RSVP_LOCAL_DATA_S *local);
void RSVP_ReleaseSocketPathNode(RSVP_SOCKET_PATH_NODE_S **pathRef, RSVP_LOCAL_DATA_S *local); // in no tree any more
uint32_t RSVP_SendSocketPathOptMsg(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path, uint32_t action,
                                   RSVP_LOCAL_DATA_S *local);
void RSVP_SetSockPathOpt(const SOCK_FD_S *fd, uint32_t destAddr, uint32_t outIfIndex, uint32_t action, uint32_t sn,
                         RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateSocketPathInfoBySocketNotify(RSVP_SOCKET_CB_S *socket, const RSVP_SOCKET_PATH_KEY_S *key,
                                             uint32_t pathId, uint32_t subState, uint16_t pathInvalidType,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateSockPathBatchAddJob(uint32_t sockHandle, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CreateSockPathSmoothJob(RSVP_LOCAL_DATA_S *local);
