// Orders of the system supervisor: start and stop of work, the change of role, the backup copy, and what becomes of the
// partner components.
#pragma once
#include "include/rsvp_fwd.h"

struct HAF_PARTNER_S;

// 0 for a message that is shorter than its header, or than the length that it tells.
uint8_t RSVP_SspMsgType(const uint8_t *msg);
uint32_t RSVP_ProcSspHaMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
void RSVP_GetSspHaMsgNameByMsgType(uint32_t msgType, char *name, uint32_t size, RSVP_LOCAL_DATA_S *local);

uint32_t RSVP_HA_ProcSspStopPrimaryMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcSspPromptPrimaryMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcSspNewBackupMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcSspBackupGoneMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_ProcPartnerCmpntStatus(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

// Both set 'isHandled' when the record is about a peer that they know.
uint32_t RSVP_HA_ProcStatus(const HAF_PARTNER_S *partner, uint32_t *isHandled, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_TryProcDixPID(const HAF_PARTNER_S *partner, uint32_t *isHandled, uint32_t *result,
                           RSVP_LOCAL_DATA_S *local);
