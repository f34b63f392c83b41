#include "basic/cspf/rsvp_bas_encdec_teci_cspf.h"

#include <iterator>

#include "basic/cspf/rsvp_bas_encdec_teci_tlv.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "include/rsvp_log.h"

static constexpr RSVP_SOURCE_S kSource{1175, "rsvp_bas_encdec_teci_cspf"};

uint32_t RSVP_FindTeciQuery(const RSVP_CHANNEL_MSG_S &msg, RSVP_TECI_QUERY_S *query, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg.data, msg.buffer, msg.length, query, local}))
        return RSVP_ERR;
    const auto *request = static_cast<const RSVP_TECI_USERDATA_S *>(msg.data);
    *query = {request, RSVP_GetPsbByLeafKey(&request->key, local)};
    if (query->psb)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_ERROR, "Get psb fail");
    return RSVP_TECI_NOT_ENCODED;
}

// The frame

void RSVP_WriteTeciSubRequest(RSVP_WRITER_S &io)
{
    static constexpr uint32_t kOneRequest = 0x00010000;
    auto tlv = RSVP_BeginPeerTlv(io, TLV_TECI_SUB_REQUEST);
    WIRE_SKIP(8);
    WIRE_U32(kOneRequest);
}

RSVP_TECI_CONTAINER_S::RSVP_TECI_CONTAINER_S(RSVP_WRITER_S &io, uint16_t type, const RSVP_LOCAL_DATA_S *local)
    : RSVP_PEER_SCOPE_S(io, RSVP_PEER_TLV_HEAD_S{.type = type})
{
    WIRE_U32(local->cspf.transNo);
}

// A container may outgrow its announced size, but never the buffer.
static uint32_t WriteRequest(RSVP_WRITER_S &io, const RSVP_CHANNEL_MSG_S &msg, const RSVP_TECI_QUERY_S &query,
                             RSVP_TECI_BODY_S body, RSVP_LOCAL_DATA_S *local)
{
    RSVP_WriteTeciSubRequest(io);
    const uint8_t *start = io.next;
    if (body.write(io, query, local) != RSVP_OK)
        return RSVP_TECI_NOT_ENCODED;
    const auto written = static_cast<uint32_t>(io.next - start);
    if (!io.ok) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Buffer length not enough, overwrite!(give:%d, write:%d).", body.size, written);
        return RSVP_NO_ROOM;
    }
    if (msg.op == RSVP_TECI_QUERY_ROUTE && written < body.size)
        WIRE_SKIP(body.size - written);
    *msg.length = static_cast<uint16_t>(io.next - msg.buffer);
    return RSVP_OK;
}

static void AskForBuffer(const RSVP_CHANNEL_MSG_S &msg, uint32_t size, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kUsualSize = 4000; // every buffer of the channel has that
    if (size > kUsualSize)
        APPMMGR_SetSendEntryFlags(local->peers.cspf.inst, msg.data, 0, size, local);
}

uint32_t RSVP_PackTeciMsg(const RSVP_CHANNEL_MSG_S &msg, const RSVP_TECI_QUERY_S &query, RSVP_TECI_BODY_S body,
                          RSVP_LOCAL_DATA_S *local)
{
    if (const uint32_t needed = RSVP_TECI_FRAME_SIZE + body.size; needed > msg.size) {
        RSVP_TRACE(RSVP_DBG_FRR, RSVP_TECI_NO_ROOM_FMT ".", needed, msg.size);
        AskForBuffer(msg, needed, local);
        return RSVP_NO_ROOM;
    }
    local->cspf.transNo = msg.number;
    RSVP_WRITER_S out{msg.buffer, msg.buffer + msg.size, true};
    auto message = RSVP_BeginPeerRequest(out, static_cast<uint8_t>(msg.op), msg.number);
    uint32_t ret = WriteRequest(out, msg, query, body, local);
    if (ret == RSVP_NO_ROOM)
        AskForBuffer(msg, RSVP_TECI_MAX_MSG_SIZE, local);
    return ret;
}

uint32_t RSVP_PackTeciPart(const RSVP_CHANNEL_MSG_S &msg, const RSVP_TECI_QUERY_S &query, RSVP_TECI_BODY_S body,
                           RSVP_LOCAL_DATA_S *local)
{
    if (const uint32_t needed = RSVP_TECI_SUB_REQUEST_SIZE + body.size; needed > msg.size) {
        RSVP_TRACE(RSVP_DBG_FRR, RSVP_TECI_NO_ROOM_FMT "%s", needed, msg.size,
                   msg.op == RSVP_TECI_QUERY_HOP ? "." : "");
        return RSVP_NO_ROOM;
    }
    RSVP_WRITER_S out{msg.buffer, msg.buffer + msg.size, true};
    return WriteRequest(out, msg, query, body, local);
}

