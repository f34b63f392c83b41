#include "basic/cspf/rsvp_bas_encdec_teci_bypass.h"

#include "basic/bypass/rsvp_bas_frr_branch.h"
#include "basic/bypass/rsvp_bas_frr_match.h"
#include "basic/cspf/rsvp_bas_encdec_teci_cspf.h"
#include "basic/cspf/rsvp_bas_encdec_teci_tlv.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_key.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_report.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_if.h"

static constexpr RSVP_SOURCE_S kSource{1174, "rsvp_bas_encdec_teci_bypass"};

// Filters

static bool IsAutoWithBandwidth(const RSVP_BYPASS_TUNNEL_S *bypass)
{
    return RSVP_IsAutoBypass(bypass) && (bypass->flags & RSVP_BYPASS_BANDWIDTH) != 0;
}

static bool IsCreatedForInterface(const RSVP_BYPASS_TUNNEL_S *bypass)
{
    return bypass->attr.createType == RSVP_BYPASS_CREATED_FOR_INTERFACE;
}

uint32_t RSVP_IsBypassAttributeMatch(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_IFENTRY_S *ifEntry,
                                     const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, ifEntry, psb, local}) || RSVP_AnyNull({psb->lsp}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Is or not bypass attribute match.");
    uint32_t ret = RSVP_OK;
    if (ifEntry->frrAttr && RSVP_IsAutoBypass(bypass))
        ret = RSVP_IsByassAttributeOnInterfaceAllSame(bypass, ifEntry, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Auto Bypass and IfEntry frr attribute are not the same.");
    if (RSVP_IsBypassAffinityMatch(bypass, psb, local) == 1)
        return ret;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:" RSVP_AFFINITY_MISMATCH_FMT, RSVP_AFFINITY_ARGS(psb->lsp->fastReroute),
               RSVP_AFFINITY_ARGS(bypass->attr));
    return RSVP_ERR;
}

uint32_t RSVP_IsBypassCreateTypeOfInterfaceMatch(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_IFENTRY_S *ifEntry,
                                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, ifEntry, local}))
        return RSVP_ERR;
    if (ifEntry->frrAttr || !RSVP_IsAutoBypass(bypass) || !IsCreatedForInterface(bypass))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Attribute on intface delete,can not use this bypass tunnel.");
    return RSVP_ERR;
}

uint32_t RSVP_IsBypassCreateTypeOfFastRerouteMatch(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_IFENTRY_S *ifEntry,
                                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, ifEntry, local}))
        return RSVP_ERR;
    if (ifEntry->frrAttr || !IsAutoWithBandwidth(bypass) || IsCreatedForInterface(bypass))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_FRR,
               "BYPASS_ATTR:Bypass bind calculate,Attribute on intface is null,can not use bypass tunnel witd bw.");
    return RSVP_ERR;
}

uint32_t RSVP_IsBypassCreateTypeMatch(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_IFENTRY_S *ifEntry,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, ifEntry, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Proc bypass bind calculate check.");
    uint32_t ret = RSVP_IsBypassCreateTypeOfInterfaceMatch(bypass, ifEntry, local);
    return ret != RSVP_OK ? ret : RSVP_IsBypassCreateTypeOfFastRerouteMatch(bypass, ifEntry, local);
}

uint32_t RSVP_IsBypassReachLimit(const RSVP_BYPASS_TUNNEL_S *bypass, const RSVP_IFENTRY_S *ifEntry,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, ifEntry, local}))
        return RSVP_ERR;
    if (!ifEntry->frrAttr || !RSVP_IsAutoBypass(bypass) || bypass->attr.availableCount != 0 ||
        bypass->state == RSVP_BYPASS_UP)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR: bypass reach limit.");
    return RSVP_ERR;
}

uint32_t RSVP_IsBypassBandwithMatch(const RSVP_PSB_S *psb, const RSVP_IFENTRY_S *ifEntry,
                                    const RSVP_PROT_IF_BYPASS_S *listed, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, ifEntry, listed, local}) || RSVP_AnyNull({psb->lsp, listed->bypass}))
        return 0;
    if (!IsAutoWithBandwidth(listed->bypass))
        return 1;
    RSVP_FRR_BW_S needed;
    RSVP_FrrBwFloat2Double(&psb->lsp->classType, &needed);
    const float lspSum = psb->frrInfo ? psb->frrInfo->bandwidth : 0;
    const int32_t order = RSVP_CompareFrrBw(&needed, RSVP_FRR_BW_SCALED, psb->lsp->fastReroute.bandwidth, lspSum,
                                            &listed->bypass->frrBandwidth);
    if (!ifEntry->frrAttr)
        return order == 0;
    return order <= 0 || RSVP_TemKbps(lspSum) >= ifEntry->frrAttr->bandwidth; // no bypass here would get more
}

