#include "basic/capture/rsvp_bas_ha_tracksource.h"

#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/capture/rsvp_bas_tracksource.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_trksrc.h"
#include "platform/log.h"

static constexpr RSVP_SOURCE_S kSource{1228, "rsvp_bas_ha_tracksource"};

static void WireKey(auto &io, auto &key)
{
    WIRE_U32(key.localAddr);
    WIRE_U32(key.nbrAddr);
}
static void WirePeer(auto &io, auto &peer)
{
    WireKey(io, peer.key);
    WIRE_U32(peer.hasAbility);
    WIRE_U8(peer.isIncompatible);
    WIRE_SKIP(3);
}

void RSVP_HA_EncTlv_BackupTrkSrcPeer(RSVP_WRITER_S &out, const RSVP_TRKSRC_PEER_S *peer, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({peer, local}))
        return;
    auto tlv = RSVP_BeginPeerTlv(out, RSVP_HAI_TLV_TRACK_PEER);
    WirePeer(out, *peer);
}

void RSVP_HA_EncTlv_BackupDelTrkSrcPeer(RSVP_WRITER_S &out, const RSVP_NBR_KEY_S *key, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({key, local}))
        return;
    auto tlv = RSVP_BeginPeerTlv(out, RSVP_HAI_TLV_TRACK_PEER_DELETE);
    WireKey(out, *key);
}

// On the standby

uint32_t RSVP_HA_RcvBackupTrkSrcPeer(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, local}) || tlv->type != RSVP_HAI_TLV_TRACK_PEER)
        return RSVP_ERR;
    RSVP_TRKSRC_PEER_S told{};
    RSVP_ReadPadded(tlv->value, [&](RSVP_READER_S &in) { WirePeer(in, told); });
    RSVP_TRKSRC_PEER_S *peer = RSVP_TreeFind(local->capture.trkSrcPeerTree, told.key);
    if (!peer) {
        RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]RSVP_HA_RcvBackupTrkSrcPeer Add Peer");
        peer = RSVP_CreateTrkSrcPeer(&told.key, told.hasAbility, told.isIncompatible, local);
    }
    if (!peer)
        return RSVP_OK;
    peer->hasAbility = told.hasAbility;
    peer->isIncompatible = told.isIncompatible;
    peer->backupVer = local->backup.BatchUpdateVer;
    return RSVP_OK;
}

uint32_t RSVP_HA_RcvBackupDelTrkSrcPeer(const RSVP_PEER_TLV_S *tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({tlv, local}) || tlv->type != RSVP_HAI_TLV_TRACK_PEER_DELETE)
        return RSVP_ERR;
    RSVP_NBR_KEY_S key{};
    RSVP_ReadPadded(tlv->value, [&](RSVP_READER_S &in) { WireKey(in, key); });
    RSVP_DeleteTrkSrcPeer(&key, local);
    return RSVP_OK;
}

const RSVP_TRKSRC_PEER_S *RSVP_HA_SlaveAgingTrkSrcPeer(const RSVP_NBR_KEY_S *resume, RSVP_LOCAL_DATA_S *local)
{
    constexpr uint32_t kEventId = 0x0906002E;
    constexpr uint32_t kMostPerRun = 300;
    if (RSVP_AnyNull({resume, local}))
        return nullptr;
    const uint32_t version = local->backup.BatchUpdateVer;
    uint32_t deleted = 0;
    RSVP_TRKSRC_PEER_S *peer = RSVP_TreeFindOrNext(local->capture.trkSrcPeerTree, *resume);
    while (peer && deleted < kMostPerRun) {
        RSVP_TRKSRC_PEER_S *next = RSVP_TreeNext(local->capture.trkSrcPeerTree, peer);
        if (peer->backupVer != version) {
            RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]RSVP_HA_aging peer error[%u][%u]", peer->backupVer, version);
            const RSVP_NBR_KEY_S key = peer->key;
            RSVP_DeleteTrkSrcPeer(&key, local);
            deleted++;
        }
        peer = next;
    }
    if (deleted != 0)
        SSP_EventLog(local->RsvpCid, kEventId, "%s%s%x%s%x%s%u%s", "RSVP", "SLAVE_RSVP", local->RsvpCid, "MASTER_RSVP",
                     local->peers.HaPartnerCid, "Track source Peer", deleted, "NULL");
    return peer;
}

// Real time

static uint32_t Queue(uint16_t tlvType, const char *what, const RSVP_NBR_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    const bool isOwnAddress = key.localAddr != 0 && key.localAddr == key.nbrAddr;
    if (!RSVP_HA_IsRealBackupNeeded(local) || isOwnAddress)
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_HELLO, "[TRACK SOURCE]send backup %s track source peer: Local[0x%x]Remote[0x%x].", what,
               key.localAddr, key.nbrAddr);
    return RSVP_HA_QueueObjectLast(RSVP_HaiObject(tlvType, key), local);
}

uint32_t RSVP_HA_SendUpdateTrkSrcPeerToSlave(const RSVP_TRKSRC_PEER_S *peer, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({peer, local}) ? RSVP_ERR : Queue(RSVP_HAI_TLV_TRACK_PEER, "update", peer->key, local);
}

uint32_t RSVP_HA_SendDeleteTrkSrcPeerToSlave(const RSVP_TRKSRC_PEER_S *peer, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_AnyNull({peer, local}) ? RSVP_ERR : Queue(RSVP_HAI_TLV_TRACK_PEER_DELETE, "delete", peer->key, local);
}
