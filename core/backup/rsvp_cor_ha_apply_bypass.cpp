#include "core/backup/rsvp_cor_ha_apply_bypass.h"

#include <utility>

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_bypass.h"
#include "basic/bypass/rsvp_bas_bypass.h"
#include "basic/model/rsvp_bas_data_del.h"
#include "basic/model/rsvp_bas_data_query.h"
#include "core/backup/rsvp_cor_ha_apply_lsp.h"
#include "core/backup/rsvp_cor_ha_apply_psb.h"
#include "core/bypass/rsvp_cor_frr_bypass.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1195, "rsvp_cor_ha_apply_bypass"};

static void TakeFields(RSVP_HA_BYPASS_S *read, RSVP_BYPASS_TUNNEL_S *bypass)
{
    bypass->state = read->state;
    bypass->flags = read->flags;
    bypass->attr = read->attr;
    bypass->frrBandwidth = read->frrBandwidth;
    bypass->cfgBandwidth = read->cfgBandwidth;
    bypass->bindSeqHigh = read->bindSeqHigh;
    bypass->bindSeqLow = read->bindSeqLow;
    if (!read->rro)
        return;
    RSVP_FreeRroInfo(&bypass->rro);
    bypass->rro = std::exchange(read->rro, nullptr);
}

uint32_t RSVP_HA_CreateBypassTunnl(RSVP_HA_BYPASS_S *read, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({read, local}))
        return RSVP_ERR;
    const RSVP_SESSION_KEY_S &key = read->key;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "RSVP_HA: Slave Board Create Bypass Tunnel! [EgressAddr:0x%x, TunnelId:%d, TunnelExtId:0x%x]\r\n",
               key.destination, key.tunnelId, key.tunnelExtId);
    RSVP_BYPASS_TUNNEL_S *bypass = nullptr;
    if (RSVP_InitBypassTunnel(&key, &bypass, local) != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_EVENT, "ERR:Init Bypass tunnel(dest addr:0x%x, tunnel id:%d) Failed.\r\n", key.destination,
                   key.tunnelId);
        return RSVP_ERR;
    }
    TakeFields(read, bypass);
    for (uint32_t ifIndex = 0; RSVP_HA_NextProtIf(*read, &ifIndex);)
        if (const uint32_t ret = RSVP_AddNewProtIfToBypass(ifIndex, bypass, local); ret != RSVP_OK) {
            RSVP_TRACE(RSVP_DBG_EVENT, "Get or Create Protected IfInfo(Ifindex = %u) failed(ErrCode = %u).\r\n",
                       ifIndex, ret);
            return RSVP_ERR;
        }
    return RSVP_OK;
}

// What the master lists no more, it has unbound. LSPs that are still bound here are about to be told so.
static void DropUnusedInterfaces(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    for (RSVP_BYPASS_PROT_IF_INFO_S &node : bypass->protIfTree)
        if (node.state == RSVP_BYPASS_IF_DELETE && RSVP_TreeIsEmpty(node.boundTree))
            RSVP_DeleteBypassProtIf(bypass, &node, local);
}

static uint32_t UpdateInterfaces(RSVP_HA_BYPASS_S *read, RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    const size_t room = read->protIfSize == 0 ? 0 : RSVP_Left(read->protIfs) / read->protIfSize;
    auto *ifIndexes = room == 0 ? nullptr : RSVP_NewArray<uint32_t>(RSVP_MEM_FRR, room, local);
    if (room != 0 && !ifIndexes)
        return RSVP_NO_MEMORY;
    uint32_t count = 0;
    while (count < room && RSVP_HA_NextProtIf(*read, &ifIndexes[count]))
        count++;
    const uint32_t ret = RSVP_UpdateProtectedIf(count, ifIndexes, bypass, local);
    RSVP_Free(&ifIndexes, local);
    DropUnusedInterfaces(bypass, local);
    return ret;
}

