// Once a reservation is in place, the packets of its ingress and of both neighbours get a rate of their own at the
// socket service (session CAR). Not for GMPLS sessions: the callers test that.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"

// For a resv send cache, and for a resv receive cache that the core has answered.
uint32_t RSVP_NmProcUpStreamSockWhiteList(const RSVP_CACHE_S *cache, const RSVP_S2L_LEAF_KEY_S *key,
                                          RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcDownStreamSockWhiteList(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// Puts the session on the white list of its ingress, and sets or raises the rate of that ingress.
uint32_t RSVP_SetPathSockInetSessOpt(const RSVP_SESSION_KEY_S *session, const RSVP_S2L_LEAF_KEY_S *key,
                                     RSVP_LOCAL_DATA_S *local);
// Counts the LSP for its ingress, once in the life of its PSB. 1 when that was now.
uint32_t RSVP_isNeedAddWlLspNum(const RSVP_S2L_LEAF_KEY_S *key, RSVP_PATH_SRC_WL_CB_S *source,
                                RSVP_LOCAL_DATA_S *local);
