// Outgoing interface and next hop from the ERO (RFC 3209 4.3.4), the route query that completes them, and the XRO
// (RFC 4874).
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"
#include "include/rsvp_type_route.h"

enum : uint32_t { // kinds of route query: queryKind of the action
    RSVP_QUERY_UNDECIDED = 0,
    RSVP_QUERY_CSPF = 1,   // path computation where it is available, else the route manager
    RSVP_QUERY_RM = 2,     // the route manager
    RSVP_QUERY_DETOUR = 3, // path computation, for a detour that begins here
    RSVP_QUERY_NONE = 4,   // the next hop is known
};

inline constexpr uint32_t RSVP_ERO_BAD_SUBOBJECT = 25; // result: a leading hop is neither an IPv4 prefix nor a label

// What an ERO or a computed route says of the way out of this router.
struct RSVP_ROUTE_EXIT_S {
    RSVP_IFENTRY_S *outIf; // of the last local hop; null when that is the LSR-ID, unknown or the incoming interface
    uint32_t outIfAddr;    // that hop
    uint32_t nextHop;      // the first hop beyond this router when it is strict, else 0
    uint32_t errorCode;    // RSVP_ERO_BAD_SUBOBJECT or 0
};
// Returns the number of hops after the leading local ones.
uint32_t RSVP_GetOutifAndNexthopFromEro(RSVP_ERO_INFO_S *ero, uint32_t inIfIndex, RSVP_ROUTE_EXIT_S *exit,
                                        RSVP_LOCAL_DATA_S *local);

// Its first step, for the last local hop. False when that is an address of no interface.
bool RSVP_FindOutIfOfHop(uint32_t lastLocalHop, uint32_t inIfIndex, RSVP_ROUTE_EXIT_S *exit, RSVP_LOCAL_DATA_S *local);
// The PSB leaves by an exit that has both an interface and a next hop. Fails as RSVP_SpecifyPsbOutInterface does.
uint32_t RSVP_TakeRouteExit(RSVP_PSB_S *psb, const RSVP_ROUTE_EXIT_S *exit, RSVP_LOCAL_DATA_S *local);

// Gives the PSB its outgoing ERO and what follows from it. RSVP_ERO_BAD_SUBOBJECT or RSVP_ERR; the second function
// answers both with a PathErr.
uint32_t RSVP_UpdatePathEroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                 uint32_t *queryKind, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreProcEroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                               uint32_t *queryKind, RSVP_LOCAL_DATA_S *local);
uint16_t RSVP_EroErrorValue(uint32_t result); // the routing error for such a failure

// Whether an LSP may leave by the interface: it is up, with TE and RSVP.
bool RSVP_IsUsableOutIf(const RSVP_IFENTRY_S *ifEntry);
// Logs and records as last error why an ERO cannot leave by the interface. Returns the down reason.
uint32_t RSVP_RecordUnusableOutIf(const RSVP_IFENTRY_S *ifEntry, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Path computation is there, enabled, and wanted for the LSP.
bool RSVP_IsCspfUsable(const RSVP_PSB_S *psb, const RSVP_LOCAL_DATA_S *local);
// Sets the outgoing interface index. RSVP_ERR, with the index set, for a P2MP PSB on an interface without P2MP.
uint32_t RSVP_SpecifyPsbOutInterface(RSVP_PSB_S *psb, const RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_GetQueryRouteModeOnXro(uint32_t queryKind);
// Creates the action, which the session starts once the message in hand is done. 'upNbrKey' names the upstream node.
uint32_t RSVP_QueryRoute(RSVP_PSB_S *psb, uint32_t queryKind, const RSVP_NBR_KEY_S *upNbrKey, RSVP_LOCAL_DATA_S *local);

// The prefix to ask the route manager for: the first hop beyond this router, or the destination.
uint32_t RSVP_GetDestAddrForRmRouteQuery(const RSVP_PSB_S *psb, uint32_t *destination, uint8_t *prefixLength,
                                         RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_GetDetourDestAddrForRmRouteQuery(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                               uint32_t *destination, uint8_t *prefixLength, RSVP_LOCAL_DATA_S *local);

// RSVP_OK, RSVP_ERR, or the value of the routing error: RSVP_ROUTING_XRO_LOCAL_NODE or RSVP_ROUTING_XRO_BLOCKED.
uint32_t RSVP_UpdatePathXroInPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                 RSVP_LOCAL_DATA_S *local);

RSVP_ERO_ENTRY_S RSVP_EroHostHop(uint32_t address, bool isLoose);
bool RSVP_EroHasAddress(const RSVP_ERO_INFO_S *ero, uint32_t address); // 'ero' may be null
// A new ERO of the last 'count' hops; null for 0 and when memory is short. RSVP_ResizeEro always frees the old one.
RSVP_ERO_INFO_S *RSVP_CopyEro(const RSVP_ERO_INFO_S *ero, uint32_t count, RSVP_LOCAL_DATA_S *local);
RSVP_ERO_INFO_S *RSVP_ResizeEro(RSVP_ERO_INFO_S *ero, uint32_t count, RSVP_LOCAL_DATA_S *local);
// A new ERO of 'count' hops: the strict next hop, then the first hops of the old one, which is always freed and may be
// null for a count of 1.
RSVP_ERO_INFO_S *RSVP_AddNextIP4Addr2Ero(RSVP_ERO_INFO_S *ero, uint32_t count, uint32_t nextHop,
                                         RSVP_LOCAL_DATA_S *local);
bool RSVP_EndWithSameHops(const RSVP_ERO_INFO_S *a, const RSVP_ERO_INFO_S *b, uint32_t count);
// 1 unless 'part' consists of exactly the last 'count' hops of 'whole'. A null 'part' has no hops.
uint32_t RSVP_CheckEroChange(const RSVP_ERO_INFO_S *whole, const RSVP_ERO_INFO_S *part, uint32_t count,
                             RSVP_LOCAL_DATA_S *local);
// Replaces the PSB's outgoing ERO, which may be null, and keeps its mark in step.
void RSVP_SetPsbEro(RSVP_PSB_S *psb, RSVP_ERO_INFO_S *ero, RSVP_LOCAL_DATA_S *local);
