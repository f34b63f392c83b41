// Requests to the path computation component.
#pragma once
#include "include/rsvp_fwd.h"

// 'operation' is RSVP_TECI_QUERY_ROUTE or RSVP_TECI_QUERY_HOP, 'service' an RSVP_CSPF_SERVICE_. 0 when it is queued.
uint32_t RSVP_SendMsgToCspf(uint32_t operation, RSVP_PSB_S *psb, uint32_t service, RSVP_LOCAL_DATA_S *local);
// Withdraws the PSB's route query (RSVP_TECI_QUERY_ROUTE) or its bypass check (RSVP_TECI_QUERY_HOP).
void RSVP_CancelCspfMsg(uint32_t operation, RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// Queues a query for the neighbour's node identifier. RSVP_NO_MEMORY when the channel has no entry for it.
uint32_t RSVP_SendCspfLsrIdMsg(const RSVP_NBR_KEY_S *nbrKey, RSVP_LOCAL_DATA_S *local);
// RSVP_OK when the number is that of the query queued for this neighbour address.
uint32_t RSVP_VerifyCspfMsgTransNumForLsrid(const RSVP_NBR_KEY_S *nbrKey, uint32_t transNo, RSVP_LOCAL_DATA_S *local);
// Withdraws the queries for the neighbour's node identifier.
void RSVP_CancelCspfLsrIdMsg(const RSVP_NBR_KEY_S *nbrKey, RSVP_LOCAL_DATA_S *local);
