#include "basic/cspf/rsvp_bas_encdec_teci_constraint.h"

#include <iterator>

#include "basic/cspf/rsvp_bas_encdec_teci_tlv.h"
#include "basic/cspf/rsvp_bas_mmgr_cspf.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_bandwidth.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_report.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_if.h"

static constexpr RSVP_SOURCE_S kSource{1178, "rsvp_bas_encdec_teci_constraint"};

// Bandwidth

static void WriteBandwidths(RSVP_WRITER_S &io, const RSVP_TECI_BANDWIDTHS_S &bandwidths)
{
    uint32_t mask = 0;
    for (size_t ct = 0; ct < std::size(bandwidths.kbps); ct++)
        mask |= uint32_t{bandwidths.kbps[ct] != 0} << ct;
    auto tlv = RSVP_BeginPeerTlv(io, TLV_TECI_BANDWIDTH);
    WIRE_U8(mask);
    WIRE_SKIP(3);
    for (uint32_t kbps : bandwidths.kbps)
        if (kbps != 0)
            WIRE_U32(kbps);
}

// 'toKbps' is asked for each class type that has a bandwidth.
static RSVP_TECI_BANDWIDTHS_S Convert(const RSVP_CLASSTYPE_S &classTypes, auto toKbps)
{
    RSVP_TECI_BANDWIDTHS_S bandwidths{};
    for (size_t ct = 0; ct < std::size(bandwidths.kbps); ct++)
        if (!RSVP_IsZeroBandwidth(classTypes.bandwidth[ct]))
            bandwidths.kbps[ct] = toKbps(classTypes.bandwidth[ct]);
    return bandwidths;
}

RSVP_TECI_BANDWIDTHS_S RSVP_RoundedBandwidths(const RSVP_CLASSTYPE_S &classTypes, float share)
{
    return Convert(classTypes, [share](float bandwidth) { return RSVP_TemKbps(bandwidth * share + RSVP_HALF_KBIT); });
}

RSVP_TECI_BANDWIDTHS_S RSVP_BackupBandwidths(const RSVP_PSB_S *psb)
{
    const float lspSum = psb->frrInfo ? psb->frrInfo->bandwidth : 0;
    return RSVP_RoundedBandwidths(psb->lsp->classType, RSVP_ProtectedShare(psb->lsp, lspSum));
}

void RSVP_EncTlvBandWidInfo(RSVP_WRITER_S &out, const RSVP_CLASSTYPE_S &classTypes)
{
    WriteBandwidths(out, Convert(classTypes, RSVP_TemKbps));
}

void RSVP_EncTlvNonBandWidInfo(RSVP_WRITER_S &out)
{
    WriteBandwidths(out, {});
}

static const RSVP_FRR_ATTR_INFO_S *BypassAttributes(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(psb->OutIfIndex, local);
    return ifEntry ? ifEntry->frrAttr : nullptr;
}

void RSVP_EncTlvBandWidInfoForAutoUpgrade(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, uint32_t service,
                                          RSVP_LOCAL_DATA_S *local)
{
    const RSVP_FRR_ATTR_INFO_S *attr =
        service == RSVP_CSPF_SERVICE_FRR_UPGRADE ? BypassAttributes(psb, local) : nullptr;
    const RSVP_CLASSTYPE_S &classTypes = psb->lsp->classType;
    const RSVP_TECI_BANDWIDTHS_S bandwidths =
        attr ? Convert(classTypes, [attr](float) { return attr->bandwidth; }) : RSVP_BackupBandwidths(psb);
    for (size_t ct = 0; ct < std::size(bandwidths.kbps); ct++) {
        if (RSVP_IsZeroBandwidth(classTypes.bandwidth[ct]))
            continue;
        if (attr)
            RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Precomputation encode bypass bandwidth[interface attribute]:0x%x",
                       attr->bandwidth);
        RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Precomputation encode bypass bandwidth:0x%x", bandwidths.kbps[ct]);
    }
    WriteBandwidths(out, bandwidths);
}

void RSVP_EncTlvNonBandWidInfoForAutoUpgrade(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, uint32_t service,
                                             RSVP_LOCAL_DATA_S *local)
{
    const RSVP_FRR_ATTR_INFO_S *attr = BypassAttributes(psb, local);
    if (attr && attr->bandwidth != 0)
        RSVP_EncTlvBandWidInfoForAutoUpgrade(out, psb, service, local);
    else
        RSVP_EncTlvNonBandWidInfo(out);
}

// Constraint sets

// The bandwidth follows.
static void WriteConstraints(RSVP_WRITER_S &io, const RSVP_TECI_CONSTRAINTS_S &constraints)
{
    static constexpr uint8_t kUsualHopLimit = 32;
    static constexpr uint8_t kPlain = 1; // of the three modes below
    static constexpr uint8_t kSpecial = 2;
    WIRE_U8(constraints.hasXro ? kSpecial : kPlain);
    WIRE_U8(constraints.hopLimit != 0 ? constraints.hopLimit : kUsualHopLimit);
    WIRE_U8(constraints.isSrlgDisjoint ? kSpecial : kPlain);
    WIRE_U8(constraints.setupPriority);
    WIRE_U8(constraints.holdingPriority);
    WIRE_U8(kPlain);
    WIRE_U8(constraints.protects);
    WIRE_SKIP(1);
    WIRE_U32(constraints.includeAny);
    WIRE_U32(constraints.includeAll);
    WIRE_U32(constraints.excludeAny);
}

