// The messages of the label switching controller (LSC): the codes and key layouts that both directions share, and the
// decoders of what it sends. The decoders take no decision; scheduler/rsvp_sch_lsci does.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_slist.h"
#include "include/rsvp_type_key.h"

enum : uint8_t { // message types
    RSVP_LSCI_MSG_REGISTER = 2,
    RSVP_LSCI_MSG_RESERVE = 3,
    RSVP_LSCI_MSG_CONNECT = 4,
    RSVP_LSCI_MSG_RELEASE = 5,
    RSVP_LSCI_MSG_FRR = 6,
    RSVP_LSCI_MSG_PREEMPT = 7,
    RSVP_LSCI_MSG_UPDATE = 9,
    RSVP_LSCI_MSG_DELETE_LEAF = 10,
    RSVP_LSCI_MSG_SMOOTH_REQUEST = 11,
    RSVP_LSCI_MSG_BATCH_REQUEST = 12, // a verification
    RSVP_LSCI_MSG_BATCH_BEGIN = 13,
    RSVP_LSCI_MSG_BATCH_END = 14,
    RSVP_LSCI_MSG_BATCH_UPDATE = 15,
    RSVP_LSCI_MSG_NOTIFY = 19,
    LSCI_MSF_NULL = 20,
    RSVP_LSCI_MSG_BC_MODEL = 47,
    RSVP_LSCI_MSG_CLASS_MAPPING = 48,
};

enum : uint16_t {
    TLV_LSCI_P2P_LSP_KEY = 4,
    TLV_LSCI_P2MP_LSP_KEY = 5,
    TLV_LSCI_P2MP_SUB_LSP_KEY = 6,
    TLV_LSCI_DSTE_BW = 9,
    TLV_LSCI_FRR_INFO = 12,
    TLV_LSCI_RESERVE_LSP_XC = 22,
    TLV_LSCI_MPLS_IN_LSP_INFO = 23,
    TLV_LSCI_MPLS_OUT_LSP_INFO = 24,
    TLV_LSCI_RESERVE_RSP = 29,
    TLV_LSCI_RELEASE_LSP_XC = 30,
    TLV_LSCI_FRR_LSP_XC = 31,
    TLV_LSCI_P2P_PREEMPT_LSP_XC_S = 32,
    TLV_LSCI_P2MP_LEAF = 36,
    TLV_LSCI_UPDATE_LSP_XC = 39,
    TLV_LSCI_REQUEST_ACK = 42,
    TLV_LSCI_BATCH_UPDATE_LSP = 43,
    TLV_LSCI_LSP_ERROR = 45,
    TLV_LSCI_MISORDER = 59,
    TLV_LSCI_UNUSED_EVENT = 60, // decoded, but nothing is done about it
    TLV_LSCI_REGISTER_ERROR = 63,
    TLV_LSCI_BATCH_END_SN = 64,
    TLV_LSCI_SUB_DSTE_BW = 65,
    TLV_LSCI_DELETE_P2MP_LEAF = 66,
    TLV_LSCI_GMPLS_P2P_LSP_KEY = 72,
    TLV_LSCI_P2MP_PREEMPT_LSP_XC_S = 73,
    TLV_LSCI_CRC_ERR_LSP_INFO = 82,
    TLV_LSCI_REGISTER_RESULT = 106,
    TLV_LSCI_GMPLS_LABEL_REQUEST = 125,
    TLV_LSCI_GMPLS_SUGGEST_LABEL = 126,
    TLV_LSCI_BW_EXT = 127,
    TLV_LSCI_TOKEN_EXCEED = 149,
    TLV_LSCI_ATTRIBUTE_FLAG = 157,
    TLV_LSCI_DROP_PACKET_INFO = 188,
};

// An LSP as the LSC names it, in key TLVs and in preemption lists.
struct RSVP_LSCI_LSP_KEY_S {
    uint32_t destination; // tunnel end point, or P2MP identifier
    uint16_t lspId;
    uint16_t tunnelId;
    uint32_t tunnelExtId;
    uint32_t sender;
    uint32_t xcIndex; // P2P only: 0 for the main cross-connect, else that of a detour
};
void RSVP_WireLsciP2mpKey(auto &io, auto &key)
{
    WIRE_U32(key.destination);
    WIRE_U16(key.lspId);
    WIRE_U16(key.tunnelId);
    WIRE_U32(key.tunnelExtId);
    WIRE_U32(key.sender);
}
void RSVP_WireLsciP2pKey(auto &io, auto &key)
{
    RSVP_WireLsciP2mpKey(io, key);
    WIRE_U32(key.xcIndex);
}

struct RSVP_LSCI_SUB_LSP_KEY_S {
    uint8_t lsrRole;
    RSVP_S2L_SUB_LSP_KEY_S subLsp;
};
void RSVP_WireLsciSubLspKey(auto &io, auto &key)
{
    WIRE_U8(key.lsrRole);
    WIRE_SKIP(1);
    WIRE_U16(key.subLsp.subGroupId);
    WIRE_U32(key.subLsp.subGroupOrigId);
    WIRE_U32(key.subLsp.leafDest);
}

enum : uint16_t { // which of RSVP's messages came out of order
    RSVP_LSCI_MISORDER_BATCH = 15,
    RSVP_LSCI_MISORDER_REALTIME = 20,
};