uint32_t RSVP_HA_UpdateBypassTunnl(RSVP_HA_BYPASS_S *read, RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({read, bypass, local}))
        return RSVP_ERR;
    const RSVP_SESSION_KEY_S &key = read->key;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "RSVP_HA: Slave Board Update Bypass Tunnel! [EgressAddr:0x%x, TunnelId:%d, TunnelExtId:0x%x]\r\n",
               key.destination, key.tunnelId, key.tunnelExtId);
    if (read->state == RSVP_BYPASS_DOWN) { // not refreshed: it ages unless it comes up again
        bypass->state = RSVP_BYPASS_DOWN;
        RSVP_RemoveBypassFromProtIfList(bypass, local);
        return RSVP_OK;
    }
    TakeFields(read, bypass);
    bypass->agingMark = 0;
    bypass->backupVer = local->backup.BatchUpdateVer;
    const uint32_t ret = UpdateInterfaces(read, bypass, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "Update Protected If of Bypass(dest addr:0x%x, tunnel id:%d) failed(ErrCode = %u).\r\n",
                   key.destination, key.tunnelId, ret);
    return ret;
}

uint32_t RSVP_HA_CreateOrUpdateBypassTunnl(RSVP_HA_BYPASS_S *read, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({read, local}))
        return RSVP_ERR;
    if (RSVP_BYPASS_TUNNEL_S *bypass = RSVP_FindBypass(read->key, local))
        return RSVP_HA_UpdateBypassTunnl(read, bypass, local);
    if (read->state != RSVP_BYPASS_DOWN)
        return RSVP_HA_CreateBypassTunnl(read, local);
    RSVP_TRACE(
        RSVP_DBG_FRR,
        "New Bypass Tunnel Info(dest addr:0x%x, tunnel id:%d), but its state is down, so no need to process!\r\n",
        read->key.destination, read->key.tunnelId);
    return RSVP_OK;
}

uint32_t RSVP_HA_RcvRealBackupBypTunnlMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Recv backup Bypass Tunnl.\r\n");
    RSVP_HA_BYPASS_S read{};
    uint32_t ret = RSVP_HA_DecTlv_BackupBypass(&tlv, &read, local);
    if (ret != RSVP_OK) {
        RSVP_TRACE(RSVP_DBG_EVENT, "Fail to decode backup bypass tunnel(ErrCode = %u).", ret);
        RSVP_CountUp(local->backup.slaveCnt.decodeFail);
        return ret;
    }
    ret = RSVP_HA_CreateOrUpdateBypassTunnl(&read, local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_EVENT,
                   "RSVP_HA: Slave Board create or update bypass tunnel(dest addr:0x%x, tunnel id:%d) Failed.",
                   read.key.destination, read.key.tunnelId);
    local->bypass.GlobalBypassSeqNoHigh = read.bindSeqHigh;
    local->bypass.GlobalBypassSeqNoLow = read.bindSeqLow;
    RSVP_FreeRroInfo(&read.rro);
    return ret;
}

static RSVP_PSB_S *AnyBoundLsp(const RSVP_BYPASS_TUNNEL_S &bypass)
{
    for (const RSVP_BYPASS_PROT_IF_INFO_S &node : bypass.protIfTree)
        if (const RSVP_FRR_INFO_S *frr = RSVP_TreeFirst(node.boundTree))
            return frr->psb;
    return nullptr;
}

// The master's word on these LSPs comes before or after. Those that are on the bypass have no other way.
void RSVP_HA_DeleteBypass(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, local}))
        return;
    while (RSVP_PSB_S *psb = AnyBoundLsp(*bypass))
        if (RSVP_IsBypassInUse(psb))
            RSVP_HA_DelP2PLsp(&psb->leafKey, local);
        else
            RSVP_HA_DropBinding(psb, local);
    RSVP_DeleteBypassTunnl(bypass, local);
}

uint32_t RSVP_HA_RcvRealBackupDelBypMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP_HA: Recv backup Del Bypass Tunnl.\r\n");
    RSVP_SESSION_KEY_S key{};
    RSVP_HA_DecTlv_BypassDelete(&tlv, &key, local);
    RSVP_BYPASS_TUNNEL_S *bypass = RSVP_FindBypass(key, local);
    if (!bypass) {
        RSVP_TRACE(
            RSVP_DBG_EVENT,
            "RSVP_HA: Slave Cannot find porper BypassTunnl(dest addr:0x%x, tunnel id:%d) when rcvRealBkp Del Byp.",
            key.destination, key.tunnelId);
        return RSVP_ERR;
    }
    RSVP_HA_DeleteBypass(bypass, local);
    return RSVP_OK;
}
