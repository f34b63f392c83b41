// Decoders of the tunnel manager's requests to create an LSP, to send a Resv and to send a PathErr. Each begins with
// the LSP key; sub-TLVs follow in any order. Routes are decoded by rsvp_bas_encdec_temrsvpi_route, the GMPLS sub-TLVs
// by rsvp_bas_encdec_gmpls; rsvp_bas_tem completes the records.
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi.h"

#include <cstring>

#include "basic/codec/rsvp_bas_decode_record.h"
#include "basic/codec/rsvp_bas_encdec_fields.h"
#include "basic/model/rsvp_bas_data_lsp.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/tunnel/rsvp_bas_encdec_gmpls.h"
#include "basic/tunnel/rsvp_bas_encdec_temrsvpi_route.h"
#include "basic/tunnel/rsvp_bas_tem.h"
#include "core/path/rsvp_cor_path_obj.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_orlu.h"
#include "scheduler/rsvp_bas_dbg.h"

static constexpr RSVP_SOURCE_S kSource{1019, "rsvp_bas_encdec_temrsvpi"};

RSVP_READER_S RSVP_ReadTemLspKey(const RSVP_PEER_TLV_S &tlv, RSVP_P2P_LSP_KEY_S &key)
{
    RSVP_ReadPadded(tlv.value, [&](auto &io) { RSVP_WireP2pLspKey(io, key); });
    RSVP_READER_S rest = tlv.value;
    RSVP_Pass(rest, sizeof(key));
    return rest;
}

// Sub-TLVs of a create request

void RSVP_TlvSessionAttrPathMsgFill(const RSVP_SESSION_ATTR_S &attr, const uint8_t *name, RSVP_COMM_MSG_S *msg,
                                    RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({name, msg, local}))
        return;
    RSVP_SESSION_ATTR_S &object = msg->path.sessionAttr.head;
    object = attr;
    object.cType = RSVP_ATTRIBUTE_AFFINITY;
    if (local->tunnel.sessionAttrNoAffinity == 1 || (attr.includeAny | attr.includeAll | attr.excludeAny) == 0) {
        object.cType = RSVP_ATTRIBUTE_PLAIN;
        object.includeAny = object.includeAll = object.excludeAny = 0;
    }
    std::memcpy(msg->path.sessionAttr.name, name, attr.nameLength);

    if ((attr.flags & RSVP_ATTR_LABEL_RECORDING) != 0)
        RSVP_MarkPresent(msg, RSVP_HAS_RRO);
    RSVP_MarkPresent(msg, RSVP_HAS_SESSION_ATTRIBUTE);
}

