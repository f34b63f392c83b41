// Smoothing with the label switching controller: it asks, and this side sends its LSPs.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_RunLscActiveSmoothFsm(uint32_t event, RSVP_LOCAL_DATA_S *local);

// Its messages, already answered or matched with their request. 'msgType' is 11 (smooth) or 12 (verify).
uint32_t RSVP_HA_ProcLscBatchUpdateRequest(const uint8_t *msg, uint32_t msgType, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcBatchUpdateToLscBeginAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcBatchUpdateToLscEndAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// The batch is only queued here; the channel packs it later and raises RSVP_ACTSMOOTH_EV_BATCH_DONE.
uint32_t RSVP_HA_StartLscSmoothJob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CancelBatchUpdateToLsc(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CancelBatchUpdateEndToLsc(RSVP_LOCAL_DATA_S *local);
