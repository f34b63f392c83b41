// The root causes that a router finds for an LSP that does not come up, and their way to its ingress.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_key.h"
#include "platform/calendar.h"

struct RSVP_DIAG_LSP_STATE_S { // an LSP as the reporting router sees it
    uint32_t lsrId;
    uint8_t role;  // RSVP_LSR_
    uint8_t state; // 2 up, 3 was up, 0 never
    RSVP_S2L_LEAF_KEY_S key;
};

struct RSVP_ROOT_CAUSE_S {
    RSVP_DIAG_LSP_STATE_S lsp;
    Systime time;
    const uint32_t *hops; // not owned; addresses along the LSP
    uint32_t hopCount;
};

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
// A Path that has failed the integrity check. 'nbr' may stand in for a sender that is no neighbour.
uint32_t RSVP_TrySendAuthFailCauseToIngress(const RSVP_PKT_INFO_S *pkt, const RSVP_MSG_PART_S *part,
                                            const RSVP_NBR_S *nbr, uint32_t result, RSVP_LOCAL_DATA_S *local);

// The route of an LSP that was torn before it came up. The encoded message is the caller's; null when there is none.
uint8_t *RSVP_EncodeDiagRroHopDixMsg(const RSVP_PSB_S *psb, const uint32_t *hops, uint32_t hopCount, uint32_t *length,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_FillRootCauseForDiagRroMsg(RSVP_ROOT_CAUSE_S *cause, const Systime *time,
                                         const RSVP_DIAG_LSP_STATE_S *lsp, const uint32_t *hops, uint32_t hopCount,
                                         RSVP_LOCAL_DATA_S *local);
// Converts a root cause into a report to the tunnel manager, whose buffers the caller frees.
uint32_t RSVP_FillDiagMsgPara(const RSVP_ROOT_CAUSE_S *cause, RSVP_TEM_DIAG_REPORT_S *report, RSVP_LOCAL_DATA_S *local);
