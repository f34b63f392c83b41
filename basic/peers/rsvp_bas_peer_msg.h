// The outer form of the messages exchanged with the tunnel manager, the label switching controller, the standby and the
// other instances: a 12-byte header, then TLVs without padding. A TLV's value may hold further TLVs.
//
//   RSVP_WRITER_S out{buffer, buffer + size, true};          RSVP_PEER_MSG_HEAD_S head;
//   {                                                        RSVP_READER_S tlvs = RSVP_OpenPeerMsg(msg, size, &head);
//       auto msg = RSVP_BeginPeerRequest(out, type, number); RSVP_PEER_TLV_S tlv;
//       auto tlv = RSVP_BeginPeerTlv(out, kTlvKey);          while (RSVP_NextPeerTlv(tlvs, &tlv))
//       RSVP_WireLeafKey(out, key);                              Handle(tlv.type, tlv.value);
//   } // both lengths are filled in here                     return tlvs.ok ? RSVP_OK : RSVP_ERR;
//   return out.ok ? RSVP_OK : RSVP_NO_ROOM;
#pragma once
#include "include/rsvp_wire.h"

inline constexpr uint16_t RSVP_PEER_HEAD_SIZE = 12;
inline constexpr uint16_t RSVP_PEER_TLV_HEAD_SIZE = 4;
inline constexpr uint8_t RSVP_PEER_FLAG_REQUEST = 0x01;
inline constexpr uint8_t RSVP_PEER_FLAG_RESPONSE = 0x80;

struct RSVP_PEER_MSG_HEAD_S {
    uint16_t length; // of the whole message
    uint8_t flags;   // RSVP_PEER_FLAG_
    uint8_t type;
    uint32_t number; // sequence or transaction number; a response carries that of its request
    uint32_t reserved;
};
struct RSVP_PEER_TLV_HEAD_S {
    uint16_t type;
    uint16_t length; // of the value
};

void RSVP_WirePeerHead(auto &io, auto &head)
{
    WIRE_U16(head.length);
    WIRE_U8(head.flags);
    WIRE_U8(head.type);
    WIRE_U32(head.number);
    WIRE_U32(head.reserved);
}
void RSVP_WirePeerTlvHead(auto &io, auto &head)
{
    WIRE_U16(head.type);
    WIRE_U16(head.length);
}

// An operation names a message on a reliable channel: message type, type of the first TLV, and the response bit.
constexpr uint32_t RSVP_PeerOp(uint32_t msgType, uint32_t tlvType)
{
    return (msgType & 0xFF) << 16 | tlvType;
}
constexpr uint8_t RSVP_OpMsgType(uint32_t op)
{
    return static_cast<uint8_t>(op >> 16);
}
constexpr uint16_t RSVP_OpTlvType(uint32_t op)
{
    return static_cast<uint16_t>(op);
}

// Writing

inline constexpr RSVP_PART_FORM_S RSVP_PEER_MSG_FORM{RSVP_PEER_HEAD_SIZE, 0, 2, 0, 1};

// A message or TLV that is being written: its length is filled in when the scope ends.
struct [[nodiscard]] RSVP_PEER_SCOPE_S : RSVP_LENGTH_SCOPE_S {
    RSVP_PEER_SCOPE_S(RSVP_WRITER_S &writer, const RSVP_PEER_MSG_HEAD_S &head)
        : RSVP_LENGTH_SCOPE_S(writer, RSVP_PEER_MSG_FORM)
    {
        RSVP_WirePeerHead(writer, head);
    }
    RSVP_PEER_SCOPE_S(RSVP_WRITER_S &writer, const RSVP_PEER_TLV_HEAD_S &head)
        : RSVP_LENGTH_SCOPE_S(writer, RSVP_PEER_TLV_FORM)
    {
        RSVP_WirePeerTlvHead(writer, head);
    }
};

