// The messages that RSVP sends to the label switching controller, but for the batch update.
#pragma once
#include "basic/label/rsvp_bas_encdec_lsci_segment.h"
#include "basic/peers/rsvp_bas_mmgr.h"

// Writers for the rows of the channel: …Msg… writes a whole message, …Tlv… appends one more request to a message.
// RSVP_NO_ROOM when it does not fit; MMGR_NONE drops a request whose PSB has gone or no longer wants it.
uint32_t RSVP_EncLscReserveOrConnectMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscReserveOrConnectTlv(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscUpdateMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscUpdateTlvFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscFrrXcMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_EncLscFrrXcTLV(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);

// These copy the TLV that was stored with the entry.
uint32_t RSVP_EncLscReleaseMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_EncLsciReleaseMsgTLV(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscReSwitchMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLsciReSwitchMsgTLV(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscDeleteMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLsciDeleteMsgTLV(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_EncLscRegisterMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscRegErrMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscNullMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscRequestAckMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscBatchBeginMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscBatchEndMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscMisorderMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscLspErrAckMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscLspErrAckTlvFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscTokenExceedAckMsgFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncLscTokenExceedAckTlvFormmgr(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local);

// The outer TLV of each request
uint32_t RSVP_EncTlvReserveMsg(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LOCAL_DATA_S *local);
void RSVP_EncTlvUpdateMsg(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, uint32_t updateKind, RSVP_LOCAL_DATA_S *local);
void RSVP_EncLscReleaseMsg(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, uint16_t xcFlags, RSVP_LOCAL_DATA_S *local);
void RSVP_EncLscDeleteMsg(RSVP_WRITER_S &out, const RSVP_PSB_S *psb);
void RSVP_EncLscFrrLspXcMsg(RSVP_WRITER_S &out, RSVP_PSB_S *psb, uint8_t frrRequest, RSVP_LOCAL_DATA_S *local);

// The most that each of them can take for this PSB, header included
inline constexpr uint32_t RSVP_LSCI_LONGEST_TLV = 256; // the reservation of a GMPLS LSP has 244 bytes
uint32_t RSVP_CalcReserveLspXcLen(const RSVP_PSB_S *psb);
uint32_t RSVP_CalcLscReleaseMsgLen(const RSVP_PSB_S *psb);
uint32_t RSVP_CalcLscDeleteMsgLen();
uint32_t RSVP_CalcLscReSwitchMsgLen(const RSVP_PSB_S *psb);

// Their parts
bool RSVP_IsPsbStateConsistentForLsciMsg(const RSVP_LSCI_XC_S &xc, uint32_t operation, RSVP_LOCAL_DATA_S *local);
bool RSVP_IsMplsInLspMatchCondition(const RSVP_LSCI_XC_S &xc);
bool RSVP_IsMplsOutLspMatchCondition(const RSVP_LSCI_XC_S &xc);
// What a reservation and an entry of a batch begin with: the fixed part, the keys and the bandwidth.
uint32_t RSVP_EncReserveLead(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, RSVP_LOCAL_DATA_S *local);
void RSVP_FillTlvReserveLspXc(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc, const RSVP_LOCAL_DATA_S *local);
void RSVP_EncTlvLsciP2pLspKey(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key, uint16_t type, uint32_t xcIndex);
void RSVP_EncTlvLsciP2mpLspKey(RSVP_WRITER_S &out, const RSVP_S2L_LEAF_KEY_S &key);
void RSVP_FillTlvP2pReserve(RSVP_WRITER_S &out, const RSVP_LSCI_XC_S &xc);
void RSVP_FillTlvP2mpReserve(RSVP_WRITER_S &out, const RSVP_PSB_S *psb); // the LSP's key and the sub-LSP's
void RSVP_FillTlvP2mpSubLspKey(RSVP_WRITER_S &out, const RSVP_PSB_S *psb);
void RSVP_FillTlvP2mpLeaf(RSVP_WRITER_S &out, const RSVP_PSB_S *psb);

// In the traces of the encoders
#define RSVP_LSCI_TRACE_ARGS(key)                                                                                      \
    (key).destination, (key).tunnelId, (key).tunnelExtId, (key).sender, (key).lspId, (key).subLsp.leafDest,            \
        (key).subLsp.subGroupId, (key).subLsp.subGroupOrigId