// Candidates

static const RSVP_BYPASS_TUNNEL_S *BoundBypass(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (!psb || !psb->frrInfo || psb->frrInfo->bypassKey.destination == 0)
        return nullptr;
    return RSVP_TreeFind(local->bypass.bypassTree, psb->frrInfo->bypassKey);
}

// It protects the LSP already: its state, its free places and its bandwidth do not matter.
static bool IsStillFit(const RSVP_BYPASS_TUNNEL_S *bound, const RSVP_IFENTRY_S *ifEntry, const RSVP_PSB_S *psb,
                       RSVP_LOCAL_DATA_S *local)
{
    return bound->rro && RSVP_IsBypassAttributeMatch(bound, ifEntry, psb, local) == RSVP_OK &&
           RSVP_IsBypassCreateTypeOfInterfaceMatch(bound, ifEntry, local) == RSVP_OK &&
           RSVP_IsBypassReachLimit(bound, ifEntry, local) == RSVP_OK;
}

static bool MayUseAutoBypass(const RSVP_PSB_S *psb, const RSVP_PROT_IF_INFO_S *protIf, const RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsP2mp(psb) && local->bypass.p2mpAutoFrr == 0)
        return false;
    if (protIf->autoType == RSVP_AUTO_FRR_GLOBAL)
        return local->bypass.GlobalAutoType != RSVP_AUTO_FRR_OFF;
    return protIf->autoType < RSVP_AUTO_FRR_OFF;
}

static bool PassesFilters(const RSVP_PROT_IF_BYPASS_S &listed, const RSVP_IFENTRY_S *ifEntry, const RSVP_PSB_S *psb,
                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsBypassAttributeMatch(listed.bypass, ifEntry, psb, local) != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Bypass bind calculate,bypass attribute not match,ontinue.");
    else if (RSVP_IsBypassCreateTypeMatch(listed.bypass, ifEntry, local) != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Bypass bind calculate:bypass create type not match,continue.");
    else if (RSVP_IsBypassBandwithMatch(psb, ifEntry, &listed, local) != 1)
        RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Bypass bind calculate:bypass bandwith not match,continue.");
    else
        return true;
    return false;
}

static void AddListedCandidates(const RSVP_PSB_S *psb, const RSVP_PROT_IF_INFO_S *protIf,
                                const RSVP_BYPASS_TUNNEL_S *bound, RSVP_BYPASS_CANDIDATES_S *candidates,
                                RSVP_LOCAL_DATA_S *local)
{
    // A P2MP branch that runs over a bypass takes all its sub-LSPs over that one.
    const RSVP_OUT_BRANCH_S *branch = RSVP_IsP2mp(psb) ? psb->outBranch : nullptr;
    const bool isBranchInUse = branch && (branch->ucFrrState & RSVP_OUTBRANCH_FRR_INUSE) != 0;
    RSVP_PSB_S *repaired = nullptr;
    if (branch)
        RSVP_GetInusePsb(branch, &repaired, local);
    const RSVP_BYPASS_TUNNEL_S *inUse = BoundBypass(repaired, local);
    const bool mayUseAuto = MayUseAutoBypass(psb, protIf, local);

    for (const RSVP_PROT_IF_BYPASS_S &listed : protIf->bypassList) {
        const RSVP_BYPASS_TUNNEL_S *bypass = listed.bypass;
        if (candidates->count == RSVP_MAX_BYPASS_CANDIDATES)
            return;
        if (RSVP_AnyNull({bypass}) || bypass == bound || !bypass->rro)
            continue;
        if (bypass->state != RSVP_BYPASS_UP || bypass->attr.availableCount == 0)
            continue;
        if ((RSVP_IsAutoBypass(bypass) && !mayUseAuto) || (isBranchInUse && bypass != inUse))
            continue;
        if (PassesFilters(listed, candidates->ifEntry, psb, local))
            candidates->bypass[candidates->count++] = bypass;
    }
}

uint32_t RSVP_FindBypassCandidates(const RSVP_PSB_S *psb, RSVP_BYPASS_CANDIDATES_S *candidates,
                                   RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, candidates, local}) || RSVP_AnyNull({psb->lsp}))
        return RSVP_ERR;
    const RSVP_PROT_IF_INFO_S *protIf = RSVP_TreeFind(local->bypass.protIfTree, psb->OutIfIndex);
    if (RSVP_AnyNull({protIf}))
        return RSVP_TECI_NOT_ENCODED;
    *candidates = {.ifEntry = RSVP_FindIfEntry(psb->OutIfIndex, local)};
    if (RSVP_AnyNull({candidates->ifEntry}))
        return RSVP_ERR;

    const RSVP_BYPASS_TUNNEL_S *bound = BoundBypass(psb, local);
    if (bound && IsStillFit(bound, candidates->ifEntry, psb, local)) {
        RSVP_TRACE(RSVP_DBG_TIMER, "BYPASS_ATTR:Bind Calc, need encode autobypass that PSB has binded.");
        candidates->bypass[candidates->count++] = bound;
    }
    AddListedCandidates(psb, protIf, bound, candidates, local);
    return RSVP_OK;
}

