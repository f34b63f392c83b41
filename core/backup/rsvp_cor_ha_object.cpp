#include "core/backup/rsvp_cor_ha_object.h"

#include "basic/backup/rsvp_bas_ha_alm.h"
#include "basic/backup/rsvp_bas_ha_loopback.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_bypass.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_lsp.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_nbr.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_sock.h"
#include "basic/capture/rsvp_bas_ha_tracksource.h"
#include "basic/detour/rsvp_bas_detour.h"
#include "basic/interface/rsvp_bas_data_if.h"
#include "basic/model/rsvp_bas_data_psb.h"
#include "basic/model/rsvp_bas_data_wl.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "include/rsvp_log.h"
#include "include/rsvp_type_car.h"
#include "include/rsvp_type_nbr.h"
#include "include/rsvp_type_psb.h"
#include "include/rsvp_type_slot.h"
#include "include/rsvp_type_trksrc.h"

static constexpr RSVP_SOURCE_S kSource{1068, "rsvp_cor_ha_object"};

// Records that remember that the standby knows them

void RSVP_HA_WriteLsp(RSVP_PSB_S *psb, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_EncTlv_BackupUpdateLsp(out, psb, local);
    psb->isBackedUp |= out.ok;
}

void RSVP_HA_WriteBypass(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_EncTlv_BypassInfo(out, bypass, local);
    bypass->isBackedUp |= out.ok;
}

void RSVP_HA_WriteSocketPath(uint32_t sockHandle, RSVP_SOCKET_PATH_NODE_S *path, RSVP_WRITER_S &out,
                             RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SOCK_PATH_BACKUP_S record{path->key, sockHandle, path->pathId, path->subState, path->pathInvalidType};
    RSVP_HA_EncTlv_BackupSocketPath(out, RSVP_HAI_TLV_SOCK_PATH, record, local);
    path->isBackedUp |= out.ok;
}

void RSVP_HA_WritePathWl(RSVP_PATH_WL_SESSION_S *session, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local)
{
    RSVP_HA_EncTlv_BackupPathWl(out, RSVP_HAI_TLV_PATH_WL, session->sessionKey, local);
    if (out.ok)
        session->backedUpVer = local->path.PathWlVer;
}

// By key

static void WriteLspByKey(const RSVP_S2L_LEAF_KEY_S &key, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local)
{
    RSVP_PSB_S *psb = RSVP_GetPsbByLeafKey(&key, local);
    if (psb && RSVP_IsPsbConnectSuccess(psb) != 0)
        RSVP_HA_WriteLsp(psb, out, local);
}

static void WriteNbrByKey(const RSVP_HA_NBR_KEY_S &key, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local)
{
    if (key.isNodeId != 0) {
        if (const RSVP_NODEID_NBR_S *nbr = RSVP_TreeFind(local->hello.nodeIdNbrTree, key.nbrAddr))
            RSVP_HA_EncTlv_BackupNodeIdNbr(out, nbr, local);
        return;
    }
    if (const RSVP_NBR_S *nbr = RSVP_TreeFind(local->model.nbrTree, {key.localAddr, key.nbrAddr}))
        RSVP_HA_EncTlv_BackupNbr(out, nbr, local);
}

// An entry that has gone since is one that the master has freed.
static void WriteIfByKey(uint32_t ifIndex, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local)
{
    if (const RSVP_IFENTRY_S *ifEntry = RSVP_FindIfEntry(ifIndex, local))
        RSVP_HA_EncTlv_BackupIf(out, ifEntry, local);
    else
        RSVP_HA_EncTlv_FreedIf(out, ifIndex, local);
}

static void WriteSocketPathByKey(const RSVP_HA_PATH_KEY_S &key, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_SOCKET_CB_S *socket = RSVP_FindSocketByHandle(key.sockHandle, local);
    if (RSVP_SOCKET_PATH_NODE_S *path = socket ? RSVP_TreeFind(socket->sockPathTree, key.path) : nullptr)
        RSVP_HA_WriteSocketPath(key.sockHandle, path, out, local);
}

static void WritePathWlByKey(const RSVP_SESSION_KEY_S &key, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PATH_SRC_WL_CB_S *source = RSVP_GetPathSrcWlCb(&key.tunnelExtId, local);
    if (RSVP_PATH_WL_SESSION_S *session = source ? RSVP_IndexFind(source->sessions, key) : nullptr)
        RSVP_HA_WritePathWl(session, out, local);
}

