// Alarms: what is raised now, how often it was, and when the alarms on neighbours and on the number of LSPs are due.
#pragma once
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_maintain.h"

enum : uint32_t { // what is asked of an alarm, and its state
    RSVP_ALARM_RAISE = 1,
    RSVP_ALARM_CLEAR = 2,
};
enum : uint32_t { // why an alarm is cleared
    RSVP_ALARM_CLEAR_RECOVERED = 1,
    RSVP_ALARM_CLEAR_DELETED = 3, // the neighbour or its configuration has gone
    RSVP_ALARM_CLEAR_NONE = 255,  // given with a raise
};

// The store

inline constexpr uint32_t RSVP_ALARM_SEVERITY = 2;
struct RSVP_ALARM_PARAM_S {
    uint32_t severity;
    uint32_t clearType;
    uint32_t localAddr;                 // neighbour alarms
    uint32_t series[RSVP_ALARM_SERIES]; // address conflicts
};
// An alarm that is raised already only takes the new local address.
void RSVP_AddAlarm(const RSVP_ALARM_KEY_S *key, const RSVP_ALARM_PARAM_S *param, RSVP_LOCAL_DATA_S *local);
// RSVP_OK also when the alarm was not raised. RSVP_ERR on the standby, which removes it and sends nothing.
uint32_t RSVP_RecoverDelAlarm(const RSVP_ALARM_KEY_S *key, uint32_t clearType, RSVP_LOCAL_DATA_S *local);
// Frees every alarm without clearing it, and stops the send timer.
void RSVP_AlarmDeinit(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_AlarmGetMallocSize(const RSVP_ALARM_KEY_S *key);
int32_t RSVP_CompareAlarmKey(const RSVP_ALARM_KEY_S *a, const RSVP_ALARM_KEY_S *b);

// Sending: at the raise, at the clear, and every ten minutes in between
uint32_t RSVP_SendAlarm(RSVP_ALARM_NODE_S *alarm, RSVP_LOCAL_DATA_S *local);
void RSVP_SendSlotLspExceedAlarm(const RSVP_ALARM_NODE_S *alarm, RSVP_LOCAL_DATA_S *local);
void RSVP_CreateAlarmTimer(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSendAlarmTimer(void *param, RSVP_LOCAL_DATA_S *local);

// The history
enum : uint32_t {
    RSVP_ALARM_COUNT_RAISE = 2,
    RSVP_ALARM_COUNT_CLEAR = 3,
};
// A raise counts once however often it is sent, a clear only after its raise.
void RSVP_ProcHistoryAlarmCount(RSVP_ALARM_NODE_S *alarm, uint32_t event, RSVP_LOCAL_DATA_S *local);
RSVP_HISTORY_ALARM_NODE_S *RSVP_AddAlarmNodeInHistoryAlarmTree(uint32_t alarmId, RSVP_LOCAL_DATA_S *local);
// 'name' is left alone for an unknown alarm.
void RSVP_GetAlarmNameByAlarmId(uint32_t alarmId, char *name, uint32_t size, RSVP_LOCAL_DATA_S *local);
void RSVP_RecordHistoryAlarmInLog(RSVP_LOCAL_DATA_S *local);
void RSVP_HistoryAlarmDestroy(RSVP_LOCAL_DATA_S *local);
int32_t RSVP_HistoryAlarm_AVLCompare(const uint32_t *a, const uint32_t *b);

// Alarms on neighbours. 'flag' is RSVP_ALARM_RAISE or RSVP_ALARM_CLEAR.
uint32_t RSVP_ProcHelloLostAlarm(uint32_t nbrAddr, uint32_t localAddr, uint32_t flag, uint32_t clearType,
                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcAuthFailAlarm(uint32_t nbrAddr, uint32_t localAddr, uint32_t flag, uint32_t clearType,
                                RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcNeighborAlarm(const RSVP_ALARM_KEY_S *key, uint32_t localAddr, uint32_t flag, uint32_t clearType,
                                RSVP_LOCAL_DATA_S *local);
// What was raised for neighbours on the interface is cleared, since nobody watches them any more.
void RSVP_DelAlarmForIfHelloDisable(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);
void RSVP_DelAuthAlarmForDelCfg(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local);

// Raise or clear the alarms on the number of LSPs that are up, and on the number of PSBs of one slot.
uint32_t RSVP_ProcLspTotalAlarm(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcLspThresAlarm(RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_ProcSlotLspTotalAlarm(RSVP_IF_SLOT_S *slot, RSVP_LOCAL_DATA_S *local);
// After a switchover: what the former master had raised is raised again.
void RSVP_RecoverRsvpLspAlarm(RSVP_LOCAL_DATA_S *local);
void RSVP_RecoverIfSlotLspAlarm(RSVP_LOCAL_DATA_S *local);
