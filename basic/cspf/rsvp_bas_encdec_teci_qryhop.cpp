#include "basic/cspf/rsvp_bas_encdec_teci_qryhop.h"

#include "basic/cspf/rsvp_bas_cspf_size.h"
#include "basic/cspf/rsvp_bas_encdec_teci_bypass.h"
#include "basic/cspf/rsvp_bas_encdec_teci_tlv.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1177, "rsvp_bas_encdec_teci_qryhop"};

#define ENCODE_QUERY "Encode Query Hop Info Msg:\r\n" RSVP_TECI_LSP_FMT("\r\n") "[TransNum=%u]."
#define NO_RRO(check) "Main Path RRO is NULL when trying to Check " check "!(" RSVP_S2L_FMT ")."

// As the first request of a message, or as a further one.
struct FORM_S {
    uint32_t (*pack)(const RSVP_CHANNEL_MSG_S &msg, const RSVP_TECI_QUERY_S &query, RSVP_TECI_BODY_S body,
                     RSVP_LOCAL_DATA_S *local);
    uint32_t frameSize;
};
static constexpr FORM_S kFirst{RSVP_PackTeciMsg, RSVP_TECI_FRAME_SIZE};
static constexpr FORM_S kFurther{RSVP_PackTeciPart, RSVP_TECI_SUB_REQUEST_SIZE};

void RSVP_EncTlvHopProperty(RSVP_WRITER_S &out, const RSVP_RRO_INFO_S *rro, uint32_t first, uint16_t type)
{
    RSVP_TECI_LIST_S list(out, type);
    RSVP_AddTeciHop(list, {.address = first});
    RSVP_ForEachRecordedAddress(rro, [&](const RSVP_RRO_ENTRY_S &hop) {
        if (list.head.count < RSVP_TECI_MAX_PROPERTY_HOPS)
            RSVP_AddTeciHop(list, {.address = hop.address});
    });
}

static uint32_t FindProtectedLsp(const RSVP_CHANNEL_MSG_S &msg, RSVP_TECI_QUERY_S *query, const char *noRroText,
                                 RSVP_LOCAL_DATA_S *local)
{
    if (uint32_t ret = RSVP_FindTeciQuery(msg, query, local); ret != RSVP_OK)
        return ret;
    if (query->psb->frrInfo && query->psb->resvRro)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "%s", query->psb->frrInfo ? noRroText : "FrrInfo in psb is NULL");
    return RSVP_TECI_NOT_ENCODED;
}

static uint32_t FailCheck(uint32_t ret, const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TRACE(RSVP_DBG_ERROR, "Encode check bypass failed!ErrCode = %d(" RSVP_S2L_FMT ").", ret,
               RSVP_LEAF_ARGS(psb->leafKey));
    return ret;
}

// Bypass check

uint32_t RSVP_EncMsgQueryHopInfo(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = query.psb;
    RSVP_TRACE(RSVP_DBG_FRR, "BYPASS_ATTR:" ENCODE_QUERY, RSVP_TECI_LSP_ARGS(psb->leafKey), local->cspf.transNo);
    if (!psb->resvRro) {
        RSVP_TRACE(RSVP_DBG_ERROR, NO_RRO("Bypass"), RSVP_LEAF_ARGS(psb->leafKey));
        return RSVP_TECI_NOT_ENCODED;
    }
    RSVP_TECI_CONTAINER_S container(out, TLV_TECI_QUERY_HOP_INFO, local);
    RSVP_EncTlvP2pKey(out, psb->leafKey);
    RSVP_EncCSPFCompPriorityTlv(out, query.request->service, local);
    if (query.hasCandidates)
        if (uint32_t ret = RSVP_EncTlvCheckBypass(out, psb, psb->resvRro, local); ret != RSVP_OK)
            return FailCheck(ret, psb, local);
    RSVP_EncTlvHopProperty(out, psb->resvRro, psb->OutIfAddr, TLV_TECI_HOP_PROPERTY);
    return RSVP_OK;
}

static uint32_t PackBypassCheck(const RSVP_CHANNEL_MSG_S &msg, FORM_S form, const char *noRroText,
                                RSVP_LOCAL_DATA_S *local)
{
    RSVP_TECI_QUERY_S query;
    if (uint32_t ret = FindProtectedLsp(msg, &query, noRroText, local); ret != RSVP_OK)
        return ret;
    if (!RSVP_TreeFind(local->bypass.protIfTree, query.psb->OutIfIndex)) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Protect interface is NULL");
        return MMGR_NOTHING_TO_SEND;
    }
    const uint32_t size = RSVP_CalcQueryHopInfoMsgLen(query.psb, query.psb->resvRro, &query.hasCandidates, local);
    return form.pack(msg, query, {RSVP_EncMsgQueryHopInfo, size}, local);
}

uint32_t RSVP_EncCspfQueryHopBypassCheckMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return PackBypassCheck(msg, kFirst, "RRO in psb is NULL", local);
}

uint32_t RSVP_EncCspfQueryHopTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return PackBypassCheck(msg, kFurther, "rro in psb is NULL", local);
}

// Node protection in use

