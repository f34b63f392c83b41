// Receives the messages of the backup partner.
#pragma once
#include "include/rsvp_fwd.h"

// 'msg' is one message of those that came together; its length has been checked.
uint32_t RSVP_HA_ProcRsvpHAIMsg(const uint8_t *msg, uint32_t senderCid, RSVP_LOCAL_DATA_S *local);

// By message type. The first three are numbered, and only the standby gets them.
uint32_t RSVP_HA_ProcRsvpRealUpdataMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcRsvpBatchUpdataMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcRsvpNullMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcBatchTaskBeginAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcBatchTaskEndAck(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
