// The request TLVs of the tunnel manager, decoded into message records. What a failing decoder leaves in the record is
// freed with the record.
#pragma once
#include "basic/tunnel/rsvp_bas_tem_msg.h"
#include "include/rsvp_type_msg.h"

// The LSP key that every request begins with, zero-filled when it is cut short. Returns what follows it; not ok then.
RSVP_READER_S RSVP_ReadTemLspKey(const RSVP_PEER_TLV_S &tlv, RSVP_P2P_LSP_KEY_S &key);

// Create, into a Path; then its sub-TLVs.
uint32_t RSVP_DecTlvSubCreateLsp(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvSubCreateLspForDefault(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvSessionAttr(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
void RSVP_TlvSessionAttrPathMsgFill(const RSVP_SESSION_ATTR_S &attr, const uint8_t *name, RSVP_COMM_MSG_S *msg,
                                    RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvDsteBandwidth(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvFastReroute(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvBandwidthExt(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvPathCheck(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTEMSrvPriTlv(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvCtlInfo(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvDiagnoseInfo(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);

// A P2MP sub-group with its leaves, into an empty list. A refused one leaves the list empty.
uint32_t RSVP_TEMRSVPI_DecTlvSubGroupID(const RSVP_PEER_TLV_S &tlv, RSVP_SENDER_TEMPLATE_KEY_S &sender,
                                        RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> &s2lList, RSVP_OBJECT_SET_S &objects,
                                        RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TEMRSVPI_DecTlvS2lSubLSP(const RSVP_PEER_TLV_S &tlv, RSVP_LIST_S<RSVP_S2L_DESC_NODE_S> &s2lList,
                                       RSVP_OBJECT_SET_S &objects, RSVP_LOCAL_DATA_S *local);
// For a request that concerns one leaf: the key of the first, and how many the sub-group has.
uint32_t RSVP_DecodeOneLeafForTem(const RSVP_PEER_TLV_S &tlv, RSVP_S2L_SUB_LSP_KEY_S &leaf, uint32_t &leafCount,
                                  RSVP_LOCAL_DATA_S *local);

// Resv, filled from the PSB that the request names. The second leaves '*psb' null when there is none.
uint32_t RSVP_DecTlvSubSndResv(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvRequstAttrSndResv(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_PSB_S **psb,
                                      RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvPathErr(const RSVP_PEER_TLV_S &tlv, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);

// Layouts that reports have too.

// The name follows, padded to a multiple of 4.
void RSVP_WireTemSessionAttr(auto &io, auto &attr)
{
    WIRE_U8(attr.setupPriority);
    WIRE_U8(attr.holdingPriority);
    WIRE_U8(attr.flags);
    WIRE_SKIP(1);
    WIRE_U8(attr.nameLength);
    WIRE_SKIP(3);
    WIRE_U32(attr.includeAny);
    WIRE_U32(attr.includeAll);
    WIRE_U32(attr.excludeAny);
}
inline size_t RSVP_TemNamePadding(const RSVP_SESSION_ATTR_S &attr)
{
    return (4u - attr.nameLength % 4u) % 4u;
}

void RSVP_WireTemPathCheck(auto &io, auto &check)
{
    WIRE_U32(check.left);
    WIRE_U32(check.right);
    WIRE_SKIP(1);
    WIRE_U8(check.type);
    WIRE_SKIP(2);
}

// The leaves follow, a TLV each.
void RSVP_WireTemSubGroup(auto &io, auto &key)
{
    WIRE_U32(key.subGroupOrigId);
    WIRE_SKIP(2);
    WIRE_U16(key.subGroupId);
}
