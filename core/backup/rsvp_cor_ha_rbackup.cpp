#include "core/backup/rsvp_cor_ha_rbackup.h"

#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "core/backup/rsvp_cor_ha_object.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_frr.h"

static constexpr RSVP_SOURCE_S kSource{1068, "rsvp_cor_ha_rbackup"};

// The next try has the largest buffer. What does not fit there either is left out.
static uint32_t AskForBuffer(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    static constexpr uint32_t kLongestMessage = 0xFFFF;
    if (msg.size < kLongestMessage) {
        APPMMGR_SetSendEntryFlags(local->backup.haiInst, msg.data, 0, kLongestMessage, local);
        return MMGR_TOO_SHORT;
    }
    RSVP_TRACE(RSVP_DBG_ERROR, "An object with TLV %u fits no backup message.",
               static_cast<const RSVP_HAI_OBJECT_S *>(msg.data)->tlvType);
    RSVP_CountUp(local->backup.objectsTooLarge);
    return MMGR_NOTHING_TO_SEND;
}

uint32_t RSVP_HA_EncHaiRealUpdataMsg(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_WRITER_S out{msg.buffer, msg.buffer + msg.size, true};
    {
        auto message = RSVP_BeginPeerRequest(out, RSVP_HAI_UPDATE, msg.number);
        RSVP_HA_WriteObject(*static_cast<const RSVP_HAI_OBJECT_S *>(msg.data), out, local);
    }
    if (!out.ok)
        return AskForBuffer(msg, local);
    *msg.length = static_cast<uint16_t>(out.next - msg.buffer);
    return *msg.length > RSVP_PEER_HEAD_SIZE ? RSVP_OK : uint32_t{MMGR_NOTHING_TO_SEND};
}

uint32_t RSVP_HA_EncHaiUpdataTLV(const RSVP_CHANNEL_MSG_S &msg, RSVP_LOCAL_DATA_S *local)
{
    RSVP_WRITER_S out{msg.buffer, msg.buffer + msg.size, true};
    RSVP_HA_WriteObject(*static_cast<const RSVP_HAI_OBJECT_S *>(msg.data), out, local);
    if (!out.ok)
        return MMGR_TOO_SHORT; // it begins the next message
    *msg.length = static_cast<uint16_t>(out.next - msg.buffer);
    return RSVP_OK;
}

// Global settings

void RSVP_HA_SendUpdateGlobalRfrshToSlaveTommgr(RSVP_LOCAL_DATA_S *local)
{
    if (!RSVP_AnyNull({local}) && RSVP_HA_IsRealBackupNeeded(local))
        RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_GLOBAL, uint32_t{0}), local);
}

void RSVP_HA_RealBkpUpdateP2mpTe(RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}) || !RSVP_HA_IsRealBackupNeeded(local))
        return;
    uint32_t ret = RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_P2MP_TE, uint32_t{0}), local);
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP HA update p2mpte %s when send update msg to slave",
               ret == RSVP_OK ? "success" : "failed");
}

// Bypass tunnels

bool RSVP_HA_NeedRealBkpBypassTunnl(const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    // One whose bindings are being removed is told when that has ended.
    if ((bypass->state & RSVP_BYPASS_GOING_DOWN) == 0 && RSVP_HA_IsRealBackupNeeded(local))
        return true;
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP HA no need to realbkp this BypassTunnl[TunnlID: %d] to slave",
               bypass->key.tunnelId);
    return false;
}

void RSVP_HA_RealBkpUpdateBypassTunnl(const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, local}))
        return;
    const RSVP_SESSION_KEY_S &key = bypass->key;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "RSVP_HA: Real Backup Bypass Tunnel Process [EgressAddr:0x%x, TunnelId:%d, TunnelExtId:0x%x\r\n]!",
               key.destination, key.tunnelId, key.tunnelExtId);
    if (!RSVP_HA_NeedRealBkpBypassTunnl(bypass, local))
        return;
    uint32_t ret = RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_BYPASS, key), local);
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "Real backup update Bypass Tunnel(dest addr = 0x%x, tunnel id = %u) failed(ErrCode = %u).",
                   key.destination, key.tunnelId, ret);
}

// Also for one that is going down: the standby may know it from before.
void RSVP_HA_RealBkpDelBypassTunnl(const RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({bypass, local}))
        return;
    const RSVP_SESSION_KEY_S &key = bypass->key;
    RSVP_TRACE(RSVP_DBG_EVENT,
               "RSVP_HA: Real Backup Del Bypass Tunnel Process [EgressAddr:0x%x, TunnelId:%d, TunnelExtId:0x%x\r\n]!",
               key.destination, key.tunnelId, key.tunnelExtId);
    if (!RSVP_HA_IsRealBackupNeeded(local))
        return;
    RSVP_HA_DropObject(RSVP_HaiObject(RSVP_HAI_TLV_BYPASS, key), local);
    uint32_t ret =
        bypass->isBackedUp != 0 ? RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_BYPASS_DELETE, key), local) : RSVP_OK;
    if (ret != RSVP_OK)
        RSVP_TRACE(RSVP_DBG_ERROR,
                   "RSVP_HA: Real backup del Bypass Tunnel(dest addr = 0x%x, tunnel id = %u) failed(ErrCode = %u).",
                   key.destination, key.tunnelId, ret);
}
