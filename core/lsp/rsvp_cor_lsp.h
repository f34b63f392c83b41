// The life of an LSP.
#pragma once
#include "include/rsvp_fwd.h"

// Frees the record and its text.
void RSVP_DeleteLogLspDownPathListNode(void *record);

// Tears one LSP down, towards both sides, and clears the caller's pointer.
uint32_t RSVP_DeleteLsp(RSVP_PSB_S **psbRef, RSVP_LOCAL_DATA_S *local);
// The neighbour of the two addresses, made when there is none. Never one with an address of this router.
uint32_t RSVP_GetOrCreateNbr(const uint32_t *localAddr, const uint32_t *nbrAddr, uint32_t ifIndex, RSVP_NBR_S **out,
                             RSVP_LOCAL_DATA_S *local);
// Keeps the recorded route of an LSP that goes down, for the diagnostic log.
void RSVP_RecordLspPathWhenPsbDown(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local);
