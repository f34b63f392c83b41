// Alarms: what is raised now, and how often it was.
#pragma once
#include "include/rsvp_fwd.h"

void RSVP_HistoryAlarmDestroy(RSVP_LOCAL_DATA_S *local);

enum : uint32_t {
    RSVP_ALARM_RAISE = 1,
    RSVP_ALARM_CLEAR = 2,
};
enum : uint32_t { // why an alarm is cleared
    RSVP_ALARM_CLEAR_RECOVERED = 1,
    RSVP_ALARM_CLEAR_DELETED = 3, // the neighbour or its configuration has gone
    RSVP_ALARM_CLEAR_NONE = 255,  // given with a raise
};
uint32_t RSVP_ProcHelloLostAlarm(uint32_t nbrAddr, uint32_t localAddr, uint32_t flag, uint32_t clearType,
                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcAuthFailAlarm(uint32_t nbrAddr, uint32_t localAddr, uint32_t flag, uint32_t clearType,
                                RSVP_LOCAL_DATA_S *local);
int32_t RSVP_CompareAlarmKey(const RSVP_ALARM_KEY_S *a, const RSVP_ALARM_KEY_S *b);
int32_t RSVP_HistoryAlarm_AVLCompare(const uint32_t *a, const uint32_t *b);

// Frees every alarm without clearing it, and stops the send timer.
void RSVP_AlarmDeinit(RSVP_LOCAL_DATA_S *local);
// After a switchover: what the former master had raised is raised again, and all alarms are sent again.
void RSVP_RecoverRsvpLspAlarm(RSVP_LOCAL_DATA_S *local);
void RSVP_RecoverIfSlotLspAlarm(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_CreateRecoverAlarmjob(RSVP_LOCAL_DATA_S *local);
// Raise or clear the alarms on the number of LSPs that are up.
uint32_t RSVP_ProcLspTotalAlarm(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcLspThresAlarm(RSVP_LOCAL_DATA_S *local);
void RSVP_RecordHistoryAlarmInLog(RSVP_LOCAL_DATA_S *local);
// What was raised for neighbours on the interface is cleared, since nobody watches them any more.
void RSVP_DelAlarmForIfHelloDisable(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
void RSVP_DelAuthAlarmForDelCfg(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
// Raises or clears the alarm on the number of PSBs of one slot.
uint32_t RSVP_ProcSlotLspTotalAlarm(RSVP_IF_SLOT_S *slot, RSVP_LOCAL_DATA_S *local);
