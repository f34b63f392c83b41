#include "basic/cspf/rsvp_bas_encdec_teci_pathlist.h"

#include "basic/cspf/rsvp_bas_cspf_size.h"
#include "basic/cspf/rsvp_bas_encdec_teci_constraint.h"
#include "basic/cspf/rsvp_bas_encdec_teci_cspf.h"
#include "basic/cspf/rsvp_bas_encdec_teci_tlv.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1176, "rsvp_bas_encdec_teci_pathlist"};

#define RRO_COUNT_FMT "RRO Number: RroCount:%d."

// Hops

static void Pass(RSVP_TECI_LIST_S &list, uint32_t address, uint8_t incomingType = 0)
{
    RSVP_AddTeciHop(list, {RSVP_CSPF_HOP_STRICT, RSVP_CSPF_HOP_EXPLICIT, incomingType, RSVP_CSPF_ADDR_IPV4, address});
}

static void Avoid(RSVP_TECI_LIST_S &list, uint32_t address, uint8_t inclusion = RSVP_CSPF_HOP_STRICT)
{
    RSVP_AddTeciHop(list, {inclusion, RSVP_CSPF_HOP_EXCLUDED, 0, RSVP_CSPF_ADDR_IPV4, address});
}

static RSVP_CSPF_HOP_S HopOf(const RSVP_ERO_ENTRY_S &entry, const RSVP_PSB_S *psb)
{
    const bool isLoose = (entry.type & RSVP_SUBOBJ_LOOSE) != 0 && !RSVP_IsP2mp(psb);
    return {.inclusion = isLoose ? RSVP_CSPF_HOP_LOOSE : RSVP_CSPF_HOP_STRICT,
            .hopType = RSVP_CSPF_HOP_EXPLICIT,
            .address = entry.address};
}

static void PassEro(RSVP_TECI_LIST_S &list, const RSVP_PSB_S *psb, const RSVP_ERO_INFO_S *ero)
{
    for (uint32_t i = 0; ero && i < ero->count; i++)
        RSVP_AddTeciHop(list, HopOf(ero->entries[i], psb));
}

// The RRO of a Path has the nearest hop first.
static void ForEachAddressFromIngress(const RSVP_RRO_INFO_S *rro, auto visit)
{
    for (uint32_t i = rro ? rro->count : 0; i-- > 0;)
        if (rro->entries[i].type == RSVP_SUBOBJ_IPV4)
            visit(rro->entries[i]);
}

static const RSVP_UPSTREAM_DETOUR_INFO_S *DetourOf(const RSVP_PSB_NBR_NODE_S *upNode)
{
    return upNode ? upNode->upDetour : nullptr;
}

// The destination

const RSVP_ERO_INFO_S *RSVP_EroToCompute(const RSVP_PSB_S *psb)
{
    return psb->isCspfRoute == 1 ? psb->reEvalEro : psb->ero;
}

void RSVP_EncErHopInfo(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, const RSVP_ERO_INFO_S *ero)
{
    RSVP_TECI_LIST_S list(out, TLV_TECI_HOP_LIST);
    PassEro(list, psb, ero);
}

static uint32_t WriteDestination(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local, auto writeHops)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_SRC_DEST_INFO);
    RSVP_WriteTeciAddress(out, psb->leafKey.subLsp.leafDest);
    writeHops();
    if (out.ok)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "Encode Tlv Explicite Path Failed.(" RSVP_S2L_FMT ").", RSVP_LEAF_ARGS(psb->leafKey));
    return RSVP_TECI_NOT_ENCODED;
}

static bool HasHops(const RSVP_ERO_INFO_S *ero)
{
    return ero && ero->count != 0;
}

static uint32_t WriteDestinationByEro(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, const RSVP_ERO_INFO_S *ero,
                                      RSVP_LOCAL_DATA_S *local)
{
    return WriteDestination(out, psb, local, [&] {
        if (HasHops(ero))
            RSVP_EncErHopInfo(out, psb, ero);
    });
}

uint32_t RSVP_EncTlvDestInfo(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return WriteDestinationByEro(out, psb, RSVP_EroToCompute(psb), local);
}

uint32_t RSVP_EncTlvDetourDestInfo(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                   RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({DetourOf(upNode)}) ? RSVP_ERR : WriteDestinationByEro(out, psb, upNode->upDetour->ero, local);
}

uint32_t RSVP_EncTlvDestInfoForDetourPath(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return WriteDestinationByEro(out, psb, nullptr, local);
}

uint32_t RSVP_EncTlvDestInfoForDetourFinalPath(RSVP_WRITER_S &out, const RSVP_PSB_S *psb,
                                               const RSVP_PSB_NBR_NODE_S *upNode, const RSVP_PSB_NBR_NODE_S *downNode,
                                               RSVP_LOCAL_DATA_S *local)
{
    const RSVP_ERO_INFO_S *ero = psb->mainXc ? psb->mainXc->pendingRoute : nullptr;
    if (DetourOf(upNode))
        ero = upNode->upDetour->ero;
    return WriteDestination(out, psb, local, [&] {
        if (!HasHops(ero))
            return;
        RSVP_TECI_LIST_S list(out, TLV_TECI_HOP_LIST);
        Pass(list, downNode->nbrKey.localAddr);
        PassEro(list, psb, ero);
    });
}

