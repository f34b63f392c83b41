#include "core/backup/rsvp_cor_ha_rbackup_nbr.h"

#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_nbr.h"
#include "core/backup/rsvp_cor_ha_object.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_nbr.h"

static constexpr RSVP_SOURCE_S kSource{1219, "rsvp_cor_ha_rbackup_nbr"};

// A neighbour with this router's own address at both ends is nobody.
static bool IsOwnAddress(uint32_t localAddr, uint32_t nbrAddr)
{
    return localAddr != 0 && localAddr == nbrAddr;
}

static uint32_t QueueNbr(const RSVP_HA_NBR_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_NBR, key), local) != RSVP_OK)
        return RSVP_FAIL("Fails to send Nbr update message to slave.");
    RSVP_TRACE(RSVP_DBG_EVENT, "[RSVP-NSR: Succeeds to send Nbr (NbrAddr=0x%x) update message to slave]", key.nbrAddr);
    return RSVP_OK;
}

uint32_t RSVP_HA_RealBkpUpdateNbr(const RSVP_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    const RSVP_NBR_KEY_S &key = nbr->key;
    if (!RSVP_HA_IsRealBackupNeeded(local) || IsOwnAddress(key.localAddr, key.nbrAddr)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Need not to send Nbr update message to slave.");
        return RSVP_OK;
    }
    return QueueNbr({key.localAddr, key.nbrAddr, 0}, local);
}

uint32_t RSVP_HA_RealBkpUpdateNodeIdNbr(const RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    return RSVP_HA_IsRealBackupNeeded(local) ? QueueNbr({0, nbr->nodeId, 1}, local) : RSVP_OK;
}

uint32_t RSVP_HA_RealBkpDelNbr(const uint32_t *localAddr, const uint32_t *nbrAddr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({localAddr, nbrAddr, local}))
        return RSVP_ERR;
    if (!RSVP_HA_IsRealBackupNeeded(local) || IsOwnAddress(*localAddr, *nbrAddr)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "No need realbkp this del nbr[LocalAddr:0x%x, NbrAddr:0x%x]", *localAddr, *nbrAddr);
        return RSVP_OK;
    }
    // An update that waits would tell of the next neighbour with these addresses, and the deletion behind it end that.
    RSVP_HA_DropObject(RSVP_HaiObject(RSVP_HAI_TLV_NBR, RSVP_HA_NBR_KEY_S{*localAddr, *nbrAddr, 0}), local);
    RSVP_HA_QueueObjectLast(RSVP_HaiObject(RSVP_HAI_TLV_NBR_DELETE, RSVP_HA_NBR_KEY_S{*localAddr, *nbrAddr, 0}), local);
    return RSVP_OK;
}

uint32_t RSVP_HA_RealBkpDelNodeIdNbr(const RSVP_NODEID_NBR_S *nbr, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({nbr, local}))
        return RSVP_ERR;
    if (!RSVP_HA_IsRealBackupNeeded(local))
        return RSVP_OK;
    RSVP_HA_DropObject(RSVP_HaiObject(RSVP_HAI_TLV_NBR, RSVP_HA_NBR_KEY_S{0, nbr->nodeId, 1}), local);
    return RSVP_HA_QueueObjectLast(
        RSVP_HaiObject(RSVP_HAI_TLV_NBR_DELETE, RSVP_HA_NBR_KEY_S{local->LsrId, nbr->nodeId, 1}), local);
}