uint32_t RSVP_EncMsgQueryHopCheckNpInuse(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = query.psb;
    RSVP_TRACE(RSVP_DBG_FRR, "\r\n " RSVP_TECI_LSP_FMT(" ") "Encode Query_Hop_Check_NpInuse Msg[TransNum=%u].",
               RSVP_TECI_LSP_ARGS(psb->leafKey), local->cspf.transNo);
    if (!psb->resvRro) {
        RSVP_TRACE(RSVP_DBG_ERROR, NO_RRO("NpInuse"), RSVP_LEAF_ARGS(psb->leafKey));
        return RSVP_TECI_NOT_ENCODED;
    }
    RSVP_TECI_CONTAINER_S container(out, TLV_TECI_QUERY_HOP_INFO, local);
    RSVP_EncTlvP2pKey(out, psb->leafKey);
    RSVP_EncCSPFCompPriorityTlv(out, query.request->service, local);
    RSVP_EncTlvHopProperty(out, psb->resvRro, psb->OutIfAddr, TLV_TECI_NP_HOP_PROPERTY);
    return RSVP_OK;
}

static uint32_t PackNpInUse(const RSVP_CHANNEL_MSG_S &msg, FORM_S form, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TECI_QUERY_S query;
    if (uint32_t ret = FindProtectedLsp(msg, &query, "RRO in psb is NULL", local); ret != RSVP_OK)
        return ret;
    if (const uint32_t needed = form.frameSize + RSVP_TECI_HOP_QUERY_SIZE; needed > msg.size) {
        RSVP_TRACE(RSVP_DBG_PATH, RSVP_TECI_FIXED_NO_ROOM_FMT, needed, msg.size);
        return RSVP_NO_ROOM;
    }
    return form.pack(msg, query, {RSVP_EncMsgQueryHopCheckNpInuse, RSVP_TECI_HOP_QUERY_SIZE}, local);
}

uint32_t RSVP_EncCspfQueryHopCheckNpInuseMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return PackNpInUse(msg, kFirst, local);
}

uint32_t RSVP_EncCspfQueryHopCheckNpInuseTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return PackNpInUse(msg, kFurther, local);
}

// The MP of a detour

uint32_t RSVP_EncMsgQueryHopInfoForDetourMpCheck(RSVP_WRITER_S &out, const RSVP_TECI_QUERY_S &query,
                                                 RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PSB_S *psb = query.psb;
    if (!psb->ero || !RSVP_EroOfDetourFrom(psb, query.request->upKey, local))
        return RSVP_TECI_NOT_ENCODED;
    RSVP_TRACE(RSVP_DBG_FRR, ENCODE_QUERY, RSVP_TECI_LSP_ARGS(psb->leafKey), local->cspf.transNo);
    RSVP_TECI_CONTAINER_S container(out, TLV_TECI_QUERY_HOP_INFO, local);
    RSVP_EncCSPFCompPriorityTlv(out, query.request->service, local);
    RSVP_EncTlvP2pKey(out, psb->leafKey);
    uint32_t ret = RSVP_EncTlvCheckBypassForDetourMpCheck(out, psb, query.request->upKey, local);
    return ret == RSVP_OK ? RSVP_OK : FailCheck(ret, psb, local);
}

static uint32_t PackDetourMp(const RSVP_CHANNEL_MSG_S &msg, FORM_S form, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TECI_QUERY_S query;
    if (uint32_t ret = RSVP_FindTeciQuery(msg, &query, local); ret != RSVP_OK)
        return ret;
    const uint32_t size = RSVP_CalcQueryHopInfoMsgLenForDetour(query.psb, &query.request->upKey, local);
    return form.pack(msg, query, {RSVP_EncMsgQueryHopInfoForDetourMpCheck, size}, local);
}

uint32_t RSVP_EncCspfQueryHopDetourMpCheckMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return PackDetourMp(msg, kFirst, local);
}

uint32_t RSVP_EncCspfQueryHopDetourMpTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return PackDetourMp(msg, kFurther, local);
}

// Queries without an LSP

uint32_t RSVP_EncQueryNodeIdTLV(uint8_t *body, uint16_t *length, uint32_t *transactionNumber, uint32_t address,
                                uint32_t serviceNumber, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({body, length, transactionNumber, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_PATH, "Query NodeId.");
    RSVP_WRITER_S out{body, body + RSVP_TECI_NODE_ID_SIZE, true};
    RSVP_WriteTeciSubRequest(out);
    RSVP_TECI_CONTAINER_S container(out, TLV_TECI_QUERY_HOP_INFO, local);
    RSVP_EncCSPFCompPriorityTlv(out, serviceNumber, local);
    RSVP_EncTlvHopProperty(out, nullptr, address, TLV_TECI_HOP_PROPERTY);
    *length = RSVP_TECI_NODE_ID_SIZE;
    *transactionNumber = local->cspf.transNo;
    return RSVP_OK;
}

uint32_t RSVP_EncQueryTEDBVersionTLV(RSVP_WRITER_S &io, const RSVP_TECI_QUERY_S &, RSVP_LOCAL_DATA_S *local)
{
    RSVP_TECI_CONTAINER_S container(io, TLV_TECI_QUERY_HOP_INFO, local);
    RSVP_EncCSPFCompPriorityTlv(io, RSVP_CSPF_SERVICE_TEDB_VERSION, local);
    auto version = RSVP_BeginPeerTlv(io, TLV_TECI_TEDB_VERSION);
    WIRE_SKIP(8);
    return RSVP_OK;
}

uint32_t RSVP_EncQueryTEDBVersionMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg.buffer, msg.length, local}))
        return RSVP_ERR;
    return RSVP_PackTeciMsg(msg, {}, {RSVP_EncQueryTEDBVersionTLV, RSVP_TECI_TEDB_VERSION_SIZE}, local);
}
