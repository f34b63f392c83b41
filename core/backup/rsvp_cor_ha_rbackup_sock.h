// Sockets and socket paths on their way to the standby copy.
#pragma once
#include "include/rsvp_fwd.h"

uint32_t RSVP_HA_SendSocketCreateMsgToSlave(const RSVP_SOCKET_CB_S *socket, RSVP_LOCAL_DATA_S *local);
// Asks the standby to detach; it answers with the same address and identifier.
uint32_t RSVP_HA_SendSocketCloseMsgToSlave(uint32_t address, uint32_t socketId, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendSocketCloseAckMsgToMaster(uint32_t address, uint32_t socketId, uint32_t transNo,
                                               RSVP_LOCAL_DATA_S *local);
// 'tlvType': RSVP_HAI_TLV_SOCK_PATH or RSVP_HAI_TLV_SOCK_PATH_DELETE
uint32_t RSVP_HA_SendSocketPathMsgToSlave(uint32_t sockHandle, const RSVP_SOCKET_PATH_NODE_S *path, uint32_t tlvType,
                                          RSVP_LOCAL_DATA_S *local);

// Sessions whose Paths pass the rate limit of their source. A source goes with its last session.
uint32_t RSVP_HA_SendPathWlToSlave(const RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_SendPathWlDelToSlave(const RSVP_SESSION_KEY_S *sessionKey, RSVP_LOCAL_DATA_S *local);
