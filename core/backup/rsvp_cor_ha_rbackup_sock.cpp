#include "core/backup/rsvp_cor_ha_rbackup_sock.h"

#include "basic/backup/rsvp_bas_mmgr_hai.h"
#include "basic/backup_codec/rsvp_bas_encdec_rsvphai.h"
#include "basic/model/rsvp_bas_data_wl.h"
#include "core/backup/rsvp_cor_ha_object.h"
#include "include/rsvp_log.h"
#include "include/rsvp_mem.h"
#include "include/rsvp_type_car.h"

static constexpr RSVP_SOURCE_S kSource{1235, "rsvp_cor_ha_rbackup_sock"};

// Sockets

uint32_t RSVP_HA_SendSocketCreateMsgToSlave(const RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({socket, local}))
        return RSVP_ERR;
    if (!RSVP_HA_IsRealBackupNeeded(local))
        return RSVP_OK;
    RSVP_TRACE(RSVP_DBG_EVENT, "Backup Socket(IpAddr = %d, SocketId = %d)", socket->ipAddr, socket->socketId);
    return RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_SOCKET, socket->sockHandle), local);
}

static uint32_t SendClose(uint32_t op, const RSVP_HAI_CONTROL_S &close, RSVP_LOCAL_DATA_S *local)
{
    return RSVP_SendOnChannel(local->backup.haiInst, op, close, local) == RSVP_OK ? RSVP_OK : RSVP_ERR;
}

uint32_t RSVP_HA_SendSocketCloseMsgToSlave(uint32_t address, uint32_t socketId, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    if (local->backup.nsrState == RSVP_NSR_NOT_PROTECT)
        return RSVP_OK;
    // What waits would attach the standby to a socket that has gone.
    RSVP_HA_DropObject(RSVP_HaiObject(RSVP_HAI_TLV_SOCKET, address == RSVP_GLOBAL_SOCKET_ADDR ? uint32_t{0} : address),
                       local);
    return SendClose(RSVP_HAI_OP_SOCKET_CLOSE, {.kind = RSVP_HAI_KEY_SOCKET_CLOSE, .code = address, .value = socketId},
                     local);
}

uint32_t RSVP_HA_SendSocketCloseAckMsgToMaster(uint32_t address, uint32_t socketId, uint32_t transNo,
                                               RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({local}))
        return RSVP_ERR;
    return SendClose(RSVP_HAI_OP_SOCKET_CLOSE | MMGR_RESPONSE,
                     {.kind = RSVP_HAI_KEY_SOCKET_CLOSE, .transNo = transNo, .code = address, .value = socketId},
                     local);
}

// Socket paths

uint32_t RSVP_HA_SendSocketPathMsgToSlave(uint32_t sockHandle, const RSVP_SOCKET_PATH_NODE_S *path, uint32_t tlvType,
                                          RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({path, local}))
        return RSVP_ERR;
    if (!RSVP_HA_IsRealBackupNeeded(local)) {
        RSVP_TRACE(RSVP_DBG_EVENT, "slave board state is %u, no need backup.", local->backup.nsrState);
        return RSVP_OK;
    }
    RSVP_TRACE(RSVP_DBG_EVENT,
               "Backup Socket path(tlvType:%u, handle:0x%x, srcAddr:0x%x,destAddr:0x%x, outIfIndex:%u).", tlvType,
               sockHandle, path->key.srcAddr, path->key.destAddr, path->key.outIfIndex);
    const RSVP_HA_PATH_KEY_S key{sockHandle, path->key};
    if (tlvType == RSVP_HAI_TLV_SOCK_PATH)
        return RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_SOCK_PATH, key), local);
    RSVP_HA_DropObject(RSVP_HaiObject(RSVP_HAI_TLV_SOCK_PATH, key), local);
    return path->isBackedUp != 0 ? RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_SOCK_PATH_DELETE, key), local)
                                 : RSVP_OK;
}

// White list

static const RSVP_PATH_WL_SESSION_S *FindWelcome(const RSVP_SESSION_KEY_S &key, RSVP_LOCAL_DATA_S *local)
{
    const RSVP_PATH_SRC_WL_CB_S *source = RSVP_GetPathSrcWlCb(&key.tunnelExtId, local);
    return source ? RSVP_IndexFind(source->sessions, key) : nullptr;
}

// By this master: what it told when it was master before, the standby of today need not know.
static bool IsTold(const RSVP_PATH_WL_SESSION_S *session, const RSVP_LOCAL_DATA_S *local)
{
    return session->backedUpVer == local->path.PathWlVer;
}

uint32_t RSVP_HA_SendPathWlToSlave(const RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({sessionKey, local}))
        return RSVP_ERR;
    const RSVP_PATH_WL_SESSION_S *session = FindWelcome(*sessionKey, local);
    if (!RSVP_HA_IsRealBackupNeeded(local) || !session || IsTold(session, local))
        return RSVP_OK;
    return RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_PATH_WL, *sessionKey), local);
}

uint32_t RSVP_HA_SendPathWlDelToSlave(const RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local)
{
    if (RSVP_AnyNull({sessionKey, local}))
        return RSVP_ERR;
    if (!RSVP_HA_IsRealBackupNeeded(local))
        return RSVP_OK;
    const RSVP_PATH_WL_SESSION_S *session = FindWelcome(*sessionKey, local);
    if (!session)
        return RSVP_OK;
    RSVP_HA_DropObject(RSVP_HaiObject(RSVP_HAI_TLV_PATH_WL, *sessionKey), local); // it may come back, and is told then
    if (!IsTold(session, local))
        return RSVP_OK;
    return RSVP_HA_QueueObject(RSVP_HaiObject(RSVP_HAI_TLV_PATH_WL_DELETE, *sessionKey), local);
}
