/*
 * Works out from an LSP's Path state which protection it wants, and measures bypass tunnels
 * against that. RSVP_RenewDesiredProtection stores the wish in the PSB's 'frrInfo': first the
 * type, then the bandwidth total. RSVP_HasBandwidthFor later divides by that total, so the renewal
 * has to come before it. Bandwidths arrive as floats for each class type and are widened to
 * doubles before they are compared. Mind the results: the affinity check returns 1 for a match,
 * the check against an interface returns RSVP_OK, and the bandwidth comparison returns an order.
 */
#include "basic/bypass/rsvp_bas_frr_match.h"

#include <algorithm>
#include <iterator>
#include <numeric>

#include "basic/model/rsvp_bas_data_bandwidth.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_report.h"
#include "core/lsp/rsvp_cor_lsp.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"
#include "include/rsvp_type_psb.h"

static constexpr RSVP_SOURCE_S kSource{1129, "rsvp_bas_frr_match"};

// What an LSP asks for

static float SumOfClassTypes(const RSVP_LSP_NODE_S *lsp)
{
    return std::accumulate(std::begin(lsp->classType.bandwidth), std::end(lsp->classType.bandwidth), 0.0F);
}

void RSVP_FrrObjNeedBwProt(const RSVP_LSP_NODE_S *lsp, bool *isNeeded)
{
    if (RSVP_AnyNull({lsp, isNeeded}))
        return;
    const float sum = SumOfClassTypes(lsp);
    // Every class type is scaled and tested by itself, and small ones do not add up. Two that each
    // come to 0.6 times RSVP_HALF_KBIT give false, although their sum is above the limit.
    const float share = RSVP_ProtectedShare(lsp, sum);
    *isNeeded = std::any_of(std::begin(lsp->classType.bandwidth), std::end(lsp->classType.bandwidth),
                            [share](float bandwidth) { return bandwidth * share > RSVP_HALF_KBIT; });
}

// The FAST_REROUTE object goes before the flags of the SESSION_ATTRIBUTE (RFC 4090 5).
static uint32_t DesiredType(const RSVP_PSB_S *psb)
{
    constexpr uint32_t kPlain = RSVP_DESIRE_LINK | RSVP_DESIRE_NODE;
    constexpr uint32_t kWithBandwidth = kPlain | RSVP_DESIRE_BANDWIDTH;
    // With this object present the session attribute is not consulted at all, not even for its
    // bandwidth flag.
    if (RSVP_HasObject(psb->lsp->pathObjects, RSVP_HAS_FAST_REROUTE)) {
        // Stays false when the object asks for zero bandwidth, so the type is then link and node
        // only.
        bool needsBandwidth = false;
        if (!RSVP_IsZeroBandwidth(psb->lsp->fastReroute.bandwidth))
            RSVP_FrrObjNeedBwProt(psb->lsp, &needsBandwidth);
        return needsBandwidth ? kWithBandwidth : kPlain;
    }
    // The bandwidth flag is enough by itself: it brings link and node with it, whether or not
    // local protection is flagged as well.
    if (psb->sessionAttr && (psb->sessionAttr->flags & RSVP_ATTR_BANDWIDTH_PROTECTION) != 0)
        return kWithBandwidth;
    return RSVP_DesiresLocalProtection(psb) ? kPlain : 0;
}

// On a bad argument, or a PSB outside a session, '*type' keeps its old value; it is not set to 0.
void RSVP_GetDesiredProtType(uint32_t *type, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({type, local}) || !RSVP_IsInSession(psb))
        return;
    *type = DesiredType(psb);
    if (RSVP_IsP2mp(psb)) // the next hop may have branches of its own
        *type &= ~uint32_t{RSVP_DESIRE_NODE};
    RSVP_TRACE(RSVP_DBG_FRR, "Desired protection type is 0x%x.", *type);
}

void RSVP_CalcFrrBwRequirement(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->lsp, psb->frrInfo}))
        return;
    const float sum = SumOfClassTypes(psb->lsp);
    // The total is the denominator for RSVP_HasBandwidthFor. When either bandwidth is zero the
    // value stored before stays in place.
    if (!RSVP_IsZeroBandwidth(psb->lsp->fastReroute.bandwidth) && !RSVP_IsZeroBandwidth(sum))
        psb->frrInfo->bandwidth = sum;
}

// Needs a PSB with 'frrInfo', which is used here without a check.
void RSVP_RenewDesiredProtection(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_GetDesiredProtType(&psb->frrInfo->desiredType, psb, local);
    RSVP_CalcFrrBwRequirement(psb, local);
}

bool RSVP_DesiresBandwidthProtection(const RSVP_PSB_S *psb)
{
    return (psb->frrInfo->desiredType & RSVP_DESIRE_BANDWIDTH) != 0 && psb->lsp->classType.count != 0;
}

