// The values of the TLVs that RSVP sends to the label switching controller, each with its field list. The same list
// writes a TLV and tells its size.
#pragma once
#include "basic/label/rsvp_bas_encdec_lsci.h"
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_type_object.h"

// Keys

struct RSVP_LSCI_P2P_KEY_S : RSVP_LSCI_LSP_KEY_S {
};
void RSVP_WireLsciValue(auto &io, const RSVP_LSCI_P2P_KEY_S &key)
{
    RSVP_WireLsciP2pKey(io, key);
}

struct RSVP_LSCI_P2MP_KEY_S : RSVP_LSCI_LSP_KEY_S {
};
void RSVP_WireLsciValue(auto &io, const RSVP_LSCI_P2MP_KEY_S &key)
{
    RSVP_WireLsciP2mpKey(io, key);
}

void RSVP_WireLsciValue(auto &io, const RSVP_LSCI_SUB_LSP_KEY_S &key)
{
    RSVP_WireLsciSubLspKey(io, key);
}

struct RSVP_LSCI_LEAF_S {
    uint8_t lsrRole;
    uint32_t leafDest;
};
void RSVP_WireLsciValue(auto &io, const RSVP_LSCI_LEAF_S &leaf)
{
    WIRE_U8(leaf.lsrRole);
    WIRE_SKIP(3);
    WIRE_U32(leaf.leafDest);
}

// What the TLV of a reservation or connection begins with.
struct RSVP_LSCI_RESERVE_S {
    uint32_t transNo;
    uint8_t lsrRole;
    uint8_t crcErrFlag;
};
void RSVP_WireLsciValue(auto &io, const RSVP_LSCI_RESERVE_S &reserve)
{
    WIRE_U32(reserve.transNo);
    WIRE_U8(reserve.lsrRole);
    WIRE_U8(reserve.crcErrFlag);
    WIRE_SKIP(2);
}

// Segments

enum RSVP_LSCI_DIRECTION : uint8_t {
    RSVP_LSCI_FORWARD = 0,
    RSVP_LSCI_REVERSE = 1, // of a bidirectional GMPLS LSP (RFC 3473 3)
};

struct RSVP_LSCI_IN_SEGMENT_S {
    uint8_t direction;
    uint8_t ucInsegmentFlag; // 1 while a P2MP traffic operation is active
    uint32_t stPrevHop;
    uint32_t uiInIfIndex;
    uint32_t uiLabel;
};
void RSVP_WireLsciValue(auto &io, const RSVP_LSCI_IN_SEGMENT_S &segment)
{
    WIRE_U8(segment.direction);
    WIRE_U8(segment.ucInsegmentFlag);
    WIRE_SKIP(2);
    WIRE_U32(segment.stPrevHop);
    WIRE_U32(segment.uiInIfIndex);
    WIRE_U32(segment.uiLabel);
    WIRE_SKIP(4);
}

enum : uint8_t { // protectRole
    RSVP_LSCI_ROLE_PLAIN = 0,
    RSVP_LSCI_ROLE_DETOUR = 1,     // a detour that passes this router
    RSVP_LSCI_ROLE_PLR_DETOUR = 2, // the detour that begins here
    RSVP_LSCI_ROLE_PLR_IN_USE = 6, // the same while it carries the traffic
};
struct RSVP_LSCI_OUT_SEGMENT_S {
    uint8_t direction;
    bool isBandwidthOnly; // a release that leaves the label
    uint32_t uiMtu;
    uint32_t outifindex;
    uint32_t nexthop;
    uint32_t outlabel;
    uint8_t protectRole;
};
void RSVP_WireLsciValue(auto &io, const RSVP_LSCI_OUT_SEGMENT_S &segment)
{
    WIRE_U8(segment.direction);
    WIRE_U8(segment.isBandwidthOnly);
    WIRE_SKIP(2);
    WIRE_U32(segment.uiMtu);
    WIRE_U32(segment.outifindex);
    WIRE_U32(segment.nexthop);
    WIRE_U32(segment.outlabel);
    WIRE_U8(segment.protectRole);
    WIRE_SKIP(3);
}