uint32_t RSVP_EncTlvDestForRro(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    return WriteDestination(out, psb, local, [&] { RSVP_EncRrHopInfoForRro(out, psb, local); });
}

// What to avoid

static void AvoidRro(RSVP_TECI_LIST_S &list, const RSVP_RRO_INFO_S *rro)
{
    RSVP_ForEachRecordedAddress(rro, [&](const RSVP_RRO_ENTRY_S &hop) { Avoid(list, hop.address); });
}

static RSVP_TECI_LIST_HEAD_S ExclusionsFor(uint8_t protectType)
{
    return {.option = (protectType & RSVP_PROTECT_SRLG) != 0};
}

void RSVP_EncTlvExcludePath(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TECI_LIST_S list(out, TLV_TECI_EXCLUDE_LIST);
    if (!RSVP_IsIngress(psb))
        Avoid(list, psb->InIfAddr);
    AvoidRro(list, psb->pathRro);
    for (uint32_t i = 0; psb->xro && i < psb->xro->count; i++) {
        const RSVP_XRO_ENTRY_S &entry = psb->xro->entries[i];
        if (entry.type != RSVP_SUBOBJ_IPV4)
            continue;
        if (entry.address == local->LsrId)
            RSVP_TRACE(RSVP_DBG_PATH, "XRO Exclude Node - Local lsr id 0x%x was ignored.", entry.address);
        else if (entry.address == psb->leafKey.destination)
            RSVP_TRACE(RSVP_DBG_PATH, "XRO Exclude Node - Egress lsr id 0x%x was ignored.", entry.address);
        else
            Avoid(list, entry.address, entry.loose != 0 ? RSVP_CSPF_HOP_LOOSE : RSVP_CSPF_HOP_STRICT);
    }
}

void RSVP_EncTlvDetourExcludePath(RSVP_WRITER_S &out, const RSVP_PSB_NBR_NODE_S *upNode)
{
    if (RSVP_AnyNull({DetourOf(upNode)}))
        return;
    RSVP_TECI_LIST_S list(out, TLV_TECI_EXCLUDE_LIST);
    Avoid(list, upNode->nbrKey.localAddr);
    AvoidRro(list, upNode->upDetour->rro);
    for (const RSVP_DETOUR_PAIR_S &pair : upNode->upDetour->pairTree) {
        Avoid(list, pair.key.plr);
        Avoid(list, pair.key.avoidNode);
    }
}

void RSVP_EncTlvExcludePathForAutoUpgrade(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, const RSVP_BYPASS_INFO_S &slot,
                                          uint8_t protectType, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TECI_LIST_S list(out, TLV_TECI_EXCLUDE_LIST, ExclusionsFor(protectType));
    if (slot.excluded[0] != 0) {
        for (uint32_t address : slot.excluded)
            if (address != 0)
                Avoid(list, address, RSVP_CSPF_HOP_LOOSE);
        return;
    }
    Avoid(list, psb->OutIfAddr, RSVP_CSPF_HOP_LOOSE);
    if (psb->NextHopAddr != slot.mergePoint) {
        RSVP_TRACE(RSVP_DBG_FRR, "Nhop Addr 0x%x, MpLsrId 0x%x. Add Nhop as exclude addr.", psb->NextHopAddr,
                   slot.mergePoint);
        Avoid(list, psb->NextHopAddr, RSVP_CSPF_HOP_LOOSE);
    }
    if (slot.excludedRouter != 0)
        Avoid(list, slot.excludedRouter, RSVP_CSPF_HOP_LOOSE);
}

void RSVP_EncTlvExcludePathForDetourFinalPath(RSVP_WRITER_S &out, const RSVP_PSB_NBR_NODE_S *upNode,
                                              const RSVP_PSB_NBR_NODE_S *downNode, uint8_t protectType)
{
    if (RSVP_AnyNull({downNode->downDetour}))
        return;
    RSVP_TECI_LIST_S list(out, TLV_TECI_EXCLUDE_LIST, ExclusionsFor(protectType));
    if (DetourOf(upNode))
        for (const RSVP_DETOUR_PAIR_S &pair : upNode->upDetour->pairTree)
            Avoid(list, pair.key.avoidNode);
    for (const RSVP_DETOUR_PAIR_S &pair : downNode->downDetour->pairTree)
        Avoid(list, pair.key.avoidNode);
}

// One way to this router, as a list of its own. 'ownAddr' is 0 at the ingress.
static void WriteWayHere(RSVP_WRITER_S &out, const RSVP_RRO_INFO_S *rro, uint32_t ownAddr, RSVP_LOCAL_DATA_S *local)
{
    if (ownAddr == 0 && RSVP_CountLinkAddresses(rro) == 0)
        return;
    RSVP_TECI_LIST_S list(out, TLV_TECI_HOP_LIST);
    ForEachAddressFromIngress(rro, [&](const RSVP_RRO_ENTRY_S &hop) {
        if ((hop.flags & RSVP_RRO_NODE_ID) == 0)
            Avoid(list, hop.address);
    });
    if (ownAddr != 0)
        Avoid(list, ownAddr);
    RSVP_TRACE(RSVP_DBG_PATH, RRO_COUNT_FMT, list.head.count);
}

