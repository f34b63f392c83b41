#include "basic/cspf/rsvp_bas_cspf_size.h"

#include <algorithm>

#include "basic/bypass/rsvp_bas_frr_match.h"
#include "basic/cspf/rsvp_bas_encdec_teci_bypass.h"
#include "basic/cspf/rsvp_bas_encdec_teci_constraint.h"
#include "basic/cspf/rsvp_bas_encdec_teci_cspf.h"
#include "basic/cspf/rsvp_bas_encdec_teci_pathlist.h"
#include "basic/cspf/rsvp_bas_encdec_teci_tlv.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/detour/rsvp_bas_detour_query.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_bandwidth.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_bind.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_if.h"

static constexpr RSVP_SOURCE_S kSource{1003, "rsvp_bas_cspf_size"};

// Bytes of the pieces, each with its TLV header where it has one
static constexpr uint32_t kContainer = 8;
static constexpr uint32_t kDescriptor = 20;
static constexpr uint32_t kKey = 32;
static constexpr uint32_t kDestination = 24;
static constexpr uint32_t kConstraints = 32; // with a bandwidth TLV without values
static constexpr uint32_t kBandwidthTlv = 8;
static constexpr uint32_t kBandwidth = 4;
static constexpr uint32_t kList = 8;
static constexpr uint32_t kHop = 24;
static constexpr uint32_t kAddress = 20;
static constexpr uint32_t kColor = 16;
static constexpr uint32_t kBackupPath = 44; // without its addresses
static constexpr uint32_t kRouteQuery = kContainer + kDescriptor + kKey;

static_assert(RSVP_TECI_HOP_QUERY_SIZE ==
              kContainer + kKey + RSVP_TECI_PRIORITY_SIZE + kList + RSVP_TECI_MAX_PROPERTY_HOPS * kHop);

static uint32_t CountAddresses(const RSVP_RRO_INFO_S *rro)
{
    uint32_t count = 0;
    RSVP_ForEachRecordedAddress(rro, [&count](const RSVP_RRO_ENTRY_S &) { count++; });
    return count;
}

uint32_t RSVP_CountLinkAddresses(const RSVP_RRO_INFO_S *rro)
{
    uint32_t count = 0;
    RSVP_ForEachRecordedAddress(rro,
                                [&](const RSVP_RRO_ENTRY_S &hop) { count += (hop.flags & RSVP_RRO_NODE_ID) == 0; });
    return count;
}

static uint32_t CountNonZero(const auto &values)
{
    return static_cast<uint32_t>(
        std::count_if(std::begin(values), std::end(values), [](uint32_t v) { return v != 0; }));
}

static uint32_t DestinationSize(const RSVP_ERO_INFO_S *ero)
{
    return kDestination + (ero ? kList + ero->count * kHop : 0);
}

static uint32_t ConstraintsSize(const RSVP_PSB_S *psb, const RSVP_CLASSTYPE_S &classTypes)
{
    return kConstraints + (RSVP_IsP2mp(psb) ? 0 : RSVP_CountBandwidths(classTypes) * kBandwidth);
}

static bool IsIncomplete(const RSVP_PSB_S *psb, const RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({psb, local}) || RSVP_AnyNull({psb->lsp}) || RSVP_AnyNull({psb->lsp->session});
}

// The route of an LSP

bool RSVP_HasExclusions(const RSVP_PSB_S *psb)
{
    return !RSVP_IsIngress(psb) || psb->pathRro || psb->xro;
}

bool RSVP_SharesBandwidth(const RSVP_PSB_S *psb)
{
    return psb->lsp->session->style.style == RSVP_STYLE_SE && !RSVP_IsP2mp(psb);
}

// The LSP's own path counts while this router looks for a better one (RFC 4736).
bool RSVP_IsSharedPath(const RSVP_PSB_S &other, const RSVP_PSB_S *psb)
{
    return (other.lsp != psb->lsp || RSVP_IsReEvaluating(psb)) && RSVP_IsFullyConnected(&other) && other.resvRro;
}

static uint32_t SizeWithoutSharedPaths(const RSVP_PSB_S *psb)
{
    const uint32_t excluded =
        (RSVP_IsIngress(psb) ? 0 : 1) + CountAddresses(psb->pathRro) + (psb->xro ? psb->xro->count : 0);
    return kRouteQuery + DestinationSize(RSVP_EroToCompute(psb)) + ConstraintsSize(psb, psb->lsp->classType) +
           (RSVP_HasExclusions(psb) ? kList + excluded * kHop : 0);
}