void RSVP_HA_WriteObject(const RSVP_HAI_OBJECT_S &object, RSVP_WRITER_S &out, RSVP_LOCAL_DATA_S *local)
{
    const auto index = RSVP_HaiObjectKey<uint32_t>(object); // of those that are found by a number or an address
    switch (object.tlvType) {
    case RSVP_HAI_TLV_LSP:
        return WriteLspByKey(RSVP_HaiObjectKey<RSVP_S2L_LEAF_KEY_S>(object), out, local);
    case RSVP_HAI_TLV_LSP_DELETE: {
        const auto key = RSVP_HaiObjectKey<RSVP_S2L_LEAF_KEY_S>(object);
        return RSVP_HA_EncTlv_BackupDelLsp(out, &key, local);
    }
    case RSVP_HAI_TLV_NBR:
        return WriteNbrByKey(RSVP_HaiObjectKey<RSVP_HA_NBR_KEY_S>(object), out, local);
    case RSVP_HAI_TLV_NBR_DELETE:
        return RSVP_HA_EncTlv_BackupDelNh(out, RSVP_HaiObjectKey<RSVP_HA_NBR_KEY_S>(object), local);
    case RSVP_HAI_TLV_IF:
        return WriteIfByKey(index, out, local);
    case RSVP_HAI_TLV_BYPASS:
        if (auto *bypass = RSVP_TreeFind(local->bypass.bypassTree, RSVP_HaiObjectKey<RSVP_SESSION_KEY_S>(object)))
            RSVP_HA_WriteBypass(bypass, out, local);
        return;
    case RSVP_HAI_TLV_BYPASS_DELETE:
        return RSVP_HA_EncTlv_BypassDelete(out, RSVP_HaiObjectKey<RSVP_SESSION_KEY_S>(object), local);
    case RSVP_HAI_TLV_SOCKET:
        if (const RSVP_SOCKET_CB_S *socket = RSVP_FindSocketByHandle(index, local))
            RSVP_HA_EncTlv_BackupSocket(out, socket, local);
        return;
    case RSVP_HAI_TLV_SOCK_PATH:
        return WriteSocketPathByKey(RSVP_HaiObjectKey<RSVP_HA_PATH_KEY_S>(object), out, local);
    case RSVP_HAI_TLV_SOCK_PATH_DELETE: {
        const auto key = RSVP_HaiObjectKey<RSVP_HA_PATH_KEY_S>(object);
        return RSVP_HA_EncTlv_BackupSocketPath(out, object.tlvType, {.key = key.path, .sockHandle = key.sockHandle},
                                               local);
    }
    case RSVP_HAI_TLV_PATH_WL:
        return WritePathWlByKey(RSVP_HaiObjectKey<RSVP_SESSION_KEY_S>(object), out, local);
    case RSVP_HAI_TLV_PATH_WL_DELETE:
        return RSVP_HA_EncTlv_BackupPathWl(out, object.tlvType, RSVP_HaiObjectKey<RSVP_SESSION_KEY_S>(object), local);
    case RSVP_HAI_TLV_GLOBAL:
        return RSVP_EncGlobalDataTlv_BckUp(out, local);
    case RSVP_HAI_TLV_P2MP_TE:
        return RSVP_HA_EncTlv_P2mpTe(out, local);
    case RSVP_HAI_TLV_ADDR:
        if (const RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, index))
            RSVP_HA_EncTlv_AddrInfo(out, addr, local);
        return;
    case RSVP_HAI_TLV_TRACK_PEER:
        if (const auto *peer = RSVP_TreeFind(local->capture.trkSrcPeerTree, RSVP_HaiObjectKey<RSVP_NBR_KEY_S>(object)))
            RSVP_HA_EncTlv_BackupTrkSrcPeer(out, peer, local);
        return;
    case RSVP_HAI_TLV_TRACK_PEER_DELETE: {
        const auto key = RSVP_HaiObjectKey<RSVP_NBR_KEY_S>(object);
        return RSVP_HA_EncTlv_BackupDelTrkSrcPeer(out, &key, local);
    }
    case RSVP_HAI_TLV_SLOT_ALARM:
        if (const RSVP_IF_SLOT_S *slot = RSVP_TreeFind(local->interface.slotTree, index))
            RSVP_HA_EncTlv_BackupIfSlotAlm(out, slot, local);
        return;
    case RSVP_HAI_TLV_LOOPBACK:
        if (const RSVP_LOOPBACK_S *loopback = RSVP_TreeFind(local->interface.loopbackTree, index))
            RSVP_HA_EncTlv_BackupLoopback(out, loopback, local);
        return;
    case RSVP_HAI_TLV_ALARM:
        return RSVP_HA_EncTlv_BackupAlarm(out, RSVP_HA_AlarmNow(RSVP_HaiObjectKey<RSVP_ALARM_KEY_S>(object), local),
                                          local);
    default:
        RSVP_TRACE(RSVP_DBG_ERROR, "nothing writes TLV %u", object.tlvType);
    }
}
