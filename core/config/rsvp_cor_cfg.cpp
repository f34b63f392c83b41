// Several of these classes are shared with other components, so that a record first tells whose it is. Deleting a
// threshold or a rate leaves it as it was.
#include "core/config/rsvp_cor_cfg.h"

#include "basic/distributed/rsvp_bas_dix.h"
#include "basic/interface/rsvp_bas_ifm.h"
#include "basic/maintain/rsvp_bas_fm.h"
#include "basic/peers/rsvp_bas_cm.h"
#include "core/distributed/rsvp_cor_dix_ability.h"
#include "core/interface/rsvp_cor_if_lib.h"
#include "include/rsvp_config_record.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_orlu.h"
#include "scheduler/rsvp_bas_timer_log.h"

static constexpr RSVP_SOURCE_S kSource{1051, "rsvp_cor_cfg"};

static constexpr uint32_t kOwnKind = 8; // of a threshold or CAR record that is meant for RSVP

// Thresholds of the LSP alarm

struct THRESHOLD_RECORD_S {
    uint32_t kind;
    uint32_t upper; // percent
    uint32_t lower;
};
// Takes three 32-bit values in wire order, 12 bytes in all. The record starts zeroed.
static THRESHOLD_RECORD_S ReadThreshold(const uint8_t *bytes)
{
    THRESHOLD_RECORD_S record{};
    RSVP_READER_S io = RSVP_CfgReader(bytes, RSVP_CFG_LSP_THRESHOLD_LEN);
    WIRE_U32(record.kind);
    WIRE_U32(record.upper);
    WIRE_U32(record.lower);
    return record;
}

// The lower value must be strictly below the upper one: 80 and 75 pass, 75 and 75 do not. A record
// of another kind also gives RSVP_ERR, so the caller cannot tell it from a bad range.
uint32_t RSVP_lsValidThresholdPara(const uint8_t *bytes)
{
    if (RSVP_AnyNull({bytes}))
        return RSVP_ERR;
    const THRESHOLD_RECORD_S record = ReadThreshold(bytes);
    return record.kind == kOwnKind && record.lower < record.upper ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_ProcMplsThresholdCreateOrSet(const uint8_t *bytes, RSVP_LOCAL_DATA_S *local)
{
    constexpr THRESHOLD_RECORD_S kDefault{.upper = 80, .lower = 75};
    if (RSVP_AnyNull({bytes, local}))
        return RSVP_ERR;
    THRESHOLD_RECORD_S record = ReadThreshold(bytes);
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc Global rsvp lsp threshold, uppervalue=%d, lowervalue=%d.", record.upper,
               record.lower);
    // One zero replaces both values, so that a default is never paired with a configured value. An
    // upper of 50 with a lower of 0 passes the validation and ends up here as 80 and 75.
    if (record.upper == 0 || record.lower == 0)
        record = kDefault;
    local->config.lspThresUpper = record.upper;
    local->config.lspThresLower = record.lower;
    // The new limits are stored first, so both alarm checks run with them in place. The second
    // check is skipped if the first fails, but the limits stay stored.
    const uint32_t ret = RSVP_ProcLspThresAlarm(local);
    return ret != RSVP_OK ? ret : RSVP_ProcLspTotalAlarm(local);
}

uint32_t RSVP_ProcMplsThresholdUpdate(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Proc Global Threshold Update: usOpCode = %d.", operation);
    const uint32_t ret = RSVP_lsValidThresholdPara(record);
    // Validation comes first for each operation, so even a delete returns RSVP_ERR for a record
    // that does not pass; a valid one returns RSVP_OK and changes nothing.
    return ret == RSVP_OK && RSVP_IsCreateOrSet(operation) ? RSVP_ProcMplsThresholdCreateOrSet(record, local) : ret;
}

// Verification switches

