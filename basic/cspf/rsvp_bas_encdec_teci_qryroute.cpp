#include "basic/cspf/rsvp_bas_encdec_teci_qryroute.h"

#include "basic/bypass/rsvp_bas_frr_match.h"
#include "basic/cspf/rsvp_bas_cspf_size.h"
#include "basic/cspf/rsvp_bas_encdec_teci_constraint.h"
#include "basic/cspf/rsvp_bas_encdec_teci_pathlist.h"
#include "basic/cspf/rsvp_bas_encdec_teci_tlv.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/model/rsvp_bas_data_link.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1178, "rsvp_bas_encdec_teci_qryroute"};

#define ENCODE_QUERY RSVP_TECI_LSP_FMT(" ") "Encode TLV_TECI_QUERY_ROUTE_INFO_S"
#define ENCODE_EXCLUSIONS "\r\n Encode TLV_TECI_EXCLUDE_LIST."

// The containers

static void WriteDescriptor(RSVP_WRITER_S &out, uint8_t queryKind, uint8_t subKind = 0, uint32_t parameter = 0)
{
    const RSVP_TECI_DESCRIPTOR_S descriptor{
        .queryKind = queryKind, .one = 1, .subKind = subKind, .parameter = parameter};
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_DESCRIPTOR);
    RSVP_WireTeciDescriptor(out, descriptor);
}

static uint32_t FailDestination(uint32_t ret, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ERROR, "Encode TLV SRC_DEST_INFO failed. ErrCode = %d.(" RSVP_S2L_FMT "))", ret,
               RSVP_LEAF_ARGS(psb->leafKey));
    return ret;
}

uint32_t RSVP_EncMsgQueryRoute(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = query.psb;
    RSVP_TRACE(RSVP_DBG_PATH, "\r\n " ENCODE_QUERY ".", RSVP_TECI_LSP_ARGS(psb->leafKey));
    RSVP_TECI_CONTAINER_S container(out, TLV_TECI_QUERY_ROUTE_INFO, local);
    WriteDescriptor(out, RSVP_CSPF_KIND_SIGNAL);
    RSVP_EncCSPFCompPriorityTlv(out, query.request->service, local);
    if (uint32_t ret = RSVP_EncTlvDestInfo(out, psb, local); ret != RSVP_OK)
        return FailDestination(ret, psb, local);
    RSVP_EncTlvConstrainSet(out, psb, local);
    RSVP_EncTlvP2pKey(out, psb->leafKey);
    if (RSVP_HasExclusions(psb)) {
        RSVP_TRACE(RSVP_DBG_PATH, ENCODE_EXCLUSIONS);
        RSVP_EncTlvExcludePath(out, psb, local);
    }
    if (RSVP_SharesBandwidth(psb))
        RSVP_EncExistPathList(out, psb, local);
    return RSVP_OK;
}

uint32_t RSVP_EncMsgQueryRouteForDetourTransit(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query,
                                               RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = query.psb;
    RSVP_TRACE(RSVP_DBG_PATH, "\r\n " ENCODE_QUERY ".", RSVP_TECI_LSP_ARGS(psb->leafKey));
    RSVP_TECI_CONTAINER_S container(out, TLV_TECI_QUERY_ROUTE_INFO, local);
    RSVP_EncCSPFCompPriorityTlv(out, query.request->service, local);
    WriteDescriptor(out, RSVP_CSPF_KIND_SIGNAL);
    if (uint32_t ret = RSVP_EncTlvDetourDestInfo(out, psb, query.upNode, local); ret != RSVP_OK)
        return FailDestination(ret, psb, local);
    RSVP_EncTlvDetourConstrainSet(out, psb, query.upNode);
    RSVP_EncTlvP2pKey(out, psb->leafKey);
    if (psb->pathRro || !RSVP_IsIngress(psb)) {
        RSVP_TRACE(RSVP_DBG_PATH, ENCODE_EXCLUSIONS);
        RSVP_EncTlvDetourExcludePath(out, query.upNode);
    }
    return RSVP_OK;
}

uint32_t RSVP_EncMsgQueryRouteForRro(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = query.psb;
    RSVP_TRACE(RSVP_DBG_PATH, "\r\n " ENCODE_QUERY ".", RSVP_TECI_LSP_ARGS(psb->leafKey));
    RSVP_TECI_CONTAINER_S container(out, TLV_TECI_QUERY_ROUTE_INFO, local);
    RSVP_EncCSPFCompPriorityTlv(out, query.request->service, local);
    WriteDescriptor(out, RSVP_CSPF_KIND_INQUIRY, RSVP_CSPF_SUBKIND_REORDER, psb->rroReorderKey);
    if (uint32_t ret = RSVP_EncTlvDestForRro(out, psb, local); ret != RSVP_OK)
        return FailDestination(ret, psb, local);
    if (!psb->sessionAttr)
        return RSVP_TECI_NOT_ENCODED;
    RSVP_EncTlvConstrainSet(out, psb, local);
    RSVP_EncTlvP2pKey(out, psb->leafKey);
    return RSVP_OK;
}

