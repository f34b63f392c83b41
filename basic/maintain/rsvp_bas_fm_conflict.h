// The address-conflict alarm: an RRO loop through one of this router's addresses may mean that another router uses
// that address too.
#pragma once
#include "include/rsvp_fwd.h"
#include "platform/calendar.h"

// For every PathErr or ResvErr that is sent because 'rro' names 'loopAddr'. RSVP_ERR when that is no local address.
uint32_t RSVP_ProcAddrConflictAlarm(uint32_t loopAddr, const RSVP_RRO_INFO_S *rro, RSVP_LOCAL_DATA_S *local);
// The address has left its interface.
void RSVP_Cancel_Conflict_Alarm_RealTime(uint32_t address, RSVP_LOCAL_DATA_S *local);

// The series: the four IPv4 hops after the looping address, farthest first, then the four before it, nearest first.
void RSVP_GetPartialLoopPathFromRROForAlarm(uint32_t loopAddr, const RSVP_RRO_INFO_S *rro, RSVP_ALARM_PARAM_S *param,
                                            RSVP_LOCAL_DATA_S *local);
// 1 when the alarm is to be raised anew: the series differ, and the last raise is 30 minutes ago or on another day.
uint32_t RSVP_IsSameIpSeriTimeDiffGt30Min(const Systime *last, const Systime *now, const uint32_t *stored,
                                          const uint32_t *seen);

void RSVP_CreateAddrConflictAlarmTimer(const RSVP_ALARM_KEY_S *key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcAddrConflictAlarmTimer(void *param, RSVP_LOCAL_DATA_S *local);

// After a switchover: the conflicts that the standby held are sent again and get their timers.
uint32_t RSVP_CreateRecoverAlarmjob(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_BkdgRecoverAlarm(RSVP_JOB_CB_S *job, RSVP_LOCAL_DATA_S *local);
