// What the core makes of a received Path, one S2L sub-LSP at a time: it finds and updates the PSB, or creates one and
// takes it as far as a route query or a reservation. The objects of the message are only read.
#pragma once
#include "include/rsvp_fwd.h"

inline constexpr uint32_t RSVP_LSR_INVALID = 0xFFFFFFFF; // ingress and egress at once

bool RSVP_IsGmplsPath(const RSVP_COMM_MSG_S *msg);

// Whose Path it is
bool RSVP_IsPlrPath(const RSVP_COMM_MSG_S *msg, const RSVP_LSP_NODE_S *lsp); // as its sender template claims
// Whether this core has the LSP, and would take a Path from this sender as that of a PLR.
bool RSVP_MayMergeFromPlr(const RSVP_SESSION_KEY_S *session, const RSVP_SENDER_TEMPLATE_KEY_S *sender,
                          RSVP_LOCAL_DATA_S *local);
// From the PSB's previous hop, which is the PLR at an MP in use, and the tunnel manager at the ingress.
bool RSVP_IsPathFromUpstream(const RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb);
// The LSP is established, and this Path comes neither from upstream of any of its PSBs nor from a PLR that one of them
// would take. It has no say over what they share.
bool RSVP_IsStrangersPath(const RSVP_COMM_MSG_S *msg, const RSVP_LSP_NODE_S *lsp);

// The message as a whole. A refusal has been answered with a PathErr.
uint32_t RSVP_CheckIsValidPathMsg(const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local);
// The caller holds a reference on the LSP node.
uint32_t RSVP_CoreProcS2LPathMsg(RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, const RSVP_S2L_DESC_NODE_S *s2l,
                                 RSVP_LOCAL_DATA_S *local);

// RSVP_OK with a null PSB for a new S2L sub-LSP; RSVP_ERR when the Path is to be dropped. A Path from a PLR moves the
// PSB to that neighbour.
uint32_t RSVP_GetOldPsb(RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, const RSVP_S2L_DESC_NODE_S *s2l, RSVP_PSB_S **out,
                        RSVP_LOCAL_DATA_S *local);
// 'psb' may be null. A refusal has been answered with a PathErr.
uint32_t RSVP_CheckIsValidS2LPath(const RSVP_COMM_MSG_S *msg, const RSVP_PSB_S *psb, const RSVP_S2L_DESC_NODE_S *s2l,
                                  RSVP_LOCAL_DATA_S *local);

// RSVP_LSR_…
uint32_t RSVP_GetLsrRoleInPathMsg(const RSVP_COMM_MSG_S *msg, const RSVP_S2L_DESC_NODE_S *s2l,
                                  RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsIngressPathMsg(const RSVP_COMM_MSG_S *msg, RSVP_LOCAL_DATA_S *local); // 1 or 0
// DS-TE admission (RFC 4124). A refusal has been answered with a PathErr.
uint32_t RSVP_IsAllowCreateNewLsp(RSVP_COMM_MSG_S *msg, uint32_t lsrRole, RSVP_LOCAL_DATA_S *local);

// A refused S2L sub-LSP leaves nothing behind.
uint32_t RSVP_CoreProcNewPsb(RSVP_COMM_MSG_S *msg, RSVP_LSP_NODE_S *lsp, const RSVP_S2L_DESC_NODE_S *s2l,
                             RSVP_LOCAL_DATA_S *local);

// A Path for a PSB that is not up: the PSB is kept, or deleted and created anew; the caller's pointer is null then.
uint32_t RSVP_CoreProcUpdatePsbForNoUp(RSVP_COMM_MSG_S *msg, RSVP_PSB_S **psbRef, RSVP_LSP_NODE_S *lsp,
                                       const RSVP_S2L_DESC_NODE_S *s2l, RSVP_LOCAL_DATA_S *local);
// 1: create it anew; 0: keep it.
uint32_t RSVP_CoreCheckNeedCreateNewPsb(const RSVP_PSB_S *psb, uint8_t isSamePath, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreCheckEgressNeedCreateNewPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CoreCheckTransitNeedCreateNewPsb(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// A filled PSB asks for its route or reservation. After a failure the caller removes what is left of it.
uint32_t RSVP_StartMainPsb(const RSVP_COMM_MSG_S *msg, RSVP_PSB_S **psbRef, const RSVP_S2L_DESC_NODE_S *s2l,
                           RSVP_LOCAL_DATA_S *local);