// The bypass check

uint8_t RSVP_EncTlvCheckBypassAttributehop(const RSVP_PSB_S *psb, const RSVP_IFENTRY_S *ifEntry,
                                           RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Proc Enc tlv check bypass hop.");
    const uint8_t limit = ifEntry->frrAttr ? ifEntry->frrAttr->hopLimit : psb->lsp->fastReroute.hopLimit;
    if (limit == 0)
        return psb->pathSendTtl;
    if (ifEntry->frrAttr)
        RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR: HopLimit on interface:0x%x.", limit);
    else
        RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR: Fast Reroute HopLimit:0x%x.", limit);
    return limit;
}

void RSVP_EncTlvColorConstrain(RSVP_WRITER_S &io, uint32_t includeAny, uint32_t includeAll, uint32_t excludeAny)
{
    auto tlv = RSVP_BeginPeerTlv(io, TLV_TECI_COLOR);
    WIRE_U32(includeAny);
    WIRE_U32(includeAll);
    WIRE_U32(excludeAny);
}

bool RSVP_HasBackupAffinities(const RSVP_LSP_NODE_S *lsp)
{
    const RSVP_FAST_REROUTE_S &frr = lsp->fastReroute;
    return RSVP_HasObject(lsp->pathObjects, RSVP_HAS_FAST_REROUTE) &&
           (frr.includeAny | frr.includeAll | frr.excludeAny) != 0;
}

void RSVP_EncTlvCheckBypassAttributeColor(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, const RSVP_IFENTRY_S *ifEntry,
                                          RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Proc Enc tlv check bypass color.");
    if (const RSVP_FRR_ATTR_INFO_S *attr = ifEntry->frrAttr) {
        RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Use bypass attribute on TE interface.");
        RSVP_EncTlvColorConstrain(out, attr->includeAny, attr->includeAll, attr->excludeAny);
        return;
    }
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:Use bypass attribute on Fast Reroute.");
    if (const RSVP_FAST_REROUTE_S &frr = psb->lsp->fastReroute; RSVP_HasBackupAffinities(psb->lsp))
        RSVP_EncTlvColorConstrain(out, frr.includeAny, frr.includeAll, frr.excludeAny);
}

void RSVP_EncTlvMainPathList(RSVP_WRITER_S &out, const RSVP_RRO_INFO_S *rro, const RSVP_PSB_S *psb)
{
    RSVP_TECI_LIST_S list(out, TLV_TECI_MAIN_PATH);
    RSVP_AddTeciAddress(list, psb->OutIfAddr);
    RSVP_ForEachRecordedAddress(rro, [&](const RSVP_RRO_ENTRY_S &hop) { RSVP_AddTeciAddress(list, hop.address); });
}

static void WriteSession(RSVP_WRITER_S &out, const auto &key)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_SESSION);
    RSVP_WireTeciSession(out, key);
}

uint32_t RSVP_EncTlvBypassPath(RSVP_WRITER_S &out, const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    if (!bypass->rro || bypass->rro->count == 0) {
        RSVP_TRACE(RSVP_DBG_ERROR, "ERR:Bypass RRO is NULL, Can not check Bypass.");
        return RSVP_TECI_NOT_ENCODED;
    }
    RSVP_TECI_LIST_S list(out, TLV_TECI_ADDRESS_LIST);
    uint32_t last = 0;
    RSVP_ForEachRecordedAddress(bypass->rro, [&](const RSVP_RRO_ENTRY_S &hop) {
        last = hop.address;
        RSVP_AddTeciAddress(list, last);
    });
    if (last != bypass->key.destination)
        RSVP_AddTeciAddress(list, bypass->key.destination);
    return RSVP_OK;
}

