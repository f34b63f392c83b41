// Root causes: the places where signalling meets a failure come here, and the ingress of the LSP hears of it. At the
// ingress itself that is a report to the tunnel manager; elsewhere the remote peer exchange carries it there.
// A finder answers RSVP_OK when diagnosis does not apply; the failing LSP is never held up.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_orlu.h"
#include "platform/calendar.h"

// 1 when diagnosis applies to the LSP. All but one of the first four may be null.
uint32_t RSVP_IsSupportOrluDiag(const RSVP_SESSION_KEY_S *session, const RSVP_PSB_S *psb,
                                const RSVP_PSB_NBR_NODE_S *node, const RSVP_S2L_LEAF_KEY_S *key,
                                RSVP_LOCAL_DATA_S *local);

// Routing loops, as the decode context tells of them, and a route that path computation did not find.
uint32_t RSVP_SendRoutLoopToIngressForPath(const RSVP_COMM_MSG_S *msg, const RSVP_DECODE_CTX_S *ctx,
                                           RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendRoutLoopToIngressForRESV(const RSVP_PSB_S *psb, const RSVP_DECODE_CTX_S *ctx,
                                           const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TrySendQueryCspfRouteFailToIngress(const RSVP_PSB_S *psb, const RSVP_PSB_NBR_NODE_S *upNode,
                                                 uint32_t failure, uint32_t address, RSVP_LOCAL_DATA_S *local);
// A packet that has raised the authentication alarm. Only a Path tells.
uint32_t RSVP_TrySendAuthFailCauseToIngress(const RSVP_PKT_INFO_S *pkt, const RSVP_MSG_PART_S *part,
                                            const RSVP_NBR_KEY_S *sender, RSVP_LOCAL_DATA_S *local);

// The down reason that the PSB has recorded.
uint32_t RSVP_SendDixRootCauseForDownReason(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_IsNeedSendDixMsgForDownreason(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local); // 1 or 0
void RSVP_RecordOrluLogDownReason(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);

// An LSP that was torn before it came up, with the hops that a router knows of; the key is the caller's to fill.
uint32_t RSVP_FillRootCauseForDiagRroMsg(RSVP_ROOT_CAUSE_S *cause, const Systime *time,
                                         const RSVP_DIAG_LSP_STATE_S *lsp, const uint32_t *hops, uint32_t hopCount,
                                         RSVP_LOCAL_DATA_S *local);

// Hands a root cause over: to the tunnel manager of this ingress, or to the ingress that the key names.
uint32_t RSVP_DeliverRootCause(const RSVP_ROOT_CAUSE_S *cause, bool isIngress, RSVP_LOCAL_DATA_S *local);
void RSVP_FreeRootCause(RSVP_ROOT_CAUSE_S *cause, RSVP_LOCAL_DATA_S *local); // its hops
// The Path of the LSP has left downstream.
bool RSVP_HasBothNbrNodes(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