// Attributes

inline constexpr uint8_t RSVP_LSCI_CLASS_TYPES = 8;
struct RSVP_LSCI_SUB_DSTE_BW_S {
    uint8_t classTypeMask;
    uint8_t count;                        // at least 1: without any bandwidth a single zero is sent
    uint32_t kbps[RSVP_LSCI_CLASS_TYPES]; // one for each bit of the mask
};
void RSVP_WireLsciValue(auto &io, const RSVP_LSCI_SUB_DSTE_BW_S &bandwidth)
{
    WIRE_U8(bandwidth.classTypeMask);
    WIRE_SKIP(3);
    for (uint8_t i = 0; i < bandwidth.count; i++)
        WIRE_U32(bandwidth.kbps[i]);
}

enum : uint8_t { // style
    RSVP_LSCI_STYLE_UNKNOWN = 0,
    RSVP_LSCI_STYLE_FF = 1,
    RSVP_LSCI_STYLE_SE = 2,
};
struct RSVP_LSCI_DSTE_BW_S { // followed by the sub-TLV of the bandwidths
    uint8_t setupPriority;
    uint8_t holdingPriority;
    uint8_t style;
    uint32_t excludeAny;
    uint32_t includeAny;
    uint32_t includeAll;
};
void RSVP_WireLsciValue(auto &io, const RSVP_LSCI_DSTE_BW_S &dste)
{
    WIRE_U8(dste.setupPriority);
    WIRE_U8(dste.holdingPriority);
    WIRE_U8(dste.style);
    WIRE_SKIP(1);
    WIRE_U32(dste.excludeAny);
    WIRE_U32(dste.includeAny);
    WIRE_U32(dste.includeAll);
    WIRE_SKIP(12);
}

void RSVP_WireLsciValue(auto &io, const RSVP_BW_EXT_S &bwExt)
{
    WIRE_U32(bwExt.pir);
    WIRE_U32(bwExt.cbs);
    WIRE_U32(bwExt.pbs);
}

struct RSVP_LSCI_FRR_INFO_S {
    uint8_t frrRequest;  // RSVP_LSC_FRR_
    uint32_t outIfIndex; // the protected hop
    uint32_t nextHop;
    uint32_t mergePointLabel;
    uint32_t bypassDest;
    uint16_t bypassTunnelId;
    uint32_t bypassSource;
};
void RSVP_WireLsciValue(auto &io, const RSVP_LSCI_FRR_INFO_S &frr)
{
    WIRE_U8(frr.frrRequest);
    WIRE_SKIP(3);
    WIRE_U32(frr.outIfIndex);
    WIRE_U32(frr.nextHop);
    WIRE_U32(frr.mergePointLabel);
    WIRE_U32(frr.bypassDest);
    WIRE_SKIP(2);
    WIRE_U16(frr.bypassTunnelId);
    WIRE_U32(frr.bypassSource);
}

// A single number, at the front of a word.
template <class Number> struct RSVP_LSCI_NUMBER_S {
    Number value;
};
template <class Number> void RSVP_WireLsciValue(auto &io, const RSVP_LSCI_NUMBER_S<Number> &number)
{
    WireUint<sizeof(Number)>(io, "value", number.value);
    WIRE_SKIP(sizeof(uint32_t) - sizeof(Number));
}

template <class Value> void RSVP_WriteLsciTlv(RSVP_WRITER_S &out, uint16_t type, const Value &value)
{
    auto tlv = RSVP_BeginPeerTlv(out, type);
    RSVP_WireLsciValue(out, value);
}

// Header included.
template <class Value> uint32_t RSVP_LsciTlvSize(const Value &value = {})
{
    RSVP_SIZER_S sizer{RSVP_PEER_TLV_HEAD_SIZE};
    RSVP_WireLsciValue(sizer, value);
    return static_cast<uint32_t>(sizer.size);
}