void RSVP_EncTlvExcludeRroForDetourFinalPath(RSVP_WRITER_S &out, const RSVP_PSB_S *psb,
                                             const RSVP_PSB_NBR_NODE_S *upNode, const RSVP_PSB_NBR_NODE_S *downNode,
                                             RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_EXCLUDE_ROUTES);
    if (upNode)
        WriteWayHere(out, upNode->upDetour ? upNode->upDetour->rro : nullptr, upNode->nbrKey.localAddr, local);
    else
        WriteWayHere(out, psb->pathRro, psb->InIfAddr, local);

    const RSVP_DETOUR_XC_S *xc = RSVP_GetDetourXc(psb, downNode->DetourXCIndex, local);
    if (!xc)
        return;
    for (const RSVP_PSB_NBR_NODE_S &merged : xc->upstreamTree) {
        if (!merged.upDetour || !merged.upDetour->rro)
            break;
        WriteWayHere(out, merged.upDetour->rro, merged.nbrKey.localAddr, local);
    }
}

// Paths in use

static void WriteWholePath(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, bool hasIncoming, bool hasOutgoing,
                           RSVP_LOCAL_DATA_S *local)
{
    RSVP_TECI_LIST_S list(out, TLV_TECI_HOP_LIST);
    const auto pass = [&list](const RSVP_RRO_ENTRY_S &hop) { Pass(list, hop.address); };
    ForEachAddressFromIngress(psb->pathRro, pass);
    if (hasIncoming)
        Pass(list, psb->InIfAddr, RSVP_CSPF_HOP_OWN_INCOMING);
    Pass(list, local->LsrId);
    if (hasOutgoing)
        Pass(list, psb->OutIfAddr);
    RSVP_ForEachRecordedAddress(psb->resvRro, pass);
    RSVP_TRACE(RSVP_DBG_PATH, RRO_COUNT_FMT, list.head.count);
}

void RSVP_EncRrHopInfo(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    WriteWholePath(out, psb, /*hasIncoming=*/psb->LsrRole == RSVP_LSR_TRANSIT, /*hasOutgoing=*/true, local);
}

void RSVP_EncRrHopInfoForRro(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    WriteWholePath(out, psb, /*hasIncoming=*/!RSVP_IsIngress(psb), /*hasOutgoing=*/!RSVP_IsEgress(psb), local);
}

static void WriteSharedPath(RSVP_WRITER_S &out, const RSVP_PSB_S &shared)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_EXISTING_PATH);
    RSVP_EncTlvBandWidInfo(out, shared.lsp->classType);
    RSVP_TECI_LIST_S list(out, TLV_TECI_HOP_LIST);
    Pass(list, shared.OutIfAddr, RSVP_CSPF_HOP_OUTGOING);
    RSVP_ForEachRecordedAddress(shared.resvRro, [&](const RSVP_RRO_ENTRY_S &hop) {
        if ((hop.flags & RSVP_RRO_NODE_ID) == 0)
            Pass(list, hop.address,
                 (hop.flags & RSVP_RRO_INCOMING) != 0 ? RSVP_CSPF_HOP_INCOMING : RSVP_CSPF_HOP_OUTGOING);
    });
}

void RSVP_EncExistPathList(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_ForEachSharedPath(psb, local, [&](const RSVP_PSB_S &shared) {
        RSVP_LOG(local, RSVP_DBG_EVENT, kSource, "RSVP_EncExistPathList", __LINE__,
                 "Fill RRO of LSP %u to existing path", psb->leafKey.lspId);
        WriteSharedPath(out, shared);
    });
}

void RSVP_EncExistPathListForDetour(RSVP_WRITER_S &out, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_EXISTING_PATH);
    RSVP_EncRrHopInfo(out, psb, local);
}

void RSVP_EncExistPathListForDetourFinalPath(RSVP_WRITER_S &out, const RSVP_PSB_S *psb,
                                             const RSVP_PSB_NBR_NODE_S *downNode, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ERROR, "Encode Tlv Explicite Path for detour final path");
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_EXISTING_PATH);
    RSVP_EncTlvBandWidInfo(out, psb->lsp->classType);
    RSVP_TECI_LIST_S list(out, TLV_TECI_HOP_LIST);
    Pass(list, downNode->nbrKey.localAddr);
    const RSVP_ERO_INFO_S *ero = downNode->downDetour ? downNode->downDetour->ero : nullptr;
    for (uint32_t i = 0; ero && i < ero->count; i++) {
        const RSVP_CSPF_HOP_S hop = HopOf(ero->entries[i], psb);
        RSVP_AddTeciHop(list, hop);
        RSVP_TRACE(RSVP_DBG_PATH, "Explict Node - 0x%x HopType:%d HopIncType:%d.", hop.address, hop.hopType,
                   hop.inclusion);
    }
}
