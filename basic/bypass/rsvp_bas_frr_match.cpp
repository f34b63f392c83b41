#include "basic/bypass/rsvp_bas_frr_match.h"

#include <algorithm>
#include <iterator>

#include "basic/model/rsvp_bas_data_bandwidth.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_report.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_psb.h"

static constexpr RSVP_SOURCE_S kSource{1129, "rsvp_bas_frr_match"};

void RSVP_FrrBwFloat2Double(const RSVP_CLASSTYPE_S *from, RSVP_FRR_BW_S *to)
{
    if (RSVP_AnyNull({from, to}))
        return;
    to->count = from->count;
    to->lastIndex = from->classType;
    std::copy(std::begin(from->bandwidth), std::end(from->bandwidth), to->bandwidth);
}

int32_t RSVP_CompareFrrBw(const RSVP_FRR_BW_S *a, RSVP_FRR_BW_MODE mode, float numerator, float denominator,
                          const RSVP_FRR_BW_S *b)
{
    if (RSVP_AnyNull({a, b}) || (mode == RSVP_FRR_BW_SCALED && RSVP_IsZeroBandwidth(denominator)))
        return -1;
    const double scale = mode == RSVP_FRR_BW_SCALED ? double{numerator} / double{denominator} : 1;
    int32_t order = 0;
    for (size_t ct = 0; ct < std::size(a->bandwidth); ct++) {
        const double excess = a->bandwidth[ct] * scale - b->bandwidth[ct];
        if (RSVP_IsZeroBandwidth(excess))
            continue;
        if (excess > 0)
            return 1;
        order = -1;
    }
    return order;
}

static bool HasAll(uint32_t set, uint32_t wanted)
{
    return (set & wanted) == wanted;
}

uint32_t RSVP_IsBypassAffinityMatch(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, psb, local}) || RSVP_AnyNull({psb->lsp}))
        return 0;
    if (!RSVP_HasObject(psb->lsp->pathObjects, RSVP_HAS_FAST_REROUTE))
        return 1;
    const RSVP_FAST_REROUTE_S &wanted = psb->lsp->fastReroute;
    const RSVP_BYPASS_ATTR_S &offered = bypass->attr;
    return HasAll(offered.includeAll, wanted.includeAll) && HasAll(offered.excludeAny, wanted.excludeAny) &&
           (wanted.includeAny == 0 || (wanted.includeAny & offered.includeAny) != 0);
}

// In kbit/s. The interface configures one value, which the bypass has in one class type.
static uint64_t ConfiguredBandwidth(const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    uint64_t kbps = 0;
    for (double bandwidth : bypass->cfgBandwidth.bandwidth) {
        RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:bypass attribute: cfg BandWidth:%f", bandwidth);
        if (!RSVP_IsZeroBandwidth(bandwidth))
            kbps = static_cast<uint64_t>(std::max(bandwidth, 0.0) / double{RSVP_BYTES_PER_KBIT});
    }
    return kbps;
}

#define ATTRIBUTES_FMT                                                                                                 \
    "ExcludeAnyGroup:0x%x, HopLimit:%u,SetPrio:%u,HoldPrio:%u,IncludeAllGroup:0x%x,IncludeAnyGroup:0x%x"

uint32_t RSVP_IsByassAttributeOnInterfaceAllSame(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_IFENTRY_S *ifEntry,
                                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, ifEntry, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:Is or not bypass attribute same.");
    if (!RSVP_IsAutoBypass(bypass) || !ifEntry->frrAttr)
        return RSVP_OK;

    const RSVP_FRR_ATTR_INFO_S &wanted = *ifEntry->frrAttr;
    const RSVP_BYPASS_ATTR_S &has = bypass->attr;
    const uint64_t kbps = ConfiguredBandwidth(bypass, local);
    RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:bypass attribute:IfEntry:BandWidth:0x%x," ATTRIBUTES_FMT, wanted.bandwidth,
               wanted.excludeAny, wanted.hopLimit, wanted.setupPriority, wanted.holdPriority, wanted.includeAll,
               wanted.includeAny);
    RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:bypass attribte:bypass:BandWidth:%x," ATTRIBUTES_FMT,
               static_cast<uint32_t>(kbps), has.excludeAny, has.hopLimit, has.setupPriority, has.holdingPriority,
               has.includeAll, has.includeAny);
    const bool isSame = has.createType == RSVP_BYPASS_CREATED_FOR_INTERFACE && kbps == wanted.bandwidth &&
                        has.setupPriority == wanted.setupPriority && has.holdingPriority == wanted.holdPriority &&
                        has.hopLimit == wanted.hopLimit && has.includeAll == wanted.includeAll &&
                        has.includeAny == wanted.includeAny && has.excludeAny == wanted.excludeAny;
    return isSame ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_TransPriorToUpgradeIndex(uint8_t priority)
{
    return ((priority & RSVP_PROTECT_NODE) != 0 ? 1U : 0U) + ((priority & RSVP_PROTECT_SRLG) != 0 ? 2U : 0U);
}
