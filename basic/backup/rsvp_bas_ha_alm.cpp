#include "basic/backup/rsvp_bas_ha_alm.h"

#include <cstring>

#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/interface/rsvp_bas_ifslot.h"
#include "basic/maintain/rsvp_bas_fm.h"
#include "include/rsvp_assert.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_slot.h"

static constexpr RSVP_SOURCE_S kSource{1231, "rsvp_bas_ha_alm"};

// Address conflicts

uint32_t RSVP_HA_SendUpdateAlarmToSlaveTommgr(const RSVP_ALARM_NODE_S *alarm, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({alarm, local}))
        return RSVP_ERR;
    if (alarm->key.KeyType != RSVP_ALARMKEY_CONFLICT)
        return RSVP_OK;
    if (!RSVP_HA_IsRealBackupNeeded(local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "RSVP HA No need to realbkp alarm");
        return RSVP_OK;
    }
    return RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_ALARM, alarm->key), local);
}

static void WireAlarm(auto &io, auto &alarm)
{
    WIRE_U32(alarm.state);
    WIRE_U32(alarm.Severity);
    WIRE_U32(alarm.clearType);
    WIRE_U32(alarm.key.KeyType);
    WIRE_U32(alarm.key.AlarmId);
    WIRE_U32(alarm.key.ConflictAddr);
    for (auto &address : alarm.uiSeriIPAddrList)
        WIRE_U32(address);
}

RSVP_HA_ALARM_S RSVP_HA_AlarmNow(const RSVP_ALARM_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_ALARM_S record{.state = RSVP_ALARM_CLEAR,
                           .Severity = RSVP_ALARM_SEVERITY,
                           .clearType = RSVP_ALARM_CLEAR_RECOVERED,
                           .key = key};
    if (const RSVP_ALARM_NODE_S *alarm = RSVP_TreeFind(local->maintain.alarmTree, key)) {
        record.state = alarm->state;
        record.Severity = alarm->Severity;
        record.clearType = alarm->clearType;
        std::memcpy(record.uiSeriIPAddrList, alarm->uiSeriIPAddrList, sizeof(record.uiSeriIPAddrList));
    }
    return record;
}

void RSVP_HA_EncTlv_BackupAlarm(RSVP_WRITER_S &out, const RSVP_HA_ALARM_S &alarm, RSVP_LOCAL_DATA_S *)
{
    auto tlv = RSVP_BeginPeerTlv(out, RSVP_HAI_TLV_ALARM);
    WireAlarm(out, alarm);
}

uint32_t RSVP_HA_DecTlv_BackupAlarm(const RSVP_PEER_TLV_S *tlv, RSVP_HA_ALARM_S *alarm, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, alarm, local}))
        return RSVP_ERR;
    RSVP_ReadPadded(tlv->value, [=](RSVP_READER_S &in) { WireAlarm(in, *alarm); });
    return RSVP_OK;
}

uint32_t RSVP_HA_RcvRealBackupAlarmMsg(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_ALARM_S record{};
    if (RSVP_HA_DecTlv_BackupAlarm(tlv, &record, local) != RSVP_OK)
        return RSVP_OK;
    if (record.key.KeyType != RSVP_ALARMKEY_CONFLICT)
        return RSVP_OK;
    const RSVP_ALARM_KEY_S key{RSVP_ALARMKEY_CONFLICT, record.key.ConflictAddr, RSVP_ALARM_CONFLICT_ADDR};
    if (record.state == RSVP_ALARM_CLEAR)
        RSVP_RecoverDelAlarm(&key, record.clearType, local);
    if (record.state != RSVP_ALARM_RAISE)
        return RSVP_OK;

    if (RSVP_ALARM_NODE_S *present = RSVP_TreeFind(local->maintain.alarmTree, key)) {
        RSVP_TreeRemove(local->maintain.alarmTree, present);
        RSVP_Free(&present, local);
    }
    RSVP_ALARM_PARAM_S param{RSVP_ALARM_SEVERITY, RSVP_ALARM_CLEAR_RECOVERED};
    std::memcpy(param.series, record.uiSeriIPAddrList, sizeof(param.series));
    RSVP_AddAlarm(&key, &param, local);
    return RSVP_OK;
}

// Slots

uint32_t RSVP_HA_SendIfSlotAlmToSlave(const RSVP_IF_SLOT_S *slot, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({slot, local}))
        return RSVP_ERR;
    if (!RSVP_HA_IsRealBackupNeeded(local))
        return RSVP_OK;
    return RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_SLOT_ALARM, slot->Slot), local);
}

static void WireSlot(auto &io, auto &slot)
{
    WIRE_U32(slot.Slot);
    WIRE_U8(slot.ExceedAlrmFlag);
    WIRE_SKIP(3);
}

void RSVP_HA_EncTlv_BackupIfSlotAlm(RSVP_WRITER_S &out, const RSVP_IF_SLOT_S *slot, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({slot, local}))
        return;
    auto tlv = RSVP_BeginPeerTlv(out, RSVP_HAI_TLV_SLOT_ALARM);
    auto info = RSVP_BeginPeerTlv(out, RSVP_HAI_TLV_SLOT_ALARM_INFO);
    WireSlot(out, *slot);
}

static uint32_t ReadSlot(const RSVP_PEER_TLV_S *tlv, RSVP_IF_SLOT_S *slot, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kLongest = 12;
    if (tlv->length > kLongest)
        return RSVP_FAIL("[HA SLOT_LSPALM] tlvLen is invalid.");
    RSVP_READER_S in = tlv->value;
    RSVP_PEER_TLV_S sub{};
    while (RSVP_NextPeerTlv(in, &sub)) {
        if (sub.type == RSVP_HAI_TLV_SLOT_ALARM_INFO) {
            RSVP_ReadPadded(sub.value, [=](RSVP_READER_S &io) { WireSlot(io, *slot); });
            continue;
        }
        RSVP_TRACE(RSVP_DBG_ERROR, "Unkown Tlv(Type: %u).", sub.type);
        RSVP_CountUp(local->backup.slaveCnt.unknownTlv);
    }
    return in.ok ? RSVP_OK : RSVP_FAIL("tlvtype:%u, tlvLen:%u, totalLen:%u.", sub.type, sub.length, tlv->length);
}

uint32_t RSVP_HA_RcvBackupSlotLspAlm(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, local}))
        return RSVP_ERR;
    RSVP_IF_SLOT_S record{};
    uint32_t ret = ReadSlot(tlv, &record, local);
    if (ret != RSVP_OK) {
        RSVP_CountUp(local->backup.slaveCnt.decodeFail);
        return ret;
    }
    if (RSVP_IF_SLOT_S *slot = RSVP_GetOrCreateIfSlot(record.Slot, local))
        slot->ExceedAlrmFlag = record.ExceedAlrmFlag;
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "no memory for slot %u", record.Slot);
    return RSVP_OK;
}
