// On the standby: the sockets that the master has, which this copy attaches to, and the paths that they have.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_PEER_TLV_S;

uint32_t RSVP_HA_RcvRealBackupSocketMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RcvRealBackupSocketPathMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RcvRealBackupDelSocketPathMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