static void WriteMergePoint(RSVP_WRITER_S &out, uint32_t mergePoint)
{
    auto tlv = RSVP_BeginPeerTlv(out, TLV_TECI_SRC_DEST_INFO);
    RSVP_WriteTeciAddress(out, mergePoint);
}

uint32_t RSVP_EncMsgQueryRouteForAutoUpgrade(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query,
                                             RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = query.psb;
    const uint8_t priority = query.request->protectType;
    if (RSVP_AnyNull({psb->tempBind}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:" ENCODE_QUERY " for AutoFrr, UpgradePriority=0x%x.",
               RSVP_TECI_LSP_ARGS(psb->leafKey), priority);
    const RSVP_BYPASS_INFO_S &slot = psb->tempBind->upgrade[RSVP_TransPriorToUpgradeIndex(priority)];
    RSVP_TECI_CONTAINER_S container(out, TLV_TECI_QUERY_ROUTE_INFO, local);
    RSVP_EncCSPFCompPriorityTlv(out, query.request->service, local);
    WriteDescriptor(out, RSVP_CSPF_KIND_INQUIRY, 0, priority);
    WriteMergePoint(out, slot.mergePoint);
    RSVP_EncTlvConstrainSetForAutoUpgrade(out, psb, priority, query.request->service, local);
    RSVP_EncTlvP2pKeyForAutoUpgrade(out, psb->leafKey, local);
    RSVP_EncTlvExcludePathForAutoUpgrade(out, psb, slot, priority, local);
    return RSVP_OK;
}

uint32_t RSVP_EncMsgQueryRouteForDetourPath(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query,
                                            RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = query.psb;
    const RSVP_TECI_USERDATA_S &request = *query.request;
    RSVP_TRACE(RSVP_DBG_FRR, ENCODE_QUERY " for Detour.", RSVP_TECI_LSP_ARGS(psb->leafKey));
    RSVP_TECI_CONTAINER_S container(out, TLV_TECI_QUERY_ROUTE_INFO, local);
    WriteDescriptor(out, RSVP_CSPF_KIND_SIGNAL, RSVP_CSPF_SUBKIND_DETOUR, request.protectType);
    if (uint32_t ret = RSVP_EncTlvDestInfoForDetourPath(out, psb, local); ret != RSVP_OK)
        return FailDestination(ret, psb, local);
    RSVP_EncTlvConstrainSetForAutoUpgrade(out, psb, request.protectType, request.service, local);
    RSVP_EncTlvP2pKey(out, psb->leafKey);
    RSVP_EncExistPathListForDetour(out, psb, local);
    RSVP_EncCSPFCompPriorityTlv(out, request.service, local);
    return RSVP_OK;
}

uint32_t RSVP_EncMsgQueryRouteForDetourFinalPath(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query,
                                                 RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = query.psb;
    const RSVP_TECI_USERDATA_S &request = *query.request;
    if (RSVP_AnyNull({query.downNode}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_FRR, ENCODE_QUERY " for Detour.", RSVP_TECI_LSP_ARGS(psb->leafKey));
    RSVP_TECI_CONTAINER_S container(out, TLV_TECI_QUERY_ROUTE_INFO, local);
    WriteDescriptor(out, RSVP_CSPF_KIND_SIGNAL, RSVP_CSPF_SUBKIND_FINAL_PATH);
    RSVP_EncCSPFCompPriorityTlv(out, request.service, local);
    if (uint32_t ret = RSVP_EncTlvDestInfoForDetourFinalPath(out, psb, query.upNode, query.downNode, local);
        ret != RSVP_OK)
        return FailDestination(ret, psb, local);
    if (query.upNode)
        RSVP_EncTlvConstrainSetForDetourTransit(out, psb, query.upNode);
    else
        RSVP_EncTlvConstrainSetForAutoUpgrade(out, psb, request.protectType, request.service, local);
    RSVP_EncTlvP2pKey(out, psb->leafKey);
    RSVP_TRACE(RSVP_DBG_PATH, ENCODE_EXCLUSIONS);
    RSVP_EncTlvExcludePathForDetourFinalPath(out, query.upNode, query.downNode, request.protectType);
    RSVP_TRACE(RSVP_DBG_PATH, "\r\n Encode New TLV_TECI_EXCLUDE_LIST.");
    RSVP_EncTlvExcludeRroForDetourFinalPath(out, psb, query.upNode, query.downNode, local);
    RSVP_EncExistPathListForDetourFinalPath(out, psb, query.downNode, local);
    return RSVP_OK;
}

// Which of them

static bool IsDetourTransit(const RSVP_TECI_QUERY_S &query)
{
    return query.upNode && (query.upNode->FrrRole & RSVP_ROLE_DETOUR_XC) != 0;
}

static RSVP_TECI_BODY_S BodyOf(const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = query.psb;
    const uint8_t protectType = query.request->protectType;
    const auto body = [](auto write, uint32_t size) { return RSVP_TECI_BODY_S{write, size + RSVP_TECI_PRIORITY_SIZE}; };
    switch (query.request->service) {
    case RSVP_CSPF_SERVICE_ROUTE:
        if (!IsDetourTransit(query))
            return body(RSVP_EncMsgQueryRoute, RSVP_CalcQueryRouteMsgLen(psb, local));
        return body(RSVP_EncMsgQueryRouteForDetourTransit,
                    RSVP_CalcQueryRouteMsgLenForDetourTransit(psb, query.upNode, local));
    case RSVP_CSPF_SERVICE_DETOUR_PATH:
        return body(RSVP_EncMsgQueryRouteForDetourPath, RSVP_CalcQueryRouteMsgLenForDetour(psb, local));
    case RSVP_CSPF_SERVICE_DETOUR_FINAL_PATH:
        return body(RSVP_EncMsgQueryRouteForDetourFinalPath,
                    RSVP_CalcQueryRouteMsgLenForDetourFinalPath(psb, query.upNode, query.downNode, protectType, local));
    case RSVP_CSPF_SERVICE_RRO_REORDER:
        return body(RSVP_EncMsgQueryRouteForRro, RSVP_CalcQueryRouteMsgLenForRro(psb, local));
    default:
        return body(RSVP_EncMsgQueryRouteForAutoUpgrade,
                    RSVP_CalcQueryRouteMsgLenForAutoUpgrade(psb, protectType, local));
    }
}

uint32_t RSVP_GetMsgLenForEncCspfQueryRouteMsg(const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({query.request, query.psb, local}) ? 0 : BodyOf(query, local).size;
}

static uint32_t Refuse(const char *why, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ERROR, "%s", why);
    return RSVP_TECI_NOT_ENCODED;
}

uint32_t RSVP_FindDetourPsbNbrAndCheckInfo(RSVP_TECI_QUERY_S *query, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({query, local}) || RSVP_AnyNull({query->request, query->psb}))
        return RSVP_ERR;
    const RSVP_TECI_USERDATA_S &request = *query->request;
    const RSVP_PSB_S *psb = query->psb;
    const bool isUpNamed = request.upKey.localAddr != 0;
    const bool isDownNamed = request.downKey.localAddr != 0;
    query->upNode = isUpNamed ? RSVP_GetPsbUpStreamNbrNode(psb, &request.upKey, local) : nullptr;
    query->downNode = isDownNamed ? RSVP_GetPsbDownStreamNbrNode(psb, &request.downKey, local) : nullptr;
    if ((isUpNamed && !query->upNode) || (isDownNamed && !query->downNode))
        return Refuse("Get Nbr Node fail", local);
    if (isUpNamed && isDownNamed && !IsDetourTransit(*query))
        return Refuse("The PsbNbr Node is not detour", local);
    if (request.service == RSVP_CSPF_SERVICE_FRR_UPGRADE && !psb->tempBind)
        return Refuse("Get temp bind info fail", local);
    if (request.service == RSVP_CSPF_SERVICE_DETOUR_PATH && !psb->frrInfo)
        return Refuse("Get detour frr info fail", local);
    return RSVP_OK;
}

static uint32_t FindRouteQuery(const RSVP_CHANNEL_MSG_S &msg, RSVP_TECI_QUERY_S *query, RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = RSVP_FindTeciQuery(msg, query, local);
    return ret != RSVP_OK ? ret : RSVP_FindDetourPsbNbrAndCheckInfo(query, local);
}

uint32_t RSVP_EncCspfQueryRouteMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TECI_QUERY_S query;
    if (uint32_t ret = FindRouteQuery(msg, &query, local); ret != RSVP_OK)
        return ret;
    const RSVP_TECI_BODY_S body = BodyOf(query, local);
    if (body.write == RSVP_EncMsgQueryRoute && !RSVP_GetPsbMainUpStreamNbrNode(query.psb, local))
        return Refuse("Get main lsp upstreamnbr node fail", local);
    return RSVP_PackTeciMsg(msg, query, body, local);
}

uint32_t RSVP_EncCspfQueryRouteTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TECI_QUERY_S query;
    uint32_t ret = FindRouteQuery(msg, &query, local);
    return ret != RSVP_OK ? ret : RSVP_PackTeciPart(msg, query, BodyOf(query, local), local);
}
