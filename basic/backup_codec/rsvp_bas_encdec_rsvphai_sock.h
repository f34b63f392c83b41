// Sockets, socket paths and the sessions of the path white list on their way to the standby.
#pragma once
#include "basic/peers/rsvp_bas_peer_msg.h"
#include "include/rsvp_fwd.h"
#include "include/rsvp_type_addr.h"

struct RSVP_HA_SOCKET_S {
    uint32_t ipAddr; // 0 or RSVP_GLOBAL_SOCKET_ADDR: the global socket
    uint32_t socketId;
};
void RSVP_HA_EncTlv_BackupSocket(RSVP_WRITER_S &out, const RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_BackupSocket(const RSVP_PEER_TLV_S *tlv, RSVP_HA_SOCKET_S *socket, RSVP_LOCAL_DATA_S *local);
// Of the notice that a socket closes
uint32_t RSVP_HA_DecTlv_NotifySocketClose(const RSVP_PEER_TLV_S *tlv, RSVP_HA_SOCKET_S *socket,
                                          RSVP_LOCAL_DATA_S *local);

// 'tlvType': RSVP_HAI_TLV_SOCK_PATH or RSVP_HAI_TLV_SOCK_PATH_DELETE. One layout serves both.
void RSVP_HA_EncTlv_BackupSocketPath(RSVP_WRITER_S &out, uint16_t tlvType, const RSVP_SOCK_PATH_BACKUP_S &path,
                                     RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_BackupSocketPath(const RSVP_PEER_TLV_S *tlv, RSVP_SOCK_PATH_BACKUP_S *path,
                                         RSVP_LOCAL_DATA_S *local);

// 'tlvType': RSVP_HAI_TLV_PATH_WL or RSVP_HAI_TLV_PATH_WL_DELETE
void RSVP_HA_EncTlv_BackupPathWl(RSVP_WRITER_S &out, uint16_t tlvType, const RSVP_SESSION_KEY_S &sessionKey,
                                 RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_DecTlv_PathWl(const RSVP_PEER_TLV_S *tlv, RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local);
