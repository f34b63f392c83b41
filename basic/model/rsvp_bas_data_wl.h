// The white list of path sources: the ingress routers whose sessions this instance carries. Their packets have a rate
// of their own at the socket service.
#pragma once
#include "include/rsvp_fwd.h"

RSVP_PATH_SRC_WL_CB_S *RSVP_GetPathSrcWlCb(const uint32_t *srcAddr, RSVP_LOCAL_DATA_S *local);
RSVP_PATH_SRC_WL_CB_S *RSVP_CreatePathSrcWlCb(const uint32_t *srcAddr, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AddSession2WhiteList(const RSVP_SESSION_KEY_S *key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DeleteSessionFromWhiteList(const RSVP_SESSION_KEY_S *key, RSVP_PATH_SRC_WL_CB_S *source,
                                         RSVP_LOCAL_DATA_S *local);
// Takes the session off the list and, with its last session, the source.
uint32_t RSVP_TryToDeletePathWl(const RSVP_SESSION_KEY_S *key, RSVP_LOCAL_DATA_S *local);