inline RSVP_PEER_SCOPE_S RSVP_BeginPeerRequest(RSVP_WRITER_S &out, uint8_t type, uint32_t number)
{
    return {out, RSVP_PEER_MSG_HEAD_S{.flags = RSVP_PEER_FLAG_REQUEST, .type = type, .number = number}};
}
inline RSVP_PEER_SCOPE_S RSVP_BeginPeerResponse(RSVP_WRITER_S &out, uint8_t type, uint32_t number)
{
    return {out, RSVP_PEER_MSG_HEAD_S{.flags = RSVP_PEER_FLAG_RESPONSE, .type = type, .number = number}};
}
inline RSVP_PEER_SCOPE_S RSVP_BeginPeerTlv(RSVP_WRITER_S &out, uint16_t type)
{
    return {out, RSVP_PEER_TLV_HEAD_S{.type = type}};
}
inline void RSVP_WritePeerWordTlv(RSVP_WRITER_S &io, uint16_t type, uint32_t value)
{
    auto tlv = RSVP_BeginPeerTlv(io, type);
    WIRE_U32(value);
}

// Reading

// Reads the header and returns a reader over the TLVs. It is not 'ok' when the message does not fit into 'size' bytes.
inline RSVP_READER_S RSVP_OpenPeerMsg(const uint8_t *msg, size_t size, RSVP_PEER_MSG_HEAD_S *head)
{
    RSVP_READER_S in{msg, msg + size, true};
    RSVP_WirePeerHead(in, *head);
    if (!in.ok || head->length < RSVP_PEER_HEAD_SIZE)
        return {nullptr, nullptr, false};
    return RSVP_Nested(in, head->length - size_t{RSVP_PEER_HEAD_SIZE});
}

// For a message from the receive dispatch, which has held the length field against what was delivered.
inline RSVP_READER_S RSVP_OpenPeerMsg(const uint8_t *msg, RSVP_PEER_MSG_HEAD_S *head)
{
    return RSVP_OpenPeerMsg(msg, static_cast<size_t>(msg[0] << 8 | msg[1]), head);
}

inline RSVP_PEER_MSG_HEAD_S RSVP_PeerMsgHead(const uint8_t *msg)
{
    RSVP_PEER_MSG_HEAD_S head;
    RSVP_OpenPeerMsg(msg, &head);
    return head;
}

// Runs a field list of up to 160 bytes over a value that may be shorter: what is missing reads as zeros.
//   RSVP_ReadPadded(tlv.value, [&](auto &io) { RSVP_WireP2pLspKey(io, key); });
void RSVP_ReadPadded(const RSVP_READER_S &value, auto fields)
{
    uint8_t padded[160] = {};
    if (size_t size = RSVP_Left(value); size != 0)
        std::memcpy(padded, value.next, size < sizeof(padded) ? size : sizeof(padded));
    RSVP_READER_S io{padded, padded + sizeof(padded), true};
    fields(io);
}

struct RSVP_PEER_TLV_S {
    uint16_t type;
    uint16_t length;
    RSVP_READER_S value; // cut to 'length'
};

// False at the end of the TLVs. A TLV that does not fit what is left ends the walk too, and fails the reader.
inline bool RSVP_NextPeerTlv(RSVP_READER_S &in, RSVP_PEER_TLV_S *tlv)
{
    if (!in.ok || RSVP_Left(in) == 0)
        return false;
    RSVP_WirePeerTlvHead(in, *tlv);
    tlv->value = RSVP_Nested(in, tlv->length);
    return in.ok;
}

// The same for nested TLVs whose values are whole words, at least one. 'tlv->length' tells a length that was refused.
inline bool RSVP_NextPeerWordTlv(RSVP_READER_S &in, RSVP_PEER_TLV_S *tlv)
{
    if (!RSVP_NextPeerTlv(in, tlv))
        return false;
    in.ok = tlv->length != 0 && tlv->length % 4 == 0;
    return in.ok;
}
