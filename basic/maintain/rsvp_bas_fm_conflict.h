// The address-conflict alarm: an RRO loop through one of this router's addresses may mean that another router uses
// that address too.
#pragma once
#include "include/rsvp_fwd.h"

// For every PathErr or ResvErr that is sent because 'rro' names 'loopAddr'. RSVP_ERR when that is no local address.
uint32_t RSVP_ProcAddrConflictAlarm(uint32_t loopAddr, const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);
// The address has left its interface.
void RSVP_Cancel_Conflict_Alarm_RealTime(uint32_t address, RSVP_LOCAL_DATA_S *local);
