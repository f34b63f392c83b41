// Alarms on their way to the standby copy.
#pragma once
#include "include/rsvp_fwd.h"

// Only address conflicts are carried. 'operation' is RSVP_HA_REAL_TIME or RSVP_HA_BATCH.
uint32_t RSVP_HA_SendUpdateAlarmToSlaveTommgr(const RSVP_ALARM_NODE_S *alarm, uint32_t operation,
                                              RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendIfSlotAlmToSlave(const RSVP_IF_SLOT_S *slot, RSVP_LOCAL_DATA_S *local);
