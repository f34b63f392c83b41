// The timers that pace the detour of a PLR, and the end of a replaced downstream node.
#pragma once
#include "include/rsvp_fwd.h"

// A PSB in the lines of the timers, from its leaf key: when one starts, and when it expires.
#define RSVP_PLR_TIMER_FMT "lsp(destAdr:0x%x, srcAdr:0x%x, tunlId:%d, lspId:%d LeafAddr:0x%x)"
#define RSVP_PLR_TIMER_ARGS(key) (key).destination, (key).sender, (key).tunnelId, (key).lspId, (key).subLsp.leafDest
#define RSVP_PLR_EXPIRY_FMT                                                                                            \
    "[EgressAddr=0x%x, TunnleId=%u, TunnelExtId=0x%x, SenderAddr:0x%x, lspid:%u, LeafAddr=0x%x, SubGroupId=0x%x, "     \
    "SubGroupOrigId=x%x]"
#define RSVP_PLR_EXPIRY_ARGS(key)                                                                                      \
    (key).destination, (key).tunnelId, (key).tunnelExtId, (key).sender, (key).lspId, (key).subLsp.leafDest,            \
        (key).subLsp.subGroupId, (key).subLsp.subGroupOrigId

inline constexpr uint32_t RSVP_DETOUR_FIRST_RETRY_MS = 500;

// Bounds the set-up. The parameter of this timer and the next is the PSB, whose main cross-connect stops them.
void RSVP_StartDetourPLRReportTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StopPLRReportTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcPLRReportTimer(void *param, RSVP_LOCAL_DATA_S *local);

// One timer: it backs off between queries, and waits 32 to 64 s after a failed set-up.
void RSVP_StartDetourRetryTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
void RSVP_StartDetourReSetupTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_StopDetourRetryTimer(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // the back-off begins anew
uint32_t RSVP_ProcDetourRetryTimer(void *param, RSVP_LOCAL_DATA_S *local);

// Started by RSVP_StartDetourToBeDelTimer.
uint32_t RSVP_ProcDetourToBeDelTimer(void *param, RSVP_LOCAL_DATA_S *local);