enum : uint16_t { // results of a reservation or connection
    RSVP_LSC_RESULT_DONE = 1,
    RSVP_LSC_RESULT_PREEMPTING = 3,  // ask again when the preemption is over
    RSVP_LSC_RESULT_DELETE_LSP = 10, // the LSP cannot be kept
    RSVP_LSC_RESULT_PID_CHANGED = 54,
    RSVP_LSC_RESULT_PARTLY_FAILED = 68, // each segment has a result of its own
    RSVP_LSC_RESULT_SMOOTHING = 72,     // ask again in a moment
};

// One segment of an answer; all zero when the answer has none.
struct RSVP_LSCI_SEGMENT_RSP_S {
    uint16_t status;
    uint16_t result;     // RSVP_LSC_RESULT_
    uint32_t label;      // in-segment: the label to give upstream, or the upstream label of a GMPLS LSP
    uint32_t dataLinkId; // in-segment of a GMPLS LSP: the local identifier
};
// The answer to one reserve or connect request.
struct RSVP_LSCI_RESERVE_RSP_S {
    uint32_t transNo; // of the request
    uint16_t result;  // RSVP_LSC_RESULT_
    uint32_t newPid;  // with RSVP_LSC_RESULT_PID_CHANGED
    uint32_t xcIndex;
    RSVP_LSCI_SEGMENT_RSP_S inSegment;  // its result is that of the label
    RSVP_LSCI_SEGMENT_RSP_S outSegment; // its result is that of the bandwidth
    uint32_t suggestedLabel;
};

// An LSP that a notify event names.
struct RSVP_LSCI_EVENT_KEY_S {
    RSVP_S2L_LEAF_KEY_S leafKey;
    uint32_t xcIndex;
};

struct RSVP_LSCI_PREEMPTED_S {
    SLL_NODE listNode;
    RSVP_LSCI_LSP_KEY_S lsp;
    uint32_t outIfIndex; // P2MP: the leaves behind this interface are preempted
};
// A decoded preemption or notify event, cleared by the caller. RSVP_FREELscCommMsg frees what it owns.
struct RSVP_LSC_COMM_MSG_S {
    uint16_t eventType; // of the first TLV; 0 when that is unknown
    uint16_t misorderKind;
    RSVP_SLIST_S<RSVP_LSCI_PREEMPTED_S> p2pPreempted; // owned, as the next
    RSVP_SLIST_S<RSVP_LSCI_PREEMPTED_S> p2mpPreempted;
};

// 'msg' begins with the header, whose length has been held against what was delivered.
uint32_t RSVP_DecLscMsg(const uint8_t *msg, RSVP_LSC_COMM_MSG_S *decoded, RSVP_LOCAL_DATA_S *local);
void RSVP_FREELscCommMsg(RSVP_LSC_COMM_MSG_S *decoded, RSVP_LOCAL_DATA_S *local);
// RSVP_OK when the message names at least one LSP.
uint32_t RSVP_DecLscPreemptMsg(const uint8_t *msg, RSVP_LSC_COMM_MSG_S *decoded, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvP2pPreempt(RSVP_PEER_TLV_S tlv, RSVP_LSC_COMM_MSG_S *decoded, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlvP2mpPreempt(RSVP_PEER_TLV_S tlv, RSVP_LSC_COMM_MSG_S *decoded, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DecLscNotifyEventMsg(const uint8_t *msg, RSVP_LSC_COMM_MSG_S *decoded, RSVP_LOCAL_DATA_S *local);
// One TLV of the event into a cleared key, which stays so when the TLV names no LSP.
void RSVP_DecLscNotifyErrLspMsg(RSVP_PEER_TLV_S tlv, RSVP_LSCI_EVENT_KEY_S *key, RSVP_LOCAL_DATA_S *local);
void RSVP_DecLscNotifyTokenExceedMsg(RSVP_PEER_TLV_S tlv, RSVP_LSCI_EVENT_KEY_S *key, RSVP_LOCAL_DATA_S *local);

// 0 when the registration was accepted.
uint32_t RSVP_DecLscRegisterRspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
// One TLV of an answer to reservations or connections, into a cleared record. RSVP_ERR for a TLV of another type.
uint32_t RSVP_DecLscReserveRspMsg(RSVP_PEER_TLV_S tlv, RSVP_LSCI_RESERVE_RSP_S *answer, RSVP_S2L_LEAF_KEY_S *leafKey,
                                  RSVP_LOCAL_DATA_S *local);

// A key TLV that is too short reads as if zeros followed.
void RSVP_DecTlvLsciP2pLspKey(const RSVP_PEER_TLV_S &tlv, RSVP_LSCI_EVENT_KEY_S *key);
void RSVP_DecTlvLsciP2mpLspKey(const RSVP_PEER_TLV_S &tlv, RSVP_LSCI_EVENT_KEY_S *key);
void RSVP_DecTlvLsciP2mpSubLspKey(const RSVP_PEER_TLV_S &tlv, RSVP_LSCI_EVENT_KEY_S *key);
void RSVP_LSCI_FillP2pLspKey(const RSVP_LSCI_LSP_KEY_S &lsp, RSVP_S2L_LEAF_KEY_S *leafKey);
void RSVP_LSCI_FillP2mpLspKey(const RSVP_LSCI_LSP_KEY_S &lsp, RSVP_S2L_LEAF_KEY_S *leafKey); // keeps the sub-LSP
void RSVP_LSCI_FillP2mpSubLspKey(const RSVP_LSCI_SUB_LSP_KEY_S &subLsp, RSVP_S2L_LEAF_KEY_S *leafKey);
