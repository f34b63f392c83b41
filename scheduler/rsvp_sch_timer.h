// Expiries of timers: each slot of the table belongs to one feature, some types to platform libraries.
#pragma once
#include <array>

#include "include/rsvp_fwd.h"
#include "include/rsvp_timer_slot.h"

extern const std::array<RSVP_TIMER_HANDLER, RSVP_TIMER_SLOTS> g_astRsvpTimerTable; // rsvp_sch_timer_table.cpp

uint32_t RSVP_TimerInit(RSVP_LOCAL_DATA_S *local);
void RSVP_TimerDeInit(RSVP_LOCAL_DATA_S *local); // stops the global timers and gives the library back

void RSVP_RecvTimer(const uint8_t *msg, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcTimer(TimerId timer, uint32_t type, void *param, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_TimerDefaultProc(TimerId timer, uint32_t type, void *param, RSVP_LOCAL_DATA_S *local);
