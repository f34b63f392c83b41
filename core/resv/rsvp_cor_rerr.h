// ResvErr in the core: received, passed on downstream, and originated. The neighbour side's own answers are in
// core/intake/rsvp_cor_proc_rerr.
#pragma once
#include "basic/codec/rsvp_bas_decode_record.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_object.h"

// Only the first flow descriptor counts.
uint32_t RSVP_CoreProcResvErrMsg(RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreProcResvErrFilterSpecNode(RSVP_COMM_MSG_S *msg, RSVP_SESSIONENTRY_S *session,
                                            const RSVP_FILTER_SPEC_NODE_S *filter, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreProcS2LResvErrMsg(RSVP_COMM_MSG_S *msg, const RSVP_FILTER_SPEC_NODE_S *filter, RSVP_LSP_NODE_S *lsp,
                                    const RSVP_S2L_FLOW_NODE_S *s2l, RSVP_LOCAL_DATA_S *local);

// Passes a received ResvErr on, for this PSB alone.
uint32_t RSVP_SendResvErrMsgByRerrMsg(RSVP_PSB_S *psb, const RSVP_COMM_MSG_S *received, RSVP_LOCAL_DATA_S *local);
// For a reservation that was accepted and cannot be kept. The egress sends nothing.
uint32_t RSVP_SendResvErrMsgByPsb(RSVP_PSB_S *psb, uint8_t code, uint16_t value, RSVP_LOCAL_DATA_S *local);
// Refuses a received Resv: one of its filter specs, or all when 'only' is null. 'conflictAddr' is the address that
// closes an RRO loop, else 0.
uint32_t RSVP_SendResvErrMsgByResvMsg(const RSVP_COMM_MSG_S *resv, const RSVP_FILTER_SPEC_NODE_S *only, uint8_t code,
                                      uint16_t value, uint32_t conflictAddr, RSVP_LOCAL_DATA_S *local);
// With a null 'psb' the message itself tells where it goes.
uint32_t RSVP_SendResvErrMsgToNm(RSVP_COMM_MSG_S *msg, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// Steps of refusing a Resv.
void RSVP_EncResvErrMsgHopInfo(RSVP_COMM_MSG_S *msg, const RSVP_COMM_MSG_S *resv, const RSVP_IFENTRY_S *ifEntry,
                               RSVP_LOCAL_DATA_S *local);
inline constexpr uint32_t RSVP_S2L_ALL_COPIED = 10002;
// RSVP_OK when one of the destinations is this router, which needs no ResvErr.
uint32_t RSVP_EncResvErrMsgS2LFlowNode(const RSVP_COMM_MSG_S *resv, const RSVP_FILTER_SPEC_NODE_S *from,
                                       RSVP_FILTER_SPEC_NODE_S *to, RSVP_LOCAL_DATA_S *local);
void RSVP_GetS2lLeafKeyFromResvMsg(const RSVP_COMM_MSG_S *resv, const RSVP_FILTER_SPEC_NODE_S *filter,
                                   RSVP_S2L_LEAF_KEY_S *key, RSVP_LOCAL_DATA_S *local);

// A ResvErr without its RSVP_HOP, flow descriptor and addresses. Empty when memory is short.
RSVP_MSG_OWNER RSVP_NewResvErr(const RSVP_SESSION_KEY_S &session, const RSVP_STYLE_S &style,
                               const RSVP_ERROR_SPEC_S &error, RSVP_LOCAL_DATA_S *local);
