// Alarms in the standby copy. Only what the new master could not find out by itself is carried: address conflicts, and
// whether the alarm on the LSPs of a slot is raised.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_maintain.h"

// After a change
uint32_t RSVP_HA_SendUpdateAlarmToSlaveTommgr(const RSVP_ALARM_NODE_S *alarm, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendIfSlotAlmToSlave(const RSVP_IF_SLOT_S *slot, RSVP_LOCAL_DATA_S *local);

struct RSVP_HA_ALARM_S {
    uint32_t state; // RSVP_ALARM_RAISE or RSVP_ALARM_CLEAR
    uint32_t Severity;
    uint32_t clearType;
    RSVP_ALARM_KEY_S key;
    uint32_t uiSeriIPAddrList[RSVP_ALARM_SERIES];
};
void RSVP_HA_EncTlv_BackupAlarm(RSVP_WRITER_S &out, const RSVP_HA_ALARM_S &alarm, RSVP_LOCAL_DATA_S *local);
// The alarm with this key as it stands now: one that is not there has been cleared.
RSVP_HA_ALARM_S RSVP_HA_AlarmNow(const RSVP_ALARM_KEY_S &key, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_BackupAlarm(const RSVP_PEER_TLV_S *tlv, RSVP_HA_ALARM_S *alarm, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_EncTlv_BackupIfSlotAlm(RSVP_WRITER_S &out, const RSVP_IF_SLOT_S *slot, RSVP_LOCAL_DATA_S *local);

// On the standby
uint32_t RSVP_HA_RcvRealBackupAlarmMsg(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RcvBackupSlotLspAlm(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local);
