// The intake of the label switching controller's messages. Each 'msg' begins with the header, whose length the receive
// dispatch has held against what was delivered.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_ProcLscMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);

void RSVP_ProcLscRegisterMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
// Registers again in a moment. Refused while the timer runs.
uint32_t RSVP_StartLscRegisterTimer(TimerId *timer, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcResendRegisterTimer(void *param, RSVP_LOCAL_DATA_S *local);

// Answers to reservations and connections. One that nobody waits for is counted and skipped.
uint32_t RSVP_ProcLscReserveRspMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcLscPreemptMsg(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
void RSVP_ProcLscSmoothRequest(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
