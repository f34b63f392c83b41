// Packets captured for LSPs that are about to time out.
#pragma once
#include "include/rsvp_fwd.h"

int32_t RSVP_Compare_CapTimeOutKey(const RSVP_CAP_TIMEOUT_KEY_S *a, const RSVP_CAP_TIMEOUT_KEY_S *b);
int32_t RSVP_Compare_CapPktEntryKey(const RSVP_CAP_PKT_KEY_S *a, const RSVP_CAP_PKT_KEY_S *b);
int32_t RSVP_Compare_CapPktSockKey(const RSVP_CAP_SOCK_KEY_S *a, const RSVP_CAP_SOCK_KEY_S *b);

// 1 while the LSP of the block, or else of the key, is under diagnosis at this ingress.
uint32_t RSVP_IsDiagnosingThisLsp(const RSVP_PSB_S *psb, const RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local);
// A time-out comes near, or will not come after all.
uint32_t RSVP_ProcCreatePreTimeOutForCapPkt(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcPathPreTimeOutForCapPkt(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcResvPreTimeOutForCapPkt(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcStopCreateTimerForCapPkt(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcCacheRefreshForCapPkt(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
// The time-out has come.
uint32_t RSVP_ProcCreateTimeOutForCapPkt(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcPathTimeOutForCapPkt(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcResvTimeOutForCapPkt(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// Capture at the sockets. The pipe of the key is not compared.
RSVP_CAP_SOCK_ENTRY_S *RSVP_FindCapSockEntry(const RSVP_CAP_SOCK_KEY_S *key, RSVP_LOCAL_DATA_S *local);
enum : uint32_t { // what the socket service has said of a capture
    RSVP_CAP_SOCK_STARTED = 3,
    RSVP_CAP_SOCK_START_FAILED = 4,
    RSVP_CAP_SOCK_STOPPED = 5,
    RSVP_CAP_SOCK_STOP_NOT_SENT = 6,
};
uint32_t RSVP_RefreshCapSockStatus(RSVP_CAP_SOCK_ENTRY_S *capSock, uint32_t input, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSocketDetectResult(const uint8_t *body, uint32_t length, RSVP_CAP_SOCK_ENTRY_S *capSock,
                                     uint32_t msgLength, RSVP_LOCAL_DATA_S *local);

RSVP_CAP_PKT_ENTRY_S *RSVP_FindCapPktEntry(const RSVP_CAP_PKT_KEY_S *key, RSVP_LOCAL_DATA_S *local);

// A receive cache is about to time out, and has timed out.
uint32_t RSVP_ProcPathPreTimeOutForCapPkt(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcResvPreTimeOutForCapPkt(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcPathTimeOutForCapPkt(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcResvTimeOutForCapPkt(RSVP_CACHE_S *cache, RSVP_LOCAL_DATA_S *local);

// A hello peer was heard, has missed a Hello, or is lost.
uint32_t RSVP_ProcHelloRefreshForCapPkt(const RSVP_NBR_KEY_S *key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcHelloPreTimeOutForCapPkt(const RSVP_NBR_KEY_S *key, uint32_t missed, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcHelloTimeOutForCapPkt(const RSVP_NBR_KEY_S *key, RSVP_LOCAL_DATA_S *local);
