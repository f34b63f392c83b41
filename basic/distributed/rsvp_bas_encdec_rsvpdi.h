// The messages between the instances of a router, in the outer form of rsvp_bas_peer_msg.h. Each begins with the TLV
// that names its sender. A value that is too short reads as if it were padded with zeros, unless it holds something
// that would be acted on.
#pragma once
#include "basic/hello/rsvp_bas_gr.h"
#include "basic/peers/rsvp_bas_mmgr.h"
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_type_cache.h"
#include "include/rsvp_type_trans.h"

enum : uint8_t { // message types
    RSVP_DI_MSG_REGISTER = 1,
    RSVP_DI_MSG_TRANS = 2,
    RSVP_DI_MSG_DISORDER = 3, // the receiver has missed a message
    RSVP_DI_MSG_NOTIFY = 4,
    RSVP_DI_MSG_REMOVE_CACHE = 5,
    RSVP_DI_MSG_UPDATE_NBR = 6,
    RSVP_DI_MSG_SMOOTH_REQUEST = 7,
    RSVP_DI_MSG_VERIFY_REQUEST = 8,
    RSVP_DI_MSG_BATCH_BEGIN = 9,
    RSVP_DI_MSG_BATCH_END = 10,
    RSVP_DI_MSG_BATCH = 11,
    RSVP_DI_MSG_NULL = 12,
};
enum : uint16_t { // TLV types
    RSVP_DI_TLV_INSTANCE = 1,
    RSVP_DI_TLV_TO_CORE = 2, // an RSVP message from the neighbour side
    RSVP_DI_TLV_TO_NM = 3,   // and one for it
    RSVP_DI_TLV_DISORDER = 6,
    RSVP_DI_TLV_GR_ACTION = 8,
    RSVP_DI_TLV_TIMEOUT = 9,
    RSVP_DI_TLV_ANSWER = 10,
    RSVP_DI_TLV_REMOVE_CACHE = 11,
    RSVP_NBR_UPDATE_ADD = 12,
    RSVP_NBR_UPDATE_DELETE = 13,
    RSVP_DI_TLV_RET_CODE = 14,
    RSVP_DI_TLV_SEQUENCE = 15,
    // Nested
    RSVP_DI_TLV_PACKET = 4,
    RSVP_DI_TLV_FRR_TUNNEL = 5,
    RSVP_DI_TLV_LEAVES = 17,
    RSVP_DI_TLV_SUBGROUP = 18,
    RSVP_DI_TLV_RESV_SUBGROUP = 19,
    RSVP_DI_TLV_COUNTER = 20,
};
inline constexpr uint32_t RSVP_DI_OF_BATCH = 0x40000000; // bit of an operation
enum : uint32_t {                                        // operations on the channel
    RSVP_DI_REGISTER = RSVP_DI_MSG_REGISTER,
    RSVP_DI_TRANS = RSVP_DI_MSG_TRANS,
    RSVP_DI_REMOVE_CACHE = RSVP_DI_MSG_REMOVE_CACHE,
    RSVP_DI_UPDATE_NBR = RSVP_DI_MSG_UPDATE_NBR, // to the first instance
    RSVP_DI_SMOOTH_REQUEST = RSVP_DI_MSG_SMOOTH_REQUEST,
    RSVP_DI_VERIFY_REQUEST = RSVP_DI_MSG_VERIFY_REQUEST,
    RSVP_DI_BATCH_BEGIN = RSVP_DI_MSG_BATCH_BEGIN,
    RSVP_DI_BATCH_END = RSVP_DI_MSG_BATCH_END,
    RSVP_DI_BATCH = RSVP_DI_MSG_BATCH,
    RSVP_DI_NULL = RSVP_DI_MSG_NULL,
    RSVP_DI_DISORDER = RSVP_PeerOp(RSVP_DI_MSG_DISORDER, RSVP_DI_TLV_DISORDER),
    RSVP_DI_BATCH_DISORDER = RSVP_DI_OF_BATCH | RSVP_DI_DISORDER,
    RSVP_DI_GR_ACTION = RSVP_PeerOp(RSVP_DI_MSG_NOTIFY, RSVP_DI_TLV_GR_ACTION),
    RSVP_DI_TIMEOUT = RSVP_PeerOp(RSVP_DI_MSG_NOTIFY, RSVP_DI_TLV_TIMEOUT),
    RSVP_DI_ANSWER = RSVP_PeerOp(RSVP_DI_MSG_NOTIFY, RSVP_DI_TLV_ANSWER),
    RSVP_DI_DISORDER_ACK = MMGR_RESPONSE | RSVP_DI_DISORDER,
    // The last number of a batch is verified under this one.
    RSVP_DI_BATCH_NUMBER = RSVP_PeerOp(RSVP_DI_MSG_BATCH, 0xFFFF),
};
constexpr uint32_t RSVP_DiAckOf(uint8_t msgType)
{
    return MMGR_RESPONSE | RSVP_PeerOp(msgType, 0);
}
constexpr uint8_t RSVP_DiMsgType(uint32_t op)
{
    return RSVP_OpMsgType(op) != 0 ? RSVP_OpMsgType(op) : static_cast<uint8_t>(op);
}
enum : uint32_t { // sequences of the channel
    RSVP_DI_SEQ_CONTROL = 1,
    RSVP_DI_SEQ_BATCH_SENT = 2,
    RSVP_DI_SEQ_BATCH_RECEIVED = 3,
    RSVP_DI_SEQ_SENT = 4,
    RSVP_DI_SEQ_RECEIVED = 5,
};