struct VERIFY_RECORD_S {
    uint32_t producer; // RSVP_COMP_: whose data is verified
    uint32_t consumer;
    uint8_t state; // 1 on
    uint8_t type;
};
static VERIFY_RECORD_S ReadVerify(const uint8_t *bytes)
{
    VERIFY_RECORD_S record{};
    RSVP_READER_S io = RSVP_CfgReader(bytes, RSVP_CFG_VERIFY_SWITCH_LEN);
    WIRE_U32(record.producer);
    WIRE_U32(record.consumer);
    WIRE_U8(record.state);
    WIRE_U8(record.type);
    return record;
}

static void SetIfmVerification(uint8_t state, RSVP_LOCAL_DATA_S *local)
{
    uint8_t &stored = local->peers.ifmVerifySwitch;
    RSVP_TRACE(RSVP_DBG_EVENT, "[VERIFICATION]<INFO>[IFMLIB]: Proc verification Update: oldState = %u, newState = %u.",
               stored, state);
    // A repeated setting ends here, so the interface manager is not called again for it.
    if (stored == state)
        return;
    // Stored before the update call, which is given 'local' alone and not the new state. A router
    // instance that is not master keeps the state but sends no update.
    stored = state;
    if (RSVP_IsMaster(local))
        RSVP_IfmBlackBox(local, "[VERIFY]<INFO>[IFMLIB]User config verification, verify state = %u.\r\n",
                         RSVP_IFM_UpdateVerifyCfg(local));
}

static void SetTemVerification(uint8_t state, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kDelayMs = 5000;
    // Compared with the old state, so it has to be worked out before the store below. Going from 0
    // to 1 starts the 5-second timer; a second 1 does not start it again.
    const bool isTurnedOn = state == 1 && local->peers.temVerifySwitch != 1;
    local->peers.temVerifySwitch = state;
    if (isTurnedOn)
        RSVP_StartDelayVerifyTimer(kDelayMs, local);
}

// The producer selects the switch to set, and an unknown producer is ignored with RSVP_OK. The
// consumer is not looked at here; RSVP_ProcSysVrfcUpdate has filtered on it before calling.
uint32_t RSVP_ProcSysVrfcCreateOrSet(const uint8_t *bytes, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bytes, local}))
        return RSVP_ERR;
    const VERIFY_RECORD_S record = ReadVerify(bytes);
    if (record.producer == RSVP_COMP_IFM)
        SetIfmVerification(record.state, local);
    else if (record.producer == RSVP_COMP_TEM)
        SetTemVerification(record.state, local);
    else if (record.producer == RSVP_COMP_RSVP)
        local->peers.rsvpVerifySwitch = record.state;
    return RSVP_OK;
}

uint32_t RSVP_ProcSysVrfcUpdate(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bytes, local}))
        return RSVP_ERR;
    const VERIFY_RECORD_S record = ReadVerify(bytes);
    RSVP_TRACE(RSVP_DBG_EVENT,
               "Proc verification Update: usOpCode = %d, producerType = 0x%x, consumerType = 0x%x, state = %u, type = "
               "%u.",
               operation, record.producer, record.consumer, record.state, record.type);
    // Records for another consumer are no error, as they are simply not ours. A delete also ends
    // here and leaves the switches as they are.
    if (record.consumer != RSVP_COMP_RSVP || !RSVP_IsCreateOrSet(operation))
        return RSVP_OK;
    return RSVP_ProcSysVrfcCreateOrSet(bytes, local);
}

// Default rates

