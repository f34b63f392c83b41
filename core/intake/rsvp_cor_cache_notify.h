// ResvConf and Notify on the neighbour side. Neither has a cache of its own.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_NmProcResvConfMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
// Every sender of a decoded ResvConf, and one of them with its path receive cache.
uint32_t RSVP_ProcResvConfMsg2Core(const RSVP_COMM_MSG_S *msg, const RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendResvConfMsg2Core(const RSVP_COMM_MSG_S *msg, const RSVP_PKT_INFO_S *pkt,
                                   const RSVP_FILTER_SPEC_NODE_S *filter, RSVP_CACHE_S *cache,
                                   RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_NmProcTransResvConfMsg(const RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_NmProcNotifyMsg(RSVP_PKT_INFO_S *pkt, RSVP_LOCAL_DATA_S *local);
// For a Notify and the path send cache of its LSP.
uint32_t RSVP_SendNotifyMsgToCore(const RSVP_PKT_INFO_S *pkt, const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
