// Socket paths: how packets leave for one peer.
#pragma once
#include "include/rsvp_fwd.h"

int32_t RSVP_CompareSocketPath(const RSVP_SOCKET_PATH_KEY_S *a,
                               const RSVP_SOCKET_PATH_KEY_S *b); // by destination alone
void RSVP_DelAllSocketPathforSocketCb(RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
void RSVP_ReleaseSocketPathByNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local);
void RSVP_DetachCacheFromSocketPath(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_CreateSockPathSmoothJob(RSVP_LOCAL_DATA_S *local);
