#include "basic/backup/rsvp_bas_ha_loopback.h"

#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_if.h"

static constexpr RSVP_SOURCE_S kSource{1238, "rsvp_bas_ha_loopback"};

uint32_t RSVP_HA_RealBkpUpdateLoopback(const RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (!loopback)
        return RSVP_OK;
    if (RSVP_HA_IsRealBackupNeeded(local))
        return RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_LOOPBACK, loopback->ifIndex), local);
    RSVP_TRACE(RSVP_DBG_EVENT, "RSVP HA No need to realbkp loopback[IfIndex:%u]", loopback->ifIndex);
    return RSVP_OK;
}

static void WireLoopback(auto &io, auto &loopback)
{
    WIRE_U32(loopback.ifIndex);
    WIRE_U32(loopback.address);
    WIRE_U32(loopback.prefixLen);
    WIRE_U32(loopback.vrfIndex);
}

void RSVP_HA_EncTlv_BackupLoopback(RSVP_WRITER_S &out, const RSVP_LOOPBACK_S *loopback, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({loopback, local}))
        return;
    auto tlv = RSVP_BeginPeerTlv(out, RSVP_HAI_TLV_LOOPBACK);
    WireLoopback(out, *loopback);
}

uint32_t RSVP_HA_RcvBackupLoopback(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, local}))
        return RSVP_ERR;
    RSVP_LOOPBACK_S record{};
    RSVP_ReadPadded(tlv->value, [&](RSVP_READER_S &in) { WireLoopback(in, record); });
    if (RSVP_LOOPBACK_S *loopback = RSVP_TreeFind(local->interface.loopbackTree, record.ifIndex)) {
        loopback->address = record.address;
        loopback->prefixLen = record.prefixLen;
        loopback->vrfIndex = record.vrfIndex;
    }
    return RSVP_OK;
}
