// The messages exchanged with the IPv4 route manager (RM). They have a header of their own, of 20 bytes, and then TLVs
// in the form that the other peers use.
#pragma once
#include "basic/peers/rsvp_bas_mmgr.h"
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_type_route_subs.h"

enum : uint8_t { // message types
    RSVP_RMI_MSG_APPLY_SERVICE = 12,
    RSVP_RMI_MSG_SUBSCRIBE = 14,
    RSVP_RMI_MSG_UNSUBSCRIBE = 15,
    RSVP_RMI_MSG_UPDATE = 19,
};
enum : uint16_t {
    TLV_RMI_INSTANCE_EXT_HEAD = 1,
    TLV_RMI_APPLY_SERVICE = 4,
    TLV_RMI_ACTIVE_ROUTE = 9,
    TLV_RMI_NEXT_HOP_IP = 17,
    TLV_RMI_SUBSCRIBE_ROUTE = 32,
    TLV_RMI_SUBSCRIBE_RESULT = 33,
    TLV_RMI_UPDATE_IID = 40,    // holds one list of next hops
    TLV_RMI_NEXT_HOP_TLFA = 66, // next hops with a repair path each
    TLV_RMI_UPDATE_IID_EXT = 73,
};
inline constexpr uint8_t RSVP_RMI_MASK_LENGTH = 32; // RSVP subscribes to addresses, whatever the prefix in an ERO

struct RSVP_RMI_MSG_HEAD_S {
    uint16_t length; // of the whole message
    uint8_t flags;   // RSVP_PEER_FLAG_
    uint8_t type;
    uint32_t transNo;
    uint16_t service; // 0 while applying for it
    uint16_t result;  // of the application
    uint32_t topology;
};
void RSVP_WireRmiHead(auto &io, auto &head)
{
    WIRE_U16(head.length);
    WIRE_U8(head.flags);
    WIRE_U8(head.type);
    WIRE_U32(head.transNo);
    WIRE_U16(head.service);
    WIRE_U16(head.result);
    WIRE_SKIP(4);
    WIRE_U32(head.topology);
}

// Writers for the rows of the channel, whose entry is an RSVP_RMI_USERDATA_S. RSVP_NO_ROOM when it does not fit.
uint32_t RSVP_EncRMApplyServMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncRMSubscribeMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncRMUnsubscribeMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncRMUpdateRspMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncRMSubscribeTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local); // without a header

void RSVP_EncInstanceExtHeadTlv(RSVP_WRITER_S &io);
void RSVP_EncSubscribeRouteTlv(RSVP_WRITER_S &out, uint32_t destination);
void RSVP_EncApplyServTlv(RSVP_WRITER_S &io);

// What the RM tells of one destination.
struct RSVP_RM_ROUTE_S {
    RSVP_ROUTE_SUBS_KEY_S key;             // prefix length 0 until a destination has been decoded
    RSVP_LIST_S<RSVP_ROUTE_HOP_S> hopList; // owned; the last one of the message first
    uint32_t activeFlags;
    bool lacksHops; // for want of memory
};

// Each takes the value of its TLV and adds to 'route'. One that is too short for its fields adds nothing.
void RSVP_DecRMSubsResultTlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value, RSVP_LOCAL_DATA_S *local);
void RSVP_DecRMSubsResultL2Tlv(RSVP_RM_ROUTE_S *route, const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
void RSVP_DecSubscribeRouteTlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value, RSVP_LOCAL_DATA_S *local);
void RSVP_DecCompActiveRtTlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value);
void RSVP_DecUpdateIIDTlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value, RSVP_LOCAL_DATA_S *local);
void RSVP_DecUpdateIIDExtTlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value, RSVP_LOCAL_DATA_S *local);
void RSVP_DecUpdateIIDNextHopIpTlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value, RSVP_LOCAL_DATA_S *local);
void RSVP_DecUpdateIIDTLFATlv(RSVP_RM_ROUTE_S *route, RSVP_READER_S value, RSVP_LOCAL_DATA_S *local);