inline constexpr uint32_t RSVP_DI_HEADS_SIZE = RSVP_PEER_HEAD_SIZE + 16; // of a message, with the sender's TLV

// Entries of the channel. Each begins with its key.

enum : uint32_t {            // which entries ask for the same thing
    RSVP_DI_KEY_TRAFFIC = 0, // each one only for itself
    RSVP_DI_KEY_CONTROL = 1, // all
    RSVP_DI_KEY_NBR = 2,     // those of one neighbour
};
struct RSVP_DI_CONTROL_S {
    uint32_t key;
    uint32_t number;  // of the request that is answered, or of the message that came out of order
    uint32_t content; // return code, or 1 when the disorder was in a batch
};
// What one side tells the other of an LSP's cache.
struct RSVP_DI_CACHE_NOTE_S {
    uint32_t key;
    uint32_t kind; // RSVP_STATE_; of a removal, RSVP_CACHE_
    RSVP_S2L_LEAF_KEY_S lsp;
    RSVP_NBR_KEY_S hop;               // the local address for a time-out alone
    uint32_t counter;                 // of an answer: of the message that the core has taken
    RSVP_RESV_SEND_KEY_S resvSendKey; // of the removal of a resv send cache
};
struct RSVP_DI_GR_ENTRY_S {
    uint32_t key;
    RSVP_GR_ACTION_NOTIFY_S notify;
};
struct RSVP_DI_NBR_ENTRY_S {
    uint32_t key;
    uint32_t tlvType; // RSVP_NBR_UPDATE_
    RSVP_NBR_KEY_S nbr;
    uint32_t nodeId;
};
// A trans message as it goes on the wire: its TLV follows the key.
inline constexpr size_t RSVP_DI_TRANS_KEY_SIZE = 4;

// Writing. Each packs the entry that 'msg' names: a whole message, or one more TLV. RSVP_NO_ROOM when it does not fit.

