// Notify events: what the label switching controller reports without having been asked.
#pragma once
#include "basic/label/rsvp_bas_encdec_lsci.h"

uint32_t RSVP_ProcNotifyEventMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// LSPs whose cross-connects have failed: the event, and one of them. They are deleted.
uint32_t RSVP_HA_ProcLscBatchUpdLspRspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcLscBatchUpdP2pLspRsp(const RSVP_LSCI_EVENT_KEY_S *key, RSVP_LOCAL_DATA_S *local);

// LSPs over the token budget, in the same way. An ingress that loses one takes no new LSP for ten minutes.
uint32_t RSVP_ProcLscNotifyTokenExceedMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTokenExceed(const RSVP_LSCI_EVENT_KEY_S *key, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_ProcNotifyTrackSourceEventMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
