// Background jobs over socket paths: resending what waited for a path, announcing all paths of a socket that has become
// ready, and agreeing with the neighbours after a switchover.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_addr.h"

// One for a socket at a time. RSVP_OK also when nothing waits, or when another path of the socket is being served: then
// the caches wait for their own refresh.
uint32_t RSVP_StartSocketPathSendCacheMsgJob(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_NODE_S *path,
                                             RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateSockPathBatchAddJob(uint32_t sockHandle, RSVP_LOCAL_DATA_S *local); // starts anew if it runs
// After a switchover: renews the paths of all neighbours, then releases those that nobody has renewed.
uint32_t RSVP_CreateSockPathSmoothJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateSockPathAgingJob(RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_BkgdProcSockPathSmoothJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcSockPathAgingJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcSockPathSendCacheMsgJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdProcSockPathBatchAddJob(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);

// Parts of them
uint32_t RSVP_InitSockPathSmoothJobArgument(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local); // RSVP_ERR: no neighbour
uint32_t RSVP_FillSockerPathSendCacheJobParam(RSVP_JOB_CB_S *job, const RSVP_SOCKET_CB_S *socket,
                                              const RSVP_SOCKET_PATH_NODE_S *path,
                                              RSVP_LOCAL_DATA_S *local); // RSVP_ERR: nothing waits
uint32_t RSVP_BkgdSmoothNbrSocketPath(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkgdSmoothNodeNbrSocketPath(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockPathPathSendCache(RSVP_JOB_CB_S *job, RSVP_SOCKET_PATH_NODE_S *path, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSockPathResvSendCache(RSVP_JOB_CB_S *job, RSVP_SOCKET_PATH_NODE_S *path, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AgingSocketPathForOneSock(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_KEY_S *resume, uint32_t *count,
                                        RSVP_LOCAL_DATA_S *local);

// A walk over the paths of all sockets in slices, for aging and backup. The function visits the paths of one socket
// from 'resume' on and raises 'count', which runs over the whole slice. RSVP_BKGD_CONTINUE: it has stopped at 'resume'.
using RSVP_SOCK_PATH_FUNC = uint32_t (*)(RSVP_SOCKET_CB_S *socket, RSVP_SOCKET_PATH_KEY_S *resume, uint32_t *count,
                                         RSVP_LOCAL_DATA_S *local);
struct RSVP_SOCK_PATH_CURSOR_S { // cleared before the first slice
    RSVP_SOCKET_PATH_KEY_S path;
    uint32_t sockHandle; // 0: the global socket
};
uint32_t RSVP_ProcSockPathByFunc(RSVP_SOCK_PATH_CURSOR_S *cursor, RSVP_SOCK_PATH_FUNC function,
                                 RSVP_LOCAL_DATA_S *local);
// Moves to the next local address, from null to the first; null behind the last one.
RSVP_ADDR_S *RSVP_GetNextSockCbforSockPathProc(RSVP_ADDR_S **cursor, RSVP_SOCKET_CB_S **out, RSVP_LOCAL_DATA_S *local);
