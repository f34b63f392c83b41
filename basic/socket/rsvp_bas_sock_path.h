// Socket paths: what the socket service knows of each neighbour that packets are sent to. A path belongs to one socket
// and one neighbour address. While the service does not report it usable, the Path and Resv send caches that were sent
// over it wait there, to be sent again by the jobs of rsvp_bas_sock_path_job.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/sockets.h"

inline constexpr uint8_t RSVP_SOCK_PATH_USABLE = 1; // subState of a path

int32_t RSVP_CompareSocketPath(const RSVP_SOCKET_PATH_KEY_S *a,
                               const RSVP_SOCKET_PATH_KEY_S *b); // by destination alone

// Neighbours come and go. Nothing happens on the standby, which hears of the paths from the master.
void RSVP_CreateSocketPathByNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_ReleaseSocketPathByNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_CreateSocketPathByNodeNbr(const RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_ReleaseSocketPathByNodeNbr(const RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);

// Paths of one socket
RSVP_SOCKET_PATH_NODE_S *RSVP_GetSocketPathNodeFromSocketCb(RSVP_SOCKET_CB_S *socket, const RSVP_SOCKET_PATH_KEY_S *key,
                                                            RSVP_LOCAL_DATA_S *local);
// The path that is there already is renewed. Null without memory.
RSVP_SOCKET_PATH_NODE_S *RSVP_CreateSocketPathForSocketCb(RSVP_SOCKET_CB_S *socket, const RSVP_SOCKET_PATH_KEY_S *key,
                                                          RSVP_LOCAL_DATA_S *local);
// On the master the path goes after 30 minutes, unless somebody uses it then.
uint32_t RSVP_ReleaseSocketPathForSocketCb(RSVP_SOCKET_CB_S *socket, const RSVP_SOCKET_PATH_KEY_S *key,
                                           RSVP_LOCAL_DATA_S *local);
// Deletes now. The path of a socket that is ready stays until the service has answered.
uint32_t RSVP_DeleteSpecSocketPath(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path, RSVP_LOCAL_DATA_S *local);
// For a socket that goes: afterwards it has no path.
void RSVP_DelAllSocketPathforSocketCb(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
void RSVP_ResetAllSocketPathforSocketCb(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);  // its socket has closed
void RSVP_ReleaseSocketPathNode(RSVP_SOCKET_PATH_NODE_S **pathRef, RSVP_LOCAL_DATA_S *local); // in no tree any more

// The option that tells the service of a path; RSVP_SOCK_PATH_ action
uint32_t RSVP_SendSocketPathOptMsg(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path, uint32_t action,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSocketPathOptMsgUpdateAndMerge(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path,
                                                 const RSVP_SOCK_SEND_ENTRY_S *entry, RSVP_LOCAL_DATA_S *local);
void RSVP_SetSockPathOpt(const SOCK_FD_S *fd, uint32_t destAddr, uint32_t outIfIndex, uint32_t action, uint32_t sn,
                         RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateSocketPathInfoBySocketNotify(RSVP_SOCKET_CB_S *socket, const RSVP_SOCKET_PATH_KEY_S *key,
                                             uint32_t pathId, uint32_t subState, uint16_t pathInvalidType,
                                             RSVP_LOCAL_DATA_S *local);

// Send caches that wait. The first is asked with every packet, with the cache and the neighbour that it has.
void RSVP_AttachCacheToSocketPath(uint32_t msgType, RSVP_CACHE_S *cache, const RSVP_NBR_S *nbr,
                                  RSVP_LOCAL_DATA_S *local);
void RSVP_DetachCacheFromSocketPath(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
// 'cacheType' is RSVP_CACHE_PATH_SEND or RSVP_CACHE_RESV_SEND.
void RSVP_AddCacheToSockPathNodeMsgTree(uint32_t cacheType, RSVP_SOCKET_PATH_NODE_S *path, RSVP_CACHE_S *cache,
                                        RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CreateDelayDelSocketPathTimer(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path,
                                            RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcDelayDelSockPathTimer(void *param, RSVP_LOCAL_DATA_S *local);

// Standby
uint32_t RSVP_BackupSocketPathForSocketCb(RSVP_SOCKET_CB_S *socket, const RSVP_SOCK_PATH_BACKUP_S *record,
                                          RSVP_LOCAL_DATA_S *local);
void RSVP_UpdateBackupSockPathInfo(RSVP_SOCKET_PATH_NODE_S *path, const RSVP_SOCK_PATH_BACKUP_S *record,
                                   RSVP_LOCAL_DATA_S *local);