uint32_t RSVP_RoomForSharedPaths(const RSVP_PSB_S *psb)
{
    const uint32_t used = RSVP_TECI_FRAME_SIZE + RSVP_TECI_PRIORITY_SIZE + SizeWithoutSharedPaths(psb);
    return RSVP_TECI_MAX_MSG_SIZE - std::min(used, RSVP_TECI_MAX_MSG_SIZE);
}

uint32_t RSVP_CalcExistPathForPsb(const RSVP_PSB_S *psb, const RSVP_LSP_NODE_S *lsp, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, lsp, local}))
        return 0;
    return RSVP_PEER_TLV_HEAD_SIZE + kBandwidthTlv + RSVP_CountBandwidths(lsp->classType) * kBandwidth + kList +
           (1 + RSVP_CountLinkAddresses(psb->resvRro)) * kHop;
}

uint32_t RSVP_CalcExistPathList(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (IsIncomplete(psb, local))
        return 0;
    uint32_t size = 0;
    RSVP_ForEachSharedPath(
        psb, local, [&](const RSVP_PSB_S &other) { size += RSVP_CalcExistPathForPsb(&other, other.lsp, local); });
    return size;
}

uint32_t RSVP_CalcQueryRouteMsgLen(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (IsIncomplete(psb, local))
        return 0;
    return SizeWithoutSharedPaths(psb) + (RSVP_SharesBandwidth(psb) ? RSVP_CalcExistPathList(psb, local) : 0);
}

// Automatic bypass tunnels

uint32_t RSVP_CalAutoBwDsteSizeForNoBwPro(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return 0;
    const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(psb->OutIfIndex, local);
    if (!ifEntry)
        RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:Encode bypass bandwith for TEM,IfEntry can not find");
    return ifEntry && ifEntry->frrAttr && ifEntry->frrAttr->bandwidth != 0 ? kBandwidth : 0;
}

uint32_t RSVP_CalcQueryRouteMsgLenForAutoUpgrade(const RSVP_PSB_S *psb, uint8_t protectType, RSVP_LOCAL_DATA_S *local)
{
    if (IsIncomplete(psb, local) || RSVP_AnyNull({psb->tempBind}))
        return 0;
    uint32_t values = (protectType & RSVP_PROTECT_BANDWIDTH) != 0 ? RSVP_CalAutoBwDsteSize(psb, local)
                                                                  : RSVP_CalAutoBwDsteSizeForNoBwPro(psb, local);
    if (values != 0) // the bandwidth that an interface configures is asked for in each class type of the LSP
        values = std::max(values, RSVP_CountBandwidths(psb->lsp->classType) * kBandwidth);

    const RSVP_BYPASS_INFO_S &slot = psb->tempBind->upgrade[RSVP_TransPriorToUpgradeIndex(protectType)];
    const uint32_t excluded = slot.excluded[0] != 0
                                  ? CountNonZero(slot.excluded)
                                  : 1U + (psb->NextHopAddr != slot.mergePoint) + (slot.excludedRouter != 0);
    return kRouteQuery + kDestination + kConstraints + values + kList + excluded * kHop;
}

// Queries that carry the LSP's whole path

uint32_t RSVP_CalcExistPathListforDetour(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return 0;
    const uint32_t own = psb->LsrRole == RSVP_LSR_TRANSIT ? 3 : 2; // the LSR-ID, and an address for each side
    return RSVP_PEER_TLV_HEAD_SIZE + kList + (CountAddresses(psb->pathRro) + own + CountAddresses(psb->resvRro)) * kHop;
}

uint32_t RSVP_CalcQueryRouteMsgLenForDetour(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (IsIncomplete(psb, local))
        return 0;
    return kRouteQuery + kDestination + ConstraintsSize(psb, psb->lsp->classType) +
           RSVP_CalcExistPathListforDetour(psb, local);
}

uint32_t RSVP_CalcQueryRouteMsgLenForRro(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_CalcQueryRouteMsgLenForDetour(psb, local);
}

// Detours

