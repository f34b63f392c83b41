// Requests to path computation: asking, withdrawing, matching an answer with its request, and what becomes of a request
// that will never be answered.
#pragma once
#include "include/rsvp_fwd.h"

// 'operation' is RSVP_TECI_QUERY_ROUTE or RSVP_TECI_QUERY_HOP, 'service' an RSVP_CSPF_SERVICE_. 0 when it is queued.
uint32_t RSVP_SendMsgToCspf(uint32_t operation, RSVP_PSB_S *psb, uint32_t service, RSVP_LOCAL_DATA_S *local);
// Is there a path for an automatic bypass of this priority? The caller has filled its upgrade slot and marked it as
// waiting; it is idle again when the request was not sent. A refusal by the channel is no failure.
uint32_t RSVP_TriggerCspfPreCalcForAutoFrrUpgrade(RSVP_PSB_S *psb, uint8_t priority, RSVP_LOCAL_DATA_S *local);

// Withdraws the PSB's route query (RSVP_TECI_QUERY_ROUTE) or its bypass check (RSVP_TECI_QUERY_HOP).
void RSVP_CancelCspfMsg(uint32_t operation, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Withdraws the queries for the neighbour's node identifier.
void RSVP_CancelCspfLsrIdMsg(const RSVP_NBR_KEY_S *nbrKey, RSVP_LOCAL_DATA_S *local);

// Each takes the request that an answer belongs to out of the channel. RSVP_ERR when none waits with that number.
enum : uint32_t { // 'kind' of a route answer, 0 for the route of an LSP; that of a hop answer is what it holds
    RSVP_CSPF_IS_DETOUR_PATH = 0x40,
    RSVP_CSPF_IS_FINAL_PATH = 0x100,
};
// 'action' is the one that waits for the answer, or null.
uint32_t RSVP_VerifyCspfMsgTransactionNum(const RSVP_S2L_LEAF_KEY_S *key, uint32_t operation, uint32_t transNo,
                                          uint32_t kind, const RSVP_TC_ACTION_S *action, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifyCspfMsgTransNumForLsrid(const RSVP_NBR_KEY_S *nbrKey, uint32_t transNo, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifyCspfMsgTransNumForTEDBVersion(uint32_t transNo, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifyPreCspfMsgTransNumForAutoFrr(const RSVP_S2L_LEAF_KEY_S *key, uint32_t transNo, uint8_t priority,
                                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_VerifyPreCspfMsgTransNumForRRO(const RSVP_S2L_LEAF_KEY_S *key, uint32_t transNo,
                                             RSVP_LOCAL_DATA_S *local);

// Path computation has gone away. An LSP that waits for its route is refused; one that is up stays, and only what was
// being worked out for it fails.
void RSVP_GiveUpCspfRequest(const RSVP_TECI_USERDATA_S &request, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
