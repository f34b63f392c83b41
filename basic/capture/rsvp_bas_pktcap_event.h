// Which states packet capture watches, and their course: a state comes near its time-out, then is refreshed after all
// or times out. The end of its captures decides what is told.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_CAP_TIMEOUT_ENTRY_S;

// Gates: 1 or 0. The PSB, or else the key, names the LSP; the others may be null.
uint32_t RSVP_IsDiagnosingThisLsp(const RSVP_PSB_S *psb, const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CanStartCapPkt(const RSVP_S2L_LEAF_KEY_S *key, const RSVP_PSB_NBR_NODE_S *node, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsNeedStartCapPkt(const RSVP_PSB_S *psb, uint32_t sender, uint32_t isPath, RSVP_LOCAL_DATA_S *local);

// Starts one capture; a failure leaves nothing of it, but may leave a time-out entry without any.
uint32_t RSVP_StartCapForTimeOut(const RSVP_CAP_PKT_KEY_S *key, RSVP_CAP_TIMEOUT_ENTRY_S *timeOut,
                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FormCapSockKeyByCapEntry(const RSVP_CAP_PKT_ENTRY_S *capture, RSVP_CAP_SOCK_KEY_S *key,
                                       RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StopCapPktForTimeOutEntry(const RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetLspKeyForHelloTimeOut(RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, RSVP_LOCAL_DATA_S *local);

// The time-out comes near.
uint32_t RSVP_ProcPathPreTimeOutForCapPkt(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcResvPreTimeOutForCapPkt(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcHelloPreTimeOutForCapPkt(const RSVP_NBR_KEY_S *key, uint32_t missed, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCreatePreTimeOutForCapPkt(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// It has come.
uint32_t RSVP_ProcPathTimeOutForCapPkt(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcResvTimeOutForCapPkt(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcHelloTimeOutForCapPkt(const RSVP_NBR_KEY_S *key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCreateTimeOutForCapPkt(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// It will not come after all.
uint32_t RSVP_ProcCacheRefreshForCapPkt(const RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcHelloRefreshForCapPkt(const RSVP_NBR_KEY_S *key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcStopCreateTimerForCapPkt(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The socket service has told what it recorded. 'size' of 60000 and more: it had no room for all.
uint32_t RSVP_ProcAllCapPktEntryForCapSockEnd(const RSVP_CAP_SOCK_ENTRY_S *capSock, uint32_t stayTime, uint32_t size,
                                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCapPktEntryEnd(const RSVP_CAP_PKT_ENTRY_S *capture, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTimeOutEntryEnd(RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetRecentRcvErrPktFlag(RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, RSVP_LOCAL_DATA_S *local);

// Ends what the socket service never answers.
uint32_t RSVP_StartOrluCapPktTimer(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcOrluCapPktTimer(void *param, RSVP_LOCAL_DATA_S *local);