uint32_t RSVP_DecTlvSessionAttr(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(msg, RSVP_HAS_SESSION_ATTRIBUTE))
        return RSVP_FAIL("TLV Session Attribute repeat input\r\n");
    RSVP_READER_S in = tlv.value;
    RSVP_SESSION_ATTR_S attr{};
    RSVP_WireTemSessionAttr(in, attr);
    const uint8_t *name = RSVP_Take(in, attr.nameLength + RSVP_TemNamePadding(attr));
    if (!in.ok)
        return RSVP_FAIL("Corrupted packet. TLV length:%u, SessionName length:%u", tlv.length, attr.nameLength);
    RSVP_TlvSessionAttrPathMsgFill(attr, name, msg, local);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvDsteBandwidth(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(msg, RSVP_HAS_ADSPEC))
        return RSVP_FAIL("TLV DsTe repeat input\r\n");
    return RSVP_FillCTAndAdSpecForTemCreate(tlv, msg, local) == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_DecTlvFastReroute(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(msg, RSVP_HAS_FAST_REROUTE))
        return RSVP_FAIL("TLV Fast Reroute repeat input\r\n");
    RSVP_FAST_REROUTE_S &frr = msg->path.fastReroute;
    uint32_t kbps;
    RSVP_ReadPadded(tlv.value, [&](auto &io) {
        WIRE_U8(frr.setupPriority);
        WIRE_U8(frr.holdingPriority);
        WIRE_U8(frr.hopLimit);
        WIRE_U8(frr.flags);
        WIRE_U32(frr.includeAny);
        WIRE_U32(frr.includeAll);
        WIRE_U32(frr.excludeAny);
        WIRE_U32(kbps);
    });
    frr.bandwidth = RSVP_BYTES_PER_KBIT * static_cast<float>(kbps);
    RSVP_MarkPresent(msg, RSVP_HAS_FAST_REROUTE);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvBandwidthExt(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_BW_EXT_S &ext = msg->path.bandwidthExt;
    RSVP_ReadPadded(tlv.value, [&](auto &io) {
        WIRE_U32(ext.pir);
        WIRE_U32(ext.cbs);
        WIRE_U32(ext.pbs);
    });
    RSVP_TRACE(RSVP_DBG_OBJECT, "RSVP decode bw ext Pir=%u,Cbs=%u,Pbs=%u.", ext.pir, ext.cbs, ext.pbs);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvPathCheck(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    if (RSVP_IsPresent(msg, RSVP_HAS_PATH_CHECK))
        return RSVP_FAIL("TLV Path Check repeat input\r\n");
    RSVP_ReadPadded(tlv.value, [&](auto &io) { RSVP_WireTemPathCheck(io, msg->path.pathCheck); });
    RSVP_MarkPresent(msg, RSVP_HAS_PATH_CHECK);
    return RSVP_OK;
}

uint32_t RSVP_DecTEMSrvPriTlv(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_READER_S io = tlv.value;
    uint8_t priority;
    WIRE_U8(priority);
    WIRE_SKIP(3);
    if (!io.ok || RSVP_Left(io) != 0)
        return RSVP_TEM_REFUSE("Invalid TLV length:%u", tlv.length);
    msg->path.servicePriority = priority;
    RSVP_TRACE(RSVP_DBG_EVENT, "decode tunnel service priority tlv:%u", priority);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvCtlInfo(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_ReadPadded(tlv.value, [&](auto &io) {
        WIRE_U8(msg->path.cspfRouteQuery);
        WIRE_U8(msg->path.lspType);
    });
    RSVP_TRACE(RSVP_DBG_ERROR, "lsp type object:%u", msg->path.lspType);
    if (msg->path.lspType != 0)
        RSVP_MarkPresent(msg, RSVP_HAS_LSP_TYPE);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvDiagnoseInfo(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint16_t kLength = 8;
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_ORLU_INFO_S *orlu = local->distributed.orlu;
    if (!orlu)
        return RSVP_OK;
    if (tlv.length != kLength)
        return RSVP_TEM_REFUSE("Invalid TLV length:%u", tlv.length);

    RSVP_READER_S io = tlv.value;
    WIRE_U32(orlu->diagType);
    WIRE_U8(orlu->adapterType);
    WIRE_U8(orlu->modifyType);
    orlu->isDiagnosing = 1;
    orlu->isTimedOut = 0;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "Story Diagnose Info: AdpType[%u] ModifyType[%u] DiagType[%u] DiagFlag[%u] TimeOutFlag[%u]",
               orlu->adapterType, orlu->modifyType, orlu->diagType, orlu->isDiagnosing, orlu->isTimedOut);
    msg->path.hasDiagnoseInfo = 1;
    return RSVP_OK;
}

// P2MP

uint32_t RSVP_TEMRSVPI_DecTlvS2lSubLSP(const RSVP_PEER_TLV_S &tlv, RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> &s2lList,
                                       RSVP_OBJECT_SET_S &objects, RSVP_LOCAL_DATA_S *local)
{
    RSVP_READER_S io = tlv.value;
    uint32_t leafDest;
    WIRE_U32(leafDest);
    RSVP_DbgSetS2lDest(leafDest, local);
    RSVP_S2L_DESC_NODE_S *s2l = RSVP_AppendS2L(s2lList, leafDest, local);
    if (!s2l)
        return RSVP_FAIL("Failed to malloc memory for S2L Desc Node!");

    for (RSVP_PEER_TLV_S sub; RSVP_NextPeerTlv(io, &sub);) {
        switch (sub.type) {
        case TLV_TEM_RSVPI_ERO_HOP: // the first one counts
            if (uint32_t ret = s2l->ero ? RSVP_OK : RSVP_DecTlvEroHop(sub, &s2l->ero, local); ret != RSVP_OK)
                return ret;
            RSVP_SetObject(objects, RSVP_HAS_ERO);
            break;
        case TLV_TEM_RSVPI_RRO_HOP:
            RSVP_SetObject(objects, RSVP_HAS_RRO);
            break;
        case TLV_TEM_RSVPI_ADMIN_STATUS:
            s2l->adminStatus = RSVP_ReadTemWord(sub.value);
            RSVP_TRACE(RSVP_DBG_EVENT, "Decode admin status tlv [AdminValue=0x%x].", s2l->adminStatus);
            break;
        case TLV_TEM_RSVPI_TRAFFIC_OPER:
            s2l->trafficOper = RSVP_ReadTemWord(sub.value);
            RSVP_TRACE(RSVP_DBG_EVENT, "Decode Traffic oper tlv [AdminValue=0x%x].", s2l->trafficOper);
            break;
        default:
            return RSVP_FAIL("Invalid ERO or RRO or ADMIN STATUS or Traffic oper TLV Type:%u", sub.type);
        }
    }
    return io.ok ? RSVP_OK : RSVP_FAIL("Invalid total length: %u.", tlv.length);
}

static uint32_t DecodeLeaves(RSVP_READER_S in, RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> &s2lList, RSVP_OBJECT_SET_S &objects,
                             RSVP_LOCAL_DATA_S *local)
{
    auto length = static_cast<uint32_t>(RSVP_Left(in));
    for (RSVP_PEER_TLV_S leaf; RSVP_NextPeerTlv(in, &leaf);) {
        if (leaf.type != TLV_TEM_RSVPI_S2L_SUB_LSP)
            return RSVP_FAIL("Invalid Leaf TLV Type:%u", leaf.type);
        if (uint32_t ret = RSVP_TEMRSVPI_DecTlvS2lSubLSP(leaf, s2lList, objects, local); ret != RSVP_OK)
            return ret;
    }
    return in.ok ? RSVP_OK : RSVP_FAIL("Invalid total length: %u.", length);
}

uint32_t RSVP_TEMRSVPI_DecTlvSubGroupID(const RSVP_PEER_TLV_S &tlv, RSVP_SENDER_TEMPLATE_KEY_S &sender,
                                        RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> &s2lList, RSVP_OBJECT_SET_S &objects,
                                        RSVP_LOCAL_DATA_S *local)
{
    constexpr uint16_t kWithOneLeaf = 16;
    if (RSVP_ListSize(s2lList) != 0) {
        RSVP_ASSERT("a sub-group for an LSP that has its leaves");
        return RSVP_ERR;
    }
    if (RSVP_Left(tlv.value) < kWithOneLeaf)
        return RSVP_FAIL("Invalid SubGroupID TLV length:%u.", tlv.length);

    RSVP_READER_S in = tlv.value;
    sender.cType = RSVP_SENDER_P2MP;
    RSVP_WireTemSubGroup(in, sender);
    uint32_t ret = DecodeLeaves(in, s2lList, objects, local);
    if (ret != RSVP_OK)
        RSVP_FREES2LList(&s2lList, nullptr, local);
    return ret;
}

// Create

uint32_t RSVP_DecTlvSubCreateLspForDefault(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Decode TLV Sub Create Lsp TlV Type[%u]", tlv.type);
    switch (tlv.type) {
    case TLV_TEM_RSVPI_DIAGNOSE_INFO:
        return RSVP_DecTlvDiagnoseInfo(tlv, msg, local);
    case TLV_TEM_RSVPI_SERVICE_PRIORITY:
        return RSVP_DecTEMSrvPriTlv(tlv, msg, local);
    default:
        RSVP_TRACE(RSVP_DBG_EVENT, "Decode TLV Sub Create Lsp Unknown TlV Type[%u]", tlv.type);
        return RSVP_OK;
    }
}

static uint32_t DecodeEro(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsPresent(msg, RSVP_HAS_ERO))
        return RSVP_FAIL("TLV EroHop repeat input\r\n");
    if (msg->path.session.cType == RSVP_SESSION_P2MP) // each leaf has its own
        return RSVP_OK;
    RSVP_ERO_INFO_S **ero = &RSVP_ListFirst(msg->path.s2lList)->ero;
    uint32_t ret =
        tlv.type == TLV_TEM_RSVPI_GEN_ERO ? RSVP_DecTlvGenEro(tlv, ero, local) : RSVP_DecTlvEroHop(tlv, ero, local);
    if (ret == RSVP_OK)
        RSVP_MarkPresent(msg, RSVP_HAS_ERO);
    return ret;
}

static uint32_t AskForRro(const RSVP_PEER_TLV_S &, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *)
{
    RSVP_MarkPresent(msg, RSVP_HAS_RRO);
    return RSVP_OK;
}

static uint32_t DecodeSubGroup(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_TEMRSVPI_DecTlvSubGroupID(tlv, msg->path.senderTemplate, msg->path.s2lList, msg->mask, local);
}

// clang-format off
static constexpr struct {
    uint16_t type;
    uint32_t (*decode)(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
} kCreateRows[] = {
    {TLV_TEM_RSVPI_SESSION_ATTR,    RSVP_DecTlvSessionAttr},
    {TEM_RSVPI_DSTE_BANDWIDTH,      RSVP_DecTlvDsteBandwidth},
    {TLV_TEM_RSVPI_ERO_HOP,         DecodeEro},
    {TLV_TEM_RSVPI_FAST_REROUTE,    RSVP_DecTlvFastReroute},
    {TLV_TEM_RSVPI_RRO_HOP,         AskForRro},
    {TLV_TEM_RSVPI_SUB_GROUP,       DecodeSubGroup},
    {TLV_TEM_RSVPI_LABEL_REQUEST,   RSVP_DecTlvGmplsLabelRequest},
    {TLV_TEM_RSVPI_PROTECTION,      RSVP_DecTlvGmplsProtection},
    {TLV_TEM_RSVPI_POLICY,          RSVP_DecTlvGmplsPolicy},
    {TLV_TEM_RSVPI_LOCAL_LABEL,     RSVP_DecTlvGmplsLocalLabel},
    {TLV_TEM_RSVPI_REMOTE_LABEL,    RSVP_DecTlvGmplsRemoteLabel},
    {TLV_TEM_RSVPI_ADMIN_STATUS,    RSVP_DecTlvGmplsAdminStatus},
    {TLV_TEM_RSVPI_NOTIFY_REQUEST,  RSVP_DecTlvGmplsNotifyRequest},
    {TLV_TEM_RSVPI_CTL_INFO,        RSVP_DecTlvCtlInfo},
    {TLV_TEM_RSVPI_GEN_ERO,         DecodeEro},
    {TLV_TEM_RSVPI_SUGGESTED_LABEL, RSVP_DecTlvGmplsSuggestLabel},
    {TLV_TEM_RSVPI_BANDWIDTH_EXT,   RSVP_DecTlvBandwidthExt},
    {TLV_TEM_RSVPI_PATH_CHECK,      RSVP_DecTlvPathCheck},
    {TLV_TEM_RSVPI_XRO_HOP,         RSVP_DecTlvXroHop},
};
// clang-format on

static uint32_t DecodeCreateSubTlv(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    for (const auto &row : kCreateRows)
        if (row.type == tlv.type)
            return row.decode(tlv, msg, local);
    uint32_t ret = RSVP_DecTlvSubCreateLspForDefault(tlv, msg, local);
    RSVP_TRACE(RSVP_DBG_ERROR, "UNKNOWN TLV TYPE: %d\r\n", tlv.type);
    return ret;
}

// Hands each sub-TLV to 'decode', until one fails.
static uint32_t DecodeSubTlvs(RSVP_READER_S in, auto decode, RSVP_LOCAL_DATA_S *local)
{
    auto length = static_cast<uint32_t>(RSVP_Left(in));
    for (RSVP_PEER_TLV_S sub; RSVP_NextPeerTlv(in, &sub);) {
        if (uint32_t ret = decode(sub); ret != RSVP_OK) {
            if (sub.type != TLV_TEM_RSVPI_INVALID)
                RSVP_TRACE(RSVP_DBG_ERROR, "TLV DECODE ERR(ErrCode = %u). Tlv type is %d.\r\n", ret, sub.type);
            return ret;
        }
    }
    return in.ok ? RSVP_OK : RSVP_FAIL("Invalid total length: %u.", length);
}

uint32_t RSVP_DecTlvSubCreateLsp(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kMandatory = RSVP_HAS_SESSION | RSVP_HAS_ADSPEC | RSVP_HAS_SESSION_ATTRIBUTE;
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_P2P_LSP_KEY_S key;
    RSVP_READER_S subTlvs = RSVP_ReadTemLspKey(tlv, key);
    if (!subTlvs.ok) {
        RSVP_ASSERT("Check length failed: %u.", tlv.length);
        return RSVP_ERR;
    }
    RSVP_FillLSPKeyForDec(key, msg, local);
    if (key.cType != RSVP_SESSION_P2MP && !RSVP_AppendS2L(msg->path.s2lList, key.destination, local))
        return RSVP_FAIL("S2lDesc MemAlloc Failed!\r\n");

    auto decode = [&](const RSVP_PEER_TLV_S &sub) {
        return sub.type == TLV_TEM_RSVPI_INVALID ? RSVP_ERR : DecodeCreateSubTlv(sub, msg, local);
    };
    if (uint32_t ret = DecodeSubTlvs(subTlvs, decode, local); ret != RSVP_OK)
        return ret;
    if ((msg->mask.words[0] & kMandatory) != kMandatory)
        return RSVP_FAIL("Mandatory objects miss.(ObjMask = %u)", msg->mask.words[0]);
    return RSVP_OK;
}

// Resv and PathErr

uint32_t RSVP_DecodeOneLeafForTem(const RSVP_PEER_TLV_S &tlv, RSVP_S2L_SUB_LSP_KEY_S &leaf, uint32_t &leafCount,
                                  RSVP_LOCAL_DATA_S *local)
{
    RSVP_SENDER_TEMPLATE_KEY_S sender{};
    RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> s2lList{};
    RSVP_OBJECT_SET_S objects{};
    uint32_t ret = RSVP_TEMRSVPI_DecTlvSubGroupID(tlv, sender, s2lList, objects, local);
    leafCount = RSVP_ListSize(s2lList);
    if (const RSVP_S2L_DESC_NODE_S *s2l = RSVP_ListFirst(s2lList))
        leaf = {.subGroupId = sender.subGroupId, .subGroupOrigId = sender.subGroupOrigId, .leafDest = s2l->destination};
    RSVP_FREES2LList(&s2lList, nullptr, local);
    return ret;
}

static uint32_t DecodeResvSubTlv(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_S2L_SUB_LSP_KEY_S &leaf,
                                 uint32_t &leafCount, RSVP_LOCAL_DATA_S *local)
{
    switch (tlv.type) {
    case TLV_TEM_RSVPI_LOCAL_LABEL:
        return RSVP_DecTlvGmplsLocalLabel(tlv, msg, local);
    case TLV_TEM_RSVPI_ADMIN_STATUS:
        return RSVP_DecTlvGmplsAdminStatus(tlv, msg, local);
    case TLV_TEM_RSVPI_SUB_GROUP:
        if (leafCount != 0 || RSVP_DecodeOneLeafForTem(tlv, leaf, leafCount, local) != RSVP_OK)
            return RSVP_ERR;
        return leafCount == 1 ? RSVP_OK : RSVP_ERR;
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "UNKNOWN TLV TYPE: %d\r\n", tlv.type);
        return RSVP_OK;
    }
}

uint32_t RSVP_DecTlvRequstAttrSndResv(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_PSB_S **psb,
                                      RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, psb, local}))
        return RSVP_ERR;
    *psb = nullptr;
    RSVP_P2P_LSP_KEY_S key;
    RSVP_READER_S subTlvs = RSVP_ReadTemLspKey(tlv, key);
    RSVP_FillComSessionForDec(key, &msg->resv.session, msg, local);

    RSVP_SESSIONENTRY_S *session = RSVP_GetSessionEntry(&msg->resv.session, local);
    RSVP_LSP_NODE_S *lsp = session ? RSVP_GetLspNode(session, key.lspId, local) : nullptr;
    if (!lsp) {
        RSVP_TRACE(RSVP_DBG_ERROR, "%s", session ? "Failed to Get LspNode !" : "Failed to Get SessionEntry !");
        return RSVP_OK;
    }
    if (!subTlvs.ok) {
        RSVP_ASSERT("Check length failed: %u.", tlv.length);
        return RSVP_OK;
    }

    RSVP_S2L_SUB_LSP_KEY_S leaf{.leafDest = key.destination};
    uint32_t leafCount = 0;
    auto decode = [&](const RSVP_PEER_TLV_S &sub) { return DecodeResvSubTlv(sub, msg, leaf, leafCount, local); };
    if (uint32_t ret = DecodeSubTlvs(subTlvs, decode, local); ret != RSVP_OK)
        return ret;
    if (key.cType == RSVP_SESSION_P2MP && leafCount == 0) {
        RSVP_ASSERT("a Resv request of a P2MP LSP names no leaf");
        return RSVP_ERR;
    }
    *psb = RSVP_GetPsb(lsp, &leaf, local);
    return RSVP_OK;
}

