// Chooses, among what the captures of a state have found, what explains its time-out best, and reports it.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_CAP_TIMEOUT_ENTRY_S;

// Takes the result of the capture over when it says more than the one so far.
uint32_t RSVP_DecideTimeOutCapPktResult(RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, const RSVP_CAP_PKT_ENTRY_S *capture,
                                        RSVP_LOCAL_DATA_S *local);
// Direction and message of a capture, as its result tells them.
uint32_t RSVP_GetCapResultBaseValue(const RSVP_CAP_PKT_ENTRY_S *capture, uint32_t *base, RSVP_LOCAL_DATA_S *local);

// To the ingress of the LSP, or of each LSP that a lost neighbour carried. Nothing without a cause or a result.
uint32_t RSVP_SendCapPktResultForTimeOutEntry(const RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_SendCapPktResultToIngress(const RSVP_CAP_TIMEOUT_ENTRY_S *timeOut, const RSVP_S2L_LEAF_KEY_S *lsp,
                                        RSVP_LOCAL_DATA_S *local);
