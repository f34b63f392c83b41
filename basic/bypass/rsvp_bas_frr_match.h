// What protection does an LSP ask for, and does a bypass tunnel offer it? Bandwidth, affinities, and the attributes
// that are configured on an interface.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_frr.h"

struct RSVP_FRR_ATTR_INFO_S;

inline constexpr uint8_t RSVP_BYPASS_CREATED_FOR_INTERFACE = 2; // createType

inline bool RSVP_IsAutoBypass(const RSVP_BYPASS_TUNNEL_S *bypass)
{
    return (bypass->flags & RSVP_BYPASS_AUTO) != 0;
}

// As RSVP_DESIRE_ bits.
void RSVP_GetDesiredProtType(uint32_t *type, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The FAST_REROUTE object asks for at least half a kbit/s in one class type.
void RSVP_FrrObjNeedBwProt(const RSVP_LSP_NODE_S *lsp, bool *isNeeded);
void RSVP_CalcFrrBwRequirement(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // sets frrInfo->bandwidth
// Stores both anew. Never clear the type instead: the answer to a request that is still open would be dropped.
void RSVP_RenewDesiredProtection(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

void RSVP_FrrBwFloat2Double(const RSVP_CLASSTYPE_S *from, RSVP_FRR_BW_S *to);

enum RSVP_FRR_BW_MODE : uint32_t {
    RSVP_FRR_BW_PLAIN = 0,
    RSVP_FRR_BW_SCALED = 1, // 'a' counts times numerator / denominator; -1 when the denominator is 0
};
// 1 when a class type of 'a' has more than in 'b'; otherwise -1 when one has less, and 0 when all are equal.
int32_t RSVP_CompareFrrBw(const RSVP_FRR_BW_S *a, RSVP_FRR_BW_MODE mode, float numerator, float denominator,
                          const RSVP_FRR_BW_S *b);

// The LSP has bandwidth, and its desired type asks to protect it.
bool RSVP_DesiresBandwidthProtection(const RSVP_PSB_S *psb);
// No class type of the bypass has less than the LSP's share in its FAST_REROUTE bandwidth.
bool RSVP_HasBandwidthFor(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_PSB_S *psb);

// 1 when the affinities of the bypass imply those of the LSP's FAST_REROUTE object, or when it has none.
uint32_t RSVP_IsBypassAffinityMatch(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_PSB_S *psb,
                                    RSVP_LOCAL_DATA_S *local);
// A mismatch in a log line.
#define RSVP_AFFINITY_MISMATCH_FMT                                                                                     \
    "Bypass can not match the affinity![Main Tunnel includeAll:0x%x, includeAny:0x%x, excludeAny:0x%x, Bypass Tunnel " \
    "includeAll:0x%x, includeAny:0x%x, excludeAny:0x%x]\r\n"
#define RSVP_AFFINITY_ARGS(of) (of).includeAll, (of).includeAny, (of).excludeAny

// In kbit/s. An interface configures one value, which its bypass has in one class type.
uint64_t RSVP_ConfiguredKbps(const RSVP_BYPASS_TUNNEL_S *bypass);
bool RSVP_IsCreatedWith(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_FRR_ATTR_INFO_S &attributes);
// RSVP_ERR for an automatic bypass that was not created with the attributes that the interface has now.
uint32_t RSVP_IsByassAttributeOnInterfaceAllSame(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_IFENTRY_S *ifEntry,
                                                 RSVP_LOCAL_DATA_S *local);

// Those attributes in a log line. The arguments begin with the bandwidth, which the caller's text has to name.
#define RSVP_FRR_ATTR_FMT                                                                                              \
    "ExcludeAnyGroup:0x%x, HopLimit:%u,SetPrio:%u,HoldPrio:%u,IncludeAllGroup:0x%x,IncludeAnyGroup:0x%x"
#define RSVP_IF_ATTR_ARGS(attr)                                                                                        \
    (attr)->bandwidth, (attr)->excludeAny, (attr)->hopLimit, (attr)->setupPriority, (attr)->holdPriority,              \
        (attr)->includeAll, (attr)->includeAny
#define RSVP_BYPASS_ATTR_ARGS(bypass)                                                                                  \
    static_cast<uint32_t>(RSVP_ConfiguredKbps(bypass)), (bypass)->attr.excludeAny, (bypass)->attr.hopLimit,            \
        (bypass)->attr.setupPriority, (bypass)->attr.holdingPriority, (bypass)->attr.includeAll,                       \
        (bypass)->attr.includeAny

// The place in RSVP_TEMP_BIND_INFO_S::upgrade for a set of RSVP_PROTECT_ bits. Bandwidth protection does not count.
uint32_t RSVP_TransPriorToUpgradeIndex(uint8_t priority);