// What a bypass offers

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
    // Scaling applies to 'a' alone. With 50 over 100, a class type of 80 in 'a' counts as 40.
    const double scale = mode == RSVP_FRR_BW_SCALED ? double{numerator} / double{denominator} : 1;
    int32_t order = 0;
    for (size_t ct = 0; ct < std::size(a->bandwidth); ct++) {
        const double excess = a->bandwidth[ct] * scale - b->bandwidth[ct];
        // Differences that RSVP_IsZeroBandwidth takes for zero count as equal, so rounding from
        // the scaling does not decide the order.
        if (RSVP_IsZeroBandwidth(excess))
            continue;
        // One excess settles the result, while a shortfall is only remembered, since a later class
        // type may still exceed. {100, 50} against {200, 50} gives -1, but {100, 60} against {200,
        // 50} gives 1.
        if (excess > 0)
            return 1;
        order = -1;
    }
    return order;
}

bool RSVP_HasBandwidthFor(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_PSB_S *psb)
{
    RSVP_FRR_BW_S needed{};
    RSVP_FrrBwFloat2Double(&psb->lsp->classType, &needed);
    // An LSP with 100 in its class type, a total of 100 and a FAST_REROUTE bandwidth of 50 needs
    // 50: a bypass with 60 passes, one with 40 does not. A total of 0 makes the comparison return
    // -1, which counts as enough.
    return RSVP_CompareFrrBw(&needed, RSVP_FRR_BW_SCALED, psb->lsp->fastReroute.bandwidth, psb->frrInfo->bandwidth,
                             &bypass->frrBandwidth) != 1;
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
    // The bypass must carry every bit of the LSP's 'includeAll' and 'excludeAny', and may carry
    // more. For 'includeAny' one common bit will do: 0x6 wanted and 0x2 offered match, while an
    // 'excludeAny' of 0x3 against 0x1 fails.
    return HasAll(offered.includeAll, wanted.includeAll) && HasAll(offered.excludeAny, wanted.excludeAny) &&
           (wanted.includeAny == 0 || (wanted.includeAny & offered.includeAny) != 0);
}

uint64_t RSVP_ConfiguredKbps(const RSVP_BYPASS_TUNNEL_S *bypass)
{
    uint64_t kbps = 0;
    // If several class types were set, the last one would win; they are not summed. Negative
    // values are raised to 0 before the conversion to an unsigned type, and fractions are cut off,
    // so 1.9 kbit/s gives 1.
    for (double bandwidth : bypass->cfgBandwidth.bandwidth)
        if (!RSVP_IsZeroBandwidth(bandwidth))
            kbps = static_cast<uint64_t>(std::max(bandwidth, 0.0) / double{RSVP_BYTES_PER_KBIT});
    return kbps;
}

bool RSVP_IsCreatedWith(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_FRR_ATTR_INFO_S &attributes)
{
    const RSVP_BYPASS_ATTR_S &has = bypass->attr;
    // The create type is part of the test, so a bypass made in another way never matches, even
    // with equal attributes.
    return has.createType == RSVP_BYPASS_CREATED_FOR_INTERFACE && RSVP_ConfiguredKbps(bypass) == attributes.bandwidth &&
           has.setupPriority == attributes.setupPriority && has.holdingPriority == attributes.holdPriority &&
           has.hopLimit == attributes.hopLimit && has.includeAll == attributes.includeAll &&
           has.includeAny == attributes.includeAny && has.excludeAny == attributes.excludeAny;
}

uint32_t RSVP_IsByassAttributeOnInterfaceAllSame(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_IFENTRY_S *ifEntry,
                                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, ifEntry, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:Is or not bypass attribute same.");
    // With a bypass that is not automatic, or an interface without attributes, there is nothing to
    // compare, and that counts as the same.
    if (!RSVP_IsAutoBypass(bypass) || !ifEntry->frrAttr)
        return RSVP_OK;

    for (double bandwidth : bypass->cfgBandwidth.bandwidth)
        RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:bypass attribute: cfg BandWidth:%f", bandwidth);
    RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:bypass attribute:IfEntry:BandWidth:0x%x," RSVP_FRR_ATTR_FMT,
               RSVP_IF_ATTR_ARGS(ifEntry->frrAttr));
    RSVP_TRACE(RSVP_DBG_EVENT, "BYPASS_ATTR:bypass attribte:bypass:BandWidth:%x," RSVP_FRR_ATTR_FMT,
               RSVP_BYPASS_ATTR_ARGS(bypass));
    return RSVP_IsCreatedWith(bypass, *ifEntry->frrAttr) ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_TransPriorToUpgradeIndex(uint8_t priority)
{
    // Node adds 1 and SRLG adds 2, so the index runs from 0 to 3: neither gives 0, and both
    // together give 3.
    return ((priority & RSVP_PROTECT_NODE) != 0 ? 1U : 0U) + ((priority & RSVP_PROTECT_SRLG) != 0 ? 2U : 0U);
}
