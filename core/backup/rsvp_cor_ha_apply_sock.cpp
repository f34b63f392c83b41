#include "core/backup/rsvp_cor_ha_apply_sock.h"

#include "basic/backup_codec/rsvp_bas_encdec_rsvphai_sock.h"
#include "basic/socket/rsvp_bas_sock_path.h"
#include "basic/socket/rsvp_bas_socket.h"
#include "include/rsvp_count.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"

static constexpr RSVP_SOURCE_S kSource{1068, "rsvp_cor_ha_apply_sock"};

// The socket of a local address, or the global one. Null when there is no such address.
static RSVP_SOCKET_CB_S *FindSocket(uint32_t address, RSVP_LOCAL_DATA_S *local)
{
    if (address == 0 || address == RSVP_GLOBAL_SOCKET_ADDR)
        return &local->socket.globalSocket;
    RSVP_ADDR_S *addr = RSVP_TreeFind(local->interface.addrTree, address);
    return addr ? &addr->socket : nullptr;
}

uint32_t RSVP_HA_RcvRealBackupSocketMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Recv backup socket msg.\r\n");
    RSVP_HA_SOCKET_S read{};
    if (const uint32_t ret = RSVP_HA_DecTlv_BackupSocket(&tlv, &read, local); ret != RSVP_OK) {
        RSVP_CountUp(local->backup.slaveCnt.decodeFail);
        return ret;
    }
    RSVP_SOCKET_CB_S *socket = FindSocket(read.ipAddr, local);
    if (!socket) {
        RSVP_TRACE(RSVP_DBG_SOCKET, "Failed to find SocketCb(SocketHandle = %u).", read.ipAddr);
        return RSVP_ERR;
    }
    RSVP_SetSocketId(socket, read.socketId, local);
    socket->sockBackupVersion = local->backup.BatchUpdateVer;
    socket->agingState = 0;
    RSVP_RunSlaverSocketFsm(socket, RSVP_SSOCK_EV_ATTACH, local);
    return RSVP_OK;
}

// Reads the path. Null, and a result, when it cannot be read or has no socket here.
static RSVP_SOCKET_CB_S *ReadPath(const RSVP_PEER_TLV_S &tlv, RSVP_SOCK_PATH_BACKUP_S *path, uint32_t *result,
                                  RSVP_LOCAL_DATA_S *local)
{
    *result = RSVP_HA_DecTlv_BackupSocketPath(&tlv, path, local);
    if (*result != RSVP_OK) {
        RSVP_CountUp(local->backup.slaveCnt.decodeFail);
        return nullptr;
    }
    RSVP_SOCKET_CB_S *socket = FindSocket(path->sockHandle, local);
    if (socket)
        return socket;
    RSVP_TRACE(RSVP_DBG_SOCKET, "Failed to find SocketCb(handle = 0x%x).", path->sockHandle);
    *result = RSVP_ERR;
    return nullptr;
}

uint32_t RSVP_HA_RcvRealBackupSocketPathMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Recv backup socket path msg.\r\n");
    RSVP_SOCK_PATH_BACKUP_S path{};
    uint32_t ret = RSVP_OK;
    RSVP_SOCKET_CB_S *socket = ReadPath(tlv, &path, &ret, local);
    return socket ? RSVP_BackupSocketPathForSocketCb(socket, &path, local) : ret;
}

uint32_t RSVP_HA_RcvRealBackupDelSocketPathMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    RSVP_TRACE(RSVP_DBG_EVENT, "Recv backup socket path del msg.\r\n");
    RSVP_SOCK_PATH_BACKUP_S path{};
    uint32_t ret = RSVP_OK;
    RSVP_SOCKET_CB_S *socket = ReadPath(tlv, &path, &ret, local);
    return socket ? RSVP_ReleaseSocketPathForSocketCb(socket, &path.key, local) : ret;
}
