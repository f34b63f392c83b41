// Does a bypass tunnel offer what an LSP or an interface asks for? Bandwidth, affinities and configured attributes.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_frr.h"

inline constexpr uint8_t RSVP_BYPASS_CREATED_FOR_INTERFACE = 2; // createType

inline bool RSVP_IsAutoBypass(const RSVP_BYPASS_TUNNEL_S *bypass)
{
    return (bypass->flags & RSVP_BYPASS_AUTO) != 0;
}

void RSVP_FrrBwFloat2Double(const RSVP_CLASSTYPE_S *from, RSVP_FRR_BW_S *to);

enum RSVP_FRR_BW_MODE : uint32_t {
    RSVP_FRR_BW_PLAIN = 0,
    RSVP_FRR_BW_SCALED = 1, // 'a' counts times numerator / denominator; -1 when the denominator is 0
};
// 1 when a class type of 'a' has more than in 'b'; otherwise -1 when one has less, and 0 when all are equal.
int32_t RSVP_CompareFrrBw(const RSVP_FRR_BW_S *a, RSVP_FRR_BW_MODE mode, float numerator, float denominator,
                          const RSVP_FRR_BW_S *b);

// 1 when the affinities of the bypass imply those of the LSP's FAST_REROUTE object, or when it has none.
uint32_t RSVP_IsBypassAffinityMatch(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_PSB_S *psb,
                                    RSVP_LOCAL_DATA_S *local);
// RSVP_ERR for an automatic bypass that was not created with the attributes that the interface has now.
uint32_t RSVP_IsByassAttributeOnInterfaceAllSame(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_IFENTRY_S *ifEntry,
                                                 RSVP_LOCAL_DATA_S *local);

// The place in RSVP_TEMP_BIND_INFO_S::upgrade for a set of RSVP_PROTECT_ bits. Bandwidth protection does not count.
uint32_t RSVP_TransPriorToUpgradeIndex(uint8_t priority);
