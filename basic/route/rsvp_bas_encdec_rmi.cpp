// The four messages that RSVP sends to the route manager, and the decoders of the routes that it gets.
#include "basic/route/rsvp_bas_encdec_rmi.h"

#include "basic/route/rsvp_bas_mmgr_rm.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1024, "rsvp_bas_encdec_rmi"};

struct SUBSCRIBE_ROUTE_S {
    uint32_t options;
    uint8_t maskLength;
    uint32_t destination;
};
static void WireSubscribeRoute(auto &io, auto &route)
{
    WIRE_SKIP(8);
    WIRE_U32(route.options);
    WIRE_U8(route.maskLength);
    WIRE_SKIP(3);
    WIRE_U32(route.destination);
}

// Encoding. The words that never change are how the route manager knows RSVP and the public IPv4 table.

void RSVP_EncInstanceExtHeadTlv(RSVP_WRITER_S &io)
{
    auto tlv = RSVP_BeginPeerTlv(io, TLV_RMI_INSTANCE_EXT_HEAD);
    for (uint32_t word : {0u, 0u, 4u, 0u, 1u})
        WIRE_U32(word);
}

void RSVP_EncApplyServTlv(RSVP_WRITER_S &io)
{
    auto tlv = RSVP_BeginPeerTlv(io, TLV_RMI_APPLY_SERVICE);
    for (uint32_t word : {1u, 6u})
        WIRE_U32(word);
}

void RSVP_EncSubscribeRouteTlv(RSVP_WRITER_S &out, uint32_t destination)
{
    const SUBSCRIBE_ROUTE_S route{.options = 10, .maskLength = RSVP_RMI_MASK_LENGTH, .destination = destination};
    auto tlv = RSVP_BeginPeerTlv(out, TLV_RMI_SUBSCRIBE_ROUTE);
    WireSubscribeRoute(out, route);
}

static void EncTlvs(RSVP_WRITER_S &out, const RSVP_CHANNEL_MSG_S &msg)
{
    RSVP_EncInstanceExtHeadTlv(out);
    if (msg.op == RSVP_RM_APPLY_SERVICE)
        RSVP_EncApplyServTlv(out);
    else
        RSVP_EncSubscribeRouteTlv(out, static_cast<const RSVP_RMI_USERDATA_S *>(msg.data)->route.destination);
}

// The bytes are written aside first: that tells their number, and leaves the buffer alone when they do not fit.
static uint32_t Encode(const RSVP_CHANNEL_MSG_S &msg, const RSVP_RMI_MSG_HEAD_S *head, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({msg.data, msg.buffer, msg.length, local}))
        return RSVP_ERR;
    uint8_t bytes[128];
    RSVP_WRITER_S out{bytes, bytes + sizeof(bytes), true};
    if (head) {
        RSVP_LENGTH_SCOPE_S whole(out, RSVP_PEER_MSG_FORM);
        RSVP_WireRmiHead(out, *head);
        EncTlvs(out, msg);
    } else {
        EncTlvs(out, msg);
    }
    auto length = static_cast<uint16_t>(out.next - bytes);
    if (length > msg.size) {
        RSVP_TRACE(RSVP_DBG_ERROR, "Buffer length not enough(Wanted:%d, but got:%d)", length, msg.size);
        return RSVP_NO_ROOM;
    }
    std::memcpy(msg.buffer, bytes, length);
    *msg.length = length;
    return RSVP_OK;
}

static uint32_t EncodeMsg(const RSVP_CHANNEL_MSG_S &msg, uint8_t type, uint8_t flags, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint16_t kRouteService = 9;
    const RSVP_RMI_MSG_HEAD_S head{.flags = flags,
                                   .type = type,
                                   .transNo = msg.number,
                                   .service = type == RSVP_RMI_MSG_APPLY_SERVICE ? uint16_t{0} : kRouteService,
                                   .topology = 1};
    return Encode(msg, &head, local);
}

uint32_t RSVP_EncRMApplyServMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncodeMsg(msg, RSVP_RMI_MSG_APPLY_SERVICE, RSVP_PEER_FLAG_REQUEST, local);
}

uint32_t RSVP_EncRMSubscribeMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncodeMsg(msg, RSVP_RMI_MSG_SUBSCRIBE, RSVP_PEER_FLAG_REQUEST, local);
}

uint32_t RSVP_EncRMUnsubscribeMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return EncodeMsg(msg, RSVP_RMI_MSG_UNSUBSCRIBE, RSVP_PEER_FLAG_REQUEST, local);
}

uint32_t RSVP_EncRMUpdateRspMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    uint32_t ret = EncodeMsg(msg, RSVP_RMI_MSG_UPDATE, RSVP_PEER_FLAG_REQUEST | RSVP_PEER_FLAG_RESPONSE, local);
    if (ret == RSVP_OK)
        RSVP_TRACE(RSVP_DBG_EVENT, "Send Rm sub update Msg ack, TransNo(%u), MsgLen(%u)", msg.number, *msg.length);
    return ret;
}

