// Reads of the configuration database. The records that are replayed at start of work are in rsvp_bas_cm_restore.
#include "core/config/rsvp_cor_cfg_db.h"

#include <iterator>

#include "basic/peers/rsvp_bas_cm_restore.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_wire.h"
#include "platform/config.h"
#include "platform/host.h"

static constexpr RSVP_SOURCE_S kSource{1051, "rsvp_cor_cfg_db"};

static constexpr uint32_t kLongestRow = 16;

static void WireRow(auto &io, auto &row)
{
    WIRE_U32(row.key);
    WIRE_U32(row.value);
}

RSVP_DB_ROW_S RSVP_ReadDbRow(RSVP_DB_TABLE_S table, uint32_t key)
{
    uint32_t db = 0;
    if (uint32_t code = ZIB_GetEnvValue(ZIB_ENV_DATABASE, &db))
        return {RSVP_DB_NO_DATABASE, code};
    uint32_t select = 0;
    if (uint32_t code = RSVP_BeginSelect(db, table.number, {{0, key}}, &select))
        return {RSVP_DB_NO_SELECT, code};
    uint8_t bytes[kLongestRow] = {};
    CMF_DB_FETCH_S fetch = {table.rowLength, 1, table.rowLength, table.rowLength, bytes};
    const uint32_t code = CMF_DBFetchSelectRec(select, &fetch);
    CMF_DBEndSelect(select);
    if (code != ZIB_OK)
        return {code == CMF_DB_END ? RSVP_DB_NO_ROW : RSVP_DB_NO_FETCH, code};

    RSVP_DB_ROW_S row{RSVP_DB_FOUND};
    RSVP_READER_S in{bytes, std::end(bytes), true};
    WireRow(in, row);
    return row;
}

// Capacity values

static void SetCapacity(uint32_t item, uint32_t value, RSVP_LOCAL_DATA_S *local)
{
    enum : uint32_t {
        CPU_OVERLOAD_CONTROL = 0x08968001,
        BASE_LSP_NUMBER = 0x09040001,
        TOTAL_LSP_NUMBER = 0x09040009,
        LOOPBACKS = 0x09E48004,
    };
    switch (item) {
    case CPU_OVERLOAD_CONTROL:
        local->frame.CPUOverloadCtrlFlag = value != 0;
        break;
    case BASE_LSP_NUMBER:
        local->lsp.baseLspNum = value;
        break;
    case TOTAL_LSP_NUMBER:
        local->lsp.PafTotalLspNum = value;
        break;
    case LOOPBACKS:
        local->interface.loopbackCap = value & 0xFF;
        break;
    default:
        break;
    }
}

void RSVP_SetPafValue(const CMF_DB_FETCH_S *fetch, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({fetch, local}) || RSVP_AnyNull({fetch->data}))
        return;
    const auto *bytes = static_cast<const uint8_t *>(fetch->data);
    RSVP_READER_S rows{bytes, bytes + fetch->bufSize, true};
    for (uint32_t i = 0; i < fetch->recNum; i++) {
        RSVP_READER_S in = RSVP_Nested(rows, fetch->recLen);
        RSVP_DB_ROW_S row{};
        WireRow(in, row);
        if (in.ok)
            SetCapacity(row.key, row.value, local);
    }
}

uint32_t RSVP_RestorePAFFromDB(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Restore Paf from DB.");
    uint32_t db = 0;
    uint32_t select = 0;
    ZIB_GetEnvValue(ZIB_ENV_DATABASE, &db);
    if (RSVP_BeginSelect(db, RSVP_DB_CAPACITY.number, {}, &select) != ZIB_OK)
        return RSVP_FAIL("Get Paf cfg select handle fail.");

    uint8_t bytes[RSVP_DB_CAPACITY.rowLength] = {};
    CMF_DB_FETCH_S fetch = {sizeof(bytes), 1, sizeof(bytes), sizeof(bytes), bytes};
    uint32_t ret = CMF_DBFetchSelectRec(select, &fetch);
    for (; ret == ZIB_OK && fetch.recNum != 0; ret = CMF_DBFetchSelectRec(select, &fetch)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Get Paf record in the DB.");
        RSVP_SetPafValue(&fetch, local);
    }
    CMF_DBEndSelect(select);
    if (ret == CMF_DB_END)
        RSVP_TRACE(RSVP_DBG_ERROR, "No such Paf record in the DB.");
    else if (ret != ZIB_OK)
        RSVP_TRACE(RSVP_DBG_ERROR, "Fetch Paf record from DB fail.");
    return RSVP_OK;
}

// MPLS MTU

uint32_t RSVP_GetIfMtuFromDB(uint32_t ifIndex, uint32_t *mtu, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kDefaultMtu = 1500;
    if (RSVP_AnyNull({mtu, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Get Mpls Interface record by IfIndex  %u", ifIndex);
    const RSVP_DB_ROW_S row = RSVP_ReadDbRow(RSVP_DB_MPLS_IF, ifIndex);
    switch (row.outcome) {
    case RSVP_DB_FOUND:
        *mtu = row.value;
        return RSVP_OK;
    case RSVP_DB_NO_ROW:
        RSVP_TRACE(RSVP_DBG_EVENT, "Read Mpls Interface record for IfIndex %u end.", ifIndex);
        *mtu = kDefaultMtu;
        return RSVP_OK;
    case RSVP_DB_NO_FETCH:
        return RSVP_FAIL("Fetch Mpls Interface record for IfIndex %u fail.", ifIndex);
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "CMF_DBBeginSelect Failed! RetCode = %u.", row.code);
        return row.code;
    }
}