static void WriteSignalledConstraints(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, const RSVP_SESSION_ATTR_S *attr,
                                      const RSVP_CLASSTYPE_S &classTypes, bool hasXro)
{
    if (RSVP_AnyNull({attr}))
        return;
    RSVP_TECI_CONSTRAINTS_S constraints{
        .hasXro = hasXro, .setupPriority = attr->setupPriority, .holdingPriority = attr->holdingPriority};
    if (attr->cType == RSVP_ATTRIBUTE_AFFINITY) {
        constraints.includeAny = attr->includeAny;
        constraints.includeAll = attr->includeAll;
        constraints.excludeAny = attr->excludeAny;
    }
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_CONSTRAINT_SET);
    WriteConstraints(out, constraints);
    if (RSVP_IsP2mp(psb))
        RSVP_EncTlvNonBandWidInfo(out);
    else
        RSVP_EncTlvBandWidInfo(out, classTypes);
}

void RSVP_EncTlvConstrainSet(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    WriteSignalledConstraints(out, psb, RSVP_GetSessionAttrib(psb, local), psb->lsp->classType, psb->xro != nullptr);
}

void RSVP_EncTlvDetourConstrainSet(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode)
{
    if (const RSVP_UPSTREAM_DETOUR_INFO_S *detour = upNode->upDetour; !RSVP_AnyNull({detour}))
        WriteSignalledConstraints(out, psb, detour->sessionAttr, detour->classType, /*hasXro=*/false);
}

RSVP_TECI_CONSTRAINTS_S RSVP_EncTlvConstrainBasInfo4DetourTransit(const RSVP_PSB_S *psb)
{
    static constexpr uint8_t kLowestPriority = 7;
    const RSVP_SESSION_ATTR_S *attr = psb->sessionAttr;
    return {.setupPriority = attr ? attr->setupPriority : kLowestPriority,
            .holdingPriority = attr ? attr->holdingPriority : kLowestPriority};
}

void RSVP_EncTlvConstrainSetForDetourTransit(RSVP_WRITER_S &out, const RSVP_PSB_S *psb,
                                             const RSVP_PSB_NBR_NODE_S *upNode)
{
    if (RSVP_AnyNull({upNode->upDetour}))
        return;
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_CONSTRAINT_SET);
    WriteConstraints(out, RSVP_EncTlvConstrainBasInfo4DetourTransit(psb));
    WriteBandwidths(out, RSVP_RoundedBandwidths(upNode->upDetour->classType));
}

static RSVP_TECI_CONSTRAINTS_S ConstraintsOf(const auto &source, uint8_t holdingPriority)
{
    return {.hopLimit = source.hopLimit,
            .setupPriority = source.setupPriority,
            .holdingPriority = holdingPriority,
            .includeAny = source.includeAny,
            .includeAll = source.includeAll,
            .excludeAny = source.excludeAny};
}

RSVP_TECI_CONSTRAINTS_S RSVP_GetBypassAttrEncTlvConstrain(const RSVP_PSB_S *psb, uint32_t service,
                                                          RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Pre calc, encode bypass attributes.");
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(psb->OutIfIndex, local);
    if (!ifEntry) {
        RSVP_TRACE(RSVP_DBG_ERROR, "BYPASS_ATTR:Proc enc bypass attributes,IfEntry can not find.");
        return {};
    }
    if (service == RSVP_CSPF_SERVICE_FRR_UPGRADE && ifEntry->frrAttr)
        return ConstraintsOf(*ifEntry->frrAttr, ifEntry->frrAttr->holdPriority);
    return ConstraintsOf(psb->lsp->fastReroute, psb->lsp->fastReroute.holdingPriority);
}

void RSVP_EncTlvConstrainSetForAutoUpgrade(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, uint8_t protectType,
                                           uint32_t service, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TECI_CONSTRAINTS_S constraints = RSVP_GetBypassAttrEncTlvConstrain(psb, service, local);
    constraints.isSrlgDisjoint = (protectType & RSVP_PROTECT_SRLG) != 0;
    const bool isAroundNode = psb->mainXc && (psb->mainXc->DetourUpgradeProtectType & RSVP_PROTECT_NODE) != 0;
    constraints.protects = isAroundNode ? RSVP_CSPF_PROTECTS_NODE : RSVP_CSPF_PROTECTS_LINK;
    RSVP_TRACE(RSVP_DBG_FRR, "Rsvp fill cspf auto upgrade type %u.", constraints.protects);

    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_CONSTRAINT_SET);
    WriteConstraints(out, constraints);
    if ((protectType & RSVP_PROTECT_BANDWIDTH) != 0)
        RSVP_EncTlvBandWidInfoForAutoUpgrade(out, psb, service, local);
    else
        RSVP_EncTlvNonBandWidInfoForAutoUpgrade(out, psb, service, local);
}
