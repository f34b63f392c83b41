// The routes of facility backup: where the MP is, the ERO that a Path takes through the bypass (RFC 4090 6.4.4), the
// PLR's end of a bypass, and what an automatic bypass has to avoid.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_frr.h"

// 1 when a hop of the RRO uses its local protection. 'rro' may be null.
uint32_t RSVP_IsFrrInuseInRROHop(const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);
// Marks the PSB when, by the hops of its bypass check, the next hop is the egress.
void RSVP_CheckIfPenultNode(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The LSR-ID of the first known router after the next hop; 0 when there is none.
uint32_t RSVP_NextNextHop(const RSVP_CHECK_RESULT_S *hops);

// The MP's last address on the LSP. For P2MP also sets 'p2mpMergePoint' of 'frr', the record being filled.
uint32_t RSVP_GetLastMpAddr(const RSVP_PSB_S *psb, RSVP_FRR_INFO_S *frr, uint32_t *address, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CalcHopBeforeMp(const RSVP_RRO_INFO_S *rro, uint32_t mergePoint, uint32_t *position,
                              RSVP_LOCAL_DATA_S *local);
// The hops of an LSP after its MP.
struct RSVP_HOPS_AFTER_MP_S {
    bool isFromEro; // otherwise they are the addresses in the RRO of the Resv
    uint32_t start; // position of the MP there
    uint32_t count;
};
uint32_t RSVP_CalcBypassEroHop(const RSVP_PSB_S *psb, RSVP_FRR_INFO_S *frr, RSVP_HOPS_AFTER_MP_S *hops,
                               RSVP_LOCAL_DATA_S *local);
// Replaces the route of 'frr', the PSB's own record or its update record. A failure leaves the old one.
uint32_t RSVP_ConstructBypassEro(const RSVP_PSB_S *psb, RSVP_FRR_INFO_S *frr, RSVP_LOCAL_DATA_S *local);
// The RRO has changed. A route that was taken from it during a repair beyond the MP is of no use once that is over.
void RSVP_RenewRecordedRoute(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// The first and the last interface address that the bypass recorded, and the interface of the first. A failure, or a
// route without such addresses, leaves all three as they are.
uint32_t RSVP_GetBypassHopInfo(const RSVP_BYPASS_TUNNEL_S *bypass, uint32_t *outIfAddr, uint32_t *nextHop,
                               uint32_t *outIfIndex, RSVP_LOCAL_DATA_S *local);

// Sets MP, excluded router and excluded addresses of an upgrade slot for its priority. RSVP_ERR without an MP.
uint32_t RSVP_FillExcludePathForAutoFrrUpgrade(const RSVP_TEMP_BIND_INFO_S *bind, RSVP_BYPASS_INFO_S *slot,
                                               RSVP_LOCAL_DATA_S *local);