uint32_t RSVP_CalcQueryRouteMsgLenForDetourTransit(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upNode, local}) || RSVP_AnyNull({upNode->upDetour}))
        return 0;
    const RSVP_UPSTREAM_DETOUR_INFO_S &detour = *upNode->upDetour;
    const uint32_t excluded = 1 + CountAddresses(detour.rro) + 2 * detour.DetourInfoCnt;
    return kRouteQuery + DestinationSize(detour.ero) + ConstraintsSize(psb, detour.classType) + kList + excluded * kHop;
}

uint32_t RSVP_CalcConstraintMsgLenForUpStream(const RSVP_PSB_NBR_NODE_S *upNode, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({upNode, local}))
        return 0;
    if (!upNode->upDetour)
        return kConstraints;
    return kConstraints + CountNonZero(RSVP_RoundedBandwidths(upNode->upDetour->classType).kbps) * kBandwidth;
}

uint32_t RSVP_CalcConstraintMsgLenForPLR(const RSVP_PSB_S *psb, uint8_t protectType, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}))
        return 0;
    if ((protectType & RSVP_PROTECT_BANDWIDTH) == 0 || RSVP_AnyNull({psb->lsp}))
        return kConstraints;
    return kConstraints + CountNonZero(RSVP_BackupBandwidths(psb).kbps) * kBandwidth;
}

uint32_t RSVP_CalcConstraintMsgLen(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode, uint8_t protectType,
                                   RSVP_LOCAL_DATA_S *local)
{
    return upNode ? RSVP_CalcConstraintMsgLenForUpStream(upNode, local)
                  : RSVP_CalcConstraintMsgLenForPLR(psb, protectType, local);
}

uint32_t RSVP_CalcQueryRouteMsgLenForDetourFinalPath(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                                     const RSVP_PSB_NBR_NODE_S *downNode, uint8_t protectType,
                                                     RSVP_LOCAL_DATA_S *local)
{
    if (IsIncomplete(psb, local) || RSVP_AnyNull({downNode}))
        return 0;
    const uint32_t pairs = (upNode && upNode->upDetour ? upNode->upDetour->DetourInfoCnt : 0) +
                           (downNode->downDetour ? downNode->downDetour->DetourInfoCnt : 0);
    return kRouteQuery + RSVP_DetourDestInfoLenForFinalPath(psb, upNode, local) +
           RSVP_CalcConstraintMsgLen(psb, upNode, protectType, local) + kList + pairs * kHop +
           RSVP_DetourExcludeRroLen(psb, upNode, downNode, local) +
           RSVP_DetourExsitPathLenForFinalPath(downNode, psb->lsp, local);
}

// Hop queries

uint32_t RSVP_CalcQueryHopInfoMsgLenForDetour(const RSVP_PSB_S *psb, const RSVP_NBR_KEY_S *upKey,
                                              RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, upKey, local}))
        return 0;
    const RSVP_ERO_INFO_S *detourEro = RSVP_EroOfDetourFrom(psb, *upKey, local);
    if (!detourEro || !psb->ero)
        return 0;
    return kContainer + RSVP_TECI_PRIORITY_SIZE + kKey + kList + kList + (1 + psb->ero->count) * kAddress +
           kBackupPath + detourEro->count * kAddress;
}

uint32_t RSVP_CalcQueryHopInfoMsgLen(const RSVP_PSB_S *psb, const RSVP_RRO_INFO_S *rro, bool *hasCandidates,
                                     RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, rro, hasCandidates, local}))
        return 0;
    *hasCandidates = false;
    RSVP_BYPASS_CANDIDATES_S candidates;
    if (RSVP_AnyNull({psb->lsp}))
        return 0;
    if (uint32_t ret = RSVP_FindBypassCandidates(psb, &candidates, local); ret != RSVP_OK)
        return ret == RSVP_ERR ? RSVP_ERR : 0;
    RSVP_TRACE(RSVP_DBG_FRR, "RSVP calc bypass count: %d.", candidates.count);
    if (candidates.count == 0)
        return RSVP_TECI_HOP_QUERY_SIZE;

    *hasCandidates = true;
    uint32_t size = RSVP_TECI_HOP_QUERY_SIZE + kList + kList + (1 + rro->count) * kAddress;
    if (candidates.ifEntry->frrAttr || RSVP_HasBackupAffinities(psb->lsp))
        size += kColor;
    for (uint32_t i = 0; i < candidates.count; i++)
        size += kBackupPath + (1 + candidates.bypass[i]->rro->count) * kAddress;
    return size;
}
