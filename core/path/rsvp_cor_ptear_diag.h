// Diagnosis of an LSP that is torn down while its ingress looks for the reason why it does not come up: each router
// reports how far the Path had come.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_TryToSendDiagnose(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
// The recorded addresses from the ingress to here, the LSR-ID and the next hop, in a new array that the caller frees.
// Null when the route is not known.
uint32_t *RSVP_GetRroChain(RSVP_PSB_S *psb, uint32_t *count, RSVP_LOCAL_DATA_S *local);