struct CAR_RECORD_S {
    uint16_t kind;
    uint8_t carType;
    RSVP_CAR_DEFAULT_S rates;
};
// The skips keep the fields at their offsets: the kind is at byte 0, carType at 3, packetLen at
// 36, and the four rates run from 40 to 55. The rates must be read in the order cir, cbs, pir,
// pbs.
static CAR_RECORD_S ReadCar(const uint8_t *bytes)
{
    CAR_RECORD_S record{};
    RSVP_READER_S io = RSVP_CfgReader(bytes, RSVP_CFG_SESSION_CAR_LEN);
    WIRE_U16(record.kind);
    WIRE_SKIP(1);
    WIRE_U8(record.carType);
    WIRE_SKIP(32);
    WIRE_U16(record.rates.packetLen);
    WIRE_SKIP(2);
    WIRE_U32(record.rates.cir);
    WIRE_U32(record.rates.cbs);
    WIRE_U32(record.rates.pir);
    WIRE_U32(record.rates.pbs);
    return record;
}

uint32_t RSVP_ProSessionCarDefaultValueCreateOrSet(const uint8_t *bytes, RSVP_LOCAL_DATA_S *local)
{
    enum : uint8_t { SESSION_CAR = 0, MICRO_CAR = 2 };
    if (RSVP_AnyNull({bytes, local}))
        return RSVP_ERR;
    const auto [kind, carType, rates] = ReadCar(bytes);
    // RSVP_OK and not an error, unlike a threshold record of a foreign kind.
    if (kind != kOwnKind)
        return RSVP_OK;
    if (carType == SESSION_CAR)
        local->config.sessionCar = rates;
    // The capability is set along with the rates, so it marks that micro rates have been
    // configured. A carType other than 0 or 2 is traced below but stored nowhere.
    if (carType == MICRO_CAR) {
        local->config.microCar = rates;
        local->config.microCarCap = 1;
    }
    RSVP_TRACE(RSVP_DBG_EVENT,
               "[RSVP-TE car]Proc Rsvp-te car default value create or set: carType = %u carPktLen = %udefaultCbs = %u "
               "defaultCir = %u defaultPir = %u defaultPbs = %u.",
               carType, rates.packetLen, rates.cbs, rates.cir, rates.pir, rates.pbs);
    return RSVP_OK;
}

uint32_t RSVP_ProcSessionCarDefaultValue(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-TE car]Proc Rsvp-te car default value: usOpCode = %d.", operation);
    return RSVP_IsCreateOrSet(operation) ? RSVP_ProSessionCarDefaultValueCreateOrSet(record, local) : RSVP_OK;
}

// Diagnosis

static bool IsOn(uint8_t ownSwitch, const RSVP_LOCAL_DATA_S *local)
{
    // An own setting wins over the global switch: with RSVP_ORLU_ON diagnosis stays on even if the
    // global one is 0. From RSVP_ORLU_FOLLOW upwards the global switch decides.
    return ownSwitch >= RSVP_ORLU_FOLLOW ? local->config.orluGlobalSwitch != 0 : ownSwitch == RSVP_ORLU_ON;
}

// Gives 1 or 0, but RSVP_ERR for a null pointer, so callers compare with 1 instead of testing for
// non-zero.
uint32_t RSVP_ORLU_CmdIsOpen(RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({local}) ? RSVP_ERR : IsOn(local->config.orluAppSwitch, local);
}

uint32_t RSVP_ORLU_HealthCmdIsOpen(RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({local}) ? RSVP_ERR : IsOn(local->config.orluHealthSwitch, local);
}

// When diagnosis goes on or off with it, the LSPs and the remote peer exchange are told.
static void SetDiagnosisSwitch(uint8_t *stored, uint8_t value, RSVP_LOCAL_DATA_S *local)
{
    // The effective state is taken before and after the store, since 'stored' may be either the
    // global or the application switch. If the application is set to on and the global switch goes
    // off, both readings are 1 and nobody is told.
    const uint32_t wasOpen = RSVP_ORLU_CmdIsOpen(local);
    *stored = value;
    const uint32_t isOpen = RSVP_ORLU_CmdIsOpen(local);
    if (isOpen == wasOpen)
        return;
    RSVP_ProcOrluAbilityChange(isOpen, local);
    // Our own LSR id stands on both sides of the key, matching the id with which the peer is added
    // below.
    const RSVP_DIX_PEER_KEY_S ownPeer{local->LsrId, local->LsrId};
    if (isOpen == 1)
        RSVP_TryAddFixDixPeer(local->LsrId, local);
    else
        RSVP_DelDixPeer(&ownPeer, local);
}

