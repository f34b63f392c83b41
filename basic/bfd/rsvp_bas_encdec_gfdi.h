// The messages exchanged with fault detection: an 8-byte header, then TLVs.
#pragma once
#include "basic/peers/rsvp_bas_mmgr.h"
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_type_bfd.h"

enum : uint8_t { // message types; the peer's own requests are the last two
    RSVP_GFDI_REGISTER = 1,
    RSVP_GFDI_SUBSCRIBE = 2,
    RSVP_GFDI_UNSUBSCRIBE = 3,
    RSVP_GFDI_NOTIFY = 4,
    RSVP_GFDI_INFO_COMPLETE = 6,
};
enum : uint16_t {
    RSVP_GFDI_TLV_REGISTER = 1,
    RSVP_GFDI_TLV_SESSION = 3,
};
enum : uint32_t { // operations on the channel
    RSVP_GFDI_OP_REGISTER = RSVP_PeerOp(RSVP_GFDI_REGISTER, 0),
    RSVP_GFDI_OP_SUBSCRIBE = RSVP_PeerOp(RSVP_GFDI_SUBSCRIBE, RSVP_GFDI_TLV_SESSION),
    RSVP_GFDI_OP_UNSUBSCRIBE = RSVP_PeerOp(RSVP_GFDI_UNSUBSCRIBE, RSVP_GFDI_TLV_SESSION),
    RSVP_GFDI_OP_NOTIFY_ACK = MMGR_RESPONSE | RSVP_PeerOp(RSVP_GFDI_NOTIFY, 0),
    RSVP_GFDI_OP_INFO_COMPLETE_ACK = MMGR_RESPONSE | RSVP_PeerOp(RSVP_GFDI_INFO_COMPLETE, 0),
};

struct RSVP_GFDI_HEAD_S {
    uint16_t length; // of the whole message
    uint8_t flags;   // RSVP_PEER_FLAG_RESPONSE
    uint8_t type;
    uint32_t number;
};
void RSVP_WireGfdiHead(auto &io, auto &head)
{
    WIRE_U16(head.length);
    WIRE_U8(head.flags);
    WIRE_U8(head.type);
    WIRE_U32(head.number);
}

void RSVP_WireGfdiSession(auto &io, auto &session)
{
    WIRE_U32(session.result);
    WIRE_U32(session.destination);
    WIRE_U32(session.source);
    WIRE_U32(session.ifIndex);
    WIRE_U32(session.reserved);
    WIRE_U32(session.vrId);
    WIRE_U32(session.state);
    WIRE_U32(session.stateInfo);
    WIRE_SKIP(4);
    WIRE_U16(session.cbitFlag);
    WIRE_SKIP(2);
}

// For a message whose length field has been held against what was delivered. Returns a reader over its TLVs, which is
// not 'ok' when the message is shorter than its header.
RSVP_READER_S RSVP_OpenGfdiMsg(const uint8_t *msg, RSVP_GFDI_HEAD_S *head);
RSVP_GFDI_HEAD_S RSVP_GfdiMsgHead(const uint8_t *msg);
// What a short value lacks reads as zeros.
uint32_t RSVP_DecTlvGfdIpv4(const RSVP_PEER_TLV_S &tlv, RSVP_GFD_SESSION_S *session, RSVP_LOCAL_DATA_S *local);

// Each writes the entry of the channel that 'info' names. RSVP_NO_ROOM when the buffer is too short.
using RSVP_GFDI_PACK_INFO_S = RSVP_CHANNEL_MSG_S;
uint32_t RSVP_PackGfdiMsgRegister(const RSVP_GFDI_PACK_INFO_S &info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PackGfdiMsgSubs(const RSVP_GFDI_PACK_INFO_S &info, RSVP_LOCAL_DATA_S *local); // and unsubscribe
uint32_t RSVP_PackGfdiTlvSubs(const RSVP_GFDI_PACK_INFO_S &info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PackGfdiMsgNotify(const RSVP_GFDI_PACK_INFO_S &info, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_PackGfdiMsgInfoComplete(const RSVP_GFDI_PACK_INFO_S &info, RSVP_LOCAL_DATA_S *local);

void RSVP_EncodeMsgGfdiRegister(RSVP_WRITER_S &io, const RSVP_GFDI_PACK_INFO_S &info, RSVP_LOCAL_DATA_S *local);
void RSVP_EncodeMsgGfdiSubsIpv4(RSVP_WRITER_S &out, const RSVP_GFDI_PACK_INFO_S &info,
                                const RSVP_GFD_SESSION_S &session, RSVP_LOCAL_DATA_S *local);
void RSVP_EncodeTlvGfdiSubsIpv4(RSVP_WRITER_S &out, const RSVP_GFD_SESSION_S &session, RSVP_LOCAL_DATA_S *local);
