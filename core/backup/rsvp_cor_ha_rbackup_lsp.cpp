#include "core/backup/rsvp_cor_ha_rbackup_lsp.h"

#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_psb.h"

static constexpr RSVP_SOURCE_S kSource{1221, "rsvp_cor_ha_rbackup_lsp"};

#define BACKUP_LSP_FMT "DestAddr=0x%x, TunnelId=%u, ExtendedId=0x%x, SenderAddr=0x%x, %s=%u, LeafAddr=0x%x, "
#define BACKUP_LSP_ARGS(key, lspName)                                                                                  \
    (key).destination, (key).tunnelId, (key).tunnelExtId, (key).sender, lspName, (key).lspId, (key).subLsp.leafDest

void RSVP_HA_RealBkpUpdateLsp(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || RSVP_IsPsbConnectSuccess(psb) == 0)
        return;
    const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
    if (!RSVP_HA_IsRealBackupNeeded(local)) {
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "RSVP HA no need to realbkp this lsp[" BACKUP_LSP_FMT
                   "SubGroupId=0x%x, SubGroupOrigId=x%x] to slave",
                   BACKUP_LSP_ARGS(key, "LspID"), key.subLsp.subGroupId, key.subLsp.subGroupOrigId);
        return;
    }
    // To the end: behind the bypass that it may have been bound to meanwhile.
    if (RSVP_HA_QueueObjectLast(RSVP_HaiObject(RSVP_HAI_TLV_LSP, key), local) == RSVP_OK)
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "RSVP_HA: Real backup update lsp (LspId: %d, LeafAddr: 0x%x, SubGroupId: 0x%x, SubGroupOrigId: x%x) "
                   "success.",
                   key.lspId, key.subLsp.leafDest, key.subLsp.subGroupId, key.subLsp.subGroupOrigId);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP HA update Lsp failed when send update lsp msg to slave");
}

void RSVP_HA_RealBkpUpdateKnownLsp(const RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (psb && psb->isBackedUp != 0)
        RSVP_HA_RealBkpUpdateLsp(psb, local);
}

void RSVP_HA_RealBkpDelLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({psb, local}) || !RSVP_HA_IsRealBackupNeeded(local))
        return;
    const RSVP_S2L_LEAF_KEY_S &key = psb->leafKey;
    RSVP_HA_DropObject(RSVP_HaiObject(RSVP_HAI_TLV_LSP, key), local);
    if (psb->isBackedUp == 0)
        return;
    psb->isBackedUp = 0;
    if (RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_LSP_DELETE, key), local) == RSVP_OK)
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "Delete Lsp (" BACKUP_LSP_FMT "SubGroupId=0x%x, SubGroupOrigId=0x%x] message has been sent to "
                   "backup rsvp!",
                   BACKUP_LSP_ARGS(key, "LspId"), key.subLsp.subGroupId, key.subLsp.subGroupOrigId);
    else
        RSVP_TRACE(RSVP_DBG_ERROR, "RSVP HA del Lsp failed when send del lsp msg to slave");
}

void RSVP_HA_RealBkpRestOfLsp(RSVP_PSB_S *psb, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_IsPsbConnectSuccess(psb) != 0)
        RSVP_HA_RealBkpUpdateLsp(psb, local);
    else
        RSVP_HA_RealBkpDelLsp(psb, local);
}