// TLVs of every query

static constexpr uint32_t kLowestPriority = 8;

// clang-format off
const uint32_t g_RsvpComputePriTable[] = {
    8, // withdrawal
    7, // bypass check
    7, // node identifier
    4, // route
    8, // version of the TE database
    7, // node protection in use
    6, // upgrade
    7, // detour path
    7, // detour MP
    7, // detour final path
    1, // order of an RRO
};
// clang-format on

void RSVP_EncCSPFCompPriorityTlv(RSVP_WRITER_S &io, uint32_t service, RSVP_LOCAL_DATA_S *local)
{
    const uint32_t priority =
        service < std::size(g_RsvpComputePriTable) ? g_RsvpComputePriTable[service] : kLowestPriority;
    auto tlv = RSVP_BeginPeerTlv(io, TLV_TECI_PRIORITY);
    WIRE_U8(priority);
    WIRE_SKIP(3);
    RSVP_TRACE(RSVP_DBG_PATH, "encode compute priority(ServiceType:%d, tmpCompPri:%d).", service, priority);
}

void RSVP_EncTlvP2pKey(RSVP_WRITER_S &io, const RSVP_S2L_LEAF_KEY_S &key)
{
    auto tlv = RSVP_BeginPeerTlv(io, TLV_TECI_P2P_LSPKEY);
    RSVP_WireTeciLspKey(io, key);
    WIRE_SKIP(1);
}

void RSVP_EncTlvP2pKeyForAutoUpgrade(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    RSVP_S2L_LEAF_KEY_S own = key;
    own.sender = local->LsrId;
    RSVP_EncTlvP2pKey(out, own);
}

// Withdrawal

static constexpr uint32_t kWithdrawalSize = 56;

void RSVP_EncCspfP2PLspKey(RSVP_WRITER_S &io, const RSVP_S2L_LEAF_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    auto tlv = RSVP_BeginPeerTlv(io, TLV_TECI_P2P_LSPKEY);
    WIRE_U32(key.destination);
    WIRE_U16(key.lspId);
    WIRE_U16(key.tunnelId);
    WIRE_U32(key.sender); // in place of the extended tunnel identifier
    WIRE_U32(key.sender);
    WIRE_SKIP(12);
    RSVP_TRACE(RSVP_DBG_FRR,
               "Encode cspf TLV_TECI_P2P_LSPKEY(uiIngressLsrId 0x%x, uiEgressLsrId 0x%x, usSessionTunnelId %u, "
               "usLocalLspId %u)",
               key.sender, key.destination, key.tunnelId, key.lspId);
}

uint32_t RSVP_EncCspfDelQueryRouteTlv(RSVP_WRITER_S &out, const RSVP_TECI_USERDATA_S &request, RSVP_LOCAL_DATA_S *local)
{
    if (const auto room = static_cast<uint32_t>(out.end - out.next); room < kWithdrawalSize) {
        RSVP_TRACE(RSVP_DBG_FRR, RSVP_TECI_NO_ROOM_FMT, kWithdrawalSize, room);
        return RSVP_NO_ROOM;
    }
    RSVP_WriteTeciSubRequest(out);
    RSVP_TECI_CONTAINER_S container(out, TLV_TECI_QUERY_ROUTE_INFO, local);
    RSVP_EncCspfP2PLspKey(out, request.key, local);
    return RSVP_OK;
}

uint32_t RSVP_EncCspfDelQueryRouteMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint16_t kSize = RSVP_PEER_HEAD_SIZE + kWithdrawalSize;
    if (RSVP_AnyNull({msg.data, msg.buffer, msg.length, local}))
        return RSVP_ERR;
    if (msg.size < kSize) {
        RSVP_TRACE(RSVP_DBG_FRR, RSVP_TECI_NO_ROOM_FMT ".", kSize, msg.size);
        return RSVP_NO_ROOM;
    }
    local->cspf.transNo = msg.number;
    *msg.length = kSize;
    RSVP_WRITER_S out{msg.buffer, msg.buffer + kSize, true};
    auto message = RSVP_BeginPeerRequest(out, RSVP_TECI_DELETE_QUERY_ROUTE, msg.number);
    return RSVP_EncCspfDelQueryRouteTlv(out, *static_cast<const RSVP_TECI_USERDATA_S *>(msg.data), local);
}