uint32_t RSVP_EncTlvBypassPathList(RSVP_WRITER_S &out, const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_BACKUP_PATH);
    WriteSession(out, bypass->key);
    uint32_t ret = RSVP_EncTlvBypassPath(out, bypass, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Enc Tlv Bypass path of bypass(dest addr:0x%x,tunnel id:%d) failed. ErrCode = %d.",
                   bypass->key.destination, bypass->key.tunnelId, ret);
    return ret;
}

uint32_t RSVP_EncTlvCheckBypass(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, const RSVP_RRO_INFO_S *rro,
                                RSVP_LOCAL_DATA_S *local)
{
    RSVP_BYPASS_CANDIDATES_S candidates;
    if (uint32_t ret = RSVP_FindBypassCandidates(psb, &candidates, local); ret != RSVP_OK)
        return ret;
    const uint8_t hopLimit = RSVP_EncTlvCheckBypassAttributehop(psb, candidates.ifEntry, local);
    RSVP_TECI_LIST_S check(out, TLV_TECI_CHECK_BYPASS,
                           {static_cast<uint16_t>(candidates.count), hopLimit, RSVP_CSPF_CHECK_BYPASS});
    RSVP_EncTlvCheckBypassAttributeColor(out, psb, candidates.ifEntry, local);
    RSVP_EncTlvMainPathList(out, rro, psb);
    for (uint32_t i = 0; i < candidates.count; i++)
        if (uint32_t ret = RSVP_EncTlvBypassPathList(out, candidates.bypass[i], local); ret != RSVP_OK)
            return ret;
    RSVP_TRACE(RSVP_DBG_FRR, "RSVP send cspf calc bypass fill %d bypass.", candidates.count);
    return RSVP_OK;
}

// The check of a detour's MP

const RSVP_ERO_INFO_S *RSVP_EroOfDetourFrom(const RSVP_PSB_S *psb, const RSVP_NBR_KEY_S &upKey,
                                            RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_NBR_NODE_S *upNode = RSVP_GetPsbUpStreamNbrNode(psb, &upKey, local);
    return upNode && upNode->upDetour ? upNode->upDetour->ero : nullptr;
}

static void AddEro(RSVP_TECI_LIST_S &list, const RSVP_ERO_INFO_S *ero)
{
    for (uint32_t i = 0; ero && i < ero->count; i++)
        RSVP_AddTeciAddress(list, ero->entries[i].address);
}

void RSVP_EncTlvMainPathEro(RSVP_WRITER_S &out, const RSVP_PSB_S *psb)
{
    RSVP_TECI_LIST_S list(out, TLV_TECI_MAIN_PATH);
    RSVP_AddTeciAddress(list, psb->OutIfAddr);
    AddEro(list, psb->ero);
}

uint32_t RSVP_EncTlvDetourPathEro(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, const RSVP_NBR_KEY_S &upKey,
                                  RSVP_LOCAL_DATA_S *local)
{
    const RSVP_ERO_INFO_S *ero = RSVP_EroOfDetourFrom(psb, upKey, local);
    if (!ero)
        return RSVP_ERR;
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_BACKUP_PATH);
    WriteSession(out, psb->leafKey);
    RSVP_TECI_LIST_S list(out, TLV_TECI_ADDRESS_LIST);
    AddEro(list, ero);
    return RSVP_OK;
}

uint32_t RSVP_EncTlvCheckBypassForDetourMpCheck(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, const RSVP_NBR_KEY_S &upKey,
                                                RSVP_LOCAL_DATA_S *local)
{
    const auto hopLimit = static_cast<uint8_t>(psb->ero ? psb->ero->count : 0);
    RSVP_TECI_LIST_S check(out, TLV_TECI_CHECK_BYPASS, {1, hopLimit, RSVP_CSPF_CHECK_DETOUR_MP});
    RSVP_EncTlvMainPathEro(out, psb);
    return RSVP_EncTlvDetourPathEro(out, psb, upKey, local) == RSVP_OK ? RSVP_OK : RSVP_TECI_NOT_ENCODED;
}
