// PathTear (RFC 2205 3.1.5) and the one teardown of a PSB. 'received' is the PathTear that causes a teardown, null for
// one that begins here; it is only read.
#pragma once
#include "basic/codec/rsvp_bas_decode_record.h"
#include "include/rsvp_fwd.h"

// One S2L sub-LSP of a received PathTear. The caller holds a reference on the LSP node.
uint32_t RSVP_CoreProcS2LPathTearMsg(const RSVP_COMM_MSG_S *received, RSVP_SESSIONENTRY_S *session,
                                     RSVP_LSP_NODE_S *lsp, const RSVP_S2L_DESC_NODE_S *s2l, RSVP_LOCAL_DATA_S *local);
// Clears the caller's pointer, unless detours keep the PSB alive.
uint32_t RSVP_PathTearPsb(RSVP_PSB_S **psbRef, const RSVP_COMM_MSG_S *received, RSVP_LOCAL_DATA_S *local);

// Downstream; the egress reports to the tunnel manager.
uint32_t RSVP_SendPathTearMsg(RSVP_PSB_S *psb, const RSVP_COMM_MSG_S *received, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendPathTearMsgToNm(RSVP_PSB_S *psb, const RSVP_COMM_MSG_S *received, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FormPathTearMsg(const RSVP_PSB_S *psb, RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local); // a prepared one

// Before and after the forming. 'received' is the tear that is passed on, or null; an own tear is recorded.
RSVP_MSG_OWNER RSVP_NewPathTear(const RSVP_COMM_MSG_S *received, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_EncodePathTear(RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb, bool isOwn, uint16_t *length,
                             RSVP_LOCAL_DATA_S *local);