uint32_t RSVP_EncRMSubscribeTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    return Encode(msg, nullptr, local);
}

// Decoding

static constexpr size_t kRouteLeadSize = 28; // what the TLVs about a route begin with; of no use here

void RSVP_DecSubscribeRouteTlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value, RSVP_LOCAL_DATA_S *local)
{
    SUBSCRIBE_ROUTE_S subscribed;
    WireSubscribeRoute(value, subscribed);
    if (!value.ok)
        return;
    route->key = {subscribed.destination, RSVP_RMI_MASK_LENGTH};
    RSVP_TRACE(RSVP_DBG_PATH, "Decode subs route tlv:(desaddr: %x, masklen: %d).", route->key.destination,
               route->key.prefixLen);
}

void RSVP_DecCompActiveRtTlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value)
{
    RSVP_READER_S &io = value;
    WIRE_SKIP(kRouteLeadSize);
    WIRE_U32(route->activeFlags);
}

// Null when memory is short.
static const RSVP_ROUTE_HOP_S *AddNextHop(RSVP_RM_ROUTE_S *route, RSVP_READER_S io, RSVP_LOCAL_DATA_S *local)
{
    auto *hop = RSVP_New<RSVP_ROUTE_HOP_S>(RSVP_MEM_ROUTE, local);
    if (!hop) {
        route->lacksHops = true;
        return nullptr;
    }
    WIRE_U32(hop->outIfIndex);
    WIRE_U32(hop->nextHop);
    RSVP_ListPushFront(route->hopList, hop);
    return hop;
}

void RSVP_DecUpdateIIDNextHopIpTlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value, RSVP_LOCAL_DATA_S *local)
{
    constexpr size_t kEntrySize = 8;
    RSVP_TRACE(RSVP_DBG_PATH, "Decode update iid tlv:(hopnum: %d).", static_cast<int>(RSVP_Left(value) / kEntrySize));
    while (RSVP_Left(value) >= kEntrySize) {
        const RSVP_ROUTE_HOP_S *hop = AddNextHop(route, RSVP_Nested(value, kEntrySize), local);
        if (!hop)
            return;
        RSVP_TRACE(RSVP_DBG_PATH, "Decode update iid tlv:(outif: %d, nexthop: %x).", hop->outIfIndex, hop->nextHop);
    }
}

void RSVP_DecUpdateIIDTLFATlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value, RSVP_LOCAL_DATA_S *local)
{
    constexpr size_t kEntrySize = 20;
    RSVP_TRACE(RSVP_DBG_PATH, "Decode iid TLFA tlv hopnum = %d).", static_cast<int>(RSVP_Left(value) / kEntrySize));
    while (RSVP_Left(value) >= kEntrySize) {
        const RSVP_ROUTE_HOP_S *hop = AddNextHop(route, RSVP_Nested(value, kEntrySize), local);
        if (!hop)
            return;
        RSVP_TRACE(RSVP_DBG_PATH, "Decode iid TLFA tlv:(outif: %d, nexthop: %x).", hop->outIfIndex, hop->nextHop);
    }
}

void RSVP_DecUpdateIIDTlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PEER_TLV_S list;
    if (!RSVP_Pass(value, kRouteLeadSize) || !RSVP_NextPeerTlv(value, &list))
        return;
    if (list.type == TLV_RMI_NEXT_HOP_IP)
        RSVP_DecUpdateIIDNextHopIpTlv(route, list.value, local);
    else if (list.type == TLV_RMI_NEXT_HOP_TLFA)
        RSVP_DecUpdateIIDTLFATlv(route, list.value, local);
}

void RSVP_DecUpdateIIDExtTlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value, RSVP_LOCAL_DATA_S *local)
{
    RSVP_Pass(value, kRouteLeadSize);
    for (RSVP_PEER_TLV_S list; RSVP_NextPeerTlv(value, &list);)
        if (list.type == TLV_RMI_NEXT_HOP_IP)
            RSVP_DecUpdateIIDNextHopIpTlv(route, list.value, local);
}

void RSVP_DecRMSubsResultL2Tlv(RSVP_RM_ROUTE_S *route, const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    switch (tlv.type) {
    case TLV_RMI_SUBSCRIBE_ROUTE:
        return RSVP_DecSubscribeRouteTlv(route, tlv.value, local);
    case TLV_RMI_ACTIVE_ROUTE:
        return RSVP_DecCompActiveRtTlv(route, tlv.value);
    case TLV_RMI_UPDATE_IID:
        return RSVP_DecUpdateIIDTlv(route, tlv.value, local);
    case TLV_RMI_UPDATE_IID_EXT:
        return RSVP_DecUpdateIIDExtTlv(route, tlv.value, local);
    default:
        return;
    }
}

void RSVP_DecRMSubsResultTlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value, RSVP_LOCAL_DATA_S *local)
{
    for (RSVP_PEER_TLV_S tlv; RSVP_NextPeerTlv(value, &tlv);)
        RSVP_DecRMSubsResultL2Tlv(route, tlv, local);
}
