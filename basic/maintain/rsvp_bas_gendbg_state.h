// How the relation to each peer is, as the generic debug library shows it. Each getter fills an empty record.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/maintenance_state.h"

using RSVP_PEER_STATE_GETTER = uint32_t(GENDBG_STATE_S *record, RSVP_LOCAL_DATA_S *local, uint32_t *cursor);
RSVP_PEER_STATE_GETTER RSVP_GetCspfCommState;
RSVP_PEER_STATE_GETTER RSVP_GetSocketCommState;
RSVP_PEER_STATE_GETTER RSVP_GetIfmCommState;
RSVP_PEER_STATE_GETTER RSVP_GetLscCommState;
RSVP_PEER_STATE_GETTER RSVP_GetTemActiveCommState;
RSVP_PEER_STATE_GETTER RSVP_GetTemPassiveCommState;
RSVP_PEER_STATE_GETTER RSVP_GetDiActiveCommFirst; // the other instances of the router; the cursor is the last one's PID
RSVP_PEER_STATE_GETTER RSVP_GetDiActiveCommNext;
RSVP_PEER_STATE_GETTER RSVP_GetDiPassiveCommFirst;
RSVP_PEER_STATE_GETTER RSVP_GetDiPassiveCommNext;
RSVP_PEER_STATE_GETTER RSVP_GetHaCommState;
RSVP_PEER_STATE_GETTER RSVP_GetRM4CommState;

extern const GENDBG_STATE_ROW_S g_astRsvpCmpStateTable[10];

// The library's codes for the states of smoothing. An unknown state leaves the code as it is.
void RSVP_GetCMPActiveCommState(uint32_t state, uint32_t *code, RSVP_LOCAL_DATA_S *local);
void RSVP_GetCMPPassiveCommState(uint32_t state, uint32_t *code, RSVP_LOCAL_DATA_S *local);
