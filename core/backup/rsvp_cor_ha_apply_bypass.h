// On the standby: the bypass tunnels that the master has, with the interfaces that they protect.
#pragma once
#include "include/rsvp_fwd.h"

struct RSVP_HA_BYPASS_S;
struct RSVP_PEER_TLV_S;

uint32_t RSVP_HA_RcvRealBackupBypTunnlMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_RcvRealBackupDelBypMsg(const RSVP_PEER_TLV_S &tlv, RSVP_LOCAL_DATA_S *local);
void RSVP_HA_DeleteBypass(RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local); // its LSPs lose their binding

// These take over the route in 'read'. One that is down is not made, and loses its interfaces when it is there.
uint32_t RSVP_HA_CreateOrUpdateBypassTunnl(RSVP_HA_BYPASS_S *read, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_CreateBypassTunnl(RSVP_HA_BYPASS_S *read, RSVP_LOCAL_DATA_S *local);
uint32_t RSVP_HA_UpdateBypassTunnl(RSVP_HA_BYPASS_S *read, RSVP_BYPASS_TUNNEL_S *bypass, RSVP_LOCAL_DATA_S *local);