uint32_t RSVP_ProcOrluGlobalSwitch(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    uint32_t isOn = 0;
    RSVP_READER_S io = RSVP_CfgReader(record, RSVP_CFG_ORLU_GLOBAL_LEN);
    WIRE_U32(isOn);
    // Only a set counts here; a create or delete leaves the global switch alone. Any non-zero
    // value becomes RSVP_ORLU_ON.
    if (operation == CMF_OP_SET)
        SetDiagnosisSwitch(&local->config.orluGlobalSwitch, isOn != 0 ? RSVP_ORLU_ON : RSVP_ORLU_OFF, local);
    return RSVP_OK;
}

struct ORLU_APP_RECORD_S {
    uint32_t application;
    uint32_t isOn;
};
static ORLU_APP_RECORD_S ReadOrluApp(const uint8_t *bytes)
{
    ORLU_APP_RECORD_S record{};
    RSVP_READER_S io = RSVP_CfgReader(bytes, RSVP_CFG_ORLU_APP_LEN);
    WIRE_U32(record.application);
    WIRE_U32(record.isOn);
    return record;
}

// Nothing for an operation that leaves the switch alone.
static std::optional<uint8_t> AppSwitchAfter(const uint8_t *record, uint32_t operation)
{
    // Creating or setting gives an explicit on or off. A delete does not mean off: it returns the
    // switch to following the global one, so diagnosis may stay on or even come on after it.
    if (RSVP_IsCreateOrSet(operation))
        return ReadOrluApp(record).isOn != 0 ? RSVP_ORLU_ON : RSVP_ORLU_OFF;
    return operation == CMF_OP_DELETE ? std::optional<uint8_t>(RSVP_ORLU_FOLLOW) : std::nullopt;
}

uint32_t RSVP_ProcOrluAppsSwitch(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    // Goes through SetDiagnosisSwitch and not a plain store, so that a change of the effective
    // state reaches the LSPs and the peer exchange.
    if (const std::optional<uint8_t> value = AppSwitchAfter(record, operation))
        SetDiagnosisSwitch(&local->config.orluAppSwitch, *value, local);
    return RSVP_OK;
}

uint32_t RSVP_ProcOrluAppsHealthSwitch(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Last orlu app switch:%u.\r\n", RSVP_ORLU_HealthCmdIsOpen(local));
    const std::optional<uint8_t> value = AppSwitchAfter(record, operation);
    if (!value)
        return RSVP_OK;
    // A plain store is enough here, because the health switch takes no part in RSVP_ORLU_CmdIsOpen
    // and so cannot change what was announced.
    local->config.orluHealthSwitch = *value;
    RSVP_TRACE(RSVP_DBG_EVENT, "New orlu app switch:%u.\r\n", RSVP_ORLU_HealthCmdIsOpen(local));
    return RSVP_OK;
}

uint32_t RSVP_ProcOrluAppRecord(const uint8_t *record, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    enum : uint32_t { DIAGNOSIS = 11, HEALTH = 21 };
    if (RSVP_AnyNull({record, local}))
        return RSVP_ERR;
    // The application is read whatever the operation is, so a delete must name it as well. The
    // handlers get the whole record and read it again. An application other than these two gives
    // RSVP_ERR.
    switch (ReadOrluApp(record).application) {
    case DIAGNOSIS:
        return RSVP_ProcOrluAppsSwitch(record, operation, local);
    case HEALTH:
        return RSVP_ProcOrluAppsHealthSwitch(record, operation, local);
    default:
        return RSVP_ERR;
    }
}
