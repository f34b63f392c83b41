#include "core/backup/rsvp_cor_ha_rbackup_if.h"

#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"

static constexpr RSVP_SOURCE_S kSource{1218, "rsvp_cor_ha_rbackup_if"};

uint32_t RSVP_HA_RealBkpUpdateIFEntry(const RSVP_IFENTRY_S *ifEntry, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (!ifEntry)
        return RSVP_OK;
    if (RSVP_HA_IsRealBackupNeeded(local))
        RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_IF, ifEntry->IfIndex), local);
    else
        RSVP_TRACE(RSVP_DBG_EVENT, "RSVP HA No need to realbkp ifentry[IfIndex:%u]", ifEntry->IfIndex);
    return RSVP_OK;
}

uint32_t RSVP_HA_RealBkpUpdateAddr(const RSVP_ADDR_S *addr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({addr, local}))
        return RSVP_ERR;
    if (RSVP_HA_IsRealBackupNeeded(local))
        RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_ADDR, addr->address), local);
    else
        RSVP_TRACE(RSVP_DBG_EVENT, "RSVP HA No need to realbkp addr[ipaddr:%u]", addr->address);
    return RSVP_OK;
}
