// The service knows its entries by a text, which is made of the key here.
#include "basic/interface/rsvp_bas_dsync.h"

#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "platform/maintenance.h"
#include "platform/text.h"

static constexpr RSVP_SOURCE_S kSource{1151, "rsvp_bas_dsync"};

uint32_t RSVP_DSYNC_InitLib(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const DS_PARAM_S param{local->RsvpPid, local->RsvpCid, local->frame.memHandles[RSVP_MEM_SIGNAL]};
    local->interface.dsyncLib = DS_InitLib(&param);
    return local->interface.dsyncLib ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_DSYNC_DeInitLib(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (local->interface.dsyncLib)
        DS_DestroyLib(local->interface.dsyncLib);
    local->interface.dsyncLib = nullptr;
    return RSVP_OK;
}

struct KEY_TEXT_S {
    char text[64];
    uint8_t length;
};
static KEY_TEXT_S TextOf(RSVP_DSYNC_KEY_S key)
{
    KEY_TEXT_S name{};
    name.length = static_cast<uint8_t>(
        snprintf_truncated_s(name.text, sizeof(name.text), "RSVP(%u-%u)", key.dataType, key.subType));
    return name;
}

static uint32_t AddTimeStamp(const char *which, decltype(DS_AddBeginTimeStamp) *add, RSVP_DSYNC_KEY_S key,
                             RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const uint32_t pid = local->peers.ifm.pid;
    const KEY_TEXT_S name = TextOf(key);
    RSVP_TRACE(RSVP_DBG_EVENT, "[DSYNC]<INFO>Add DYNC %s time: Pid(0x%x), Key(%u-%u).", which, pid, key.dataType,
               key.subType);
    if (add(local->interface.dsyncLib, pid, name.text, name.length) != ZIB_OK)
        return RSVP_FAIL("[DSYNC]<ERR>Failed to add DYNC %s time.", which);
    return RSVP_OK;
}

uint32_t RSVP_DSYNC_AddBeginTimeStamp(RSVP_DSYNC_KEY_S key, RSVP_LOCAL_DATA_S *local)
{
    return AddTimeStamp("begin", DS_AddBeginTimeStamp, key, local);
}

uint32_t RSVP_DSYNC_AddEndTimeStamp(RSVP_DSYNC_KEY_S key, RSVP_LOCAL_DATA_S *local)
{
    return AddTimeStamp("end", DS_AddEndTimeStamp, key, local);
}

uint32_t RSVP_DSYNC_AddDataStatistics(RSVP_DSYNC_KEY_S key, uint32_t kind, uint32_t value, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    const uint32_t pid = local->peers.ifm.pid;
    const KEY_TEXT_S name = TextOf(key);
    RSVP_TRACE(RSVP_DBG_EVENT, "[DSYNC]<INFO>Add DYNC data statistics: Pid(0x%x), Key(%u-%u), Type(%u), Num(%u).", pid,
               key.dataType, key.subType, kind, value);
    if (DS_AddDataStatistics(local->interface.dsyncLib, pid, name.text, name.length, kind, value) != ZIB_OK)
        return RSVP_FAIL("[DSYNC]<ERR>Failed to DYNC data statistics.");
    return RSVP_OK;
}