using RSVP_DI_WRITER = uint32_t(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
RSVP_DI_WRITER RSVP_HA_EncRsvpDiRegisterMsg, RSVP_HA_EncRsvpDiRegisterAckMsg, RSVP_HA_EncRsvpDiNullMsg,
    RSVP_HA_EncRsvpDiSmooothRequestMsg, RSVP_HA_EncRsvpDiSmooothRequestAckMsg, RSVP_HA_EncRsvpDiSmooothVerificationMsg,
    RSVP_HA_EncRsvpDiVerificationRequestAckMsg, RSVP_HA_EncRsvpDiBatchUpdateBeginMsg,
    RSVP_HA_EncRsvpDiBatchUpdateBeginAckMsg, RSVP_HA_EncRsvpDiBatchUpdateEndMsg, RSVP_HA_EncRsvpDiBatchUpdateEndAckMsg,
    RSVP_HA_EncRsvpDiNotifyEventDisorderMsg, RSVP_HA_EncRsvpDiNotifyEventDisorderAckMsg;
RSVP_DI_WRITER RSVP_HA_EncRsvpDiTransMsg, RSVP_HA_EncRsvpDiSmoothMsg, RSVP_EncGrActionNotifyMsg,
    RSVP_EncNotifyTimeoutMsg, RSVP_EncNotifyProMsg, RSVP_EncRemoveCacheMsg, RSVP_EncNbrUpdateMsg,
    RSVP_EncNbrBatchUpdateMsg;
RSVP_DI_WRITER RSVP_HA_EncRsvpDiTransTLV, RSVP_EncTlv_NotifyGrAction, RSVP_EncTlv_NotifyTimeout,
    RSVP_EncTlv_NotifyProtocal, RSVP_EncTlv_Removecache, RSVP_EncTlv_UpdateNbr;

// The head of a message of 'length' bytes, and the sender's TLV.
uint32_t RSVP_FillRsvpDiHeader(RSVP_WRITER_S &out, uint32_t op, uint32_t length, uint32_t number,
                               RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_RsvpdiInstance(RSVP_WRITER_S &out, uint32_t pid);
void RSVP_HA_EncTlv_RsvpdiRetCode(RSVP_WRITER_S &out, uint32_t retCode);
void RSVP_HA_EncTlv_RsvpdiSeq(RSVP_WRITER_S &out, uint32_t number);
void RSVP_EncTlv_SubGroupId(RSVP_WRITER_S &out, const RSVP_S2L_SUB_LSP_KEY_S &subLsp);

// Bytes of the message that carries an entry alone; they come from the same field lists.
uint32_t RSVP_HA_CalcRsvpDiMessageSize(uint32_t *size, uint32_t op, const void *entry, RSVP_LOCAL_DATA_S *local);
using RSVP_DI_SIZER = uint32_t(const void *entry);
RSVP_DI_SIZER RSVP_HA_CalcSize_RsvpDiRegisterMsg, RSVP_HA_CalcSize_RsvpDiSmoothRequestAckMsg,
    RSVP_HA_CalcSize_RsvpDiBatchUpdateBeginAckMsg, RSVP_HA_CalcSize_RsvpDiBatchUpdateEndMsg,
    RSVP_HA_CalcSize_RsvpDiBatchUpdateEndAckMsg, RSVP_HA_CalcSize_RsvpDiNullMsg, RSVP_HA_CalcSize_RsvpDiUpdateMsg,
    RSVP_HA_CalcSize_RsvpDiRemoveCacheMsg, RSVP_HA_CalcSize_RsvpDiNotifyTimeOutMsg,
    RSVP_HA_CalcSize_RsvpDiNotifyProtocalErrMsg, RSVP_CalcSize_GrActionNotifyMsg;

// A trans message as its TLV, and the size of its entry. The leaves of one for the neighbour side are those in hand.
size_t RSVP_SizeOfNmToCoreTrans(const RSVP_DI_TRANS_MSG_S &trans);
void RSVP_EncNmToCoreTrans(RSVP_WRITER_S &out, const RSVP_DI_TRANS_MSG_S &trans);
size_t RSVP_SizeOfCoreToNmTrans(const RSVP_DI_TRANS_MSG_S &trans, const RSVP_LOCAL_DATA_S *local);
void RSVP_EncCoreToNmTrans(RSVP_WRITER_S &out, const RSVP_DI_TRANS_MSG_S &trans, const RSVP_LOCAL_DATA_S *local);

// Reading. The packet of a trans message stays in the TLV.

struct RSVP_DI_INSTANCE_ID_S { // the sender of a message
    uint32_t head;
    uint16_t number;
    uint32_t pid;
};
uint32_t RSVP_HA_DecInsId(const RSVP_PEER_TLV_S *tlv, RSVP_DI_INSTANCE_ID_S *id, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecRetCode(const RSVP_PEER_TLV_S *tlv, uint8_t *retCode, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_DecRsvpDiNmTransMsg(const RSVP_PEER_TLV_S *tlv, RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecRsvpDiCoreTransMsg(const RSVP_PEER_TLV_S *tlv, RSVP_DI_TRANS_MSG_S *trans, RSVP_LOCAL_DATA_S *local);
enum : uint32_t { // what a trans message for the neighbour side has held
    RSVP_DI_HAS_PACKET = 0x1,
    RSVP_DI_HAS_SUBGROUP = 0x10,
    RSVP_DI_HAS_LEAVES = 0x100,
    RSVP_DI_HAS_RESV_SUBGROUP = 0x1000,
};
uint32_t RSVP_ValidateRsvpDiCoreTransMsg(uint32_t present, uint16_t transType, RSVP_LOCAL_DATA_S *local);
inline constexpr uint32_t RSVP_DI_BAD_LEAVES = 21;
// 'leaves' has room for RSVP_MAX_TRANS_LEAVES. RSVP_DI_BAD_LEAVES unless the TLV names at least one, and no more.
uint32_t RSVP_DecRsvpDiLeafTlv(uint32_t *count, uint32_t *leaves, const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecRsvpDiSubGroupId(const RSVP_PEER_TLV_S *tlv, RSVP_S2L_SUB_LSP_KEY_S *subLsp, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecRsvpDiResvSubGroupId(const RSVP_PEER_TLV_S *tlv, RSVP_RESV_SEND_KEY_S *key, RSVP_LOCAL_DATA_S *local);

// After a walk with RSVP_NextPeerWordTlv: RSVP_ERR, and the reason in the log, unless it has come to the end.
uint32_t RSVP_EndDiNestedWalk(const RSVP_READER_S &in, const RSVP_PEER_TLV_S &last, const char *incorrectLength,
                              RSVP_LOCAL_DATA_S *local);

struct RSVP_NBR_UPDATE_S { // an interface neighbour with a known node identifier has come or gone
    uint32_t pid;          // of the instance that reports it
    RSVP_NBR_KEY_S key;
    uint32_t nodeId;
    uint32_t operation; // RSVP_NBR_UPDATE_
};
// Fills the key and the node identifier.
uint32_t RSVP_DecTlv_RsvpdiUpdateNbr(const RSVP_PEER_TLV_S *tlv, RSVP_NBR_UPDATE_S *update, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_DecTlv_NotifyGrAction(const RSVP_PEER_TLV_S *tlv, RSVP_GR_ACTION_NOTIFY_S *notify,
                                    RSVP_LOCAL_DATA_S *local);

// The fixed parts of the TLVs, for both directions.

void RSVP_WireDiLspKey(auto &io, auto &key)
{
    WIRE_U8(key.cType);
    WIRE_SKIP(3);
    WIRE_U16(key.tunnelId);
    WIRE_U16(key.lspId);
    WIRE_U32(key.destination);
    WIRE_U32(key.tunnelExtId);
    WIRE_U32(key.sender);
}
// Time-out, answer and removal begin alike.
void RSVP_WireDiCacheNote(auto &io, uint16_t tlvType, auto &note)
{
    WIRE_U16(note.kind);
    WIRE_SKIP(2);
    RSVP_WireDiLspKey(io, note.lsp);
    if (tlvType == RSVP_DI_TLV_TIMEOUT)
        WIRE_U32(note.hop.localAddr);
    WIRE_U32(note.hop.nbrAddr);
}
void RSVP_WireDiNbr(auto &io, auto &update)
{
    WIRE_U32(update.nbr.localAddr);
    WIRE_U32(update.nbr.nbrAddr);
    WIRE_U32(update.nodeId);
}
void RSVP_WireDiGrAction(auto &io, auto &notify)
{
    WIRE_U32(notify.localAddr);
    WIRE_U32(notify.nbrAddr);
    WIRE_U8(notify.action);
    WIRE_U8(notify.flags);
    WIRE_U16(notify.aliveFor);
}
void RSVP_WireDiSubGroup(auto &io, auto &subLsp)
{
    WIRE_U32(subLsp.subGroupOrigId);
    WIRE_SKIP(2);
    WIRE_U16(subLsp.subGroupId);
}
void RSVP_WireDiResvSubGroup(auto &io, auto &resvSendKey)
{
    WIRE_U32(resvSendKey.words[1]); // the originator first
    WIRE_U32(resvSendKey.words[0]);
}