uint32_t RSVP_DecTlvSubSndResv(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PSB_S *psb = nullptr;
    uint32_t ret = RSVP_DecTlvRequstAttrSndResv(tlv, msg, &psb, local);
    if (!psb)
        return RSVP_FAIL("Failed to decode TLV_TEM_RSVPI_REQUEST_RESV (ErrCode = %u).\r\n", ret);
    RSVP_FillResvComPartFromTem(psb, msg, local);
    return RSVP_FillFilterDescFromTem(psb, msg, local);
}

uint32_t RSVP_DecTlvPathErr(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg, local}))
        return RSVP_ERR;
    RSVP_PATHERR_PART_S &pathErr = msg->pathErr;
    RSVP_P2P_LSP_KEY_S key;
    RSVP_READER_S in = RSVP_ReadTemLspKey(tlv, key);
    RSVP_WireErrorSpec(in, pathErr.errorSpec);
    if (!in.ok) {
        RSVP_TRACE(RSVP_DBG_RESVERR, "Error: Tlv Length %d is not enough!", tlv.length);
        return RSVP_ERR;
    }
    RSVP_FillComSessionForDec(key, &pathErr.session, msg, local);
    pathErr.senderTemplate = RSVP_SenderOfTemKey(key);
    RSVP_MarkPresent(msg, RSVP_HAS_SENDER_TEMPLATE | RSVP_HAS_ERROR_SPEC);
    msg->inIfIndex = RSVP_NONE;
    if (!RSVP_AppendS2L(pathErr.s2lList, key.destination, local))
        return RSVP_FAIL("S2lDesc MemAlloc Failed!\r\n");
    return RSVP_OK;
}
