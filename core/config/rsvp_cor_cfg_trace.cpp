// The socket service traces the packets of an interface or of a local address. A trace that is configured before its
// interface or address exists is found in the database when the socket is bound or opened.
#include "core/config/rsvp_cor_cfg_trace.h"

#include <optional>

#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/socket/rsvp_bas_socket_spec.h"
#include "core/config/rsvp_cor_cfg_db.h"
#include "include/rsvp_config_record.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"

static constexpr RSVP_SOURCE_S kSource{1051, "rsvp_cor_cfg_trace"};

static uint32_t StoredHandle(RSVP_DB_TABLE_S table, const char *keyName, uint32_t key, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_DB_ROW_S row = RSVP_ReadDbRow(table, key);
    if (row.outcome == RSVP_DB_FOUND && row.key == key)
        return row.value;
    if (row.outcome == RSVP_DB_FOUND)
        RSVP_TRACE(RSVP_DBG_ERROR, "Can not find coressponding record(%s = 0x%x).", keyName, key);
    else if (row.outcome == RSVP_DB_NO_DATABASE)
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to get DB(ErrCode = %u).", row.code);
    else if (row.outcome == RSVP_DB_NO_SELECT)
        RSVP_TRACE(RSVP_DBG_ERROR, "CMF_DBBeginSelect Failed! RetCode = %d.", row.code);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "Failed to fetch record(ErrCode = 0x%x).", row.code);
    return 0;
}

uint32_t RSVP_GetPktTraceHandleByIf(RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({ifEntry, local}))
        return 0;
    if (ifEntry->ifPktTraceHandle == 0)
        ifEntry->ifPktTraceHandle = StoredHandle(RSVP_DB_IF_TRACE, "IfIndex", ifEntry->IfIndex, local);
    return ifEntry->ifPktTraceHandle;
}

uint32_t RSVP_GetPktTraceHandleByIp(RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({addr, local}))
        return 0;
    if (addr->socket.pktTraceHandle == 0)
        addr->socket.pktTraceHandle = StoredHandle(RSVP_DB_IP_TRACE, "IpAddr", addr->address, local);
    return addr->socket.pktTraceHandle;
}

struct TRACE_RECORD_S {
    uint32_t key; // interface index or address
    uint32_t handle;
};
static TRACE_RECORD_S ReadTrace(const uint8_t *bytes)
{
    TRACE_RECORD_S record{};
    RSVP_READER_S io = RSVP_CfgReader(bytes, RSVP_CFG_PACKET_TRACE_LEN);
    WIRE_U32(record.key);
    WIRE_U32(record.handle);
    return record;
}

// The handle to apply in place of 'present', if the operation changes it.
static std::optional<uint32_t> NewHandle(const TRACE_RECORD_S &record, uint32_t operation, uint32_t present,
                                         uint16_t *version, const RSVP_LOCAL_DATA_S *local)
{
    uint32_t handle = present;
    if (RSVP_IsCreateOrSet(operation)) {
        *version = local->peers.CfgSmoothVer;
        handle = record.handle;
    } else if (operation == CMF_OP_DELETE) {
        handle = 0;
    }
    return handle != present ? std::optional(handle) : std::nullopt;
}

uint32_t RSVP_TriggerIfPktTrace(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bytes, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP trigger if packet trace, OpCode = %u.", operation);
    const TRACE_RECORD_S record = ReadTrace(bytes);
    RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(record.key, local);
    if (!ifEntry)
        return RSVP_OK;
    if (auto handle = NewHandle(record, operation, ifEntry->ifPktTraceHandle, &ifEntry->pktTraceVer, local))
        RSVP_SetIfPktTraceAbility(ifEntry, *handle, local);
    return RSVP_OK;
}

uint32_t RSVP_TriggerIpPktTrace(const uint8_t *bytes, uint32_t operation, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bytes, local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP trigger ip packet trace, OpCode = %u.", operation);
    const TRACE_RECORD_S record = ReadTrace(bytes);
    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, record.key);
    if (!addr)
        return RSVP_OK;
    if (auto handle = NewHandle(record, operation, addr->socket.pktTraceHandle, &addr->pktTraceVer, local))
        RSVP_SetIpPktTraceAbility(addr, *handle, local);
    return RSVP_OK;
}
